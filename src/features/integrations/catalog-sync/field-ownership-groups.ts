/*
 * Arranges the fields that can have an owner into titled groups, from which the ownership tab
 * draws one card per group and one row per field. Only wording and order are kept here; the
 * current owner comes from the source itself.
 */
import type { OwnedField } from '@/services/integrations/field-ownership'

interface Group {
  /**
   * Also the React key of the card, so no two groups may share a title.
   */
  title: string
  blurb: string
  /**
   * The key both looks up the current owner and names the field to save, and its type makes a
   * misspelt one fail to compile. A row without a hint shows just its label.
   */
  fields: [key: OwnedField, label: string, hint?: string][]
}

/**
 * Array order is screen order. Leaving out an `OwnedField` raises no type error: the field simply
 * gets no row, and its owner cannot be changed from the tab.
 */
export const FIELD_OWNERSHIP_GROUPS: Group[] = [
  {
    title: 'How the product reads',
    blurb:
      'The words and pictures a shopper sees. Usually yours, because a supplier writes for their catalogue, not your storefront.',
    fields: [
      ['name', 'Product name'],
      ['description', 'Description'],
      ['variant_name', 'Variant name', 'The label on a size or colour, such as “Large / Black”.'],
      ['image', 'Image'],
      ['brand', 'Brand'],
    ],
  },
  {
    title: 'How it is organised',
    blurb: 'Where the product sits in your catalogue, and how a sales channel classifies it.',
    fields: [
      ['category', 'Category'],
      ['subcategory', 'Subcategory'],
      ['tags', 'Tags'],
      ['google_product_category', 'Google product category'],
      ['meta_product_category', 'Meta product category'],
      ['custom_fields', 'Your own custom fields'],
    ],
  },
  {
    title: 'Price and stock',
    blurb:
      'What moves in your supplier’s system. Keeping these with the import is usually the reason to run one at all.',
    fields: [
      ['price', 'Price', 'With the import, a price that you change here lasts until its next run.'],
      ['cost_price', 'Cost price', 'What you pay. Your profit and margin are worked out from this.'],
      [
        'stock',
        'Stock',
        'With the import, a new count in your file replaces the count here, also what you have sold since.',
      ],
      ['threshold', 'Low-stock threshold'],
      ['online_price', 'Online price'],
      ['online_sale_price', 'Online sale price'],
    ],
  },
  {
    title: 'Identifiers and shipping',
    blurb:
      'The codes a sales channel matches your listing against, and the measurements a courier quotes from.',
    fields: [
      [
        'gtin',
        'GTIN (UPC / EAN)',
        'The manufacturer’s code. Not the same as the barcode you scan in store, which may be your own label.',
      ],
      ['mpn', 'Manufacturer part number'],
      ['barcode', 'Barcode'],
      ['barcode_type', 'Barcode type'],
      ['condition', 'Condition', 'New, refurbished or used.'],
      ['weight_grams', 'Weight'],
      ['dimensions_cm', 'Dimensions'],
    ],
  },
  {
    title: 'Storefront and search',
    blurb: 'What search engines read, and whether the product is published.',
    fields: [
      ['seo_title', 'Search title'],
      ['seo_description', 'Search description'],
      ['seo_keywords', 'Search keywords'],
      ['is_online_enabled', 'Published online'],
    ],
  },
]
