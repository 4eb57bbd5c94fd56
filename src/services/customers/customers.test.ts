/*
 * Runs the customer, statistics and sales services against a test backend with two shops, so that
 * access rules and database functions are exercised along with the service code. Rows that the
 * services don't create themselves are inserted directly by SQL. The tests share one database and
 * run in order, so earlier customers and sales remain unless a test deletes them. Which person a
 * service call acts for is global state, set by `actAs` and returned to the shop before each test.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
let neighbour: Shop
let customers: typeof import('./customers-service.ts')
let statistics: typeof import('./customer-statistics.ts')
let sales: typeof import('../sales/sales-service.ts')

// The services are loaded here because a static import would run their modules before
// `openTestApp` had been called.
beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  neighbour = await openShop(backend, 'Neighbour')
  customers = await import('./customers-service.ts')
  statistics = await import('./customer-statistics.ts')
  sales = await import('../sales/sales-service.ts')
})
afterAll(() => backend.close())
// Tests switch to other people, so each one starts again as the shop. Errors logged by the
// services are silenced; a failed affiliation query therefore shows only as shoppers missing from
// a list.
beforeEach(() => {
  actAs(backend, shop.token)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/**
 * A null customer makes a sale that belongs to nobody. The fixed default date lets the last
 * purchase be predicted.
 */
const buy = (customer: string | null, total: number, createdAt = '2026-01-02T10:00:00Z') =>
  backend.database.query(
    `insert into sales (store_id, customer_id, total, payment_method, created_at) values ($1, $2, $3, 'cash', $4)`,
    [shop.id, customer, total, createdAt],
  )
/**
 * The defaults make an order that counts as a purchase; override the payment or the status to get
 * one that doesn't. Its date falls between those of Zoe's two sales.
 */
const order = (customer: string, total: number, payment = 'paid', status = 'delivered') =>
  backend.database.query(
    `insert into online_orders (store_id, customer_id, total_amount, payment_status, order_status, created_at, order_number)
     values ($1, $2, $3, $4, $5, '2026-01-03T10:00:00Z', gen_random_uuid())`,
    [shop.id, customer, total, payment, status],
  )

test('a store’s customers are its own and its affiliated shoppers, with what they bought', async () => {
  const own = (name: string) => customers.createCustomer({ id: newId(), store_id: shop.id, name })
  const [zoe, ada, gone] = [await own('Zoe'), await own('Ada'), await own('Gone')]
  // Both belong to the neighbour, and Left is already deleted, so of these two only Guest may turn
  // up in the shop's list.
  const guests = await backend.database.query<{ id: string }>(
    `insert into customers (store_id, name, deleted_at) values ($1, 'Guest', null), ($1, 'Left', now()) returning id`,
    [neighbour.id],
  )
  // Linking Zoe, who is also the shop's own customer, checks that she is listed once with both
  // flags set.
  for (const { id } of [...guests, zoe, gone]) {
    await backend.database.query('insert into customer_stores (customer_id, store_id) values ($1, $2)', [
      id,
      shop.id,
    ])
  }
  await customers.deleteCustomer(gone.id, shop.id)
  // From a form that was open meanwhile.
  await expect(customers.updateCustomer(gone.id, { name: 'Back' }, shop.id)).rejects.toThrow(
    'deleted meanwhile',
  )
  // Own customers come by name, although Zoe was created before Ada, and Guest follows because
  // affiliated shoppers are appended.
  const listed = await customers.getAllCustomersForStore(shop.id)
  expect(listed.map((one) => [one.name, one.is_direct_customer, one.is_affiliated_customer])).toEqual([
    ['Ada', true, false],
    ['Zoe', true, true],
    ['Guest', false, true],
  ])

  // Zoe's purchases are two sales and one paid order: 10.1 + 20.2 + 30 = 60.3.
  await buy(zoe.id, 10.1)
  await buy(zoe.id, 20.2, '2026-01-04T10:00:00Z')
  // Belongs to no customer, so the 1000 must not appear in any figure below.
  await buy(null, 1000)
  // Gone is deleted by now, yet these 5 still count towards the shop's total sales.
  await buy(gone.id, 5)
  await order(zoe.id, 30)
  // Neither of Ada's orders counts: this one is paid but cancelled, the next is delivered but
  // unpaid. She stays at 0.
  await order(ada.id, 7, 'paid', 'cancelled')
  await order(ada.id, 7, 'pending')
  expect(await statistics.getCustomerPurchaseStatistics(zoe.id, shop.id)).toEqual({
    transactionCount: 3,
    totalSpent: 60.3,
    lastPurchase: expect.stringContaining('2026-01-04'),
  })
  expect(
    (await statistics.getCustomersWithPurchaseData(shop.id)).map((one) => [
      one.name,
      one.total_purchases,
      one.total_spent,
    ]),
  ).toEqual([
    ['Ada', 0, 0],
    ['Zoe', 3, 60.3],
    ['Guest', 0, 0],
  ])
  // Total sales are Zoe's 60.3 plus the 5 from Gone. Gone isn't counted as a buyer, so the average
  // is 65.3 / 1.
  expect(await statistics.getCustomerAggregateStatistics(shop.id)).toEqual({
    totalCustomers: 3,
    activeCustomers: 3,
    totalSales: 65.3,
    averagePurchaseValue: 65.3,
  })

  // Plants a wrong count that the sync has to bring back to 0, which shows that it also corrects
  // customers without purchases.
  await backend.database.query('update customers set total_purchases = 9 where id = $1', [ada.id])
  // Ada and Zoe only: Gone is deleted and Guest is the neighbour's customer.
  expect(await statistics.syncCustomerStatistics(shop.id)).toHaveLength(2)
  const stored = new Map((await customers.getDirectCustomers(shop.id)).map((one) => [one.name, one]))
  expect(stored.get('Zoe')).toMatchObject({
    total_purchases: 3,
    last_purchase: expect.stringContaining('2026-01-04'),
  })
  expect(stored.get('Ada')).toMatchObject({ total_purchases: 0, last_purchase: null })

  await customers.restoreCustomer(gone.id, shop.id)
  expect(await customers.getDirectCustomers(shop.id)).toHaveLength(3)
  // For another store's owner the aggregate doesn't fail; it just finds no sales.
  actAs(backend, neighbour.token)
  expect(await statistics.getCustomerAggregateStatistics(shop.id)).toMatchObject({ totalSales: 0 })
})

