/*
 * Checks the catalogue's filtering, grouping and naming, and the inventory export, on rows that a
 * test backend really returns. The setup creates three products with four variants in one shop and
 * reads them once from `inventory_view` into `items`. All tests share that array, so those that
 * need other names, sizes or pictures spread its rows into copies instead of changing them. The
 * order of `items` matters too, since the export tests expect their rows in it.
 */
import { read, utils } from '@e965/xlsx'
import { extractText } from 'unpdf'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import type { InventoryItem } from '@/services/products/product-records'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../backend/testing/shops.ts'
import {
  type CatalogueFilter,
  getVisibleProducts,
  pictureOf,
  stockStatusOf,
  variantNameOf,
} from './catalogue.ts'
import { defaultExportFields, EXPORT_COLUMNS } from './export/export-columns.ts'
import type { ExportFilters, ExportFormat } from './export/inventory-export.ts'

let backend: TestBackend
let shop: Shop
/** By name: Bowl, Cup in two sizes, =Mug with two units of its own. */
let items: InventoryItem[]

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  // Imported here and not at the top, so that the import runs after the test app is open and the
  // shop's token is in use.
  const { setBulkRefreshSuppressed } = await import('@/services/products/product-catalog')
  const { createProductWithAllVariants } = await import('@/services/products/product-service')
  setBulkRefreshSuppressed(true)
  const price = 12.5
  // Large is in stock (9 above 5) and Small is low (3 of 5), so a stock filter can split the
  // product. The default is deliberately the second one given, and the comma in the description
  // makes the CSV quote it.
  await createProductWithAllVariants(
    { name: 'Cup', description: 'Small, fine' },
    [
      { price, sku: 'CUP-L', name: 'Large', stock: 9, threshold: 5 },
      { price, sku: 'CUP-S', name: 'Small', stock: 3, threshold: 5, is_default: true },
    ],
    shop.id,
  )
  // No stock is given, so this one counts as out of stock and, with 0 below its level of 4, as low
  // as well. The barcode begins with a zero for the scans that leave it out.
  await createProductWithAllVariants(
    { name: 'Bowl' },
    [{ price, sku: 'BWL', threshold: 4, barcode: '0602004061256' }],
    shop.id,
  )
  // A spreadsheet would take a name that begins with "=" for a formula. The stock of 2 comes from
  // the two scanned units.
  await createProductWithAllVariants(
    { name: '=Mug' },
    [{ price, sku: 'MUG', tracking_mode: 'barcode', scannedBarcodes: ['U1', 'U2'] }],
    shop.id,
  )
  // Without the `ltrim`, the place of "=Mug" would hang on how the database sorts "=". By SKU,
  // CUP-L precedes CUP-S, the reverse of the size order that the catalogue shows.
  items = await backend.database.query<InventoryItem>(
    `select * from inventory_view where store_id = $1 order by ltrim(name, '='), sku`,
    [shop.id],
  )
})
afterAll(() => backend.close())

// The first row needs the check for zero to come before the comparison, as 0 <= 0 would give
// "low". The level itself still counts as low: 5 of 5 is, 6 of 5 isn't.
test.each([
  [0, 0, 'out'],
  [0, 5, 'out'],
  [3, 5, 'low'],
  [5, 5, 'low'],
  [6, 5, 'good'],
])('%d pieces at a level of %d are "%s"', (stock, threshold, status) => {
  expect(stockStatusOf(stock, threshold)).toBe(status)
})

test('goods are found without the hyphens of their names', () => {
  const [shirt] = items.map((item) => ({ ...item, name: 'Black T-shirt' }))
  const filter: CatalogueFilter = { search: 'tshirt black', category: 'all', stock: 'all' }
  expect(getVisibleProducts(shirt ? [shirt] : [], filter, true)).toHaveLength(1)
})

