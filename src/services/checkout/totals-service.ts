import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import {
  buildTaxShipTo,
  quoteAutomaticTax,
  type TaxAddress,
  toTaxLines,
} from '@/services/checkout/automatic-tax'
import type { CartItem } from '@/services/checkout/cart'
import {
  type AutomaticTax,
  buildTotalsInput,
  type CheckoutTotals,
  type ChosenOffers,
  toCheckoutTotals,
} from '@/services/checkout/totals'

const ANSWER_TIMEOUT_MS = 10_000

export interface TotalsRequest {
  storeId: string
  /** The sale's idempotency key, created when the checkout opens. */
  checkoutKey: string
  cart: CartItem[]
  offers: ChosenOffers
  storeCountry: string | null
  /** Set where the automatic tax service is on. */
  automaticTax: { storeAddress: TaxAddress; customer: { id: string; address: string | null } | null } | null
}

export interface ComputedTotals {
  totals: CheckoutTotals
  /** What the automatic tax service said, or null. */
  tax: AutomaticTax | null
}

/** What the sale comes to, with the automatic tax service's amount where it gives one. */
export async function refreshCheckoutTotals(request: TotalsRequest): Promise<ComputedTotals> {
  const { storeId, checkoutKey, cart, offers, storeCountry, automaticTax } = request
  const customer = automaticTax?.customer
  const tax = automaticTax
    ? await quoteAutomaticTax({
        storeId,
        shipTo: customer?.address
          ? buildTaxShipTo(customer.address, storeCountry)
          : automaticTax.storeAddress,
        lines: toTaxLines(cart),
        customerCode: `MV-${customer?.id ?? 'WALKIN'}`,
      })
    : null
  await setStoreContext(storeId)
  const data = unwrap(
    await backendClient
      .rpc('compute_checkout_totals', {
        p_store_id: storeId,
        p_input: buildTotalsInput(checkoutKey, cart, offers, storeCountry, tax),
      })
      .abortSignal(AbortSignal.timeout(ANSWER_TIMEOUT_MS)),
    'Error computing checkout totals:',
  )
  return { totals: toCheckoutTotals(data, offers), tax }
}
