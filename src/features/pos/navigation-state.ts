import type { CartItem, StoreDetails } from '@/services/checkout/cart'

export const NEW_SALE = '/sales/new'
export const CHECKOUT = '/sales/checkout'

/** The sale before this one, for the change and the goods that are still to be handed over. */
export interface LastSale {
  /** The page stays when another store is chosen. */
  storeId: string
  total: number
  /** Null unless it was paid in cash. */
  change: number | null
  /** The codes of units that the till chose: on a phone the checkout names them below the payment. */
  unscannedUnits?: string[]
}

/** What the new-sale page may find in its navigation state. */
export interface NewSaleState {
  lastSale?: LastSale
}

export interface CheckoutHandOff {
  cartItems: CartItem[]
  storeDetails: StoreDetails | null
  /** The sale's idempotency key. */
  checkoutKey: string
}