test('anyone holding a sale’s id sees that sale, and of it what the receipt shows', async () => {
  await buy(null, 12.5)
  const [{ id } = { id: '' }] = await backend.database.query<{ id: string }>(
    'select id from sales where total = 12.5',
  )
  // The same item data in three shapes: a JSON object, a JSON string that contains an object, and
  // a string that can't be parsed. The last must still give an item, with a null name, rather than
  // break the receipt.
  await backend.database.query(
    `insert into sale_items (store_id, sale_id, quantity, price, subtotal, items)
     select $1, $2, 1, 12.5, 12.5, item from unnest(array['{"name": "Tea"}', to_jsonb('{"name": "Milk", "isFreeItem": true}'::text), '"{"']::jsonb[]) item`,
    [shop.id, id],
  )
  // From here on the reader has only the anonymous key and the sale's id.
  actAs(backend, backend.keys.anon)
  const sale = await sales.getPublicSale(id)
  expect(sale).toMatchObject({
    id,
    total: 12.5,
    is_walk_in: true,
    items: [{ name: 'Tea', is_free: false }, { name: 'Milk', is_free: true }, { name: null }],
    store: { store_name: 'Corner' },
  })
  expect(Object.keys(sale)).not.toContain('total_cogs')
  // A store's id is well formed but matches no sale, and PGRST116 is PostgREST's code for not
  // finding the single row asked for.
  await expect(sales.getPublicSale(shop.id)).rejects.toMatchObject({ code: 'PGRST116' })
  await expect(sales.getPublicSale('')).rejects.toThrow('Transaction ID is required')
})

test('today’s figures and those of a period', async () => {
  // Clears what earlier tests sold, items before the sales they refer to, so that the figures
  // start from nothing.
  await backend.database.query('delete from sale_items')
  await backend.database.query('delete from sales')
  // Noon keeps the sale well away from midnight on either side. On the first of a month,
  // `setDate(0)` rolls back to the last day of the month before.
  const yesterday = new Date()
  yesterday.setDate(yesterday.getDate() - 1)
  yesterday.setHours(12, 0, 0, 0)
  // With no sales on either day, the average and the growth must be 0 rather than the result of
  // dividing by zero.
  expect(await sales.getTodaySalesStats(shop.id)).toMatchObject({
    averageSale: 0,
    revenueGrowth: 0,
    revenueGrowthPositive: true,
  })
  await buy(null, 40, yesterday.toISOString())
  await buy(null, 10, new Date().toISOString())
  await buy(null, 20, new Date().toISOString())
  // Goods that were paid for with returned ones.
  await backend.database.query(
    `with exchange as (
       insert into sales (store_id, total, payment_method) values ($1, 20, 'exchange') returning id)
     insert into sale_items (store_id, sale_id, quantity, price, subtotal) select $1, id, 1, 20, 20 from exchange`,
    [shop.id],
  )
  // The exchange adds neither revenue, a transaction nor an item. That leaves 10 + 20 = 30 over 2
  // sales, and (30 - 40) / 40 is a fall of 25%.
  expect(await sales.getTodaySalesStats(shop.id)).toMatchObject({
    todaysSales: 30,
    transactions: 2,
    averageSale: 15,
    itemsSold: 0,
    revenueGrowth: -25,
    revenueGrowthPositive: false,
  })
  // 10,001 rows of quantity 2 make 20,002, a total that would fall short if the rows were read
  // with a cap of 10,000.
  await backend.database.query(
    `insert into sale_items (store_id, sale_id, quantity, price, subtotal)
     select store_id, id, 2, 0, 0 from (select * from sales where total = 10) sale, generate_series(1, 10001)`,
  )
  expect(await sales.getTodaySalesStats(shop.id)).toMatchObject({ itemsSold: 20_002 })
  // Start and end are the very instant of the sale, so a sale on the bounds has to be included.
  const period = await sales.getSalesByDateRange(yesterday.toISOString(), yesterday.toISOString(), shop.id)
  expect(period).toMatchObject([{ total_amount: 40, source: 'pos', items: [] }])
})

