/*
 * Drives the product editor in a real browser and checks the outcome on the page and, where it
 * counts, in the store's own rows. Each test opens a store of its own, signs in and works the
 * dialogs by role and label, so the tests share only the picture and the small helpers for
 * choosing, scanning, uploading and saving. Waits for a request, a file chooser or a dialog are
 * begun before the step that causes them. Several tests also change the store through its client
 * while the page is open, to see how the editor copes with figures that have gone stale.
 */
import type { Locator, Page } from '@playwright/test'
import { expect, expectAccessible, type FreshStore, openStore, signIn, test } from '../support/fixtures.ts'
import { holdRequests } from '../support/held-requests.ts'
import { scan as scanCodes } from '../support/scanner.ts'
import { expectStock, shelve } from '../support/shop.ts'
import { translatePages } from '../support/translation.ts'

/**
 * Handed to the browser from memory, so no file on disk is needed. The name matters as much as the
 * bytes: tests look for it in the stored address and in messages, and the gallery test spreads
 * this object to vary the name or the content alone.
 */
const PICTURE = {
  name: 'mug.png',
  mimeType: 'image/png',
  buffer: Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  ),
}

/**
 * The list is searched from the page and not from a dialog, so exactly one Category field may be
 * on show; Playwright refuses to act on two matches. The exact option name keeps a longer name
 * that contains this one from being chosen. The category has to exist in the store already.
 */
async function chooseCategory(page: Page, name: string): Promise<void> {
  await page.getByRole('combobox', { name: 'Category', exact: true }).click()
  await page.getByPlaceholder('Search categories…').fill(name)
  await page.getByRole('option', { name, exact: true }).click()
}

/** Types as a scanner does, the Enter at the end included. */
async function scan(page: Page, field: Locator, code: string): Promise<void> {
  // The scanner helper is given the page and not the field, so the focus set here decides where
  // the keys arrive. Focusing sends no mouse events, unlike a click.
  await field.focus()
  await scanCodes(page, code)
}

/** As a till or a colleague does while the editor is open. */
async function takeOut({ client, id }: FreshStore, variant: string, pieces: number): Promise<void> {
  // The number of pieces is positive and is sent negated, as a change and not as a new total:
  // taking 2 from 7 leaves 5. The client reports a refusal in its result instead of throwing,
  // hence the check on the error.
  const taking = { p_store_id: id, p_variant_id: variant, p_changes: { stock_change: -pieces } }
  expect((await client.rpc('change_variant_stock', taking)).error).toBeNull()
}

async function upload(page: Page, button: Locator): Promise<void> {
  // The wait is started but not awaited before the click. Awaiting it here would block for good,
  // since only the click opens the chooser, and starting it after the click could miss the event.
  const choosing = page.waitForEvent('filechooser')
  await button.click()
  await (await choosing).setFiles(PICTURE)
}

/** What the next save sends. */
async function sentBy(page: Page, save: () => Promise<void>) {
  // Resolves with the parsed body as soon as the request goes out, not when it is answered.
  // Callers still have to wait for a sign on the page before they read the stored result.
  const sending = page.waitForRequest(/rpc\/update_product_with_variants/)
  await save()
  return (await sending).postDataJSON()
}

