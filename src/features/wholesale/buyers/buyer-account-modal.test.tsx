// @vitest-environment happy-dom
import { QueryClientProvider } from '@tanstack/react-query'
import { afterAll, expect, test, vi } from 'vitest'
import { click, find, render, type } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'
import { actAs, dropNextResponse, openTestApp } from '../../../../backend/testing/app-client.ts'
import { openShop } from '../../../../backend/testing/shops.ts'

const backend = await openTestApp()
const shop = await openShop(backend, 'Roastery')
// `doMock` is not hoisted, so its factory can use `shop`, which exists only after the awaits
// above. It affects only later imports, which is why the modules below are loaded dynamically: a
// static import would be evaluated first, with the real store hook.
vi.doMock('@/foundation/store/use-store', () => ({
  useCurrentStore: () => ({ storeId: shop.id }),
  useStoreId: () => shop.id,
}))
actAs(backend, shop.token)
afterAll(() => backend.close())

const { appQueryClient } = await import('@/foundation/backend/query-client')
const { createBuyerAccount, listBuyerAccounts } = await import('@/services/wholesale/buyers-service')
const { BuyerAccountModal } = await import('./buyer-account-modal.tsx')

/**
 * Polls until `check` stops throwing. After ten seconds its last error is thrown and fails the
 * test.
 */
async function waitUntil(check: () => void) {
  // The form and its lists settle on their own, outside `act`.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
  await vi.waitFor(check, { timeout: 10_000 })
  vi.unstubAllGlobals()
}

test('a credit limit whose answer was lost isn’t said to be as before', async () => {
  await backend.database.query('update stores set b2b_enabled = true where id = $1', [shop.id])
  const [customer] = await backend.database.query<{ id: string }>(
    `insert into customers (store_id, name) values ($1, 'Café') returning id`,
    [shop.id],
  )
  // The terms must not be `prepaid`, as the modal disables the credit limit then. The limit starts
  // at 500 so that 900 is a real change.
  const terms = { payment_terms: 'net30', credit_limit: 500, tax_exempt: false } as const
  await createBuyerAccount(shop.id, { ...terms, customer_id: customer?.id ?? '' })
  const accounts = await listBuyerAccounts(shop.id)
  const onClose = vi.fn()
  await render(
    <QueryClientProvider client={appQueryClient}>
      <BuyerAccountModal account={accounts[0]} accounts={accounts} onClose={onClose} />
    </QueryClientProvider>,
  )
  const { htmlFor } = find('label', 'Credit limit') as HTMLLabelElement
  document.getElementById(htmlFor)?.focus()
  await type('900')
  // Drops the answer to the limit's own request, so the first save cannot tell whether 900 was
  // stored. The dialog must then stay open with the typed value, ready for a second try.
  dropNextResponse('b2b_set_credit_limit')
  await click('button', 'Save')
  await waitUntil(() => expect(document.body.textContent).toContain('Check your connection'))
  expect(onClose).not.toHaveBeenCalled()
  await click('button', 'Save')
  await waitUntil(() => expect(takeToasts()).toMatchObject([{ title: 'Buyer updated' }]))
  // Reads the account back, as the toast alone would not prove that 900 was stored.
  expect(await listBuyerAccounts(shop.id)).toMatchObject([{ credit_limit: 900 }])
})
