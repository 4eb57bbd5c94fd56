/*
 * Uploads CSV text to the inventory import and compares the preview, the report and the rows that
 * end up in the database. The helpers follow the dialog's own order: choose a file, preview it,
 * and go back to the columns as often as a test needs. Preview and chooseAnother work on a dialog
 * that choose has already opened. Row numbers on the screen count the heading as row 1, so they
 * are one higher than the position among the data rows. The results are mostly read from
 * inventory_view, which has a line for each variant.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { expect, expectAccessible, openStore, signIn, test } from '../support/fixtures.ts'
import { shelve } from '../support/shop.ts'

const dialog = (page: Page) => page.getByRole('dialog', { name: 'Import Inventory' })

async function choose(page: Page, text: string): Promise<void> {
  await page.getByRole('button', { name: 'Import', exact: true }).first().click()
  // The file is made in memory and given straight to the input, so no file chooser opens and
  // nothing has to lie on the disk.
  await dialog(page)
    .locator('input[type=file]')
    .setInputFiles({ name: 'shop.csv', mimeType: 'text/csv', buffer: Buffer.from(text) })
  await expect(dialog(page)).toContainText('(shop.csv)')
}

/** People look at the preview before they press the button that has come in the place of this one. */
async function preview(page: Page): Promise<void> {
  await dialog(page).getByRole('button', { name: 'Preview Import' }).click()
  await page.waitForTimeout(500)
}

/** Goes back to the columns, takes another one for a field, and previews the import again. */
async function chooseAnother(page: Page, field: string, column: string): Promise<void> {
  // Back exists once a preview is shown, so this must follow one. An empty column takes the field
  // out of the import.
  await dialog(page).getByRole('button', { name: 'Back', exact: true }).click()
  await dialog(page).getByLabel(field, { exact: true }).selectOption(column)
  await preview(page)
}

/**
 * Two rows are good and three are not: "ask" is no price, "Sheds" is no category, and dl-1 repeats
 * DL-1 in small letters. The shared handle "towel" makes the two tea towels variants of one
 * product. On the screen Desk Lamp is row 2 and Lamp again is row 6.
 */
const MESSY = `Item,SKU,Cat,Selling Price,Cost,Qty,Handle,Option
Desk Lamp,DL-1,Home Decor,KES 2.500,1000,4,,
Tea Towel,TT-S,kitchen,300,100,9,towel,Small
Tea Towel,TT-L,kitchen,ask,150,9,towel,Large
Shed,SH-1,Sheds,90000,50000,1,,
Lamp again,dl-1,Home Decor,2500,1000,4,,
`

