/*
 * Runs the inventory import against a test backend and checks what ends up in the store. Tests
 * build a small file with imported() or read(), which parse it and compare it with the catalogue
 * as it stands at that moment, then pass the resulting run to runImport and query the database.
 * Others stop at the preview and check the hints that are derived from its rows. The store is
 * module state, opened anew before each test and looked up by the helpers when they are called.
 * Order matters: a file must be read after the import whose goods it is meant to meet.
 */
import Papa from 'papaparse'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { parseCsvText } from '@/foundation/files/parse-csv'
import { actAs, dropNextResponse, onSlowServer, openTestApp } from '../../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../../backend/testing/shops.ts'
import { buildInitialMappings, changeMapping, isBlocking, validateMapping } from './columns/column-mapping.ts'
import { errorCsvFile, failureOf, isFixable } from './import-errors.ts'
import {
  type ConflictAction,
  computeImportSummary,
  conflictTypeOf,
  defaultAction,
  deletedBefore,
  hasDateForSize,
  hasJoinedCodes,
  hasOtherCodes,
  hasUnusedCount,
  isCountedAgain,
  joinsByName,
  keepsOnlinePrice,
  misplacedRows,
  namesApart,
  productUpdates,
  shownChanges,
  sizesNamedAlike,
  staysOnSale,
  unevenCustomFields,
} from './import-plan.ts'
import type { ImportRun } from './import-service.ts'
import { isPhoneUncounted, joinPhones, phonesCountedTogether } from './rows/phones.ts'
import type { RowFixes } from './rows/row-record.ts'

/**
 * The backend and the loaded modules last for the whole run, whereas shop is replaced before each
 * test and once more inside the export test. Helpers read shop at the time of the call, so a value
 * wanted from an earlier store has to be fetched before the next one is opened.
 */
let backend: TestBackend
let shop: Shop
let service: typeof import('./import-service.ts')
let reading: typeof import('./read-import.ts')
let fields: typeof import('@/services/custom-fields.ts')

// The service modules are loaded here, once openTestApp has resolved. The imports at the top name
// import-service for its type alone, which leaves nothing of it at run time, so the order of these
// lines decides that the test app is there before the modules are asked for directly.
beforeAll(async () => {
  backend = await openTestApp()
  service = await import('./import-service.ts')
  reading = await import('./read-import.ts')
  fields = await import('@/services/custom-fields.ts')
})
afterAll(() => backend.close())
/**
 * Replaces the shared shop, provisions it and then makes its token the one that the app acts with.
 * Calling it again within a test moves the later calls of read(), variants() and worth() to the
 * new store, as each of them looks at shop.id.
 */
async function openEmptyShop(name: string) {
  shop = await openShop(backend, name)
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  actAs(backend, shop.token)
  // The catalogue cache asks for a session, which signing in would have left.
  const { backendClient } = await import('@/foundation/backend/backend-client')
  // The session is built when it is asked for, so it carries the token of whichever store is
  // current. Only the part with the access token is filled in, which is why the result has to be
  // cast.
  vi.spyOn(backendClient.auth, 'getSession').mockImplementation(
    async () => ({ data: { session: { access_token: shop.token } }, error: null }) as never,
  )
}
// Warnings and errors are muted because many tests provoke failures on purpose. The new store lets
// tests reuse codes such as T-1 or A without meeting goods of an earlier test in queries that
// filter by store.
beforeEach(async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  await openEmptyShop('Corner')
})

type Cells = Record<string, string | number>

/** A file whose headers are those of its first row; required columns that a row leaves out are filled. */
async function imported(rows: Cells[]) {
  // The defaults come first and the cells are spread over them, so a test states only what matters
  // to it. Row 1 without cells is "Thing 1" with SKU T-1, price 10, cost 4 and no stock. An
  // overridden column keeps its default position; columns that are not among the defaults follow
  // in the order in which the row names them.
  const whole = rows.map((cells, at) => ({
    'Product Name': `Thing ${at + 1}`,
    SKU: `T-${at + 1}`,
    Category: 'Bakery',
    Price: 10,
    'Cost Price': 4,
    'Stock Quantity': 0,
    ...cells,
  }))
  // Headers are taken from the first row, but values are written by position. Rows must therefore
  // name their extra columns in the same order as the first row, or a value lands under another
  // header. A row may stop early, as {} does next to a row with an 'Online Price', since only its
  // last cell is then missing.
  return read(Papa.unparse([Object.keys(whole[0] ?? {}), ...whole.map((cells) => Object.values(cells))]))
}

/**
 * Does what choosing a file leads to: parse the text, propose mappings from it, and compare the
 * rows with the stored catalogue. The preview is a snapshot; sales or imports that happen after
 * this call are not in it, which several tests use to have the store change before the run.
 */
async function read(text: string): Promise<ImportRun> {
  const file = { ...parseCsvText(text), filename: 'shop.csv' }
  const customFields = await fields.getCustomFieldsForEntity(shop.id, 'products')
  const request = { storeId: shop.id, file, customFields, mappings: buildInitialMappings(file, customFields) }
  const { rows } = await reading.readImport(request, await reading.readStoreCatalogue(shop.id))
  // Rows are numbered from 1 and all of them are wanted at first. With no actions chosen, a row
  // that matches stored goods is skipped, so tests of updates add the overwrite map. The groups
  // map and the save tracker are made once per read; passing the same run, or a spread of it, to
  // runImport again hands over those same objects.
  return {
    ...request,
    previewed: rows,
    wanted: new Set(file.rows.map((_, index) => index + 1)),
    actions: new Map(),
    groups: new Map(),
    saves: (await import('@/services/products/product-saves.ts')).createSaveTracker(),
    onProgress: () => undefined,
  }
}

/**
 * Chooses overwrite for rows 1 to 20, keyed by the row numbers that read() gives out. Numbers
 * beyond the end of a shorter file do no harm, but a file of more than 20 rows would leave its
 * later rows undecided.
 */
const overwrite = new Map<number, ConflictAction>(
  Array.from({ length: 20 }, (_, index) => [index + 1, 'overwrite']),
)

/**
 * Lists the variants of the current store by product name and then by creation, so the rows of one
 * file come back in file order within a product: S before M, although M sorts first. The SKU only
 * breaks ties. A variant without a tracking row counts as stock 0 through the left join.
 */
const variants = () =>
  backend.database.query(
    `select p.name || ' / ' || v.name as name, v.sku, v.price::float, coalesce(t.stock, 0) as stock, v.tracking_mode, v.is_default
     from product_variants v join products p on p.id = v.product_id left join inventory_tracking t on t.variant_id = v.id
     where v.store_id = $1 order by p.name, v.created_at, v.sku`,
    [shop.id],
  )
/**
 * Reads the books rather than the stock: the balances of goods and capital, the number of journal
 * entries, and debits minus credits over their lines. The imbalance has to be 0 after an import;
 * the number of entries shows whether a repeated run has booked something twice.
 */
const worth = async () => {
  const [row] = await backend.database.query(
    `select (select balance::float from chart_of_accounts where store_id = $1 and account_code = '1201') as goods,
       (select balance::float from chart_of_accounts where store_id = $1 and account_code = '3001') as capital,
       (select count(*)::int from journal_entries where store_id = $1) as entries,
       (select coalesce(sum(debit_amount - credit_amount), 0)::float from journal_entry_lines where store_id = $1) as imbalance`,
    [shop.id],
  )
  return row
}

