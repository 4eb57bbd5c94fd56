/**
 * Holds the marketplace's category groups and builds the addresses that lead to them. A group's
 * slug is derived from its name, so renaming a group changes its slug too, while a single category
 * is addressed by its name in the query.
 */
const group = (name: string, categories: string[]) => ({ name, slug: slugOf(name), categories })

/**
 * Apostrophes go first so that they don't split a word: "Men's Clothing" gives "mens-clothing".
 * Any other run of signs and spaces becomes one hyphen, so "Health & Beauty" gives
 * "health-beauty". A run at either end leaves a hyphen there.
 */
export function slugOf(name: string): string {
  return name
    .toLowerCase()
    .replace(/'/g, '')
    .replace(/[^\p{L}\p{N}]+/gu, '-')
}

/**
 * Without the encoding, the ampersand in "Toys & Games" would begin another parameter.
 */
export const categoryPath = (name: string) => `/products?category=${encodeURIComponent(name)}`

/**
 * A category may stand in several groups, as "Toys & Games" does, so its name doesn't identify its
 * group.
 */
export const MARKETPLACE_CATEGORY_GROUPS = [
  group('Technology & Electronics', [
    'Electronics',
    'Smartphones',
    'Tablets',
    'Laptops',
    'Desktop Computers',
    'Audio & Headphones',
    'Gaming',
    'Smart Home',
    'Cameras & Photography',
    'Wearables',
    'Accessories & Cables',
  ]),
  group('Fashion & Apparel', [
    "Men's Clothing",
    "Women's Clothing",
    "Children's Clothing",
    'Shoes & Footwear',
    'Bags & Accessories',
    'Jewelry & Watches',
  ]),
  group('Home & Living', [
    'Furniture',
    'Home Decor',
    'Kitchen & Dining',
    'Bedding & Bath',
    'Garden & Outdoor',
    'Appliances',
    'Cleaning & Household',
  ]),
  group('Health & Beauty', [
    'Skincare',
    'Cosmetics & Fragrances',
    'Personal Care',
    'Health & Wellness',
    'Pharmacy & Medical',
  ]),
  group('Food & Beverages', ['Food & Groceries', 'Beverages', 'Snacks & Confectionery', 'Fresh Produce']),
  group('Sports & Recreation', ['Sports Equipment', 'Toys & Games', 'Hobbies & Crafts', 'Outdoor & Camping']),
  group('Baby & Kids', ['Baby & Maternity', "Children's Clothing", 'Toys & Games', 'School Supplies']),
  group('Automotive & Tools', ['Car Accessories', 'Tools & Hardware', 'Building Materials']),
  group('Books & Media', ['Books', 'Movies & Music', 'Stationery', 'Musical Instruments']),
  group('Lifestyle & Gifts', [
    'Party & Event Supplies',
    'Seasonal & Holiday',
    'Gifts & Presents',
    'Luggage & Travel',
    'Pet Supplies',
  ]),
]
