/** What the starter templates of a family are called, before the category's name. */
export const SPEC_TEMPLATE_NAME_BY_FAMILY = {
  electronics: 'Electronics Spec',
  fashion: 'Apparel Spec',
  jewelry: 'Jewelry & Artisan Spec',
  home: 'Home & Living Spec',
  appliances: 'Appliance Spec',
  beauty: 'Beauty & Personal Care Spec',
  health: 'Health & Baby Spec',
  food: 'Food & Beverage Spec',
  media: 'Books, Media & Stationery Spec',
  sports: 'Sports & Outdoor Spec',
  toys: 'Toys, Crafts & Gifts Spec',
  automotive: 'Automotive Spec',
  tools: 'Tools & Industrial Spec',
  pet: 'Pet Supplies Spec',
  general: 'General Product Spec',
}

/**
 * Taken from the keys above, so a new family starts there, and a misspelt family in the list below
 * does not compile.
 */
export type SpecificationFamily = keyof typeof SPEC_TEMPLATE_NAME_BY_FAMILY

/**
 * Names are matched to the letter, capitals and punctuation included, so an entry must be spelt as
 * the category is. A name should stand under one family only: in the map built from this list, a
 * later entry would replace an earlier one.
 */
const CATEGORIES_BY_FAMILY: [SpecificationFamily, string[]][] = [
  [
    'electronics',
    [
      'Electronics',
      'Smartphones',
      'Tablets',
      'Laptops',
      'Desktop Computers',
      'Computer Components',
      'Networking',
      'Audio & Headphones',
      'Gaming',
      'Smart Home',
      'Cameras & Photography',
      'Drones & RC',
      'Wearables',
      'Accessories & Cables',
      'Software & Digital',
      'Musical Instruments',
    ],
  ],
  [
    'fashion',
    [
      "Men's Clothing",
      "Women's Clothing",
      "Children's Clothing",
      'Shoes & Footwear',
      'Bags & Accessories',
      'Watches & Eyewear',
      'Activewear & Sportswear',
      'Luggage & Travel',
    ],
  ],
  ['jewelry', ['Jewelry & Watches', 'Art & Collectibles', 'Handmade & Artisan']],
  [
    'home',
    [
      'Furniture',
      'Home Decor',
      'Mirrors',
      'Lighting',
      'Kitchen & Dining',
      'Bedding & Bath',
      'Storage & Organization',
      'Office Furniture',
    ],
  ],
  ['appliances', ['Appliances', 'Cleaning & Household']],
  ['beauty', ['Skincare', 'Cosmetics & Fragrances', 'Hair Care', 'Personal Care', 'Sexual Wellness']],
  ['health', ['Health & Wellness', 'Pharmacy & Medical', 'Baby & Maternity']],
  [
    'food',
    [
      'Food & Groceries',
      'Beverages',
      'Alcohol & Spirits',
      'Snacks & Confectionery',
      'Fresh Produce',
      'Bakery',
    ],
  ],
  [
    'media',
    ['Books', 'Movies & Music', 'Stationery', 'School Supplies', 'Office Supplies', 'Office Equipment'],
  ],
  ['sports', ['Sports Equipment', 'Outdoor & Camping', 'Garden & Outdoor']],
  [
    'toys',
    ['Toys & Games', 'Hobbies & Crafts', 'Party & Event Supplies', 'Seasonal & Holiday', 'Gifts & Presents'],
  ],
  ['automotive', ['Automotive Parts', 'Car Accessories', 'Motorcycle & Powersports']],
  [
    'tools',
    [
      'Tools & Hardware',
      'Building Materials',
      'Industrial & Scientific',
      'Agriculture & Farming',
      'Safety & Security',
    ],
  ],
  ['pet', ['Pet Supplies']],
  ['general', ['General', 'Services']],
]

/** The family of each of the platform's categories. */
export const CATEGORY_SPEC_FAMILY: ReadonlyMap<string, SpecificationFamily> = new Map(
  CATEGORIES_BY_FAMILY.flatMap(([family, categories]) => categories.map((category) => [category, family])),
)

/**
 * Accepts a missing name, which is looked up as an empty string. Whatever is not listed, such as a
 * category a shop has made up itself, counts as general, so callers get a family in any case.
 */
export function getCategoryFamily(categoryName: string | null | undefined): SpecificationFamily {
  // 'Mirrors' gives home, while 'mirrors' is not found and gives general.
  return CATEGORY_SPEC_FAMILY.get(categoryName ?? '') ?? 'general'
}

/** What a category's starter specification template is called. */
export function starterSpecTemplateName(categoryName: string): string {
  // 'Furniture' becomes 'Home & Living Spec — Furniture', and an unlisted 'Hats' becomes 'General
  // Product Spec — Hats'. The name is built on the prefix below, so the two cannot drift apart.
  return `${specFamilyPrefix(categoryName)} ${categoryName}`
}

/** How the names of the starter templates in a category's family begin. */
export function specFamilyPrefix(categoryName: string): string {
  // Ends with the dash and no space; starterSpecTemplateName adds the space. Categories of one
  // family share the prefix: 'Furniture' and 'Lighting' both give 'Home & Living Spec —'.
  // Templates already stored under such a name would no longer match if this wording changed.
  return `${SPEC_TEMPLATE_NAME_BY_FAMILY[getCategoryFamily(categoryName)]} —`
}
