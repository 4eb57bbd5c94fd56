/*
 * Runs the comprehensive report and the dashboard against a test database holding one shop with a
 * few sales chosen for their edges. The setup is done once and shared, and the tests run in order:
 * the dashboard test adds expenses and then marks the variant and the product as deleted, so tests
 * that expect the untouched catalogue must stand before it. Each test starts as the shop's owner
 * token and may switch to another user.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addPastSale, addProduct, type PastSale } from '../../../backend/testing/past-sales.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import type { ReportChannel } from './report-periods'

let backend: TestBackend
let shop: Shop
/**
 * Only a type, which is gone at run time. The module itself is loaded in `beforeAll`, once the
 * test app is open; a static import would load it earlier.
 */
let reports: typeof import('./reports-service')

/**
 * Two whole days in New York, 3 and 4 March. The period before them, used for growth, is therefore
 * 1 and 2 March.
 */
const report = (channel?: ReportChannel) =>
  reports.generateComprehensiveReport(shop.id, {
    period: 'custom',
    customStart: '2025-03-03',
    customEnd: '2025-03-04',
    timeZone: 'America/New_York',
    channel,
  })

beforeAll(async () => {
  backend = await openTestApp()
  reports = await import('./reports-service')
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  await backend.database.query(`update stores set timezone = 'America/New_York' where id = $1`, [shop.id])
  const [small, large] = await addProduct(backend, shop.id, {
    name: 'Tea',
    category: 'Leaves',
    variants: [
      { name: 'Small', price: 10, cost: 4, stock: 2, threshold: 5 },
      { name: 'Large', price: 30, cost: 20, stock: 0 },
    ],
  })
  const [customer] = await backend.database.query<{ id: string }>(
    `insert into customers (store_id, name) values ($1, 'Ada') returning id`,
    [shop.id],
  )
  if (!small || !large) throw new Error('no variants')
  // The first sale belongs to the previous period. The next three count: 20 + 30 + 30 = 80. One of
  // them falls half a millisecond after the window's last millisecond and must still belong to 4
  // March. The cancelled order, the unpaid order and the sale at midnight on 5 March must stay
  // out.
  const sales: PastSale[] = [
    { at: '2025-03-02 12:00-05', variant: small, quantity: 4 },
    { at: '2025-03-03 00:00-05', variant: small, quantity: 2, customerId: customer?.id, method: 'Cash' },
    { at: '2025-03-04 23:59:59.9995-05', variant: large, method: 'card' },
    { at: '2025-03-04 09:00-05', variant: large, customerId: customer?.id, online: {} },
    { at: '2025-03-04 09:00-05', variant: large, online: { status: 'cancelled' } },
    { at: '2025-03-04 09:00-05', variant: large, online: { payment: 'pending', status: 'pending' } },
    { at: '2025-03-05 00:00-05', variant: large },
  ]
  for (const sale of sales) await addPastSale(backend, shop.id, sale)
  // Spring is the one promotion that is running: Winter is over, another starts in 2200 and the
  // last is deleted. The deleted one still counts in the all-time totals. The gift card has 40 -
  // 30 = 10 redeemed.
  await backend.database.query(
    `with offer as (
       insert into promotions (store_id, name, status, start_date, end_date, usage_count, total_discount_given, deleted_at)
       values ($1, 'Spring', 'active', null, null, 5, 10, null), ($1, 'Winter', 'active', null, '2025-02-28', 0, 0, null),
         ($1, 'Yet to begin', 'active', '2200-01-01', null, 0, 0, null),
         ($1, 'Deleted since', 'active', null, null, 4, 20, now())), campaign as (
       insert into campaigns (store_id, name, start_date, end_date, conversions, budget_spent, revenue)
       values ($1, 'Easter', '2025-03-01', '2025-03-31', 2, 20, 90))
     insert into gift_cards (store_id, code, value, balance, redemption_count) values ($1, 'GC', 40, 30, 4)`,
    [shop.id],
  )
})
afterAll(() => backend.close())
// Sets the user back before each test, since some of them act as an employee or another shop.
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  actAs(backend, shop.token)
})

