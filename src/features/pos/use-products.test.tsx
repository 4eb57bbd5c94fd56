// @vitest-environment happy-dom
import { QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { afterAll, expect, test, vi } from 'vitest'
import { find, render, type } from '@/ui/testing/render'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop } from '../../../backend/testing/shops.ts'

const backend = await openTestApp()
const shop = await openShop(backend, 'Corner')
// Unlike `vi.mock`, `vi.doMock` stays where it is written. So it can use `shop`, but it affects
// only modules that are imported later, hence the dynamic imports below.
vi.doMock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: shop.id }) }))
vi.doMock('@/foundation/money/use-currency', () => ({ useCurrency: () => ({ formatPrice: String }) }))
actAs(backend, shop.token)
afterAll(() => backend.close())

const { backendClient } = await import('@/foundation/backend/backend-client')
const { appQueryClient } = await import('@/foundation/backend/query-client')
const { useStoreQuery } = await import('@/foundation/store/use-store-query')
const { getStoreProducts } = await import('@/services/products/product-items')
const { createProductWithAllVariants } = await import('@/services/products/product-service')
const { tillProductsQuery } = await import('@/services/products/till-products')
const { ProductCatalog } = await import('./product-catalog.tsx')
const { useCatalogueChanges, useProducts } = await import('./use-products.ts')

await backendClient.auth.setSession({ access_token: shop.token, refresh_token: 'unused' })

let till: ReturnType<typeof useProducts>['products'] = []
let whole: Awaited<ReturnType<typeof getStoreProducts>> | undefined
let changes: ReturnType<typeof useCatalogueChanges> | undefined

/**
 * Renders nothing and only hands the hooks' results to the test, which reads them after each
 * render.
 */
function Till() {
  till = useProducts().products
  changes = useCatalogueChanges()
  return null
}

function Catalogue() {
  const { products } = useProducts()
  return <ProductCatalog products={products} cartItems={[]} onAddToCart={async () => null} />
}

/**
 * Reads the same products under a key of its own, as a page outside the till does. `useStoreQuery`
 * puts the store's id in front, which is why the test writes to `[shop.id, 'products',
 * 'catalogue']` further down.
 */
function Inventory() {
  whole = useStoreQuery(['products', 'catalogue'], getStoreProducts).data
  return null
}

test('the till and the pages that need every column keep their rows apart, and both hear of a sale', async () => {
  await createProductWithAllVariants(
    { name: 'Mug', brand: 'Kiln' },
    [{ sku: 'M', price: 5, stock: 9 }],
    shop.id,
    crypto.randomUUID(),
  )
  // A page that isn't passed is unmounted, but its rows stay in `appQueryClient`. That is how the
  // till gets closed and opened again here.
  const show = (...pages: (() => null)[]) =>
    render(
      <QueryClientProvider client={appQueryClient}>
        {pages.map((Page) => (
          <Page key={Page.name} />
        ))}
      </QueryClientProvider>,
    )

  await show(Till)
  await vi.waitFor(() => expect(till).toMatchObject([{ name: 'Mug', stock: 9 }]))
  await show(Till, Inventory)
  await vi.waitFor(() => expect(whole).toMatchObject([{ brand: 'Kiln' }]))

  const sold = till.map(({ variant_id }) => ({ variant_id, quantity: 2 }))
  // Sells 2 of 9. Both lists must come to 7, although they are cached apart and only one was used
  // for the sale.
  await act(async () => changes?.takeSold(sold))
  await vi.waitFor(() => expect([till[0]?.stock, whole?.[0]?.stock]).toEqual([7, 7]))

  // The inventory page takes a delivery while the till is closed.
  await show(Inventory)
  const delivered = whole?.map((row) => ({ ...row, stock: 20 }))
  // Writes only the inventory's rows. The till must take over the 20 when it opens, and the check
  // below doesn't wait, so a later read would come too late for it.
  await act(async () => appQueryClient.setQueryData([shop.id, 'products', 'catalogue'], delivered))
  await show(Till)
  expect(till[0]?.stock).toBe(20)
})

test('a search that finds nothing reads the catalogue again, at most every 30 seconds', async () => {
  const add = (name: string) =>
    createProductWithAllVariants({ name }, [{ sku: name, price: 5, stock: 9 }], shop.id, crypto.randomUUID())
  const { queryKey } = tillProductsQuery(shop.id)
  // The time of the last successful read shows whether the catalogue was read again, even when the
  // rows are the same.
  const readAt = () => appQueryClient.getQueryState(queryKey)?.dataUpdatedAt
  const isListed = (name: string) => document.body.textContent?.includes(name)
  const search = async (text: string) => {
    find('searchbox', 'Search products').focus()
    await type(text)
    // Longer than the search waits for the next letter.
    await act(() => new Promise((resume) => setTimeout(resume, 300)))
  }
  await add('Plate')
  // With `staleTime: 0` the backend is asked even if the test before left fresh rows. This also
  // starts the 30 seconds anew.
  await appQueryClient.fetchQuery({ ...tillProductsQuery(shop.id), staleTime: 0 })
  await render(
    <QueryClientProvider client={appQueryClient}>
      <Catalogue />
    </QueryClientProvider>,
  )
  // Comes after the read, so the cached catalogue doesn't have it.
  await add('Bowl')
  const firstRead = readAt()
  await search('bowl')
  // Nothing is found, but the last read was less than 30 seconds ago, so its time must not change.
  expect([isListed('No products match'), readAt()]).toEqual([true, firstRead])

  const halfAMinuteAgo = Date.now() - 30_000
  // Returns the same rows and only sets their time back, which spares the test half a minute of
  // waiting.
  await act(async () => appQueryClient.setQueryData(queryKey, (rows) => rows, { updatedAt: halfAMinuteAgo }))
  await search('plate')
  // The rows are old enough now, but this search finds the plate, so no read may follow. Age alone
  // isn't a reason.
  expect([isListed('Plate'), readAt()]).toEqual([true, halfAMinuteAgo])
  await search('bowl')
  // Now both conditions hold: nothing matches, and 30 seconds have passed. The catalogue is read
  // again and the bowl turns up without another search.
  await vi.waitFor(() => expect(isListed('Bowl')).toBe(true))
})
