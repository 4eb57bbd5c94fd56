/*
 * Tests the daily order roll-up, the rankings built on it and the health score against a real test
 * backend shared by the whole file. The database tests open shops of their own, so their rows
 * don't mix, but moving the clock affects the tests that follow. Schedules run only when a test
 * moves the clock and hands them to `runJobs`; the results are read back through the same calls a
 * client makes. The last two tests need no database and pass plain facts to `scoreHealth`.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addPastSale, addProduct } from '../../testing/past-sales.ts'
import { addEmployee, openShop, type Shop } from '../../testing/shops.ts'
import { hourlyRollUp, nightlyRollUp, weeklyHealthScore } from './analytics.jobs.ts'
import { type HealthFacts, scoreHealth } from './health-score.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

/**
 * Opens a shop with one product at price 10 and cost 4, so that revenue is ten times the units
 * sold. The time zone is three hours ahead of UTC, which the `+03` offsets of the sales rely on.
 */
async function openTeaShop(name: string) {
  const shop = await openShop(backend, name)
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  await backend.database.query(`update stores set timezone = 'Africa/Nairobi' where id = $1`, [shop.id])
  const [variant] = await addProduct(backend, shop.id, {
    name: 'Tea',
    variants: [{ name: 'Tin', price: 10, cost: 4 }],
  })
  if (!variant) throw new Error('no variant')
  return { shop, variant }
}

/**
 * A date in UTC, counted back from the process's own clock, which `moveClock` isn't asked to
 * change.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10)

/**
 * Reads 400 days, far more than the hourly roll-up covers, so an old order missing from the answer
 * has not been rolled up yet. The token can be replaced to ask as someone else.
 */
const analyticsOf = (shop: Shop, token = shop.token) =>
  backend
    .client(token)
    .rpc('get_store_analytics', { p_store_id: shop.id, p_from: daysAgo(400), p_to: daysAgo(0) })

test("online orders are rolled up by the store's days, and later changes are picked up", async () => {
  const { shop, variant } = await openTeaShop('Rolled')
  // This is 20:59 UTC, and the sale at 00:00+03 on the next day is 21:00 UTC, a minute later on
  // the same UTC date. Grouping by UTC days would put both on one day.
  const late = `${daysAgo(3)} 23:59+03`
  for (const sale of [
    { at: late, quantity: 2, online: {} },
    { at: late, online: { payment: 'refunded' } },
    { at: late, online: { status: 'cancelled' } },
    { at: late, online: { payment: 'pending' } },
    { at: late },
    { at: `${daysAgo(2)} 00:00+03`, quantity: 4, online: {} },
    { at: `${daysAgo(200)} 12:00+03`, quantity: 7, online: {} },
  ])
    await addPastSale(backend, shop.id, { ...sale, variant })
  // A partial refund of 5 on the order of 20, which stays paid.
  await backend.database.query(
    `insert into returns (store_id, online_order_id, status, return_type, refund_amount)
     select store_id, id, 'processed', 'partial_refund', 5 from online_orders where store_id = $1 and total_amount = 20`,
    [shop.id],
  )
  // A dispute settled with 3 on the same order, so refunds come from three sources: 10 from the
  // refunded order, 5 from the return and 3 from here, 18 in all.
  await backend.database.query(
    `insert into marketplace_disputes (order_id, reason, status, resolution, resolution_amount)
     select id, 'Damaged', 'resolved', 'refund', 3 from online_orders where store_id = $1 and total_amount = 20`,
    [shop.id],
  )
  await moveClock(backend, '1 hour')
  await runJobs(backend, { schedules: [hourlyRollUp] })
  // The orders of 20, 10 (refunded) and 40 count, with 2 + 1 + 4 units. The cancelled, pending and
  // in-store sales don't. The order from 200 days ago is absent because the hourly run stops after
  // three batches of 31 days, at 93.
  expect((await analyticsOf(shop)).data).toMatchObject({
    totals: { orders: 3, units: 7, revenue: 70, refunds: 18, sessions: 0 },
    days: [
      { day: daysAgo(3), orders: 2, revenue: 30 },
      { day: daysAgo(2), orders: 1, revenue: 40 },
    ],
    ranked: [{ dimension: 'product', label: 'Tea', orders: 3, revenue: 70, events: 0 }],
  })

  // Changes a day that is already rolled up; the next run has to recount it rather than add to it.
  await backend.database.query(
    `update online_orders set order_status = 'cancelled' where store_id = $1 and total_amount = 40`,
    [shop.id],
  )
  await moveClock(backend, '1 day')
  await runJobs(backend, { schedules: [nightlyRollUp] })
  // The nightly run has no limit of days, so it reaches the old order: 20 + 10 + 70 is 100, with
  // the cancelled 40 gone.
  expect((await analyticsOf(shop)).data).toMatchObject({
    totals: { orders: 3, revenue: 100 },
    ranked: [{ orders: 3, revenue: 100 }],
  })
  // An employee without the right, the owner of another store and an anonymous caller all get
  // PostgreSQL's code for insufficient privilege.
  for (const outsider of [
    await addEmployee(backend, shop, 'cashier'),
    (await openShop(backend, 'Rival')).token,
    backend.keys.anon,
  ])
    expect((await analyticsOf(shop, outsider)).error?.code).toBe('42501')
})

