/** A wholesale business's position in the supply chain. */
export const VENDOR_TYPES = ['supplier', 'manufacturer', 'distributor', 'wholesaler'] as const
/**
 * Derived from the array, so a type added there fails the check in both records below until it has
 * a label and a description. The options at the end are a plain list and have to be extended by
 * hand.
 */
export type VendorType = (typeof VENDOR_TYPES)[number]

/**
 * Short names, for places where the type is only mentioned.
 */
export const VENDOR_TYPE_LABELS: Record<VendorType, string> = {
  supplier: 'Supplier',
  manufacturer: 'Manufacturer',
  distributor: 'Distributor',
  wholesaler: 'Wholesaler',
}

/**
 * Written to the business itself, to help it tell the four apart.
 */
export const VENDOR_TYPE_DESCRIPTIONS: Record<VendorType, string> = {
  supplier: 'You supply raw materials, components or unbranded goods to other producers.',
  manufacturer: 'You make the finished products you sell.',
  distributor: 'You are an authorised reseller for a brand or manufacturer, usually in set regions.',
  wholesaler: 'You buy in bulk and resell to other businesses.',
}

/** The same choice as merchants say it of themselves. */
export const WHOLESALE_VENDOR_TYPE_OPTIONS: { value: VendorType; label: string }[] = [
  { value: 'wholesaler', label: 'Wholesaler — I sell in bulk to retailers' },
  { value: 'distributor', label: 'Distributor — I carry other brands to market' },
  { value: 'manufacturer', label: 'Manufacturer — I make what I sell' },
  { value: 'supplier', label: 'Supplier — I supply parts or materials' },
]