describe('a first import', () => {
  // Goes from file to store to export to a second store, and compares both ends. The values are
  // chosen to be hard to carry through a CSV: text that begins with = or -, quotes, a semicolon, a
  // line break, an emoji, leading zeros, a price of 0.05 and several codes in one cell.
  test('brings a catalogue from one store to another as it was', async () => {
    const { runInventoryExport } = await import('../export/inventory-export.ts')
    const { EXPORT_COLUMNS } = await import('../export/export-columns.ts')
    const { getProducts } = await import('@/services/products/product-service.ts')
    const name = {
      'Product Name': '=Tea; "loose" 🍵\nand -more',
      SKU: '-007',
      Price: 1234567.89,
      Barcode: '0012345678905',
    }
    await service.runImport(
      await imported([
        { ...name, 'Product Group': '', 'Variant Name': 'Default', 'Stock Quantity': 3 },
        {
          SKU: 'TEE-S',
          Barcode: '',
          'Product Group': 'Tee',
          'Variant Name': 'S; small',
          'Stock Quantity': 2,
        },
        { SKU: 'TEE-M', Barcode: '', 'Product Group': 'Tee', 'Variant Name': '-M', Price: 0.05 },
        { SKU: 'PHONE', Barcode: 'IMEI-1, IMEI-2', 'Product Group': '', 'Variant Name': '' },
        { SKU: 'LAST', Barcode: 'IMEI-3,', 'Product Group': '', 'Variant Name': '' },
      ]),
    )
    // Taken while the first store is still the current one, because both helpers look at shop when
    // called. After openEmptyShop below they would describe the second store.
    const [before, value] = [await variants(), await worth()]
    // The trailing comma in "IMEI-3," marks the cell as a list of pieces, although it holds a
    // single code. That is why LAST is tracked by barcode and has a stock of 1, despite the count
    // of 0 that imported() fills in.
    expect(before).toContainEqual(
      expect.objectContaining({ sku: 'LAST', tracking_mode: 'barcode', stock: 1 }),
    )
    const file = await runInventoryExport({
      storeId: shop.id,
      items: await getProducts(shop.id),
      columns: EXPORT_COLUMNS,
      format: 'csv',
      timeZone: 'UTC',
      onGap: () => undefined,
    })
    // From here on read(), variants() and worth() work on the second store, which has no products
    // yet. The exported file is already complete and no longer depends on the first one.
    await openEmptyShop('Second')
    expect(await service.runImport(await read(await file.text()))).toMatchObject({
      imported: 5,
      failures: [],
    })
    // Compares names, codes, prices, stock and tracking mode of all five variants in order. Of the
    // books only the value of the goods and the balance are compared, not the number of entries.
    expect(await variants()).toEqual(before)
    expect(await worth()).toMatchObject({ goods: value?.goods, imbalance: 0 })
  })

  test('creates products, joins the variants of a group and says of each other row what is wrong', async () => {
    // Row 9 of the file below asks for "books" in lower case. It has to find this inactive
    // category and switch it on again, which the result counts as one category reactivated.
    await backend.database.query(
      `update categories set active = false where store_id = $1 and name = 'Books'`,
      [shop.id],
    )
    // Each row stands for one case, and the rows are numbered from 1 in the results. Rows 1 and 3
    // form one product, as "Tee" and " tee " are the same group once case and spaces are ignored;
    // row 3 can therefore do without a product name. Row 4 repeats the SKU of row 2 in lower case,
    // and row 10 that of row 5.
    const run = await imported([
      {
        SKU: 'TEE-S',
        'Product Name': 'Tee',
        'Stock Quantity': 5,
        'Product Group': 'Tee',
        'Variant Name': 'Small',
        Barcode: '',
        Subcategory: 'Tops',
      },
      {
        SKU: 'MUG',
        'Stock Quantity': '1,000',
        'Product Group': '',
        'Variant Name': '',
        Barcode: 'MUG-1',
        Subcategory: 'tops',
      },
      {
        SKU: 'TEE-M',
        'Product Name': '',
        'Product Group': ' tee ',
        'Variant Name': 'Medium',
        Barcode: '',
        Subcategory: '',
      },
      { SKU: 'mug', 'Product Group': '', 'Variant Name': 'Large', Barcode: '', Subcategory: '' },
      {
        SKU: 'PHONE',
        'Stock Quantity': 9,
        'Product Group': '',
        'Variant Name': '',
        Barcode: '111, 222',
        Subcategory: '',
      },
      {
        SKU: 'FREE',
        Price: '',
        'Cost Price': 'ask',
        'Product Group': '',
        'Variant Name': '',
        Barcode: '',
        Subcategory: '',
      },
      { SKU: 'TAB', 'Product Group': '', 'Variant Name': '', Barcode: '222, 333', Subcategory: '' },
      {
        SKU: 'SHED',
        Category: 'Sheds',
        'Product Group': '',
        'Variant Name': '',
        Barcode: '',
        Subcategory: '',
      },
      {
        SKU: 'BOOK',
        Category: 'books',
        'Product Group': '',
        'Variant Name': '',
        Barcode: '',
        Subcategory: '',
      },
      { SKU: 'PHONE', 'Product Group': '', 'Variant Name': '', Barcode: '444', Subcategory: '' },
    ])
    const progress: [number, number][] = []
    run.onProgress = (...step) => progress.push(step)
    const { failures, created, ...counts } = await service.runImport(run)
    // Six rows are answered, which agrees with the total of 6 in the progress below. Rows 4, 6, 8
    // and 10 are turned down before anything is written; row 7 is answered and still fails,
    // because row 5 has taken barcode 222. "Tops" and "tops" make one subcategory.
    expect(counts).toEqual({
      answered: new Set([1, 2, 3, 5, 7, 9]),
      imported: 5,
      skipped: 0,
      refusals: [],
      categoriesReactivated: 1,
      subcategoriesCreated: 1,
      subcategoriesReactivated: 0,
    })
    // The number in front counts the data rows, while the row named within a message counts the
    // header line as well, as a spreadsheet shows it. So row 4 repeats data row 2 and is told of
    // "row 3", and row 10 repeats data row 5 and is told of "row 6".
    expect(failures.map(({ row, reason }) => `${row} ${reason}`)).toEqual([
      '4 Duplicate SKU within this file. Each size needs one of its own, such as its name and size. If this is another batch, add its stock to that in row 3',
      '6 Missing/invalid required field(s): price, cost price (invalid number)',
      '7 Barcode 222 already exists in inventory',
      '8 Category "Sheds" does not exist — choose one for such products in the mapping step',
      '10 Duplicate SKU within this file. If this is another batch, add its stock to that in row 6. If each piece has a barcode of its own, write them all there, separated by commas',
    ])
    // Lists products, not rows: five rows were imported, but TEE-M went into the product that
    // TEE-S had made, which leaves four.
    expect(created.map(({ name, category }) => `${name} in ${category}`)).toEqual([
      'Tee in Bakery',
      'Thing 2 in Bakery',
      'Thing 5 in Bakery',
      'Thing 9 in Books',
    ])
    expect(progress).toEqual([[0, 6]])
    // PHONE has a stock of 2 although its count says 9, since each of its two barcodes stands for
    // one piece. The lines are sorted as text here, so the order of the database plays no part.
    expect((await variants()).map(({ name, sku, stock }) => `${sku} ${name} ${stock}`).sort()).toEqual([
      'BOOK Thing 9 / Default 0',
      'MUG Thing 2 / Default 1000',
      'PHONE Thing 5 / Default 2',
      'TEE-M Tee / Medium 0',
      'TEE-S Tee / Small 5',
    ])
    // With a cost of 4 each, the goods are worth 5 × 4 for TEE-S, 1000 × 4 for MUG and 2 × 4 for
    // PHONE, which makes 4028. Those three have one journal entry each; TEE-M and BOOK come
    // without stock and have none.
    expect(await worth()).toEqual({ goods: 4028, capital: 4028, entries: 3, imbalance: 0 })
  })

  test('mended rows join the products of the first pass', async () => {
    const run = await imported([
      { SKU: 'CAP-S', 'Product Name': 'Cap', 'Product Group': 'Cap' },
      { SKU: 'CAP-M', 'Product Name': 'Cap', 'Product Group': 'Cap', Price: 'ask' },
      { SKU: '', 'Product Name': 'Hat', 'Product Group': 'Hat' },
    ])
    expect((await service.runImport(run)).failures.map(({ row }) => row)).toEqual([2, 3])
    // Corrections are kept by row number and then by field, with the text as someone would type
    // it. They go in beside the file, whose own cells stay as they were.
    const fixes = new Map<number, RowFixes>([
      [2, new Map([['price', '12']])],
      [3, new Map([['sku', 'HAT']])],
    ])
    // The spread keeps the groups map and the save tracker of the first pass, so CAP-M can join
    // the product that CAP-S made there instead of starting a second Cap.
    const second = await service.runImport({ ...run, wanted: new Set([2, 3]), fixes })
    // Row 1 is not wanted this time and is counted as skipped, not as imported again.
    expect(second).toMatchObject({ imported: 2, skipped: 1, failures: [] })
    expect((await variants()).map(({ name, sku, price }) => `${sku} ${name} ${price}`)).toEqual([
      'CAP-S Cap / Default 10',
      'CAP-M Cap / Default 12',
      'HAT Hat / Default 10',
    ])
  })

  test.each(['Product Group', 'Product Name'])(
    'rows corrected in the error report join them too, grouped by %s',
    async (column) => {
      // With 'Product Group' this adds a column, and with 'Product Name' it writes the same key
      // twice. In the second case the group is read from the name column, which the changed
      // mapping below arranges.
      const group = { 'Product Name': 'Tee', [column]: 'Tee' }
      const run = await imported([
        { ...group, 'Variant Name': '' },
        { ...group, 'Variant Name': 'Large', Price: 'ask' },
      ])
      run.mappings = changeMapping(run.mappings, 'product_group', column, run.file)
      const { failures } = await service.runImport(run)
      const report = await errorCsvFile({ ...run, failures }).text()
      // The report goes through read() as a new file with a new run, so nothing in memory links it
      // to the first pass. The corrected row has to find the product of the first row from what
      // the report and the store say.
      await service.runImport(await read(report.replace(',ask,', ',12,')))
      expect((await variants()).map(({ name, price }) => `${name} ${price}`)).toEqual([
        'Tee / Default 10',
        'Tee / Large 12',
      ])
      // The list above would look the same if there were two products called Tee with one variant
      // each. Only counting the products shows that the second row joined the first.
      const [{ count } = { count: 0 }] = await backend.database.query<{ count: number }>(
        'select count(*)::int as count from products where store_id = $1',
        [shop.id],
      )
      expect(count).toBe(1)
    },
  )

  test('the second row of a group makes the whole product when the first fails', async () => {
    const cap = { 'Product Group': 'Cap', Subcategory: 'Hats' }
    // Row 1 fails on its price, so row 2 can't rely on it to have made the product. The product
    // has to be complete from row 2 alone, including the subcategory that both rows name.
    await service.runImport(await imported([{ ...cap, Price: 'ask' }, cap]))
    expect((await reading.readStoreCatalogue(shop.id)).items).toMatchObject([
      { sku: 'T-2', subcategory_name: 'Hats' },
    ])
  })

  test('left half done, it says why where the server does, and goes on where it stopped', async () => {
    // The 53 rows need more than one write: 50 go in the first and 3 are left for the second,
    // which is the smallest setup here that can stop half way.
    const run = await imported(Array.from({ length: 53 }, () => ({ 'Stock Quantity': 1 })))
    const answering = globalThis.fetch
    let written = 0
    let isFull = false
    globalThis.fetch = async (input, init) => {
      const isWrite = String(input instanceof Request ? input.url : input).includes('write_product_rows')
      // This check stands before the counter, so once isFull is set each write gets an answer from
      // the server with a reason in it. The next line is the other kind of failure: the first
      // write passes, and from the second on the request throws without any answer, as when the
      // connection is gone.
      if (isWrite && isFull) return Response.json({ code: '53100', message: 'No room left' }, { status: 503 })
      if (isWrite && ++written > 1) throw new TypeError('Failed to fetch')
      return answering(input, init)
    }
    // 50 rows were written before the connection broke. The other 3 are reported as failures that
    // are marked as interrupted, which tells them from rows that are wrong in themselves.
    const first = await service.runImport(run)
    expect([first.imported, first.failures.length, first.failures[0]?.interrupted]).toEqual([50, 3, true])
    isFull = true
    expect((await service.runImport(run)).failures[0]).toMatchObject({
      reason: 'No room left',
      interrupted: true,
    })
    globalThis.fetch = answering
    // The same run goes in for the third time. It skips the 50 rows that are done and writes the
    // remaining 3, and nothing was chosen anew in between.
    expect(await service.runImport(run)).toMatchObject({ imported: 3, skipped: 50, failures: [] })
    // 53 pieces at a cost of 4 are worth 212. One entry for each row shows that neither of the
    // broken runs booked a row a second time.
    expect(await worth()).toMatchObject({ goods: 212, entries: 53 })
  })

  test('a server too slow for a batch gets fewer rows at once', async () => {
    const run = await imported(Array.from({ length: 53 }, () => ({ 'Stock Quantity': 1 })))
    // Splitting gives one part more than there are matches, so the condition holds from 20
    // products in a request upwards. A write of 50 rows is too much for this server, and the
    // import has to come down to 19 or fewer at a time until all 53 are in.
    const outcome = await onSlowServer(
      (body) => body.split('"product":').length > 20,
      () => service.runImport(run),
    )
    expect(outcome).toMatchObject({ imported: 53, failures: [] })
  })

  test('rows whose answer was lost count as imported, and what was sold since stays sold', async () => {
    await service.runImport(await imported([{ 'Stock Quantity': 1 }]))
    // Read after the first import, so row 1 meets the stored T-1 with a stock of 1 and changes it
    // to 5, while row 2 is new. One lost answer thus covers both an update and a creation.
    const run = {
      ...(await imported([{ 'Stock Quantity': 5 }, { 'Stock Quantity': 5 }])),
      actions: overwrite,
    }
    // The write itself takes place and only its answer goes missing. The client can't know that,
    // so both rows are reported as interrupted.
    dropNextResponse('write_product_rows')
    expect(await service.runImport(run)).toMatchObject({
      failures: [{ interrupted: true }, { interrupted: true }],
    })
    // One piece of each is sold before the second attempt. If that attempt wrote the counts of the
    // file once more, the stock would go back from 4 to 5.
    await backend.database.query('update inventory_tracking set stock = stock - 1 where store_id = $1', [
      shop.id,
    ])
    // The repeated run learns that both rows went through and reports them as imported, with Thing
    // 2 as the one product that was created. The stock of 4 below shows that it didn't write them
    // again.
    expect(await service.runImport(run)).toMatchObject({
      imported: 2,
      failures: [],
      created: [{ name: 'Thing 2' }],
    })
    expect(await variants()).toMatchObject([{ stock: 4 }, { stock: 4 }])
    // The entries are 1 piece from the first import, 4 more for the change from 1 to 5, and 5 for
    // the new product: 10 pieces at 4 are worth 40. The sale was made directly in the tracking
    // table and is not in the books here.
    expect(await worth()).toMatchObject({ goods: 40, entries: 3 })
  })
})

test('new goods that were deleted here before are named', async () => {
  const [lp, cd] = [{ SKU: 'LP' }, { SKU: 'CD' }]
  await service.runImport(await imported([lp]))
  await backend.database.query('update product_variants set deleted_at = now() where sku = $1', ['LP'])
  // The run keeps the rows of its preview but not the details that come with them. The file is
  // therefore read a second time to get both, as deletedBefore needs the two together.
  const { storeId, file, customFields, mappings } = await imported([lp, cd])
  const request = { storeId, file, customFields, mappings }
  const { rows, details } = await reading.readImport(request, await reading.readStoreCatalogue(storeId))
  // LP was the first row of its file and is called "Thing 1". CD is just as new to the catalogue
  // but was never in the store, so it is not named.
  expect(deletedBefore(rows, details)).toEqual(['Thing 1'])
})