test('rankings keep twenty keys, and name what no longer exists', async () => {
  const { shop } = await openTeaShop('Ranked')
  // Each of 25 cities has n sessions on each of two days, under a label that differs by day. The
  // last four rows have keys that match no post, lookbook, product or promotion.
  await backend.database.query(
    `insert into analytics_daily_dim (store_id, day, dimension, key, label, sessions)
     select $1::uuid, current_date - d, 'city', 'c' || n, 'City ' || n || ' on ' || d, n
     from generate_series(1, 25) n, generate_series(1, 2) d
     union all select $1, current_date - 1, dimension, key, 'Stored', 0
     from (values ('content', 'a'), ('content', 'lookbook:b'), ('product', 'c'), ('promotion', 'd')) v (dimension, key)`,
    [shop.id],
  )
  const ranked = (await analyticsOf(shop)).data?.ranked ?? []
  // The two days of a key are summed, 25 + 25, and shown under one label.
  expect(ranked[0]).toMatchObject({ label: 'City 25 on 2', sessions: 50 })
  // Index 19 is the twentieth city, 25 - 19 = 6, so cities 5 to 1 are cut. The label 'Stored' is
  // not shown for a key whose record is gone.
  expect(ranked.slice(19).map(({ label }) => label)).toEqual([
    'City 6 on 2',
    'Untitled post',
    'Unknown product',
    'Unknown promotion',
    'Untitled lookbook',
  ])
})

