// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { CurrencyContext, type CurrencyContextValue } from '@/foundation/money/use-currency'
import type { B2BInvoice } from '@/services/wholesale/orders-service'
import { render, type } from '@/ui/testing/render'

// The dialog is imported dynamically after this, so that the modules it loads already get the
// mocked store.
vi.mock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: 'depot' }) }))
const { RecordRefundDialog } = await import('./record-refund-dialog.tsx')

test('the amount to give back follows the way it was received, unless it was typed', async () => {
  const invoice = { id: '1', invoice_number: 'WINV-00001', amount_paid: 60 } as B2BInvoice
  // The amount due, 40, lies between the two receipts, so both limits are tested: cash is capped
  // by its receipt at 10.50, bank by the amount due.
  const receipts = [
    { method: 'cash', amount: 10.5 },
    { method: 'bank', amount: 49.5 },
  ]
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <CurrencyContext
        value={{ formatPrice: String } as Partial<CurrencyContextValue> as CurrencyContextValue}
      >
        <RecordRefundDialog invoice={invoice} receipts={receipts} due={40} onClose={() => {}} />
      </CurrencyContext>
    </QueryClientProvider>,
  )
  const [amount, method] = [document.querySelector('input'), document.querySelector('select')]
  if (!amount || !method) throw new Error('The form lacks a field')
  const choose = (value: string) =>
    act(async () => {
      // React hears the event at its root, hence `bubbles`; `act` waits until the form has
      // rendered the change.
      method.value = value
      method.dispatchEvent(new Event('change', { bubbles: true }))
    })
  expect(amount.value).toBe('10.50')
  await choose('bank')
  // No more than what was paid for goods that haven't shipped.
  expect(amount.value).toBe('40.00')
  amount.focus()
  // 7 equals neither suggestion, so it counts as typed and must outlast the change of method.
  await type('7')
  await choose('cash')
  expect(amount.value).toBe('7')
})