describe('rows that continue a product', () => {
  // Returns the picture addresses of a product in the order in which they are shown. A picture
  // that was added twice would appear twice here.
  const gallery = (name: string) =>
    backend.database
      .query<{ url: string }>(
        `select m.url from product_media m join products p on p.id = m.product_id
         where m.store_id = $1 and p.name = $2 order by m.position`,
        [shop.id, name],
      )
      .then((rows) => rows.map(({ url }) => url))

  // Follows the layout in which a product takes several lines: the first has the title and
  // category, further lines have only the data of a variant or a picture, and the handle holds
  // them together. Tee is complete, both caps lack their cost, and the second picture of the mug
  // has no full address.
  test('need only what is theirs, and those with nothing but a picture add it', async () => {
    const text = [
      'Handle,Title,Type,Option1 Value,Variant SKU,Variant Price,Cost per item,Variant Inventory Qty,Image Src,Web Price',
      'tee,Tee,Bakery,S,TEE-S,10,4,1,https://x.test/1.jpg,8',
      'tee,,,M,TEE-M,10,4,2,,8',
      'tee,,,,,,,,https://x.test/2.jpg,',
      'cap,Cap,Bakery,Red,CAP-R,5,,3,https://x.test/cap.jpg,',
      'cap,,,Blue,CAP-B,5,,3,,',
      'cap,,,,,,,,https://x.test/cap-2.jpg,',
      'mug,Mug,Bakery,,MUG,9,4,1,/mug.jpg,',
      'mug,,,,,,,,/mug-2.jpg,',
    ].join('\n')
    // Changing the mapping makes the preview from read() outdated, since it was built with the
    // proposed columns. The rows are therefore read again, and the run gets the new mappings
    // together with the preview that belongs to them.
    const open = async (csv: string) => {
      const run = await read(csv)
      const mappings = changeMapping(run.mappings, 'variant_name', 'Option1 Value', run.file)
      expect(validateMapping(run.file, mappings).some(isBlocking)).toBe(false)
      const { rows } = await reading.readImport(
        { ...run, mappings },
        await reading.readStoreCatalogue(shop.id),
      )
      return { ...run, mappings, previewed: rows }
    }
    const run = await open(text)
    const { failures, imported } = await service.runImport(run)
    // The two sizes of Tee and the Mug count as imported. Row 3, which has only a picture, is
    // neither counted nor reported as a failure when its picture goes in.
    expect(imported).toBe(3)
    // Row 6 has nothing wrong itself, but both rows of its product failed, so there is nothing to
    // which the picture could be added. The mug's picture in row 8 fails alone, and its product is
    // imported.
    expect(failures.map(({ row, name, reason }) => `${row} ${name}: ${reason}`)).toEqual([
      '4 Cap: Missing/invalid required field(s): cost price',
      '5 Cap: Missing/invalid required field(s): cost price',
      '6 Cap: The product of this picture was not imported',
      '8 Mug: The picture has no web address',
    ])
    const { items } = await reading.readStoreCatalogue(shop.id)
    expect(items.find(({ name }) => name === 'Tee')).toMatchObject({ online_price: 8 })
    const pictures = ['https://x.test/1.jpg', 'https://x.test/2.jpg']
    expect(await gallery('Tee')).toEqual(pictures)

    // The report of errors is mended and goes in, and then the whole file once more.
    const report = await errorCsvFile({ ...run, failures: failures.slice(0, 3) }).text()
    // The first three failures are the rows of the cap, including its picture. Filling in a cost
    // of 2 mends both colours at once, as they have the same price and count, and the picture then
    // has a product to go to.
    expect((await service.runImport(await open(report.replaceAll(',5,,3,', ',5,2,3,')))).failures).toEqual([])
    // The uncorrected file goes in once more over a complete store. The galleries checked below
    // must not have grown by it.
    await service.runImport(await open(text))
    expect(await gallery('Tee')).toEqual(pictures)
    expect(await gallery('Cap')).toEqual(['https://x.test/cap.jpg', 'https://x.test/cap-2.jpg'])
    expect((await variants()).map(({ name, sku }) => `${sku} ${name}`)).toEqual([
      'CAP-R Cap / Red',
      'CAP-B Cap / Blue',
      'MUG Mug / Default',
      'TEE-S Tee / S',
      'TEE-M Tee / M',
    ])
  })

  test('show the pictures of their own rows, also when a second file brings others', async () => {
    const load = async (pictures: string[]) => {
      const caps = pictures.map((picture, at) => ({
        SKU: `CAP-${at}`,
        'Product Name': 'Cap',
        Variant: ['Red', 'Blue'][at] ?? '',
        'Product Group': 'cap',
        'Image URL': picture && `https://x.test/${picture}`,
      }))
      await service.runImport({ ...(await imported(caps)), actions: overwrite })
      const own = await backend.database.query<{ image: string | null }>(
        'select image from product_variants where store_id = $1 order by created_at',
        [shop.id],
      )
      return own.map(({ image }) => image?.slice(15))
    }
    // Blue has no picture in the first file and must not be given that of Red. With the second
    // file each variant takes the picture of its own row, and Red's is replaced.
    expect(await load(['red', ''])).toEqual(['red', undefined])
    expect(await load(['new-red', 'blue'])).toEqual(['new-red', 'blue'])

    // A list without groups means its own rows, too.
    for (const sku of ['CAP-0', 'CAP-1'])
      await backend.database.query('update product_variants set image = null where sku = $1', [sku])
    const links = ['CAP-0', 'CAP-1'].map((SKU) => ({ SKU, 'Image URL': `https://x.test/${SKU}` }))
    await service.runImport({ ...(await imported(links)), actions: overwrite })
    const shown = await backend.database.query(
      'select p.image as product, v.image as own from products p join product_variants v on product_id = p.id where v.store_id = $1 order by sku',
      [shop.id],
    )
    // The picture of the first row becomes that of the product, so CAP-0 needs none of its own.
    // CAP-1 looks different and keeps its picture with the variant, although the file had no group
    // that ties the two together.
    expect(shown).toEqual([
      { product: 'https://x.test/CAP-0', own: null },
      { product: 'https://x.test/CAP-0', own: 'https://x.test/CAP-1' },
    ])
  })

  test('take the rest from the row that they name as their parent, which is no goods itself', async () => {
    // The hoodie's own row has no price, cost or stock and would fail as goods. The Parent column
    // of the other two names it, so it serves as a source only: they take the category from it,
    // and their names lose the part that they share with it.
    const run = await read(
      [
        'SKU,Name,Category,Price,Cost,Stock,Parent',
        'HOOD,Hoodie,Bakery,,,,',
        'HOOD-R,Hoodie - Red,,45,20,1,HOOD',
        'HOOD-B,Hoodie - Blue,,45,20,1,HOOD',
      ].join('\n'),
    )
    // The parent row appears in none of the three numbers. It is not imported, not skipped and not
    // a failure.
    expect(await service.runImport(run)).toMatchObject({ imported: 2, skipped: 0, failures: [] })
    expect((await variants()).map(({ name, sku }) => `${sku} ${name}`)).toEqual([
      'HOOD-R Hoodie / Red',
      'HOOD-B Hoodie / Blue',
    ])
  })

  test('come back with that row when they fail, in a file like the one that came', async () => {
    // This file is separated by semicolons and has decimal commas. The report must keep both, or
    // the replacement of "45,50;;" below would find nothing to correct.
    const run = await read(
      [
        'SKU;Name;Category;Price;Cost;Stock;Parent',
        'HOOD;Hoodie;Bakery;;;;',
        'HOOD-R;Hoodie - Red;;45,50;;1;HOOD',
      ].join('\n'),
    )
    const { failures } = await service.runImport(run)
    // Only the red hoodie failed, but the report needs the parent row beside it. Without that row
    // the corrected one would have no category when the report is read as a file of its own.
    const report = await errorCsvFile({ ...run, failures }).text()
    expect(await service.runImport(await read(report.replace('45,50;;', '45,50;20;')))).toMatchObject({
      imported: 1,
      failures: [],
    })
    expect(await variants()).toMatchObject([{ name: 'Hoodie / Red', price: 45.5 }])
  })
})

