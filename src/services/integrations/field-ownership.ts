/**
 * Decides for each product field whether the feed or the merchant has the say. The defaults give
 * texts, categories and visibility to the merchant, and prices, stock and identifiers to the feed.
 * A source's stored choices are laid over a copy of them, so the result always names an owner for
 * every known field.
 */
export type FieldOwner = 'feed' | 'merchant'

export const DEFAULT_FIELD_OWNERSHIP = {
  name: 'merchant',
  description: 'merchant',
  category: 'merchant',
  subcategory: 'merchant',
  brand: 'merchant',
  image: 'merchant',
  variant_name: 'merchant',
  custom_fields: 'merchant',
  seo_title: 'merchant',
  seo_description: 'merchant',
  seo_keywords: 'merchant',
  tags: 'merchant',
  google_product_category: 'merchant',
  meta_product_category: 'merchant',
  is_online_enabled: 'merchant',
  price: 'feed',
  cost_price: 'feed',
  stock: 'feed',
  threshold: 'feed',
  barcode: 'feed',
  barcode_type: 'feed',
  gtin: 'feed',
  mpn: 'feed',
  condition: 'feed',
  weight_grams: 'feed',
  dimensions_cm: 'feed',
  online_price: 'feed',
  online_sale_price: 'feed',
} satisfies Record<string, FieldOwner>

/**
 * "satisfies" checks the owners yet keeps the exact keys, so this is a union of field names rather
 * than string.
 */
export type OwnedField = keyof typeof DEFAULT_FIELD_OWNERSHIP

const FIELD_OWNERSHIP_FIELDS = Object.keys(DEFAULT_FIELD_OWNERSHIP) as OwnedField[]

/** Completes a source's stored choices with the defaults, and drops what has no meaning. */
export function resolveFieldOwnership(
  stored?: Record<string, unknown> | null,
): Record<OwnedField, FieldOwner> {
  // A copy, because the loop writes to it and the defaults are shared by all sources.
  const owners: Record<OwnedField, FieldOwner> = { ...DEFAULT_FIELD_OWNERSHIP }
  for (const field of FIELD_OWNERSHIP_FIELDS) {
    const owner = stored?.[field]
    // Stored data is untyped, so only the two known owners count. From { price: 'merchant', stock:
    // 'both', colour: 'feed' } price goes to the merchant, stock stays with the feed, and colour
    // is never looked at.
    if (owner === 'feed' || owner === 'merchant') owners[field] = owner
  }
  return owners
}