test('a messy file: mistakes are pointed out, mended and imported in a second pass', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/inventory')
  await choose(page, MESSY)
  await expect(dialog(page).getByLabel('Variant Name')).toHaveValue('Option')
  await preview(page)
  await expect(dialog(page)).toContainText('"KES 2.500" can be read in two ways')
  await expectAccessible(page)
  // Picks the reading in which the comma marks decimals and the point thousands, so the lamp costs
  // 2500 and not 2.5.
  await dialog(page).getByLabel('What does "KES 2.500" mean?').selectOption(',')
  await preview(page)
  await expect(dialog(page).getByLabel('Import Summary')).toContainText('3 selected rows will fail')
  await dialog(page).getByLabel('Show only rows that are left out').check()
  const failing = dialog(page).getByRole('table', { name: 'Rows of the file' }).getByRole('row')
  // Three failing rows and the heading, which is why the rows are counted from 1 below.
  await expect(failing).toHaveCount(4)
  const listed = dialog(page).getByLabel('Select all rows')
  // With the filter on, the box acts on the listed rows alone: the three failing ones are dropped
  // and 2 of 5 stay selected.
  await listed.uncheck()
  await expect(dialog(page).getByLabel('Import Summary')).toContainText('2 of 5 rows selected')
  await listed.check()
  await expect(failing.nth(1)).toContainText('price (invalid number)')
  await expect(failing.nth(2)).toContainText('Category "Sheds" does not exist')
  await expect(failing.nth(3)).toContainText('Duplicate SKU within this file')
  await expectAccessible(page)

  // The first pass writes the two good rows and keeps the other three for mending.
  await dialog(page).getByRole('button', { name: 'Import Products' }).click()
  await expect(dialog(page)).toContainText('3 rows could not be imported')
  await dialog(page).getByRole('button', { name: 'Fix 3 failed rows with AI' }).click()
  await expect(dialog(page)).toContainText('The assistant is not connected')

  // The assistant counts data rows without the heading, so its row 3 is the page's row 4, the
  // large tea towel. A flagged correction waits to be accepted.
  const price = {
    row: 3,
    field: 'price',
    original: 'ask',
    corrected: '400',
    action: 'flagged',
    reason: 'Unclear',
  }
  // Has no action, and the test never accepts it by hand, yet the shed must land in this category.
  const category = { row: 4, field: 'category_id', original: 'Sheds', corrected: 'Garden & Outdoor' }
  await page.route('**/v1/assistant/generate', (route) =>
    route.fulfill({ json: { content: [{ type: 'text', text: JSON.stringify([price, category]) }] } }),
  )
  await dialog(page).getByRole('button', { name: 'Try again' }).click()
  // Typed over the suggested 400, and 450 is what must be stored.
  await dialog(page).getByLabel('AI Suggestion: Price of row 4').fill('450')
  await dialog(page).getByRole('button', { name: 'Accept Price of row 4' }).click()
  await expectAccessible(page)
  await dialog(page).getByRole('button', { name: 'Re-import fixed rows' }).click()
  // The repeated SKU got no suggestion, so that row fails again.
  await expect(dialog(page)).toContainText('1 row could not be imported')
  await dialog(page).getByRole('button', { name: 'Done' }).click()

  const { data } = await store.client
    .from('inventory_view')
    .select('name, variant_name, price, stock, category_name')
    .eq('store_id', store.id)
    .order('price')
  // Ordered by price, so the order is certain. "kitchen" has found its full category name, and the
  // large towel has joined the small one from the first pass.
  expect(data?.map((row) => Object.values(row).join(' / '))).toEqual([
    'Tea Towel / Small / 300 / 9 / Kitchen & Dining',
    'Tea Towel / Large / 450 / 9 / Kitchen & Dining',
    'Desk Lamp / Default / 2500 / 4 / Home Decor',
    'Shed / Default / 90000 / 1 / Garden & Outdoor',
  ])
})

test('a list kept by hand goes in without its rounded barcodes, its sizes apart or together', async ({
  page,
}) => {
  const store = await openStore()
  await signIn(page, store, '/inventory')
  // A spreadsheet has rounded both barcodes to the same figure, so they can't tell the two sizes
  // apart.
  await choose(
    page,
    `Name,Size,SKU,Category,Price,Cost,Qty,Barcode
Shirt,S,S-S,Books,800,400,5,6.001E+12
Shirt,M,S-M,Books,900,400,6,6.001E+12
`,
  )
  await preview(page)
  await expect(dialog(page)).toContainText('Barcodes have lost their last digits')
  // Leaves the barcodes out, since the lost digits can't be had back from the file.
  await chooseAnother(page, 'Barcode', '')
  // The missing space is no slip: the notice and the product's name are separate elements, and
  // their texts are joined as they stand.
  await expect(dialog(page)).toContainText('Some rows are sizes of one productShirt.')
  // Without a group each row becomes a product of its own, which the two different product ids
  // confirm at the end.
  await chooseAnother(page, 'Product Group', '')
  await expect(dialog(page).getByLabel('Import Summary')).toContainText('2 new products will be created')
  await expect(dialog(page)).not.toContainText('sizes of one product')
  await dialog(page).getByRole('button', { name: 'Import Products' }).click()
  await dialog(page).getByRole('button', { name: 'Done' }).click()
  const { data } = await store.client.from('inventory_view').select('product_id').eq('store_id', store.id)
  expect(new Set(data?.map(({ product_id }) => product_id)).size).toBe(2)
})