// Creates a product by typing, scanning and uploading, keeps a copy of its stored row, then edits
// the price alone. The second read must equal the first with one number replaced.
test('a merchant adds a product, and a change of its price changes nothing else', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/inventory')
  await page.getByRole('button', { name: 'Quick Add' }).click()
  const editor = page.getByRole('dialog', { name: 'Add New Product' })
  const save = editor.getByRole('button', { name: 'Add Product' })
  // Saving the empty form first brings up the error state, so the accessibility check below runs
  // on the form with its messages shown and the focus moved to the first field at fault.
  await save.click()
  await expect(editor.getByText('6 fields need your attention.')).toBeVisible()
  await expect(editor.getByLabel('Product Name')).toBeFocused()
  await expectAccessible(page)

  await editor.getByLabel('Product Name').fill('Morning Mug')
  await editor.getByLabel('SKU').fill('MUG-1')
  await chooseCategory(page, 'Bakery')
  // The price is typed with a thousands separator and must still count as 1250. The margin proves
  // it: (1250 − 700) / 1250 = 0.44, shown as 44.0%.
  await editor.getByLabel(/^Selling Price/).fill('1,250')
  await editor.getByLabel(/^Cost Price/).fill('700')
  await expect(editor.getByText('44.0%')).toBeVisible()
  const barcode = editor.getByLabel('UPC / EAN / GTIN')
  await editor.getByLabel('Stock Quantity').fill('12')
  const name = editor.getByLabel('Product Name')
  // The barcode field is still empty here, so a code scanned into the name is moved there together
  // with the focus, and the name stays as typed.
  await scan(page, name, '4002222222222')
  await expect(barcode).toHaveValue('4002222222222')
  await expect(barcode).toBeFocused()
  // The packaging is a new one.
  await scan(page, name, '4006381333931')
  // With a barcode already filled in, a second scan into the name changes neither field and is
  // only reported. A replacement has to be scanned into the barcode field itself, which the next
  // steps do.
  await expect(page.getByText('4006381333931 was scanned into the name')).toBeVisible()
  await expect(name).toHaveValue('Morning Mug')
  await expect(barcode).toHaveValue('4002222222222')
  await barcode.click()
  await scan(page, barcode, '4006381333931')
  await expect(editor.getByLabel('Barcode Format')).toHaveValue('EAN13')
  await upload(page, editor.getByRole('button', { name: 'Upload Image' }))
  await expect(editor.getByRole('img', { name: 'Product' })).toBeVisible()

  const text = editor.getByRole('textbox', { name: 'Description' })
  // The text editor begins to listen to a block's keys at the browser's next idle moment.
  const listening = () => page.evaluate(() => new Promise<void>((done) => requestIdleCallback(() => done())))
  await text.click()
  // Needed each time the cursor enters a block of another kind: after this click and again once
  // the block has become a heading. Without it the first keys could be lost.
  await listening()
  // The slash is typed apart from the word, as it opens the choice of block types that the word
  // then searches. The focused h2 below shows that the choice took effect before more text is
  // typed.
  await page.keyboard.type('/')
  await page.keyboard.type('Heading')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect(editor.locator('h2[contenteditable]')).toBeFocused()
  await listening()
  await page.keyboard.type('For slow mornings')
  await page.keyboard.press('Enter')
  // The locator is resolved anew at each use, so after Enter it means the new block. Waiting until
  // that block is empty and focused keeps the next words out of the heading.
  await expect(text.last()).toBeEmpty()
  await expect(text.last()).toBeFocused()
  await page.keyboard.type('Salt & clay')
  // Saved at once, before the text editor has told of the last words.
  await save.click()
  await expect(page.getByText('Product "Morning Mug" created successfully')).toBeVisible()
  await expect(editor).toBeHidden()
  // Written straight to the table before the page is reloaded, so the edit dialog opens on a
  // product that has an online text too. The notice about shoppers is expected in that state.
  const onlineText = { online_description: 'Holds a morning.' }
  await store.client.from('products').update(onlineText).eq('store_id', store.id).throwOnError()

  // Reads the one product of this store with its variants and stock. single() reports an error and
  // gives no data for no row or several, so the helper only works while the store holds exactly
  // one product.
  const stored = async () => {
    const { data } = await store.client
      .from('products')
      .select(
        'name, description, image, updated_at, variants:product_variants(price, barcode, stock:inventory_tracking(stock))',
      )
      .eq('store_id', store.id)
      .single()
    return data
  }
  const first = await stored()
  expect(first).toMatchObject({
    description: '<h2>For slow mornings</h2>\n<p>Salt &amp; clay</p>',
    image: expect.stringContaining('/mug.png'),
    variants: [{ price: 1250, barcode: '4006381333931', stock: { stock: 12 } }],
  })
  // The row could hold an address that leads nowhere; fetching it shows that the picture was
  // really stored.
  expect((await page.request.get(first?.image ?? '')).status()).toBe(200)

  // A browser that translates the page leaves the description as it was written.
  await translatePages(page)
  await page.reload()
  await page.getByRole('button', { name: 'Edit Morning Mug' }).click()
  const again = page.getByRole('dialog', { name: 'Edit Product' })
  await expect(again.getByText('For slow mornings')).toBeVisible()
  await expect(again.getByText('Shoppers don’t see this text')).toBeVisible()
  await again.getByLabel(/^Selling Price/).fill('1300')
  // The comparison is exact, so any extra field fails the test. The product part may carry its id
  // alone, which also shows that the translated page did not make the description count as
  // changed.
  const sent = await sentBy(page, () => again.getByRole('button', { name: 'Update Product' }).click())
  expect(sent).toEqual({
    p_store_id: store.id,
    p_save_key: expect.any(String),
    p_product: { id: expect.any(String) },
    p_variants: [{ id: expect.any(String), price: 1300 }],
  })
  await expect(page.getByText('Price updated to KSh 1,300.00')).toBeVisible()
  const [variant] = first?.variants ?? []
  // The stored copy includes updated_at, so this also demands that the product row itself is left
  // untouched when only a variant's price changes.
  expect(await stored()).toEqual({ ...first, variants: [{ ...variant, price: 1300 }] })
})

