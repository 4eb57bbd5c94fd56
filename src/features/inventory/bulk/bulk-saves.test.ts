import { afterAll, expect, test } from 'vitest'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import { openShop } from '../../../../backend/testing/shops.ts'
import { type BulkAction, bulkReducer, openBulkState } from './bulk-state.ts'

const backend = await openTestApp()
const { backendClient } = await import('@/foundation/backend/backend-client')
const { setBulkRefreshSuppressed } = await import('@/services/products/product-catalog')
const { createBulkSaves } = await import('./bulk-saves.ts')

afterAll(() => backend.close())

test('products with hundreds of variants are more than one request may bring, and are saved', async () => {
  setBulkRefreshSuppressed(true)
  const shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  await backend.database.query(
    `with made as (insert into products (store_id, name) select $1, 'Shirt ' || n from generate_series(1, 13) n returning id)
     insert into product_variants (store_id, product_id, sku, price, is_default)
     select $1, id, id || '-' || n, 10, n = 1 from made, generate_series(1, 400) n`,
    [shop.id],
  )
  const { data } = await backendClient.from('inventory_view').select('*').throwOnError()
  let state = openBulkState(data)
  const dispatch = (action: BulkAction) => {
    state = bulkReducer(state, action)
  }
  for (const { product_id: productId, variants } of state.groups) {
    const raised = variants.map((one) => ({ ...one, price: '12' }))
    dispatch({ type: 'change', productId, change: (group) => ({ ...group, variants: raised }) })
  }
  expect(await createBulkSaves(async () => null)(state, shop.id, dispatch, () => {})).toEqual({
    saved: 13,
    failed: [],
  })
})