test('a list with a row for each phone makes one product, or one of each with its IMEI for a SKU', async ({
  page,
}) => {
  const store = await openStore()
  await signIn(page, store, '/inventory')
  // The rows differ in nothing but the IMEI, and there is no quantity column.
  const phone = (imei: string) => `Pixel,PX,Books,900,600,${imei}\n`
  await choose(
    page,
    `Name,SKU,Category,Price,Cost,Barcode\n${phone('356938035643809')}${phone('490154203237518')}`,
  )
  await preview(page)
  await expect(dialog(page)).toContainText('Some rows are phones of one productPixel (2).')
  // With the IMEI as SKU the two rows no longer share one, so they count as two products. The next
  // step takes this back.
  await chooseAnother(page, 'SKU', 'Barcode')
  await expect(dialog(page).getByLabel('Import Summary')).toContainText('2 new products will be created')
  await chooseAnother(page, 'SKU', 'SKU')
  await dialog(page).getByRole('button', { name: 'Import Products' }).click()
  await dialog(page).getByRole('button', { name: 'Done' }).click()
  const { data } = await store.client.from('inventory_view').select('sku, stock').eq('store_id', store.id)
  // One product is left, and its stock of 2 comes from the two IMEIs.
  expect(data).toEqual([{ sku: 'PX', stock: 2 }])
})

test("a supplier's list says which of its goods the store doesn't sell, and counts them as no failure", async ({
  page,
}) => {
  const store = await openStore()
  // The store sells the mug and the urn but not the pot, so the three rows end in three ways:
  // updated, skipped and failed.
  const [mug, pot, urn] = ['4006381333931', '4006381333948', '4006381333955']
  await shelve(store, [
    { name: 'Mug', price: 900, barcode: mug },
    { name: 'Urn', price: 8000, barcode: urn },
  ])
  await signIn(page, store, '/inventory')
  await choose(page, `EAN,Article,Price\n${mug},Mug,950\n${pot},Pot,1200\n${urn},Urn,ask\n`)
  // The codes serve as SKU, though the products in the store have them as barcodes.
  await dialog(page).getByLabel('SKU', { exact: true }).selectOption('EAN')
  await preview(page)
  await dialog(page).getByRole('button', { name: 'Overwrite All Duplicates' }).click()
  await dialog(page).getByRole('button', { name: 'Continue to Preview' }).click()
  // The same pause as in the preview helper, because the import button appears here by another
  // way.
  await page.waitForTimeout(500)
  await dialog(page).getByRole('button', { name: 'Import Products' }).click()
  await expect(dialog(page)).toContainText('1 row could not be imported')
  await expect(dialog(page)).toContainText('1 row with a code that none of your products has')
  // The labels and figures are separate elements, so the space between them may be missing.
  await expect(dialog(page)).toContainText(/Imported\s*1\s*Skipped\s*1\s*Failed\s*1/)
})

test('five thousand rows go in with the dialog closed, and the two that do not are told of', async ({
  page,
}) => {
  // Triples the time limit of this test.
  test.slow()
  const store = await openStore()
  const rows = Array.from({ length: 5000 }, (_, at) => `Jar ${at + 1},J-${at + 1},Books,100,40,5`)
  // Index 1233 is the 1234th data row and, with the heading, row 1235 on the screen. Likewise
  // index 4999 is row 5001.
  rows[1233] = 'Jar,J-X,Boks,100,40,5'
  rows[4999] = 'Jar,J-Y,Books,100,40,-5'
  await signIn(page, store, '/inventory')
  await choose(page, ['Name,SKU,Category,Price,Cost,Qty', ...rows].join('\n'))
  await preview(page)
  // The table is cut down to the two bad rows, so that the check sees them and nothing else.
  await dialog(page).getByLabel('Show only rows that are left out').check()
  await expect(dialog(page).locator('tbody tr')).toHaveText([/^1235 .*"Boks"/, /^5001 .*below 0/])
  await dialog(page).getByRole('button', { name: 'Import Products' }).click()
  // Closed while the import runs, which must go on without the dialog.
  await dialog(page).getByRole('button', { name: 'Close' }).click()
  // Waits with waitFor, which isn't bound to the short time limit of an expectation.
  await page.getByText('2 rows could not be imported').waitFor()
  await expect(page.getByText('4998 variants shown')).toBeVisible()
  await page.getByLabel('Search products').fill('j-4321')
  await expect(page.getByRole('table', { name: 'Products' }).locator('tbody tr')).toHaveText([/Jar 4321/])
})