test('a refused save keeps everything typed and names the SKU that is taken', async ({ page }) => {
  const store = await openStore()
  // Puts the SKU in use through the client before the editor is opened, so the clash comes to
  // light when the form is saved.
  const taken = { p_store_id: store.id, p_product: { name: 'Old' }, p_variants: [{ sku: 'MUG-1', price: 5 }] }
  expect((await store.client.rpc('create_product_with_variants', taken)).error).toBeNull()
  await signIn(page, store, '/inventory')
  await page.getByRole('button', { name: 'Quick Add' }).click()
  const editor = page.getByRole('dialog', { name: 'Add New Product' })
  await editor.getByLabel('Product Name').fill('New')
  await editor.getByLabel('SKU').fill('MUG-1')
  await chooseCategory(page, 'Bakery')
  await editor.getByLabel(/^Selling Price/).fill('9')
  await editor.getByLabel(/^Cost Price/).fill('5')
  await editor.getByRole('radio', { name: 'Barcode-based' }).check()
  const units = editor.getByLabel('Scan Barcodes to Receive Inventory')
  // The same code is scanned twice on purpose: the first is taken up, the second refused. With
  // SN-002/A added afterwards the list must count 2 items, not 3.
  for (const code of ['SN-001/A', 'SN-001/A']) await scan(page, units, code)
  await expect(
    page.getByText('Barcode SN-001/A already exists. If all pieces have this same code'),
  ).toBeVisible()
  // Wherever the cursor stands, the next code is not joined to the refused one.
  await units.click()
  await scanCodes(page, 'SN-002/A')
  await expect(editor.getByText('Scanned Barcodes (2 items):')).toBeVisible()

  await editor.getByRole('button', { name: 'Add Product' }).click()
  await expect(editor.getByText(/A variant with SKU "MUG-1" already exists/)).toBeVisible()
  // A click beside the dialog and the Escape key are the usual ways to dismiss one. Neither may
  // close it here, or the scanned units would be lost.
  await page.mouse.click(5, 5)
  await page.keyboard.press('Escape')
  await expect(editor.getByText('SN-002/A')).toBeVisible()
  await editor.getByLabel('SKU').fill('MUG-2')
  await editor.getByRole('button', { name: 'Add Product' }).click()
  await expect(editor).toBeHidden()
  const { data } = await store.client.from('barcode_inventory').select('barcode').eq('store_id', store.id)
  // Only the SKU was corrected before the second save, so finding each unit once shows that the
  // refused attempt neither lost nor doubled them. The query sets no order, hence the sort.
  expect(data?.map(({ barcode }) => barcode).sort()).toEqual(['SN-001/A', 'SN-002/A'])
})

