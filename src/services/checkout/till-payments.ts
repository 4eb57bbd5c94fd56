import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { roundToCents } from '@/foundation/money/money'
import { type AskedPayment, closePaymentLink, type PaymentOutcome } from '@/services/checkout/payment-links'
import type { Confirmation } from '@/services/checkout/tenders'

/** On a connection that hangs, the next poll may get through. */
const ANSWER_TIMEOUT_MS = 10_000

/** What the backend knows of payments: the checkout's own, and those without a sale that it may use. */
export async function getTillPayments(storeId: string, checkoutKey: string) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .rpc('get_till_payments', { p_store_id: storeId, p_checkout_key: checkoutKey })
      .abortSignal(AbortSignal.timeout(ANSWER_TIMEOUT_MS)),
  )
}

export type TillPayment = Awaited<ReturnType<typeof getTillPayments>>[number]

/** Sets a payment aside for a checkout, or puts it back, so that every till may use it. */
export async function pickPayment(
  storeId: string,
  { paymentId, checkoutKey, putsBack }: { paymentId: string; checkoutKey: string; putsBack?: boolean },
): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('pick_payment', {
      p_store_id: storeId,
      p_payment_id: paymentId,
      p_checkout_key: checkoutKey,
      p_puts_back: putsBack,
    }),
  )
}

/** Ends the wait for a checkout's payments. A provider's page is closed if it can be, so that nobody pays there any more. */
export async function stopPaymentWait(
  storeId: string,
  checkoutKey: string,
  { asked, leaves = false }: { asked?: AskedPayment; leaves?: boolean } = {},
): Promise<void> {
  await setStoreContext(storeId)
  const stops: PromiseLike<unknown>[] = [
    backendClient.rpc('stop_payment_wait', {
      p_store_id: storeId,
      p_checkout_key: checkoutKey,
      p_leaves: leaves,
    }),
  ]
  if (asked) stops.push(closePaymentLink(storeId, asked))
  // What is paid all the same is found and listed.
  await Promise.allSettled(stops)
}

/** The checkout's own money. */
export const receivedOf = (payments: TillPayment[]) =>
  payments.filter((payment) => payment.is_own && payment.received_at)

export const sumOf = (payments: { amount: number }[]) =>
  roundToCents(payments.reduce((sum, { amount }) => sum + amount, 0))

/** The payment that a sale names: the largest, which pays for it alone if one does. */
export const mainPayment = (payments: TillPayment[]): TillPayment | undefined =>
  payments.toSorted((one, other) => other.amount - one.amount)[0]

/** How a checkout's wait stands by what the backend knows, whichever of its payments the customer made. */
export function reportedOutcome(payments: TillPayment[], asked: AskedPayment, total: number): PaymentOutcome {
  const received = receivedOf(payments)
  const main = mainPayment(received)
  if (main && sumOf(received) >= total) return { state: 'paid', ...confirmationOf(main) }
  const own = payments.find(
    ({ id, requested_as, is_own }) => is_own && (id === asked.id || requested_as === asked.id),
  )
  if (own?.received_at) return { state: 'short' }
  return own?.refusal ? { state: 'refused', message: own.refusal } : { state: 'pending' }
}

export const confirmationOf = ({ id, provider, reference, sender }: TillPayment): Confirmation => ({
  provider,
  reference,
  sender,
  ...(provider === 'mpesa_c2b' && { c2bPaymentId: id }),
})
