// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { TenderDetails } from './tender-details.tsx'
import type { Checkout } from './use-checkout'

vi.mock('@/foundation/money/use-currency', () => ({
  useCurrency: () => ({ formatPrice: (amount: number) => `KSh ${amount}`, currency: { code: 'KES' } }),
}))

test('a customer is not told to pay nothing while the total is unknown', async () => {
  const checkout = { selectedPayment: 'mpesa_c2b', totals: { total: 0 }, due: null, phoneNumber: '' }
  await render(<TenderDetails checkout={checkout as Checkout} />)
  expect(document.body.textContent).toContain('Amount: …')
})