test('Back and links ask before they drop what is typed', async ({ page }) => {
  const store = await openStore()
  await shelve(store, [{ name: 'Mug', price: 9 }])
  await signIn(page, store, '/dashboard')
  const inventory = page.getByRole('link', { name: 'Inventory', exact: true }).last()
  await page.getByRole('button', { name: 'Inventory', exact: true }).click()
  await inventory.click()
  // Performs a step that raises a browser question and answers it: accepting leaves the page,
  // dismissing stays. The step and the answer run side by side because the step may not finish
  // while the question is open; awaiting it first could hang.
  const answer = async (agrees: boolean, act: () => Promise<unknown>) => {
    const question = page.waitForEvent('dialog')
    await Promise.all([question.then((asked) => (agrees ? asked.accept() : asked.dismiss())), act()])
  }
  // The timer lets evaluate() return before the navigation starts. Called directly, the call could
  // be caught up in the question or in the page being replaced.
  const goBack = () => page.evaluate(() => setTimeout(() => history.back()))

  await page.getByRole('button', { name: 'Quick Add' }).click()
  const name = page.getByRole('dialog').getByLabel('Product Name')
  await name.fill('Morning Mug')
  // Twice, because a declined Back must leave the guard in place. If the first refusal used it up,
  // the second Back would leave without asking and the wait for a question would time out.
  for (const _ of [1, 2]) {
    await answer(false, goBack)
    // Only then has the browser returned to where it was.
    await expect(page).toHaveURL('/inventory')
  }
  await expect(name).toHaveValue('Morning Mug')
  await answer(true, goBack)
  await expect(page).toHaveURL('/dashboard')

  await inventory.click()
  await page.getByRole('link', { name: 'Bulk Edit' }).click()
  await page.getByLabel('Price of Mug').fill('10')
  await answer(false, () => inventory.click())
  await expect(page.getByLabel('Price of Mug')).toHaveValue('10')
  await page.getByRole('button', { name: 'Save all (1)' }).click()
  await page.getByText('Changes saved').waitFor()
  // No answer is prepared this time. Playwright dismisses a dialog nobody listens for, which would
  // keep the page where it is, so reaching the inventory shows that a saved change no longer
  // raises the question.
  await inventory.click()
  await expect(page).toHaveURL('/inventory')

  // Where Back leads out of the app, or the page is reloaded, the browser asks.
  await page.goto('/customers')
  await page.getByRole('button', { name: 'Add Customer' }).first().click()
  const customer = page.getByPlaceholder('Enter customer name')
  await customer.fill('Ada')
  // Both ways out are declined, so the page and the typed name must survive each. Browsers may
  // skip this question on a page the user has not yet touched; the earlier click on the button
  // counts as such a touch.
  for (const leave of [goBack, () => page.evaluate(() => setTimeout(() => location.reload()))])
    await answer(false, leave)
  await expect(customer).toHaveValue('Ada')
})

test('a product that loads slowly says so, and doesn’t open over what was opened since', async ({ page }) => {
  const store = await openStore()
  await shelve(store, [{ name: 'Mug', price: 9 }])
  await signIn(page, store, '/inventory')
  // The list has to be loaded before requests are held, so that what is held back is the editor's
  // own request for the one variant.
  await page.getByText('1 variant shown').waitFor()
  const answer = await holdRequests(page, /inventory_view.*variant_id=eq/)
  await page.getByRole('button', { name: 'Edit Mug' }).click()
  await expect(page.getByRole('dialog', { name: 'Edit Product' })).toContainText('Loading product…')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Import', exact: true }).first().click()
  // Begun before the held answer is released, so the late response cannot slip by. It arrives
  // while the import dialog is open, which is the moment under test.
  const response = page.waitForResponse(/inventory_view.*variant_id=eq/)
  answer()
  await response
  await page.getByRole('dialog', { name: 'Import Inventory' }).getByRole('button', { name: 'Cancel' }).click()
  // Closing the import must leave no dialog at all; a product opened by the late answer would show
  // up here. Opening the same product again afterwards shows that the abandoned load does no
  // lasting harm.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await page.getByRole('button', { name: 'Edit Mug' }).click()
  await expect(page.getByRole('dialog').getByLabel('Product Name')).toHaveValue('Mug')
})

