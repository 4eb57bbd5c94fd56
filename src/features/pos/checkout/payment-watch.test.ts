/*
 * Checks when `watchPayment` ends a payment and when it reports silence, on a fake clock. It has
 * two sources, both mocked: `check` asks the provider, and `read` returns the payments the till
 * knows of. Each test sets their answers, starts `watch` and then moves the clock, so that order
 * matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PaymentOutcome } from '@/services/checkout/payment-links'
import type { TillPayment } from '@/services/checkout/till-payments'
import type { OpenPayment } from '../cart-memory'
import { watchPayment } from './payment-watch'

/**
 * `vi.mock` is moved above the imports, so what its factories use has to be hoisted with it.
 */
const { check, read } = vi.hoisted(() => ({
  check: vi.fn<() => Promise<PaymentOutcome>>(),
  read: vi.fn<() => Promise<TillPayment[]>>(),
}))
vi.mock('@/services/checkout/payment-links', () => ({ checkPaymentLink: check }))
// Only the reading is replaced; the other exports of the module stay real.
vi.mock('@/services/checkout/till-payments', async (load) => ({
  ...(await load<object>()),
  getTillPayments: read,
}))

const PAID: PaymentOutcome = { state: 'paid', provider: 'paystack', reference: 'r' }

// The reset also drops answers queued by `Once` that a test left over. By default a payment stays
// pending and no money has come.
beforeEach(() => {
  vi.useFakeTimers()
  check.mockReset().mockResolvedValue({ state: 'pending' })
  read.mockReset().mockResolvedValue([])
})
afterEach(() => vi.useRealTimers())

/**
 * Collects each call in order, so a payment that ended twice would show as two entries. The total
 * of 20 and the id 'r' are what `money` matches below.
 */
function watch(method: string) {
  const ends: string[] = []
  const silences: boolean[] = []
  const sale = { details: { checkoutKey: 'key', total: 20 } }
  const payment = { asked: { method, id: 'r', url: null }, sale } as OpenPayment
  const stop = watchPayment(
    'store',
    payment,
    [],
    ({ state }) => ends.push(state),
    (isSilent) => silences.push(isSilent),
  )
  return { ends, silences, stop }
}

// The limit is tested on both sides: mpesa is still open after 179,999 ms and timed out at
// 180,000. An hour isn't enough to end stripe.
test.each([
  ['mpesa', 180, ['timed-out']],
  ['paystack', 600, ['timed-out']],
  ['stripe', 3600, []],
])('an open payment by %s after %i s', async (method, seconds, expected) => {
  const { ends } = watch(method)
  await vi.advanceTimersByTimeAsync(seconds * 1000 - 1)
  expect(ends).toEqual([])
  await vi.advanceTimersByTimeAsync(1)
  expect(ends).toEqual(expected)
})

// The first question fails, the second never settles, and all later ones say paid. Asking on after
// the end would therefore add a second 'paid'.
test('a question that fails or is never answered tells the cashier, and a payment ends once', async () => {
  check
    .mockRejectedValueOnce(new Error('offline'))
    .mockReturnValueOnce(new Promise(() => undefined))
    .mockResolvedValue(PAID)
  const { ends, silences } = watch('paystack')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(silences).toEqual([true])
  await vi.advanceTimersByTimeAsync(20_000)
  expect(ends).toEqual(['paid'])
})

// The single failure is followed by an answer and gives no warning. Three in a row give one
// `true`, and the default pending answer then gives `false`.
test('the cashier is told while a provider goes on refusing to say how the payment stands', async () => {
  check.mockRejectedValueOnce(new Error('down')).mockResolvedValueOnce({ state: 'pending' })
  for (let poll = 0; poll < 3; poll++) check.mockRejectedValueOnce(new Error('revoked'))
  const { silences } = watch('stripe')
  await vi.advanceTimersByTimeAsync(18_000)
  expect(silences).toEqual([false, true, false])
})

// An answer takes 5 seconds and the stop comes after 4, so none has arrived by then.
test('an answer that is under way when the cashier gives up completes nothing', async () => {
  check.mockImplementation(() => new Promise((answer) => setTimeout(answer, 5000, PAID)))
  const { ends, stop } = watch('paystack')
  await vi.advanceTimersByTimeAsync(4000)
  stop()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(ends).toEqual([])
})

/**
 * Unless changed, this pays the full 20 for the link that was asked for.
 */
const money = (fields: Partial<TillPayment>): TillPayment => ({
  id: 'p',
  provider: 'stripe',
  requested_as: 'r',
  reference: 'r',
  amount: 20,
  sender: null,
  received_at: '2026-01-01',
  is_own: true,
  refusal: null,
  ...fields,
})

// 12 and 8 make up the 20. A lone 12 is short if it came for 'r', but changes nothing if it came
// for an earlier link.
test.each<[string, Partial<TillPayment>[], string[]]>([
  ['its payment is reported', [{}], ['paid']],
  ['an earlier link of the checkout is paid', [{ requested_as: 'earlier' }], ['paid']],
  ['two payments make up the total', [{ amount: 12 }, { id: 'q', requested_as: 'q', amount: 8 }], ['paid']],
  ['less has come than was asked for', [{ amount: 12 }], ['short']],
  ['the part that came before is known', [{ requested_as: 'earlier', amount: 12 }], []],
  ['the money is for another sale', [{ is_own: false }], []],
  ['the customer refused', [{ received_at: null, refusal: 'Cancelled' }], ['refused']],
])('while the provider does not answer, %s', async (_, payments, expected) => {
  // With the provider failing throughout, the outcome can only come from `read`.
  check.mockRejectedValue(new Error('down'))
  read.mockResolvedValue(payments.map(money))
  const { ends } = watch('stripe')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(ends).toEqual(expected)
})
