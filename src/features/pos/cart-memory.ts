import { namespacedKey, storageNamespace } from '@/foundation/local-storage'
import type { CartItem } from '@/services/checkout/cart'
import type { PosPaymentDetails } from '@/services/checkout/sale-payload'

/** Money that has come in for a sale that is not committed yet. */
export interface PaidTender {
  method: string
  details: PosPaymentDetails
  /** The customer's id or "walkin". */
  customerId: string
}

/** What a till keeps of an unfinished sale, for a reload and for a way back from the checkout. */
export interface KeptSale {
  cart: CartItem[]
  /** Made when this very cart was first taken to the checkout: it is sold once under it. */
  checkoutKey?: string
  paid?: PaidTender
}

/** Each window is a till of its own, so this is the window's storage and not the browser's. */
const key = () => namespacedKey(storageNamespace(), 'open_sale')

export interface Owner {
  userId: string | undefined
  storeId: string | null
}
const nameOf = ({ userId, storeId }: Owner) => `${userId} ${storeId}`

/** The person's unfinished sale in the store; nobody finds another's. */
export function recallSale(owner: Owner): KeptSale {
  try {
    const kept: (KeptSale & { owner: string }) | null = JSON.parse(sessionStorage.getItem(key()) ?? 'null')
    if (kept?.owner === nameOf(owner)) return kept
  } catch {}
  return { cart: [] }
}

export function keepSale(owner: Owner, sale: KeptSale): void {
  try {
    if (sale.cart.length) {
      sessionStorage.setItem(key(), JSON.stringify({ ...sale, owner: nameOf(owner) }))
    } else sessionStorage.removeItem(key())
  } catch {}
}