test('a product of three options has sixty variants, and only the changed one is written', async ({
  page,
}) => {
  // Triples the time limit, as sixty rows are filled in one by one.
  test.slow()
  const store = await openStore()
  await signIn(page, store, '/inventory')
  await page.getByRole('button', { name: 'Add with Variants' }).click()
  const editor = page.getByRole('dialog', { name: 'Add New Product & Variants' })
  await editor.getByLabel('Product Name').fill('Linen Shirt')
  await chooseCategory(page, 'Bakery')
  const options = [
    ['Color', 'Red, Blue, Green, Sand, Black'],
    ['Size', 'S, M, L, XL'],
    ['Cut', 'Slim, Wide, Long'],
  ]
  // The first option field is already there, so a further one is added only from the second round
  // on. Five colours, four sizes and three cuts give 5 × 4 × 3 = 60 variants.
  for (const [at, [name = '', values = '']] of options.entries()) {
    if (at > 0) await editor.getByRole('button', { name: 'Add option' }).click()
    await editor.getByLabel(`Option ${at + 1}`, { exact: true }).fill(name)
    await editor.getByLabel(`Values of option ${at + 1}`).fill(values)
  }
  await expect(editor.getByText('60 variants will be generated')).toBeVisible()
  await editor.getByRole('button', { name: 'Generate variants' }).click()
  await editor.getByLabel('Select all variants').check()
  const price = editor.getByLabel('Price for the selected variants')
  await price.fill('240')
  await editor.getByLabel('Cost for the selected variants').fill('1100')
  // A click marks what was typed before.
  await price.click()
  // The click has marked the 240, so typing replaces it. Had the click only placed the cursor,
  // both numbers would end up joined in the field. Price and cost are then applied in two ways, by
  // Enter and by the button.
  await page.keyboard.type('2400', { delay: 90 })
  await expect(price).toHaveValue('2400')
  await page.keyboard.press('Enter')
  await editor.getByRole('button', { name: 'Set cost' }).click()
  const skus = editor.getByRole('textbox', { name: 'SKU' })
  await expect(skus).toHaveCount(60)
  // The last option varies fastest: LS-0 is Red / S / Slim, LS-1 is Red / S / Wide and LS-59 is
  // the last one, Black / XL / Long, which is renamed below. Later checks rely on these positions.
  for (let at = 0; at < 60; at++) await skus.nth(at).fill(`LS-${at}`)
  await editor.getByRole('textbox', { name: 'Stock' }).first().fill('7')
  await editor.getByRole('textbox', { name: 'Name', exact: true }).last().fill('Black / XL / Loose')

  await editor.getByRole('button', { name: 'Details of Red / S / Wide' }).click()
  await editor.getByRole('radio', { name: 'Barcode-based' }).check()
  const units = editor.getByLabel('Scan barcodes to receive inventory')
  for (const code of ['UNIT0001', 'UNIT0002']) await scan(page, units, code)
  await expect(editor.getByText('Scanned barcodes (2 items):')).toBeVisible()
  await editor.getByRole('radio', { name: 'Quantity-based' }).check()
  // Changing the mode carries the count of units over as the quantity. Index 1 is the row of Red /
  // S / Wide, the second one generated.
  await expect(editor.getByRole('textbox', { name: 'Stock' }).nth(1)).toHaveValue('2')
  await editor.getByRole('radio', { name: 'Barcode-based' }).check()
  await upload(page, editor.getByRole('button', { name: 'Upload image', exact: true }))
  await expect(editor.getByRole('img', { name: 'Variant' })).toBeVisible()
  await expectAccessible(page)

  // One cut instead of three would leave 20 variants and remove 40. Cancelling must keep all 60
  // even though the option field now reads differently, and the save that follows confirms that
  // number.
  await editor.getByLabel('Values of option 3').fill('Slim')
  await editor.getByRole('button', { name: 'Generate variants' }).click()
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText('will remove 40 variant(s) that already have data (Red / S / Wide,')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await editor.getByRole('button', { name: 'Add Product & Variants' }).click()
  await expect(page.getByText('Linen Shirt with 60 variants has been created')).toBeVisible()
  const renamed = await store.client
    .from('product_variants')
    .select('variant_attributes')
    .eq('sku', 'LS-59')
    .single()
  // The new name was typed as one text, yet its last part must also have reached the variant's Cut
  // attribute.
  expect(renamed.data?.variant_attributes).toMatchObject({ Color: 'Black', Size: 'XL', Cut: 'Loose' })

  // Lists just the variants with stock, in SKU order, so the first entry is LS-0 and the second
  // LS-1. It serves as the yardstick before and after the edit, the deletion and the restoring.
  const stocked = async () => {
    const { data } = await store.client
      .from('inventory_view')
      .select('variant_name, tracking_mode, stock, variant_id')
      .eq('store_id', store.id)
      .gt('stock', 0)
      .order('sku')
    return data
  }
  expect(await stocked()).toMatchObject([
    { variant_name: 'Red / S / Slim', tracking_mode: 'quantity', stock: 7 },
    { variant_name: 'Red / S / Wide', tracking_mode: 'barcode', stock: 2 },
  ])

  await page.getByRole('button', { name: 'Edit Linen Shirt' }).first().click()
  const again = page.getByRole('dialog', { name: 'Edit Product & Variants' })
  await again.getByRole('button', { name: 'Remove Red / S / Slim' }).click()
  await expect(question).toContainText('writes off its stock')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await again.getByRole('button', { name: 'Details of Red / S / Wide' }).click()
  await expect(again.getByText('UNIT0002')).toBeVisible()
  await scan(page, again.getByLabel('Scan barcodes to receive inventory'), 'UNIT0003')
  await expect(again.getByText('3auto')).toBeVisible()
  await again.getByRole('radio', { name: 'Quantity-based' }).check()
  await expect(again.getByRole('textbox', { name: 'Stock' }).nth(1)).toHaveValue('3')
  await again.getByRole('radio', { name: 'Barcode-based' }).check()
  // The first stocked variant is Red / S / Slim with 7 pieces. Taking 2 out leaves 5 in the store
  // while the open editor still shows 7.
  const sold = (await stocked())?.[0]?.variant_id ?? ''
  await takeOut(store, sold, 2)
  await again.getByRole('textbox', { name: 'Stock' }).first().fill('10')
  const sent = await sentBy(page, () =>
    again.getByRole('button', { name: 'Update Product & Variants' }).click(),
  )
  expect(sent.p_product).toEqual({
    id: expect.any(String),
    has_variants: true,
    known_variant_ids: expect.any(Array),
  })
  // An unchanged variant is sent as its id alone, so more than one key marks a changed one. Of the
  // sixty only the recounted one may remain; the unit scanned above is not part of this save.
  const changed = sent.p_variants.filter((variant: object) => Object.keys(variant).length > 1)
  expect(changed).toEqual([{ id: sold, stock: 10, stock_shown: 7, raises_shown: 1, held_shown: 0 }])
  // The store's stock no longer matches the 7 the editor had shown, so the typed 10 is not simply
  // written. The count given here is the one that must be stored.
  await page.getByLabel('On the shelf: Linen Shirt - Red / S / Slim').fill('8')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(again).toBeHidden()
  const before = await stocked()
  expect(before?.map(({ stock }) => stock)).toEqual([8, 3])

  await page.getByRole('button', { name: 'Delete Linen Shirt' }).first().click()
  await expect(question).toContainText('with all its 60 variants')
  await question.getByRole('button', { name: 'Delete' }).click()
  // Polled, since the page finishes the deletion in its own time. Restoring must bring back the
  // same variants with the same stock, 8 and 3.
  await expect.poll(stocked).toEqual([])
  await page.getByLabel('Show active or deleted records').selectOption('deleted')
  await page.getByRole('button', { name: 'Restore' }).click()
  await expect.poll(stocked).toEqual(before)
})

