/*
 * Times the database calls behind the dashboard and the reports page on a large store, then
 * follows one figure through to the exported files. benchReports opens the store, hands named
 * groups of calls to timePages and at the end lets checkYearRevenue compare the in-store revenue
 * of a year in the sales history, the report, its CSV and its PDF. Both work on the same shop, and
 * its backend is closed even when a call or a comparison throws.
 */
import assert from 'node:assert/strict'
import { extractText } from 'unpdf'
import { createServer } from 'vite'
import { actAs, openTestApp } from '../../backend/testing/app-client.ts'
import type { TestBackend } from '../../backend/testing/backend.ts'
import type { Shop } from '../../backend/testing/shops.ts'
import { timePages } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillOnlineOrders from './large-store/online-orders.ts'
import fillReturns from './large-store/returns.ts'
import fillSales from './large-store/sales.ts'

/** Throws unless the report, its CSV and its PDF give a year's in-store revenue as the sales history does. */
async function checkYearRevenue(backend: TestBackend, shop: Shop): Promise<string> {
  // Nothing in this call narrows the history to a year or a channel, so the comparison relies on
  // the filled sales lying within the report's year and its 'pos' channel.
  const history = await backend
    .client(shop.token)
    .rpc('sales_by_user', { p_store_id: shop.id, p_filter: {} })
    .throwOnError()
  // A missing row or total counts as 0, and the report and both files then have to say 0 too.
  const total = history.data[0]?.total_sales ?? 0

  // The client's modules need the bundler, for their fonts.
  const vite = await createServer({
    server: { middlewareMode: true, ws: false, watch: null },
    optimizeDeps: { noDiscovery: true },
  })
  try {
    // The report service is handed a shop id and options but no token, so who is asking has to be
    // settled before it runs.
    actAs(backend, shop.token)
    const reports = await vite.ssrLoadModule('/src/services/reports/reports-service.ts')
    const files = await vite.ssrLoadModule('/src/features/reports/export/business-report.ts')
    // Prices are printed without currency sign or thousands separator, because the pattern below
    // reads digits and points: 1234.5 becomes "1234.50" and is read back as 1234.5, while
    // "1,234.50" would be read as 1.
    const context = { timeZone: 'UTC', formatPrice: (amount: number) => amount.toFixed(2) }
    const report = await reports.generateComprehensiveReport(shop.id, {
      period: 'year',
      channel: 'pos',
      timeZone: 'UTC',
    })
    const csv: string = files.buildBusinessReportCsv(report, ['salesOverview'], context)
    const pdf: File = await files.buildBusinessReportPdf(report, ['salesOverview'], context)
    const { text } = await extractText(new Uint8Array(await pdf.arrayBuffer()), { mergePages: true })

    assert.equal(report.salesOverview.totalRevenue, total)
    // In the CSV a comma follows the label, in the PDF's text a space. A label that isn't found
    // gives undefined, which becomes NaN and fails the comparison instead of passing unseen.
    for (const file of [csv, text]) assert.equal(Number(/Total Revenue[, ]([\d.]+)/.exec(file)?.[1]), total)
    return `A year's ${report.salesOverview.totalTransactions} sales: ${total.toFixed(2)} in history, report, CSV and PDF`
  } finally {
    await vite.close()
  }
}

/** The requests of the dashboard and the reports page, with 100,000 sales and 20,000 online orders. */
export async function benchReports(): Promise<string[]> {
  const shop = await openLargeStore([fillCustomers, fillInventory, fillSales, fillOnlineOrders, fillReturns])
  const { id: storeId, token } = shop
  const backend = await openTestApp(shop.backend)
  try {
    const client = backend.client(token)
    const store = { p_store_id: storeId }
    const allTime = { ...store, p_from: null, p_to: null }
    // The window reaches back from this moment and not from midnight: 1 day is the last 24 hours,
    // and 92 days cover the longest three months in a row (31 + 31 + 30).
    const lastDays = (days: number) => ({
      ...store,
      p_from: new Date(Date.now() - days * 86_400_000).toISOString(),
      p_to: new Date().toISOString(),
      p_channel: 'both',
    })
    const dashboard = (days: number) => [
      client.rpc('dashboard_sales', lastDays(days)),
      client.rpc('dashboard_products', { ...lastDays(days), p_limit: 1000 }),
      client.rpc('dashboard_catalog', { ...store, p_limit: 1000 }),
    ]
    const year = lastDays(365)
    const reports = {
      'Overview, a year': [
        client.rpc('report_sales_totals', year),
        client.rpc('report_top_products', { ...year, p_limit: 10 }),
        client.rpc('report_top_customers', { ...year, p_limit: 10 }),
        client.rpc('report_marketing_totals', year),
        client.rpc('report_inventory_snapshot', store),
        client.rpc('report_payment_methods', year),
        client.rpc('report_daily_trends', year),
      ],
      'Profit, all time': [
        client.rpc('report_product_profit', { ...allTime, p_channel: 'both', p_limit: 25, p_low_margin: 20 }),
        client.rpc('report_monthly_profit', { ...store, p_channel: 'both' }),
        client.rpc('report_returns', allTime),
        client.rpc('store_profit_summary', allTime),
      ],
    }
    // The awaits run one after another, so starting Vite and building the PDF cannot slow the
    // timed pages.
    return [
      ...(await timePages(
        { 'Dashboard, a day': dashboard(1), 'Dashboard, three months': dashboard(92) },
        1000,
      )),
      ...(await timePages(reports)),
      await checkYearRevenue(backend, shop),
    ]
  } finally {
    await backend.close()
  }
}
