import { PAYMENT_POLL_MS, type PaymentOutcome } from '@/services/checkout/payment-links'

interface AwaitedPayment {
  check(): Promise<PaymentOutcome>
  /** After so many questions an open payment is given up; null for one that ends by itself. */
  patience: number | null
}

type Ended = Exclude<PaymentOutcome, { state: 'pending' }> | { state: 'timed-out' }

/**
 * Asks after a payment until it is paid or refused, one question at a time. Once the returned function is called,
 * no answer counts any more, not even one that is under way.
 */
export function watchPayment(
  { check, patience }: AwaitedPayment,
  onEnd: (outcome: Ended) => void,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopped = false
  let asked = 0

  async function ask() {
    asked += 1
    // A question that fails says nothing of the payment.
    const outcome = await check().catch(() => null)
    if (stopped) return
    if (outcome && outcome.state !== 'pending') return onEnd(outcome)
    if (outcome && patience !== null && asked >= patience) return onEnd({ state: 'timed-out' })
    timer = setTimeout(ask, PAYMENT_POLL_MS)
  }
  timer = setTimeout(ask, PAYMENT_POLL_MS)

  return () => {
    stopped = true
    clearTimeout(timer)
  }
}
