import { openTestBackend } from '../../backend/testing/backend.ts'
import { connectorOf, routeToStandIn } from '../../backend/testing/connectors.ts'
import { runJobs } from '../../backend/testing/jobs.ts'
import { KLAVIYO_HOSTS, KLAVIYO_KEY, openKlaviyo } from '../../backend/testing/klaviyo.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openQuickBooks, QUICKBOOKS_HOSTS, REALM_ID } from '../../backend/testing/quickbooks.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillAccounting from './large-store/accounting.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillSales from './large-store/sales.ts'

/** The first Klaviyo and QuickBooks syncs of the large store, and the longest that each keeps the database from a till. */
export async function benchConnectors(): Promise<string[]> {
  await prepare()
  const [backend, klaviyo, intuit] = await Promise.all([openTestBackend(), openKlaviyo(), openQuickBooks()])
  try {
    const { database } = backend
    routeToStandIn(backend, KLAVIYO_HOSTS, klaviyo)
    routeToStandIn(backend, QUICKBOOKS_HOSTS, intuit)
    const shop = await openLargeStore(backend, [fillCustomers, fillInventory, fillSales, fillAccounting])

    const books = connectorOf(backend, shop, 'quickbooks')
    await books.finish(await books.start(), { realm_id: REALM_ID })
    await connectorOf(backend, shop, 'klaviyo-oauth').call('save_key', { api_key: KLAVIYO_KEY })
    let longest = 0
    const query = database.query.bind(database)
    database.query = (...statement) => {
      const began = performance.now()
      return query<never>(...statement).finally(() => {
        longest = Math.max(longest, performance.now() - began)
      })
    }
    const steps = {
      'Klaviyo, the backfill': () =>
        connectorOf(backend, shop, 'klaviyo-sync').call('', { mode: 'backfill' }),
      'QuickBooks, queueing the journal': async () => `${(await runJobs(backend)).length} batches`,
      'QuickBooks, one batch': () => books.call('sync_now'),
      'QuickBooks, the counts': () => books.call('status'),
    }
    const lines: string[] = []
    for (const [name, step] of Object.entries(steps)) {
      longest = 0
      const began = performance.now()
      const result = JSON.stringify(await step())
      lines.push(
        `${name}: ${(performance.now() - began).toFixed(0)} ms, longest query ${longest.toFixed(0)} ms, ${result}`,
      )
    }
    return lines
  } finally {
    await Promise.all([backend.close(), klaviyo.close(), intuit.close()])
  }
}