// Each row has a filter, the SKUs with variants shown, and the SKUs grouped by product. "×2"
// counts the variants that passed, so "large cúp" gives a plain CUP-L. A part of a barcode such as
// "256" finds nothing, and neither does "default", because the title leaves that name out.
test.each<[Partial<CatalogueFilter>, string, string]>([
  [{}, 'BWL CUP-S CUP-L MUG', 'BWL CUP-S×2 MUG'],
  [{ search: ' cup-' }, 'CUP-S CUP-L', 'CUP-S×2'],
  [{ search: 'mug' }, 'MUG', 'MUG'],
  [{ search: 'large cúp' }, 'CUP-L', 'CUP-L'],
  // A delivery is found by scanning it, also with a scanner that leaves out the first zero.
  [{ search: '0602004061256' }, 'BWL', 'BWL'],
  [{ search: '602004061256' }, 'BWL', 'BWL'],
  [{ search: '00602004061256' }, 'BWL', 'BWL'],
  [{ search: '256' }, '', ''],
  [{ search: 'default' }, '', ''],
  [{ stock: 'low' }, 'BWL CUP-S', 'BWL CUP-S'],
  [{ stock: 'out' }, 'BWL', 'BWL'],
  // A product whose default variant doesn't pass shows one that does.
  [{ stock: 'in' }, 'CUP-L MUG', 'CUP-L MUG'],
  [{ category: 'c' }, '', ''],
])('%j leaves the variants "%s" and the products "%s"', (filter, variants, products) => {
  const show = (showVariants: boolean) =>
    getVisibleProducts(items, { search: '', category: 'all', stock: 'all', ...filter }, showVariants)
      .map((entry) => entry.item.sku + (entry.variant_count > 1 ? `×${entry.variant_count}` : ''))
      .join(' ')
  expect([show(true), show(false)]).toEqual([variants, products])
})

test('of several words, the size that they name comes first', () => {
  const sizes = ['S', 'M', 'L'].flatMap((variant_name) =>
    items.flatMap((item) => (item.sku === 'BWL' ? { ...item, name: 'Dress Lena', variant_name } : [])),
  )
  const found = getVisibleProducts(sizes, { search: 'lena l', category: 'all', stock: 'all' }, true)
  // All three match, since "Lena" holds an "l". L is named whole and moves up, while S and M keep
  // their size order.
  expect(found.map(({ item }) => item.variant_name)).toEqual(['L', 'S', 'M'])
})

test('a product has the stock of all its sizes, and a picture if only one of them has', () => {
  // Small, the default, has no picture and is inactive; Large has the picture and is active. The
  // merged entry thus has to draw on both.
  const sizes = items
    .filter(({ name }) => name === 'Cup')
    .map((item) => ({
      ...item,
      variant_image: item.is_default ? null : 'red.png',
      is_inactive: item.is_default ?? false,
    }))
  const [cup] = getVisibleProducts(sizes, { search: '', category: 'all', stock: 'all' }, false)
  // The sums are 9 + 3 = 12 pieces and 5 + 5 = 10 for the level. One active size is enough to keep
  // the product active.
  expect(cup?.item).toMatchObject({ sku: 'CUP-S', stock: 12, threshold: 10, is_inactive: false })
  expect(cup && pictureOf(cup.item)).toBe('red.png')
})

test('a product of one size shows its name, unless it has none of its own', () => {
  const nameOf = (sku: string, variant_name: string) =>
    getVisibleProducts(
      items.flatMap((item) => (item.sku === sku ? { ...item, variant_name } : [])),
      { search: '', category: 'all', stock: 'all' },
      true,
    ).map(variantNameOf)
  expect([nameOf('BWL', 'Default'), nameOf('BWL', '5 kg'), nameOf('CUP-L', 'Large')]).toEqual([
    [null],
    ['5 kg'],
    ['Large'],
  ])
})

