/*
 * Runs the bulk save against a test backend, with the grid's reducer standing in for the mounted
 * grid. Two tests raise prices in a freshly filled shop, one with more variants than fit into a
 * request and one on a server that is slow for large bodies. The last test types several counts in
 * a row with one saver, and checks that the keeper is asked about a foreign stock movement but not
 * about the grid's own. Each test opens its own shop and acts with that shop's token.
 */
import { afterAll, expect, test } from 'vitest'
import { actAs, onSlowServer, openTestApp } from '../../../../backend/testing/app-client.ts'
import { openShop } from '../../../../backend/testing/shops.ts'
import type { CountQuestion } from '../recount/recount.ts'
import type { BulkProductGroup } from './bulk-products.ts'
import { type BulkAction, bulkReducer, openBulkState } from './bulk-state.ts'

/**
 * The app's services are imported dynamically because static imports would be evaluated before
 * this line, ahead of the test backend.
 */
const backend = await openTestApp()
const { backendClient, setStoreContext } = await import('@/foundation/backend/backend-client')
const { setBulkRefreshSuppressed } = await import('@/services/products/product-catalog')
const { createProduct, updateInventoryTracking } = await import('@/services/products/product-service')
const { createBulkSaves } = await import('./bulk-saves.ts')

afterAll(() => backend.close())

/** Raises all prices in the grid of a new shop, and saves it. */
async function saveRaisedPrices(products: number, variants: number) {
  setBulkRefreshSuppressed(true)
  const shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  await setStoreContext(shop.id)
  // Inserts directly, which spares one service call per product. Each product gets variants
  // numbered from 1, the first being the default, and the product's id in the SKU keeps SKUs
  // apart: 13 products with 400 variants make 5,200 rows at a price of 10.
  await backend.database.query(
    `with made as (insert into products (store_id, name) select $1, 'Shirt ' || n from generate_series(1, $2) n returning id)
     insert into product_variants (store_id, product_id, sku, price, is_default)
     select $1, id, id || '-' || n, 10, n = 1 from made, generate_series(1, $3) n`,
    [shop.id, products, variants],
  )
  const { data } = await backendClient.from('inventory_view').select('*').throwOnError()
  let state = openBulkState(data)
  const dispatch = (action: BulkAction) => {
    state = bulkReducer(state, action)
  }
  // The loop walks the groups as they were when it began, while each dispatch replaces `state`.
  for (const { product_id: productId, variants } of state.groups) {
    const raised = variants.map((one) => ({ ...one, price: '12' }))
    dispatch({ type: 'change', productId, change: (group) => ({ ...group, variants: raised }) })
  }
  // Only prices were changed, so no count needs an answer and the callback can return null.
  return createBulkSaves(async () => null)(state, shop.id, dispatch, () => {})
}

// 5,200 variants take a busy machine more than a minute.
test('products with hundreds of variants are more than one request may bring, and are saved', {
  timeout: 180_000,
}, async () => {
  expect(await saveRaisedPrices(13, 400)).toMatchObject({ saved: 13, failed: [] })
})

test('a server too slow for a batch gets fewer products at once', async () => {
  // Splitting gives one part more than there are matches, so this is true from ten products in a
  // body upwards; nine give ten parts.
  const outcome = await onSlowServer(
    (body) => body.split('"product":').length > 10,
    () => saveRaisedPrices(30, 1),
  )
  expect(outcome).toMatchObject({ saved: 30, failed: [] })
})

test('a count is not asked about because of those that the grid has saved itself', async () => {
  const shop = await openShop(backend, 'Kiosk')
  actAs(backend, shop.token)
  await createProduct({ name: 'Jar' }, { sku: 'JAR', price: 9, cost_price: 1, stock: 8 }, shop.id)
  const { data } = await backendClient
    .from('inventory_view')
    .select('*')
    .eq('store_id', shop.id)
    .throwOnError()
  let state = openBulkState(data)
  const dispatch = (action: BulkAction) => {
    state = bulkReducer(state, action)
  }
  const asked: CountQuestion[] = []
  // Answers every question with a stock of 8, and accepts the raises that the question reports.
  const save = createBulkSaves(async (questions) => {
    asked.push(...questions)
    return new Map(
      questions.map(({ variant_id, raises }) => [
        variant_id,
        { stock: 8, stock_shown: 8, raises_shown: raises },
      ]),
    )
  })
  // Typing must also raise `counts`, as the stock is sent only if that number differs from the
  // stored one.
  const count = (typed: string) => {
    const [group] = state.groups
    const counted = (now: BulkProductGroup) => ({
      ...now,
      variants: now.variants.map((one) => ({ ...one, stock: typed, counts: one.counts + 1 })),
    })
    dispatch({ type: 'change', productId: group?.product_id ?? '', change: counted })
    return save(state, shop.id, dispatch, () => {})
  }
  const variant = data[0]?.variant_id ?? ''
  // The keeper sees 6 between the two, and saves later.
  await updateInventoryTracking(variant, { stock_change: -2 }, shop.id)
  // The stock is back at 8, the number in the grid, yet it has gone up once since the grid was
  // read. The equal number alone would hide that, so the count of 6 has to be questioned.
  await updateInventoryTracking(variant, { stock_change: 2 }, shop.id)
  expect(await count('6')).toMatchObject({ saved: 1, failed: [] })
  expect(asked).toMatchObject([{ typed: 6, stock: 8 }])
  await count('9')
  // Saving 9 over 8 was itself a raise. The saver adds it to the raises it knows, so the 7 is sent
  // as a count that has seen it, and the number of questions stays at one.
  await count('7')
  expect(asked).toHaveLength(1)
})
