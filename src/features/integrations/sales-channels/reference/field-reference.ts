/*
 * Holds the static reference of fields and connection settings for Google, Meta and Shopify, which
 * the reference tab displays. It is descriptive text: nothing here validates or maps a product, so
 * a change in what is pushed has to be mirrored here by hand. Rows used by several channels are
 * shared constants, and the Shopify domain example is taken from the channel settings.
 */
import { EXAMPLE_SHOP_DOMAIN } from '../channel-settings'

/**
 * Readers take these values by position, so the order matters. In the title row for Google, title
 * is the field, required the requirement, product name the source and the last text the note. Only
 * the note may be left out, in which case the table shows a dash.
 */
export type ReferenceRow = [
  field: string,
  requirement: 'required' | 'optional' | 'conditional',
  source: string,
  notes?: string,
]

/**
 * Used in the config of all three channels, so an edit here changes each of them.
 */
const CURRENCY: ReferenceRow = [
  'currency',
  'required',
  'channel setting',
  'Defaults to your store currency; override per channel.',
]
/**
 * Shared by Google and Shopify; Meta has its own price row with a different note.
 */
const PRICE: ReferenceRow = ['price', 'required', 'product price', "Pushed in the channel's currency."]

/**
 * Keyed by provider value, the same key the tab looks up. Field names must not repeat within a
 * list, as they serve as row keys.
 */
export const CHANNEL_FIELD_REFERENCE: Record<string, { fields: ReferenceRow[]; config: ReferenceRow[] }> = {
  google: {
    fields: [
      ['id (offerId)', 'required', 'product SKU', 'Your unique SKU.'],
      ['title', 'required', 'product name', 'Max ~150 chars.'],
      ['description', 'required', 'product/online description'],
      ['link', 'required', 'storefront product URL', 'Built from your store URL automatically.'],
      ['image_link', 'required', 'product primary image', 'Min 500x500px recommended by Google.'],
      ['availability', 'required', 'derived from stock', 'in_stock / out_of_stock.'],
      PRICE,
      ['brand', 'required', 'product brand'],
      [
        'condition',
        'required',
        'spec (defaults to "new")',
        'new / refurbished / used. Editable in Specifications.',
      ],
      ['gtin', 'conditional', 'spec / barcode', 'Required by Google for many branded products.'],
      ['google_product_category', 'optional', 'category → taxonomy map', 'Improves matching.'],
    ],
    config: [
      ['feed_label', 'required', 'channel setting', 'Target country/market, e.g. US/GB/EU.'],
      ['content_language', 'required', 'channel setting', '2-letter language of your text, e.g. en.'],
      CURRENCY,
    ],
  },
  meta: {
    fields: [
      ['retailer_id', 'required', 'product SKU'],
      ['name', 'required', 'product name'],
      ['description', 'required', 'product/online description'],
      ['availability', 'required', 'derived from stock', '"in stock" / "out of stock".'],
      ['condition', 'required', 'spec (defaults "new")', 'new / refurbished / used.'],
      ['price', 'required', 'product price', 'string amount + currency.'],
      ['currency', 'required', 'channel target currency (defaults to store currency)'],
      ['link (url)', 'required', 'storefront product URL'],
      ['image_link (image_url)', 'required', 'product primary image'],
      ['brand', 'required', 'product brand'],
      ['gtin', 'optional', 'spec / barcode'],
    ],
    config: [CURRENCY],
  },
  shopify: {
    fields: [
      ['sku', 'required', 'product SKU', 'Used to upsert the same product on re-sync (no duplicates).'],
      ['title', 'required', 'product name'],
      ['description', 'required', 'product/online description', 'Pushed as descriptionHtml.'],
      PRICE,
      ['vendor (brand)', 'required', 'product brand'],
      ['image', 'required', 'product media', 'Full gallery pushed as product media.'],
      ['status', 'optional', 'derived from stock', 'ACTIVE when in stock, else DRAFT.'],
      ['product_type', 'optional', 'product category'],
      ['barcode', 'optional', 'spec / barcode (gtin)'],
    ],
    config: [
      [
        'shop domain',
        'required',
        'set at connect time',
        `${EXAMPLE_SHOP_DOMAIN} — entered when you click Connect.`,
      ],
      CURRENCY,
    ],
  },
}
