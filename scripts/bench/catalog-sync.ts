import { setTimeout as wait } from 'node:timers/promises'
import { createApp } from '../../backend/server/app.ts'
import { runSource } from '../../backend/server/feeds/run-source.ts'
import { addProduct } from '../../backend/testing/past-sales.ts'
import { openStandIn } from '../../backend/testing/stand-in.ts'
import { figure, REQUEST_LIMIT_MS } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'

/**
 * Each row must keep the header's order of columns. Row 7 is `F-7`, `Brand 7`, `Kind 7` with
 * barcode 1000000000007; the remainders leave 50 brands and 30 categories over all 20,000
 * products.
 */
const FEED = [
  'sku,name,description,brand,category,price,cost,stock,barcode',
  ...Array.from(
    { length: 20_000 },
    (_, n) => `F-${n},Product ${n},A fine thing,Brand ${n % 50},Kind ${n % 30},9.5,4,20,${1e12 + n}`,
  ),
].join('\n')

/** A feed of 20,000 products is imported, imported again and published, while a till sells. */
export async function benchCatalogSync(): Promise<string[]> {
  const { backend, ...shop } = await openLargeStore()
  const supplier = await openStandIn({ 'GET *': () => new Response(FEED) })
  try {
    const [tea] = await addProduct(backend, shop.id, {
      name: 'Tea',
      variants: [{ name: 'Tin', price: 5, cost: 2, stock: 9999 }],
    })
    // One statement opens the store's feed and adds the source. PostgreSQL runs the update in the
    // `with` part although nothing reads from it.
    const [source] = await backend.database.query<{ id: string }>(
      `with published as (update stores set feed_public = true where id = $1)
       insert into merchant_ingestion_sources (store_id, name, format, feed_url, publish_on_import)
       values ($1, 'Bench', 'csv', $2, true) returning id`,
      [shop.id, supplier.httpsUrl],
    )
    const till = backend.client(shop.token)
    const sale = {
      items: [{ variant_id: tea?.id, quantity: 1, price: 5 }],
      total: 5,
      payment_method: 'cash',
      payment_provider: 'cash',
    }
    const sell = () =>
      till
        .rpc('create_pos_sale', {
          p_store_id: shop.id,
          p_payload: { ...sale, checkout_key: crypto.randomUUID() },
        })
        .throwOnError()
    // This sale is not timed, so whatever only a first sale costs stays out of the figures.
    await sell()
    const api = createApp(backend)
    const runImport = async () =>
      JSON.stringify((await runSource(backend, source?.id ?? '', 'manual'))?.summary)
    const readFeed = async (format: string) =>
      `${(await (await api.request(`/v1/feeds/${shop.id}/products.${format}`)).text()).length} characters`
    // The order matters: the second import meets the products of the first, and the feeds are read
    // once both are done. The limits are milliseconds.
    const steps = [
      ['First import', 30_000, runImport],
      ['Second import', 10_000, runImport],
      ['JSON feed', 2000, () => readFeed('json')],
      ['XML feed', 2000, () => readFeed('xml')],
    ] as const
    const lines: string[] = []
    for (const [name, limit, step] of steps) {
      const began = performance.now()
      let took = 0
      let slowest = 0
      // `took` is also the sign that the step has ended, and 0 means it still runs. Setting it in
      // finally ends the loop after a failure too, and the await of stepEnd below then throws the
      // step's error. The last sale and pause do not count towards the step.
      const stepEnd = step().finally(() => {
        took = performance.now() - began
      })
      while (!took) {
        const rung = performance.now()
        await sell()
        slowest = Math.max(slowest, performance.now() - rung)
        await wait(500)
      }
      lines.push(
        `${name}: ${figure(took, limit)}, slowest sale ${figure(slowest, REQUEST_LIMIT_MS)}, ${await stepEnd}`,
      )
    }
    return lines
  } finally {
    await Promise.all([backend.close(), supplier.close()])
  }
}
