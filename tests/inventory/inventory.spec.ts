/*
 * Covers the inventory list, the bulk edit, the pricing fixes and the assistant's texts from the
 * browser, and reads the database to see what was written. Most tests lay their own goods in a
 * fresh store before signing in, and some change stock behind the page's back with sell, as
 * another till would. Failures are made by answering the page's requests in its place, and end
 * when the routes are removed. The expected counts depend on the goods laid at the start, so a
 * change there moves the figures further down.
 */
import { readFile } from 'node:fs/promises'
import { read, utils } from '@e965/xlsx'
import type { Page } from '@playwright/test'
import { extractText } from 'unpdf'
import { expect, expectAccessible, type FreshStore, openStore, signIn, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { scan } from '../support/scanner.ts'
import { anyCategory, expectStock, shelve } from '../support/shop.ts'

/**
 * Exact, because many buttons here share the beginning of their names.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
/**
 * Rows of the table's body, so the heading is never counted.
 */
const lines = (page: Page) => page.getByRole('table', { name: 'Products' }).locator('tbody tr')

/** "Jar 001" and so on, each with five pieces at 100; as many in a request as a new store gets time for. */
async function layJars({ client, id }: FreshStore, count: number): Promise<void> {
  const jars = Array.from({ length: count }, (_, at) => {
    // Three digits make the order by name the order by number, which the tests rely on when they
    // pick a line by its position.
    const number = String(at + 1).padStart(3, '0')
    return { product: { name: `Jar ${number}` }, variants: [{ sku: `J-${number}`, price: 100, stock: 5 }] }
  })
  for (let from = 0; from < count; from += 25) {
    const p_rows = jars.slice(from, from + 25)
    await client.rpc('write_product_rows', { p_store_id: id, p_rows }).throwOnError()
  }
}

async function stored({ client, id }: FreshStore, sku: string) {
  // Asks for exactly one row, so a SKU that is missing ends in an error here and not in a puzzling
  // comparison later.
  const { data } = await client.from('inventory_view').select('*').eq('store_id', id).eq('sku', sku).single()
  if (!data) throw new Error(`No variant ${sku}`)
  return data
}

/**
 * Sends the change and not a new total, so it adds up with whatever the page does at the same
 * time. The variant's id is looked up first, since the call doesn't take a SKU.
 */
async function sell(store: FreshStore, sku: string, pieces: number): Promise<void> {
  const { error } = await store.client.rpc('change_variant_stock', {
    p_store_id: store.id,
    p_variant_id: (await stored(store, sku)).variant_id,
    p_changes: { stock_change: -pieces },
  })
  expect(error).toBeNull()
}

test('the list is searched and paged, counts beside the till, and gives back what was deleted', async ({
  page,
}) => {
  const store = await openStore()
  // 19 jars and the two goods below make 21, one more than a page holds, so Zither stands alone on
  // the second page.
  await layJars(store, 19)
  const goods = await shelve(store, [
    { name: 'Anvil', price: 900, units: ['AN-1'] },
    { name: 'Zither', price: 500, stock: 0 },
  ])
  // In place before the sign-in, so that the very first load fails.
  await page.route('**/catalog-cache', (route) => route.fulfill({ status: 500, body: 'Down' }))
  await signIn(page, store, '/inventory')
  await expect(page.getByText('Failed to load data. Please try again.')).toBeVisible()
  // Nothing has been loaded yet, so there is nothing to export.
  await expect(button(page, 'Export')).toBeDisabled()
  await page.unrouteAll()
  await button(page, 'Try again').click()
  await expect(page.getByText('21 variants shown')).toBeVisible()
  await expectAccessible(page)

  await button(page, 'Increase stock of Anvil').click()
  await expect(page.getByText('Barcode-tracked product')).toBeVisible()
  // A product that is tracked by its pieces can't be counted up without a code, so its one piece
  // stays one.
  await expectStock(store, goods('Anvil'), 1)
  await page.getByLabel('Search products').fill('j-007')
  await expect(lines(page)).toHaveCount(1)
  // The page may still show 5 when the button is pressed. The result must be 5 - 2 + 1 = 4; a
  // total written from the old figure would give 6.
  await sell(store, 'J-007', 2)
  await button(page, 'Increase stock of Jar 007').click()
  await expect(page.getByText('Stock increased by 1. New stock: 4')).toBeVisible()
  // The code of a single piece.
  await page.getByLabel('Search products').fill('AN-1')
  await expect(lines(page)).toHaveText([/Anvil/])
  await page.getByLabel('Search products').fill('')
  await page.getByLabel('Stock', { exact: true }).selectOption('out')
  await expect(lines(page)).toHaveText([/Zither.*Out of Stock/])
  await page.getByLabel('Stock', { exact: true }).selectOption('all')

  // The last page goes with its only product.
  await button(page, 'Next').click()
  await button(page, 'Delete Zither').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  // The list must step back to the page before, with its 20 lines, and not stay on an empty one.
  await expect(lines(page)).toHaveCount(20)
  // Found by one of its options, since the page has other lists to choose from.
  const records = page.locator('select', { has: page.locator('option[value=deleted]') })
  await records.selectOption('deleted')
  // The same name gives this product the same SKU, which blocks the return of the deleted one.
  const twin = await shelve(store, [{ name: 'Zither', price: 1 }])
  await page.getByRole('button', { name: 'Restore' }).click()
  await expect(page.getByText('Another product has one of its SKUs by now.')).toBeVisible()
  // Frees the SKU again, so that the second attempt succeeds.
  await store.client.rpc('soft_delete_row', {
    p_table: 'products',
    p_store_id: store.id,
    p_id: twin('Zither').product,
  })
  await page.getByRole('button', { name: 'Restore' }).click()
  await expect(page.getByText('"Zither" is back.')).toBeVisible()
  await records.selectOption('active')
  await button(page, 'Grid').click()
  // Back to the 21 of the start, now that Zither has returned.
  await expect(page.getByText('21 products (21 total variants)')).toBeVisible()
  await expectAccessible(page)

  // What an earlier visit has loaded is shown again, but not as the present stock.
  await page.route('**/catalog-cache', (route) => route.fulfill({ status: 500, body: 'Down' }))
  // Follows the app's own links, because loading the address anew would throw away what the page
  // remembers.
  await page.getByRole('link', { name: 'Dashboard' }).first().click()
  await page.getByRole('link', { name: 'Inventory', exact: true }).last().click()
  await expect(page.getByText('The stock and prices below may be out of date.')).toBeVisible()
  await expect(lines(page)).toHaveCount(20)
  await page.unrouteAll()
  await button(page, 'Try again').click()
  await expect(page.getByText('The stock and prices below may be out of date.')).toBeHidden()
})

test('a delivery is counted in by scanning one product after the other', async ({ page }) => {
  // Scans must replace the search and never add to it, wherever the focus is: in the field, on a
  // button, or back from a closed dialog.
  const store = await openStore()
  const goods = await shelve(store, [
    { name: 'Jar', price: 100, barcode: '6001000000001' },
    { name: 'Mug', price: 100, barcode: '6001000000002' },
  ])
  await signIn(page, store, '/inventory')
  const search = page.getByLabel('Search products')
  await search.click()
  await scan(page, '6001000000001')
  await expect(lines(page)).toHaveText([/Jar/])
  // A second click places the cursor within the code.
  await search.click()
  await search.click()
  await scan(page, '6001000000002')
  await expect(lines(page)).toHaveText([/Mug/])
  await button(page, 'Increase stock of Mug').click()
  // A product laid without a stock has 10, so one more makes 11.
  await expectStock(store, goods('Mug'), 11)
  // The focus is still on the button that was just pressed, and the code must reach the search all
  // the same.
  await scan(page, '6001000000001')
  await expect(lines(page)).toHaveText([/Jar/])
  await lines(page).getByText('Jar', { exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await scan(page, '6001000000002')
  await expect(lines(page)).toHaveText([/Mug/])
  // Leaves a typed word in the search, which the scan after the dialog has to replace.
  await search.fill('jar')
  await button(page, 'Edit Jar').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await scan(page, '6001000000002')
  await expect(lines(page)).toHaveText([/Mug/])
})

test('a cashier looks and exports in all four formats, and is offered nothing that writes', async ({
  page,
}) => {
  // The address asks for a new product and for the pricing fixes, neither of which may open for a
  // cashier.
  await signIn(page, 'cashier', '/inventory?new=product&fix=pricing')
  // Waits for the list first, since the checks for missing buttons would also pass on a page that
  // is still empty.
  await expect(page.getByText(/\d+ variants shown/)).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByRole('button', { name: /Import|Quick Add|^Edit |^Delete |stock of/ })).toHaveCount(0)
  const sku = await lines(page).first().locator('.font-mono').innerText()

  // Returns the bytes of the file, because two of the formats aren't text. The download is awaited
  // from before the click, so that it can't be missed.
  const exported = async (format: string) => {
    await button(page, 'Export').click()
    await page.getByRole('radio', { name: format }).check()
    const download = page.waitForEvent('download')
    await page.getByRole('button', { name: /Export \d+ Products/ }).click()
    return readFile(await (await download).path())
  }
  const records: { sku: string }[] = JSON.parse(String(await exported('JSON')))
  const skus = records.map((record) => record.sku)
  // The export has to begin with the same product as the list on the screen.
  expect(skus[0]).toBe(sku)
  for (const format of ['CSV', 'Excel']) {
    // Raw keeps the CSV's values as the text they are; otherwise a SKU made of digits could turn
    // into a number.
    const [sheet = {}] = Object.values(read(await exported(format), { raw: true }).Sheets)
    expect(utils.sheet_to_json<{ SKU: string }>(sheet).map(({ SKU }) => SKU)).toEqual(skus)
  }
  const { text } = await extractText(new Uint8Array(await exported('PDF')), { mergePages: true })
  expect(text).toContain(`Total Products: ${skus.length}`)
  // A narrow column may break a SKU over two lines, so all white space is taken out before the
  // search.
  expect(text.replace(/\s/g, '')).toContain(sku)
})

test('a bulk edit shows long figures and names in full', async ({ page }) => {
  const store = await openStore()
  // The names differ just at the end, so one that is cut off couldn't be told from the other.
  const [name, next] = ['75', '100'].map((size) => `Advanced Whitening Toothpaste With Fluoride ${size} ml`)
  await shelve(store, [
    { name: 'Sofa', price: 12500000, stock: 123456 },
    { name: name ?? '', price: 1 },
    { name: next ?? '', price: 1 },
  ])
  await signIn(page, store, '/inventory/bulk-edit')
  const field = page.getByLabel(`Name of ${next}`)
  // A difference of 0 means that the field is as high as its text and hides none of it.
  expect(await field.evaluate((box) => box.scrollHeight - box.clientHeight)).toBe(0)
  // Moves on to the next line instead of breaking the name. "100 ml" sorts before "75 ml", so the
  // next line is the one called name, and nothing counts as edited.
  await field.press('Enter')
  await expect(page.getByLabel(`Name of ${name}`)).toBeFocused()
  await expect(page.getByText('Edited', { exact: true })).toBeHidden()
  for (const field of ['Price', 'Stock']) {
    const hidden = page
      .getByLabel(`${field} of Sofa`)
      .evaluate((input) => input.scrollWidth - input.clientWidth)
    // The same measure across: a figure wider than its field would leave more than 0.
    expect(await hidden).toBe(0)
  }
})

test.describe('on a phone', () => {
  // Holds for this group alone; the other tests keep their usual window.
  test.use({ hasTouch: true, isMobile: true, viewport: { width: 390, height: 844 } })

  test('Bulk Edit shows prices in millions in full', async ({ page }) => {
    const store = await openStore()
    await shelve(store, [{ name: 'Ring', price: 12500000 }])
    await signIn(page, store, '/inventory/bulk-edit')
    const price = page.getByLabel('Price of Ring')
    // Waits for the figure before measuring, since an empty field would fit as well.
    await expect(price).toHaveValue('12500000')
    expect(await price.evaluate((input) => input.scrollWidth - input.clientWidth)).toBe(0)
  })
})

test('a scan on Bulk Edit joins no count and no name', async ({ page }) => {
  const store = await openStore()
  await shelve(store, [{ name: 'Lamp', price: 20 }])
  await signIn(page, store, '/inventory/bulk-edit')
  const stock = page.getByLabel('Stock of Lamp')
  await expect(stock).toHaveValue('10')
  await sell(store, 'LAMP', 2)
  // The sale made elsewhere arrives by itself, 10 - 2 = 8, without a reload.
  await expect(stock).toHaveValue('8')
  await stock.click()
  // Nothing is changed yet: it begins a sale, or would if the product were known.
  for (const code of ['4006381333931', '4006381333948']) {
    // The code's digits must not end up in the field, though it has the focus.
    await scan(page, code)
    await expect(page.getByText('Product not found').last()).toBeVisible()
    await expect(stock).toHaveValue('8')
  }
  await expect(page.getByText('Scans find no products here')).toHaveCount(0)
  // Typed with a pause between the keys, as a person does. The 15 takes the place of the 8 and
  // isn't added to it.
  await page.keyboard.type('15', { delay: 120 })
  // Now there is an unsaved change, so the scan brings up the notice that was missing before.
  await scan(page, '4006381333931')
  await expect(page.getByText('Scans find no products here')).toBeVisible()
  // After that scan the keys no longer reach the field, which therefore keeps its 15.
  await page.keyboard.type('12', { delay: 120 })
  await expect(stock).toHaveValue('15')

  const name = page.getByLabel('Name of Lamp')
  await name.click()
  await scan(page, '4006381333931')
  await expect(name).toHaveValue('Lamp')
})

test('a long list renders the rows in view, and hundreds on paper, which says how many it leaves out', async ({
  page,
}) => {
  const store = await openStore()
  await layJars(store, 300)
  await signIn(page, store, '/inventory/bulk-edit')
  // Includes the heading, so the first product is at index 1.
  const rows = page.getByRole('table', { name: 'Products' }).getByRole('row')
  await expect(rows.nth(1)).toBeVisible()
  expect(await rows.count()).toBeLessThan(100)
  // Reads the lines between the two events without waiting, so the page has to draw them before
  // the first event is over. The second one lets it go back to the few in view.
  const print = () =>
    page.evaluate(() => {
      dispatchEvent(new Event('beforeprint'))
      const printed = Array.from(document.querySelectorAll('tbody tr'), ({ textContent }) => textContent)
      dispatchEvent(new Event('afterprint'))
      return printed
    })
  const printed = await print()
  expect(printed.length).toBeGreaterThan(250)
  // The last line is the note itself, hence the minus one. If 281 lines were printed, 280 would be
  // products and the note would say 20 more.
  expect(printed.at(-1)).toBe(`Not printed: ${300 - (printed.length - 1)} more`)
  expect(await rows.count()).toBeLessThan(100)

  await page.getByLabel('Search products').fill('jar 29')
  // The words are matched separately: Jar 290 to 299 and also 029, 129 and 229, which makes 13.
  // The table counts its heading too, hence 14.
  await expect(page.getByRole('table', { name: 'Products' })).toHaveAttribute('aria-rowcount', '14')
  // Everything fits on the paper now, so no note is added to the 13 lines.
  expect(await print()).toHaveLength(13)
})

test('a bulk edit outlasts a failing backend, marks what is wrong and saves the rest', async ({ page }) => {
  const store = await openStore()
  await layJars(store, 300)
  await signIn(page, store, '/inventory')
  await page.getByRole('link', { name: 'Bulk Edit' }).click()
  // Down the column, past the lines that were drawn at first.
  await page.getByLabel('Price of Jar 001').click()
  // Enter has to carry the focus down 30 lines. Each gets 200 plus its number, so Jar 030 gets
  // 230, except for the second, whose "ten" is wrong on purpose.
  for (let at = 1; at <= 30; at++) {
    await expect(page.getByLabel(`Price of Jar ${String(at).padStart(3, '0')}`)).toBeFocused()
    await page.keyboard.insertText(at === 2 ? 'ten' : String(200 + at))
    await page.keyboard.press('Enter')
  }
  await page.getByLabel('Search products').fill('jar 300')
  // Edited while filtered, which must not lose the 30 changes that are now out of sight. It makes
  // 31 in all.
  await page.getByLabel('Stock of Jar 300').fill('8')
  await page.getByLabel('Search products').fill('jar 00')
  // This SKU belongs to Jar 299. The line was edited already, so the count stays 31, and the page
  // can't save it.
  await page.getByLabel('SKU of Jar 003').fill('J-299')
  await expect(lines(page).nth(1)).toContainText('The price is no number')
  await expectAccessible(page)

  let rereads = 0
  await page.route('**/rest/v1/**', (route) => {
    // One of the lists that a save reads again; counting its requests shows how often that
    // happens.
    if (route.request().url().includes('/subcategories?')) rereads++
    return route.fulfill({ status: 500, json: { message: 'Down' } })
  })
  await button(page, 'Save all (31)').click()
  await expect(page.getByText('Saved 0, 31 failed')).toBeVisible()
  // The lists are read again after a save, twice when that fails.
  await expect.poll(() => rereads).toBe(2)
  // Waits for answers still under way, so that none of them fails a request of the next save.
  await page.unrouteAll({ behavior: 'wait' })
  // This one is written, but its answer is lost.
  await loseNextResponse(page, '**/rpc/write_product_rows')
  await button(page, 'Save all (31)').click()
  // The page can't know that the line was written and must offer to save it again.
  await expect(lines(page).first()).toContainText('Check your connection and try again.')
  // The lines in view show meanwhile that they were saved.
  await page.getByRole('button', { name: /^Save all/ }).click()
  // The two are Jar 002 with its "ten" and Jar 003 with the SKU already taken. Jar 001, written
  // before its answer was lost, must not fail when it is sent again.
  await expect(page.getByText(/^Saved \d+, 2 failed/)).toBeVisible()
  await expect(lines(page).nth(2)).toContainText('"J-299" already exists')
  expect(await stored(store, 'J-002')).toMatchObject({ price: 100 })
  // The edited price is written and the stock, which nobody touched, is left alone.
  expect(await stored(store, 'J-030')).toMatchObject({ price: 230, stock: 5 })
  expect(await stored(store, 'J-300')).toMatchObject({ price: 100, stock: 8 })

  await button(page, 'Cancel').click()
  await button(page, 'Discard changes').click()
  // Discarding drops what wasn't saved; the 201 of the first line was saved and stays.
  await expect(lines(page).first()).toContainText('201.00')
})

test('products that are online for nothing get a price or go offline', async ({ page }) => {
  const store = await openStore()
  // A price of 0 is what brings both products into the list of fixes.
  await shelve(store, [
    { name: 'Bell', price: 0 },
    { name: 'Whistle', price: 0 },
  ])
  await signIn(page, store, '/inventory?fix=pricing')
  await page.getByLabel('Online price of Bell').fill('12.5')
  await expectAccessible(page)
  // One of the two has a price by now, and it can be fixed while the other waits.
  await button(page, 'Fix 1 ready').click()
  await expect(page.getByText('0 of 1 ready')).toBeVisible()
  // Going offline counts as a solution too, so the last product becomes ready without a price.
  await button(page, 'Take offline').click()
  await button(page, 'Fix all 1').click()
  await expect(page.getByText('No pricing issues')).toBeVisible()
  // A click beside the dialog closes it.
  await page.mouse.click(5, 5)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(await stored(store, 'BELL')).toMatchObject({ online_price: 12.5, is_online_enabled: true })
  expect(await stored(store, 'WHISTLE')).toMatchObject({ online_price: null, is_online_enabled: false })
})

test('an online variant without a price gets one in the editor, and the others keep theirs', async ({
  page,
}) => {
  const store = await openStore()
  await store.client
    .rpc('create_product_with_variants', {
      p_store_id: store.id,
      p_product: {
        name: 'Shirt',
        category_id: await anyCategory(store),
        is_online_enabled: true,
        has_variants: true,
      },
      p_variants: [
        { sku: 'SHIRT-S', name: 'Small', price: 10, cost_price: 4 },
        { sku: 'SHIRT-L', name: 'Large', price: 0, cost_price: 4 },
      ],
    })
    .throwOnError()
  await signIn(page, store, '/ecommerce?section=products')
  await expect(page.getByText('1 online product has a $0 or missing price')).toBeVisible()
  await page.getByRole('link', { name: 'Fix pricing in Inventory' }).click()
  await button(page, 'Edit prices of Shirt').click()
  // The editor opens above the pricing dialog, so it is the last one. Index 1 is the second
  // variant, the large size.
  await page.getByRole('dialog').last().getByRole('textbox', { name: 'Price', exact: true }).nth(1).fill('12')
  await button(page, 'Update Product & Variants').click()
  await expect(page.getByText('No pricing issues')).toBeVisible()
  // The editor writes the ordinary price, so neither variant gets a separate online price and the
  // small one keeps its 10.
  expect(await stored(store, 'SHIRT-S')).toMatchObject({ price: 10, online_price: null })
  expect(await stored(store, 'SHIRT-L')).toMatchObject({ price: 12, online_price: null })
})

test('the assistant says that it is not connected; connected, only accepted texts are written', async ({
  page,
}) => {
  const store = await openStore()
  await layJars(store, 2)
  // Gives one product a title of its own, so that the page has to say what would be replaced.
  await store.client
    .from('products')
    .update({ seo_title: 'My own words' })
    .eq('name', 'Jar 001')
    .throwOnError()
  await signIn(page, store, '/inventory')
  await button(page, 'Enhance with AI').click()
  await page.getByRole('button', { name: 'Enhance product copy' }).click()
  await button(page, 'Enhance 2 products').click()
  await expect(page.getByRole('dialog')).toContainText('The assistant is not connected')

  // The picture may stay, but its onerror must be gone from the text that is stored.
  const description = 'Keeps jam<img src="x" onerror="alert(1)">'
  // One suggestion for each of the two jars, told apart by the ids p0 and p1.
  const text = JSON.stringify(['p0', 'p1'].map((id) => ({ id, seo_title: 'Buy a jar', description })))
  await page.route('**/v1/assistant/generate', (route) => route.fulfill({ json: { content: [{ text }] } }))
  await button(page, 'Enhance 2 products').click()
  await expect(page.getByRole('region', { name: 'Jar 001' })).toContainText('Replaces “My own words”')
  // A text edited before it is accepted must be the one that is written.
  await page.getByRole('region', { name: 'Jar 001' }).getByLabel('SEO Title').fill('Jam jar')
  await expectAccessible(page)
  // Turned down as a whole, so neither its title nor its description may be written.
  await page.getByRole('region', { name: 'Jar 002' }).getByLabel('Accept').uncheck()
  await expect(page.getByText('Accepted products are made visible online')).toBeVisible()
  await button(page, 'Apply to 1 product').click()
  await expect(page.getByText('AI enhancements applied to 1 product.')).toBeVisible()
  await page.mouse.click(5, 5)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const { data } = await store.client
    .from('products')
    .select('seo_title, description')
    .eq('store_id', store.id)
    .order('name')
  // Jar 001 has the edited title and the cleaned description; Jar 002 is as empty as before.
  expect(data).toEqual([
    { seo_title: 'Jam jar', description: 'Keeps jam<img src="x">' },
    { seo_title: null, description: null },
  ])
})
