// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { afterAll, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop } from '../../../backend/testing/shops.ts'

const backend = await openTestApp()
afterAll(() => backend.close())
const shop = await openShop(backend, 'Harbour')
vi.doMock('@/foundation/store/use-store', () => ({ useStoreId: () => shop.id }))
const { OnlineOrdersService: orders, orderQuery } = await import(
  '@/services/online-orders/online-orders-service'
)
const { OrderNoteComposer } = await import('./order-note-composer.tsx')

test('of two people who pack an order, the second hears that it has been shipped', async () => {
  actAs(backend, shop.token)
  const { id } = await orders.create({ total_amount: 116, customer_name: 'Ada King' }, shop.id)
  const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } })
  const seen = await client.fetchQuery(orderQuery(shop.id, id))
  if (!seen) throw new Error('The order was not created')
  await orders.update(id, { order_status: 'shipped' }, shop.id)
  await render(
    <QueryClientProvider client={client}>
      <OrderNoteComposer
        order={seen}
        toStatus="shipped"
        tokens={{}}
        onCancel={() => {}}
        onSkip={() => {}}
        onSave={async () => {}}
      />
    </QueryClientProvider>,
  )
  await expect.poll(() => document.body.textContent).toContain('Already marked as shipped')
})