// A manager's token is enough for the report. Margin: the costs are 2 × 4 + 20 + 20 = 48, so 32 of
// 80 is 40 percent. 'Cash' and 'cash' are one method, with 20 + 30 = 50. Stock is valued at the
// selling price, 2 × 10 = 20. Discounts are 30 from promotions, 20 from campaigns and 10 from gift
// cards, 60 in all over 9 + 2 + 4 = 15 uses, so 4 each. Easter spans the reported days and is
// still not active, as that is judged by the present date.
test("sales and paid orders are summed over the store's days, each line at its variant's cost", async () => {
  actAs(backend, await addEmployee(backend, shop, 'manager'))
  expect(await report()).toMatchObject({
    salesOverview: {
      totalRevenue: 80,
      totalTransactions: 3,
      totalItems: 4,
      previousPeriodRevenue: 40,
      revenueGrowth: 100,
      channelBreakdown: { pos: { revenue: 50, transactions: 2 }, online: { revenue: 30, transactions: 1 } },
    },
    topProducts: [
      { name: 'Tea', sku: 'Tea-Small', category: 'Leaves', totalRevenue: 80, margin: 40, stockLevel: 2 },
    ],
    topCustomers: [{ name: 'Ada', email: '', totalSpent: 50, transactionCount: 2, averageOrderValue: 25 }],
    paymentMethods: [
      { method: 'cash', count: 2, revenue: 50, percentage: 62.5 },
      { method: 'card', count: 1, revenue: 30, percentage: 37.5 },
    ],
    dailyTrends: [
      { date: '2025-03-03', revenue: 20, transactions: 1, customers: 1 },
      { date: '2025-03-04', revenue: 60, transactions: 2, customers: 1, avgOrderValue: 30 },
    ],
    inventorySnapshot: { totalProducts: 2, lowStockItems: 1, outOfStockItems: 1, totalValue: 20 },
    marketingPerformance: {
      promotions: { topPerformer: 'Spring', totalActive: 1, discountPercentage: 50 },
      campaigns: {
        topPerformer: 'Easter',
        totalActive: 0,
        transactionCount: 2,
        totalDiscount: 20,
        totalRevenue: 90,
      },
      giftCards: { redemptionRate: 25, usageInTransactions: 4 },
      overall: { marketingTransactions: 15, totalMarketingDiscount: 60, avgDiscountPerTransaction: 4 },
    },
  })
})

// The earlier sale of 40 was made in the shop, so its growth is 10 / 40 = 25 percent. Online had
// no earlier revenue, and growth from nothing is given as 0.
test.each([
  ['pos', 50, 25],
  ['online', 30, 0],
] as const)('the channel %s leaves the other out', async (channel, totalRevenue, revenueGrowth) => {
  expect(await report(channel)).toMatchObject({
    salesOverview: { totalRevenue, revenueGrowth },
    topProducts: [{ totalRevenue }],
  })
})

