import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { PaymentOutcome } from '@/services/checkout/payment-links'
import { watchPayment } from './payment-watch'

const { check } = vi.hoisted(() => ({ check: vi.fn<() => Promise<PaymentOutcome>>() }))
vi.mock('@/services/checkout/mpesa', () => ({ checkMpesaPush: check }))
vi.mock('@/services/checkout/payment-links', () => ({ checkPaymentLink: check }))

const PAID: PaymentOutcome = { state: 'paid', provider: 'paystack', reference: 'r' }

beforeEach(() => {
  vi.useFakeTimers()
  check.mockReset().mockResolvedValue({ state: 'pending' })
})
afterEach(() => vi.useRealTimers())

function watch(method: string) {
  const ends: string[] = []
  return {
    ends,
    stop: watchPayment('store', { method, id: 'r', url: null }, ({ state }) => ends.push(state)),
  }
}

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

test('a question that fails or is never answered changes nothing, and a payment ends once', async () => {
  check
    .mockRejectedValueOnce(new Error('offline'))
    .mockReturnValueOnce(new Promise(() => undefined))
    .mockResolvedValue(PAID)
  const { ends } = watch('paystack')
  await vi.advanceTimersByTimeAsync(30_000)
  expect(ends).toEqual(['paid'])
})

test('an answer that is under way when the cashier gives up completes nothing', async () => {
  check.mockImplementation(() => new Promise((answer) => setTimeout(answer, 5000, PAID)))
  const { ends, stop } = watch('paystack')
  await vi.advanceTimersByTimeAsync(4000)
  stop()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(ends).toEqual([])
})
