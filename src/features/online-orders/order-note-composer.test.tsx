// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { afterAll, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop } from '../../../backend/testing/shops.ts'

/**
 * The tests run against a test backend instead of stubbed answers, and share this one shop, so
 * what a test stores is there for those after it.
 */
const backend = await openTestApp()
afterAll(() => backend.close())
const shop = await openShop(backend, 'Harbour')
// Unlike vi.mock, doMock isn't hoisted and affects just later imports. That's why the service and
// the composer are imported dynamically below: a static import would run first and load the real
// useStoreId.
vi.doMock('@/foundation/store/use-store', () => ({ useStoreId: () => shop.id }))
const { OnlineOrdersService: orders, orderQuery } = await import(
  '@/services/online-orders/online-orders-service'
)
const { OrderNoteComposer } = await import('./order-note-composer.tsx')

/** Reads an order of the first status; it gets the second elsewhere before somebody marks it as shipped. */
async function shipAfter(before: string, after: string, fulfillment_method = 'delivery') {
  actAs(backend, shop.token)
  const order = { total_amount: 116, customer_name: 'Ada King', fulfillment_method }
  const { id } = await orders.create(order, shop.id)
  await orders.update(id, { order_status: before }, shop.id)
  // By default this client counts what it has read as fresh for good. The cache holds the first
  // status, so a warning about the second one needs another read after the change.
  const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } })
  // Has to come before the second update, as this is the outdated order that the composer gets.
  const seen = await client.fetchQuery(orderQuery(shop.id, id))
  if (!seen) throw new Error('The order was not created')
  await orders.update(id, { order_status: after }, shop.id)
  await render(
    <QueryClientProvider client={client}>
      <OrderNoteComposer
        order={seen}
        toStatus="shipped"
        tokens={{}}
        isSavedForOthers={fulfillment_method === 'pickup'}
        onCancel={() => {}}
        onSkip={() => {}}
        onSave={async () => {}}
      />
    </QueryClientProvider>,
  )
  // Lets a test wait for the reads that are still running.
  return client
}

test('of two people who pack an order, the second hears that it has been shipped', async () => {
  await shipAfter('processing', 'shipped')
  // Polls, because the warning can't show before the fresh read has come back.
  await expect.poll(() => document.body.textContent).toContain('Already marked as shipped')
})

test('whoever moved an order back ships it again without a warning', async () => {
  // The cache says "shipped" and the database "processing", so a composer that trusted the cache
  // would warn here at once.
  const client = await shipAfter('shipped', 'processing')
  expect(document.body.textContent).toContain('Moving to Shipped')
  expect(document.body.textContent).not.toContain('Already marked')
  // Waits until no read is left running before the test ends.
  await expect.poll(() => client.isFetching()).toBe(0)
})

test('who collects an order reads that it is ready, and gets no saved message about a delivery', async () => {
  // Goes to the shop that all tests share, so the earlier ones run without a saved message.
  await backend.database.query(
    `insert into order_status_note_presets (store_id, to_status, name, body) values ($1, 'shipped', 'Rider', 'The rider calls you')`,
    [shop.id],
  )
  await shipAfter('processing', 'processing', 'pickup')
  await expect.poll(() => document.body.textContent).toContain('“Rider” is not filled in')
  // The message was found, as its name is shown, and yet its text stays out of the field.
  expect(document.querySelector('textarea')?.value).toBe('')
  expect(document.body.textContent).toContain('Moving to Ready')
})
