/*
 * Keeps a guest's cart as a list in local storage and presents it in the same shape as an
 * account's cart. Each change reads the stored list anew, saves the whole of it and returns a
 * summary of what was saved. Prices and names are copies, renewed when the cart is loaded or the
 * product is added again.
 */
import { roundToCents } from '@/foundation/money/money'
import { newId } from '@/foundation/runtime/new-id'
import { getCurrentOffers, readGuestList, saveGuestList } from '../account/guest-list'
import { buildCartSummary, type CartProduct, type CartSummary } from './cart-summary'
import { tellLess } from './tell-less'

export const GUEST_CART_STORAGE_KEY = 'brellix_shop_guest_cart'
/**
 * Limits the entries, not the pieces: a full cart still takes more of a variant it already holds.
 */
const MAX_LINES = 100

export interface GuestCartItem {
  productId: string
  /** Absent, it means the default variant; the next load fills it in. */
  variantId?: string
  variantName?: string
  storeId: string
  quantity: number
  unitPrice: number
  productName: string
  storeName: string
  imageUrl?: string
  slug: string
  inStock?: boolean
  /** The idempotency key of the move into an account's cart. */
  moveKey?: string
}

export const readGuestCart = () => readGuestList<GuestCartItem>(GUEST_CART_STORAGE_KEY)

export const saveGuestCart = (items: GuestCartItem[]) =>
  buildGuestCartSummary(saveGuestList(GUEST_CART_STORAGE_KEY, items))

/**
 * An entry without a variant goes by its product id, so its line id changes once a load has filled
 * in the variant. The same function must be used wherever entries are matched.
 */
export const guestLineId = (item: GuestCartItem) => `guest-${item.variantId ?? item.productId}`

/**
 * Leaves out `quantity` and `moveKey`, so spreading it over a stored entry renews the product's
 * details and keeps both.
 */
const describe = (product: CartProduct) => ({
  productId: product.product_id,
  variantId: product.variant_id,
  variantName: product.variant_name ?? undefined,
  storeId: product.store_id,
  unitPrice: product.final_price,
  productName: product.product_name,
  storeName: product.store_name,
  imageUrl: product.variant_image ?? undefined,
  slug: product.product_slug,
  inStock: product.in_stock,
})

function buildGuestCartSummary(items: GuestCartItem[]): CartSummary {
  const now = new Date().toISOString()
  const lines = items.map((item) => {
    const ids = { product_id: item.productId, variant_id: item.variantId ?? '', store_id: item.storeId }
    return {
      ...ids,
      id: guestLineId(item),
      session_id: 'guest-session',
      customer_id: null,
      quantity: item.quantity,
      unit_price: item.unitPrice,
      total_price: roundToCents(item.unitPrice * item.quantity),
      created_at: now,
      updated_at: now,
      product: {
        ...ids,
        product_name: item.productName,
        variant_name: item.variantName,
        variant_image: item.imageUrl ?? null,
        final_price: item.unitPrice,
        store_name: item.storeName,
        product_slug: item.slug,
        in_stock: item.inStock,
      },
    }
  })
  // No shipping is estimated for a guest, which makes the grand total equal to the subtotal.
  return buildCartSummary(lines, 0)
}

/** The cart at today's prices, without what is no longer on sale. If the lookup fails, it is shown as stored. */
export async function loadGuestCart(): Promise<CartSummary> {
  const storedItems = readGuestCart()
  const offers = await getCurrentOffers(storedItems)
  // Without any offers nothing is judged to be off sale, so the entries stay as they are.
  if (offers.length === 0) return buildGuestCartSummary(readGuestCart())
  // Offers come in the order of the entries that were sent. Pairing them by line id keeps the
  // match right if the list has changed by the second read.
  const offerOf = new Map(storedItems.map((item, index) => [guestLineId(item), offers[index]]))
  // Read again: the shopper may have changed the cart meanwhile.
  return saveGuestCart(
    readGuestCart().flatMap((item) => {
      const offer = offerOf.get(guestLineId(item))
      // An offer renews the entry. Undefined means that it was added during the lookup, so it
      // stays unchanged. Only null, for what is no longer on sale, gets past this line to be
      // announced and dropped.
      if (offer !== null) return { ...item, ...(offer && describe(offer)) }
      tellLess(item.productName, 0)
      return []
    }),
  )
}

export function addToGuestCart(product: CartProduct, quantity: number): CartSummary {
  const items = readGuestCart()
  const existingItem = items.find((item) => item.variantId === product.variant_id)
  if (!existingItem && items.length >= MAX_LINES) throw new Error('Your cart is full.')
  // The quantity adds up, as in 2 + 1 = 3, while the details come from the product as it is now.
  // The move key has to be new: under one already used, the backend could take the larger amount
  // for a repeat.
  const addedItem = {
    ...describe(product),
    quantity: (existingItem?.quantity ?? 0) + quantity,
    moveKey: newId(),
  }
  return saveGuestCart(
    existingItem ? items.map((item) => (item === existingItem ? addedItem : item)) : [...items, addedItem],
  )
}

/** Leaves what another tab has added since. */
export function takeBoughtByGuest({ items: boughtLines }: CartSummary): CartSummary {
  const bought = new Map(boughtLines.map(({ id, quantity }) => [id, quantity]))
  const items = readGuestCart().map((item) => ({
    ...item,
    quantity: item.quantity - (bought.get(guestLineId(item)) ?? 0),
  }))
  // Filtering by more than 0 also covers an entry that was lowered after the purchase: 1 left
  // minus 2 bought gives -1.
  return saveGuestCart(items.filter((item) => item.quantity > 0))
}

/**
 * Replaces the quantity and doesn't add to it; 0 removes the entry. An id that matches nothing
 * leaves the list as it was.
 */
export function setGuestQuantity(lineId: string, quantity: number): CartSummary {
  const items = readGuestCart().map((item) => (guestLineId(item) === lineId ? { ...item, quantity } : item))
  return saveGuestCart(items.filter((item) => item.quantity > 0))
}
