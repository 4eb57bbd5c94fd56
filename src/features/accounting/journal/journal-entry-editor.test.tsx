// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, createContext, useState } from 'react'
import { expect, test, vi } from 'vitest'
import { click, render, type } from '@/ui/testing/render'

/**
 * The mock below reads this variable at each call, so assigning a new day takes effect at the next
 * render.
 */
let today = '2026-12-31'
// Builds a new Response for each request, because a response body can be read only once.
vi.stubGlobal('fetch', async () => new Response('[]'))
vi.doMock('@/services/reports/use-store-today', () => ({ useStoreToday: () => today }))
vi.doMock('@/foundation/store/use-store', () => ({
  useStoreId: () => 'shop',
  useCurrentStore: () => ({ storeId: 'shop', store: null }),
}))
vi.doMock('@/foundation/money/use-currency', () => ({
  CurrencyContext: createContext(null),
  useCurrency: () => ({ formatPrice: String, currencySymbol: '$' }),
}))
/**
 * Imported after the mocks are registered: doMock is not hoisted, so a static import would load
 * the real modules first.
 */
const { JournalEntryEditor } = await import('./journal-entry-editor.tsx')

/**
 * Keeps the editor mounted and switches only isOpen, because the draft lives in the editor's own
 * form state.
 */
function Journal() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setIsOpen(true)}>
        New
      </button>
      <JournalEntryEditor isOpen={isOpen} onClose={() => setIsOpen(false)} onSuccess={() => {}} />
    </>
  )
}

/**
 * Queries the document anew each time, since closing the dialog removes its fields.
 */
const date = () => document.querySelector<HTMLInputElement>('[type="date"]')?.value
const reference = () => document.querySelector<HTMLInputElement>('[placeholder="Optional reference"]')

test('a new entry bears the day on which it is begun, however long the page has been open', async () => {
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Journal />
    </QueryClientProvider>,
  )
  await click('button', 'New')
  expect(date()).toBe('2026-12-31')
  await click('button', 'Cancel')

  // The untouched form was closed on the old day and must show the new one when reopened.
  today = '2027-01-01'
  await click('button', 'New')
  expect(date()).toBe('2027-01-01')
  // The type helper is given no target, so the field needs the focus first.
  await act(async () => reference()?.focus())
  await type('Till 1')
  await click('button', 'Cancel')

  today = '2027-01-02'
  await click('button', 'New')
  // The typed reference makes the draft dirty, so it keeps 2027-01-01 although today is
  // 2027-01-02.
  expect([date(), reference()?.value]).toEqual(['2027-01-01', 'Till 1'])
})
