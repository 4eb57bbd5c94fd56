/*
 * Measures the three costs of analytics in a store with a year of data: reading the page, rolling
 * orders up and scoring the store's health. The first goes through the client as a signed-in user
 * would, the other two straight to the backend, and timeEach turns them into the report's lines.
 */
import { recordHealth } from '../../backend/server/analytics/record-health.ts'
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillAnalytics from './large-store/analytics.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillOnlineOrders from './large-store/online-orders.ts'
import fillSales from './large-store/sales.ts'

/** The analytics page, one batch of the roll-up and a health score, in the large store. */
export async function benchAnalytics(): Promise<string[]> {
  const {
    backend,
    id: storeId,
    token,
  } = await openLargeStore([fillCustomers, fillInventory, fillSales, fillOnlineOrders, fillAnalytics])
  try {
    const { database } = backend
    // Gives a UTC date such as `YYYY-MM-DD`, the first ten characters of the ISO time, so `day(0)`
    // is today in UTC and not on the local clock.
    const day = (daysAgo: number) => new Date(Date.now() - daysAgo * 86_400_000).toISOString().slice(0, 10)
    const year = { p_store_id: storeId, p_from: day(365), p_to: day(0) }
    const tasks = {
      'A year of analytics': () => backend.client(token).rpc('get_store_analytics', year).throwOnError(),
      'A month rolled up': () => database.query('select app.roll_up_orders($1, 0, 31)', [storeId]),
      'A health score': () => recordHealth(backend, storeId, 'manual'),
    }
    return await timeEach(tasks)
  } finally {
    await backend.close()
  }
}
