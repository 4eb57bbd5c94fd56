// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { serverNow } from '@/foundation/runtime/server-clock'
import { render } from '@/ui/testing/render'
import { LatePayments, ReceivedPayments } from './received-payments.tsx'
import type { Checkout } from './use-checkout'

// Kenyan shillings switch on the rounding rules that these tests are about, and the plain format
// prints the number as it is.
vi.mock('@/foundation/money/use-currency', () => ({
  useCurrency: () => ({ formatPrice: (amount: number) => `KSh ${amount}`, currency: { code: 'KES' } }),
}))
vi.mock('@/foundation/store/use-store-timezone', () => ({ useStoreTimezone: () => 'Africa/Nairobi' }))

/**
 * Stamped with the server's clock, since LatePayments compares against the same clock and ignores
 * what is older than a day.
 */
const payment = (amount: number) => ({
  id: 'one',
  provider: 'mpesa_c2b',
  amount,
  received_at: new Date(serverNow()).toISOString(),
})

test.each([
  [157, 'Click "Complete" to finish the sale.'],
  [158, 'The customer paid KSh 1.41 too much.'],
])('of %d shillings for 156.59, only what can be sent back is too much', async (amount, text) => {
  // Counted in cents so that no stray decimals reach the text. 157 gives -0.41, less than one
  // shilling over, which is treated as settled; 158 gives -1.41, which is reported as too much.
  const checkout = { received: [payment(amount)], missing: (15659 - amount * 100) / 100, isReceived: true }
  await render(<ReceivedPayments checkout={checkout as Checkout} />)
  expect(document.body.textContent).toContain(text)
})

test.each([
  ['mpesa_c2b', true],
  ['mpesa_api', false],
])('whose money has come by %s is checked on the customer’s phone: %s', async (provider, isChecked) => {
  // Nothing is missing in either case, so the provider alone decides whether the comparison is
  // asked for.
  const checkout = { received: [{ ...payment(130), provider }], missing: 0, isReceived: true }
  await render(<ReceivedPayments checkout={checkout as Checkout} />)
  expect(document.body.textContent?.includes('Compare sender and code')).toBe(isChecked)
})

test('a late payment of the next whole shilling is not overlooked beside cash', async () => {
  // 156.59 rounds up to 157, which matches. 158 is neither the exact sum nor the rounded one, so
  // it is left out as another customer's.
  const checkout = { offered: [payment(157), payment(158)], askedByTill: 156.59, due: 156.59 }
  await render(<LatePayments checkout={checkout as Checkout} />)
  expect(document.body.textContent).toContain('KSh 157')
  expect(document.body.textContent).not.toContain('KSh 158')
})
