/*
 * Takes a cart through the till's own steps without a screen. The store context is set, the goods
 * are read, the offers are found and all of them applied, and the totals are worked out once.
 * `pay` then commits the sale with those same totals, offers and free items, so what the caller
 * has checked is what is sold.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { CartItem } from '@/services/checkout/cart'
import { applySelectedOffers, buildFreeItems, EMPTY_ELIGIBLE_OFFERS } from '@/services/checkout/offers'
import { detectEligibleOffers } from '@/services/checkout/offers-service'
import { createPosSale } from '@/services/checkout/sale-commit'
import { buildPaymentDetails } from '@/services/checkout/tenders'
import { refreshCheckoutTotals } from '@/services/checkout/totals-service'
import type { GiftCard } from '@/services/marketing/gift-cards-service'

const ACTOR = { createdBy: null, processedByName: null, userStoreRole: null }

interface CheckoutOptions {
  /** A customer's id, or nobody known. */
  customer?: string
  /** With all that the till ticks by itself. */
  withOffers?: boolean
  giftCard?: GiftCard | null
}

async function cartOf(lines: { variantId: string; quantity: number }[]): Promise<CartItem[]> {
  const ids = lines.map(({ variantId }) => variantId)
  const rows = unwrap(await backendClient.from('inventory_view').select('*').in('variant_id', ids))
  // The cart follows the order of `lines`, not that of the rows. A variant that the view does not
  // return is left out without an error.
  return lines.flatMap(({ variantId, quantity }) =>
    rows.filter((row) => row.variant_id === variantId).map((row) => ({ ...row, quantity })),
  )
}

/** A cart at the till's checkout, with the figures that the cashier sees. `pay` commits the sale. */
export async function openCheckout(
  storeId: string,
  lines: { variantId: string; quantity: number }[],
  { customer = 'walkin', withOffers = false, giftCard = null }: CheckoutOptions,
) {
  // Comes first, because the reading of the inventory view names no store.
  await setStoreContext(storeId)
  const cart = await cartOf(lines)
  const eligibleOffers = withOffers
    ? await detectEligibleOffers(storeId, cart, customer)
    : EMPTY_ELIGIBLE_OFFERS
  const idsOf = (offers: { id: string }[]) => offers.map(({ id }) => id)
  const appliedOffers = applySelectedOffers(
    eligibleOffers,
    idsOf(eligibleOffers.promotions),
    idsOf(eligibleOffers.campaigns),
  )
  const freeItems = buildFreeItems(cart, appliedOffers.appliedPromotions)
  // Of the automation rules just the first applies, and null stands for none.
  const offers = { ...appliedOffers, automationRule: eligibleOffers.automationRules[0] ?? null, giftCard }
  // Returned to the caller, who can pick phone payments under this key before `pay` uses it for
  // the sale.
  const checkoutKey = crypto.randomUUID()
  const refreshed = await refreshCheckoutTotals({
    storeId,
    checkoutKey,
    cart,
    offers,
    storeCountry: 'Kenya',
    automaticTax: null,
  })
  const { totals } = refreshed

  /** With the payment to the store's number, where that is the method. */
  function pay(method: string, payment: { id: string; transaction_id: string | null } | null = null) {
    // The cash handed over is the total rounded up to a whole unit, 105 for 104.40, so it covers
    // the total.
    const details = buildPaymentDetails(
      { method, cashAmount: String(Math.ceil(totals.total)), phoneNumber: '' },
      { provider: method, reference: payment?.transaction_id ?? null, c2bPaymentId: payment?.id },
      { checkoutKey, ...refreshed, offers, freeItems },
    )
    return createPosSale(storeId, cart, method, details, customer, ACTOR)
  }
  return { checkoutKey, totals, freeItems, pay }
}
