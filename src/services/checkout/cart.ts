import type { Store } from '@/foundation/backend/records'
import { roundToCents } from '@/foundation/money/money'
import type { TillProduct } from '@/services/products/till-products'

/** A line of the till's cart: the catalogue row, and how many of it. */
export interface CartItem extends TillProduct {
  quantity: number
  /** The codes of the scanned units, where each unit has its own. */
  scannedBarcodes?: string[]
  /** The quantity that was typed and refused, until another one is accepted. */
  refused?: string
  /** How many there were when another quantity was typed: "*5" may mean five more. */
  before?: number
}

/** What an offer gives away beside the cart; it is shown and sold apart from it. */
export interface FreeItem extends CartItem {
  isFreeItem: true
  /** The `id` of the cart line that it copies. */
  originalProductId: string
}

/** The store's header on the way to the receipt; what the store left empty is absent. */
export interface StoreDetails {
  storeName?: string
  address?: string
  city?: string
  country?: string
  phone?: string
  email?: string
  website?: string
  logo?: string
  timeZone?: string
}

type StoreHeader = Partial<
  Pick<
    Store,
    | 'store_name'
    | 'full_address'
    | 'city'
    | 'country'
    | 'phone'
    | 'email'
    | 'website'
    | 'logo_url'
    | 'timezone'
  >
>

export function toStoreDetails(store: StoreHeader): StoreDetails {
  return {
    storeName: store.store_name || undefined,
    address: store.full_address || undefined,
    city: store.city || undefined,
    country: store.country || undefined,
    phone: store.phone || undefined,
    email: store.email || undefined,
    website: store.website || undefined,
    logo: store.logo_url || undefined,
    timeZone: store.timezone || undefined,
  }
}

export const lineAmount = (line: Pick<CartItem, 'price' | 'quantity'>): number =>
  roundToCents((line.price || 0) * (line.quantity || 0))

export function cartSubtotal(cart: readonly Pick<CartItem, 'price' | 'quantity'>[]): number {
  return roundToCents(cart.reduce((sum, line) => sum + lineAmount(line), 0))
}

/** The editors also keep copies of other fields among the attributes, which tell no variants apart. */
const COPIED_FIELDS = new Set(['condition', 'gtin', 'mpn'])

const optionsIn = (attributes: Record<string, string> | null | undefined) =>
  Object.entries(attributes ?? {}).filter(([name]) => !COPIED_FIELDS.has(name))

/** The variant in full, where its name alone could be any of them: "Honey, 250 g". */
export function fullName({
  name,
  variant_name,
  variant_attributes,
}: Pick<TillProduct, 'name' | 'variant_name' | 'variant_attributes'>): string {
  const attributes = optionsIn(variant_attributes).map(([, value]) => value)
  const variant = attributes.length || variant_name === 'Default' ? attributes : [variant_name]
  return [name, ...variant].filter(Boolean).join(', ')
}

/** "Size: M, Colour: Red"; empty where the variant has no options. */
export const attributesText = (attributes: Record<string, string> | null | undefined): string =>
  optionsIn(attributes)
    .map(([name, value]) => `${name}: ${value}`)
    .join(', ')

/** What tells a variant from the others of its product; null for the only one. */
export const variantLabel = ({
  variant_name,
  variant_attributes,
}: Pick<TillProduct, 'variant_name' | 'variant_attributes'>): string | null =>
  attributesText(variant_attributes) || (variant_name === 'Default' ? null : variant_name)

/** The cart at the prices in force, where some have changed since it was filled. */
export function repriceCart(cart: CartItem[], newPrices: Record<string, number>): CartItem[] {
  return cart.map((line) => {
    const price = newPrices[line.variant_id]
    return price === undefined ? line : { ...line, price, selling_price: price }
  })
}
