import { openTestBackend } from '../../backend/testing/backend.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openShop } from '../../backend/testing/shops.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillOnlineOrders from './large-store/online-orders.ts'
import fillReturns from './large-store/returns.ts'
import fillSales from './large-store/sales.ts'

/** The requests of the dashboard and the reports page, with 100,000 sales and 20,000 online orders. */
export async function benchReports(): Promise<string[]> {
  await prepare()
  const backend = await openTestBackend()
  try {
    const { database } = backend
    const { id: storeId, token } = await openShop(backend, 'Bench')
    await database.query(`select app.provision_store($1, 'retail')`, [storeId])
    for (const fill of [fillCustomers, fillInventory, fillSales, fillOnlineOrders, fillReturns])
      await fill({ database, storeId })
    await database.script('analyze')

    const client = backend.client(token)
    const store = { p_store_id: storeId }
    const allTime = { ...store, p_from: null, p_to: null }
    const lastDays = (days: number) => ({
      ...store,
      p_from: new Date(Date.now() - days * 86_400_000).toISOString(),
      p_to: new Date().toISOString(),
      p_channel: 'both',
    })
    const dashboard = (days: number) => ({
      sales: client.rpc('dashboard_sales', lastDays(days)),
      products: client.rpc('dashboard_products', { ...lastDays(days), p_limit: 1000 }),
      catalog: client.rpc('dashboard_catalog', { ...store, p_limit: 1000 }),
    })
    const year = lastDays(365)
    const pages = {
      'Dashboard, a day': dashboard(1),
      'Dashboard, three months': dashboard(92),
      'Overview, a year': {
        totals: client.rpc('report_sales_totals', year),
        products: client.rpc('report_top_products', { ...year, p_limit: 10 }),
        customers: client.rpc('report_top_customers', { ...year, p_limit: 10 }),
        marketing: client.rpc('report_marketing_totals', year),
        inventory: client.rpc('report_inventory_snapshot', store),
        payments: client.rpc('report_payment_methods', year),
        days: client.rpc('report_daily_trends', year),
      },
      'Profit, all time': {
        products: client.rpc('report_product_profit', {
          ...allTime,
          p_channel: 'both',
          p_limit: 25,
          p_low_margin: 20,
        }),
        months: client.rpc('report_monthly_profit', { ...store, p_channel: 'both' }),
        returns: client.rpc('report_returns', allTime),
        books: client.rpc('store_profit_summary', allTime),
      },
    }
    const lines: string[] = []
    for (const [page, requests] of Object.entries(pages)) {
      const opened = performance.now()
      const parts: string[] = []
      for (const [name, request] of Object.entries(requests)) {
        const began = performance.now()
        await request.throwOnError()
        parts.push(`${name} ${(performance.now() - began).toFixed(0)}`)
      }
      lines.push(`${page}: ${(performance.now() - opened).toFixed(0)} ms (${parts.join(', ')})`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