describe('an export', () => {
  // It is never reset, so the check in the CSV test covers every export written up to then.
  const onGap = vi.fn()
  const write = async (format: ExportFormat, keys: string[]) => {
    const { runInventoryExport } = await import('./export/inventory-export.ts')
    // The columns come out in the order of `EXPORT_COLUMNS`, whatever the order of `keys`.
    const columns = EXPORT_COLUMNS.filter(({ key }) => keys.includes(key))
    return runInventoryExport({ storeId: shop.id, items, columns, format, timeZone: 'UTC', onGap })
  }

  test.each<[ExportFilters['stockFilter'], string[]]>([
    ['all', ['BWL', 'CUP-L', 'CUP-S', 'MUG']],
    ['in', ['CUP-L', 'MUG']],
    ['low', ['CUP-S']],
    ['out', ['BWL']],
  ])('takes the rows of stock "%s"', async (stockFilter, skus) => {
    const { filterExportRows } = await import('./export/inventory-export.ts')
    // Here 'low' leaves out what is at zero: Bowl is listed under 'out' alone, although the
    // catalogue's own 'low' filter shows it too.
    expect(filterExportRows(items, { categoryId: 'all', stockFilter }).map(({ sku }) => sku)).toEqual(skus)
  })

  test('as CSV brings what the catalogue lacks, and nothing that a spreadsheet would run', async () => {
    const file = await write('csv', ['name', 'price', 'description', 'barcode', 'is_online_enabled'])
    expect(file.name).toMatch(/^inventory_export_\d{4}-\d\d-\d\d\.csv$/)
    // The apostrophe before "=Mug" makes a spreadsheet read it as text. Bowl's barcode keeps its
    // first zero, and Mug's two units share one quoted cell.
    expect((await file.text()).split('\n')).toEqual([
      'Product Name,Price,Description,Barcode,Online Enabled',
      'Bowl,12.5,,0602004061256,true',
      'Cup,12.5,"Small, fine",,true',
      'Cup,12.5,"Small, fine",,true',
      `'=Mug,12.5,,"U1, U2",true`,
    ])
    expect(onGap).not.toHaveBeenCalled()
  })

  test('as JSON and as a workbook keeps numbers and texts apart', async () => {
    const keys = ['name', 'stock', 'is_online_enabled', 'online_price']
    const mug = { name: '=Mug', stock: 2, is_online_enabled: true, online_price: '' }
    expect(JSON.parse(await (await write('json', keys)).text()).at(-1)).toEqual(mug)

    const book = read(await (await write('excel', keys)).arrayBuffer())
    const sheet = book.Sheets.Inventory ?? {}
    expect(utils.sheet_to_json(sheet, { header: 1 }).slice(-1)).toEqual([['=Mug', 2, true, '']])
    // Row 1 holds the headings and the four items follow, so A5 is Mug's name. Type "s" is a
    // string, and a cell with a formula would have an "f".
    expect(sheet.A5).toMatchObject({ t: 's', v: '=Mug' })
    expect(sheet.A5).not.toHaveProperty('f')
  })

  test('as PDF has all columns, however many', async () => {
    const pages = async (keys: string[]) =>
      (await extractText(new Uint8Array(await (await write('pdf', keys)).arrayBuffer()))).text
    // Eight columns still fit on one page, while the full set below needs more than three.
    expect(await pages(Object.keys(defaultExportFields()).slice(0, 8))).toEqual([
      expect.stringContaining('Total Products: 4'),
    ])
    const all = await pages(Object.keys(defaultExportFields()))
    // A label may be broken over several lines in the PDF, so each whitespace character is
    // compared as a space.
    for (const { label } of EXPORT_COLUMNS) expect(all.join().replace(/\s/g, ' ')).toContain(label)
    expect(all.length).toBeGreaterThan(3)
    // Every page names the product, so that a page with further columns still tells whose they
    // are.
    for (const page of all) expect(page).toContain('Bowl')
  })
})
