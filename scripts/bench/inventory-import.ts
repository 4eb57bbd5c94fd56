/*
 * Runs a product import through the app's own modules, from CSV text to stored rows, and sells at
 * a till until it ends. The text is parsed, its columns are mapped, and the rows are compared with
 * the store's catalogue for a preview. That preview is then handed to runImport, while a loop
 * times sales once progress has been reported.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { startHousekeeping } from '../../backend/server/database/housekeeping.ts'
import { actAs, openTestApp } from '../../backend/testing/app-client.ts'
import { addProduct } from '../../backend/testing/past-sales.ts'
import { figure, REQUEST_LIMIT_MS } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'

const ROWS = 20_000
const IMPORT_LIMIT_MS = 60_000
const SIZES = ['S', 'M', 'L', 'XL']
const HEADERS =
  'Handle,Title,Body (HTML),Vendor,Type,Option1 Value,Variant SKU,Variant Grams,Variant Inventory Qty,Variant Price,Variant Barcode,Image Src,Cost per item'

/** Products in four sizes, each described in its first row. */
const EXPORT = [
  HEADERS,
  ...Array.from({ length: ROWS }, (_, n) => {
    // Four rows in a row make one product. Row 5 is size M of shirt-1: product 1, size 1, SKU I-5
    // and barcode 1000000000005.
    const product = Math.floor(n / SIZES.length)
    const size = n % SIZES.length
    // Title, body, vendor and type are filled only in a product's first row. The three commas keep
    // those four columns in place in the other rows, and the quotes hold the comma in the body
    // together.
    const shared = size
      ? ',,,'
      : `Shirt ${product},"<p>Soft, and <b>warm</b></p>",Maker ${product % 50},Men's Clothing`
    const picture = size ? '' : `https://shop.test/${product}.jpg`
    return `shirt-${product},${shared},${SIZES[size]},I-${n},180,20,19.5,${1e12 + n},${picture},8`
  }),
].join('\n')

/** A shop's export of 20,000 rows is read, compared and imported, while a till sells. */
export async function benchInventoryImport(): Promise<string[]> {
  const { backend, ...shop } = await openLargeStore()
  const endHousekeeping = startHousekeeping(backend.database)
  try {
    await openTestApp(backend)
    // The app's modules are imported below, inside the function, because imports at the top would
    // be evaluated before the test app is open and the user is set.
    actAs(backend, shop.token)
    // The catalogue's cache, refreshed after an import, takes the token from the client's own session.
    const { backendClient } = await import('@/foundation/backend/backend-client')
    await backendClient.auth.setSession({ access_token: shop.token, refresh_token: 'unused' })
    const { parseCsvText } = await import('@/foundation/files/parse-csv')
    const { createSaveTracker } = await import('@/services/products/product-saves')
    const { completeExport } = await import('@/services/products/files/shop-exports')
    const { buildInitialMappings } = await import('@/features/inventory/import/columns/column-mapping')
    const { readImport, readStoreCatalogue } = await import('@/features/inventory/import/read-import')
    const { runImport } = await import('@/features/inventory/import/import-service')

    const [tea] = await addProduct(backend, shop.id, {
      name: 'Tea',
      variants: [{ name: 'Tin', price: 5, cost: 2, stock: 9999 }],
    })
    const till = backend.client(shop.token)
    // Every call makes a new checkout key, so each one is a sale of its own and not a repeat of
    // the last.
    const sell = () =>
      till
        .rpc('create_pos_sale', {
          p_store_id: shop.id,
          p_payload: {
            items: [{ variant_id: tea?.id, quantity: 1, price: 5 }],
            total: 5,
            payment_method: 'cash',
            payment_provider: 'cash',
            checkout_key: crypto.randomUUID(),
          },
        })
        .throwOnError()
    // One sale is made before any clock starts, so the costs of a first call don't show up as the
    // slowest sale.
    await sell()

    // The clock covers parsing, mapping and preview as well as the writing. The CSV text itself
    // was built when the module loaded and doesn't count.
    const opened = performance.now()
    const file = completeExport({ ...parseCsvText(EXPORT), filename: 'export.csv' })
    const mappings = buildInitialMappings(file, [])
    const request = { storeId: shop.id, file, mappings, customFields: [] }
    const { rows } = await readImport(request, await readStoreCatalogue(shop.id))
    const previewed = performance.now()
    let reports = 0
    // Stays 0 until the import settles, which is what keeps the loop of sales going.
    let took = 0
    const importRun = runImport({
      ...request,
      previewed: rows,
      wanted: new Set(rows.map(({ number }) => number)),
      actions: new Map(),
      groups: new Map(),
      saves: createSaveTracker(),
      onProgress: () => reports++,
    }).finally(() => {
      took = performance.now() - opened
    })
    let slowest = 0
    while (!took) {
      const rung = performance.now()
      // Until the first batch this process does the browser's work, which holds up no till elsewhere.
      const isWriting = reports > 0
      // The flag is read before the sale, so a sale that starts ahead of the first report isn't
      // counted, even if the report arrives while it runs.
      await sell()
      if (isWriting) slowest = Math.max(slowest, performance.now() - rung)
      await wait(500)
    }
    // The import has settled by now, so this only collects its result.
    const { imported, failures } = await importRun
    return [
      `From the file to its last row: ${figure(took, IMPORT_LIMIT_MS)}, ${(previewed - opened).toFixed(0)} ms of it until the preview, ${imported} rows imported, ${failures.length} failed, its progress shown ${reports} times`,
      `The slowest sale meanwhile: ${figure(slowest, REQUEST_LIMIT_MS)}`,
    ]
  } finally {
    // Housekeeping works on the same database, so it is ended before the backend closes.
    await endHousekeeping()
    await backend.close()
  }
}
