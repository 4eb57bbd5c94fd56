/*
 * Runs the shopping services against a test backend with a real database: recommendations, access
 * rights, search rules and abandoned carts. One backend and one shop are opened up front and
 * shared by all tests, as is the identity set with `actAs`. Data stays between tests, so their
 * order matters: the online-order test builds on sales recorded by the one before it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { announceAbandonedCarts } from '../../../backend/server/shopping/carts.jobs.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { moveClock, recordEvents, runJobs } from '../../../backend/testing/jobs.ts'
import { addProduct } from '../../../backend/testing/past-sales.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import { recoveryLink } from './carts/shopper-groups.ts'
import type { RecommendationRequest } from './discovery/recommendations-service.ts'

let backend: TestBackend
let shop: Shop
/**
 * Product ids by product name, filled in `beforeAll`, so tests can speak of products by name.
 */
const ids: Record<string, string> = {}

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Tea')
  actAs(backend, shop.token)
  // The two kettles share a word in their names and are what the similarity cases below pair up.
  // Each product has a single variant, so `sell` adds one line per name.
  for (const name of ['Steel Kettle', 'Cup', 'Tray', 'Glass Kettle']) {
    const [variant] = await addProduct(backend, shop.id, {
      name,
      variants: [{ name: 'One', price: 10, cost: 4 }],
    })
    ids[name] = variant?.productId ?? ''
  }
})
afterAll(() => backend.close())

/**
 * Records one sale, `daysAgo` days back, with one line for each named product. Both inserts form a
 * single statement because the lines need the new sale's id. The product ids travel as one
 * comma-joined string that the query splits into an array. Leaving out `customerId` stores an
 * anonymous sale.
 */
const sell = (names: string[], daysAgo: number, customerId?: string) =>
  backend.database.query(
    `with sale as (
       insert into sales (store_id, customer_id, total, payment_method, created_at)
       values ($1, $2, 10, 'cash', now() - $3::integer * interval '1 day') returning id)
     insert into sale_items (store_id, sale_id, inventory_id, quantity, price, subtotal)
     select $1, sale.id, v.id, 1, 10, 10 from sale, product_variants v
     where v.product_id = any (string_to_array($4, ',')::uuid[])`,
    [shop.id, customerId ?? null, daysAgo, names.map((name) => ids[name]).join()],
  )

test('recommendations follow the sales, and name their fallback', async () => {
  const { getRecommendations } = await import('./discovery/recommendations-service.ts')
  const [ada, ben] = await backend.database.query<{ id: string }>(
    `insert into customers (store_id, name) values ($1, 'Ada'), ($1, 'Ben') returning id`,
    [shop.id],
  )
  // Three shared baskets link Steel Kettle and Cup. With the two single sales below, Cup reaches
  // four sales, Steel Kettle three, Tray one and Glass Kettle none, which is the order the
  // trending case expects.
  for (const daysAgo of [1, 2, 3]) await sell(['Steel Kettle', 'Cup'], daysAgo)
  // The same customer buys Cup nine days ago and Tray eight days ago; this sequence is what the
  // `next` case rests on.
  await sell(['Cup'], 9, ada?.id)
  await sell(['Tray'], 8, ada?.id)
  // Each case holds the request, the product names in exact order, and the fallback that must be
  // reported. Null means the answer came from the method asked for. Glass Kettle was never sold,
  // so `also-bought` has to fall back to similar products, and the second customer has no
  // purchases, so trending products step in.
  const cases: [RecommendationRequest, string[], string | null][] = [
    [{ type: 'also-bought', productId: ids.Cup }, ['Steel Kettle'], null],
    [{ type: 'also-bought', productId: ids['Steel Kettle'] }, ['Cup'], null],
    [{ type: 'also-bought', productId: ids['Glass Kettle'] }, ['Steel Kettle'], 'similar products'],
    [{ type: 'similar', productId: ids['Steel Kettle'] }, ['Glass Kettle'], null],
    [{ type: 'bundle', productId: ids['Steel Kettle'] }, ['Cup', 'Glass Kettle'], null],
    [{ type: 'next', productId: ids.Cup }, ['Tray'], null],
    [{ type: 'personalized', customerId: ada?.id }, ['Steel Kettle'], null],
    [{ type: 'personalized', customerId: ben?.id }, ['Cup', 'Steel Kettle', 'Tray'], 'trending products'],
    [{ type: 'trending' }, ['Cup', 'Steel Kettle', 'Tray', 'Glass Kettle'], 'featured and recent backfill'],
  ]
  for (const [request, names, fallback] of cases) {
    const { items, fallbackUsed } = await getRecommendations(shop.id, request)
    // The request type is passed as the message, so a failure in the loop tells which case broke.
    expect([items.map((item) => item.productName), fallbackUsed], request.type).toEqual([names, fallback])
  }
  // The client still acts for the first shop, so asking for another shop's recommendations must be
  // refused.
  const rival = await openShop(backend, 'Rival')
  await expect(getRecommendations(rival.id, { type: 'trending' })).rejects.toThrow()
})