test('a new customer whose answer was lost is saved once, with what was typed last', async () => {
  // Both saves carry the same id, as a retry does, so the second overwrites the first and only
  // Amina is left.
  const id = randomUUID()
  for (const name of ['Amy', 'Amina']) await customers.createCustomer({ id, store_id: shop.id, name })
  const named = await customers.getDirectCustomers(shop.id)
  expect(named.filter(({ name }) => name.startsWith('Am')).map(({ name }) => name)).toEqual(['Amina'])
  actAs(backend, neighbour.token)
  // Knowing the id must not let another store take the customer over through the same upsert.
  await expect(customers.createCustomer({ id, store_id: neighbour.id, name: 'Taken' })).rejects.toThrow()
  actAs(backend, shop.token)
})

test('another customer with an address is found whatever its case, and only under that address', async () => {
  const { id } = await customers.createCustomer({
    id: newId(),
    store_id: shop.id,
    name: 'Eve',
    email: 'Eve_1@x.test',
  })
  // The shop's id belongs to no customer, so by default nobody is excluded from the search.
  const ownerOf = async (email: string, except: string = shop.id) =>
    (await customers.findCustomerWithEmail(shop.id, { id: except, email }))?.name
  // The second search excludes Eve herself, as when she is edited and keeps her own address.
  expect([await ownerOf('eve_1@X.test'), await ownerOf('eve_1@x.test', id)]).toEqual(['Eve', undefined])
  // Unescaped, `%` would match any address in an `ilike` pattern; finding nobody shows that it is
  // taken literally.
  expect([await ownerOf('evex1@x.test'), await ownerOf('%')]).toEqual([undefined, undefined])
})

test('staff who see no sales neither set nor zero what a customer bought', async () => {
  const { id } = await customers.createCustomer({ id: newId(), store_id: shop.id, name: 'Regular' })
  await buy(id, 40)
  await customers.updateCustomer(id, { phone: '0700' }, shop.id)
  const staff = await addEmployee(backend, shop, 'staff')
  // Leaves the staff member able to manage customers but without a permission for sales.
  await backend.database.query(
    `update user_stores set permissions = '["view_customers", "manage_customers"]' where store_id = $1 and role = 'staff'`,
    [shop.id],
  )
  actAs(backend, staff)
  await expect(customers.updateCustomer(id, { total_purchases: 99 }, shop.id)).rejects.toThrow('permission')
  // The sync is called by someone who can't see the sale of 40; the stored count must stay at 1
  // instead of dropping to 0.
  await statistics.syncCustomerStatistics(shop.id)
  expect(
    await backend.database.query('select total_purchases::int from customers where id = $1', [id]),
  ).toEqual([{ total_purchases: 1 }])
})

test('neither a visitor nor another store counts, syncs or assigns a store’s customers', async () => {
  const { id } = await customers.createCustomer({ id: newId(), store_id: shop.id, name: 'Kept' })
  const store = { p_store_id: shop.id }
  // The first client has no token, the second is signed in as the other shop's owner.
  for (const stranger of [backend.client(), backend.client(neighbour.token)]) {
    const assign = { ...store, p_customer_ids: [id], p_tier: 'gold' }
    // 42501 is PostgreSQL's code for insufficient privilege.
    expect((await stranger.rpc('assign_customer_tier', assign)).error?.code).toBe('42501')
    expect((await stranger.rpc('sync_customer_statistics', store)).error?.code).toBe('42501')
    // Passes whether the call is refused or returns no rows; what matters is that no counts come
    // back.
    expect((await stranger.rpc('customer_tier_counts', store)).data ?? []).toEqual([])
  }
  // The neighbour names its own store, which it may do, but the shop's customer. The call succeeds
  // and changes 0 rows.
  const smuggled = { p_store_id: neighbour.id, p_customer_ids: [id], p_tier: 'gold' }
  expect((await backend.client(neighbour.token).rpc('assign_customer_tier', smuggled)).data).toBe(0)
})