test('a new size says that it would be sold online at the price of the others', async ({ page }) => {
  const store = await openStore()
  const { product } = (await shelve(store, [{ name: 'Coffee', price: 5 }]))('Coffee')
  // The product now costs 5 in the shop and 4 online. A new size at 80 would also go online at 4,
  // which calls for the warning; at 5, like the others, it does not.
  await store.client.from('products').update({ online_price: 4 }).eq('id', product).throwOnError()
  await signIn(page, store, '/inventory')
  await page.getByRole('button', { name: 'Add variants' }).click()
  await page.getByRole('button', { name: 'Add Variant', exact: true }).click()
  const price = page.getByRole('textbox', { name: 'Price', exact: true }).last()
  const warning = page.getByText('sold online at the price of the others')
  await price.fill('80')
  await expect(warning).toHaveCount(1)
  await price.fill('5')
  await expect(warning).toHaveCount(0)
  // The warning is easily out of sight.
  await price.fill('80')
  const names = page.getByRole('textbox', { name: 'Name', exact: true })
  await names.first().fill('250 g')
  await names.last().fill('5 kg')
  await page.getByRole('textbox', { name: 'SKU' }).last().fill('COFFEE-5')
  // all() takes the fields present at that moment and does not wait. Both rows are already there,
  // since their names were filled just before.
  for (const cost of await page.getByRole('textbox', { name: 'Cost', exact: true }).all())
    await cost.fill('3')
  await chooseCategory(page, 'Bakery')
  await page.getByRole('button', { name: 'Update Product & Variants' }).click()
  const question = page.getByRole('alertdialog', { name: /Sell 5 kg online at .*4\.00\?/ })
  await question.getByRole('button', { name: 'Back' }).click()
  await expect(price).toHaveValue('80')
  // The online price is removed while the editor stays open. The next save must go through as it
  // is, for no step here answers a question.
  await store.client.from('products').update({ online_price: null }).eq('id', product).throwOnError()
  await page.getByRole('button', { name: 'Update Product & Variants' }).click()
  await expect(page.getByText('Coffee and its variants have been updated')).toBeVisible()
})