test("a customer's online orders count towards their recommendations", async () => {
  const { getRecommendations } = await import('./discovery/recommendations-service.ts')
  // Links an online shopper to a store customer by nothing but the email, written with different
  // capitals in the two tables. The paid order contains Steel Kettle and there is no till sale for
  // this customer.
  const [customer] = await backend.database.query<{ id: string }>(
    `with shopper as (
       insert into marketplace_customers (user_id, email, full_name, verified_email)
       values ($3, 'cy@example.com', 'Cy', true) returning id),
     placed as (
       insert into online_orders (store_id, customer_id, order_number, total_amount, payment_status)
       select $1, id, 'WEB-1', 10, 'paid' from shopper returning id),
     line as (
       insert into online_order_items (store_id, order_id, product_id, product_name, quantity, unit_price, total_price)
       select $1, id, $2, 'Steel Kettle', 1, 10, 10 from placed)
     insert into customers (store_id, name, email) values ($1, 'Cy', 'Cy@example.com') returning id`,
    [shop.id, ids['Steel Kettle'], (await openShop(backend, 'Cy')).ownerId],
  )
  // Cup follows from the baskets sold in the previous test. The null fallback shows that the
  // online order itself was used, rather than trending products.
  expect(await getRecommendations(shop.id, { type: 'personalized', customerId: customer?.id })).toMatchObject(
    {
      items: [{ productName: 'Cup' }],
      fallbackUsed: null,
    },
  )
})

test('visitors, cashiers and other stores see neither shoppers nor recommendations', async () => {
  const { ShoppingCartsService: service } = await import('./carts/shopping-carts-service.ts')
  const { getRecommendations } = await import('./discovery/recommendations-service.ts')
  const reads = [
    service.getGroupedCarts,
    service.getWishlistsWithDetails,
    service.getAbandonedCheckouts,
    service.getAnalytics,
    service.getConversionAnalytics,
    (storeId: string) => getRecommendations(storeId, { type: 'trending' }),
  ]
  const stranger = await openShop(backend, 'Stranger')
  // Three kinds of outsider: a visitor with only the anonymous key, a cashier of this very shop,
  // and the holder of another shop's token. Every read must reject for each of them.
  for (const token of [backend.keys.anon, await addEmployee(backend, shop, 'cashier'), stranger.token]) {
    actAs(backend, token)
    for (const read of reads) await expect(read(shop.id)).rejects.toThrow()
  }
  // Later tests use the same client and need the shop's own token again.
  actAs(backend, shop.token)
})

test('a search rule is stored tidily, changed and deleted', async () => {
  const rules = await import('./discovery/search-rules-service.ts')
  // Spaces around the pattern and an empty end date are there to exercise the tidying on write.
  const fields = { query_pattern: ' tea ', action: 'pin', target_product_ids: [ids.Cup ?? ''], ends_on: '' }
  const { id } = await rules.createSearchRule(shop.id, { ...fields, id: newId() })
  // Sends the untidy fields a second time, so the expected "tea" and null also prove that updates
  // are normalised.
  await rules.updateSearchRule(shop.id, id, { ...fields, action: 'bury' })
  expect(await rules.listSearchRules(shop.id)).toMatchObject([
    { query_pattern: 'tea', action: 'bury', ends_on: null },
  ])
  await rules.deleteSearchRule(shop.id, id)
  expect(await rules.listSearchRules(shop.id)).toEqual([])
})

