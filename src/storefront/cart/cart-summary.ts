/*
 * Defines the cart's shape and works out its totals from a flat list of lines. Guest and account
 * carts both pass through the same builder, so the views needn't know which one they show.
 */
import { roundToCents } from '@/foundation/money/money'
import type { MarketplaceProductViewRow } from '../catalogue/product-row'

/** The cart's estimate for each store. The checkout quotes the real fee. */
export const FLAT_STORE_SHIPPING_FEE = 200

/** What the cart needs of a catalogue row; a guest's line has no more. */
export type CartProduct = Pick<
  MarketplaceProductViewRow,
  | 'product_id'
  | 'variant_id'
  | 'store_id'
  | 'store_name'
  | 'product_name'
  | 'product_slug'
  | 'variant_image'
  | 'final_price'
> &
  Partial<MarketplaceProductViewRow>

/**
 * A guest's line has the same shape: its id is made from the variant, `customer_id` is null and
 * both timestamps are the moment it was built.
 */
export interface ShoppingCartLine {
  id: string
  session_id: string
  customer_id: string | null
  product_id: string
  variant_id: string
  store_id: string
  quantity: number
  unit_price: number
  total_price: number
  created_at: string
  updated_at: string
  product: CartProduct
}

/**
 * `item_count` adds up quantities, so a single line of 4 counts as 4.
 */
export interface CartStoreGroup {
  store_id: string
  store_name: string
  store_logo: string | null
  store_location: string | null
  items: ShoppingCartLine[]
  subtotal: number
  item_count: number
}

export interface CartSummary {
  items: ShoppingCartLine[]
  grouped_by_store: CartStoreGroup[]
  total_items: number
  subtotal: number
  estimated_shipping: number
  estimated_tax: number
  grand_total: number
  stores_count: number
}

/**
 * Rounds the finished sum, because adding fractions in floating point leaves tiny remainders. No
 * lines give 0.
 */
const sumOf = (lines: ShoppingCartLine[], field: 'quantity' | 'total_price') =>
  roundToCents(lines.reduce((sum, line) => sum + line[field], 0))

/**
 * Stores appear in the order of their first line, as a `Set` keeps insertion order. Lines worth
 * 700 from one store and 100 from another give a subtotal of 800, shipping of 2 × 200 and a grand
 * total of 1200.
 */
export function buildCartSummary(
  items: ShoppingCartLine[],
  feePerStore = FLAT_STORE_SHIPPING_FEE,
): CartSummary {
  const groups = [...new Set(items.map((line) => line.store_id))].map((storeId): CartStoreGroup => {
    const lines = items.filter((line) => line.store_id === storeId)
    const product = lines[0]?.product
    return {
      store_id: storeId,
      store_name: product?.store_name || 'Unknown Store',
      store_logo: product?.store_logo ?? null,
      store_location: product?.store_location ?? null,
      items: lines,
      subtotal: sumOf(lines, 'total_price'),
      item_count: sumOf(lines, 'quantity'),
    }
  })
  const subtotal = sumOf(items, 'total_price')
  const shipping = feePerStore * groups.length
  return {
    items,
    grouped_by_store: groups,
    total_items: sumOf(items, 'quantity'),
    subtotal,
    estimated_shipping: shipping,
    estimated_tax: 0,
    grand_total: roundToCents(subtotal + shipping),
    stores_count: groups.length,
  }
}

/**
 * One shared object, so nobody may change it in place. With no stores the shipping is 0 too.
 */
export const EMPTY_CART = buildCartSummary([])
