import { checkMpesaPush } from '@/services/checkout/mpesa'
import { type AskedPayment, checkPaymentLink, type PaymentOutcome } from '@/services/checkout/payment-links'

const POLL_MS = 3000
const PUSH_TIMEOUT_MS = 180_000
const LINK_POLLS = 200
/** On a connection that hangs, the next poll may get through. */
const ANSWER_TIMEOUT_MS = 15_000

/** The number of polls before a pending payment is abandoned. A Stripe session expires by itself. */
function maxPollsFor(method: string): number {
  if (method === 'mpesa') return PUSH_TIMEOUT_MS / POLL_MS
  return method === 'stripe' ? Number.POSITIVE_INFINITY : LINK_POLLS
}

/** The status of a push or a link; null if the request fails or hangs, which says nothing about the payment. */
export function askAfter(
  storeId: string,
  asked: AskedPayment,
  isWanted: boolean,
): Promise<PaymentOutcome | null> {
  const answer =
    asked.method === 'mpesa' ? checkMpesaPush(storeId, asked.id) : checkPaymentLink(storeId, asked, isWanted)
  const silence = new Promise<null>((resolve) => setTimeout(resolve, ANSWER_TIMEOUT_MS, null))
  return Promise.race([answer.catch(() => null), silence])
}

export type PaymentEnd = Exclude<PaymentOutcome, { state: 'pending' }> | { state: 'timed-out' }

/**
 * Polls a payment until it is paid or declined, one request at a time. After the returned function is called,
 * responses are ignored, including one in flight.
 */
export function watchPayment(
  storeId: string,
  asked: AskedPayment,
  onEnd: (end: PaymentEnd) => void,
): () => void {
  let stopped = false
  let polls = 0

  async function poll() {
    polls += 1
    const outcome = await askAfter(storeId, asked, true)
    if (stopped) return
    if (outcome && outcome.state !== 'pending') return onEnd(outcome)
    if (outcome && polls >= maxPollsFor(asked.method)) return onEnd({ state: 'timed-out' })
    timer = setTimeout(poll, POLL_MS)
  }
  let timer = setTimeout(poll, asked.isPaid ? 0 : POLL_MS)

  return () => {
    stopped = true
    clearTimeout(timer)
  }
}