test('a day-old cart is listed with its shopper and announced once', async () => {
  const { ShoppingCartsService: service } = await import('./carts/shopping-carts-service.ts')
  // Creates three cart lines of 2 × 10 = 20 in two sessions. `old` was last touched 25 hours ago;
  // `mixed` has one line of 48 hours and one of a single hour.
  await backend.database.query(
    `with shopper as (
       insert into marketplace_customers (user_id, email, full_name)
       select owner_id, 'a?bcc=x@example.com', 'Ada' from stores where id = $1 returning id)
     insert into shopping_carts (store_id, customer_id, product_id, session_id, quantity, unit_price, total_price, updated_at)
     select $1, shopper.id, $2, session, 2, 10, 20, now() - hours * interval '1 hour'
     from shopper, (values ('old', 25), ('mixed', 48), ('mixed', 1)) line (session, hours)`,
    [shop.id, ids.Cup],
  )
  const carts = await service.getGroupedCarts(shop.id)
  // The most recent line decides: `mixed` counts as active in spite of its 48-hour line, and its
  // value is 20 + 20 = 40.
  expect(carts).toMatchObject([
    { key: 'mixed', is_abandoned: false, total_value: 40 },
    { key: 'old', is_abandoned: true, customer_name: 'Ada' },
  ])
  // The question mark and equals sign in the shopper's email must come out percent-encoded, or the
  // mail link would read what follows as fields of its own.
  expect(carts.map(recoveryLink)[1]).toMatch(/^mailto:a%3Fbcc%3Dx@example\.com\?subject=.*&body=Hi%20Ada/)
  // The average is (40 + 20) / 2 = 30, and Cup's quantity is three lines of 2, so 6.
  expect(await service.getAnalytics(shop.id)).toMatchObject({
    abandonedCarts: 1,
    activeCarts: 1,
    newCarts: 2,
    totalCarts: 2,
    averageCartValue: 30,
    topProducts: [{ product_name: 'Cup', total_quantity: 6 }],
  })
  const conversion = await service.getConversionAnalytics(shop.id)
  // One of two carts is abandoned, hence 50, and only its 20 is recoverable.
  expect(conversion).toMatchObject({
    cartAbandonmentRate: 50,
    recoverableCartValue: 20,
    daily: { length: 14 },
  })
  // At any time, one of these two has another date than UTC.
  const zone = new Date().getUTCHours() < 11 ? 'Pacific/Pago_Pago' : 'Pacific/Kiritimati'
  await backend.database.query('update stores set timezone = $2 where id = $1', [shop.id, zone])
  // The `en-CA` locale writes year-month-day, the form the daily figures are compared in. At 09:00
  // UTC it is 22:00 the day before in Pago Pago; at 11:00 UTC it is 01:00 the next day in
  // Kiritimati.
  const today = new Intl.DateTimeFormat('en-CA', { timeZone: zone }).format()
  expect((await service.getConversionAnalytics(shop.id)).daily.at(-1)).toMatchObject({
    date: today,
    newCarts: 2,
  })
  expect([
    await service.getWishlistsWithDetails(shop.id),
    await service.getAbandonedCheckouts(shop.id),
  ]).toEqual([[], []])

  const take = await recordEvents(backend)
  // The job runs when the `old` cart is 25, 27 and 29 hours old, so a repeated announcement would
  // show up as a second event. The newest `mixed` line is at most 5 hours old in these runs.
  for (let run = 0; run < 3; run++) {
    await runJobs(backend, { schedules: [announceAbandonedCarts] })
    await moveClock(backend, '2 hours')
  }
  expect(await take()).toMatchObject([{ type: 'cart.abandoned', payload: { session_id: 'old' } }])

  // The other cart is a day old by now, but a suspended store reminds nobody.
  await backend.database.query('update stores set is_active = false where id = $1', [shop.id])
  // The clock has now moved 6 + 24 hours, which makes the newest `mixed` line about 31 hours old.
  // Only the inactive store can hold its reminder back.
  await moveClock(backend, '1 day')
  await runJobs(backend, { schedules: [announceAbandonedCarts] })
  // Other kinds of event may occur during the extra day, so only cart events are checked.
  expect((await take()).filter(({ type }) => type === 'cart.abandoned')).toEqual([])
})
