/*
 * Checks that customers get the same RFM scores and segments from the backend's procedure as from
 * the client's own calculation, and that the figures built on them add up. Each test fills new
 * shops with generated customers and sales, so that counts can be exact although the database is
 * shared. Opening such a shop also signs in as it, which the service calls that follow depend on.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop } from '../../../backend/testing/shops.ts'
import { calculateRfmScores } from './rfm-scoring.ts'

let backend: TestBackend
let rfm: typeof import('./customer-rfm.ts')
let advice: typeof import('./recommendations-service.ts')

beforeAll(async () => {
  backend = await openTestApp()
  rfm = await import('./customer-rfm.ts')
  advice = await import('./recommendations-service.ts')
})
afterAll(() => backend.close())

/** With ties in every measure, and customers who never bought. */
async function shopWith(customers: number) {
  // Customer n has `n * 2 % 6` sales, so every third customer has none. Customer 1 has two sales
  // of 40.4 (10.1 times 4), the later one 18 days and an hour ago: 5 plus visit 1 makes 6 steps of
  // 72 hours. The extra hour keeps the sales off the exact boundary between two days.
  const shop = await openShop(backend, `Shop of ${customers}`)
  await backend.database.query(
    `with c as (insert into customers (store_id, name) select $1, n::text from generate_series(1, $2::integer) n returning id, name::integer as n)
     insert into sales (store_id, customer_id, total, payment_method, created_at)
     select $1, id, 10.1 * (1 + n * 3 % 7), 'cash', now() - interval '1 hour' - (n * 5 % 11 + visit) * interval '72 hours'
     from c, generate_series(1, n * 2 % 6) visit`,
    [shop.id, customers],
  )
  actAs(backend, shop.token)
  return shop
}

test.each([0, 1, 2, 3, 4, 5, 6, 7, 53])(
  'the backend and the client score %i customers alike',
  async (count) => {
    const logged = vi.spyOn(console, 'error').mockClear()
    const scored = await rfm.getCustomersWithRfm((await shopWith(count)).id)
    // `getCustomersWithRfm` logs before it falls back to the client's calculation. Without this
    // check a failing procedure would go unnoticed, as the client would be compared with itself.
    expect(logged).not.toHaveBeenCalled()
    expect(scored).toHaveLength(count)
    expect(scored).toEqual(calculateRfmScores(scored))
  },
)

test('both find the good customers who are staying away', async () => {
  const { id } = await shopWith(0)
  // Customer n has n sales of 10, all made n times 25 days and an hour ago. Customer 5 has thus
  // bought the most, 50 in five sales, but has stayed away the longest, 125 days.
  await backend.database.query(
    `with c as (insert into customers (store_id, name) select $1, n::text from generate_series(1, 5) n returning id, name::integer as n)
     insert into sales (store_id, customer_id, total, payment_method, created_at)
     select $1, id, 10, 'cash', now() - interval '1 hour' - n * interval '600 hours' from c, generate_series(1, n)`,
    [id],
  )
  const scored = await rfm.getCustomersWithRfm(id)
  expect(scored.slice(2).map((one) => one.rfm_segment)).toEqual([
    'Need Attention',
    'At Risk',
    'Cannot Lose Them',
  ])
  expect(scored).toEqual(calculateRfmScores(scored))
  // The priorities add up to the five customers, so each is counted once.
  expect(await advice.countFollowUpsByPriority(id)).toEqual({ critical: 2, high: 1, medium: 0, low: 2 })
})

test('the distribution and the recommendations cover every customer', async () => {
  const { id } = await shopWith(20)
  const customers = await rfm.getCustomersWithRfm(id)
  const { totalCustomers, segments, segmentCounts } = await rfm.getRfmSegmentDistribution(id)
  expect(totalCustomers).toBe(20)
  for (const { name, count, revenue } of segments) {
    const members = customers.filter((customer) => customer.rfm_segment === name)
    expect(count).toBe(members.length)
    // With 0 digits the sums may differ by less than 0.5, which leaves room for rounding in
    // amounts such as 10.1.
    expect(revenue).toBeCloseTo(members.reduce((sum, member) => sum + member.total_spent, 0))
  }
  for (const { segment, customerCount } of await advice.getSegmentRecommendations(id)) {
    expect(customerCount).toBe(segmentCounts[segment])
  }
  // The 20 include the six customers without a sale: 3, 6, 9, 12, 15 and 18.
  expect(Object.values(await advice.countFollowUpsByPriority(id)).reduce((a, b) => a + b)).toBe(20)
})

test('who buys only wholesale is in no segment, and moves nobody else to another', async () => {
  const { id } = await shopWith(20)
  const before = await rfm.getCustomersWithRfm(id)
  // The first customer by name gets the buyer account and all the others become its users, so
  // every customer of the shop is tied to wholesale. Only those who also have sales in the store
  // should keep a segment.
  await backend.database.query(
    `with a as (insert into b2b_buyer_accounts (store_id, customer_id)
       select $1, id from customers where store_id = $1 order by name limit 1 returning id, customer_id)
     insert into b2b_buyer_users (store_id, buyer_account_id, customer_id, role)
     select $1, a.id, c.id, 'buyer' from a join customers c on c.store_id = $1 and c.id <> a.customer_id`,
    [id],
  )
  const buyers = await rfm.getCustomersWithRfm(id)
  const segments = (customers: typeof before) => customers.map((customer) => customer.rfm_segment)
  // Before the change even customers without sales have a segment, so an undefined one afterwards
  // comes from the wholesale link.
  expect(segments(before)).not.toContain(undefined)
  expect(segments(buyers)).toEqual(
    before.map((customer) => (customer.total_purchases > 0 ? customer.rfm_segment : undefined)),
  )
  // 14 of the 20 customers have sales, and the distribution counts just those.
  expect((await rfm.getRfmSegmentDistribution(id)).totalCustomers).toBe(
    buyers.filter((customer) => customer.total_purchases > 0).length,
  )
})

test('another tenant gets no scores', async () => {
  const [shop, stranger] = [await shopWith(8), await shopWith(9)]
  for (const procedure of ['get_customer_rfm', 'customer_segment_figures'] as const) {
    // The procedures are called directly, because `getCustomersWithRfm` would catch the refusal
    // and go on with its own calculation.
    const { error } = await backend.client(stranger.token).rpc(procedure, { p_store_id: shop.id })
    expect(error?.message).toBe('not authorized for store')
  }
})

test('the client scores the customers when the procedure fails', async () => {
  const { id } = await shopWith(10)
  // Has to be read before the rename, while the scores still come from the backend.
  const expected = await rfm.getCustomersWithRfm(id)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await backend.database.query('alter function app.customer_rfm rename to broken_rfm')
  expect(await rfm.getCustomersWithRfm(id)).toEqual(expected)
  // The other tests use the same database, so the function gets its name back.
  await backend.database.query('alter function app.broken_rfm rename to customer_rfm')
})