test('an edit asks for the stock if goods were sold meanwhile, and takes the product’s own fields along', async ({
  page,
}) => {
  const store = await openStore()
  const tea = (await shelve(store, [{ name: 'Tea', price: 5, stock: 10 }]))('Tea')
  await signIn(page, store, '/inventory')
  const edit = page.getByRole('button', { name: 'Edit Tea' })
  await expect(edit).toBeVisible()
  // The list was loaded with 10 pieces before 3 are taken out, so a field reading 7 shows that the
  // editor fetches the stock anew instead of using the list's figure.
  await takeOut(store, tea.variant, 3)
  await edit.click()
  const editor = page.getByRole('dialog', { name: 'Edit Product' })
  await expect(editor.getByLabel('Stock Quantity')).toHaveValue('7')
  await chooseCategory(page, 'Bakery')
  // Counting as many as are shown is a count too.
  await editor.getByLabel('Stock Quantity').selectText()
  // Replaces the 7 with another 7. The value stays the same but counts as entered, so when one
  // more piece is sold before the save, the page must ask: 7 counted against 6 in the store.
  await page.keyboard.insertText('7')
  await takeOut(store, tea.variant, 1)

  await editor.getByRole('button', { name: 'Add a field' }).click()
  await editor.getByLabel('Kind of information').selectOption('weight')
  await editor.getByRole('textbox', { name: 'Name', exact: true }).fill('Net')
  await page.keyboard.press('Enter')
  const net = editor.getByRole('textbox', { name: 'Net', exact: true })
  await net.fill('heavy')
  const save = editor.getByRole('button', { name: 'Update Product' })
  await save.click()
  await expect(editor.getByText('Net must be written as JSON')).toBeVisible()
  await expect(net).toBeFocused()
  await net.clear()
  // Typed key by key, so the field passes through "1.", which is not valid JSON, and "1.0". It has
  // to leave such half-finished text alone for 1.05 to come out, which is read back below as a
  // number.
  await net.pressSequentially('1.05')
  await save.dblclick()
  await expect(page.getByRole('row', { name: 'Tea 7 6' })).toBeVisible()
  // The dialog and a click mark the count that stands there. A further click is for a correction.
  const shelf = page.getByLabel('On the shelf: Tea')
  await expect(shelf).toBeFocused()
  // The first click marks the count, so the 1 replaces it; after the second click and End another
  // 1 is appended, giving 11. That figure must be what is stored.
  await shelf.click()
  await page.keyboard.insertText('1')
  await shelf.click()
  await page.keyboard.press('End')
  await page.keyboard.insertText('1')
  await expect(shelf).toHaveValue('11')
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await expect(editor).toBeHidden()
  await expectStock(store, tea, 11)
  const { data } = await store.client.rpc('custom_fields_for_entity', {
    p_store_id: store.id,
    p_entity_type: 'products',
    p_entity_id: tea.product,
  })
  expect(data).toMatchObject([{ field_name: 'net', value: 1.05 }])
})

