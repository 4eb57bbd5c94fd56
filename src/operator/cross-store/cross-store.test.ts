/*
 * Checks the cross-store lists and the platform statistics against a real test database, including
 * who may read them. One backend with two shops and a small set of orders, customers and stock is
 * seeded once and shared by all the tests. Each test first switches the acting user, because the
 * service functions take no user argument. The second test also changes order statuses, so the
 * order of its steps matters and later reads see those changes.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addOperator } from '../../../backend/testing/operators.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
/**
 * Declared by type only, since the modules themselves are loaded in the setup once the backend is
 * open.
 */
let lists: typeof import('./cross-store-service')
let stats: typeof import('../statistics/statistics-service')
let retail: Shop
let wholesale: Shop

/**
 * Builds a request for the first page; both ends count, so 0 to 24 covers 25 rows.
 */
const page = <Filters>(filters: Filters) => ({ filters, sort: null, from: 0, to: 24 })
/**
 * Adds a fresh operator holding just the given capability and makes that operator the current
 * user.
 */
const actAsOperator = async (capability: string) =>
  actAs(backend, (await addOperator(backend, [capability])).token)

beforeAll(async () => {
  // The backend has to open before the two imports below, so that the services' module code runs
  // with the test app already in place.
  backend = await openTestApp()
  lists = await import('./cross-store-service')
  stats = await import('../statistics/statistics-service')
  retail = await openShop(backend, 'Retail')
  wholesale = await openShop(backend, 'Wholesale')
  // Minus 30 minutes from local midnight is 23:30 on the previous day: on 10 May it gives 9 May,
  // 23:30 local time. An order this close to midnight shows whether days are split by local time.
  const lateYesterday = new Date(new Date().setHours(0, -30, 0, 0)).toISOString()
  // Orders A and B belong to a marketplace group, C has none and so counts as external, and D is a
  // sandbox order that the totals must leave out. Only A and C are paid among the production
  // orders. The replica role keeps ordinary triggers from firing while customers, sales and stock
  // are linked, and it is reset at the end. The numbers 0, 5 and 6 serve as each variant's name
  // and SKU, and the SKU is then cast to become its stock.
  await backend.database.script(`
    update stores set b2b_enabled = true where id = '${wholesale.id}';
    delete from store_currencies;
    update stores set currency = 'USD';
    insert into store_currencies (store_id, currency_code, is_default) values ('${wholesale.id}', 'KES', true);
    with basket as (insert into marketplace_order_groups (group_number) values ('G1') returning id)
    insert into online_orders (store_id, order_number, customer_name, total_amount, payment_status, environment,
      marketplace_order_group_id, created_at)
    values ('${retail.id}', 'A', 'Ann', 100, 'paid', 'production', (select id from basket), '${lateYesterday}'),
      ('${wholesale.id}', 'B', 'Bo', 40, 'pending', 'production', (select id from basket), now()),
      ('${wholesale.id}', 'C', 'Cy', 300, 'paid', 'production', null, now()),
      ('${retail.id}', 'D', 'Di', 999, 'paid', 'sandbox', null, now());
    insert into customers (store_id, name, email, deleted_at)
    values ('${retail.id}', 'Ann', 'ann@example.test', null), ('${wholesale.id}', 'Bo', null, null),
      ('${retail.id}', 'Anna', null, now());
    set session_replication_role = replica;
    update online_orders o set customer_id = c.id from customers c where o.customer_name = c.name;
    insert into sales (store_id, customer_id, total, payment_method) select store_id, id, 5, 'cash' from customers where name = 'Ann';
    with product as (insert into products (store_id, name) values ('${retail.id}', 'Tea') returning id, store_id),
      variant as (insert into product_variants (store_id, product_id, name, sku, price)
        select store_id, id, n, n, 2 from product, unnest(array[0, 5, 6]) n returning id, store_id, sku)
    insert into inventory_tracking (store_id, variant_id, stock) select store_id, id, sku::int from variant;
    reset session_replication_role;`)
})
afterAll(() => backend.close())

test('any operator sees the totals of production orders, by currency, local day and sales scope', async () => {
  await actAsOperator('observability')
  // A, B and C make three orders. B is unpaid, so gross sales are 300 KES from C and 100 USD from
  // A, kept apart by currency. The deleted customer Anna is not among the two customers.
  expect(await stats.getPlatformOverview()).toMatchObject({
    total_stores: 2,
    total_orders: 3,
    total_customers: 2,
    gross_sales: [
      { currency: 'KES', amount: 300 },
      { currency: 'USD', amount: 100 },
    ],
  })
  const days = await stats.getOrdersByDay(14)
  expect(days.length).toBe(14)
  // The last three days hold nothing, then A from late yesterday, then B and C from today. The
  // `sv` locale writes dates as year-month-day, which matches the format of the returned date.
  expect(days.slice(-3)).toMatchObject([
    { orders: 0 },
    { orders: 1 },
    { date: new Date().toLocaleDateString('sv'), orders: 2 },
  ])
  // A range of one day covers today only, so A's 100 USD from yesterday is absent.
  expect(await stats.getPaidSales(1)).toEqual([{ currency: 'KES', amount: 300 }])
  const ranking = async (scope: 'marketplace' | 'external' | 'all') =>
    (await stats.getTopStoresBySales(5, scope)).map((row) => row.store_name)
  // Wholesale is missing from the marketplace ranking because its order there, B, is unpaid. Its
  // paid order C is external, and in the combined ranking its 300 comes before Retail's 100.
  expect([await ranking('marketplace'), await ranking('external'), await ranking('all')]).toEqual([
    ['Retail'],
    ['Wholesale'],
    ['Wholesale', 'Retail'],
  ])
})