test('the dashboard shows the same revenue by channel, day and category', async () => {
  const { getDashboardCatalog, getDashboardProducts, getDashboardSales } = await import('./dashboard-service')
  // The deleted expense of 9 must not show up beside the 7.
  await backend.database.query(
    `insert into expenses (store_id, amount, date, deleted_at) values ($1, 7, '2025-03-01', null), ($1, 9, '2025-03-01', now())`,
    [shop.id],
  )
  // The clock stands at 22:00 in New York, when it is already 5 March in UTC, so a day taken in
  // UTC would give other figures.
  vi.setSystemTime('2025-03-04T22:00:00-05:00')
  // Registered here rather than written at the end, so that the real clock returns even when an
  // expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  const select = (range: 'today' | '7d', channel: ReportChannel) => ({
    range,
    channel,
    timeZone: 'America/New_York',
  })

  // The shop sale just before midnight counts for today although the clock has not reached it yet.
  expect(await getDashboardSales(shop.id, select('today', 'pos'))).toMatchObject({ totalSales: 30 })
  expect(await getDashboardSales(shop.id, select('today', 'online'))).toMatchObject({ totalSales: 30 })
  // Seven days take in the sale of 40 on 2 March: 40 + 80 = 120. Ada is new on the day of her
  // first purchase and returning on the next. The last two finance rows are taken from the report
  // itself, which ties both sources to the same revenue.
  expect(await getDashboardSales(shop.id, select('7d', 'both'))).toMatchObject({
    totalSales: 120,
    statuses: [
      { status: 'completed', count: 3 },
      { status: 'delivered', count: 1 },
    ],
    customers: [
      { date: '2025-03-03', new: 1, returning: 0 },
      { date: '2025-03-04', new: 0, returning: 1 },
    ],
    finance: [
      { date: '2025-03-01', revenue: 0, expenses: 7 },
      { date: '2025-03-02', revenue: 40, expenses: 0 },
      ...(await report()).dailyTrends.map(({ date, revenue }) => ({ date, revenue })),
    ],
  })
  expect(await getDashboardProducts(shop.id, select('7d', 'both'))).toMatchObject({
    totalItemsSold: 8,
    categories: [{ name: 'Leaves', revenue: 120 }],
    sold: [{ name: 'Tea', quantity: 8, revenue: 120 }],
  })
  // Each variant is in one stock group: Small, with 2 against a threshold of 5, is low and so not
  // in stock, and Large is out. Large comes first in the list to restock.
  expect(await getDashboardCatalog(shop.id)).toMatchObject({
    products: 2,
    customers: 1,
    inStock: 0,
    lowStock: 1,
    outOfStock: 1,
    toRestock: [{ variant: 'Large', stock: 0, threshold: 0 }, { variant: 'Small' }],
  })

  // Past revenue must keep its category after the variant sold is deleted.
  await backend.database.query(
    `update product_variants set deleted_at = now() where store_id = $1 and name = 'Large'`,
    [shop.id],
  )
  expect(await getDashboardProducts(shop.id, select('7d', 'both'))).toMatchObject({
    categories: [{ name: 'Leaves', revenue: 120 }],
  })

  // With the product deleted too, its name, category, revenue and margin remain in the report,
  // while its stock reads 0.
  await backend.database.query('update products set deleted_at = now() where store_id = $1', [shop.id])
  expect((await report()).topProducts).toMatchObject([
    { name: 'Tea', category: 'Leaves', totalRevenue: 80, margin: 40, stockLevel: 0 },
  ])
})

// The database functions are called directly as well, so the refusal is shown to come from the
// database and not from the service in front of it.
test('a cashier and another tenant are refused, not shown zeros', async () => {
  for (const token of [
    await addEmployee(backend, shop, 'cashier'),
    (await openShop(backend, 'Other')).token,
  ]) {
    actAs(backend, token)
    const store = { p_store_id: shop.id }
    const days = { ...store, p_from: null, p_to: null }
    const scope = { ...days, p_channel: 'both' }
    const client = backend.client(token)
    const answers = await Promise.all([
      client.rpc('report_sales_totals', scope),
      client.rpc('report_top_products', { ...scope, p_limit: 1 }),
      client.rpc('report_top_customers', { ...scope, p_limit: 1 }),
      client.rpc('report_marketing_totals', scope),
      client.rpc('report_inventory_snapshot', store),
      client.rpc('report_payment_methods', scope),
      client.rpc('report_daily_trends', scope),
      client.rpc('report_product_profit', { ...scope, p_limit: 1, p_low_margin: 20 }),
      client.rpc('report_monthly_profit', { ...store, p_channel: 'both' }),
      client.rpc('report_returns', days),
      client.rpc('store_profit_summary', days),
      client.rpc('dashboard_sales', scope),
      client.rpc('dashboard_products', { ...scope, p_limit: 1 }),
      client.rpc('dashboard_catalog', { ...store, p_limit: 1 }),
    ])
    // 42501 is PostgreSQL's code for insufficient privilege. Comparing whole lists shows which
    // function let the user in, should one do so.
    expect(answers.map(({ error }) => error?.code)).toEqual(answers.map(() => '42501'))
    await expect(report()).rejects.toThrow()
  }
})