test('units of a saved product are received at once, one for each scan', async ({ page }) => {
  const store = await openStore()
  const radio = (await shelve(store, [{ name: 'Radio', price: 50, units: ['RADIO001'] }]))('Radio')
  await signIn(page, store, '/inventory')
  await page.getByRole('button', { name: 'Edit Radio' }).click()
  const editor = page.getByRole('dialog', { name: 'Edit Product' })
  // Scanned at once, while the name has the focus.
  await expect(editor.getByText('Scanned Barcodes (1 items):')).toBeVisible()
  // The product's own unit is listed by now, so the scan falls on a loaded editor. The code must
  // join the units and leave the focused name as it was.
  await scanCodes(page, '356938035643817')
  await expect(editor.getByRole('cell', { name: '356938035643817' })).toBeVisible()
  await expect(editor.getByLabel('Product Name')).toHaveValue('Radio')
  // The second is longer than the codes that are told from typing.
  for (const code of ['RADIO002', '356938035643809']) {
    await editor.getByRole('button', { name: 'Activate Scanner' }).click()
    await expect(editor.getByText('Scanner ready')).toBeVisible()
    await scanCodes(page, code)
    await expect(editor.getByRole('cell', { name: code })).toBeVisible()
  }
  // One unit from the start, one scanned into the name and two by way of the scanner button make
  // 4.
  await expect(editor.getByText('Scanned Barcodes (4 items):')).toBeVisible()

  // One that is only typed keeps the product from being saved without it, also where it is out of sight.
  const typed = editor.getByLabel('Scan Barcodes to Receive Inventory')
  await typed.fill('RADIO004')
  // On a slow line, the units that are read anew come after the next steps.
  const answer = await holdRequests(page, /barcode_inventory/)
  // Folds the section away with the typed code inside. The save must then stop and offer a way
  // back to it, and the code must still be there.
  await editor.getByRole('button', { name: 'Inventory tracking' }).click()
  await editor.getByRole('button', { name: 'Update Product' }).click()
  await editor.getByRole('button', { name: 'Show', exact: true }).click()
  await expect(editor.getByText('Press “Add” to receive this unit')).toBeVisible()
  await expect(typed).toHaveValue('RADIO004')
  await typed.fill('')

  await editor.getByRole('radio', { name: 'Quantity-based' }).check()
  // The answer to the fresh read of the units is still held back, yet the quantity must already be
  // 4. Only afterwards is it released.
  await expect(editor.getByLabel('Stock Quantity')).toHaveValue('4')
  answer()
  await editor.getByRole('radio', { name: 'Barcode-based' }).check()
  // Cancelling drops nothing that was scanned: the units were stored as they came in, so list and
  // store both show 4.
  await editor.getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByRole('row', { name: /Radio/ }).getByText('4', { exact: true })).toBeVisible()
  await expectStock(store, radio, 4)
})

test('pictures of a product are stored at once, and the next one leads when the main one goes', async ({
  page,
}) => {
  const store = await openStore()
  const mug = { p_store_id: store.id, p_product: { name: 'Mug' }, p_variants: [{ sku: 'MUG-1', price: 5 }] }
  const created = await store.client.rpc('create_product_with_variants', mug)
  await signIn(page, store, '/inventory')
  await page.getByRole('button', { name: 'Edit Mug' }).click()
  await page.getByRole('tab', { name: 'Media & Assets' }).click()
  const gallery = page.getByRole('region', { name: 'Product Media' })
  await expect(gallery.getByText('No media yet.')).toBeVisible()
  // The same bytes under two names, so the stored address can tell which of the two pictures
  // leads.
  const files = [PICTURE, { ...PICTURE, name: 'cup.png' }]
  await gallery.getByLabel(/Drop files/).setInputFiles(files)
  await expect(gallery.getByText('2 items')).toBeVisible()
  const tiles = gallery.getByRole('listitem')
  await expect(tiles.first().getByText('Primary')).toBeVisible()
  await tiles.nth(1).getByText('Add alt text…').click()
  await page.keyboard.type('A blue cup')
  await page.keyboard.press('Enter')
  await expect(tiles.nth(1).getByRole('img', { name: 'A blue cup' })).toBeVisible()
  await expectAccessible(page)

  await tiles.first().getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(gallery.getByText('1 item', { exact: true })).toBeVisible()
  await expect(tiles.getByText('Primary')).toBeVisible()
  const { data } = await store.client
    .from('products')
    .select('image')
    .eq('id', created.data?.product_id ?? '')
    .single()
  // After the main picture is deleted, the product row itself must point to the remaining one, not
  // just the badge in the gallery.
  expect(data?.image).toContain('cup.png')
  // Name and declared type still say PNG while the content is plain text, so the refusal has to
  // come from looking at the bytes.
  await gallery.getByLabel(/Drop files/).setInputFiles({ ...PICTURE, buffer: Buffer.from('Dear diary') })
  await expect(gallery.getByText('mug.png is not a picture.')).toBeVisible()

  // An upload ends with the editor that it was begun in.
  await page.route('**/object/upload/**', () => {})
  // The route above neither continues nor answers, so the upload stays under way for as long as
  // the page lets it.
  const sending = page.waitForRequest(/object\/upload/)
  await gallery.getByLabel(/Drop files/).setInputFiles(PICTURE)
  const upload = await sending
  // Matches this very request, so the failure of another one would not pass for it. Cancelling the
  // editor must abort the upload, which the browser reports as a failed request.
  const ended = page.waitForEvent('requestfailed', (request) => request === upload)
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await ended
})
