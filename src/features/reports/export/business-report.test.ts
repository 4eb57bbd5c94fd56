/*
 * Checks the business report and profit files against a shop large enough for a truncated list to
 * show up in the totals. The backend, the seeded sales and one year's report are prepared by
 * top-level awaits, in that order, before the tests are registered. The tests share this data and
 * pass altered copies to the builders where they need a case the seed lacks.
 */
import { readFile } from 'node:fs/promises'
import { extractText } from 'unpdf'
import { afterAll, expect, test, vi } from 'vitest'
import { formatMoney } from '@/foundation/money/money'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import { openShop } from '../../../../backend/testing/shops.ts'
import { buildProfitAnalysisCsv } from '../profit/profit-report'
import { buildBusinessReportCsv, buildBusinessReportPdf } from './business-report'

const backend = await openTestApp()
afterAll(() => backend.close())
const { generateComprehensiveReport } = await import('@/services/reports/reports-service')
const { loadProfitAnalysis } = await import('@/services/reports/profit-service')

const context = {
  storeName: 'Corner',
  timeZone: 'UTC',
  // Uses the app's own money format, so the PDF is expected to show $110,110.00 where the CSV
  // holds 110110.
  formatPrice: (amount: number) => formatMoney(amount, { code: 'USD', symbol: '$' }),
}

// More sales than a list request returns, of more than a thousand variants.
const shop = await openShop(backend, 'Corner')
// 1,100 variants with ten sales each make 11,000 sales of one unit at 10.01, or 110,110 in all.
// Sale n lies n × 30 days back, so the oldest is 300 days old and still within the year. The sale
// ids are generated in `sold`, which both inserts read, so that each item points to its sale.
await backend.database.query(
  `with product as (insert into products (store_id, name) values ($1, '=12" Pizza') returning id),
   variants as (
     insert into product_variants (store_id, product_id, sku, price, cost_price)
     select $1, id, n, 10.01, 9 from product, generate_series(1, 1100) n returning id),
   sold as (
     select gen_random_uuid() as id, v.id as variant, now() - n * interval '30 days' as at
     from variants v, generate_series(1, 10) n),
   stored as (
     insert into sales (id, store_id, total, payment_method, accounting_status, created_at)
     select id, $1, 10.01, 'cash', 'complete', at from sold)
   insert into sale_items (store_id, sale_id, inventory_id, quantity, price, subtotal, created_at)
   select $1, id, variant, 1, 10.01, 10.01, at from sold`,
  [shop.id],
)
// Refreshes the planner's statistics, which would not yet reflect the bulk insert.
await backend.database.script('analyze')
actAs(backend, shop.token)
const report = await generateComprehensiveReport(shop.id, { period: 'year', timeZone: 'UTC' })

test("a year's revenue equals the sales history's total, in the report and in both files", async () => {
  // The history is totalled by a database function of its own, which gives the report a second
  // figure to agree with.
  const history = await backend.client(shop.token).rpc('sales_by_user', { p_store_id: shop.id, p_filter: {} })
  expect(history.data).toMatchObject([{ transactions: 11_000, total_sales: 110_110 }])
  expect(report.salesOverview).toMatchObject({ totalTransactions: 11_000, totalRevenue: 110_110 })
  expect(buildBusinessReportCsv(report, ['salesOverview'], context)).toContain('\nTotal Revenue,110110\n')

  // The PDF builder fetches its fonts by path; the leading dot turns such a path into one relative
  // to the working directory, and the file is read from disk.
  const fonts = vi.spyOn(globalThis, 'fetch')
  fonts.mockImplementation(async (address) => new Response(await readFile(`.${address}`)))
  // The seeded sales are all cash, so a method whose shown name differs from its key is supplied
  // by hand.
  const paidByPhone = [{ method: 'mpesa_c2b', count: 1, revenue: 5, percentage: 100 }]
  const pdf = await buildBusinessReportPdf(
    { ...report, paymentMethods: paidByPhone },
    ['salesOverview', 'topCustomers', 'paymentMethods'],
    context,
  )
  fonts.mockRestore()
  const { text } = await extractText(new Uint8Array(await pdf.arrayBuffer()), { mergePages: true })
  expect(text).toContain('Total Revenue $110,110.00')
  expect(text).toContain('M-Pesa C2B 1 $5.00')
  // The seeded sales name no customer, and the PDF leaves out a chosen section without rows. The
  // CSV in the next test keeps its heading and column line.
  expect(text).not.toContain('Top Customers')
})

test('the CSV keeps its order of sections, its empty lists, and names safe for a spreadsheet', () => {
  const csv = buildBusinessReportCsv(report, ['paymentMethods', 'topCustomers', 'topProducts'], context)
  // The sections were requested in the reverse of this order. The first three lines, the file's
  // heading, are skipped.
  expect(csv.split('\n').slice(3)).toEqual([
    '',
    'Top Products (after returns, without tax)',
    'Product Name,Revenue,Quantity,Category',
    `"'=12"" Pizza",110110,11000,"Uncategorized"`,
    '',
    'Top Customers',
    'Customer Name,Email,Total Spent,Transaction Count,Average Order Value',
    '',
    'Payment Methods',
    'Method,Count,Revenue,Percentage',
    'cash,11000,110110,100.00%',
    '',
    '',
  ])
})

test('the profit CSV covers every variant and names the period that was loaded', async () => {
  // An empty end date leaves the period open, hence "From" in the heading.
  const analysis = await loadProfitAnalysis(shop.id, {
    startDate: '2020-01-01',
    endDate: '',
    channel: 'both',
  })
  const lines = buildProfitAnalysisCsv(analysis, context).split('\n')
  expect(lines[1]).toMatch(/^Period: From .*2020$/)
  expect(lines[3]).toContain("at today's cost prices")
  expect(lines).toEqual(expect.arrayContaining(['Total Revenue,110110', 'Gross Profit,11110']))
  // Each variant's margin is (10.01 - 9) / 10.01 = 10.09%.
  expect(lines.filter((line) => line.endsWith(',10.01,9,10.09'))).toHaveLength(1100)
  const sized = analysis.topPerforming.map((row) => ({ ...row, variant_name: '500 g' }))
  expect(buildProfitAnalysisCsv({ ...analysis, topPerforming: sized }, context)).toContain('Pizza – 500 g')
})