test('an exported catalogue comes back unchanged, and edited it changes just that', async ({ page }) => {
  const store = await openStore()
  // The SKU looks like a formula. With the leading dash, the comma and the quotes in the texts
  // below, it tries what a CSV file can spoil on its way out and back.
  const cup = { sku: '=CUP', price: 9.5, cost_price: 4, stock: 3 }
  const scale = { price: 80, cost_price: 40, tracking_mode: 'barcode' }
  const { data: category } = await store.client
    .from('categories')
    .select('id')
    .eq('store_id', store.id)
    .eq('name', 'Kitchen & Dining')
    .single()
  const row = (name: string, ...variants: Record<string, string | number | string[]>[]) => ({
    product: { name, category_id: category?.id ?? null, description: '<p>Made by <b>hand</b>, "slowly"</p>' },
    variants,
    custom_fields: [],
  })
  // Writes the products directly, so that the export is the first thing the page does with them.
  const laid = await store.client.rpc('write_product_rows', {
    p_store_id: store.id,
    p_rows: [
      row('- cup, small', cup),
      row(
        'Scale',
        { ...scale, sku: 'SC-1', scanned_barcodes: ['SN-7A'] },
        { ...scale, sku: 'SC-2', name: 'Large' },
      ),
    ],
  })
  expect(laid.error).toBeNull()

  await signIn(page, store, '/inventory')
  await page.getByRole('button', { name: 'Export', exact: true }).click()
  await page.getByLabel('Select All Fields').check()
  // Waited for from before the click, or a quick download could be missed.
  const download = page.waitForEvent('download')
  // The count is of variants: one cup and two scales.
  await page.getByRole('button', { name: 'Export 3 Products' }).click()
  const text = await readFile(await (await download).path(), 'utf8')

  await choose(page, text)
  await preview(page)
  await expect(dialog(page).getByLabel('Import Summary')).toContainText('3 products already up to date')
  await dialog(page).getByRole('button', { name: 'Close' }).click()

  // Changes two of the three lines: the cup's price from 9.5 to 12, and a second serial number for
  // the first scale.
  await choose(page, text.replace('9.5,', '12,').replace('SN-7A,', 'SN-7A, SN-7B'))
  await preview(page)
  // The untouched third line isn't among the duplicates to decide on.
  await expect(dialog(page)).toContainText('We found 2 products')
  await expect(dialog(page).getByRole('region', { name: 'Row 2: - cup, small' })).toContainText(
    'Major Changes',
  )
  await expectAccessible(page)
  // On a phone held sideways, the notices above the list take the whole screen.
  await page.setViewportSize({ width: 667, height: 375 })
  // Puts the pointer over the notices, because the wheel scrolls whatever lies under it.
  await dialog(page).getByText('Duplicate Products Found').hover()
  await page.mouse.wheel(0, 2000)
  const update = dialog(page).getByRole('button', { name: 'Update', exact: true })
  await expect(update.first()).toBeInViewport({ ratio: 0.5 })
  await dialog(page).getByRole('button', { name: 'Overwrite All Duplicates' }).click()
  await dialog(page).getByRole('button', { name: 'Continue to Preview' }).click()
  await page.waitForTimeout(500)
  await dialog(page).getByRole('button', { name: 'Import Products' }).click()
  await expect(dialog(page)).toContainText('Import Report')
  const { data } = await store.client
    .from('inventory_view')
    .select('sku, price, stock')
    .eq('store_id', store.id)
    .order('sku')
  // The cup has a new price and its old stock. The scales are counted by their codes, so SC-1 has
  // 2 and SC-2, which has none, has 0.
  expect(data).toEqual([
    { sku: '=CUP', price: 12, stock: 3 },
    { sku: 'SC-1', price: 80, stock: 2 },
    { sku: 'SC-2', price: 80, stock: 0 },
  ])
})
