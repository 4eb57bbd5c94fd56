import { setTimeout } from 'node:timers/promises'
import { afterAll, expect, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { connectorOf } from '../../testing/connectors.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addEmployee, openShop } from '../../testing/shops.ts'
import { onSlowDatabase } from '../../testing/slow-database.ts'
import { openStandIn } from '../../testing/stand-in.ts'
import { createKeyPair } from '../api-keys/key-pairs.ts'
import { createApp } from '../app.ts'
import { signatureOf } from '../payments/signature.ts'
import { readRecords } from './feed-items.ts'
import { feedSweep, salePriceSweep } from './feeds.jobs.ts'
import { parseFeed } from './parse-feed.ts'
import { runImport } from './run-source.ts'
import type { Source } from './source.ts'

const backend = await openTestBackend()
const api = createApp(backend)
/**
 * Keyed by the path segment that the supplier is asked for, which is the shop's id except where a
 * test adds `cart.js`. A key that was never set yields an answer with an empty body, not an error
 * status.
 */
const feeds = new Map<string, string>()
/**
 * `open` counts the slow downloads running at this moment, `most` the highest such count so far.
 * Only the `/slow/` route changes them, so the test that expects a peak of 1 is not disturbed by
 * ordinary imports.
 */
const downloads = { open: 0, most: 0 }
const supplier = await openStandIn({
  'GET /:store': (_, { store = '' }) => new Response(feeds.get(store)),
  'GET /slow/:file': async (_, { file = '' }) => {
    // The count goes up before the wait, so a second request arriving within the 100 ms would find
    // `open` at 1 and push `most` to 2.
    downloads.most = Math.max(downloads.most, ++downloads.open)
    await setTimeout(100)
    downloads.open--
    return new Response(`sku,name,price\n${file},Tea,5`)
  },
})
afterAll(() => Promise.all([backend.close(), supplier.close()]))

/**
 * Makes a shop with one CSV source and returns helpers bound to both. `fields` is spread after the
 * defaults, so a test can replace the format or add rules such as `field_ownership`. The insert
 * goes through the owner's client and throws if it is refused, which keeps a failed setup from
 * looking like a failed import.
 */
async function openStore(fields: object = {}) {
  const shop = await openShop(backend, 'Fed')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  const owner = backend.client(shop.token)
  const { data: source } = await owner
    .from('merchant_ingestion_sources')
    .insert({
      store_id: shop.id,
      name: 'Supplier',
      format: 'csv',
      feed_url: `${supplier.httpsUrl}/${shop.id}`,
      ...fields,
    })
    .select()
    .single()
    .throwOnError()
  // `body` comes last, so a caller can choose another action, name another source, or clear
  // `source_id` to preview a bare `feed_url`.
  const call = (body: object, token?: string) =>
    connectorOf(backend, shop, 'product-feed-ingest').call(
      '',
      { action: undefined, source_id: source.id, ...body },
      token,
    )
  // The shop's id is the one parameter of these statements, so each must use `$1` for it.
  const rows = (sql: string) => backend.database.query(sql, [shop.id])
  return {
    shop,
    owner,
    call,
    rows,
    // The text has to be in the map before the call, as the import downloads it at once. It stays
    // there afterwards, so a following preview or scheduled run reads the same feed. One source is
    // named, hence the single result.
    async sync(feed: string) {
      feeds.set(shop.id, feed)
      return (await call({})).results[0]
    },
    // Sorted by SKU, so the expectations list products in that order and not in the order of the
    // feed.
    catalogue: () => rows('select * from inventory_view where store_id = $1 order by sku'),
  }
}

test('a code that a spreadsheet has shortened takes the place of none, and a book has the code that is scanned', async () => {
  const { sync, catalogue } = await openStore()
  await sync('sku,name,price,ean,barcode\nA,Tea,5,4006381333931,4006381333931')
  // 4.00638E+12 stands for 4006380000000: the last digits of 4006381333931 are lost. Row A keeps
  // the full code from the first import, B gets none, and C shows that the rounded number written
  // out is no better, though its equally round price of 12000000000 is kept. D loses its hyphens,
  // and E its thousands separators and decimals.
  const { status } = await sync(
    'sku,name,price,ean,barcode\nA,Tea,6,4.00638E+12,"4,00638E+12"\nB,Mug,9,4.00638E+12,4.00638E+12\nC,Car,12000000000,4006380000000,4006380000000\nD,Book,9,,978-0-14-118688-7\nE,Pot,9,"5,012,340,001,079","5012340001079,00"',
  )
  expect(status).toBe('success')
  expect(await catalogue()).toMatchObject([
    { price: 6, gtin: '4006381333931', barcode: '4006381333931' },
    { price: 9, gtin: null, barcode: null },
    { price: 12e9, gtin: null, barcode: null },
    { barcode: '9780141186887' },
    { gtin: '5012340001079', barcode: '5012340001079' },
  ])
})

test('stock that a feed brought is corrected on the same day without a loss', async () => {
  const { shop, owner, sync, rows, catalogue } = await openStore()
  await sync('sku,name,price,cost price,stock\nA,Tea,5,2,100\n')
  // The correction below needs the variant's id, which the import's result is not asked for, so it
  // is read from the catalogue.
  const [{ variant_id = '' } = {}] = (await catalogue()) as { variant_id: string }[]
  await owner
    .rpc('change_variant_stock', { p_store_id: shop.id, p_variant_id: variant_id, p_changes: { stock: 10 } })
    .throwOnError()
  // The import brought 100 pieces at a cost of 2, worth 200. After the correction to 10 pieces, 10
  // × 2 = 20 remains on both accounts. The comparison is exact, so a loss of 180 booked on a third
  // account would show up as an extra row.
  expect(
    await rows(`select account_code, balance from chart_of_accounts
      where store_id = $1 and balance <> 0 order by account_code`),
  ).toEqual([
    { account_code: '1201', balance: 20 },
    { account_code: '3001', balance: 20 },
  ])
})

test('what a feed brings again after its deletion was neither lost nor delivered', async () => {
  const { shop, owner, sync, rows } = await openStore()
  const balances = () =>
    rows(`select account_code, balance::float from chart_of_accounts
      where store_id = $1 and balance <> 0 order by account_code`)
  const feed = 'sku,name,price,cost price,stock\nA,Tea,5,2,100\nB,Mug,9,4,0\n'
  await sync(feed)
  const afterImport = await balances()
  // On the day on which it came, the deletion would only take the import back.
  await rows(`update product_variants set created_at = created_at - interval '3 days' where store_id = $1`)
  // Both dates must move: the variant's creation and the delivery of its stock. `delivered_on` is
  // lowered by a plain 3, which on a date column means days, while the timestamp above needs an
  // interval.
  await rows(`update inventory_tracking set delivered_on = delivered_on - 3 where store_id = $1`)
  const { data: tea } = await owner.from('products').select('id').eq('name', 'Tea').single().throwOnError()
  await owner
    .rpc('soft_delete_row', { p_store_id: shop.id, p_table: 'products', p_id: tea.id })
    .throwOnError()
  // Proves that the deletion really changed the books. Without this check the final comparison
  // would also hold if neither the deletion nor the second import had booked anything.
  expect(await balances()).not.toEqual(afterImport)
  await sync(feed)
  expect(await balances()).toEqual(afterImport)
})

test('on its schedule a feed changes the price, and leaves a name that was edited here', async () => {
  const { shop, sync, rows, catalogue } = await openStore()
  // With no active category left, the import has to supply one itself. The check further down
  // finds exactly one active category, "General".
  await rows('update categories set active = false where store_id = $1')
  const feed = 'SKU;Name;Price;Cost Price;Qty;Origin\nA;Tea;"4,50";2;10;Kenya\n\nB;Mug;9;;3;\nC;Pot;free;;;\n'
  expect(await sync(feed)).toMatchObject({
    status: 'partial',
    summary: { rows_created: 2, rows_failed: 1 },
    errors: [{ row: 5, sku: 'C' }],
  })
  // A heading that is no known field becomes a custom field under its lower-case name. B's cell is
  // empty and C was refused, so only A leaves a value.
  expect(
    await rows(`select value from custom_field_values where store_id = $1 and field_name = 'origin'`),
  ).toEqual([{ value: 'Kenya' }])
  expect(await rows('select name from categories where store_id = $1 and active')).toEqual([
    { name: 'General' },
  ])
  const restocked = () =>
    rows(`select v.sku from inventory_tracking t join product_variants v on v.id = t.variant_id
      where t.store_id = $1 and last_restocked is not null order by 1`)
  expect(await restocked()).toEqual([{ sku: 'A' }, { sku: 'B' }])
  // Stands for one sale of each product, A going from 10 to 9 and B from 3 to 2. Clearing
  // `last_restocked` lets a later check tell which products were restocked after this point.
  await rows('update inventory_tracking set stock = stock - 1, last_restocked = null where store_id = $1')
  // The feed still says 10 and 3, as it did last time, so both rows count as skipped and the
  // pieces sold are not put back.
  expect(await sync(feed)).toMatchObject({ summary: { rows_created: 0, rows_updated: 0, rows_skipped: 2 } })

  await rows(`update products set name = 'House tea' where store_id = $1 and name = 'Tea'`)
  // A keeps its count of 10 but has a new price and name; B has a new name and a count of 8
  // instead of 3. Each product thus tests a different part of what a scheduled run may change.
  feeds.set(shop.id, 'sku,name,price,stock\nA,Black tea,5,10\nB,Big mug,9,8')
  // The source was imported a moment ago, so this sweep must find nothing due. The loop then adds
  // up its waits: after 2 hours the price is still 4.5, after 2 + 23 = 25 hours the run has
  // happened and it is 5.
  await runJobs(backend, { schedules: [feedSweep] })
  for (const [wait, price] of [
    ['2 hours', 4.5],
    ['23 hours', 5],
  ] as const) {
    await moveClock(backend, wait)
    await runJobs(backend, { schedules: [feedSweep] })
    expect((await catalogue())[0]).toMatchObject({ price })
  }
  // The edited name "House tea" survives, while "Mug", which nobody edited, follows the feed to
  // "Big mug". A's stock stays at 9 because the feed's count of 10 did not change, and B's becomes
  // 8 because its count did.
  expect(await catalogue()).toMatchObject([
    { name: 'House tea', stock: 9, is_online_enabled: false, category_name: 'General' },
    { name: 'Big mug', stock: 8 },
  ])
  expect(await restocked()).toEqual([{ sku: 'B' }])
  // A single entry of 20, for the 10 pieces of A at a cost of 2. B has no cost, so neither its
  // first 3 pieces nor the later 8 are booked, and the scheduled run adds no entry for A.
  expect(await rows('select total_debit from journal_entries where store_id = $1')).toEqual([
    { total_debit: 20 },
  ])
})

test('a price changed here that the feed replaces is named in its history', async () => {
  const { sync, rows, catalogue } = await openStore()
  const feed = 'sku,name,price\nA,Tea,5\nB,Mug,9\n'
  await sync(feed)
  await rows(`update product_variants set price = 6 where store_id = $1 and sku = 'A'`)
  // The pattern is anchored at the end, so a note that named B as well would not match.
  const note = { reason: expect.stringMatching(/Field Ownership: A\.$/) }
  expect(await sync(feed)).toMatchObject({ status: 'success', errors: [note] })
  expect(await catalogue()).toMatchObject([{ price: 5 }, { price: 9 }])
  // `replace` changes the first ",5" alone, so A now costs 7. The stored price is again the one
  // the feed gave last, not an edit made here, and replacing it needs no note.
  expect(await sync(feed.replace(',5', ',7'))).toMatchObject({ errors: [] })
})

test('a new size that would be sold online for the price of another is named in the history', async () => {
  const { shop, owner, sync } = await openStore()
  await sync('sku,name,parent,price\nC1,Coffee,C,5')
  // The online price of 4 belongs to the product and so would hold for sizes added to it later.
  await owner.from('products').update({ online_price: 4 }).eq('store_id', shop.id).throwOnError()
  const feed = 'sku,name,parent,price\nC1,Coffee,C,5\nC2,Coffee,C,5\nC3,Coffee,C,80'
  // C2 costs 5 like the size that is already there, so nobody is surprised by the shared online
  // price. C3 costs 80 and would be sold for 4, and it alone is named. The note concerns the whole
  // run and therefore carries row 0.
  expect(await sync(feed)).toMatchObject({
    status: 'success',
    errors: [{ row: 0, reason: expect.stringMatching(/sold online at the price of the others.* C3\.$/) }],
  })
  // C3 is no longer new in the second run, so the note is not repeated.
  expect(await sync(feed)).toMatchObject({ errors: [] })
})

test('a feed that is out of reach at its hour is asked again before the next day', async () => {
  const { shop, sync, catalogue } = await openStore()
  await sync('sku,name,price\nA,Tea,5\n')
  // An empty answer fails the import, which is what makes the job ask for a continuation.
  feeds.set(shop.id, '')
  await moveClock(backend, '24 hours')
  await runJobs(backend, { schedules: [feedSweep] })
  feeds.set(shop.id, 'sku,name,price\nA,Tea,6\n')
  // The first retry is due after 10 minutes, so 11 are enough. `runJobs` gets no schedule this
  // time, which leaves the waiting continuation as the only way to the new price.
  await moveClock(backend, '11 minutes')
  await runJobs(backend)
  expect(await catalogue()).toMatchObject([{ price: 6 }])
})

test('a feed goes on once a clock that was ahead is put back', async () => {
  const { shop, sync, catalogue } = await openStore()
  // The import is stamped 40 days ahead, and after the step back the stamp lies 39 days in the
  // future. The sweep treats a stamp more than an hour ahead as due; with a check for age alone
  // the source would rest until the clock had caught up.
  await moveClock(backend, '40 days')
  await sync('sku,name,price\nA,Tea,5\n')
  await moveClock(backend, '-39 days')
  feeds.set(shop.id, 'sku,name,price\nA,Tea,6\n')
  await runJobs(backend, { schedules: [feedSweep] })
  expect(await catalogue()).toMatchObject([{ price: 6 }])
})

test('an import that ended with its process holds up no other', async () => {
  const { sync, rows } = await openStore()
  const feed = 'sku,name,price\nA,Tea,5\n'
  // Leaves the source as an import would whose process died: marked as running, begun `ago` before
  // now, and with nobody left to finish it.
  const begun = (ago: string) =>
    rows(`update merchant_ingestion_sources set last_sync_status = 'in_progress', last_sync_at = app.now() - interval '${ago}'
      where store_id = $1`)
  // A run begun 5 seconds ago may still be alive, so a second one is turned away. After 40 seconds
  // the mark no longer holds and the import goes through.
  await begun('5 seconds')
  await expect(sync(feed)).rejects.toThrow()
  await begun('40 seconds')
  expect(await sync(feed)).toMatchObject({ status: 'success' })
})

test('a row in which the feed was cut off changes no price', async () => {
  const { sync, catalogue } = await openStore()
  const feed = 'sku,name,price,stock\nA,Tea,199,5\nB,Mug,1990,7\n'
  await sync(feed)
  // The cut falls before "90,7", so the last line reads "B,Mug,19". Taken at its word, the 1990
  // would become 19. The row is refused instead, and A above it is unaffected.
  expect(await sync(feed.slice(0, feed.indexOf('90,7')))).toMatchObject({
    status: 'partial',
    errors: [{ row: 3, sku: 'B', reason: expect.stringContaining('stops in the middle') }],
  })
  expect(await catalogue()).toMatchObject([{ price: 199 }, { price: 1990, stock: 7 }])
})

// In the tests, the shop changes the name to "Mine" and the price to 7, and the feed then says
// "Green tea" and 6. Ownership that is swapped lets the feed's name in and keeps the price;
// `create_only` keeps both; a source that merely publishes follows the usual rule, by which the
// edited name stays and the price is the feed's.
test.each([
  [{ field_ownership: { name: 'feed', price: 'merchant' } }, { name: 'Green tea', price: 7 }],
  [{ update_strategy: 'create_only' }, { name: 'Mine', price: 7 }],
  [{ publish_on_import: true }, { name: 'Mine', price: 6, is_online_enabled: true }],
])('a source with %j obeys it', async (fields, expected) => {
  const { sync, rows, catalogue } = await openStore(fields)
  await sync('sku,name,price\nA,Tea,0')
  // Holds for all three sources, including the one that publishes on import: a product with a
  // price of 0 does not go online. The later import brings a price and with it the publication.
  expect(await catalogue()).toMatchObject([{ is_online_enabled: false }])
  await rows(`update products set name = 'Mine' where store_id = $1`)
  await rows('update product_variants set price = 7 where store_id = $1')
  await sync('sku,name,price\nA,Green tea,6')
  expect(await catalogue()).toMatchObject([expected])
})

test.each([
  [
    'json',
    '{"data":{"products":[{"name":"Tea & co","category":"Leaf","variants":[{"sku":"A","price":1299},{"sku":"B","price":2}]}]}}',
  ],
  [
    'xml',
    '<products><product><name>Tea &amp; co</name><category>Leaf</category><variants><variant sku="A"><price>1299</price></variant><variant sku="B" price="2"/></variants></product></products>',
  ],
  [
    'google_xml',
    `<rss><channel><title>Shop</title>${['A', 'B'].map((id) => `<item><g:id>${id}</g:id><title><![CDATA[Tea & co]]></title><g:item_group_id>1</g:item_group_id><g:product_type>Hot > Leaf</g:product_type><g:price>1,299.00 USD</g:price></item>`).join('')}</channel></rss>`,
  ],
  [
    'shopify_json',
    '{"products":[{"id":1,"title":"Tea & co","product_type":"Leaf","variants":[{"id":1,"sku":"A","title":"S","price":"1299.00","available":true},{"id":2,"sku":null,"title":"L","price":"2"}]}]}',
  ],
])('a %s feed is imported and previewed with its variants', async (format, feed) => {
  const { sync, call, catalogue } = await openStore({ format })
  expect(await sync(feed)).toMatchObject({ status: 'success' })
  // The four texts say the same in different ways: "&" is escaped, inside CDATA or plain, 1299 is
  // a number or "1,299.00 USD", and "Hot > Leaf" counts by its last part. The empty object only
  // demands that a second variant exists, as its SKU and price differ between the formats.
  expect(await catalogue()).toMatchObject([
    { name: 'Tea & co', price: 1299, subcategory_name: 'Leaf', has_variants: true },
    {},
  ])
  // Both rows are recognised on the second import, including the Shopify variant whose SKU is
  // null. If such a variant were given a different code in each run, it would be added again.
  expect(await sync(feed)).toMatchObject({ summary: { rows_skipped: 2 } })
  expect(await call({ action: 'preview' })).toMatchObject({
    summary: { products: 1, variants: 2 },
    products: [{ category: 'General', subcategory: 'Leaf', variant_count: 2 }],
  })
})

// In the first export the rows share a handle, and later rows leave blank what the first one said,
// even the names of the options. Its last row holds just a picture and must not become a variant.
// In the second, the sizes point to their product by "id:7", and the weight of 0.18 is in
// kilograms, so it is stored as 180 grams.
test.each([
  [
    'Handle,Title,Type,Option1 Name,Option1 Value,Option2 Name,Option2 Value,Variant SKU,Variant Grams,Variant Inventory Qty,Variant Price,Variant Barcode,Image Src,Cost per item',
    'tee,Tee,Shirts,Size,M,Color,Red,T-R,180,4,19.90,77,"https://x.test/1.jpg, https://x.test/2.jpg",8',
    'tee,,,,M,,Blue,T-B,180,5,19.90,,,8',
    'tee,,,,,,,,,,,,https://x.test/3.jpg,',
  ],
  [
    'ID,Type,SKU,Name,Stock,Weight (kg),Regular price,Categories,Images,Parent,Attribute 1 name,Attribute 1 value(s),Attribute 2 name,Attribute 2 value(s),Cost,Barcode',
    '7,variable,,Tee,,,,Shirts,"https://x.test/1.jpg, https://x.test/2.jpg",,Size,M,Color,"Red, Blue",,',
    '8,variation,T-R,Tee - Red,4,0.18,19.9,,,id:7,Size,M,Color,Red,8,77',
    '9,variation,T-B,Tee - Blue,5,0.18,19.9,,,id:7,Size,M,Color,Blue,8,',
  ],
])("a shop system's export is a feed too: %s", async (...lines) => {
  const { sync, catalogue } = await openStore()
  expect(await sync(lines.join('\n'))).toMatchObject({ status: 'success', summary: { rows_created: 2 } })
  const size = { name: 'Tee', price: 19.9, cost_price: 8, weight_grams: 180, subcategory_name: 'Shirts' }
  expect(await catalogue()).toMatchObject([
    { ...size, sku: 'T-B', variant_name: 'M / Blue', stock: 5 },
    { ...size, sku: 'T-R', variant_name: 'M / Red', stock: 4, barcode: '77', image: 'https://x.test/1.jpg' },
  ])
})

// The layouts differ in how a size finds its product and its price. With surcharges, T-M costs 10
// + 2.5 and T-S 10 + 0. In the single cell, sizes and SKUs are paired by position, S with T-S and
// M with T-M. The third layout names the product after its sizes, so no row can be settled before
// the whole file is read.
test.each([
  [
    'with surcharges below the row of a product',
    [
      'handleId,fieldType,name,productImageUrl,collection,sku,price,surcharge,inventory,productOptionName1,productOptionDescription1',
      'p1,Product,Tee,https://x.test/1.jpg,Shirts,,10,,,Size,S;M',
      'p1,Variant,,,,T-M,,2.5,6,,M',
      'p1,Variant,,,,T-S,,0,5,,S',
    ],
  ],
  [
    'with all sizes in one cell',
    [
      'TITLE,PRICE,QUANTITY,IMAGE1,IMAGE2,VARIATION 1 VALUES,SKU,CATEGORY',
      'Tee,10,11,https://x.test/1.jpg,https://x.test/2.jpg,"S,M","T-S,T-M",Shirts',
    ],
  ],
  [
    'with a product that lists its sizes further up',
    [
      'sku,categories,name,price,base_image,qty,configurable_variations',
      'T-M,"Default Category/Shirts,Default Category/New/Shirts",Tee-M,12.5,https://x.test/1.jpg,6,',
      'T-S,"Default Category/Shirts,Default Category/New/Shirts",Tee-S,10,https://x.test/1.jpg,5,',
      'T,,Tee,10,,0,"sku=T-S,size=S|sku=T-M,size=M"',
    ],
  ],
  [
    'with a price for each branch',
    [
      'Handle;REF;Nombre;Categoria;Opci\u00f3n 1 nombre;Opci\u00f3n 1 valor;Precio [Sol];En inventario [Sol];Imagen;image',
      'tee;T-M;Tee;Shirts;Talla;M;12,50;6;;https://x.test/1.jpg',
      'tee;T-S;Tee;Shirts;;S;10,00;5;;https://x.test/1.jpg',
    ],
  ],
])('sizes come as one product from an export %s', async (_, lines) => {
  const { sync, catalogue } = await openStore()
  expect(await sync(lines.join('\n'))).toMatchObject({ status: 'success', summary: { rows_created: 2 } })
  const sizes = await catalogue()
  const product = { name: 'Tee', subcategory_name: 'Shirts', image: 'https://x.test/1.jpg' }
  // T-M has no expected price, because the layouts disagree on it: it is 12.5 in three of them and
  // 10 where one cell lists the sizes.
  expect(sizes).toMatchObject([
    { ...product, sku: 'T-M', variant_name: 'M' },
    { ...product, sku: 'T-S', variant_name: 'S', price: 10 },
  ])
  // Equal names would not prove that the sizes belong together, so the product's id has to be the
  // same too.
  expect(new Set(sizes.map(({ product_id }) => product_id)).size).toBe(1)
})

// The parts of a variant's name follow the order of the columns, colour before size, in English,
// German and French alike.
test.each(['Colour,Size', 'Farbe,Größe', 'Couleur,Taille'])(
  '"%s" name the variants of a feed',
  async (names) => {
    const { sync, catalogue } = await openStore()
    await sync(`SKU,Product,Price,Parent,${names}\nA,Tee,9,tee,Blue,M\nB,Tee,9,tee,Red,M`)
    expect(await catalogue()).toMatchObject([
      { name: 'Tee', variant_name: 'Blue / M' },
      { name: 'Tee', variant_name: 'Red / M' },
    ])
  },
)

// The column as a whole decides what a 1 means. Beside a 12 it is one piece; beside "in stock" it
// only says that there is some, so the previous 5 stay. A "no" or "out of stock" gives 0, and an
// empty cell leaves the count as it was.
test.each([
  ['In Stock', ['12', '1', 'no'], [12, 1, 0]],
  ['In Stock', ['12.0', '"1,200"', '0.0'], [12, 1200, 0]],
  ['Available', ['0', '7', ''], [0, 7, 5]],
  ['Availability', ['1', 'in stock', 'out of stock'], [5, 5, 0]],
])('"%s" with %j is counts, or tells whether there are any', async (heading, cells, stocks) => {
  const { sync, catalogue } = await openStore()
  // A starting stock of 5 makes it visible whether a later cell was taken as a count of 1 or left
  // the stock alone.
  await sync('SKU,Name,Price,Stock\nA,Tea,5,5\nB,Mug,5,5\nC,Pot,5,5')
  await sync(`SKU,Price,${heading}\nA,5,${cells[0]}\nB,5,${cells[1]}\nC,5,${cells[2]}`)
  expect((await catalogue()).map(({ stock }) => stock)).toEqual(stocks)
})

test('a shop that counts for itself gets no pieces from a feed that only says "in stock"', async () => {
  const { sync, rows, catalogue } = await openStore({ field_ownership: { stock: 'merchant' } })
  await sync('SKU,Name,Price,Stock\nA,Tea,5,5\nB,Mug,5,5')
  // The shop has sold out by its own count. "In stock" must not be turned into a piece to sell,
  // because the stock of this source belongs to the merchant.
  await rows(`update inventory_tracking set stock = 0 where store_id = $1`)
  await sync('SKU,Price,Availability\nA,5,in stock\nB,5,out of stock')
  expect(await catalogue()).toMatchObject([{ stock: 0 }, { stock: 0 }])
})

test('a "Sales price" is the normal price where there is no other', async () => {
  const { sync, catalogue } = await openStore()
  await sync('SKU,Name,Sales Price,Quantity On Hand\nA,TV,"1.250",3\nB,Mug,"9,50",4\n')
  // "9,50" shows that the comma marks decimals, so the dot in "1.250" separates thousands and the
  // TV costs 1250. Once a "Price" stands beside it, as in the next import, the same "Sales Price"
  // heading becomes the sale price.
  expect(await catalogue()).toMatchObject([
    { price: 1250, online_sale_price: null, stock: 3 },
    { price: 9.5 },
  ])
  await sync('SKU,Name,Price,Sales Price\nA,TV,1300,1200\n')
  expect(await catalogue()).toMatchObject([{ price: 1300, online_sale_price: 1200 }, {}])
})

test('texts of shop systems lose their markup, and codes their apostrophes', async () => {
  const { sync, rows } = await openStore()
  const feed =
    "sku,name,price,description,barcode,condition\nA,Tea,5,<style>p{top:0}</style><!-- x --><p>Caf&eacute; &ndash; 90&#176;</p>&unknown;,'0012,used_like_new"
  expect(await sync(feed)).toMatchObject({ status: 'success' })
  // The contents of the style block and the comment vanish with their tags, and the end of the
  // paragraph becomes a line break. Known entities are decoded, while "&unknown;" stays as
  // written. The apostrophe before 0012 goes but its zeros stay, and the finer condition is
  // reduced to "used".
  expect(
    await rows(
      'select description, barcode, condition from products p join product_variants v on v.product_id = p.id where p.store_id = $1',
    ),
  ).toEqual([{ description: 'Caf\u00e9 \u2013 90\u00b0\n&unknown;', barcode: '0012', condition: 'used' }])
})

test('a title above the headers is skipped, and a price that was cut off is not taken for a lower one', async () => {
  const { sync, catalogue } = await openStore()
  const title = 'Stock list, March 2026\n\nPrinted,1.3.2026'
  const prices = async () => (await catalogue()).map(({ price }) => price)
  await sync(`${title}\nsku,name,stock,price\nA,Tea,3,5\nB,Mug,4,1990\nC,Pot,4,20\n`)
  expect(await prices()).toEqual([5, 1990, 20])
  // The price is the last column here, so "B,Mug,4,19" has as many cells as it should. What gives
  // the cut away is that the file ends without the line break that the earlier one had. B is row 6
  // because the title's three lines count as well.
  expect(await sync(`${title}\nsku,name,stock,price\nA,Tea,3,6\nB,Mug,4,19`)).toMatchObject({
    status: 'partial',
    errors: [{ row: 0 }, { row: 6, sku: 'B', reason: expect.stringContaining('stops in the middle') }],
  })
  expect(await prices()).toEqual([6, 1990, 20])
})

test('a feed that spells a SKU in other letters makes no second product of it', async () => {
  const { sync, rows, catalogue } = await openStore()
  await sync('sku,name,price,stock\ntea-1,Tea,10,5\nmug,Mug,9,5\n')
  await rows('update inventory_tracking set stock = stock - 1 where store_id = $1')
  // "TEA-1" matches "tea-1", since the feed has no closer match for it. "mug" and "MUG" stand side
  // by side in one feed and so are two products: the exact spelling keeps the old one, and the
  // other is added.
  await sync('sku,name,price,stock\nTEA-1,Tea,12,5\nmug,Mug,9,5\nMUG,Big mug,9,5\n')
  // The stocks are compared by SKU and not by position, because the order of "mug" and "MUG"
  // depends on how the database sorts letters. The 4 show that the spelling did not reset a count
  // after a sale.
  const stock = (await catalogue()).map((row) => [row.sku, row.stock])
  expect(Object.fromEntries(stock)).toEqual({ 'tea-1': 4, mug: 4, MUG: 5 })
})

test('a feed whose SKUs have lost their leading zeros makes no second products', async () => {
  const { sync, rows, catalogue } = await openStore()
  await sync('sku,name,price\n0012,Tea,10\n0013,Mug,9\n0014,Pot,9\n0015,Cup,9\n15,Jar,9\n')
  await rows(`update products set name = 'House tea' where store_id = $1 and name = 'Tea'`)
  // 12 is taken for 0012, as it has the name the feed gave it before, although the shop renamed
  // it. 13 has another name than 0013 and becomes a product. 14 cannot be 0014, which the same
  // feed lists too. 15 exists under exactly that SKU, so its price goes there and 0015 is left
  // alone.
  await sync('sku,name,price\n12,Tea,11\n13,Spoon,8\n0014,Pot,9\n14,Pot,7\n15,Jar,8\n')
  const prices = (await catalogue()).map((row) => [`${row.sku} ${row.name}`, row.price])
  expect(Object.fromEntries(prices)).toEqual({
    ...{ '0012 House tea': 11, '0013 Mug': 9, '0014 Pot': 9, '0015 Cup': 9 },
    ...{ '13 Spoon': 8, '14 Pot': 7, '15 Jar': 8 },
  })
  // Shop systems name a product in the row of its first size alone.
  await sync('handle,title,variant sku,variant price\ntee,Tee,16,20\ntee,,12,20\n')
  // The row with SKU 12 has no title of its own and belongs to the "Tee" above it. It must not be
  // taken for the tea with SKU 0012, whose price would then have become 20.
  expect(await catalogue()).toContainEqual(expect.objectContaining({ sku: '0012', price: 11 }))
  // The zeros may come back.
  await sync('sku,name,price\n="0013",Mug,9\n00016,Tee,21\n')
  // ="0013" is a spreadsheet's way of keeping a text as text, so the wrapping is removed and the
  // old product found. 00016 is taken for the 16 that the previous feed added.
  expect((await catalogue()).filter(({ sku }) => /=|00016/.test(String(sku)))).toEqual([])
  expect(await catalogue()).toContainEqual(expect.objectContaining({ sku: '16', price: 21 }))
})

test('a feed that gives its products other codes doesn’t add them a second time, until the old ones are gone', async () => {
  const { sync, rows, catalogue } = await openStore()
  const skus = async () => (await catalogue()).map(({ sku }) => sku)
  await sync('product code,name,price\nP1,Tea,5\nP2,Mug,9\nP3,Pot,9\n')
  // Some goods may well be followed by others of the same name.
  expect(await sync('product code,name,price\nP1,Tea,5\nP2,Mug,9\nP4,Pot,9\n')).toMatchObject({
    status: 'success',
  })
  const recoded = 'sku,product code,name,price\n901,P1,Tea,5\n902,P2,Mug,9\n903,P5,Jug,9\n'
  // Run twice, because the refusal has to last: a first failure that stored anything of the new
  // codes would let the second run through.
  for (const _ of ['one night', 'the next'])
    expect(await sync(recoded)).toMatchObject({
      status: 'failed',
      error: expect.stringMatching(/"(Tea|Mug)" was P\d and is 90\d\./),
    })
  // P4 came with the earlier feed in which it followed P3. Of the recoded list nothing was added,
  // not even 903, which is a new product by its name as well.
  expect(await skus()).toEqual(['P1', 'P2', 'P3', 'P4'])
  // Products and their variants carry separate deletion marks, and both are set so that the old
  // codes no longer stand in the way.
  await rows('update products set deleted_at = now() where store_id = $1')
  await rows('update product_variants set deleted_at = now() where store_id = $1')
  expect(await sync(recoded)).toMatchObject({ status: 'success' })
  expect(await skus()).toEqual(['901', '902', '903'])
})

test('a list that only numbers its lines changes nothing once these have moved', async () => {
  const { sync, catalogue } = await openStore()
  const goods = async () => (await catalogue()).map(({ sku, name, price }) => `${sku} ${name} ${price}`)
  await sync('Item No.,Name,Price\n1,Mug,9\n2,Pot,20\n3,Tea,5\n')
  await sync('Item No.,Name,Price\n1,Mug,9\n2,Teapot,21\n3,Mug,5\n4,Urn,90\n')
  const before = ['1 Mug 9', '2 Teapot 21', '3 Mug 5', '4 Urn 90']
  expect(await goods()).toEqual(before)
  // A jug inserted at the top moves the goods down by one. Number 2 was "Teapot" and would become
  // "Mug", which was number 1 before, and so on down the list. Applied row by row, this would give
  // the products each other's names and prices.
  expect(await sync('Item No.,Name,Price\n1,Jug,7\n2,Mug,9\n3,Teapot,21\n4,Mug,5\n5,Urn,90\n')).toMatchObject(
    {
      status: 'failed',
      error: expect.stringContaining('2 was another product than "Mug"'),
    },
  )
  expect(await goods()).toEqual(before)
})

// Price and stock are read together. With "4,50" as the price, the comma marks decimals, so
// "1.200" is 1200 pieces and "5,000" is 5. In "1,00,000" the groups are of two digits, as is usual
// in India. A dash as stock means 0. A price such as "12k" or "35%" is refused with its row, so
// the stock beside it is missing too.
test.each([
  ['Ksh.900', '10', 900, 10],
  ['Rs. 1,250.50', '1,200', 1250.5, 1200],
  ['4,50', '1.200', 4.5, 1200],
  ['4,50', '5,000', 4.5, 5],
  ['1,00,000', '1,200', 100_000, 1200],
  ['4.50', '5.000', 4.5, 5],
  ['900', '-', 900, 0],
  ['12k', '5', undefined, undefined],
  ['35%', '5', undefined, undefined],
])('a price written %s and a stock of %s are %d and %d', async (price, stock, ...expected) => {
  const records = await parseFeed(`sku;name;price;stock\nA;Tea;${price};${stock}\n`, 'csv')
  // Takes the first variant of the first product. The default of an empty list lets a refused row
  // end in `undefined` rather than in an exception.
  const [[item] = []] = (await readRecords(records, 'KES', true)).products
  expect([item?.variant.price, item?.variant.stock]).toEqual(expected)
})

test('a failed formula leaves texts as they are, and is reported where a number is missing', async () => {
  const { sync, catalogue } = await openStore()
  await sync('sku,name,brand,price,stock\nA,Tea,Acme,9,3\n')
  // A failed formula in a name or brand counts as no statement, so "Tea" and "Acme" stay. The same
  // mark in the stock column is reported, and in the SKU column it costs the row, as there is
  // nothing to find the product by.
  expect(await sync('sku,name,brand,price,stock\nA,#N/A,#REF!,10,#N/A\n#N/A,Mug,,9,3\n')).toMatchObject({
    summary: { rows_updated: 1 },
    errors: [{ row: 0 }, { sku: 'A', reason: expect.stringContaining('stock is not') }, { row: 3 }],
  })
  expect(await catalogue()).toMatchObject([{ name: 'Tea', brand: 'Acme', price: 10, stock: 3 }])
})

test('a cost or weight that can’t be read holds back neither the price nor the stock beside it', async () => {
  const { sync, catalogue } = await openStore()
  await sync('sku,name,price,stock,cost,grams\nA,Tea,9,3,4,60\nB,Mug,9,3,4,60\n')
  // Price and stock matter to the next sale, so they are taken from the row even though cost and
  // weight are unreadable. Those two keep their old values of 4 and 60 and are reported one by
  // one. B repeats its values and is not counted as updated.
  expect(await sync('sku,name,price,stock,cost,grams\nA,Tea,10,2,35%,heavy\nB,Mug,9,3,4,60\n')).toMatchObject(
    {
      summary: { rows_updated: 1 },
      errors: [
        { sku: 'A', reason: expect.stringContaining('cost_price is not') },
        { sku: 'A', reason: expect.stringContaining('weight_grams is not') },
      ],
    },
  )
  expect((await catalogue())[0]).toMatchObject({ price: 10, stock: 2, cost_price: 4, weight_grams: 60 })
})

test('a stock in dozens or grams is no count of pieces, nor 0.4 a weight of 0 grams', async () => {
  const { sync, catalogue } = await openStore()
  await sync('sku,name,price,stock,weight\nA,Eggs,9,30,60\nB,Tea,5,4,200\nC,Jam,7,6,\n')
  // "2 dozen" must not become 2 pieces, so A keeps its 30. A weight of 0.4 would round to 0 grams,
  // so the 200 stay, and this is not reported. Each row still counts as updated, because a price
  // or stock beside the odd value was applied.
  expect(
    await sync('sku,name,price,stock,weight\nA,Eggs,10,2 dozen,60\nB,Tea,5,5,0.4\nC,Jam,8,ask,\n'),
  ).toMatchObject({
    summary: { rows_updated: 3 },
    errors: [
      { sku: 'A', reason: expect.stringContaining('stock is not a number of pieces') },
      { sku: 'C', reason: expect.stringContaining('stock is not a number') },
    ],
  })
  expect(await catalogue()).toMatchObject([
    { stock: 30, price: 10 },
    { stock: 5, weight_grams: 200 },
    { stock: 6, price: 8 },
  ])
})

test('a feed that has lost its prices or stocks says so until they are back, and the store hears of each once', async () => {
  const { sync, rows, catalogue } = await openStore()
  // The select list is empty, which Postgres allows: only the number of rows matters.
  const alerts = () =>
    rows(
      `select from transactional_notification_logs where store_id = $1 and trigger_key = 'feed_sync_failed'`,
    )
  await sync('sku,name,price,stock\nA,Tea,5,4\n')
  for (const feed of ['sku,name,new rate,stock\nA,Tea,6,3\n', 'sku,name,new rate,stock\nA,Tea,7,2\n']) {
    expect(await sync(feed)).toMatchObject({
      status: 'success',
      error: expect.stringMatching(/no longer gives a price,/),
      errors: [{ row: 0, reason: expect.stringMatching(/no longer gives a price,/) }],
    })
    // Checked inside the loop: both runs report the missing price, but the second adds no alert to
    // the first.
    expect(await alerts()).toHaveLength(1)
  }
  // Now the price is back and the stock has gone. That is a new complaint, so it brings the second
  // alert, which is counted after the next run. The stock stays at 2, the last one the feed gave
  // in a column it was known by.
  expect(await sync('sku,name,price,shelf\nA,Tea,7,1\n')).toMatchObject({
    errors: [{ reason: expect.stringMatching(/no longer gives a stock,/) }],
  })
  expect(await catalogue()).toMatchObject([{ price: 7, stock: 2 }])
  expect(await sync('sku,name,price,stock\nA,Tea,7,1\n')).toMatchObject({ error: null, errors: [] })
  expect(await alerts()).toHaveLength(2)
  await rows(`update stores set currency = 'KES' where id = $1`)
  expect(await sync('sku,name,price,stock\nA,Tea,USD 0.10,1\n')).toMatchObject({
    error: expect.stringMatching(/^No price of this source could be used/),
    errors: [{}, { reason: expect.stringContaining('in USD') }],
  })
  expect(await alerts()).toHaveLength(3)
})

test.each([
  ['5', 'not the "Selling price"'],
  ['9', null],
])('a preview says that a price of %s beside a selling price of 9 counts: %s', async (price, note) => {
  const { shop, call } = await openStore()
  feeds.set(shop.id, `SKU,Name,Price,Selling price\nA,Tea,${price},9\n`)
  // The note is wanted only where the choice makes a difference: 5 and 9 disagree, 9 and 9 do not.
  // A `null` passes through `&&` unchanged and is then expected as the exact value.
  expect(await call({ action: 'preview' })).toMatchObject({ note: note && expect.stringContaining(note) })
})

test('a price of 0 gives away nothing that had a price', async () => {
  const { sync, catalogue } = await openStore()
  await sync('sku,name,price,cost price,stock\nA,Tea,10,4,5\nB,Mug,9,4,5\n')
  // The 0 in A's price is refused because the tea had a price of 10, yet its new stock is taken.
  // Costs of 0 leave the known 4 in place in both rows and are not worth an error, so B is not
  // mentioned.
  expect(await sync('sku,name,price,cost price,stock\nA,Tea,0,0,4\nB,Mug,8,0,5\n')).toMatchObject({
    status: 'partial',
    errors: [{ sku: 'A', reason: expect.stringContaining('Prices of 0') }],
  })
  expect(await catalogue()).toMatchObject([
    { price: 10, cost_price: 4, stock: 4 },
    { price: 8, cost_price: 4, stock: 5 },
  ])
})

test('sizes that a feed names in full get the name that they share, unless the store has them as products', async () => {
  const { sync, catalogue } = await openStore()
  await sync('sku,name,price,size\nL-S,Top - S,9,S\nL-M,Top - M,9,M\n')
  // The second round matters because by then the polos exist. They must keep the shared name
  // "Polo", and the tops, which the store already had as two products, must remain two although
  // the feed now groups them.
  for (let run = 0; run < 2; run++) {
    await sync(
      'sku,item_group_id,name,price,size\nP-S,1,Polo - S,9,S\nP-M,1,Polo - M,9,M\nL-S,2,Top - S,9,S\nL-M,2,Top - M,9,M\n',
    )
    expect((await catalogue()).map(({ name }) => name)).toEqual(['Top - M', 'Top - S', 'Polo', 'Polo'])
  }
})

test('a feed without SKUs or prices is refused with that reason, in the preview already', async () => {
  const { shop, sync, call, catalogue } = await openStore()
  for (const [feed, reason] of [
    ['# The name,# The price\nname,price\nTea,5', 'SKUs'],
    ['sku,name,stock\nA,Tea,5', 'prices'],
  ] as const) {
    // The first feed has a line of descriptions above its headings, so the missing SKU column has
    // to be noticed in the line below it.
    expect(await sync(feed)).toMatchObject({ status: 'failed', error: expect.stringContaining(reason) })
    expect(feeds.get(shop.id)).toBe(feed)
    expect(await call({ action: 'preview' })).toMatchObject({
      error: { message: expect.stringContaining(reason) },
    })
  }
  expect(await catalogue()).toEqual([])
  // Counts of goods that are there need no prices.
  await sync('sku,name,price,image\nA,Tea,5,/a.jpg')
  expect(await sync('sku,name,stock\nA,Tea,7')).toMatchObject({ status: 'success' })
  // The picture is null because "/a.jpg" is a path without a host, which the import did not accept
  // as an image.
  expect(await catalogue()).toMatchObject([{ stock: 7, price: 5, image: null }])
})

test("prices in another currency than the store's are left out, and the run says so", async () => {
  const { rows, sync, catalogue } = await openStore()
  await rows(`update stores set currency = 'KES' where id = $1`)
  expect(await sync('sku,name,price\nA,Tea,"KES 1,200"\nB,Mug,KSH 300')).toMatchObject({ status: 'success' })
  // The foreign currency is written in the price itself for A and in a column of its own, in small
  // letters, for B. Both keep their old prices of 1200 and 300, while C is in the store's currency
  // and is added, which makes the run partial.
  expect(await sync('sku,name,price,currency\nA,Tea,9.90 USD,\nB,Mug,2.50,usd\nC,Pot,800,KES')).toMatchObject(
    {
      status: 'partial',
      errors: [{ sku: 'A', reason: expect.stringContaining('USD') }],
    },
  )
  expect((await catalogue()).map(({ price }) => price)).toEqual([1200, 300, 800])
  const { errors } = await sync('sku,name,price,currency\nA,Tea,1.900,USD\nB,Mug,950,USD\nC,Pot,800,KES')
  expect(errors).toMatchObject([{ sku: 'A', reason: expect.stringContaining('USD') }])

  // As another store publishes it.
  await rows(`update merchant_ingestion_sources set format = 'json' where store_id = $1`)
  const product = { name: 'Tea', variants: [{ sku: 'A', price: 9.9 }] }
  await sync(JSON.stringify({ store: { name: 'Abroad', currency: 'USD' }, products: [product] }))
  expect((await catalogue())[0]).toMatchObject({ price: 1200 })

  // A Shopify shop names it in the cart only.
  await rows(`update merchant_ingestion_sources set format = 'shopify_json' where store_id = $1`)
  // The source's address ends in the shop's id, so the shop's `/cart.js` is looked up at the same
  // supplier and answered by the `/:store` route. The entry is deleted right after the import,
  // since the map is shared with the other tests.
  feeds.set('cart.js', '{"currency":"USD"}')
  await sync('{"products":[{"id":1,"title":"Tea","variants":[{"id":1,"sku":"A","price":"9.90"}]}]}')
  feeds.delete('cart.js')
  expect((await catalogue())[0]).toMatchObject({ price: 1200 })
})

test('an online or sale price that is the normal one is none, so that a price raised here counts online', async () => {
  const { rows, sync } = await openStore({
    field_ownership: { price: 'merchant' },
    publish_on_import: true,
  })
  // A's sale price equals its price. B and C are sizes of one product whose online prices differ,
  // but each repeats its own normal price, so there is nothing to complain about. D alone has a
  // real reduction, from 9 to 7.
  const feed = `sku,item_group_id,name,price,sale_price,online_price
A,,Tea,9,9,
B,1,Robe,15,15,15
C,1,Robe,17,17,17
D,,Mug,9,7,9`
  expect(await sync(feed)).toMatchObject({ status: 'success', errors: [] })
  // As it was stored before.
  await rows(`update products set online_sale_price = 9 where store_id = $1 and name = 'Tea'`)
  // The source leaves prices to the merchant, so the feed cannot undo this 20. Had the repeated
  // prices been stored as online or sale prices, the shop would go on selling at 9, 15 or 17.
  await rows('update product_variants set price = 20 where store_id = $1')
  // Not every feed says which of its rows are sizes of one product.
  expect(await sync(feed.replaceAll(',1,', ',,'))).toMatchObject({ status: 'success' })
  expect(
    await rows('select selling_price::int from online_inventory_view where store_id = $1 order by sku'),
  ).toEqual([20, 20, 20, 7].map((selling_price) => ({ selling_price })))
})

test('sale prices that differ between sizes are left out, so that none is sold at the price of another', async () => {
  const { rows, sync } = await openStore()
  const prices = async () =>
    (
      await rows(
        'select selling_price::float8 as price from online_inventory_view where store_id = $1 order by sku',
      )
    ).map(({ price }) => price)
  const feed = (...sales: unknown[]) =>
    `sku,item_group_id,name,price,sale_price\nA,1,Tea,10,${sales[0]}\nB,1,Tea,30,${sales[1]}`
  await sync(feed(9, 9))
  // The source does not publish by itself, and the view read by `prices` is that of the online
  // shop.
  await rows('update products set is_online_enabled = true where store_id = $1')
  expect(await prices()).toEqual([9, 9])
  // The two sales of 8 and 25 cannot both be kept as one price of the product. They are dropped,
  // and so is the earlier 9, which leaves the normal 10 and 30.
  expect(await sync(feed(8, 25))).toMatchObject({
    errors: [{ sku: 'A', reason: expect.stringContaining('all sizes') }],
  })
  expect(await prices()).toEqual([10, 30])

  // This feed has no group column, but the store already knows that A and B are sizes of one
  // product, so the rule must hold here too.
  await sync('sku,price,sale_price\nA,12,8\nB,32,26')
  expect(await prices()).toEqual([12, 32])
  // With B missing, the 8 would apply to a size that the feed says nothing about and that costs
  // 32. It is refused and the run is partial.
  expect(await sync('sku,price,sale_price\nA,12,8')).toMatchObject({ status: 'partial', error: null })
  expect(await prices()).toEqual([12, 32])
})

// One clear price settles the doubtful ones. "1.250.000" can only have dots for thousands, so
// "1.250" is 1250; beside "12.5" the dot marks decimals. "0.125" stays below 1 even where dots
// mean thousands, as no group starts with a lone 0. KWD and TND have three decimals, so there
// "12.500" is 12.5, but "12,500" alone could still be either. Where nothing decides, the list of
// expected prices is empty.
test.each([
  [
    ['1.250', '900', '1.250.000'],
    [1250, 900, 1_250_000],
  ],
  [
    ['"4,50"', '1.250', '0.125'],
    [4.5, 1250, 0.125],
  ],
  [
    ['900', '12.5', '"1,250"'],
    [900, 12.5, 1250],
  ],
  [['12.500', '900.000', '1.250'], []],
  [['12.500', '900', '1.250'], [12.5, 900, 1.25], 'KWD'],
  [['"12,500"', '"0,900"', '"1.250,500"'], [12.5, 0.9, 1250.5], 'TND'],
  [['"12,500"', '0.900'], [12_500, 0.9], 'KWD'],
  [['"12,500"'], [], 'KWD'],
])(
  'the prices %j of a feed explain each other, or are left out',
  async (written, prices, currency = 'KES') => {
    const { sync, catalogue, rows } = await openStore()
    await rows(`update stores set currency = '${currency}' where id = $1`)
    const { errors } = await sync(
      `sku,name,price\n${written.map((price, at) => `${at},Tea ${at},${price}`).join('\n')}`,
    )
    expect((await catalogue()).map(({ price }) => price)).toEqual(prices)
    // Both undecided lists begin with the digits 12 and 500, so the advice offers the two ways to
    // write exactly that price.
    if (!prices.length) expect(JSON.stringify(errors)).toContain('Write it as 12500.00 or 12.50.')
  },
)

test.each([
  ['90.505', 90.5],
  ['90.505', 85_000],
  ['1.250', 1200],
  ['1.250', 1.2],
])('a whole-priced feed’s %s changes a price of %s only if it is near it', async (written, present) => {
  const { sync, catalogue } = await openStore()
  // `toFixed(2)` gives the first price two decimals, such as 90.50, which can be read in one way
  // only. The known price is therefore certain before the doubtful one arrives.
  await sync(`sku,name,price\nA,Tea,${present.toFixed(2)}\nB,Mug,900`)
  const { errors } = await sync(`sku,name,price\nA,Tea,${written}\nB,Mug,950`)
  // The reading without the dot: 90505 or 1250. The second feed's other price is the whole number
  // 950, which suggests it. It is accepted where the old price was 85000 or 1200; a leap from 90.5
  // to 90505 or from 1.2 to 1250 is not, and the old price stays with an error.
  const price = Number(written.replace('.', ''))
  expect((await catalogue()).map((row) => row.price)).toEqual([present < 100 ? present : price, 950])
  expect(errors).toHaveLength(present < 100 ? 1 : 0)
})

test.each([
  ['Date sale price starts', 'Date sale price ends'],
  ['special_price_from_date', 'special_price_to_date'],
  ['Sale from', 'Sale until'],
])('a sale price counts between the days in "%s" and "%s"', async (...columns) => {
  const { sync, catalogue } = await openStore()
  // The three ranges have ended, not yet begun, and begun without a start date. Only the last has
  // its sale price today.
  const days = ['2020-01-01,2020-01-31', '2098-01-01 00:00:00,', ',2098-01-01']
  await sync(
    `sku,name,price,special price,${columns}\n${days.map((two, at) => `${at},Tea ${at},9,6,${two}`).join('\n')}`,
  )
  expect((await catalogue()).map((row) => row.online_sale_price)).toEqual([null, null, 6])
})

// A day above 12, as in "12/31/98", proves that the month comes first, and the other dates of the
// feed are read likewise. The years must end up in 2098, or the first sale would be over.
// "1/2/20,3/4/98" alone has nothing to settle it, so its sale price is left out and reported,
// though either reading would include today.
test.each([
  [
    ['1/2/20,12/31/98', '1/2/20,3/2/20', '3/2/98,'],
    [6, null, null],
  ],
  [
    ['01.02.2020,31.12.2098', '1/2/20,3/2/98'],
    [6, 6],
  ],
  [['1/2/20,3/4/98'], [null]],
])('the dates %j of sale prices explain each other, or are left out', async (days, salePrices) => {
  const { sync, catalogue } = await openStore()
  const { errors } = await sync(
    `sku,name,price,special price,special_price_from_date,special_price_to_date\n${days.map((two, at) => `${at},Tea ${at},9,6,${two}`).join('\n')}`,
  )
  expect((await catalogue()).map((row) => row.online_sale_price)).toEqual(salePrices)
  expect(errors).toHaveLength(days.length > 1 ? 0 : 1)
})

test('an imported sale price ends with the feed, with its dates, and when the price rises; a push sets the count', async () => {
  const { owner, shop, rows, sync } = await openStore({ publish_on_import: true })
  const prices = async () =>
    (
      await rows(
        'select selling_price::float8 as price from online_inventory_view where store_id = $1 order by sku',
      )
    ).map(({ price }) => price)
  await sync('sku,name,price,sale_price\nA,Tea,9000,6000\nB,Mug,900,700')
  expect(await prices()).toEqual([6000, 700])
  await sync('sku,name,price,sale_price\nA,Tea,9000,\nB,Mug,900,700')
  expect(await prices()).toEqual([9000, 700])
  // A file of counts says nothing of prices.
  await sync('sku,stock\nA,3\nB,4')
  // The sale of 700 survives because that file had no price column. The next one gives prices but
  // no sale price, and that ends the sale.
  expect(await prices()).toEqual([9000, 700])
  await sync('sku,name,price\nA,Tea,9000\nB,Mug,900')
  expect(await prices()).toEqual([9000, 900])

  await rows(`update merchant_ingestion_sources set format = 'google_xml' where store_id = $1`)
  await rows(`update stores set timezone = 'Africa/Nairobi' where id = $1`)
  // The backend's clock has been moved by other tests, so the dates are built from the time that
  // `moveClock` returns and not from that of the process.
  const now = (await moveClock(backend, '1 second')).getTime()
  const day = (days: number) => new Date(now + days * 86_400_000).toISOString().slice(0, 16)
  const item = (id: string, price: number, sale: string) =>
    `<item><g:id>${id}</g:id><title>${id}</title><g:price>${price} USD</g:price>${sale}</item>`
  const sale = (price: number, from: string, until: string) =>
    `<g:sale_price>${price} USD</g:sale_price><g:sale_price_effective_date>${from}/${until}</g:sale_price_effective_date>`
  // A's sale runs from 2 to 4 days from now, with an offset in the form "+0000". B's began 2 days
  // ago and ends with a mere date, tomorrow's, which has no time of day.
  const feed = `<rss><channel>${item('A', 9000, sale(6000, `${day(2)}+0000`, `${day(4)}+0000`))}${item('B', 900, sale(700, `${day(-2)}Z`, day(1).slice(0, 10)))}</channel></rss>`
  await sync(feed)
  expect(await prices()).toEqual([9000, 700])
  for (const expected of [
    [6000, 900],
    [9000, 900],
  ]) {
    // After 49 hours A's sale has begun and B's last day is over; after 98 hours A's 96 are over
    // too. The sweep alone must bring about the new prices, and the import that follows must agree
    // with it instead of setting them back.
    await moveClock(backend, '49 hours')
    await runJobs(backend, { schedules: [salePriceSweep] })
    expect(await prices()).toEqual(expected)
    await sync(feed)
    expect(await prices()).toEqual(expected)
  }

  const [pushed] = await backend.database.query<Source>(
    `insert into merchant_ingestion_sources (store_id, name, source_type) values ($1, 'API', 'push') returning *`,
    [shop.id],
  )
  if (!pushed) throw new Error('no source was made')
  // `runImport` takes a function that supplies the records, so a push runs through the same import
  // without a download.
  const push = (...products: object[]) => runImport(backend, pushed, 'api_push', async () => products)
  await push({ sku: 'A', price: 9000, sale_price: 8000 }, { sku: 'B', price: 900, sale_price: 700 })
  // A push may hold just a part of a product, so the sale price missing for A stays at 8000,
  // unlike in a full feed. B's price rises from 900 to 1500, and the 700 that went with the old
  // price is dropped.
  await push({ sku: 'A', price: 9000 }, { sku: 'B', price: 1500 })
  expect(await prices()).toEqual([8000, 1500])
  // An explicit null is a statement, where an absent field is none: this ends the sale at 8000.
  await push({ sku: 'A', sale_price: null })
  expect(await prices()).toEqual([9000, 1500])
  // The rows are sorted by stock, so the last one is the highest, which is A's once it has been
  // pushed to 10.
  const stock = async () =>
    (await rows('select stock from inventory_tracking where store_id = $1 order by stock')).at(-1)
  await push({ sku: 'A', stock: 10 })
  await rows('update inventory_tracking set stock = stock - 4 where store_id = $1 and stock = 10')
  await push({ sku: 'A', stock: 10 })
  // The same count pushed again is applied: the 6 left after the sales become 10. A feed that
  // repeats its number would have left them at 6.
  expect(await stock()).toEqual({ stock: 10 })

  // A price that the merchant has set is no older sale of the feed's.
  await owner.from('products').update({ online_sale_price: 1000 }).eq('name', 'B').throwOnError()
  await push({ sku: 'B', price: 1600 })
  // The price of B rose again, from 1500 to 1600, and this time the sale price stays, since it was
  // set in the shop.
  expect(await prices()).toEqual([9000, 1000])
})

test('a source that comes back does not bring back what was sold, and one that drops a product says so once', async () => {
  const { shop, owner, call, sync, rows, catalogue } = await openStore()
  const feed = 'sku,name,price,stock\nA,Tea,5,40\nB,Mug,9,3'
  await sync(feed)
  await rows('update inventory_tracking set stock = stock - 1 where store_id = $1')
  const stock = async () => (await catalogue()).map((item) => item.stock)
  await owner.from('merchant_ingestion_sources').delete().eq('store_id', shop.id).throwOnError()
  const source = {
    store_id: shop.id,
    name: 'Again',
    format: 'csv',
    feed_url: `${supplier.httpsUrl}/${shop.id}`,
  }
  const { data } = await owner.from('merchant_ingestion_sources').insert(source).select('id').throwOnError()
  // Names the new source explicitly, because the `source_id` that `call` fills in belongs to the
  // deleted one.
  const again = async (text: string) => {
    feeds.set(shop.id, text)
    return (await call({ source_id: data[0]?.id })).results[0]
  }
  expect(await again(feed)).toMatchObject({ status: 'success', errors: [] })
  // The new source has no earlier counts of its own, yet 40 and 3 are recognised as old news, and
  // the pieces sold before stay sold.
  expect(await stock()).toEqual([39, 2])
  const left = 'sku,name,price,stock\nA,Tea,5,50'
  // B is gone from the feed and is named once. Its stock is not set to 0, as the check below
  // shows, while A's new count of 50 is applied.
  expect(await again(left)).toMatchObject({
    status: 'success',
    errors: [{ reason: expect.stringMatching(/No longer listed.*: B\./) }],
  })
  expect(await again(left)).toMatchObject({ errors: [] })
  expect(await stock()).toEqual([50, 2])
  // B returns and disappears a second time, which is a new event and is reported anew.
  await again(feed)
  expect(await again(left)).toMatchObject({ errors: [{}] })
})

test('a feed that comes with half of its products is no failure, but the store is told', async () => {
  const { sync, rows } = await openStore()
  const alerts = () =>
    rows(
      `select from transactional_notification_logs where store_id = $1 and trigger_key = 'feed_sync_failed'`,
    )
  // The string is spread into letters, one product for each.
  const list = (names: string) =>
    sync(`sku,name,price\n${[...names].map((name) => `${name},${name},5\n`).join('')}`)
  await list('ABCDE')
  // One of five products is missing: that is noted but raises no alert. Next, two of the remaining
  // four go, which is half, so the run also carries an error and the store is alerted. Repeating
  // the short list is quiet again.
  expect(await list('ABCD')).toMatchObject({ status: 'success', error: null, errors: [{}] })
  expect(await alerts()).toHaveLength(0)
  expect(await list('AB')).toMatchObject({ status: 'success', error: expect.stringContaining('C, D.') })
  expect(await list('AB')).toMatchObject({ error: null, errors: [] })
  expect(await alerts()).toHaveLength(1)

  const withoutPrices = 'sku,name\nA,A\n'
  // Two things are wrong at once, the missing prices and the missing B, and the message names
  // both. In the next run B's absence is old, so only the part about the prices is left. The two
  // runs together add one alert, from 1 to 2.
  expect(await sync(withoutPrices)).toMatchObject({ error: expect.stringMatching(/a price,.* B\.$/) })
  // Of what was said, only the prices are still missing.
  expect(await sync(withoutPrices)).toMatchObject({ error: expect.stringMatching(/a price,.* restored\.$/) })
  expect(await alerts()).toHaveLength(2)
})

test('a broken, empty or hostile feed fails, tells the store and keeps the catalogue', async () => {
  const { shop, sync, call, rows, catalogue } = await openStore({ format: 'xml' })
  await sync('<products><product sku="A" name="Tea" price="1"/></products>')
  const before = await catalogue()
  // In turn: no text at all, no products, a file that breaks off before its closing tag, and an
  // entity that refers to a local file. The third holds a complete product with a price of 2,
  // which must not be applied.
  for (const feed of [
    '',
    '<products/>',
    '<products><product sku="A" price="2"/>',
    '<!DOCTYPE p [<!ENTITY x SYSTEM "file:///etc/passwd">]><product><sku>B</sku><name>&x;</name></product>',
  ]) {
    expect(await sync(feed)).toMatchObject({ status: 'failed', error: expect.stringContaining('The feed') })
  }
  expect(await catalogue()).toEqual(before)
  // Four failures in a row make one alert, not four.
  expect(
    await rows(
      `select from transactional_notification_logs where store_id = $1 and trigger_key = 'feed_sync_failed'`,
    ),
  ).toHaveLength(1)
  expect(
    await call({ action: 'preview', source_id: undefined, feed_url: 'https://10.0.0.1/feed' }),
  ).toHaveProperty('error')
  expect(await call({}, await addEmployee(backend, shop, 'cashier'))).toMatchObject({
    error: { code: 'forbidden' },
  })
})

test("a visitor or another store's owner neither runs nor previews a source", async () => {
  const [mine, theirs] = [await openStore(), await openStore()]
  const [source] = await theirs.rows('select id from merchant_ingestion_sources where store_id = $1')
  // The feed is valid, so a call that did get through would leave a product behind, and the empty
  // catalogue at the end means something.
  feeds.set(theirs.shop.id, 'sku,name,price\nA,Tea,5')
  // Running and previewing are both tried in three ways: with the public key, with another owner's
  // token at this store, and by that owner at the own store but naming this source's id.
  for (const action of [undefined, 'preview']) {
    expect(await theirs.call({ action }, backend.keys.anon)).toHaveProperty('error')
    expect(await theirs.call({ action }, mine.shop.token)).toHaveProperty('error')
    expect(await mine.call({ action, source_id: source?.id })).toHaveProperty('error')
  }
  expect(await theirs.catalogue()).toEqual([])
})

test('the published feed holds what is on sale, without costs, behind its token', async () => {
  const { shop, sync, rows } = await openStore({ publish_on_import: true })
  // The tea's name holds characters that XML must escape and a control character that XML does not
  // allow at all. Of the three products it is the only one to be published: one has no price and
  // one is marked "no".
  await sync(
    'sku,name,price,cost,stock,published\nA,"Tea <&\u0001>",5,3.77,2,yes\nB,Unpriced,0,1,1,yes\nC,Hidden,5,1,1,no',
  )
  const read = (path: string) => api.request(`/v1/feeds/${shop.id}/products.${path}`)
  expect((await read('json')).status).toBe(404)
  await rows(`update stores set feed_public = true, feed_token = 'f_1' where id = $1`)
  await rows(
    `insert into pricing_rules (store_id, name, rule_type, discount_value, applies_to)
     values ($1, 'Sale', 'percentage', 10, 'all')`,
  )
  expect((await read('json?token=f_2')).status).toBe(401)
  for (const format of ['json', 'xml']) {
    const text = await (await read(`${format}?token=f_1`)).text()
    // The published text is read back with the import's own parser, which shows that both formats
    // are well formed and contain a single product.
    expect(await parseFeed(text, format)).toMatchObject([{ name: expect.stringContaining('Tea <&') }])
    // The rule of 10 percent turns 5 into 4.5. The pattern allows any punctuation between name and
    // number, so it fits JSON and XML alike.
    expect(text).toMatch(/price\W+4\.5\b/)
    expect(text).not.toContain('3.77')
  }
  await rows(
    `with review as (insert into merchant_listing_reviews (merchant_store_id) values ($1) returning id)
     insert into merchant_listing_items (review_id, product_id, status)
     select review.id, p.id, 'rejected' from review, products p where p.store_id = $1`,
  )
  expect(await (await read('json?token=f_1')).json()).toMatchObject({ products: [] })
})

test('a long file is read without holding up others, and a short one cannot make millions of rows', async () => {
  // The quoted description contains a line break, so each record spans two lines. A parser that
  // split at line ends, or cut its work in the middle of a quote, would get these wrong.
  const long = `sku,name,description\n${'T-1,Tea,"From the hills,\nof Kericho"\n'.repeat(60_000)}`
  let turns = 0
  // The timer can fire only when the parser gives way to the event loop, so the number of turns
  // shows whether other work could go on during the 60,000 records.
  const timer = setInterval(() => turns++, 0)
  const records = await parseFeed(long, 'csv')
  clearInterval(timer)
  expect(turns).toBeGreaterThan(3)
  expect(records).toHaveLength(60_000)
  const expected = { sku: 'T-1', name: 'Tea', description: 'From the hills,\nof Kericho' }
  // `feed_row` counts records here and not lines: the headings are 1, so the record at index 0 is
  // 2. The comparison is by text, so the order of the fields matters too. Collecting just the
  // wrong records keeps a failure readable.
  const changed = records.filter(
    (one, at) => JSON.stringify(one) !== JSON.stringify({ ...expected, feed_row: at + 2 }),
  )
  expect(changed).toEqual([])

  // Four columns of 60 values each would combine to 60 × 60 × 60 × 60 = 12,960,000 sizes from one
  // short row. The parser has to refuse before it builds them.
  const sizes = `"${Array.from({ length: 60 }, (_, n) => n).join(',')}"`
  const columns = [1, 2, 3, 4].map((n) => `Variation ${n} Value`)
  const bomb = `Title,SKU,Quantity,${columns.join(',')}\nTea,T,1,${columns.map(() => sizes).join(',')}`
  await expect(parseFeed(bomb, 'csv')).rejects.toThrow('more than 100,000 sizes')
  await expect(parseFeed(`${'a,'.repeat(2000)}\n`.repeat(2), 'csv')).rejects.toThrow('1,000 columns')
  await expect(parseFeed('sku,name\nT-1,"Tea', 'csv')).rejects.toThrow('never closed')
  await expect(parseFeed(`sku,name\nT-1,${'x'.repeat(3_000_000)}`, 'csv')).rejects.toThrow('a line of more')
  const names = Array.from({ length: 2000 }, (_, n) => `a${n}`)
  const wideJson = `[{${names.map((name) => `"${name}":1`).join()}}]`
  await expect(parseFeed(wideJson, 'json')).rejects.toThrow('1,000 columns')
  const wideXml = `<item ${names.map((name) => `${name}="1"`).join(' ')}/>`
  await expect(parseFeed(wideXml, 'xml')).rejects.toThrow('1,000 columns')
})

test('a server too slow for a batch of new products gets fewer at once', async () => {
  const { sync } = await openStore()
  const rows = Array.from({ length: 70 }, (_, n) => `T${n},Tea ${n},5`)
  const run = await onSlowDatabase(
    backend.database,
    (values) => values.some((value) => String(value).split('"sku":').length > 40),
    () => sync(['sku,name,price', ...rows].join('\n')),
  )
  expect(run).toMatchObject({ status: 'success', summary: { rows_created: 70 } })
})

test('a store with several sources has them read one after the other', async () => {
  const { shop, owner, call, catalogue } = await openStore()
  const files = ['A', 'B', 'C']
  const sources = files.map((name) => ({
    store_id: shop.id,
    name,
    format: 'csv',
    feed_url: `${supplier.httpsUrl}/slow/${name}`,
  }))
  const { data } = await owner.from('merchant_ingestion_sources').insert(sources).select('id').throwOnError()
  // The three imports are started together, so any overlap would show in `downloads.most`. They
  // have to wait for each other and still all succeed, rather than being turned away while one is
  // running.
  const runs = await Promise.all((data ?? []).map(({ id }) => call({ source_id: id })))
  expect(runs.map(({ results }) => results[0].status)).toEqual(files.map(() => 'success'))
  expect(await catalogue()).toHaveLength(files.length)
  expect(downloads.most).toBe(1)
})

// Each text is hundreds of thousands of characters of a pattern that invites a search to start
// over at every position. Work that grows with the square of the length would run into the test's
// time limit.
test.each([
  ['a heading', { [`Price${' ['.repeat(200_000)}`]: 1 }],
  ['a picture', { image: `a${' '.repeat(300_000)}b` }],
  ['a description', { description: '<a'.repeat(300_000) }],
  ['a price', { online_price: `1${'.000'.repeat(300_000)}`, price: '900' }],
])('%s as long as a book holds nobody up', async (_, fields) => {
  const feed = await readRecords([{ sku: 'T-1', name: 'Tea', price: 5, ...fields }], 'KES')
  // The row may end as a product or as an error, but it must end as exactly one of them.
  expect([...feed.products, ...feed.errors]).toHaveLength(1)
})

test('only a live secret key with the signature pushes products', async () => {
  const { shop, owner, rows, catalogue } = await openStore()
  const { data: secret } = await owner
    .rpc('regenerate_store_hmac_secret', { p_store_id: shop.id })
    .throwOnError()
  const keysOf = async (environment: 'production' | 'sandbox') => {
    const pair = JSON.stringify(await createKeyPair(backend.database, shop.id, environment))
    // The keys are picked out of the serialised pair by their "_sk_" and "_pk_" parts, so the test
    // does not depend on the names of the fields that hold them.
    return { secret: pair.match(/\w+_sk_\w{40,}/)?.[0], publishable: pair.match(/\w+_pk_\w{40,}/)?.[0] }
  }
  const tea = { sku: 'A', name: 'Tea', price: 5 }
  // By default this is a valid request apart from the key. Each option spoils one thing, so a
  // refusal can be traced to it. The signature covers the timestamp and the exact text that is
  // sent, which is why the body is serialised once and used for both.
  async function push(key?: string, { age = 0, signer = String(secret), products = [tea] as object[] } = {}) {
    const body = JSON.stringify({ products })
    const timestamp = String(Math.floor(Date.now() / 1000) - age)
    const headers = {
      authorization: `Bearer ${key}`,
      'x-timestamp': timestamp,
      'x-signature': signatureOf(`${timestamp}.${body}`, signer),
    }
    const response = await api.request('/v1/ingest/products', { method: 'POST', headers, body })
    return [response.status, response.headers.get('x-environment')]
  }
  const revoked = await keysOf('production')
  // Switches off every key the store has so far, so the live pair must be created after it.
  await rows('update api_keys set is_active = false where store_id = $1')
  const live = await keysOf('production')
  expect(await push(revoked.secret)).toEqual([401, null])
  expect(await push(live.publishable)).toEqual([403, null])
  // The environment in the answer tells how far a request got. A revoked key is not recognised and
  // yields null; here the key was accepted and the signature refused. The same goes for the next
  // request, which is correctly signed but 600 seconds old.
  expect(await push(live.secret, { signer: 'guess' })).toEqual([401, 'production'])
  expect(await push(live.secret, { age: 600 })).toEqual([401, 'production'])
  const sandbox = (await keysOf('sandbox')).secret
  // As with a live key, one row that is refused doesn't refuse the others.
  const nameless = { name: 'No SKU' }
  expect(await push(sandbox, { products: [tea, nameless] })).toEqual([200, 'sandbox'])
  // With no usable row left the answer is 422, whereas the mixed batch before it was accepted.
  expect(await push(sandbox, { products: [nameless] })).toEqual([422, 'sandbox'])
  // The sandbox answered 200 to a good product, and still nothing has reached the catalogue. The
  // check must come before the live push, which adds that very product.
  expect(await catalogue()).toEqual([])
  expect(await push(live.secret)).toEqual([200, 'production'])
  expect(await catalogue()).toMatchObject([{ sku: 'A', price: 5 }])
})
