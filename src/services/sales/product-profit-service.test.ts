/*
 * Checks the low-margin report against a test backend, with sales written straight into the
 * database. The backend and the shop are opened once for the file, and the shop's token is put in
 * place again before each test.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let profit: typeof import('./product-profit-service.ts')

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // Imported only once openTestApp has resolved, so the service loads into a test app that is
  // already set up.
  profit = await import('./product-profit-service.ts')
})
afterAll(() => backend.close())
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  actAs(backend, shop.token)
})

test('products below the margin are told from those at it', async () => {
  // Adds one product with a single variant priced at 100, and one cash sale of it. Only the cost
  // and the quantity vary, so the margin is 100 minus the cost.
  const sold = (name: string, cost: number, quantity = 2) =>
    backend.database.query(
      `with product as (insert into products (store_id, name) values ($1, $2) returning id),
         variant as (insert into product_variants (store_id, product_id, sku, price, cost_price) select $1, id, $2, 100, $3 from product returning id),
         sale as (insert into sales (store_id, total, payment_method) values ($1, 200, 'cash') returning id)
       insert into sale_items (sale_id, store_id, inventory_id, quantity, price, subtotal)
       select sale.id, $1, variant.id, $4::integer, 100, 100 * $4::integer from sale, variant`,
      [shop.id, name, cost, quantity],
    )
  await sold('At it', 80)
  await sold('Below', 80.01)
  await sold('Loss', 120)
  // A quantity of 0 also makes the subtotal 0, so the analysis skips this line despite its high
  // cost.
  await sold('Unsold', 500, 0)
  const rows = await profit.getLowMarginProducts(shop.id)
  // 'At it' earns exactly 20 percent and stays out. 'Below' brings in 200 at a cost of 160.02: a
  // profit of 39.98, or 19.99 percent.
  expect(rows.map((row) => [row.product_name, row.profit_margin, row.total_profit])).toEqual([
    ['Loss', -20, -40],
    ['Below', 19.99, 39.98],
  ])
  // All the sales above are in-store ones, so the online channel has nothing to report.
  expect(await profit.getLowMarginProducts(shop.id, 20, undefined, undefined, 'online')).toEqual([])
})
