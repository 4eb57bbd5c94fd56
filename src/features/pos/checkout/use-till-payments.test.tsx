// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import type { CartItem } from '@/services/checkout/cart'
import type { TillPayment } from '@/services/checkout/till-payments'
import { click, render } from '@/ui/testing/render'
import { useSaleMemory } from '../cart-memory'
import { useTillPayments } from './use-till-payments'

/**
 * Vitest moves the vi.mock factories above the imports, so the state they share with the tests is
 * hoisted too. The owner is the checkout key that holds the payment, and losesRequest makes one
 * pick fail.
 */
const backend = vi.hoisted(() => ({ answer: () => {}, owner: '', losesRequest: true }))
/**
 * Holds back the list of payments until a test calls backend.answer, so that the state before the
 * first answer can be seen.
 */
const answering = new Promise<void>((resolve) => {
  backend.answer = resolve
})

vi.mock('@/foundation/auth/use-auth', () => ({ useAuth: () => ({ user: { id: 'kip' } }) }))
vi.mock('@/foundation/money/use-currency', () => ({ useCurrency: () => ({ currency: { code: 'KES' } }) }))
vi.mock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: 'shop' }) }))
vi.mock('@/services/checkout/till-payments', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  async getTillPayments(_: string, key: string) {
    await answering
    // Ownership is worked out at each read, so a successful pick shows only once the list is
    // fetched again.
    const payment = { id: 'paid', amount: 500, is_own: backend.owner === key, received_at: '2026-01-01' }
    return [payment as TillPayment]
  },
  async pickPayment(_: string, { checkoutKey, putsBack }: { checkoutKey: string; putsBack?: boolean }) {
    // The cashier leaves before this is answered.
    if (putsBack) await new Promise(() => {})
    // Fails once. The hook picks again only when 5 seconds have passed since the last attempt,
    // hence the long timeouts below.
    if (backend.losesRequest) {
      backend.losesRequest = false
      throw new Error('Failed to fetch')
    }
    backend.owner = checkoutKey
  },
}))

function Till({ total }: { total: number }) {
  const till = useTillPayments({ checkoutKey: 'changed', total, pendingId: null, enabled: true })
  return (
    <>
      <output>{till.isUnsure ? 'unsure' : till.missing}</output>
      {till.received.map((payment) => (
        <button key={payment.id} type="button" onClick={() => till.release(payment)}>
          Don't use
        </button>
      ))}
    </>
  )
}

const openTill = (total: number) =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <Till total={total} />
    </QueryClientProvider>,
  )
const shown = () => document.querySelector('output')?.textContent

test('a payment follows its cart before more is asked for, also after a lost request, until the cashier puts it back', async () => {
  const memory = useSaleMemory()
  const cart = [{ variant_id: 'oil' } as CartItem]
  // The kept variant is still in the cart, so the payment counts as paid earlier.
  memory.keep({ cart, received: { ids: ['paid'], variantIds: ['oil'] } })
  await openTill(580)
  expect(shown()).toBe('unsure')
  backend.answer()
  const shownTexts = new Set<unknown>()
  await vi.waitFor(
    () => {
      shownTexts.add(shown())
      expect(shown()).toBe('80')
    },
    { timeout: 20_000 },
  )
  // The set keeps each text seen on the way, so a passing 580, the full total, would fail here.
  // What remains is 580 - 500 = 80.
  expect([...shownTexts]).toEqual(['unsure', '80'])
  expect(memory.recall().received?.ids).toEqual(['paid'])
  await click('button', "Don't use")
  // The request to put it back never settles, so the memory has to be emptied before any answer.
  expect(memory.recall().received?.ids).toEqual([])
})

// A rest of 0.95 is under one shilling and counts as nothing, while a rest of exactly 1 is still
// asked for.
test.each([
  [500.95, '0'],
  [501, '1'],
])('of %d, the 500 that were paid by M-Pesa leave %s to pay', async (total, missing) => {
  backend.answer()
  backend.owner = 'changed'
  await openTill(total)
  await vi.waitFor(() => expect(shown()).toBe(missing), { timeout: 20_000 })
})