test('the lists and their counters follow the filters', async () => {
  await actAsOperator('catalog_admin')
  // Newest first, and limited to marketplace orders: C has no group and D is neither grouped nor a
  // production order.
  expect((await lists.listMarketplaceOrders(page({}))).rows).toMatchObject([
    { order_number: 'B', currency: 'KES' },
    { order_number: 'A', currency: 'USD' },
  ])
  // The list combines its filters, so a retail store together with the wholesale type matches
  // nothing.
  expect(
    (await lists.listMarketplaceOrders(page({ storeId: retail.id, storeType: 'wholesale' }))).total,
  ).toBe(0)
  await backend.database.script(
    `update online_orders set order_status = 'processing' where order_number = 'A'`,
  )
  expect((await lists.listMarketplaceOrders(page({ status: 'processing' }))).rows).toMatchObject([
    { order_number: 'A' },
  ])
  // Retail's only order outside the marketplace is D, which is a sandbox order. The next call
  // names the wholesale store, which overrides the retail type and counts C.
  expect(await lists.getExternalOrderCount({ storeType: 'retail' })).toBe(0)
  expect(await lists.getExternalOrderCount({ storeId: wholesale.id, storeType: 'retail' })).toBe(1)
  expect(await stats.getPlatformOrderStats(wholesale.id)).toMatchObject({
    total_orders: 2,
    pending_orders: 1,
    gmv_paid: [{ currency: 'KES', amount: 300 }],
  })
  await backend.database.script(
    `update online_orders set order_status = 'cancelled' where order_number = 'B'`,
  )
  // Cancelling B takes it out of the pending count, although the statement leaves its payment
  // status as it was.
  expect((await stats.getPlatformOrderStats(wholesale.id)).pending_orders).toBe(0)

  // The text "an" fits both Ann and Anna, but Anna is deleted. Ann's two purchases are online
  // order A and the cash sale, so both sources are added up, which also makes her the one repeat
  // buyer below.
  expect((await lists.listPlatformCustomers(page({ search: 'an' }))).rows).toMatchObject([
    { name: 'Ann', store_name: 'Retail', total_purchases: 2, last_purchase: expect.any(String) },
  ])
  expect(await stats.getPlatformCustomerStats('all')).toMatchObject({
    total_customers: 2,
    with_email: 1,
    repeat_buyers: 1,
  })

  // Of the stocks 0, 5 and 6 only 5 is low: zero counts as out of stock and 6 lies above the
  // limit. The three variants of the single product Tea are counted as three products.
  const low = await lists.listPlatformProducts(page({ search: 'tea', storeId: 'all', status: 'low_stock' }))
  expect(low.rows).toMatchObject([{ stock: 5 }])
  expect(await stats.getPlatformProductStats()).toMatchObject({
    total_products: 3,
    out_of_stock: 1,
    low_stock: 1,
  })
})

// Tries a merchant and an operator with another capability, through the list procedures and
// through the views directly. Code 42501 is PostgreSQL's insufficient privilege error, and the
// direct read must return no data either.
test('without the capability no order, customer or product is shown', async () => {
  const analyst = await addOperator(backend, ['observability'])
  for (const { token } of [retail, analyst]) {
    actAs(backend, token)
    for (const list of ['orders', 'customers', 'products'] as const) {
      const client = backend.client(token)
      const paged = await client.rpc(`operator_list_${list}`, { p_match: {}, p_from: 0, p_to: 9 })
      const direct = await client.from(`operator_${list}`).select('id')
      expect([paged.error?.code, direct.data]).toEqual(['42501', null])
    }
    for (const read of [
      stats.getPlatformOrderStats,
      stats.getPlatformCustomerStats,
      stats.getPlatformProductStats,
      stats.getPlatformStoreStats,
    ])
      await expect(read()).rejects.toMatchObject({ code: '42501' })
  }
  // The analyst may see recent orders, but the customer name is blanked: B was seeded with the
  // name Bo and comes back with null.
  const recent = await backend.client(analyst.token).rpc('operator_recent_orders', { p_limit: 1 })
  expect(recent.data).toMatchObject([{ order_number: 'B', customer_name: null }])
  // The overview is open to the observability operator in the first test, yet a merchant is
  // refused.
  actAs(backend, retail.token)
  await expect(stats.getPlatformOverview()).rejects.toMatchObject({ code: '42501' })
})