describe('a file about goods that are there', () => {
  test('changes what it says and nothing else', async () => {
    const first = await imported([
      {
        SKU: 'A',
        'Stock Quantity': 5,
        Brand: 'Acme',
        Description: 'Fine cup',
        Barcode: '77',
        Subcategory: '',
      },
      {
        SKU: 'B',
        'Stock Quantity': 5,
        Brand: 'Acme',
        Description: '',
        Barcode: '',
        Subcategory: 'Rolls',
      },
    ])
    await service.runImport(first)
    // Someone sells one meanwhile.
    await backend.database.query(
      `update inventory_tracking set stock = 4 where store_id = $1 and variant_id in (select id from product_variants where sku = 'A')`,
      [shop.id],
    )

    // Row 1 finds A by a SKU in lower case, and its empty cells mean "no statement" rather than
    // "make it empty". The file is read after the sale above, so the preview already knows of a
    // stock of 4.
    const update = await read(
      Papa.unparse([
        ['SKU', 'Product Name', 'Category', 'Price', 'Cost Price', 'Stock Quantity', 'Brand'],
        ['a', '', '', '12', '', '', ''],
        // The file's own category, for which the merchant chose another when the product was new.
        ['B', 'Thing 2', 'Bread > Rolls', '10', '4', '5', 'Acme'],
      ]),
    )
    expect(update.previewed.map(({ changedFields, problem }) => [changedFields, problem])).toEqual([
      [['price'], null],
      [[], null],
    ])
    // Without a chosen action both rows are skipped, also the one with a new price. With overwrite
    // only row 1 is written, as row 2 differs in nothing.
    expect(await service.runImport(update)).toMatchObject({ imported: 0, skipped: 2 })
    expect(await service.runImport({ ...update, actions: overwrite })).toMatchObject({
      imported: 1,
      skipped: 1,
    })
    expect((await variants()).map(({ sku, price, stock }) => [sku, price, stock])).toEqual([
      ['A', 12, 4],
      ['B', 10, 5],
    ])
    expect((await reading.readStoreCatalogue(shop.id)).items[0]).toMatchObject({
      brand: 'Acme',
      barcode: '77',
    })
  })

  test('takes no count of which something was sold since the preview', async () => {
    await service.runImport(
      await imported([
        { SKU: 'A', 'Stock Quantity': 28 },
        { SKU: 'B', 'Stock Quantity': 28 },
        { SKU: 'C', 'Stock Quantity': 28 },
        { SKU: 'D', 'Stock Quantity': 28 },
      ]),
    )
    // The preview sees 28 pieces of each, and the file says 24. The calls of restock below come
    // after it, which is what makes the counts doubtful by the time of the run.
    const counted = await read('SKU,Stock Quantity\nA,24\nB,24\nC,24\nD,24')
    const restock = (sku: string, stock: number) =>
      backend.database.query(
        `update inventory_tracking t set stock = $3 from product_variants v
         where v.id = t.variant_id and t.store_id = $1 and v.sku = $2`,
        [shop.id, sku, stock],
      )
    // A now has 25, which is neither number. C already has the 24 of the file, and D went to 24
    // and came back to 28, the number of the preview. Comparing the stock with either number would
    // let C or D pass, so the check has to notice that the stock was touched at all.
    await restock('A', 25)
    await restock('C', 24)
    await restock('D', 24)
    await restock('D', 28)
    const outcome = await service.runImport({ ...counted, actions: overwrite })
    expect(outcome).toMatchObject({
      imported: 1,
      failures: [
        { sku: 'A', reason: expect.stringMatching(/^Its stock has changed/) },
        // It may have been counted before the sale.
        { sku: 'C' },
        { sku: 'D' },
      ],
    })
    // Only B, which nobody touched, takes the count of the file. The others keep what the store
    // had at the time of the run.
    expect((await variants()).map(({ stock }) => stock)).toEqual([25, 24, 24, 28])
  })

  // The same four sales are written in each of these layouts, so what is tested is that the
  // headers are recognised. Apart from the first, which puts both dates into one cell with a slash
  // between them, the layouts have one column for the start and one for the end.
  test.each([
    ['one column', (from: string, until: string) => ({ 'Sale price effective date': `${from}/${until}` })],
    [
      'two columns',
      (from: string, until: string) => ({ 'Date sale price starts': from, 'Date sale price ends': until }),
    ],
    [
      'two columns of another shop system',
      (from: string, until: string) => ({ special_price_from_date: from, special_price_to_date: until }),
    ],
    [
      'two columns of a list kept by hand',
      (from: string, until: string) => ({ 'Sale from': from, 'Sale until': until }),
    ],
  ])('keeps a sale price to its dates in %s', async (_, dates) => {
    const sale = (from: string, until: string) => ({ 'Online Sale Price': 6, ...dates(from, until) })
    // One row for each state that a sale can be in: over, running, yet to begin, and without
    // dates. It is built anew for each pass so that the second is compared with the store as the
    // first left it.
    const run = () =>
      imported([
        sale('2020-01-01', '2020-01-31'),
        sale('2020-01-01', '2098-01-31'),
        sale('2098-01-01 00:00', ''),
        sale('', ''),
      ])
    const products = () =>
      backend.database.query(
        `select p.online_sale_price::float8 as sale, s.price::float8 as planned, s.starts_at is not null as waits
         from products p left join app.sale_periods s on s.product_id = p.id where p.store_id = $1 order by p.name`,
        [shop.id],
      )
    // The first pass creates the products and the second writes over them with the same file. Both
    // must give the same result, so an update treats the dates just as a new product does.
    for (const actions of [new Map<number, ConflictAction>(), overwrite]) {
      await service.runImport({ ...(await run()), actions })
      // A sale that is over leaves nothing. A running one sets the price at once and keeps a
      // period so that it can end; one in the future has only the period, with its start still to
      // come. Without dates the price is set and there is no period.
      expect(await products()).toEqual([
        { sale: null, planned: null, waits: false },
        { sale: 6, planned: 6, waits: false },
        { sale: null, planned: 6, waits: true },
        { sale: 6, planned: null, waits: false },
      ])
    }
    // A date that can't be read makes the row a problem instead of giving a sale without limits.
    // The expected text stops after "soon" because the layout with a single cell has "soon/"
    // there.
    const { previewed } = await imported([sale('soon', '')])
    expect(previewed[0]?.problem).toContain('dates of the sale price (soon')
  })

  test('points out goods that have the SKU of others, as where it only numbers its lines', async () => {
    const list = (...names: string[]) =>
      imported(names.map((name, at) => ({ 'Product Name': name, SKU: at + 1 })))
    await service.runImport(await list('Pen', 'Glue', 'Book'))
    const misplacedIn = async (...names: string[]) =>
      misplacedRows((await list(...names)).previewed).map(({ record }) => record.name)
    // The second list has a new line in between, which moves the numbers. Glue now has the 3 that
    // belongs to Book in the store, while a Glue exists under 2, so it is pointed out. Eraser also
    // has the number of another, but there is no stored Eraser that it could have been, and number
    // 4 is new.
    expect(await misplacedIn('Pen', 'Eraser', 'Glue', 'Book')).toEqual(['Glue'])
    // These look like edits of the names, by case or by an added word, and not like goods that
    // have changed places.
    expect(await misplacedIn('PEN', 'Glue stick', 'Book')).toEqual([])
  })

  test('takes the sections of a bookshop for kinds of books, and leaves its other goods where they belong', async () => {
    // Three rows have a book number beginning with 978 or 979, the second of them in the SKU. The
    // third is marked by its own category as stationery, and the last two have no book number.
    const list = () =>
      imported([
        { Category: 'Travel', Barcode: '978-0-14-118688-7' },
        { Category: 'Music', Barcode: '', SKU: '9791034567892' },
        { Category: 'Stationery > Diaries', Barcode: '9780141186870' },
        { Category: 'Travel', Barcode: '4006381333931' },
        { Category: 'DOG FOOD', Barcode: '' },
      ])
    const first = await list()
    await service.runImport(first)
    const { items } = await reading.readStoreCatalogue(shop.id)
    // "Travel" becomes a kind of book in row 1 and the luggage category in row 4, by the barcode
    // alone. A diary with a book number stays with the stationery, since "Stationery" is a
    // category of the store itself.
    expect(
      items.map((item) => `${item.name}: ${item.category_name}, ${item.subcategory_name}`).sort(),
    ).toEqual([
      'Thing 1: Books, Travel',
      'Thing 2: Books, Music',
      'Thing 3: Stationery, null',
      'Thing 4: Luggage & Travel, null',
      'Thing 5: Pet Supplies, null',
    ])
    // Reading the same list against the stored goods finds no changes. The same choice of category
    // is thus made for goods that are there as for new ones.
    expect((await list()).previewed.map(({ changedFields }) => changedFields)).toEqual([[], [], [], [], []])
  })

  test('takes the starting stock for counts below 0 of new goods only, and the rest of the row for others', async () => {
    await service.runImport(await imported([{ 'Stock Quantity': 4 }, { 'Stock Quantity': 2 }]))
    // Rows 1 and 2 meet stored goods with 4 and 2 pieces, and row 3 is new. Only row 1 has a
    // change besides its count.
    const run = await imported([
      { 'Stock Quantity': -3, Price: 12 },
      { 'Stock Quantity': -1, Price: 10 },
      { 'Stock Quantity': -3, Price: 10 },
    ])
    expect(run.previewed[2]?.problem).toContain('below 0')
    // The answer to the question about counts below 0 is kept with the file. The rows have to be
    // read again afterwards, because the problem of row 3 is part of the preview that was made
    // without it.
    const answered = { ...run, file: { ...run.file, stock: 0 } }
    const { rows: previewed } = await reading.readImport(answered, await reading.readStoreCatalogue(shop.id))
    const outcome = await service.runImport({ ...answered, previewed, actions: overwrite })
    // Row 1 is imported for its price and row 3 as new goods with a stock of 0. Row 2 has nothing
    // left once its count is set aside and is skipped. Setting a count aside is a refusal, which
    // doesn't make the row a failure.
    expect(outcome).toMatchObject({ imported: 2, skipped: 1, failures: [] })
    expect(outcome.refusals.map(({ row, reason }) => `${row} ${reason}`)).toEqual([
      '1 The stock stays at 4, as the file has less than 0',
      '2 The stock stays at 2, as the file has less than 0',
    ])
    expect((await variants()).map(({ price, stock }) => [price, stock])).toEqual([
      [12, 4],
      [10, 2],
      [10, 0],
    ])
  })

  test('takes what was edited in any row of a product that an export lists', async () => {
    await service.runImport(
      await imported(
        ['S', 'M', 'L'].map((size) => ({
          'Product Name': 'Polo',
          SKU: size,
          'Product Group': 'polo',
          'Variant Name': size,
          Description: 'Cotton',
        })),
      ),
    )
    const productNow = async () => (await reading.readStoreCatalogue(shop.id)).items[0]
    // The group in such a list is the id of the stored product, as opposed to a name like "polo"
    // that a supplier might use. Whether the cell holds this id decides below how the rows are
    // read.
    const group = (await productNow())?.product_id
    const changes = (product: string | undefined, ...rows: string[][]) =>
      read(
        Papa.unparse([
          ['Product Group', 'SKU', 'Product Name', 'Brand', 'Description'],
          ...rows.map((cells) => [product, ...cells]),
        ]),
      )
    // Each row keeps some old values and has one edit of its own: the brand in all three, the
    // description in M and the name in L.
    const edited = [
      ['S', 'Polo', 'Acme', 'Cotton'],
      ['M', 'Polo', 'Acme', 'Linen'],
      ['L', 'Polo shirt', 'Acme', 'Cotton'],
    ]
    const changesOf = ({ previewed }: ImportRun) => previewed.map(({ changedFields }) => changedFields)
    // Lists from elsewhere describe each size.
    expect(changesOf(await changes('polo', ...edited))).toEqual([['brand'], [], []])
    const update = await changes(group, ...edited)
    // With the product's id as group, each edit is noted at the first row that brings it. The
    // brand counts for S and is not repeated for M and L, although they have it as well.
    expect(changesOf(update)).toEqual([['brand'], ['description'], ['name']])
    // There is one entry for each product and field, with the row whose value is taken. One
    // product can so be updated from three rows, where taking a single row would lose two of the
    // edits.
    const updates = productUpdates(update.previewed, update.wanted, overwrite)
    expect([...updates].map(([key, { record }]) => `${key} ${record.sku}`)).toEqual([
      `${group} brand S`,
      `${group} description M`,
      `${group} name L`,
    ])
    await service.runImport({ ...update, actions: overwrite })
    expect(await productNow()).toMatchObject({ name: 'Polo shirt', brand: 'Acme' })
    // The description is checked by reading a list that has "Linen" and finding no difference, so
    // the edit in the middle row was stored too.
    expect(changesOf(await changes(group, ['S', 'Polo shirt', 'Acme', 'Linen']))).toEqual([[]])
  })

  test('leaves alone the names of products whose sizes a price list names in full', async () => {
    const sizes = ['S', 'M'].map((size) => ({
      'Product Name': `Polo - ${size}`,
      'Product Group': 'polo',
      'Variant Name': size,
    }))
    await service.runImport(await imported(sizes.map((cells, at) => ({ ...cells, SKU: `0${at + 1}` }))))
    const changesIn = async (text: string) =>
      (await read(text)).previewed.map(({ existing, changedFields }) => existing && changedFields)
    // "Polo - S" and "Polo (M)" are the product's name with the size added, so neither renames it.
    // The 2 also finds the SKU 02. In the line below, "Polo Shirt" adds something that is not the
    // size and counts as a new name.
    expect(await changesIn('SKU,Item,Price\n01,Polo - S,12\n2,Polo (M),10')).toEqual([['price'], []])
    expect(await changesIn('SKU,Item,Price\n01,Polo Shirt,10')).toEqual([['name']])
    expect(await changesIn('SKU,Item,Price\n01,POLO SML,12\n02,POLO MED,10')).toEqual([['price'], []])
    expect(await changesIn('SKU,Description,Price\n01,Polo - S,12')).toEqual([['price']])
  })

  test('leaves products in their category where it only guesses another', async () => {
    await service.runImport(await imported([{ SKU: 'A', Category: 'Books' }]))
    const changesFor = async (category: string) =>
      (await read(`SKU,Category,Subcategory\nA,${category},Pans`)).previewed[0]?.changedFields
    // "kitchen" is not the name of a category in the store, so what it stands for is a guess, and
    // a guess doesn't move a product. The full name does, and then the subcategory is taken along.
    expect(await changesFor('kitchen')).toEqual([])
    expect(await changesFor('Kitchen & Dining')).toEqual(['category_id', 'subcategory_id'])
  })

  test('leaves sizes their names where a spreadsheet has turned these into dates', async () => {
    const list = (names: readonly string[], price = 12) =>
      imported(
        names.map((name, at) => ({ SKU: `${at}`, 'Product Name': 'Onesie', Size: name, Price: price })),
      )
    const sizes = ['3-4', '10-12', '12-14', '1/2', '3-4 / Red']
    await service.runImport(await list(sizes))
    // Each size is tried as day and month and as month and day: 3-4 becomes 03-Apr or 4-Mar, and
    // 10-12 becomes 10-Dec or 12-Oct. Both have to be recognised as the old name, also where a
    // colour follows.
    for (const saved of [
      ['03-Apr', '10-Dec', 'Dec-14', '01-Feb', '03-Apr / Red'],
      ['4-Mar', '12-Oct', '14-Dec', '2-Jan', '4-Mar / Red'],
    ]) {
      expect((await list(saved)).previewed.map(({ changedFields }) => changedFields)).toEqual(
        sizes.map(() => []),
      )
    }
    // Changes that no spreadsheet makes are still taken: 04-May can't come from 3-4, 10-11 is
    // another size than 10-12, and Blue is not Red. The two in the middle are written as they were
    // and give none.
    const corrected = await list(['04-May', '10-11', '12-14', '1/2', '3-4 / Blue'])
    expect(corrected.previewed.map(({ changedFields }) => changedFields.join())).toEqual([
      ...['variant_name', 'variant_name', '', '', 'variant_name'],
    ])
  })

  test('finds goods whose codes a spreadsheet has turned into numbers or dates', async () => {
    await service.runImport(
      await imported(['1-2', 'MAR-10', 'Dec3', '4-5', '5-4', '7-Jun'].map((SKU) => ({ SKU }))),
    )
    const found = async (text: string) =>
      (await read(text)).previewed.map(({ existing }) => existing?.sku ?? null)
    const dates = ['01-Feb', '2-Jan', '10-Mar', '3-Dec', '4-May', '7-Jun', '9-Sep', '2-1']
    // 01-Feb and 2-Jan both lead to 1-2, one with the day first and one with the month first.
    // 4-May could be 4-5 or 5-4, and as the store has both, neither is chosen. 7-Jun is a code in
    // its own right, and 2-1 is no date, so it isn't turned round to find 1-2.
    expect(await found(`SKU,Price\n${dates.map((date) => `${date},12`).join('\n')}`)).toEqual([
      ...['1-2', '1-2', 'MAR-10', 'Dec3', null, '7-Jun', null, null],
    ])
    await service.runImport(
      await imported(['04-2345', '12-50', '5-2061', '05-61', '06-1234'].map((SKU) => ({ SKU }))),
    )
    // Here the second part is a year, of which the spreadsheet shows two digits: 04-2345 becomes
    // Apr-45. May-61 fits both 5-2061 and 05-61 and finds nothing. Nor does Jun-34 find 06-1234, a
    // year before those that spreadsheets keep as dates.
    expect(await found('SKU,Price\nApr-45,12\nDec-50,12\nMay-61,12\nJun-34,12')).toEqual([
      ...['04-2345', '12-50', null, null],
    ])
    await service.runImport(await imported(['7E10', '12e3', '5E4', '50E3'].map((SKU) => ({ SKU }))))
    // A code with an E between digits is read as a number. 12e3 is 12000 and comes back as
    // 1.20E+04. 5E4 and 50E3 are both 50000, so that value could mean either and finds neither.
    expect(await found('SKU,Price\n7.00E+10,12\n1.20E+04,12\n5.00E+04,12\n8.00E+10,12')).toEqual([
      ...['7E10', '12e3', null, null],
    ])
    // Another product may well be called so.
    expect(await found('SKU,Item,Price\n01-Feb,Thing 1,12\n10-Mar,Calendar,12')).toEqual(['1-2', null])
    await service.runImport(
      await imported([
        { SKU: '08-09', 'Product Name': 'Soap' },
        { SKU: '09-08', 'Product Name': 'Tea' },
      ]),
    )
    // 9-Aug and 8-Sep can each come from 08-09 or 09-08, depending on which part is the day. The
    // product name settles it, which it couldn't for two codes alone. Rice has the name of neither
    // and is taken for something new.
    expect(await found('SKU,Item,Price\n9-Aug,Soap,12\n8-Sep,Tea,12\n08-Sep,Rice,12')).toEqual([
      ...['08-09', '09-08', null],
    ])
  })

  test('finds goods by their names where a list has no codes', async () => {
    // Takes the column of names for the SKU, as someone would whose list has no codes. The preview
    // is made again with that mapping before it is used.
    const withNamesAsCodes = async (text: string) => {
      const run = await read(text)
      const mappings = changeMapping(run.mappings, 'sku', 'Item', run.file)
      const { rows } = await reading.readImport(
        { ...run, mappings },
        await reading.readStoreCatalogue(shop.id),
      )
      return { ...run, mappings, previewed: rows }
    }
    await service.runImport(await imported([{ SKU: 'LED9', 'Product Name': 'LED bulb' }]))
    const list = (price: number) => `Item,Variant Name,Category,Qty,Buying,Selling,Product Group
LED bulb,,Bakery,7,4,${price},
Cable tie,100mm,Bakery,5,2,${price},Cable tie
Cable tie,200mm,Bakery,5,3,${price},Cable tie
Fuse,,Bakery,9,1,${price},
`
    // LED bulb is found by its name and keeps its own code LED9. The others are new and get their
    // names as codes, to which the size is added where a name covers two of them, as in "Cable tie
    // 100mm".
    await service.runImport({ ...(await withNamesAsCodes(list(20))), actions: overwrite })
    const codes = ['Cable tie 100mm', 'Cable tie 200mm', 'Fuse', 'LED9']
    expect((await variants()).map(({ sku, price }) => [sku, price])).toEqual(codes.map((sku) => [sku, 20]))
    const { failures } = await service.runImport({
      ...(await withNamesAsCodes(list(30))),
      actions: overwrite,
    })
    // The second list has to meet the goods under the codes that the first one made up. No
    // failures and the same four codes show that it neither adds nor mistakes any.
    expect(failures).toEqual([])
    expect((await variants()).map(({ sku, price }) => [sku, price])).toEqual(codes.map((sku) => [sku, 30]))
    // Another list tells the size of what has one only.
    const sized = 'Item,Variant Name,Category,Qty,Buying,Selling\nFuse,5A,Bakery,9,1,40\n'
    // Adding the size here would give "Fuse 5A", a code that the store doesn't have. As the stored
    // Fuse has a single size, the row is taken for that one, and the price of 40 arrives there.
    await service.runImport({ ...(await withNamesAsCodes(sized)), actions: overwrite })
    expect((await variants()).flatMap(({ sku, price }) => (price === 40 ? sku : []))).toEqual(['Fuse'])
    // As a word processor writes it, above the sums.
    const typed =
      'Item,Category,Qty,Buying,Selling\nLED\u00a0 bulb,Bakery,7,4,50\nTotal excl. VAT,Bakery,7,4,50\n'
    // The name has a no-break space followed by an ordinary one, and still finds "LED bulb". The
    // line with the total has a name, a category and prices like goods, but must not become a
    // product.
    const { previewed } = await withNamesAsCodes(typed)
    expect(previewed.map(({ existing, problem }) => existing?.sku ?? problem)).toEqual([
      'LED9',
      expect.stringContaining('sums of the list'),
    ])
    // The list with the total was only previewed, so this counts what the imports before it left:
    // still four variants, none of them added for the size 5A.
    expect(await variants()).toHaveLength(codes.length)
  })

  test('ends, moves and prolongs sales by the next list, and leaves those of the same dates alone', async () => {
    const list = (price: number | string, from: string, until: string) =>
      imported([
        { 'Online Sale Price': price, 'Date sale price starts': from, 'Date sale price ends': until },
      ])
    // Imports the list and returns what its preview had found. The changes are those against the
    // store before this call, so calling it twice with the same values tells whether the first
    // call was stored in full.
    const changesOf = async (...cells: Parameters<typeof list>) => {
      const run = await list(...cells)
      await service.runImport({ ...run, actions: overwrite })
      return run.previewed[0]?.changedFields
    }
    const sales = () =>
      backend.database.query(
        `select p.online_sale_price::float8 as now, s.price::float8 as planned, s.ends_at::date::text as until
         from products p left join app.sale_periods s on s.product_id = p.id where p.store_id = $1`,
        [shop.id],
      )
    await changesOf(6, '2098-01-01', '2098-01-31')
    expect(await changesOf(6, '2098-01-01', '2098-01-31')).toEqual([])
    // Empty cells leave the planned sale alone, whereas the 0 in the next call ends it. The period
    // is gone afterwards, and the price is stored as 0.
    expect(await changesOf('', '', '')).toEqual([])
    expect(await changesOf(0, '', '')).toEqual(['online_sale_price'])
    expect(await sales()).toEqual([{ now: 0, planned: null, until: null }])

    await changesOf(6, '', '2098-01-31')
    expect(await changesOf(6, '2020-01-01', '2098-02-14')).toEqual(['online_sale_price'])
    // The end is stored as the day after the last one, so a sale until 14 February has 15 February
    // here. An end date in a list is thus still a day of the sale.
    expect(await sales()).toEqual([{ now: 6, planned: 6, until: '2098-02-15' }])
    // The inventory's own export has no dates.
    const plainList = await imported([{ 'Online Sale Price': 6 }])
    expect(plainList.previewed[0]?.changedFields).toEqual([])
    // Dates that have passed end the running sale. The same list once more finds nothing to
    // change, although the price of 6 in it is no longer in the store.
    expect(await changesOf(6, '2020-01-01', '2020-01-31')).toEqual(['online_sale_price'])
    expect(await changesOf(6, '2020-01-01', '2020-01-31')).toEqual([])
    expect(await sales()).toEqual([{ now: null, planned: null, until: null }])
  })

  test('asks which day a date is, unless another one of the file tells', async () => {
    const issuesOf = ({ file, mappings }: ImportRun) =>
      validateMapping(file, mappings)
        .filter(isBlocking)
        .map(({ message }) => message)
    const sale = (from: string, until: string) => ({
      'Online Sale Price': 6,
      'Special Price From Date': from,
      'Special Price To Date': until,
    })
    // 1/2/20 alone could be January or February. The 30 in 11/30/25 can't be a month, so the whole
    // file has the month first and nobody needs to be asked.
    const clear = await imported([sale('1/2/20', ''), sale('11/30/25 0:00', '12/31/98 0:00')])
    expect(issuesOf(clear)).toEqual([])
    // 1/2/20 becomes 2 January and the year 98 becomes 2098. The start keeps its time of 0:00,
    // while the end drops it, so the sale lasts through its last day.
    expect(clear.previewed.map(({ record }) => record.sale_period)).toEqual([
      '2020-01-02/',
      '2025-11-30 00:00/2098-12-31',
    ])
    const unclear = await imported([sale('1/2/20', '3/4/98')])
    // None of the numbers here is above 12, so both readings are possible and the import stays
    // blocked. The answer is given with the file as dateOrder, and with "day" the same cells are
    // read as 1 February and 3 April.
    expect(issuesOf(unclear)).toEqual([expect.stringContaining('"1/2/20" can be read in two ways')])
    const file = { ...unclear.file, dateOrder: 'day' as const }
    expect(issuesOf({ ...unclear, file })).toEqual([])
    const { rows } = await reading.readImport({ ...unclear, file }, await reading.readStoreCatalogue(shop.id))
    expect(rows[0]?.record.sale_period).toBe('2020-02-01/2098-04-03')
  })

  test('keeps the sale of a product whose SKU a later row repeats without one', async () => {
    const rows = () =>
      imported([
        { SKU: 'A', 'Online Sale Price': 6 },
        { SKU: 'A', 'Online Sale Price': '' },
      ])
    await service.runImport(await rows())
    // No change in the first row means that its sale of 6 was stored, although the second row has
    // the same SKU and an empty cell. What the second row reports is left open; the matcher
    // accepts any value but null and undefined.
    expect((await rows()).previewed.map(({ changedFields }) => changedFields)).toEqual([
      [],
      expect.anything(),
    ])
  })

  test('sells no size online at the sale price of another', async () => {
    // Asks for what a customer would pay online, worked out by the database from the normal, the
    // online and the sale price. Comparing the stored columns would not show that a sale price of
    // one size has reached another.
    const online = async () => {
      const rows = await backend.database.query(
        `select app.online_price(price, online_price, online_sale_price)::float8 as price from inventory_view
         where store_id = $1 order by sku`,
        [shop.id],
      )
      return rows.map(({ price }) => price)
    }
    const sizes = (small: number, large: number | '') =>
      imported([
        { 'Product Group': 'Tea', Price: 10, 'Online Sale Price': small },
        { 'Product Group': 'Tea', Price: 30, 'Online Sale Price': large },
      ])
    // The sale price belongs to the product, so storing the 9 of the small size would sell the
    // large one, whose price is 30, at 9 as well. It is left out, and also in the next call, where
    // the sizes have different sale prices. Only when both say 9 does it apply.
    await service.runImport(await sizes(9, ''))
    expect(await online()).toEqual([10, 30])
    await service.runImport({ ...(await sizes(9, 25)), actions: overwrite })
    expect(await online()).toEqual([10, 30])
    await service.runImport({ ...(await sizes(9, 9)), actions: overwrite })
    expect(await online()).toEqual([9, 9])
    // Such a column is both the price and the sale price.
    const prices = await read('SKU,Sale Price\nT-2,32\nT-1,12')
    await service.runImport({ ...prices, actions: overwrite })
    expect(await online()).toEqual([12, 32])
    // The first list names T-1 alone, and nothing is lost. The second also names T-2 with an empty
    // cell, so the two sizes disagree about the sale and the preview says that a price is dropped.
    // Either way T-1 sells at the price of its row and T-2 stays at 32.
    for (const [price, others, losesPrice] of [
      [11, '', false],
      [10, '\nT-2,', true],
    ]) {
      const one = await read(`SKU,Sale Price\nT-1,${price}${others}`)
      expect(one.previewed[0]).toMatchObject({ losesPrice })
      await service.runImport({ ...one, actions: overwrite })
      expect(await online()).toEqual([price, 32])
    }
  })

  test('takes a sale price that is the normal one for none, so that a new price counts online', async () => {
    const price = (sale: number) => imported([{ Price: 8, 'Online Sale Price': sale }])
    await service.runImport(await price(6))
    await service.runImport({ ...(await price(8)), actions: overwrite })
    const onceRaised =
      'select app.online_price(20, online_price, online_sale_price)::float8 as price from products where store_id = $1'
    // The stored values are put into the price function with a normal price of 20. Had the 8 been
    // kept as a sale price, or the 6 from before, the result would be that number and a raised
    // price would have no effect online.
    expect(await backend.database.query(onceRaised, [shop.id])).toEqual([{ price: 20 }])
  })

  test('tells of a sale that an empty cell leaves on, and ends it with 0', async () => {
    const price = (price: number, sale: number | '') =>
      imported([{ Price: price, 'Online Sale Price': sale }])
    await service.runImport(await price(8, 6))
    const raised = await price(9, '')
    // The sale of 6 is in the store and the new list has an empty cell for it, so the sale goes on
    // beside the raised price. This list is only previewed; the one with 0 is what ends the sale.
    expect(raised.previewed.map(staysOnSale)).toEqual([true])
    await service.runImport({ ...(await price(9, 0)), actions: overwrite })
    expect((await price(9, '')).previewed.map(staysOnSale)).toEqual([false])
  })

  test('tells of a product that keeps its online price when the other is raised', async () => {
    await service.runImport(await imported([{ 'Online Price': 9 }, {}]))
    const isTold = async (text: string) => (await read(text)).previewed.map(keepsOnlinePrice)
    // Thing 1 has an online price of 9 that this list doesn't mention, so raising the price to 12
    // changes nothing online. Thing 2 has none and simply follows. A column that brings a new
    // online price, as in the next line, takes the reason for the hint away.
    expect(await isTold('SKU,Price\nT-1,12\nT-2,12')).toEqual([true, false])
    expect(await isTold('SKU,Price,Online Price\nT-1,12,11\nT-2,12,')).toEqual([false, false])
  })

  test('tells of a new size that would be sold online at the price of the others', async () => {
    const size = (name: string, price: number) => ({
      'Product Group': 'Tea',
      'Variant Name': name,
      Price: price,
    })
    await service.runImport(await imported([{ ...size('S', 10), 'Online Price': 9 }]))
    // The online price of 9 belongs to the product and would hold for each size. M costs 10 like
    // the stored size, so 9 suits it. L at 90 would be sold online for 9 and is pointed out; S is
    // not new.
    const { previewed } = await imported([size('S', 12), size('M', 10), size('L', 90)])
    expect(previewed.map(({ isSoldForOther }) => isSoldForOther)).toEqual([false, false, true])
  })

  test('keeps the online price of a product whose sizes come with different ones', async () => {
    const sizes = (small: number, large: number) =>
      imported([
        { 'Product Group': 'Tea', 'Online Price': small },
        { 'Product Group': 'Tea', 'Online Price': large },
      ])
    await service.runImport(await sizes(50, 50))
    // In both cases the two sizes disagree, and the product can hold one online price only. The
    // preview says that a price is lost and the stored 50 stays, also when one of the rows asks
    // for 0.
    for (const [small, large] of [
      [60, 50],
      [0, 50],
    ] as const) {
      const update = await sizes(small, large)
      expect(update.previewed.some(({ losesPrice }) => losesPrice)).toBe(true)
      await service.runImport({ ...update, actions: overwrite })
      expect((await reading.readStoreCatalogue(shop.id)).items[0]).toMatchObject({ online_price: 50 })
    }
  })

  test('changes products that it groups, and the store does not, each for itself', async () => {
    const polos = [
      { 'Product Name': 'Polo', SKU: 'P-S', Brand: 'Acme', 'Online Sale Price': 8 },
      { 'Product Name': 'Polo', SKU: 'P-M', Brand: 'Acme', 'Online Sale Price': 9 },
    ]
    await service.runImport(await imported(polos))
    const grouped = polos.map((polo) => ({ ...polo, Brand: 'Bolt', 'Product Group': 'Polo' }))
    const run = await imported(grouped)
    // Within one stored product a change of brand is noted at its first row. These are two
    // products in the store, and the group exists in the file alone, so each row has to carry the
    // change for its own.
    expect(run.previewed.map(({ changedFields }) => changedFields)).toEqual([['brand'], ['brand']])
    await service.runImport({ ...run, actions: overwrite })
    expect(
      await backend.database.query(
        'select brand, online_sale_price::float as price from products where store_id = $1 order by price',
        [shop.id],
      ),
    ).toEqual([
      { brand: 'Bolt', price: 8 },
      { brand: 'Bolt', price: 9 },
    ])
  })

  test('changes each product where sizes of one group are products of their own', async () => {
    const sizes = ['S', 'M', 'L'].map((size) => ({
      'Product Name': 'Tee',
      'Variant Name': size,
      'Online Price': 12,
    }))
    await service.runImport(await imported(sizes))
    // The same rows come back with a group that they didn't have before. The new online price must
    // reach all three products and not just that of the first row.
    const run = await imported(sizes.map((row) => ({ ...row, 'Product Group': 'Tee', 'Online Price': 15 })))
    await service.runImport({ ...run, actions: overwrite })
    expect(
      await backend.database.query('select online_price::float as price from products where store_id = $1', [
        shop.id,
      ]),
    ).toEqual([{ price: 15 }, { price: 15 }, { price: 15 }])
  })

  test('leaves the colours of sizes alone where it names the sizes only', async () => {
    const names = ['Red / S', 'Blue / S', 'Green / S']
    await service.runImport(
      await imported(names.map((name) => ({ 'Product Group': 'Tee', 'Variant Name': name }))),
    )
    const { previewed } = await read('SKU,Price,Variant Name\nT-1,10,S\nT-2,12,S\nT-3,10,Lime / S')
    // "S" is the end of "Red / S" and says nothing against the colour, so it is no new name. "Lime
    // / S" does name a colour, and another one. "One size" below is no name for a size either and
    // changes nothing.
    expect(previewed.map(({ changedFields }) => changedFields)).toEqual([[], ['price'], ['variant_name']])
    const { previewed: alike } = await read('SKU,Price,Variant Name\nT-1,10,One size\nT-2,10,One size')
    expect(alike.map(({ changedFields }) => changedFields)).toEqual([[], []])
  })

  test('adds a new size to the product that has the others, or where each is one of its own, as another', async () => {
    // A code such as "Tee-XL" holds the whole row: the first three characters are the product and
    // what follows the hyphen is the size.
    const rows = (...codes: string[]) =>
      codes.map((SKU) => ({ 'Product Name': SKU.slice(0, 3), SKU, 'Variant Name': SKU.slice(4) }))
    const grouped = (...codes: string[]) =>
      imported(rows(...codes).map((row) => ({ ...row, 'Product Group': row['Product Name'] })))
    await service.runImport(await imported(rows('Tee-S', 'Tee-M')))
    await service.runImport(await grouped('Cap-S', 'Cap-M'))
    // The same kind of list meets two ways of storing sizes. The cap is one product with several
    // variants, and its new size joins them. Each size of Tee is a product of its own, so L and XL
    // become products as well instead of forming a group beside them.
    await service.runImport(await grouped('Tee-S', 'Tee-M', 'Tee-L', 'Tee-XL', 'Cap-S', 'Cap-L'))
    const sizes = await backend.database.query(
      `select string_agg(v.name, ' ' order by v.name) as names from product_variants v join products p on p.id = v.product_id
       where v.store_id = $1 group by p.id, p.name order by p.name, names`,
      [shop.id],
    )
    expect(sizes.map(({ names }) => names)).toEqual(['L M S', 'L', 'M', 'S', 'XL'])

    // The same for a size that is refused and comes back in the report.
    const run = await imported(
      ['S', 'M', 'XXL'].map((size) => ({
        ...{ 'Product Group': 'Tee', 'Product Name': 'Tee', SKU: `Tee-${size}`, 'Variant Name': size },
        Price: size === 'XXL' ? 'ask' : 10,
      })),
    )
    // Only XXL with the price "ask" ends up in the report. Once corrected it arrives as a group of
    // one, without the other sizes that show how Tee is stored, and must still become a product of
    // its own: S, M, L, XL and XXL make five.
    const report = await errorCsvFile({ ...run, failures: (await service.runImport(run)).failures }).text()
    await service.runImport(await read(report.replace(',ask,', ',12,')))
    const products = await backend.database.query(
      `select 1 from products where store_id = $1 and name = 'Tee'`,
      [shop.id],
    )
    expect(products).toHaveLength(5)
  })

  // Each case gives the new rows, then the sizes of each resulting product and, for some, what the
  // stored ones have in addition. One entry in the list of products means that the rows joined the
  // stored Tee, and two that they became a product beside it.
  test.each([
    ['a size that is new', [{ 'Variant Name': 'L' }], ['L M S']],
    [
      'several, as a group of that name',
      ['L', 'XL'].map((size) => ({ 'Product Group': 'Tee', 'Variant Name': size })),
      ['L M S XL'],
    ],
    ['a size that is there', [{ 'Variant Name': 'M' }], ['M', 'M S']],
    ['no size', [{ 'Variant Name': '' }], ['Default', 'M S']],
    ['another brand', [{ 'Variant Name': 'L', Brand: 'Other' }], ['L', 'M S']],
    ['a brand where it has none', [{ 'Variant Name': 'L' }], ['L', 'M S'], { Brand: '' }],
    ['a group of another name', [{ 'Variant Name': 'L', 'Product Group': 'T-2' }], ['L', 'M S']],
    ['its price, which is less online', [{ 'Variant Name': 'L' }], ['L M S'], { 'Online Price': 9 }],
    [
      'another price than it has online',
      [{ 'Variant Name': 'L', Price: 90 }],
      ['L', 'M S'],
      { 'Online Price': 9 },
    ],
  ])('with the name of a product, and %s', async (_, rows: Cells[], expected, stored: Cells = {}) => {
    const tee = { 'Product Name': 'Tee', Brand: 'Acme' }
    const sizes = ['S', 'M'].map((size) => ({
      ...{ ...tee, 'Product Group': 'Tee', 'Variant Name': size },
      ...stored,
    }))
    await service.runImport(await imported(sizes))
    const run = await imported(rows.map((row, at) => ({ ...tee, SKU: `N-${at}`, ...row })))
    // The preview has to say beforehand what the import will do. The rows either join by name or
    // are marked as namesakes, and which of the two follows from the number of products expected.
    expect(run.previewed.every(joinsByName)).toBe(expected.length === 1)
    expect(run.previewed.every(({ isNamesake }) => isNamesake)).toBe(expected.length > 1)
    await service.runImport(run)
    const products = await backend.database.query(
      `select string_agg(name, ' ' order by name) as names from product_variants where store_id = $1
       group by product_id order by names`,
      [shop.id],
    )
    expect(products.map(({ names }) => names)).toEqual(expected)
  })

  test('takes an online price that is the base price of every size for none', async () => {
    const sizes = (small: number, large: number) =>
      imported([
        { 'Product Group': 'Tea', Price: 10, 'Online Price': small },
        { 'Product Group': 'Tea', Price: 30, 'Online Price': large },
      ])
    // With base prices of 10 and 30, an online price of 10 for both differs from the base of the
    // large size and is stored. Then 10 and 30 only repeat the base prices, so there is no
    // separate online price and 0 replaces the 10.
    for (const [small, large, stored] of [
      [10, 10, 10],
      [10, 30, 0],
    ] as const) {
      await service.runImport({ ...(await sizes(small, large)), actions: overwrite })
      expect((await reading.readStoreCatalogue(shop.id)).items[0]).toMatchObject({ online_price: stored })
    }
    expect((await sizes(10, 30)).previewed.flatMap(({ changedFields }) => changedFields)).toEqual([])
  })

  test('points out products that nothing tells from another of their name', async () => {
    const rows = ['', '', '1 kg', '2 kg', '1 kg'].map((size, at) => ({
      'Product Name': size ? 'Rice' : 'Salt',
      'Variant Name': size,
      SKU: `R-${at}`,
    }))
    const { previewed } = await imported(rows)
    // The second Salt and the second bag of 1 kg have nothing that sets them apart from an earlier
    // row. The 2 kg bag has the same name but a size of its own.
    expect(previewed.map(({ isNamesake }) => isNamesake)).toEqual([false, true, false, false, true])
    // Rice is named because its rows have sizes but come as separate products. Salt has no sizes,
    // and with a group given in the file the question doesn't arise.
    expect(namesApart(previewed)).toEqual(['Rice'])
    const grouped = await imported(rows.map((row) => ({ ...row, 'Product Group': row['Product Name'] })))
    expect(namesApart(grouped.previewed)).toEqual([])
  })

  test('points out barcodes that are fewer or more than the units counted', async () => {
    const rows = [
      ['24', '4006381333931, 4006381333948'],
      ['0', '4006381333955, 4006381333962'],
      ['2', 'PHONE-1, PHONE-2'],
      ['24', '4006381333979'],
    ].map(([stock = '', Barcode = ''], at) => ({ SKU: `C-${at}`, 'Stock Quantity': stock, Barcode }))
    // Two barcodes don't fit a count of 24, nor one of 0, so these cells probably hold something
    // else than one code per piece. Two codes for two pieces fit, and a single code may well be
    // shared by all 24.
    const { previewed } = await imported(rows)
    expect(previewed.map(hasOtherCodes)).toEqual([true, true, false, false])
  })

  test('points out cells whose codes no scanner sends as they stand there', async () => {
    const cells = [
      { Barcode: '4006381333931 / 5012345678900' },
      { GTIN: '50063813, 50063820' },
      { Barcode: '4 006381 333948', GTIN: '978-0-14-118688-7' },
      { Barcode: 'PHONE-1 / 2' },
    ]
    // The empty Barcode and GTIN come first so that each row has both columns in the same order,
    // which imported() relies on.
    const list = () => imported(cells.map((codes) => ({ Barcode: '', GTIN: '', ...codes })))
    const { previewed } = await list()
    // The first two cells hold two codes each, which no single scan would match. Spaces and
    // hyphens within one number are only a way of writing it, and "PHONE-1 / 2" is not a pair of
    // barcodes in spite of its slash.
    expect(previewed.map(hasJoinedCodes)).toEqual([true, true, false, false])
    await service.runImport(await list())
    expect((await list()).previewed.some(hasJoinedCodes)).toBe(false)
  })

  test('points out prices near or below the cost, unless they are already so', async () => {
    const priced = (Price: number, Cost: number) => imported([{ SKU: 'CASE', Price, 'Cost Price': Cost }])
    const isTold = async (run: ReturnType<typeof priced>) => (await run).previewed[0]?.isSoldAtCost
    expect(await isTold(priced(70, 43))).toBe(false)
    expect(await isTold(priced(70, 70))).toBe(true)
    expect(await isTold(priced(70, 258))).toBe(true)
    await service.runImport(await priced(70, 258))
    // The same numbers as above, but now they are what the store already has, and the hint would
    // tell nothing new.
    expect(await isTold(priced(70, 258))).toBe(false)
    // The empty cost cell leaves the stored cost of 258 in force, and the new price of 80 is
    // compared with that.
    expect(await isTold(imported([{ SKU: 'CASE', Price: 80, 'Cost Price': '' }]))).toBe(true)
    // A supplier's list, whose prices were taken for the store's.
    await service.runImport(await imported([{ SKU: 'CUP', Price: 90, 'Cost Price': 40 }]))
    const told = (price: number) => isTold(read(`Item No,Price\nCUP,${price}`))
    // The stored cost is 40. A price of 40 or 42 looks like what a supplier charges, although 42
    // is still above the cost; 60 leaves enough between them.
    expect(await Promise.all([40, 42, 60].map(told))).toEqual([true, true, false])
  })

  test('points out barcodes that another product has, in the store or in the file', async () => {
    const codes = (...barcodes: string[]) => imported(barcodes.map((Barcode) => ({ Barcode })))
    await service.runImport(await codes('40063813', '50063813'))
    const { previewed } = await codes('40063813', '40063813', '60063813', '60063813')
    // Row 1 has its own code. Row 2 has the one that Thing 1 has in the store, and row 4 the one
    // that row 3 brought in this file. The first row with a new code is its owner and isn't
    // marked.
    expect(previewed.map(({ codeOwner }) => codeOwner)).toEqual([null, 'Thing 1', null, 'Thing 3'])
    const list = await read(
      'SKU,Item,GTIN,Price\nS-1,Thing of a supplier,50063813,12\nS-2,Other,n/a,12\nS-3,Third,n/a,12',
    )
    expect(list.previewed.map(({ codeOwner }) => codeOwner)).toEqual(['Thing 2', null, null])
  })

  test('points out counts, codes and sizes that suppliers and spreadsheets have changed', async () => {
    const shirt = { 'Product Group': 'shirt', 'Product Name': 'Shirt', Price: 5, 'Cost Price': 2 }
    const blue = { ...shirt, SKU: 'S-BLUE', 'Variant Name': 'Blue', Barcode: '50063813', 'Stock Quantity': 3 }
    await service.runImport(
      await imported([blue, { ...blue, SKU: 'S-RED', 'Variant Name': 'Red', Barcode: '' }]),
    )
    const { previewed } = await imported([
      blue,
      { ...blue, 'Stock Quantity': 4 },
      { ...blue, 'Variant Name': 'Navy' },
      { ...blue, SKU: '778', 'Variant Name': 'BLU' },
      { ...blue, SKU: '779', 'Variant Name': 'Red / 03-Apr', Barcode: '' },
    ])
    // Row 2 repeats row 1 with another count and nothing else, as when the same goods are counted
    // twice. A row with another name or SKU is not such a repetition.
    expect(previewed.map(isCountedAgain)).toEqual([false, true, false, false, false])
    expect(previewed.map(({ codeOwner }) => codeOwner)).toEqual([null, null, null, 'Shirt Blue', null])
    expect(previewed.map(hasDateForSize)).toEqual([false, false, false, false, true])

    const ink = { ...shirt, 'Product Group': 'ink', 'Product Name': 'Ink', 'Stock Quantity': 1 }
    const inks = ['Black', 'Red', 'black', '', ''].map((colour, at) => ({
      ...ink,
      SKU: `I${at}`,
      'Variant Name': colour,
    }))
    // Names are compared without regard to case, so "black" meets "Black". The two inks without a
    // colour can't be told apart either and are named by the product alone.
    expect(sizesNamedAlike((await imported(inks)).previewed)).toEqual(['Ink black', 'Ink'])

    const list = await read('SKU,Item,Size,Price\n50063813,Hemd,blau,6')
    // The SKU column holds the barcode of the blue shirt, which is how it is found. Name and size
    // come in the words of the supplier and don't replace those of the store.
    expect(list.previewed.map(({ changedFields }) => changedFields)).toEqual([['price']])
  })

  test('leaves sold what is sold between the preview and the run', async () => {
    await service.runImport(await imported([{ 'Stock Quantity': 5, Brand: 'Acme' }]))
    const update = await imported([{ 'Stock Quantity': 5, Brand: 'Loom' }])
    await backend.database.query('update inventory_tracking set stock = 4 where store_id = $1', [shop.id])
    await service.runImport({ ...update, actions: overwrite })
    // At the preview the count of 5 agreed with the stock, so the row has no change of stock to
    // write. The sale stays, and the new brand still goes in.
    expect((await reading.readStoreCatalogue(shop.id)).items).toMatchObject([{ brand: 'Loom', stock: 4 }])
  })

  test('a correction mends its own product, and never writes over another by its SKU', async () => {
    await service.runImport(await imported([{ SKU: 'LAMP' }, { SKU: 'MUG' }]))
    const run = await imported([
      { SKU: '', 'Product Name': 'Shed' },
      { SKU: 'MUG', Price: 'ask' },
    ])
    const fixes = new Map<number, RowFixes>([
      [1, new Map([['sku', 'lamp']])],
      [2, new Map([['price', '12']])],
    ])
    // Undecided rows would be overwritten here, which lets row 2 mend the product that its SKU
    // found in the preview. Row 1 had no SKU then and matched nothing; the corrected "lamp"
    // belongs to another product, so it is refused as a duplicate instead of changing that one.
    const { failures } = await service.runImport({ ...run, fixes, undecided: 'overwrite' })
    expect(failures).toMatchObject([{ row: 1, reason: "Duplicate SKU 'lamp' already exists" }])
    expect((await variants()).map(({ name, price }) => `${name} ${price}`)).toEqual([
      'Thing 1 / Default 10',
      'Thing 2 / Default 12',
    ])
  })

  // A new name is taken over by default when the row is otherwise complete. An empty price, stock
  // or threshold makes skipping the default, and the user has to decide.
  test.each<[Cells, ConflictAction]>([
    [{}, 'overwrite'],
    [{ Price: '' }, 'skip'],
    [{ 'Stock Quantity': '' }, 'skip'],
    [{ 'Low Stock Threshold': '' }, 'skip'],
  ])('a new name with %j is by default to %s', async (cells, action) => {
    const stored = { 'Stock Quantity': 5, 'Low Stock Threshold': 2 }
    await service.runImport(await imported([stored]))
    const { previewed } = await imported([{ ...stored, 'Product Name': 'Renamed', ...cells }])
    expect(previewed.map(defaultAction)).toEqual([action])
  })

  test('finds goods and leaves their codes alone where a spreadsheet dropped leading zeros', async () => {
    const stored = { SKU: '0071', Barcode: '041570054468', GTIN: '041570054468' }
    await service.runImport(await imported([stored]))
    const cells = { SKU: '71', Barcode: '41570054468', GTIN: '41570054468', Price: 12 }
    const other = { ...cells, Barcode: '', GTIN: '' }
    const rows = [cells, { ...other, 'Product Name': 'New' }, { ...other, 'Product Name': '' }]
    const { previewed } = await imported(rows)
    // The first row lacks the zeros in all its codes, and its barcode confirms the product. Only
    // the price is a change, so the shorter codes don't replace the stored ones. The other two
    // rows have the same short SKU but nothing that confirms it.
    expect(previewed.map(({ existing, changedFields }) => [existing?.sku, changedFields])).toEqual([
      ['0071', ['price']],
      [undefined, []],
      [undefined, []],
    ])
    expect((await read('SKU,Price\n71,12')).previewed[0]?.existing?.sku).toBe('0071')
    // This file kept its zeros, so its 71 is another product.
    expect((await read('SKU,Price\n0071,12\n71,9')).previewed[1]?.existing).toBeNull()
    // The zeros may come back with the next list.
    await service.runImport(await imported([{ 'Product Name': 'Mug', SKU: '85' }]))
    const { previewed: complete } = await imported([
      { 'Product Name': 'Mug', SKU: '0085' },
      { 'Product Name': 'Pot', SKU: '00085' },
    ])
    // Mug has the name that belongs to the stored 85, so the longer code is taken for the same
    // one. Pot has a similar code but another name and finds nothing.
    expect(complete.map(({ existing }) => existing?.sku)).toEqual(['85', undefined])
    // The barcode tells that a product was renamed in the spreadsheet.
    await service.runImport(await imported([{ SKU: '0061', Barcode: '6001000000063' }]))
    const { previewed: renamed } = await imported([
      { 'Product Name': 'Earl Grey', SKU: '61', Barcode: '6001000000063' },
    ])
    expect(renamed.map(({ existing, changedFields }) => [existing?.sku, changedFields])).toEqual([
      ['0061', ['name']],
    ])
    // So does what the list calls its EAN. Without either, the preview asks.
    await service.runImport(await imported([{ SKU: '0062', GTIN: '5012340001529' }]))
    const { previewed: asked } = await imported([
      { 'Product Name': 'Assam', SKU: '62', GTIN: '5012340001529' },
      { 'Product Name': 'Ceylon', SKU: '061' },
      { 'Product Name': 'Oolong', SKU: '63' },
    ])
    // Assam is confirmed by its GTIN. Ceylon has neither the name nor a barcode of 0061, so it
    // isn't matched, but the code that it may stand for is passed on for the question. Nothing in
    // the store is like 63.
    expect(asked.map(({ existing, skuWithZeros }) => [existing?.sku, skuWithZeros])).toEqual([
      ['0062', null],
      [undefined, '0061'],
      [undefined, null],
    ])
  })

  test('finds goods by the barcodes that a list has in place of SKUs, where only one has them', async () => {
    const [own, shared] = ['6001000000063', '6001000000070']
    await service.runImport(
      await imported([
        { SKU: 'A', Barcode: own },
        { SKU: 'B', Barcode: shared },
        { SKU: 'C', Barcode: shared },
      ]),
    )
    // The SKU column holds barcodes and the name is new, so the barcode is all there is to go by.
    // It finds A, which alone has its code, but can't choose between B and C, and the row becomes
    // a problem.
    const { previewed } = await imported(
      [own, shared].map((code) => ({ 'Product Name': 'New', SKU: code, Barcode: code, 'Stock Quantity': 3 })),
    )
    expect(previewed.map(({ existing, problem }) => existing?.sku ?? problem)).toEqual([
      'A',
      expect.stringContaining('Several of your products have this code'),
    ])
    // A supplier has names of its own, and a spreadsheet has dropped a zero.
    await service.runImport(await imported([{ SKU: 'D', Barcode: '0745110120018' }]))
    // The store's first list called its barcodes EAN.
    await service.runImport(await imported([{ SKU: 'E', GTIN: '5012340001529' }]))
    await service.runImport(await imported([{ SKU: 'F', Barcode: '9780141186887' }]))
    // Some write them for people to read.
    const list = await read(
      `SKU,Item,Price\n${own},TEA 50S,12\n745110120018,CAPS 21S,12\n5 012340 001529,BULB 9W,12\n978-0-14-118688-7,NOVEL,12`,
    )
    expect(list.previewed.map(({ existing, changedFields }) => [existing?.sku, changedFields])).toEqual([
      ['A', ['price']],
      ['D', ['price']],
      ['E', ['price']],
      ['F', ['price']],
    ])
    // Older lists have a book under a number of ten characters.
    await service.runImport(await imported([{ SKU: 'G', Barcode: '080442957X' }]))
    const books = await read('SKU,Title,Price\n9780804429573,FAUST,12\n0-14-118688-7,NOVEL,12')
    // A book number of ten characters and one of thirteen name the same book: 978 is put in front
    // and the check digit is worked out anew. It works both ways, from the long number to the
    // stored short one of G and from the short number to the stored long one of F.
    expect(books.previewed.map(({ existing }) => existing?.sku)).toEqual(['G', 'F'])
    // Its column of barcodes is proposed for those of the products too, and it has goods that this store doesn't sell.
    const wholesale = await read(
      `Code,Barcode,Name,Category,Cost,RRP\nW1,${own},TEA 50S,Bakery,5,12\nW2,6001000000094,JAM,Bakery,5,12\nW3,${shared},RIESLING,Bakery,5,12`,
    )
    const mappings = changeMapping(wholesale.mappings, 'sku', 'Barcode', wholesale.file)
    const catalogue = await reading.readStoreCatalogue(shop.id)
    const isKnown = (sku: string) => sku === own
    expect(validateMapping(wholesale.file, mappings, isKnown).filter(isBlocking)).toEqual([])
    // W1 is found by its code, W2 is not in the store and W3 has the code that two products share.
    // Only the first has changes, and its name in the supplier's spelling is not among them.
    const { rows } = await reading.readImport({ ...wholesale, mappings }, catalogue)
    expect(rows.map(({ changedFields, problem }) => [changedFields, problem])).toEqual([
      [['price', 'cost_price'], null],
      [[], expect.stringContaining('no product with this code')],
      [[], expect.stringContaining('Several of your products have this code')],
    ])
    // Nothing is wrong with what the store doesn't sell.
    const everyRow = new Set(rows.map(({ number }) => number))
    expect(computeImportSummary(rows, everyRow, new Map())).toMatchObject({
      notSold: 1,
      ambiguous: 1,
      willFail: 0,
    })
    expect(rows.flatMap((row) => (row.problem ? failureOf(row, row.problem) : [])).filter(isFixable)).toEqual(
      [],
    )
  })

  // The stored code is compared at the precision that is left. 4.01E+12 is what 4006381333931
  // rounds to with three digits, so even that fits and the full code stays. 4.00639E+12 doesn't
  // fit it, and as the lost digits can't be recovered, the row gets a problem.
  test.each([
    ['4.00638E+12', ['price'], null],
    ['4,00638E+12', ['price'], null],
    ['4.01E+12', ['price'], null],
    ['4006380000000', ['price'], null],
    ['4006390000000', ['price'], 'barcode (4006390000000 has lost its last digits in a spreadsheet)'],
    [
      '4.00639E+12',
      ['price'],
      'barcode (4.00639E+12 is in scientific notation and has lost its last digits)',
    ],
  ])('a code that a spreadsheet saved as %s', async (code, changes, problem) => {
    const stored = { Barcode: '4006381333931', GTIN: '4006381333931' }
    await service.runImport(await imported([stored]))
    const { previewed } = await imported([{ Barcode: code, GTIN: '4.00638E+12', Price: 12 }])
    expect(previewed[0]).toMatchObject({
      changedFields: changes,
      problem: problem && expect.stringContaining(problem),
    })
    const { previewed: ofNewGoods } = await imported([{ SKU: 'NEW', Barcode: code }])
    // Codes that passed for stored goods are refused here, since new goods have no full code with
    // which the short one could be compared.
    expect(ofNewGoods[0]?.problem).toContain(`barcode (${code}`)
  })

  test('adds each phone to those of its kind, also where the first came alone', async () => {
    const [first = '', second = '', third = ''] = ['356938035643809', '490154203237518', '352099001761481']
    const phones: Cells[] = [
      { SKU: 'PHONE', Barcode: first, 'Stock Quantity': '' },
      { SKU: 'PHONE', Barcode: second, 'Stock Quantity': 1 },
      // The last one was sold, and a number that stands for several is none of a phone.
      { SKU: 'SOLD', Barcode: third, 'Stock Quantity': 0 },
      { SKU: 'CASE', Barcode: third, 'Stock Quantity': 5 },
    ]
    const { file, mappings } = await imported(phones.slice(0, 1))
    expect(validateMapping(file, mappings).filter(isBlocking)).toEqual([])
    // Each phone comes in a file of its own, and the file is built within the loop, so it is
    // compared with what the one before it left. PHONE ends with 2 pieces known by their codes,
    // while 0 or 5 pieces with one code go on being counted.
    for (const phone of phones) await service.runImport({ ...(await imported([phone])), actions: overwrite })
    const stocks = (await variants()).map(
      ({ sku, stock, tracking_mode }) => `${sku} ${stock} ${tracking_mode}`,
    )
    expect(stocks.sort()).toEqual(['CASE 5 quantity', 'PHONE 2 barcode', 'SOLD 0 quantity'])
  })

  test('adds phones to those that were out of stock, or counted without their IMEIs', async () => {
    const [first = '', second = '', third = ''] = ['356938035643809', '490154203237518', '352099001761481']
    // Imports one row and returns stock, tracking mode and the changes that the preview showed.
    // The preview has to mention a phone that comes without a count in one call only: the first
    // number with an empty cell.
    const import_ = async (Barcode: string, count: Cells[string]) => {
      const run = await imported([{ Barcode, 'Stock Quantity': count }])
      expect(run.previewed.filter(hasOtherCodes)).toEqual([])
      const isNamed = run.previewed.some((row) => isPhoneUncounted(row, row.existing))
      expect(isNamed).toBe(Barcode === first && count === '')
      await service.runImport({ ...run, actions: overwrite })
      const [variant] = await variants()
      return [variant?.stock, variant?.tracking_mode, run.previewed.flatMap(shownChanges)]
    }
    await import_('', 0)
    // A price list may name what was sold.
    expect((await import_(first, '')).slice(0, 2)).toEqual([0, 'quantity'])
    expect((await import_(first, 3)).slice(0, 2)).toEqual([3, 'quantity'])
    expect(await import_(first, 1)).toEqual([1, 'quantity', ['stock']])
    // The one piece in stock came with the first number as its barcode. A second number therefore
    // makes two pieces that are known by their codes, and the product changes from counting to
    // tracking. The third number only adds to that.
    expect(await import_(second, 1)).toEqual([2, 'barcode', ['stock', 'barcode']])
    expect(await import_(third, 1)).toEqual([3, 'barcode', ['barcode']])
  })

  test('takes rows that are alike but for the IMEI for phones of one product', async () => {
    const phone = { 'Product Name': 'Phone', SKU: 'PHONE', 'Stock Quantity': 1 }
    const [first = '', second = '', third = '', fourth = ''] = [
      '356938035643809',
      '490154203237518',
      '352099001761481',
      '351234098765019',
    ]
    const importJoined = async (rows: Cells[]) => {
      const run = await imported(rows)
      // Rows are joined in the file itself, before it is compared with the catalogue, so the
      // preview has to be made again from the joined file.
      const file = joinPhones(run.file, run.mappings)
      const { rows: previewed } = await reading.readImport(
        { ...run, file },
        await reading.readStoreCatalogue(shop.id),
      )
      await service.runImport({ ...run, file, previewed, actions: overwrite })
      return previewed.map(({ shownNumber, record, problem }) => [
        shownNumber,
        record.scannedBarcodes?.length,
        problem && 'left out',
      ])
    }
    const list = [
      { ...phone, Barcode: first, Line: 1 },
      { SKU: 'CASE', Barcode: '4006381333931', 'Stock Quantity': 5, Line: 2 },
      { ...phone, Barcode: "'49 015420 323751 8", Line: 3 },
      { ...phone, Barcode: third, Price: 8, Line: 4 },
    ]
    expect(await importJoined(list)).toEqual([
      [2, 2, null],
      [3, undefined, null],
      [5, 1, 'left out'],
    ])
    // The next delivery, and a count by the barcode that is printed on all of them.
    await importJoined([
      { ...phone, Barcode: second },
      { ...phone, Barcode: fourth },
    ])
    // Two of the pieces came with the first list and one more with the delivery, in which the
    // other was already known. A count of 9 under a printed barcode must not replace these three.
    await importJoined([{ ...phone, Barcode: '4006381333948', 'Stock Quantity': 9 }])
    expect((await variants()).map(({ sku, stock }) => `${sku} ${stock}`)).toEqual(['PHONE 3', 'CASE 5'])
  })

  test.each([
    ['article numbers of 15 digits', '200100300400022', 1],
    ['IMEIs that stand for several phones', '490154203237518', 6],
  ])('keeps counting goods in a list of %s', async (_, Barcode, count) => {
    await service.runImport(
      await imported([
        { Barcode: '356938035643809', 'Stock Quantity': 1 },
        { Barcode, 'Stock Quantity': count },
      ]),
    )
    // The first row alone would look like a phone with its IMEI. The second row shows that the
    // column isn't used that way, and so both rows are counted.
    expect((await variants()).map(({ tracking_mode }) => tracking_mode)).toEqual(['quantity', 'quantity'])
  })

  test('names the phones that are counted by one IMEI, for which the others of the list lose theirs', async () => {
    const phones = (count: number, other = '490154203237518') =>
      imported([
        { 'Product Name': 'Single', Barcode: '356938035643809', 'Stock Quantity': 1 },
        { 'Product Name': 'Several', Barcode: other, 'Stock Quantity': count },
      ])
    const namedIn = async (...list: Parameters<typeof phones>) =>
      phonesCountedTogether((await phones(...list)).previewed).map(({ record }) => record.name)
    // Three pieces under one IMEI can't each have it as their own, so that row is named. With a
    // count of 1 the number fits its phone, and an article number of the same length is no IMEI at
    // all.
    expect(await namedIn(3)).toEqual(['Several'])
    expect(await namedIn(1)).toEqual([])
    expect(await namedIn(3, '200100300400022')).toEqual([])
    // One that is in stock by its IMEI would lose its place to the next.
    const { previewed: counted, ...run } = await phones(3)
    await service.runImport({ ...run, previewed: counted, actions: overwrite })
    const next = await imported([
      { 'Product Name': 'Single', Barcode: '352099001761481', 'Stock Quantity': 1 },
      { 'Product Name': 'Several', Barcode: '490154203237518', 'Stock Quantity': 3 },
    ])
    // Single is now in stock, and the list brings another IMEI for it while Several is still
    // counted as 3 under one number, so the hint appears. Importing the list that is already
    // stored changes nothing and gives none.
    expect(phonesCountedTogether(next.previewed)).toHaveLength(1)
    expect(await namedIn(3)).toEqual([])
  })

  test('codes that would take the place of a counted stock are a major change', async () => {
    await service.runImport(await imported([{ 'Stock Quantity': 50 }]))
    const { previewed } = await imported([{ 'Stock Quantity': 50, Barcode: '111, 222' }])
    // The count of 50 is the same on both sides, but two codes would make it two pieces. The row
    // is therefore rated by what would happen to the stock and not by the small edit in one cell.
    expect(previewed.map(conflictTypeOf)).toEqual(['major_changes'])
  })

  test('meets the variant that has the SKU, with its pieces and the store’s own fields', async () => {
    for (const [fieldName, fieldLabel, fieldType] of [
      ['fragile', 'Fragile', 'boolean'],
      ['shelf', 'Shelf', 'number'],
    ] as const) {
      const set = await fields.setCustomFieldDefinition({
        storeId: shop.id,
        entityType: 'products',
        fieldName,
        fieldLabel,
        fieldType,
      })
      expect(set).toEqual({ ok: true })
    }
    const rows = [
      {
        SKU: 'S',
        'Product Group': 'Lamp',
        'Product Name': 'Lamp',
        Barcode: 'L1,L2',
        Fragile: 'Yes',
        Shelf: '4',
      },
      { SKU: 'M', 'Product Group': 'Lamp', 'Product Name': 'Lamp', Barcode: 'L3,L4', Fragile: '', Shelf: '' },
      { SKU: 'X', 'Product Group': '', 'Product Name': 'Box', Barcode: '', Fragile: 'perhaps', Shelf: '' },
    ]
    const first = await service.runImport(await imported(rows))
    // A value that the field can't take is refused by itself. The box is still imported, as the
    // rest of its row is in order.
    expect(first.refusals.map(({ row, reason }) => `${row} ${reason}`)).toEqual([
      '3 Fragile must be yes or no.',
    ])
    // One piece of a variant whose pieces have codes looks like a shared code.
    const [small, medium = {}, box] = rows
    const again = await imported([
      { ...small, Barcode: 'L2' },
      { ...medium, Price: 15, Barcode: 'L4, L5' },
      { ...box, Fragile: 'no' },
    ])
    const counted = 'SKU,Stock Quantity,Barcode\nS,1,\nM,2,\nX,5,\nS,1,"L1,L2"\nM,2,"L3,L4"'
    // Read before the next import, when S and M have two pieces each that are known by their
    // codes. A count of 1 for S can't be applied, with its codes or without them; 2 for M agrees,
    // and X has no codes, so its count of 5 is used.
    expect((await read(counted)).previewed.map(hasUnusedCount)).toEqual([true, false, false, true, false])
    // S names a code that it already has and changes nothing. M gets a price and a third piece,
    // and the box gets a valid answer for Fragile, which makes two imported rows.
    expect(await service.runImport({ ...again, actions: overwrite })).toMatchObject({
      imported: 2,
      skipped: 1,
    })
    expect(
      (await variants()).map(({ sku, price, stock, tracking_mode }) => [sku, price, stock, tracking_mode]),
    ).toEqual([
      ['X', 10, 0, 'quantity'],
      ['S', 10, 2, 'barcode'],
      ['M', 15, 3, 'barcode'],
    ])
  })

  test('reads dates and batches of the store’s own fields as spreadsheets save them', async () => {
    for (const [fieldName, fieldLabel, fieldType] of [
      ['expiry', 'Expiry', 'date'],
      ['batch', 'Batch', 'text'],
    ] as const) {
      await fields.setCustomFieldDefinition({
        storeId: shop.id,
        entityType: 'products',
        fieldName,
        fieldLabel,
        fieldType,
      })
    }
    const list = (...dates: string[]) => imported(dates.map((Expiry) => ({ Expiry, Batch: '0099' })))
    const sizes = await read(
      `Name,Product Group,SKU,Category,Price,Cost,Qty,Size,Expiry
Soap,Soap,S-S,Bakery,10,4,1,S,2027-05-01
Soap,Soap,S-L,Bakery,10,4,1,L,2027-09-01
Oil,Oil,O-S,Bakery,10,4,1,S,2027-05-01
Oil,Oil,O-L,Bakery,10,4,1,L,2027-05-01
Oil,Oil,O-X,Bakery,10,4,1,XL,`,
    )
    // The sizes of Soap have different dates, but the field belongs to the product and holds one.
    // The sizes of Oil agree, and an empty cell is no disagreement. Different dates on separate
    // products, as in the list below, are not uneven.
    expect(unevenCustomFields(sizes.previewed)).toEqual(['Soap'])
    const first = await list('2027-03-04', '2027-03-31')
    expect(unevenCustomFields(first.previewed)).toEqual([])
    await service.runImport(first)
    const saved = await read('SKU,Expiry,Batch\nT-1,04/03/2027,99\nT-2,30/04/2027,99')
    // 30/04 shows that the day comes first, so 04/03 is 4 March, as stored, and gives no change.
    // Batch 99 is recognised as 0099 without its zeros. Only the second date differs, 30 April
    // instead of 31 March.
    expect(saved.previewed.map(({ changedFields }) => changedFields)).toEqual([[], ['custom:expiry']])
    expect(await service.runImport({ ...saved, actions: overwrite })).toMatchObject({ refusals: [] })
    const values = await fields.getCustomFieldValues(shop.id, 'products')
    expect([...values.values()].map((one) => one.get('expiry')).sort()).toEqual(['2027-03-04', '2027-04-30'])
    // Nothing tells the day from the month.
    const unclear = await read('SKU,Expiry\nT-1,05/06/2027')
    expect((await service.runImport({ ...unclear, actions: overwrite })).refusals).toHaveLength(1)
  })
})

