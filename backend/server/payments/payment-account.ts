import type { PaymentOutcome } from '../../../src/services/checkout/payment-links.ts'
import type { Charge } from './money.ts'
import type { PayingStore } from './store.ts'

/** What the backend asks of a merchant's account with a payment provider. */
export interface PaymentAccount {
  /** Records what a payment has brought, whether or not a till still waits for it. */
  check(store: PayingStore, reference: string): Promise<PaymentOutcome | undefined>
}

export interface PageRequest extends Charge {
  /** Our own name for the payment, new with each request. */
  reference: string
  /** Where the provider sends its receipt. */
  email?: unknown
  /** Notes for the merchant's own books with the provider. */
  metadata?: unknown
  /** Where the customer's browser goes afterwards. */
  successUrl?: unknown
  cancelUrl?: unknown
}

/** A provider that takes the payment on a page of its own. */
export interface PaymentPages extends PaymentAccount {
  /** `id` is the provider's name for the payment, by which it is checked: letters, digits, - and _. */
  open(store: PayingStore, request: PageRequest): Promise<{ id: string; url: string | null }>
  /** Records the money before it says "paid". What the customer has only approved is taken if a till still wants it. */
  check(store: PayingStore, id: string, isWanted?: boolean): Promise<PaymentOutcome>
  /** Closes the page, so that nobody pays there any more. */
  close?(store: PayingStore, id: string): Promise<unknown>
}
