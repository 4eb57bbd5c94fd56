/*
 * Reads and changes the signed-in shopper's cart through backend procedures. Each change is
 * followed by a fresh read, so callers get the cart as the backend now has it, with its prices and
 * stock limits. It also takes over what the shopper collected as a guest, entry by entry, and
 * checks the cart for problems.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { roundToCents } from '@/foundation/money/money'
import { isUnavailable } from '../account/guest-list'
import { pendingCheckoutKey } from '../checkout/checkout-key'
import { buildCartSummary, type CartSummary } from './cart-summary'
import { guestLineId, readGuestCart, setGuestQuantity } from './guest-cart'
import { tellLess } from './tell-less'

const SESSION_KEY = 'marketplace_session_id'
const CART_TIMEOUT_MS = 15_000
const PAID_ALREADY = 'Your payment for it went through, so it is ordered already.'

/**
 * Only errors make a cart invalid; one with nothing but warnings is still valid.
 */
interface CartValidationResult {
  valid: boolean
  errors: { itemId: string; productName: string; error: string }[]
  warnings: { itemId: string; productName: string; warning: string }[]
}

interface CartAddition {
  productId: string
  /** Left out, the product's default variant. */
  variantId?: string
  quantity: number
  /** The idempotency key. */
  key?: string
}

/** The browser's cart id, by which merchants group abandoned carts. It gives no access to a cart. */
function getSessionId(): string {
  // Made before storage is touched, so that the catch has an id to return. Where storage throws,
  // each call gives a new one.
  const fresh = `session_${Date.now()}_${Math.random().toString(36).slice(2, 15)}`
  try {
    const id = localStorage.getItem(SESSION_KEY) ?? fresh
    localStorage.setItem(SESSION_KEY, id)
    return id
  } catch {
    return fresh
  }
}

/**
 * A line whose quantity the backend has just lowered is announced: 5 in the cart with 3 left
 * returns 3 with a former 5. One lowered to 0 is announced too and then left out, so the filter
 * must come after the loop.
 */
async function getLines() {
  const response = await backendClient
    .rpc('get_shopper_cart')
    .abortSignal(AbortSignal.timeout(CART_TIMEOUT_MS))
  const lines = unwrap(response, 'Error fetching cart:')
  for (const { product, quantity, former_quantity } of lines)
    if (quantity < former_quantity) tellLess(product.product_name, quantity)
  return lines.filter(({ quantity }) => quantity > 0)
}

/**
 * Going over the stock is refused in an ordinary add, but cut to what is left in a move: with 4 in
 * the cart and 5 in stock, adding 2 fails, while moving 3 ends at 5.
 */
async function addLine({ productId, variantId, quantity, key }: CartAddition, isMove = false): Promise<void> {
  const response = await backendClient.rpc('add_to_cart', {
    p_product_id: productId,
    p_variant_id: variantId,
    p_quantity: quantity,
    p_session_id: getSessionId(),
    p_idempotency_key: key,
    p_moves: isMove,
  })
  unwrap(response, 'Error in addToCart:')
}

const getCart = async (): Promise<CartSummary> => buildCartSummary(await getLines())

/** The signed-in shopper's cart. The backend checks ownership and stock, and sets the prices. */
export const marketplaceCartService = {
  getCart,

  async addToCart(addition: CartAddition): Promise<CartSummary> {
    // If the add succeeds and the read fails, the call still rejects. Trying again with the same
    // key is then harmless, as the backend counts a key once.
    await addLine(addition)
    return getCart()
  },

  async updateQuantity(itemId: string, quantity: number): Promise<CartSummary> {
    unwrap(await backendClient.rpc('set_cart_quantity', { p_line_id: itemId, p_quantity: quantity }))
    return getCart()
  },

  // Setting 0 removes the line. For a line of another shopper this changes nothing and doesn't
  // reject, unlike setting a higher quantity.
  removeFromCart: (itemId: string): Promise<CartSummary> => marketplaceCartService.updateQuantity(itemId, 0),

  async clearCart(): Promise<void> {
    unwrap(await backendClient.rpc('clear_shopper_cart', {}))
  },

  /** Leaves what another device has added since. */
  async takeBought({ items }: CartSummary): Promise<CartSummary> {
    const p_bought = items.map(({ variant_id, quantity }) => ({ variant_id, quantity }))
    unwrap(await backendClient.rpc('take_from_shopper_cart', { p_bought }))
    return getCart()
  },

  async clearStoreItems(storeId: string): Promise<CartSummary> {
    // The same procedure as in `clearCart`; the store id is what keeps the other stores' lines.
    unwrap(await backendClient.rpc('clear_shopper_cart', { p_store_id: storeId }))
    return getCart()
  },

  /**
   * Moves the guest cart into the account's, and returns what was dropped for lack of stock. An entry that
   * failed for another reason stays for the next try.
   */
  async mergeCart(): Promise<{ productName: string; reason: string }[]> {
    const droppedItems = []
    const items = readGuestCart()
    const p_key = pendingCheckoutKey()
    // Asked only if there are entries to move and a checkout is pending. A failure here rejects
    // before any entry has moved, so the guest cart stays whole.
    const paidVariants =
      items.length > 0 && p_key ? unwrap(await backendClient.rpc('keep_checkout_hold', { p_key })) : []
    for (const item of items) {
      try {
        // The entry's own key makes a repeated move count once, whether its answer was lost or two
        // loads run at the same time.
        await addLine({ ...item, key: item.moveKey }, true)
      } catch (error) {
        if (!isUnavailable(error)) continue
        const isPaid = paidVariants.some((id) => id === item.variantId)
        droppedItems.push({ productName: item.productName, reason: isPaid ? PAID_ALREADY : error.message })
      }
      // Reached by entries that were moved or are unavailable; the `continue` above skips it for
      // the rest. Removing them one at a time means an interrupted move resumes with what is left.
      setGuestQuantity(guestLineId(item), 0)
    }
    return droppedItems
  },

  /** Reading the cart has already dropped what left the catalogue and lowered quantities to the stock. */
  async validateCart(): Promise<CartValidationResult> {
    const errors: CartValidationResult['errors'] = []
    const warnings: CartValidationResult['warnings'] = []
    // Never rejects: a failed read becomes an error without an item, which makes the cart invalid.
    try {
      for (const { id, product, added_price, unit_price } of await getLines()) {
        const item = { itemId: id, productName: product.product_name }
        if (!product.in_stock) {
          errors.push({ ...item, error: 'Product is out of stock' })
          continue
        }
        if (product.low_stock_alert) warnings.push({ ...item, warning: 'Low stock - order soon' })
        // Rounding takes out floating-point noise, so a difference of exactly one cent gives no
        // warning: 0.30 - 0.29 comes out slightly above 0.01. A change from 100 to 90 gives one.
        if (roundToCents(Math.abs(added_price - unit_price)) > 0.01)
          warnings.push({ ...item, warning: `Price changed from ${added_price} to ${unit_price}` })
      }
    } catch {
      errors.push({ itemId: '', productName: '', error: 'Error validating cart' })
    }
    return { valid: errors.length === 0, errors, warnings }
  },

  getCartItemCount: async (): Promise<number> => (await getCart()).total_items,
}