test('rows are written alike whether one beside them is refused or not', async () => {
  const owner = backend.client(shop.token)
  // Builds a row as the database function takes it, without the client's checks before it. The lot
  // is the first part of the SKU and is cut from the variant's name, so the same row of two lots
  // differs in its SKU alone.
  const row = (sku: string, group?: string, image?: string) => ({
    product: { name: 'Thing', image },
    group,
    variants: [{ sku, name: sku.slice(2), price: 5, cost_price: 2, stock: 3, threshold: 1 }],
    custom_fields: [],
    pictures: ['https://x.test/2.jpg'],
  })
  const goods = (lot: string) => [
    row(`${lot}-S`, 'tee', 'https://x.test/1.jpg'),
    row(`${lot}-M`, 'Tee'),
    row(`${lot}-L`, 'tee'),
  ]
  // Returns one code for each row, undefined where it was written. Errors of single rows come
  // within the answer, while a call that fails as a whole throws.
  const write = async (rows: ReturnType<typeof row>[]) => {
    const { data } = await owner
      .rpc('write_product_rows', { p_store_id: shop.id, p_rows: rows, p_is_import: true })
      .throwOnError()
    return data.map(({ error }) => error?.code)
  }
  expect(await write(goods('A'))).toEqual([undefined, undefined, undefined])
  // The fourth row repeats a SKU of the first lot and is refused with 23505, the code of Postgres
  // for a duplicate key. The three rows beside it must go in all the same.
  expect(await write([...goods('B'), row('A-S')])).toEqual([undefined, undefined, undefined, '23505'])
  // Leaves out the lot from the SKU so that the two results can be compared as they are. Besides
  // the variant it reads the stock, the product, the pictures and the amount booked, which are the
  // parts that one row writes.
  const written = (lot: string) =>
    backend.database.query(
      `select substr(v.sku, 3) as sku, v.name, v.price, v.cost_price, v.is_default, v.is_active, v.tracking_mode, v.barcode_type,
         t.stock, t.threshold, t.last_restocked, t.written_off, p.has_variants, p.is_active as sold, p.is_online_enabled, p.image,
         (select json_agg(m.url order by m.position) from product_media m where m.product_id = p.id) as pictures,
         (select sum(l.debit_amount) from journal_entries e join journal_entry_lines l on l.journal_entry_id = e.id
          where e.store_id = $1 and e.description like '%' || v.sku || '%') as booked
       from product_variants v join products p on p.id = v.product_id join inventory_tracking t on t.variant_id = v.id
       where v.store_id = $1 and v.sku like $2 || '-%' order by v.created_at`,
      [shop.id, lot],
    )
  const first = await written('A')
  // Makes sure that the first lot was found at all and came in the order of its rows. Without
  // this, two empty results would also be equal in the comparison that follows.
  expect(first.map(({ sku }) => sku)).toEqual(['S', 'M', 'L'])
  expect(await written('B')).toEqual(first)
})
