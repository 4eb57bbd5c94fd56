/*
 * Checks the daily CSV and PDF builders on a report that the reports service computes from a test
 * backend. The setup seeds one shop with sales around the edges of a single store day, loads that
 * day once and keeps the result in `daily`. The tests share that object and vary it by spreading
 * it into a copy, so the amounts they expect follow from the seeded sales.
 */
import { extractText } from 'unpdf'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../../backend/testing/backend.ts'
import { addPastSale, addProduct } from '../../../../backend/testing/past-sales.ts'
import { openShop } from '../../../../backend/testing/shops.ts'
import type { DailyReport } from './daily-report'
import { buildDailyReportCsv } from './daily-report-csv'

/**
 * New York is four hours behind UTC on the dates used, hence the `-04` in the sale times.
 */
const timeZone = 'America/New_York'
let backend: TestBackend
let daily: DailyReport

beforeAll(async () => {
  backend = await openTestApp()
  const shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // The leading equals sign, the comma and the quotes each need handling in a CSV cell, so one
  // name covers all three.
  const [small, large] = await addProduct(backend, shop.id, {
    name: '=Tea, "green"',
    category: 'Leaves',
    variants: [
      { name: 'Small', price: 10, cost: 4 },
      { name: 'Large', price: 30, cost: 20 },
    ],
  })
  if (!small || !large) throw new Error('no variants')
  // The day's sales come to 2 × 10 + 30 + 30 = 80 in three transactions and four items. The 100
  // sold the day before gives a growth of (80 - 100) / 100 = -20%. The last sale falls exactly on
  // the next midnight and must not count.
  for (const sale of [
    { at: '2025-03-13 12:00-04', variant: small, quantity: 10 },
    { at: '2025-03-14 09:00-04', variant: small, quantity: 2 },
    { at: '2025-03-14 23:59-04', variant: large },
    { at: '2025-03-14 10:00-04', variant: large, method: 'card', online: {} },
    { at: '2025-03-15 00:00-04', variant: large },
  ])
    await addPastSale(backend, shop.id, sale)
  actAs(backend, shop.token)
  const { generateComprehensiveReport } = await import('@/services/reports/reports-service')
  // Equal start and end dates mean one whole day, the end date included.
  const day = { period: 'custom', customStart: '2025-03-14', customEnd: '2025-03-14', timeZone } as const
  daily = {
    type: 'general',
    channel: 'both',
    report: await generateComprehensiveReport(shop.id, day),
    storeName: null,
    timeZone,
    formatPrice: (amount) => `$${amount.toFixed(2)}`,
  }
})
afterAll(() => backend.close())

async function pdfText(changes: Partial<DailyReport>) {
  const { buildDailyReportPdf } = await import('./daily-report-pdf')
  const file = await buildDailyReportPdf({ ...daily, ...changes })
  const { text } = await extractText(new Uint8Array(await file.arrayBuffer()), { mergePages: true })
  // Extracted text breaks wherever the layout does; single spaces let a test match a table row as
  // one string.
  return text.replace(/\s+/g, ' ')
}

test("the CSV covers the store's day up to its midnight, and free text stays in its cell", async () => {
  const text = await buildDailyReportCsv(daily).text()
  expect(text).toContain('Daily General Report\nStore: Unknown\nPeriod: Mar 14, 2025 to Mar 14, 2025\n')
  expect(text).toContain('Total Revenue,80\nTotal Transactions,3\n')
  expect(text).toContain('Total Items Sold,4\nRevenue Growth,-20%\n\n')
  // Both variants share one product row. Its cost is 2 × 4 + 20 + 20 = 48, so the margin is 32 /
  // 80 = 40.0.
  expect(text).toMatch(/\n"'=Tea, ""green""","Leaves","[^\n]+?-[^"]+",4,80,40\.0,20\n/)
  expect(text).toContain('"cash",2,50,62.5%\n"card",1,30,37.5%\n\nINVENTORY SNAPSHOT\n')
})

test('a period that begins amid a day names the time, since the rest of that day is missing', async () => {
  // 10:20 UTC is 6:20 AM in the store's time zone.
  const dateRange = { start: '2025-03-14T10:20:00.000Z', end: '2025-03-21T10:20:00.000Z' }
  const text = await buildDailyReportCsv({ ...daily, report: { ...daily.report, dateRange } }).text()
  expect(text).toContain('\nPeriod: Mar 14, 2025, 6:20 AM to Mar 21, 2025, 6:20 AM\n')
})

test('the general PDF splits the same revenue by channel', async () => {
  const text = await pdfText({})
  expect(text).toContain('Your Business Store')
  expect(text).toContain('In-store (POS) $50.00 2 62.5% Online orders $30.00 1 37.5%')
  expect(text).not.toMatch(/EXECUTIVE|INVENTORY|MARKETING/)
})

test('the comprehensive PDF adds the narrative, stock and marketing; one channel has no split', async () => {
  const text = await pdfText({ type: 'comprehensive', channel: 'pos' })
  expect(text).toContain('a 20.0% decrease compared to the previous period ($100.00)')
  expect(text).toMatch(/INVENTORY SNAPSHOT.*MARKETING PERFORMANCE SUMMARY.*0\.0% redeemed/)
  expect(text).not.toMatch(/SALES BY CHANNEL|TOP CUSTOMERS/)
})
