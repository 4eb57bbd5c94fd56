import { setTimeout as sleep } from 'node:timers/promises'
import { registryOf } from '../../backend/server/jobs/registry.ts'
import { startWorker } from '../../backend/server/jobs/worker.ts'
import { forwardEvent } from '../../backend/server/klaviyo/klaviyo.jobs.ts'
import { requeueJob } from '../../backend/server/quickbooks/quickbooks.jobs.ts'
import { connectorOf, routeToStandIn } from '../../backend/testing/connectors.ts'
import { runJobs } from '../../backend/testing/jobs.ts'
import { KLAVIYO_HOSTS, KLAVIYO_KEY, openKlaviyo } from '../../backend/testing/klaviyo.ts'
import { addProduct } from '../../backend/testing/past-sales.ts'
import { openQuickBooks, QUICKBOOKS_HOSTS, REALM_ID } from '../../backend/testing/quickbooks.ts'
import { figure, REQUEST_LIMIT_MS } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillAccounting from './large-store/accounting.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillSales from './large-store/sales.ts'

const PAUSE_MS = 500

/**
 * Rounds up, so a step of 0.2 ms counts as 1 and not as 0, which the loop below takes to mean that
 * it still runs.
 */
const since = (start: number) => Math.ceil(performance.now() - start)

/** The first Klaviyo and QuickBooks syncs of the large store, while a till sells. */
export async function benchConnectors(): Promise<string[]> {
  const { backend, ...shop } = await openLargeStore([fillCustomers, fillInventory, fillSales, fillAccounting])
  const [klaviyo, intuit] = await Promise.all([openKlaviyo(), openQuickBooks()])
  try {
    const { database } = backend
    routeToStandIn(backend, KLAVIYO_HOSTS, klaviyo)
    routeToStandIn(backend, QUICKBOOKS_HOSTS, intuit)
    const [mug] = await addProduct(backend, shop.id, {
      name: 'Mug',
      variants: [{ name: 'Blue', price: 250, cost: 100, stock: 100_000 }],
    })
    const sale = { total: 250, payment_method: 'cash', items: [{ variant_id: mug?.id, quantity: 1 }] }
    const till = backend.client(shop.token)
    const sell = () => till.rpc('create_pos_sale', { p_store_id: shop.id, p_payload: sale }).throwOnError()
    await sell()
    await runJobs(backend)

    const books = connectorOf(backend, shop, 'quickbooks')
    await books.finish(await books.start(), { realm_id: REALM_ID })
    // All suggested accounts are mapped to the same external account, `2`, which leaves none of
    // them without a mapping.
    const { accounts } = await books.call('suggest_map')
    await books.call('save_map', {
      mappings: accounts.map((account: object) => ({ ...account, external_account_id: '2' })),
    })
    await connectorOf(backend, shop, 'klaviyo-oauth').call('save_key', { api_key: KLAVIYO_KEY })

    let longest = 0
    // Replaces the method on the shared database object, so queries that others make through it,
    // such as the worker's, are timed as well. The original is bound because it is called here
    // without its object. Failed queries count too.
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
      'QuickBooks, queueing the journal': async () => {
        // The real worker, which gives requests their turn between batches. No schedule fires.
        const stop = await startWorker(backend, registryOf([requeueJob, forwardEvent]))
        // `select from` names no columns: the rows come back empty, and only their number matters.
        // The step lasts until no such job is left in the table, and then stops the worker so that
        // it does not run during the next steps.
        const isQueueing = async () =>
          (await query('select from app.jobs where name = $1', [requeueJob.name])).length > 0
        while (await isQueueing()) await sleep(PAUSE_MS)
        await stop()
        return 'done'
      },
      'QuickBooks, one batch': () => books.call('sync_now'),
      'QuickBooks, the counts': () => books.call('status'),
    }
    const lines: string[] = []
    for (const [name, step] of Object.entries(steps)) {
      // Starts the longest query afresh, so one from the setup or an earlier step is not charged
      // to this one.
      longest = 0
      const began = performance.now()
      let took = 0
      const stepEnd = step().finally(() => {
        took = since(began)
      })
      const waits: number[] = []
      while (!took) {
        // A sale is timed from when it was due, not from when it began. If a batch holds the
        // process for 300 ms past that moment and the sale itself takes 40 ms, the wait is 340 ms,
        // as a cashier would feel it.
        const due = performance.now() + PAUSE_MS
        await sleep(PAUSE_MS)
        await sell()
        waits.push(since(due))
      }
      // The loop runs at least once, since a step cannot report its end before the first check, so
      // there is a slowest sale to take. Awaiting stepEnd here gives the step's result or throws
      // its error.
      lines.push(
        `${name}: ${took} ms, ${JSON.stringify(await stepEnd)}`,
        `  longest query ${figure(longest, REQUEST_LIMIT_MS)}; slowest of ${waits.length} sales ${figure(Math.max(...waits), REQUEST_LIMIT_MS)}`,
      )
    }
    return lines
  } finally {
    await Promise.all([backend.close(), klaviyo.close(), intuit.close()])
  }
}