test('no score before the first sale; then one by hand an hour, and one a week', async () => {
  const { shop, variant } = await openTeaShop('Scored')
  // Answers with the HTTP status alone. The trigger is a plain string so that a test can also send
  // one that the endpoint refuses.
  const refresh = async (trigger: string, token = shop.token) => {
    const { response } = await backend
      .client(token)
      .functions.invoke('business-health-refresh', { body: { store_id: shop.id, trigger } })
    return response?.status
  }
  const scores = () =>
    backend.database.query(
      'select triggered_by from credit_score_calculations where store_id = $1 order by calculated_at',
      [shop.id],
    )
  // Without a sale there are no trading facts, so the request conflicts and nothing is stored.
  expect(await refresh('manual')).toBe(409)
  expect(await scores()).toEqual([])

  await addPastSale(backend, shop.id, { at: daysAgo(1), variant })
  expect(await refresh('manual', await addEmployee(backend, shop, 'cashier'))).toBe(403)
  expect(await refresh('manual', (await openShop(backend, 'Stranger')).token)).toBe(403)
  // The scheduled trigger is a valid one for `recordHealth`, but not for a request from outside.
  expect(await refresh('scheduled')).toBe(400)
  // Both requests can pass the first check; the lock and second check in `recordHealth` let one
  // through. Either may win, hence the sort.
  expect((await Promise.all([refresh('manual'), refresh('manual')])).sort()).toEqual([200, 409])
  // An automatic request is blocked by a score of any kind, so the count stays at one.
  await refresh('automatic')
  expect(await scores()).toHaveLength(1)

  await moveClock(backend, '1 hour')
  expect(await refresh('manual')).toBe(200)
  // The first day stores a scheduled score, as manual ones don't block it. Day 7 is 144 hours
  // later, inside the 156-hour limit; day 8 is 168 hours later and stores the second.
  for (let day = 1; day <= 8; day++) {
    await moveClock(backend, '1 day')
    await runJobs(backend, { schedules: [weeklyHealthScore] })
  }
  expect(await scores()).toEqual(
    ['manual', 'manual', 'scheduled', 'scheduled'].map((triggered_by) => ({ triggered_by })),
  )
})

test('a store that sells to businesses alone is scored from its first invoice', async () => {
  const shop = await openShop(backend, 'Wholesaler')
  // Creates a customer, their buyer account and an invoice in one statement, with no order or
  // in-store sale. The request below also leaves out the trigger.
  await backend.database.query(
    `with customer as (insert into customers (store_id, name) values ($1, 'Café') returning id),
       buyer as (insert into b2b_buyer_accounts (store_id, customer_id) select $1, id from customer returning id)
     insert into b2b_invoices (store_id, buyer_account_id, invoice_number, amount) select $1, id, '1', 100 from buyer`,
    [shop.id],
  )
  const { data } = await backend
    .client(shop.token)
    .functions.invoke('business-health-refresh', { body: { store_id: shop.id } })
  expect(data).toEqual({ success: true })
})

/**
 * Nine sales stay below the ten that the return rate needs, and one active week below the four
 * that the weekly measure needs. The margin is (90 - 72) / 90, or 20%, halfway to the good bound
 * of 40%.
 */
const FIRST_DAY: HealthFacts = {
  tradingDays: 0,
  sales: 9,
  recentRevenue: 90,
  earlierRevenue: 0,
  activeWeeks: 1,
  customers: 0,
  repeatCustomers: 0,
  costedRevenue: 90,
  cost: 72,
  returns: 0,
  orders: 0,
  cancelledOrders: 0,
  shippedOrders: 0,
  daysToShip: 0,
  reviews: 0,
  rating: 0,
  items: 4,
  itemsInStock: 4,
}

test('dimensions without data are not applicable, and the others share their weight', () => {
  // Commercial (10 + 50) / 2 at 70%, stability (0 + 100) / 2 at 30%: 36 of 100.
  expect(scoreHealth(FIRST_DAY)).toMatchObject({
    score: 498,
    band: 'building',
    details: {
      confidence: 'establishing',
      dimensions: [
        { weight: 70, score: 30 },
        { applicable: false, score: null },
        { applicable: false, score: null },
        { weight: 30, score: 50 },
      ],
      tips: { helping: ['Your catalog is well stocked.'] },
    },
  })
})

test('a store at or beyond every good bound scores 850', () => {
  // Values past a bound are capped: revenue grew from 10 to 90, or 800%, yet scores 100 like any
  // growth from 15%. Three reviews are just enough for the rating to count.
  const best = {
    tradingDays: 900,
    sales: 500,
    earlierRevenue: 10,
    activeWeeks: 13,
    cost: 9,
    reviews: 3,
    rating: 5,
  }
  expect(scoreHealth({ ...FIRST_DAY, ...best })).toMatchObject({
    score: 850,
    details: { confidence: 'mature', tips: { improve: [] } },
  })
})
