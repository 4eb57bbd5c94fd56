/*
 * Measures three things on one large store: reading the webhook event log, exporting all data, and
 * selling while the export runs. The export is requested first and then carried out by runJobs,
 * alongside a loop of sales that ends when the jobs do. The finished archive is then fetched and
 * opened, to report its size and count its sales.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { strFromU8, unzipSync } from 'fflate'
import { runJobs } from '../../backend/testing/jobs.ts'
import { addProduct } from '../../backend/testing/past-sales.ts'
import { figure, REQUEST_LIMIT_MS } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillSales from './large-store/sales.ts'
import fillWebhooks from './large-store/webhooks.ts'

const SALES = 'Sales and returns/sales.csv'
const PAUSE_MS = 200
const since = (began: number) => Math.round(performance.now() - began)

/** The export of a store with 100,000 sales, and how long a sale at the till takes meanwhile. */
export async function benchExport(): Promise<string[]> {
  const {
    backend,
    id: storeId,
    token,
  } = await openLargeStore([fillCustomers, fillInventory, fillSales, fillWebhooks])
  try {
    const client = backend.client(token)
    const askedAt = performance.now()
    await client
      .from('webhook_events')
      .select('*')
      .eq('store_id', storeId)
      .order('created_at', { ascending: false })
      .limit(50)
      .throwOnError()
    const eventLog = since(askedAt)

    const [mug] = await addProduct(backend, storeId, {
      name: 'Mug',
      variants: [{ name: 'Blue', price: 250, cost: 100, stock: 100_000 }],
    })
    const items = [{ variant_id: mug?.id, quantity: 1, price: 250, item: { name: 'Mug' } }]
    const sale = { p_store_id: storeId, p_payload: { total: 250, payment_method: 'cash', items } }
    await client.rpc('create_pos_sale', sale).throwOnError()

    await client.functions.invoke('export-store-data', { body: { store_id: storeId } })
    const began = performance.now()
    // Zero means that the jobs still run, which is what the loop of sales checks. The callback
    // that sets it can't run before the first check, so at least one sale is timed and Math.max
    // has a value.
    let took = 0
    const waits: number[] = []
    const jobsEnd = runJobs(backend).finally(() => {
      took = since(began)
    })
    while (!took) {
      // The wait counts from when the sale was due, not from when the timer fired. If the export
      // holds up this process and the timer fires after 350 ms, a sale of 30 ms counts as 180 ms.
      const due = performance.now() + PAUSE_MS
      await sleep(PAUSE_MS)
      await client.rpc('create_pos_sale', sale).throwOnError()
      waits.push(since(due))
    }
    await jobsEnd

    const { data } = await client.from('data_export_jobs').select('download_url').single().throwOnError()
    const archive = new Uint8Array(await (await backend.fetch(data.download_url ?? '')).arrayBuffer())
    // The filter unpacks the sales file alone. Its line count is reduced by two below, for the
    // header and the empty piece after the last line break: a header and three sales split into
    // five pieces.
    const sales = unzipSync(archive, { filter: ({ name }) => name === SALES })[SALES] ?? new Uint8Array()
    return [
      `The webhook event log: ${figure(eventLog, REQUEST_LIMIT_MS)}`,
      `The export: ${took} ms, ${(archive.length / 1e6).toFixed(1)} MB, ${strFromU8(sales).split('\r\n').length - 2} sales`,
      `The slowest of ${waits.length} sales meanwhile: ${figure(Math.max(...waits), REQUEST_LIMIT_MS)}`,
    ]
  } finally {
    await backend.close()
  }
}
