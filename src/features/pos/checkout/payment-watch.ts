import { checkPaymentLink, type PaymentOutcome } from '@/services/checkout/payment-links'
import { getTillPayments, reportedOutcome } from '@/services/checkout/till-payments'
import { describePaymentMethod, isDirectMethod } from '@/services/payments/payment-methods'
import type { OpenPayment } from '../cart-memory'

const POLL_MS = 3000
const PUSH_TIMEOUT_MS = 180_000
const LINK_POLLS = 200
/** After so long without an answer the cashier is told. */
const SILENCE_MS = 9000
/** On a connection that hangs, the next poll may get through. */
const ANSWER_TIMEOUT_MS = 15_000

/** The number of polls before a pending payment is abandoned. */
function maxPollsFor(method: string): number {
  if (isDirectMethod(method)) return PUSH_TIMEOUT_MS / POLL_MS
  return describePaymentMethod(method)?.page?.expires ? Number.POSITIVE_INFINITY : LINK_POLLS
}

/** Null if the request fails or hangs, which says nothing about the payment. */
function orSilence<Answer>(answer: Promise<Answer>): Promise<Answer | null> {
  const silence = new Promise<null>((resolve) => setTimeout(resolve, ANSWER_TIMEOUT_MS, null))
  return Promise.race([answer.catch(() => null), silence])
}

/**
 * The status of a checkout's payment, null if nobody can say. The backend is asked first: a webhook may have reported the
 * payment, or an earlier one of the same checkout, while the provider doesn't answer.
 */
export async function askAfter(
  storeId: string,
  { asked, sale }: OpenPayment,
  isWanted: boolean,
): Promise<PaymentOutcome | null> {
  const { checkoutKey, total } = sale.details
  const payments = await orSilence(getTillPayments(storeId, checkoutKey))
  const reported = payments && reportedOutcome(payments, asked, total)
  if (isDirectMethod(asked.method) || (reported && reported.state !== 'pending')) return reported
  return orSilence(checkPaymentLink(storeId, asked, isWanted))
}

export type PaymentEnd = Exclude<PaymentOutcome, { state: 'pending' }> | { state: 'timed-out' }

/**
 * Polls a payment until it is paid or declined, one request at a time. After the returned function is called,
 * responses are ignored, including one in flight.
 */
export function watchPayment(
  storeId: string,
  payment: OpenPayment,
  /** Other payments that the same checkout has asked for, which the customer may still make. */
  earlier: OpenPayment[],
  onEnd: (end: PaymentEnd) => void,
  /** Whether the provider has stopped saying how the payment stands. */
  onSilence: (isSilent: boolean) => void,
): () => void {
  const { asked } = payment
  let stopped = false
  let polls = 0
  const awaitSilence = () => setTimeout(onSilence, SILENCE_MS, true)
  // A question may hang for longer.
  let silence = awaitSilence()

  async function poll() {
    polls += 1
    const outcome = await askAfter(storeId, payment, true)
    if (stopped) return
    if (outcome) {
      clearTimeout(silence)
      onSilence(false)
      if (outcome.state !== 'pending') return onEnd(outcome)
      silence = awaitSilence()
    }
    // What the provider says of one of them is recorded, and found by the next poll.
    const other = earlier[polls % earlier.length]
    if (other) void askAfter(storeId, other, false)
    if (outcome && polls >= maxPollsFor(asked.method)) return onEnd({ state: 'timed-out' })
    timer = setTimeout(poll, POLL_MS)
  }
  let timer = setTimeout(poll, asked.isPaid ? 0 : POLL_MS)

  return () => {
    stopped = true
    clearTimeout(timer)
    clearTimeout(silence)
  }
}
