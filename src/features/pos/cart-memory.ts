import { useAuth } from '@/foundation/auth/use-auth'
import { namespacedKey, storageNamespace } from '@/foundation/runtime/local-storage'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { CartItem } from '@/services/checkout/cart'
import type { AskedPayment } from '@/services/checkout/payment-links'
import type { PosPaymentDetails } from '@/services/checkout/sale-payload'
import type { GiftCard } from '@/services/marketing/gift-cards-service'

export interface ChosenCard extends GiftCard {
  /** Found by its code, not among the customer's own. */
  isShown?: boolean
}

/** A snapshot of the sale when payment was requested: everything that its commit needs. */
export interface TenderedSale {
  /** At the prices that were asked. */
  cart: CartItem[]
  details: PosPaymentDetails
  /** The customer's id or "walkin". */
  customerId: string
}

export interface OpenPayment {
  asked: AskedPayment
  sale: TenderedSale
  /** What to do about the customer's money while the provider holds it; empty once somebody else's sale is complete. */
  heldNote?: string
  /** The cart was emptied since: the next one may be another customer's. */
  isFromEarlierCart?: boolean
}

/** The persisted state of an unfinished sale, restored after a reload or on leaving the checkout. */
export interface KeptSale {
  cart: CartItem[]
  /** Who sells it. */
  sellerId?: string
  /** The variant whose line changed last. */
  latest?: string
  /** The idempotency key. A cart has one from its first line on, so that a duplicated tab copies it too. */
  checkoutKey?: string
  /** Payments may have been requested for this key. */
  wasAtCheckout?: boolean
  /** Who was chosen at the checkout. They may fetch one thing more. */
  customerId?: string
  /** The card that was chosen there, or null if none is to be used. */
  giftCard?: ChosenCard | null
  /** The promotions, campaigns and rewards that the cashier took off, which would apply by themselves. */
  withheld?: string[]
  /** The products that were in the cart when customer or card was last chosen, or seen at the checkout. */
  chosenFor?: string[]
  /** How this customer pays. Cash would be taken for granted otherwise, and recorded for what comes by phone. */
  method?: string
  /** What the customer was last asked to pay to the store's own M-Pesa number. */
  askedByTill?: number
  awaited?: OpenPayment
  /** Paid, but not committed yet. */
  paid?: TenderedSale
  /** The till no longer waits for these, but the customer may pay one after all. */
  givenUp?: OpenPayment[]
  /** The payments that the customer has made, and the variants that were in the cart then. */
  received?: { ids: string[]; variantIds: string[] }
}

/** The sale that has to be finished or left before anything in the cart can change. */
export const heldSale = ({ paid, awaited }: KeptSale): TenderedSale | undefined => paid ?? awaited?.sale

/** Each window is a separate till, so this uses session storage. */
const key = (owner: string) => namespacedKey(storageNamespace(), `open_sale_${owner}`)

/** The carts that were sold last in this browser. A tab that was duplicated holds the other's cart and its key. */
export const SOLD_CARTS = namespacedKey(storageNamespace(), 'sold_carts')

export function soldCarts(): string[] {
  try {
    return JSON.parse(localStorage.getItem(SOLD_CARTS) ?? '[]')
  } catch {
    return []
  }
}

export const isSoldCart = (checkoutKey: string) => soldCarts().includes(checkoutKey)

/** Calls back when another tab has sold a cart. Returns what ends that. */
export function followSoldCarts(onSold: () => void): () => void {
  const follow = (event: StorageEvent) => event.key === SOLD_CARTS && onSold()
  window.addEventListener('storage', follow)
  return () => window.removeEventListener('storage', follow)
}

/** Sales that didn't fit into session storage, or found none: they last until a reload. */
const unstoredSales = new Map<string, KeptSale>()

/** Of a sale whose cart is emptied, only money that a provider holds is remembered: the customer may want other goods. */
function withoutLines({ givenUp = [] }: KeptSale): KeptSale {
  const heldPayments = givenUp.filter(({ heldNote }) => heldNote !== undefined)
  return {
    cart: [],
    givenUp: heldPayments.length
      ? heldPayments.map((payment) => ({ ...payment, isFromEarlierCart: true }))
      : undefined,
  }
}

const withoutCustomer = (sale: KeptSale): KeptSale => ({
  ...sale,
  customerId: undefined,
  giftCard: undefined,
  withheld: undefined,
  chosenFor: undefined,
})

/**
 * The next customer's goods may be in the cart before the last one's are taken out, so that it is never empty. Whoever takes
 * another size is still the same customer.
 */
function withOwnCustomer(sale: KeptSale, changes: Partial<KeptSale>): KeptSale {
  const products = sale.cart.map(({ product_id }) => product_id)
  const isSeen = 'customerId' in changes || 'giftCard' in changes || changes.wasAtCheckout
  if (isSeen) return { ...sale, chosenFor: products }
  if (!sale.chosenFor || sale.chosenFor.some((id) => products.includes(id))) return sale
  return withoutCustomer(sale)
}

/**
 * The unfinished sale of this window and store. Whoever takes over the till goes on with its goods, but doesn't know for whom
 * they were.
 */
export function useSaleMemory() {
  const { user } = useAuth()
  const { storeId } = useCurrentStore()
  const owner = `${storeId}`

  function recall(): KeptSale {
    try {
      const sale: KeptSale = unstoredSales.get(owner) ??
        JSON.parse(sessionStorage.getItem(key(owner)) ?? 'null') ?? { cart: [] }
      if (sale.checkoutKey && isSoldCart(sale.checkoutKey)) return withoutLines(sale)
      return sale.sellerId === user?.id ? sale : withoutCustomer(sale)
    } catch {
      return { cart: [] }
    }
  }

  function keep(changes: Partial<KeptSale>): void {
    const changedSale = withOwnCustomer({ ...recall(), ...changes, sellerId: user?.id }, changes)
    const sale = changedSale.cart.length ? changedSale : withoutLines(changedSale)
    unstoredSales.delete(owner)
    try {
      if (sale.cart.length || sale.givenUp) sessionStorage.setItem(key(owner), JSON.stringify(sale))
      else sessionStorage.removeItem(key(owner))
    } catch {
      unstoredSales.set(owner, sale)
    }
  }
  return { recall, keep }
}
