/*
 * Drives the pages of a point of sale in a real browser and checks what a sale leaves on the
 * screen, in the database, on the receipt and in the ledger. A test opens a store of its own,
 * shelves goods, signs somebody in and then scans, types or clicks, often while a second client
 * changes the same store behind the page. The order of steps carries the meaning: routes and waits
 * are set up before the action that sends the request, and an awaited text or amount shows that
 * the page has caught up before the next step. Held, aborted or lost answers put the page into
 * states that otherwise last a moment. Amounts are in the expectations as literals, so a changed
 * price or stock in the setup has to be followed through the whole test.
 */
import type { Page, Route } from '@playwright/test'
import {
  connect,
  expect,
  expectAccessible,
  type FreshStore,
  keys,
  openStore,
  signIn,
  test,
} from '../support/fixtures.ts'
import { holdRequests } from '../support/held-requests.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { standInForPrintDialog } from '../support/print-dialog.ts'
import { scan } from '../support/scanner.ts'
import {
  expectBooks,
  expectStock,
  hireCashier,
  lastSale,
  openTill,
  receiptText,
  sellForCash,
  shelve,
} from '../support/shop.ts'
import { translatePages } from '../support/translation.ts'

test.beforeEach(({ page }) => standInForPrintDialog(page))

/** A dialog hides it from people who can't see it. */
const cart = (page: Page, includeHidden = false) =>
  page.getByRole('region', { name: 'Shopping Cart', includeHidden })
/**
 * A form has this role only as long as it has an accessible name, so the lookup also fails when
 * the name is lost.
 */
const summary = (page: Page) => page.getByRole('form', { name: 'Sales Summary' })

/** Returns what lets the answer through. */
async function scanUnanswered(page: Page, code: string) {
  // The hold comes first, then the wait, then the scan. A lookup that left before the hold would
  // be answered at once, and one that left before the wait would be missed, so that the test would
  // hang.
  const answer = await holdRequests(page, /find_unit_for_sale/)
  const lookup = page.waitForRequest(/find_unit_for_sale/)
  await scan(page, code)
  // Returning only after the request was seen guarantees that the caller's next steps happen while
  // the answer is still outstanding.
  await lookup
  return answer
}

/**
 * Changes the count past the page, as a delivery booked elsewhere would. The number is the new
 * stock and not an addition: counting in 1 and later 2 leaves 2. A refused change throws here, not
 * as a puzzling failure further down.
 */
const countIn = ({ client, id }: FreshStore, variant: string, stock: number) =>
  client
    .rpc('change_variant_stock', { p_store_id: id, p_variant_id: variant, p_changes: { stock } })
    .throwOnError()

test('a new store accepts cash at its first sale, also at the till of a cashier who asked for it', async ({
  page,
  browser,
  baseURL,
}) => {
  // The empty object is not the same as no argument: with it the store takes no cash yet, which is
  // what makes the "Accept cash" button appear further down.
  const store = await openTill({})
  await shelve(store, [{ name: 'Soap', price: 100, barcode: '6001000000001' }])
  // A page from the browser itself comes with its own context, so the owner and the cashier are
  // signed in side by side. The fixture doesn't own it, hence the close at the end.
  const office = await browser.newPage({ baseURL })
  await signIn(page, await hireCashier(store), '/sales/new')
  await signIn(office, store, '/sales/new')
  for (const till of [page, office]) {
    await expect(till.getByRole('table', { name: 'Products' })).toBeVisible()
    await scan(till, '6001000000001')
    await till.getByRole('button', { name: 'Proceed to Checkout' }).click()
  }
  // The advice is awaited before the button is counted. A count of zero would also hold for a
  // checkout that has not been drawn yet, and would then prove nothing.
  await expect(summary(page)).toContainText('Ask the store’s owner')
  await expect(page.getByRole('button', { name: 'Accept cash' })).toHaveCount(0)

  await office.getByRole('button', { name: 'Accept cash' }).click()
  // Nothing is clicked or reloaded on the cashier's page after the owner has accepted cash. The
  // choice of cash has to reach it by itself.
  for (const till of [office, page]) {
    await expect(till.getByRole('button', { name: 'Cash', exact: true })).toHaveAttribute(
      'aria-pressed',
      'true',
    )
    await expect(till.getByRole('button', { name: 'Complete Payment' })).toBeEnabled()
  }
  await office.close()
})

test('long codes are heard after a click elsewhere, and of two units the one put back is not sold', async ({
  page,
}) => {
  const store = await openTill()
  const units = ['356938035643801', '356938035643802', 'imei-03']
  await shelve(store, [{ name: 'Phone', price: 200, units }])
  await signIn(page, await hireCashier(store), '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  // Scans one after the other, waiting for the quantity 1 and then 2. The wait fixes the order of
  // the units in the cart, on which the next step relies: "One less" puts back the unit scanned
  // last.
  for (const [at, code] of units.slice(0, 2).entries()) {
    await scan(page, code)
    await expect(cart(page).getByLabel('Quantity of Phone')).toHaveValue(String(at + 1))
  }
  // The click lands outside the search field, so the scan after it has to be heard without the
  // help of a click back into that field.
  await cart(page).getByRole('button', { name: 'One less: Phone' }).click()
  await expect(page.getByText('Taken out: 356938035643802')).toBeVisible()
  // Its label has capitals where the list had none.
  await scan(page, 'IMEI-03')
  // Of the units ending in 801 and 802 the second was put back, so the new scan joins the first.
  // The cart shows the code as the stock list spells it, in small letters, and not as it was
  // scanned.
  await expect(cart(page)).toContainText('356938035643801, imei-03')
  // Whoever puts it back may still be comparing its code.
  await expect(page.getByText('Taken out: 356938035643802')).toBeVisible()
})

test('a scanned unit that was sold meanwhile is named, and another takes its place', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Phone', price: 200, units: ['IMEI-01', 'IMEI-02', 'IMEI-03'] }])
  await signIn(page, await hireCashier(store), '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, 'IMEI-01')
  await expect(cart(page)).toContainText('IMEI-01')
  // The second scan waits until the first unit is in the cart, which keeps the order of the two
  // codes in the text below certain.
  await scan(page, 'IMEI-02')
  await expect(cart(page)).toContainText('IMEI-01, IMEI-02')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  // Two phones at 200 each. Waiting for the amount shows that the checkout is ready before the
  // stock is changed under it.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('400.00')
  // Naming the code makes the other sale take exactly IMEI-01, one of the two units in the open
  // cart. It goes straight to the database, so the page can't know of it before it tries to
  // complete its own sale.
  const items = [{ variant_id: goods('Phone').variant, quantity: 1, scanned_barcodes: ['IMEI-01'] }]
  await store.client
    .rpc('create_pos_sale', {
      p_store_id: store.id,
      p_payload: { items, total: 200, payment_method: 'cash' },
    })
    .throwOnError()
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(page.getByRole('alert')).toContainText('IMEI-01 has been sold or packed meanwhile')
  // The scan fills the place that IMEI-01 has left and doesn't make a third phone: the cart holds
  // IMEI-02 and IMEI-03, and the sale comes to 2 × 200 = 400 as before.
  await scan(page, 'IMEI-03')
  await expect(cart(page)).toContainText('IMEI-02, IMEI-03')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(cart(page)).toContainText('Sale completed: KSh 400.00')
})

test('a sale takes the units that the till names, gifts too, and names others for those sold meanwhile', async ({
  page,
}) => {
  const store = await openTill()
  const units = ['IMEI-01', 'IMEI-02', 'IMEI-03', 'IMEI-04']
  const goods = await shelve(store, [{ name: 'Phone', price: 200, units }])
  const { product: productId, variant: variant_id } = goods('Phone')
  // The same list serves as what must be bought and as what is given, so one phone bought brings a
  // second one free.
  const gift = [{ productId, quantity: 1 }]
  // With defaultToNull off, columns that the row doesn't name get the defaults of the table
  // instead of null. The option applies to bulk inserts, which is why a single row is passed as an
  // array.
  await store.client
    .from('promotions')
    .insert(
      [
        {
          ...RUNNING,
          store_id: store.id,
          min_purchase: 0,
          name: 'One more',
          type: 'bogo',
          value: 'KSh 200',
          bogo_required_products: gift,
          bogo_free_products: gift,
        },
      ],
      { defaultToNull: false },
    )
    .throwOnError()
  await signIn(page, await hireCashier(store), `/sales/new?product=${productId}`)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  // The address put one phone into the cart without a scan. The till proposes IMEI-01 for the paid
  // piece and IMEI-02 for the free one, and the cashier has to be told both.
  await expect(page.getByText('Not scanned: IMEI-01.')).toBeVisible()
  await expect(page.getByText('Hand over: IMEI-02')).toBeVisible()
  // Sold past the page, this phone is IMEI-01, the first in stock. The till must then find a
  // replacement: IMEI-02 becomes the paid unit and IMEI-03 the free one.
  await sellForCash(store, goods('Phone'), 200, { total: 200 })
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(page.getByRole('alert').filter({ hasText: 'Hand over IMEI-03' })).toContainText('IMEI-01')
  await expect(cart(page)).toContainText('Sale completed: KSh 200.00')
  // The notice goes while the cashier still talks to the customer.
  await expect(cart(page)).toContainText('Hand over IMEI-02, IMEI-03')
  // An array given to toMatchObject must also agree in length, so this proves that there are two
  // lines and no third. The units recorded are those that the cashier was told to hand over.
  expect((await lastSale(store)).sale_items).toMatchObject([
    { price: 200, items: { scannedBarcodes: ['IMEI-02'] } },
    { price: 0, items: { scannedBarcodes: ['IMEI-03'] } },
  ])
  // Of four units one went to the other sale and two to this one. A unit marked as sold without
  // being handed over, or the reverse, would show here.
  const left = await store.client
    .from('barcode_inventory')
    .select('barcode')
    .match({ variant_id, status: 'available' })
  expect(left.data).toEqual([{ barcode: 'IMEI-04' }])
})

test('a slow answer to a scan neither takes the cashier off another page nor holds up a sale', async ({
  page,
}) => {
  const store = await openTill()
  await shelve(store, [
    { name: 'Soap', price: 100, barcode: '6001000000001' },
    { name: 'Candle', price: 20, barcode: '6001000000002', stock: 0 },
    { name: 'Tape', price: 30, barcode: '0602004061256' },
    { name: 'Novel', price: 20, barcode: '305310234X' },
  ])
  await signIn(page, await hireCashier(store), '/sales')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  const answerLookup = await scanUnanswered(page, '6001000000001')
  // The soap is added by hand while the scan of the same soap is still unanswered. The cart must
  // stay at one piece, hence 100 and not 200 at the checkout.
  await page.getByRole('button', { name: 'Add to Cart: Soap' }).click()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(page.getByLabel('Cash Amount')).toHaveValue('100.00')
  // Let through only now, the answer meets an open checkout. Adding the soap would change an
  // amount that the customer may already have been told, so the cashier gets a message instead.
  answerLookup()
  await expect(page.getByText('Not added: Soap')).toBeVisible()
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(cart(page)).toContainText('Sale completed: KSh 100.00')

  // What would release these requests is dropped on purpose. They stay unanswered to the end of
  // the test, and the message about the candle has to come without fresh stock figures.
  await holdRequests(page, /inventory_view\?select=variant_id/)
  await scan(page, '6001000000002')
  await expect(page.getByText('Product out of stock: Candle')).toBeVisible()
  // Its scanner leaves out the zero of the list, and the catalogue knows that without asking.
  await holdRequests(page, /find_unit_for_sale/)
  // The lookup of units is held as well and isn't released, so both of the following products can
  // reach the cart only through what the page already has.
  await scan(page, '602004061256')
  await expect(cart(page)).toContainText('KSh 30.00')
  // So it does where the list has a book's old number.
  await scan(page, '9783053102341')
  // The list has 305310234X. The scanned number is 978, the same nine digits and a new check
  // digit: with weights 1 and 3 in turn the first twelve digits add up to 89, and 1 is missing to
  // 90. The cart goes from 30 to 50.
  await expect(cart(page)).toContainText('KSh 50.00')
})

test('a scan whose answer is lost is not taken for a sold unit, and a late one changes no cart but its own', async ({
  page,
}) => {
  const store = await openTill()
  await shelve(store, [
    { name: 'Soap', price: 100, barcode: '6001000000001' },
    { name: 'Phone', price: 200, units: ['IMEI-01'] },
  ])
  await signIn(page, await hireCashier(store), '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000001')
  await expect(cart(page)).toContainText('KSh 100.00')
  // With no route left, the next request could pass unseen while the browser goes back to holding them.
  await page.route(/find_unit_for_sale/, (route) => route.fallback())
  // The route registered last is asked first. This one aborts a single lookup and is then used up,
  // after which requests fall through to the route above it.
  await page.route(/find_unit_for_sale/, (route) => route.abort(), { times: 1 })
  await scan(page, 'IMEI-01')
  // A lost answer says nothing about the unit. The message must be about the failure, since "sold"
  // would make the cashier put away a phone that can still be sold.
  await expect(page.getByText('Failed to process barcode')).toBeVisible()
  const answerLookup = await scanUnanswered(page, 'IMEI-01')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  // The phone is still being looked up, so the checkout comes to the soap alone. Its late answer
  // must not raise this to 300.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('100.00')
  answerLookup()
  await expect(page.getByText('Not added: Phone. Scan it again.')).toBeVisible()
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(cart(page)).toContainText('Sale completed: KSh 100.00')
  // The empty cart shows that the phone was not quietly kept for the next customer either.
  await expect(cart(page)).toContainText('Your cart is empty')

  await scan(page, '6001000000001')
  await expect(cart(page)).toContainText('KSh 100.00')
  // The same late answer once more, now for a cart that is emptied while it is outstanding. It
  // must not start the next cart.
  const answerSecondLookup = await scanUnanswered(page, 'IMEI-01')
  await page.getByRole('button', { name: 'Empty cart' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Empty' }).click()
  answerSecondLookup()
  await expect(page.getByText('Not added: Phone. Its cart has been emptied.')).toBeVisible()
  await scan(page, 'IMEI-01')
  // Exactly one phone: 200. With the soap left over it would be 300, and with the late answer
  // counted in as well, 400.
  await expect(cart(page)).toContainText('KSh 200.00')
})

test('goods that have come in since the till opened are sold at once', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Soap', price: 100, barcode: '6001000000001', stock: 0 }])
  await signIn(page, await hireCashier(store), '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000001')
  // The refusal is awaited first, so that the page surely knows the soap as sold out when the
  // first piece comes in.
  await expect(page.getByText('Product out of stock: Soap')).toBeVisible()
  const receive = (stock: number) => countIn(store, goods('Soap').variant, stock)
  await receive(1)
  await scan(page, '6001000000001')
  await expect(cart(page)).toContainText('KSh 100.00')
  await receive(2)
  await scan(page, '6001000000001')
  // The page still goes by the stock it learnt last, 1, and refuses the second piece. This refusal
  // is expected; what matters is that it makes the page ask again.
  await expect(page.getByText('Maximum stock available: 1')).toBeVisible()
  // The button becomes enabled once the page has heard of the second piece. Without this wait the
  // next scan could come too early and be refused by the old limit.
  await expect(cart(page).getByRole('button', { name: 'One more: Soap' })).toBeEnabled()
  await scan(page, '6001000000001')
  await expect(cart(page)).toContainText('KSh 200.00')
  // The click that opens the checkout ends the typing.
  await cart(page).getByLabel('Quantity of Soap').fill('5')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  // Five were typed and two are in stock, so the quantity is cut to two and the checkout opens
  // with 2 × 100. The message has to survive the change of page.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('200.00')
  await expect(page.getByText('Maximum stock available: 2')).toBeVisible()
})

test('a till that is left open offers what has come in meanwhile', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Roll', price: 100, stock: 0 }])
  // The clock has to be replaced before the page is opened, so that the timers that the page sets
  // are ones that the test can wind forward.
  await page.clock.install()
  await signIn(page, await hireCashier(store), '/sales/new')
  const add = page.getByRole('button', { name: 'Add to Cart: Roll' })
  const oneMore = cart(page).getByRole('button', { name: 'One more: Roll' })
  await expect(add).toBeDisabled()
  // All of the first loading must be over before the stock changes. Otherwise the new count could
  // arrive with a request that was already on its way, and nothing would be shown about the later
  // refresh.
  await page.waitForLoadState('networkidle')
  await countIn(store, goods('Roll').variant, 1)
  // Jumps ahead by half a minute, which fires the timers that are due, without waiting that long.
  // The page is neither reloaded nor touched.
  await page.clock.fastForward(30_000)
  await add.click()
  // One piece in stock and one in the cart leave nothing to add. The button therefore has to
  // change from disabled to enabled with the next refresh, which the click on it waits for.
  await expect(oneMore).toBeDisabled()
  await page.waitForLoadState('networkidle')
  await countIn(store, goods('Roll').variant, 2)
  await page.clock.fastForward(30_000)
  await oneMore.click()
  await expect(cart(page)).toContainText('KSh 200.00')
})

test('an article that is refused amid fast scans is still named after the next one', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [
    { name: 'Soap', price: 100, barcode: '6001000000001', stock: 1 },
    { name: 'Tape', price: 30, barcode: '6001000000002' },
  ])
  await signIn(page, await hireCashier(store), '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  // Watched from the start, as it goes by itself.
  await Promise.all([
    expect(page.getByRole('alert').filter({ hasText: 'Cannot add more Soap' })).toBeVisible(),
    scan(page, '6001000000001', '6001000000001', '6001000000002'),
  ])
  // One soap at 100 and one tape at 30. The refused second soap costs the cart nothing, and the
  // scan right behind it isn't lost.
  await expect(cart(page)).toContainText('KSh 130.00')
})

test('a cashier reads that the tax service gave no tax', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Soap', price: 100 }])
  // Only the switch is set here, with no details of an account, so the service can give no tax.
  // The checkout has to fall back on the store's own rate, and must say so.
  await connect(keys().service)
    .from('integration_settings')
    .upsert({ store_id: store.id, avalara_enabled: true }, { onConflict: 'store_id' })
    .throwOnError()
  await signIn(page, await hireCashier(store), `/sales/new?product=${goods('Soap').product}`)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(summary(page)).toContainText("It is charged at the store's own rate, 0%.")
})

test('a sale whose answer was lost names the unit that it took, and so does its receipt', async ({
  page,
}) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Phone', price: 200, units: ['IMEI-01', 'IMEI-02'] }])
  await signIn(page, store, `/sales/new?product=${goods('Phone').product}`)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(page.getByText('Not scanned: IMEI-01.')).toBeVisible()
  // From here the page can't tell whether its sale was recorded. The database has it, with
  // IMEI-01, while the page hears nothing.
  await loseNextResponse(page, '**/rpc/create_pos_sale')
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(page.getByRole('alert')).toContainText('It is never recorded twice.')
  await page.reload()
  // The reloaded page proposes IMEI-02, which shows that IMEI-01 did go with the first attempt.
  // The proposal is now wrong for this sale, and the next steps check that it isn't what the
  // cashier is told in the end.
  await expect(page.getByText('Not scanned: IMEI-02.')).toBeVisible()
  // The wait starts before the click, since a download that begins earlier than the wait would be
  // missed.
  const receipt = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  // The second press gets the sale that was already recorded. Its unit counts, so the cashier must
  // hand over IMEI-01 although IMEI-02 was on the screen.
  await expect(cart(page)).toContainText('Hand over IMEI-01')
  expect(await receiptText(receipt)).toContain('S/N IMEI-01')
  await page.goto('/sales/history')
  await page.getByRole('button', { name: 'View Items' }).click()
  // The text of the cells or lines is read without anything between them, so the name and the code
  // stand together.
  await expect(page.getByRole('table', { name: 'Items' })).toContainText('PhoneIMEI-01')
})

test('units that were not scanned are named, and a scan says which ones they are', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Phone', price: 200, units: ['IMEI-01', 'IMEI-02', 'IMEI-03'] }])
  // Gives the product a code that isn't the code of a single piece. The end of the test relies on
  // it to search for the phone and to scan it.
  await store.client
    .from('product_variants')
    .update({ gtin: '4006381333931' })
    .eq('id', goods('Phone').variant)
    .throwOnError()
  await signIn(page, await hireCashier(store), '/sales')
  await page.getByRole('button', { name: 'Add to Cart: Phone' }).click()
  await expect(cart(page)).toContainText('Not scanned: IMEI-01.')
  // One phone is in the cart, with IMEI-01 as a mere proposal. Scanning IMEI-03 tells which piece
  // it really is, so it replaces the proposal and the quantity stays 1.
  await scan(page, 'IMEI-03')
  await expect(page.getByText('Scanned, not added again: Phone')).toBeVisible()
  await expect(cart(page)).not.toContainText('Not scanned')
  await cart(page).getByRole('button', { name: 'One more: Phone' }).click()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(page.getByText('Phone x 2')).toBeVisible()
  // Of two phones one is known, IMEI-03. For the other the till proposes the first unit that is
  // free, again IMEI-01.
  await expect(page.getByText('Not scanned: IMEI-01.')).toBeVisible()

  const notice = page.getByText('Product not found')
  // An unknown code puts up a message that must not outlive the next good scan: read late, it
  // would seem to be about the phone.
  await scan(page, 'UNKNOWN-1')
  await expect(notice).toBeVisible()
  await scan(page, 'IMEI-02')
  await expect(cart(page)).toContainText('IMEI-03, IMEI-02')
  await expect(notice).toBeHidden()
  // The scan named the second phone and added none: two pieces and two codes. The quantity and the
  // number of codes have to agree before the sale.
  await expect(cart(page).getByLabel('Quantity of Phone')).toHaveValue('2')

  // The maker's code is on every one of them.
  await page.getByRole('searchbox').fill('4006381333931')
  await expect(page.getByRole('table', { name: 'Products' })).toContainText('Phone')
  // The field is emptied so that the scan isn't mixed with the same digits left over from the
  // search.
  await page.getByRole('searchbox').fill('')
  await scan(page, '4006381333931')
  await expect(page.getByRole('dialog')).toContainText('Phone uses barcode tracking.')
})

test('a sale begins with all that is scanned on another page while the till opens', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [
    { name: 'Soap', price: 100, barcode: '6001000000001' },
    { name: 'Candle', price: 20, barcode: '6001000000002' },
    { name: 'Tea', price: 3, barcode: '6001000000003' },
  ])
  await signIn(page, await hireCashier(store), '/sales')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  // The till opens once the first product is found.
  const lookups: Route[] = []
  // Keeps the three requests instead of answering them. The void makes the handler return nothing,
  // where push would return a number.
  await page.route(/find_unit_for_sale/, (route) => void lookups.push(route))
  // Holds the code of the till's page too. The scans are thus found at a time when there is no
  // till yet that could take them, and have to be kept until it opens.
  const loadTill = await holdRequests(page, /new-sale-page/)
  await scan(page, '6001000000001', '6001000000002', '6001000000003')
  // Goes on only when all three lookups have been sent. Released one by one, the first could open
  // the till before the others were asked.
  await expect.poll(() => lookups.length).toBe(3)
  await Promise.all(lookups.map((lookup) => lookup.continue()))
  await expect(page.getByText('Product found!').first()).toBeVisible()
  loadTill()
  // 100 + 20 + 3. The three prices differ so that the sum tells which scan was lost or counted
  // twice.
  await expect(cart(page)).toContainText('KSh 123.00')
  const count = cart(page).getByLabel('Quantity of Soap')
  await count.click()
  await scan(page, '6001000000001')
  // The field loses the focus, as the digits of a code must not end up in the quantity. The scan
  // counts as one more soap: 123 + 100 = 223.
  await expect(count).not.toBeFocused()
  await expect(cart(page)).toContainText('KSh 223.00')

  // Typed into the wrong box, the next product is no quantity.
  await count.click()
  // Typed with pauses of 90 ms, this counts as a person's typing and not as a scan. Picking the
  // digits out of it would give a quantity of 1, 5 or 15, so the entry is refused as a whole and
  // the total stays.
  await page.keyboard.type('1 tea 5', { delay: 90 })
  await page.keyboard.press('Enter')
  await expect(page.getByText('it was no number').first()).toBeVisible()
  await expect(cart(page)).toContainText('KSh 223.00')
})

test('a cash sale with change, by scanner and keyboard alone, and the next customer', async ({ page }) => {
  const store = await openTill()
  // The units have one code with a hyphen and one without, and the soap's price has cents, so that
  // sums and change show errors of rounding.
  const goods = await shelve(store, [
    { name: 'Soap', price: 120.5, barcode: '6001000000001' },
    { name: 'Drill', price: 4000, units: ['UNIT-0001', 'UNIT0002'] },
    { name: 'Green Tea', price: 300, barcode: '4001000000002' },
  ])
  await signIn(page, await hireCashier(store), '/sales/new')
  const search = page.getByRole('searchbox', { name: 'Search products' })
  await expect(search).toBeFocused()
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()

  // Three codes in one go: 2 × 120.50 + 4,000 = 4,241. The search field must be empty and focused
  // afterwards, or the next typing would be added to the last code.
  await scan(page, '6001000000001', '6001000000001', 'UNIT0002')
  await expect(cart(page)).toContainText('KSh 4,241.00')
  await expect(search).toBeFocused()
  await expect(search).toHaveValue('')
  // A unit exists once, so its second scan must not raise the quantity, unlike that of the soap.
  await scan(page, 'UNIT0002')
  await expect(page.getByText('Barcode UNIT0002 already in cart')).toBeVisible()
  // The soap's code begins like this one.
  await scan(page, '6001')
  await expect(page.getByText('Barcode: 6001')).toBeVisible()

  await page.keyboard.type('green')
  await page.keyboard.press('Enter')
  // Typing part of a name and pressing Enter adds the product found: 4,241 + 300.
  await expect(cart(page)).toContainText('KSh 4,541.00')
  // The number is in both codes, but was meant as a quantity.
  for (const number of ['1', '100']) {
    await page.keyboard.type(number, { delay: 90 })
    await page.keyboard.press('Enter')
    // The exact match matters: "Barcode: 1" is also the beginning of "Barcode: 100".
    await expect(page.getByText(`Barcode: ${number}`, { exact: true })).toBeVisible()
    await expect(cart(page)).toContainText('KSh 4,541.00')
  }
  // The last line is to be three of them.
  await page.keyboard.press('*')
  await page.keyboard.type('3')
  await page.keyboard.press('Enter')
  // The tea was the last line and goes from one to three, so 600 is added to 4,541. The star sets
  // the quantity and doesn't add to it, which would have made four.
  await expect(cart(page)).toContainText('KSh 5,141.00')
  // With the cart closed, the quantity is typed where products are searched for.
  await page.getByRole('button', { name: /^Cart/ }).click()
  await page.waitForTimeout(500)
  for (const count of [2, 3]) {
    await search.focus()
    await page.keyboard.type(`*${count}`, { delay: 90 })
    await page.keyboard.press('Enter')
    // Two soaps and one drill are in the cart besides the tea, hence the 3: the button shows 5 and
    // then 6. The second round also brings the tea back to three for what follows.
    await expect(page.getByRole('button', { name: /^Cart/ })).toHaveText(`Cart (${count + 3})`)
  }
  await page.getByRole('button', { name: /^Cart/ }).click()
  await page.waitForTimeout(500)
  await search.focus()
  await page.keyboard.press('*')
  await page.keyboard.type('1.5', { delay: 90 })
  await page.keyboard.press('Enter')
  await expect(page.getByText('is sold in whole units')).toBeVisible()
  await page.keyboard.press('*')
  // The comma is read as a thousands separator, so 1,000 are wanted and not 1. The stock can't
  // meet that; the line keeps its three pieces and remembers the wish.
  await page.keyboard.type('1,000', { delay: 90 })
  await page.keyboard.press('Enter')
  await expect(page.getByText('Cannot add more Green Tea')).toBeVisible()
  await expect(cart(page)).toContainText('KSh 5,141.00')
  await expectAccessible(page)
  // The cart has to survive a reload, and with it the note about the larger quantity, which
  // otherwise would be forgotten before anybody acts on it.
  await page.reload()
  await expect(cart(page)).toContainText('KSh 5,141.00')
  // The notice is gone long before the customer pays.
  await expect(cart(page)).toContainText('1000 wanted')
  await expect(search).toBeFocused()
  // The digits that follow would name another product.
  await page.keyboard.press('*')
  await expect(cart(page).getByLabel('Quantity of Green Tea')).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(search).toBeFocused()
  // What was typed counts before the next scan, also without Enter.
  const soaps = cart(page).getByLabel('Quantity of Soap')
  await soaps.fill('1')
  await scan(page, '6001000000001')
  // The field had 2, is set to 1 and the scan makes it 2 again. Had the scan counted from the old
  // quantity, there would be 3, so this shows that the typed number came first.
  await expect(soaps).toHaveValue('2')
  await expect(search).toBeFocused()

  await page.keyboard.press('Enter')
  await expect(page.getByText('Green Tea x 3 (1000 wanted)')).toBeVisible()
  await summary(page).getByRole('button', { name: 'Cash', exact: true }).click()
  await expect(page.getByLabel('Cash Amount')).toBeFocused()
  // The amount is filled in with the total: 241 for two soaps, 4,000 for the drill and 900 for the
  // tea. The soaps went to 1 and back to 2, so it is 5,141 as before.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('5141.00')
  await expectAccessible(page)
  // At a person's pace: quicker keys would be a scanner's, which may pause before the rest of its code.
  await page.keyboard.type('6000', { delay: 90 })
  // The typed 6000 replaces the proposed amount instead of being added to its digits: 6,000 −
  // 5,141 = 859 to give back.
  await expect(summary(page)).toContainText('KSh 859.00')
  // A code that no product has is no amount, and its Enter completes nothing.
  await scan(page, '16001000000008')
  await expect(page.getByText('Barcode: 16001000000008')).toBeVisible()
  await scan(page, '12345')
  await expect(page.getByText('Barcode: 12345')).toBeVisible()
  // After two scans of codes that no product has, the amount is still what the person typed.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('6000')
  // One thing more, while the customer is asked for their name: a code names nobody, and the cart is as it was.
  await page.getByLabel('Customer', { exact: true }).click()
  await expect(page.getByPlaceholder('Search by name, email, or phone...')).toBeFocused()
  await scan(page, '6001000000001')
  // The scan lands in the search for customers and is still taken as goods: 5,141 + 120.50. The
  // cart is shown again, and Enter leads back to the checkout with the new amount.
  await expect(cart(page)).toContainText('KSh 5,261.50')
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Cash Amount')).toHaveValue('5261.50')
  // A proposed amount is marked, and the first click leaves it so.
  await summary(page).getByRole('button', { name: 'KSh 5,300' }).click()
  // The click must leave the amount marked, so that the digits that follow replace it. Otherwise
  // 6000 would be put into the middle of 5300.
  await page.getByLabel('Cash Amount').click()
  await page.keyboard.type('6000', { delay: 90 })
  // Set up before the Enter that completes the sale, since the receipt may be downloaded at once.
  // It is awaited further down, where the file's name and its text are read from the same
  // download.
  const receipt = page.waitForEvent('download')
  await page.keyboard.press('Enter')

  // 6,000 − 5,261.50. The change has to be readable although the cart has already been emptied for
  // the next customer.
  await expect(page.getByRole('status').filter({ hasText: 'KSh 738.50' }).first()).toBeVisible()
  await expect(cart(page)).toContainText('Your cart is empty')
  await expect(search).toBeFocused()
  const sale = await lastSale(store)
  // The name has the id of the sale in it, so two receipts can't be mixed up; the digits and
  // hyphens behind it are left open.
  expect((await receipt).suggestedFilename()).toMatch(new RegExp(`^receipt-${sale.id}-[-\\d]+\\.pdf$`))
  expect(sale).toMatchObject({
    total: 5261.5,
    change: 738.5,
    payment_method: 'cash',
    processed_by_name: 'Kip Cashier',
  })
  await expect(page.locator('body')).toHaveAttribute('data-printed', '1')
  // Three soaps were sold of the ten that a product has when no stock is given, and one drill of
  // two.
  await expectStock(store, goods('Soap'), 7)
  await expectStock(store, goods('Drill'), 1)
  // A unit that has just been sold must not be offered again. The message gives its code, so that
  // the cashier can tell which piece it is about.
  await scan(page, 'UNIT0002')
  await expect(page.getByText('Sold, or kept for an online order')).toBeVisible()
  await expect(page.getByText('Barcode: UNIT0002')).toBeVisible()
  const { data: units } = await store.client
    .from('barcode_inventory')
    .select('barcode, status')
    .order('barcode')
  expect(units).toEqual([
    { barcode: 'UNIT-0001', status: 'available' },
    { barcode: 'UNIT0002', status: 'sold' },
  ])
  expect(await receiptText(receipt)).toMatch(
    /Soap 3 × KSh 120.50 KSh 361.50 .*TOTAL: KSh 5,261.50 .*Change: KSh 738.50/,
  )
  // Keyed by the number of the account, with one sign for debit and the other for credit. The
  // entries of a sale have to cancel out: 5,261.50 − 5,261.50 and 7 − 7.
  await expectBooks(store, sale.id, { 1001: 5261.5, 4001: -5261.5, 5001: 7, 1201: -7 })
  // Serial numbers often have a hyphen.
  await scan(page, 'UNIT-0001')
  await expect(cart(page)).toContainText('KSh 4,000.00')
  // The cart is emptied again, since the rest is about what the till shows between two customers.
  await page.getByRole('button', { name: 'Remove Drill' }).click()

  // Nobody in the other store that he works in waits for this change.
  const other = await openStore('Hillside')
  // The cashier's own id is taken from the sale that he made. With a place in a second store he
  // can switch between the two without signing in again.
  await connect(keys().service)
    .from('user_stores')
    .insert({ user_id: sale.created_by ?? '', store_id: other.id, role: 'cashier' })
    .throwOnError()
  // The reload makes the page learn of the second store, and shows that the change of the last
  // sale outlasts it.
  await page.reload()
  await expect(cart(page)).toContainText('KSh 738.50')
  await page.getByRole('button', { name: /^Corner Shop/ }).click()
  await page.getByRole('combobox', { name: 'Store' }).click()
  await page.keyboard.type('Hillside')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: /^Hillside/ })).toBeVisible()
  // Cart and change belong to a store and not to the browser as a whole. Carried over, the amount
  // would look like money owed to somebody in the other shop.
  await expect(cart(page)).toContainText('Your cart is empty')
  await expect(cart(page)).not.toContainText('KSh 738.50')
})

test('what is scanned while a sale is recorded and its receipt printed is the next customer’s', async ({
  page,
}) => {
  const store = await openTill()
  await shelve(store, [
    { name: 'Soap', price: 100, barcode: '6001000000001' },
    { name: 'Candle', price: 20, barcode: '4711' },
    { name: 'Phone', price: 3, units: ['PHONE-01'] },
  ])
  await signIn(page, await hireCashier(store), '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000001')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  // Resolves with the first request to the address, as the promise's own resolve is the route's
  // handler. The request then stays pending until the test continues or fulfils it, and later
  // requests pass because the route is used up. It has to be called before the request is caused.
  const next = (address: string) => new Promise<Route>((hold) => page.route(address, hold, { times: 1 }))
  const complete = page.getByRole('button', { name: 'Complete Payment' })
  const refused = next('**/rpc/create_pos_sale')
  await complete.click()
  const refusedSale = await refused
  // Scanned while the fate of the sale is open. As the sale is refused, its cart stays, and a
  // candle added to it unseen would go on the wrong bill.
  await scan(page, '4711')
  await refusedSale.fulfill({ status: 400, json: { code: 'P0001', message: 'Not now.' } })
  const refusal = 'What was scanned since was not added'
  await expect(page.getByText(refusal)).toBeVisible()
  await scan(page, '4711')
  // One soap and one candle: only the scan after the refusal counts. With the earlier one as well
  // it would be 140.
  await expect(cart(page)).toContainText('KSh 120.00')
  await scan(page, '4711')
  // The newer message shows at once, long before the older one would go by itself.
  await page.waitForFunction((refusal) => {
    // Runs within the page and checks both conditions in the same moment. The text comes in as an
    // argument because a function sent to the browser can't see the variables of the test.
    const text = document.body.textContent
    return text.includes('Added: ') && !text.includes(refusal)
  }, refusal)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()

  // Two holds split the end of the sale in two: first while it is recorded, then while the
  // printer's settings are read. Scans are made in both spans.
  const recording = next('**/rpc/create_pos_sale')
  const printing = next('**/printer_settings?*')
  await complete.click()
  const sale = await recording
  await scan(page, '4711', '6001000000001', 'PHONE-01')
  await sale.continue()
  const settings = await printing
  await scan(page, '4711')
  await settings.continue()
  // 20 + 100 + 3 were scanned while the sale was recorded and 20 more while it was printed, which
  // makes 143 for the next customer.
  await expect(cart(page)).toContainText('KSh 143.00')
  // One soap and two candles, 140. None of the four later scans has found its way into the
  // recorded sale.
  expect(await lastSale(store)).toMatchObject({ total: 140 })
})

/**
 * Dates so far apart keep the offers in force on whatever day the tests run. The tests further up
 * may use it too: their bodies run only after the whole module has been evaluated.
 */
const RUNNING = { status: 'active', start_date: '2020-01-01', end_date: '2999-12-31' }

/** Nia has a gift card of 500. */
async function welcomeNia({ client, id: store_id }: FreshStore): Promise<string> {
  const { data } = await client
    .from('customers')
    .insert({ store_id, name: 'Nia Otieno', email: 'nia@mail.test' })
    .select('id')
    .single()
    .throwOnError()
  // The card is tied to the customer, so the checkout offers it as soon as she is chosen. Her id
  // is returned for tests that compare it with the sale.
  const p_card = { code: 'NIA-500', value: 500, expiry_date: '2999-12-31', customer_id: data.id }
  await client.rpc('issue_gift_card', { p_store_id: store_id, p_card }).throwOnError()
  return data.id
}

/**
 * Asking for a single row gives data only if there is exactly one card in reach. With none or
 * several the result is undefined, and a comparison with a number fails.
 */
const balance = async ({ client }: FreshStore) =>
  (await client.from('gift_cards').select('balance').single()).data?.balance

// 1,200 less 120 for the promotion and 80 for the campaign, of which the card pays 500.
for (const { taxes, inside, tax, due, withoutCampaign, revenue } of [
  { taxes: 'on top of', inside: false, tax: 160, due: 660, withoutCampaign: '752.80', revenue: 1200 },
  { taxes: 'inside', inside: true, tax: 137.93, due: 500, withoutCampaign: '580.00', revenue: 1062.07 },
]) {
  // The offers leave 1,000. With 16% on top that is 1,160, less 500 from the card is 660. Inside,
  // 1,000 × 16 / 116 = 137.93 is part of the price and 500 is left. Without the campaign the base
  // is 1,080: 1,252.80 − 500 = 752.80, or 580 with the tax inside. Revenue is 1,200, or 1,200 −
  // 137.93 = 1,062.07.
  test(`a known customer gets every offer, with tax ${taxes} the prices`, async ({ page }) => {
    const store = await openTill()
    const goods = await shelve(store, [
      { name: 'Beans', price: 1000, barcode: '6001000000002' },
      { name: 'Filters', price: 200, barcode: '6001000000003' },
    ])
    const { client, id: store_id } = store
    const offer = { ...RUNNING, store_id, min_purchase: 0 }
    await client
      .from('tax_settings')
      .update({ default_tax_rate: 16, prices_include_tax: inside })
      .match({ store_id })
    const customer_id = await welcomeNia(store)
    // The two rows name different columns. Without the option, what one of them lacks would be
    // sent as null, and the table's defaults would not apply.
    await client
      .from('promotions')
      .insert(
        [
          { ...offer, name: 'Tenth off', type: 'discount', value: '10%' },
          {
            ...offer,
            name: 'Filters on us',
            type: 'bogo',
            value: 'KSh 200',
            bogo_required_products: [{ productId: goods('Beans').product, quantity: 1 }],
            bogo_free_products: [{ productId: goods('Filters').product, quantity: 1 }],
          },
        ],
        { defaultToNull: false },
      )
      .throwOnError()
    // The campaign's budget of 100 is enough for one discount of 80 but not for two, and the
    // amount spent is checked at the end.
    const budget = { discount_type: 'fixed_amount', discount_value: 80, budget: 100 }
    await client
      .from('campaigns')
      .insert({ ...RUNNING, ...budget, store_id, name: 'Opening week', type: 'seasonal' })
      .throwOnError()

    await signIn(page, await hireCashier(store), '/sales/new')
    await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
    await scan(page, '6001000000002', '6001000000003')
    await expect(cart(page)).toContainText('KSh 1,200.00')
    await page.keyboard.press('Enter')
    const cash = page.getByLabel('Cash Amount')
    // No customer is chosen yet, so the card doesn't pay and the amount is higher by its 500. The
    // promotion and the campaign are open to everybody and are already taken off.
    await expect(cash).toHaveValue(`${due + 500}.00`)
    await expect(page.getByText('Filters x 1 (BOGO Free)')).toBeVisible()
    await page.getByLabel('Customer', { exact: true }).click()
    await page.getByPlaceholder('Search by name, email, or phone...').fill('nia@')
    // Part of the address is enough to find her. The option must be the selected one before Enter
    // is pressed, because Enter takes whatever is selected at that moment.
    await expect(
      page.getByRole('option', { name: 'Nia Otieno (nia@mail.test)', selected: true }),
    ).toBeVisible()
    await page.keyboard.press('Enter')
    await expect(page.getByText('Gift Card Available: KSh 500.00')).toBeVisible()
    await expect(cash).toHaveValue(`${due}.00`)
    await expectAccessible(page)

    const week = page.getByRole('checkbox', { name: 'Opening week - seasonal' })
    await week.uncheck()
    // Taking the campaign off raises the base by 80, and with tax on top the amount by 92.80.
    await expect(cash).toHaveValue(withoutCampaign)
    // It stays off for this sale, also after a look at the cart.
    await summary(page).getByRole('button', { name: 'Cancel' }).click()
    await page.waitForTimeout(500)
    await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
    await expect(cash).toHaveValue(withoutCampaign)
    await week.check()
    await expect(cash).toHaveValue(`${due}.00`)
    // Giving 1,000 leaves change in both cases, 340 with tax on top and 500 with tax inside.
    await summary(page).getByRole('button', { name: 'KSh 1,000' }).click()
    const receipt = page.waitForEvent('download')
    // The second click comes while the first is at work and must not sell again. Another sale
    // would show in the stock, in the balance of the card and in the campaign's budget, which are
    // all checked below.
    await page.getByRole('button', { name: 'Complete Payment' }).dblclick()
    await expect(cart(page)).toContainText(`ChangeKSh ${1000 - due}.00`)

    const sale = await lastSale(store)
    // The filters appear twice: once as the piece that was scanned and paid, and once as the free
    // one at price 0. That is why two of them leave the stock of ten.
    expect(sale).toMatchObject({
      customer_id,
      total: due,
      tax_amount: tax,
      gift_card_amount: 500,
      sale_items: [
        { quantity: 1, price: 1000 },
        { quantity: 1, price: 200 },
        { quantity: 1, price: 0, items: { isFreeItem: true } },
      ],
    })
    await expectStock(store, goods('Filters'), 8)
    expect(await balance(store)).toBe(0)
    expect((await client.from('campaigns').select('budget_spent').single()).data?.budget_spent).toBe(80)
    // Tax inside the prices is part of what the offers leave.
    const [vat, offers] = [`(16%): KSh ${tax.toFixed(2)}`, ['120.00', '80.00']]
    // The parts are listed in the order in which the receipt prints them, and that order depends
    // on where the tax belongs.
    const lines = [
      'FREE',
      '1,200.00',
      ...(inside ? [...offers, vat] : [vat, ...offers]),
      '500.00',
      `TOTAL: KSh ${due}.00`,
    ]
    // The parts are joined so that other text may stand between them, but not in another order.
    // The parentheses around the rate are escaped, or they would form a group and not match
    // themselves.
    expect(await receiptText(receipt)).toMatch(new RegExp(lines.join('.*').replace(/[()]/g, '\\$&')))
    // The 200 on 4003 are the two offers, 120 + 80, and the 500 on 2003 are what the card pays.
    // All entries add up to zero: 660 + 200 + 500 − 1,200 − 160, or 500 + 200 + 500 − 1,062.07 −
    // 137.93.
    await expectBooks(store, sale.id, {
      1001: due,
      4003: 200,
      2003: 500,
      4001: -revenue,
      2101: -tax,
      5001: 3,
      1201: -3,
    })
  })
}

test('a sale whose free item is out of stock goes without it', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [
    { name: 'Beans', price: 500, barcode: '6001000000002' },
    { name: 'Filters', price: 50, barcode: '6001000000003', stock: 1 },
  ])
  const one = (name: string) => [{ productId: goods(name).product, quantity: 1 }]
  const offer = { ...RUNNING, store_id: store.id, name: 'Filters on us', type: 'bogo', min_purchase: 0 }
  await store.client
    .from('promotions')
    .insert({ ...offer, bogo_required_products: one('Beans'), bogo_free_products: one('Filters') })
    .throwOnError()
  await signIn(page, await hireCashier(store), '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000002', '6001000000003')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  // One packet is paid for and one would be free, but a single one is in stock. The checkout says
  // so before the sale is tried.
  await expect(page.getByText('Filters: 1 of 2')).toBeVisible()
  // This first press doesn't sell. It brings the question whether the sale is to go on without the
  // gift, and the second press agrees to that.
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(page.getByText('it goes without the free item')).toBeVisible()
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(page.getByText('Sale completed: KSh 550.00').first()).toBeVisible()
  // Beans and the paid filters, 500 + 50, and no line for the gift. The one packet in stock goes
  // to the customer who pays for it.
  expect((await lastSale(store)).sale_items).toHaveLength(2)
  await expectStock(store, goods('Filters'), 0)
})

test('a barcode that two products have is the one that the cashier chooses', async ({ page }) => {
  const store = await openTill()
  // Two kinds of clash are set up: one barcode on both candle and syrup, and one that is the
  // bulb's barcode as well as the code of a single lamp. The two names with 212 do the same for a
  // typed number.
  await shelve(store, [
    { name: 'Candle', price: 50, barcode: '6001000000001' },
    { name: 'Syrup', price: 680, barcode: '6001000000001' },
    { name: 'Soap', price: 20, barcode: '6001000000002' },
    { name: 'Bulb', price: 30, barcode: '6001000000003' },
    { name: 'Lamp', price: 900, units: ['6001000000003'] },
    { name: '212 Men', price: 1000 },
    { name: '212 VIP', price: 3000 },
  ])
  await signIn(page, store, '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000001')
  const question = page.getByRole('dialog', { name: 'Which product is it?' })
  await expect(question.getByRole('button', { name: 'Candle' })).toBeVisible()
  await expectAccessible(page)
  // The next scans answer nothing, and each piece is asked for.
  await scan(page, '6001000000002', '6001000000001')
  await expect(question).toBeVisible()
  await question.getByRole('button', { name: 'Syrup' }).click()
  // The syrup's 680 and the soap's 20, which was added without touching the question. The dialog
  // is still open for the second piece and hides the cart from the accessibility tree, so hidden
  // elements are included.
  await expect(cart(page, true)).toContainText('KSh 700.00')
  await question.getByRole('button', { name: 'Candle' }).click()
  // The second answer adds a candle for 50, and no further question is left to hide the cart.
  await expect(cart(page)).toContainText('KSh 750.00')
  // The code of one lamp is that of all bulbs.
  await scan(page, '6001000000003')
  await question.getByRole('button', { name: 'Lamp' }).click()
  await expect(cart(page)).toContainText('KSh 1,650.00')
  // So is a number in two names.
  await page.keyboard.type('212', { delay: 90 })
  await page.keyboard.press('Enter')
  await expect(page.getByText('Several products match: 212')).toBeVisible()
  await expect(page.getByRole('button', { name: /^Add to Cart: / })).toHaveCount(2)
  // Down and up again comes back to the first row, the one for 1,000, and Enter adds it: 1,650 +
  // 1,000.
  for (const key of ['ArrowDown', 'ArrowUp', 'Enter']) await page.keyboard.press(key)
  await expect(cart(page)).toContainText('KSh 2,650.00')

  // Another page asks too, and the till opens with what is scanned meanwhile.
  await page.goto('/sales')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000001')
  await expect(question).toBeVisible()
  await scan(page, '6001000000002')
  // 2,650 + 20. The soap scanned during the question is in the cart while the question is still
  // unanswered, and the answer adds 50 more.
  await expect(cart(page, true)).toContainText('KSh 2,670.00')
  await question.getByRole('button', { name: 'Candle' }).click()
  await expect(cart(page)).toContainText('KSh 2,720.00')

  // What was searched for is in the cart: Enter pays, and adds nothing more.
  const products = page.getByRole('table', { name: 'Products' })
  const press = (name: string) => products.getByRole('button', { name }).click()
  const soap = () => scan(page, '6001000000002')
  // In the first round 3,000 come in and 1,000 go out: 2,720 + 2,000 = 4,720. In the second a
  // scanned soap adds 20. Both times the search has been settled by other means than Enter.
  for (const [text, total, ...steps] of [
    ['212', 'KSh 4,720.00', () => press('Add to Cart: 212 VIP'), () => press('One less: 212 Men')],
    ['soa', 'KSh 4,740.00', soap],
  ] as const) {
    await page.keyboard.type(text, { delay: 90 })
    // A product in the cart shows "One more" where others show "Add to Cart", so both are counted.
    // The count also shows that the list has been narrowed before the arrow key is pressed.
    await expect(products.getByRole('button', { name: /^(Add to Cart|One more): / })).toHaveCount(
      text === '212' ? 2 : 1,
    )
    await page.keyboard.press('ArrowDown')
    for (const step of steps) await step()
    await expect(cart(page)).toContainText(total)
    // A row is marked and the search has been typed, but its product is in the cart already. Enter
    // must open the checkout; adding the marked row once more would change the total, which is
    // checked again after going back.
    await page.keyboard.press('Enter')
    await expect(page.getByRole('button', { name: 'Complete Payment' })).toBeVisible()
    await page.goBack()
    await expect(cart(page)).toContainText(total)
  }
  // Something else was scanned meanwhile.
  await page.keyboard.type('bulb', { delay: 90 })
  await soap()
  // The soap is not what was typed. So the search for the bulb stands, and the Enter that follows
  // still adds one for 30.
  await expect(cart(page)).toContainText('KSh 4,760.00')
  await page.keyboard.press('Enter')
  await expect(cart(page)).toContainText('KSh 4,790.00')
  // After a click the next name begins anew, and a scan changes nothing of what Enter does.
  await page.keyboard.type('bulb', { delay: 90 })
  await press('One more: Bulb')
  await page.keyboard.type('soap', { delay: 90 })
  await press('One more: Soap')
  // A bulb and a soap were added by clicks, 4,790 + 30 + 20. "soap" had to begin a new search:
  // added to the earlier word, it would have found nothing to click.
  await expect(cart(page)).toContainText('KSh 4,840.00')
  await scan(page, '6001000000003')
  await question.getByRole('button', { name: 'Bulb' }).click()
  await expect(cart(page)).toContainText('KSh 4,870.00')
  // Both searches were settled by a click, so Enter pays. The scan in between must not bring the
  // last search back to life.
  await page.keyboard.press('Enter')
  await expect(page.getByRole('button', { name: 'Complete Payment' })).toBeVisible()
  await page.goBack()
  // On a low screen the marked row stays in sight.
  await page.setViewportSize({ width: 1280, height: 420 })
  await page.keyboard.type('p', { delay: 90 })
  // The header row has no button and is left out. Four names contain a p: Syrup, Soap, Lamp and
  // 212 VIP.
  const rows = products.getByRole('row').filter({ has: page.getByRole('button') })
  await expect(rows).toHaveCount(4)
  // The first row is marked from the start, so the first press marks the one at index 1. On this
  // low screen the list has to scroll for the marked row to remain visible.
  for (const at of [1, 2, 3]) {
    await page.keyboard.press('ArrowDown')
    await expect(rows.nth(at)).toBeInViewport({ ratio: 0.9 })
  }
  // On-screen keyboards send no keys; a tap gives the search the focus again.
  await press('One more: Soap')
  const search = page.getByRole('searchbox', { name: 'Search products' })
  await search.blur()
  await search.focus()
  // Puts the text in with an input event and without key events, so code that listens for keys
  // doesn't notice it.
  await page.keyboard.insertText('bulb')
  await expect(search).toHaveValue('bulb')
})

test('the next customer gets a reward that was declined; a failed detection drops only the gift card', async ({
  page,
}) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Beans', price: 1000, barcode: '6001000000002' }])
  await welcomeNia(store)
  const budget = { discount_type: 'fixed_amount', discount_value: 80, budget: 100 }
  await store.client
    .from('campaigns')
    .insert({ ...RUNNING, ...budget, store_id: store.id, name: 'Opening week', type: 'seasonal' })
    .throwOnError()
  // Written with the service key and not with the store's own client. The purchase of 1,000 is
  // above the threshold of 500, so the reward of 20 is due.
  await connect(keys().service)
    .from('gift_card_automation_rules')
    .insert({ store_id: store.id, name: 'Thanks', threshold: 500, reward: 20, status: 'active' })
    .throwOnError()
  await signIn(page, await hireCashier(store), '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000002')
  await expect(cart(page)).toContainText('KSh 1,000.00')
  // The connection is gone for a moment.
  await page.route('**/campaigns?*&id=eq.*', (route) => route.abort(), { times: 1 })
  await page.keyboard.press('Enter')
  const cash = page.getByLabel('Cash Amount')
  // 1,000 less 80 for the campaign and 20 for the reward. The aborted request must not cost the
  // customer the campaign, so it has to be made again.
  await expect(cash).toHaveValue('900.00')
  await page.getByLabel('Reward').selectOption('None')
  // Declining the reward adds its 20 again and leaves the campaign as it is.
  await expect(cash).toHaveValue('920.00')
  async function choose(name: RegExp) {
    await page.getByLabel('Customer', { exact: true }).click()
    await page.getByRole('option', { name }).click()
  }
  await choose(/Nia/)
  // 1,000 − 80 − 20 − 500. The reward is back although it was declined a moment ago: the refusal
  // was for the customer before and not for this one.
  await expect(cash).toHaveValue('400.00')
  await expect(cash).toBeFocused()

  // From here this request fails however often it is repeated, unlike the one that was aborted a
  // single time.
  await page.route('**/gift_card_automation_rules?*', (route) => route.fulfill({ status: 400, json: {} }))
  await choose(/walk-in/i)
  await expect(page.getByText('The offers could not be loaded.')).toBeVisible()
  await expect(page.getByRole('checkbox', { name: 'Opening week - seasonal' })).toBeChecked()
  // The card's 500 are gone with its owner. Campaign and reward, known from before, still count,
  // so a failed detection doesn't make the sale dearer than it was announced.
  await expect(cash).toHaveValue('900.00')
})

test('a card for one use is not used up unasked by a purchase of less', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Pen', price: 20 }])
  await welcomeNia(store)
  const cards = connect(keys().service).from('gift_cards')
  // With one redemption, paying 20 from a card of 500 would use up the remaining 480 as well.
  await cards.update({ max_redemptions: 1 }).eq('store_id', store.id).throwOnError()
  await signIn(page, await hireCashier(store), `/sales/new?product=${goods('Pen').product}`)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await page.getByLabel('Customer', { exact: true }).click()
  await page.getByRole('option', { name: /Nia/ }).click()
  const card = page.getByLabel('Gift card', { exact: true })
  // The card has to be in the list before the amount is read. Otherwise the 20 would merely show
  // that the card hadn't been found yet.
  await expect(card.getByRole('option', { name: /NIA-500/ })).toBeAttached()
  await expect(page.getByLabel('Cash Amount')).toHaveValue('20.00')
  await card.selectOption({ index: 1 })
  await expect(page.getByText('what it doesn’t pay now is lost')).toBeVisible()
})

test('a customer whom a colleague adds while the till is at the checkout is found there', async ({
  page,
}) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Soap', price: 700 }])
  await signIn(page, await hireCashier(store), `/sales/new?product=${goods('Soap').product}`)
  // Waits for the answer and then for the end of its body, so that the page has all of the list.
  // It must be called before the action that asks for the customers.
  const listed = () => page.waitForResponse(/\/rest\/v1\/customers\?/).then((response) => response.finished())
  const opened = listed()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await opened
  await page.getByLabel('Customer', { exact: true }).click()
  const search = page.getByPlaceholder('Search by name, email, or phone...')
  // This first search finds nobody, since the customer doesn't exist yet. It puts an empty result
  // for "nia" into the page, and the same word typed again later must not be answered with it.
  const searched = listed()
  await search.pressSequentially('nia')
  await searched
  await welcomeNia(store)
  // Marks the old text so that typing replaces it, which makes the page search for the same word a
  // second time.
  await search.selectText()
  await search.pressSequentially('nia')
  await page.getByRole('option', { name: /Nia/ }).click()
  // 700 less the 500 of the card, which pays as soon as its owner is chosen.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('200.00')
  // She may fetch one thing more.
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(page.getByLabel('Customer', { exact: true })).toContainText('Nia Otieno')
  await expect(page.getByLabel('Cash Amount')).toHaveValue('200.00')
  // Nor does that spend the card that she wants to keep.
  await page.getByRole('combobox', { name: 'Gift card' }).selectOption('None')
  // Without the card the full 700 are due. That choice has to last through the way to the cart and
  // back, as the choice of the customer did.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('700.00')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(page.getByLabel('Cash Amount')).toHaveValue('700.00')
  // She shows it after all, and it is scanned like goods.
  await expect(page.getByLabel('Cash Amount')).toBeFocused()
  await scan(page, 'NIA-500')
  // The code of a card isn't a product, and a scan doesn't apply it. It is then chosen from the
  // list instead.
  await expect(page.getByText('Product not found').first()).toBeVisible()
  await page.getByRole('combobox', { name: 'Gift card' }).selectOption({ index: 1 })
  await expect(page.getByLabel('Cash Amount')).toHaveValue('200.00')
})

test('a gift card that is shown at the till pays all of a sale, in a store that takes no cash', async ({
  page,
}) => {
  // Neither form of cash is on, so the sale can't fall back on it when the card covers everything.
  const store = await openTill({ cash: false, cash_instore: false, stripe_instore: true })
  const goods = await shelve(store, [{ name: 'Soap', price: 120.5, barcode: '6001000000001' }])
  await welcomeNia(store)
  await store.client.from('customers').insert({ store_id: store.id, name: 'Zawadi' }).throwOnError()
  await signIn(page, await hireCashier(store), `/sales/new?product=${goods('Soap').product}`)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await page.getByRole('button', { name: 'Enter a code' }).click()
  await page.getByLabel('Gift card code').fill('NIA-501')
  await page.keyboard.press('Enter')
  // The wrong code is tried first: it must be refused without closing the field, in which the
  // right one is entered next.
  await expect(page.getByText('Gift card not found or not usable')).toBeVisible()
  await page.getByLabel('Gift card code').fill('NIA-500')
  await page.keyboard.press('Enter')
  await expect(page.getByText('Nothing is left to pay.')).toBeVisible()
  // One thing more is neither a card's code nor a choice in the list of cards.
  await scan(page, '6001000000001')
  // Two soaps at 120.50. The scanned digits went to the cart although the checkout was open, and
  // the card that was entered still pays afterwards.
  await expect(cart(page)).toContainText('KSh 241.00')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(page.getByText('Nothing is left to pay.')).toBeVisible()
  // It was a present: the one who shows it is another customer, chosen at the second attempt.
  for (const name of [/Nia/, /Zawadi/]) {
    await page.getByLabel('Customer', { exact: true }).click()
    await page.getByRole('option', { name }).click()
  }
  // A focused list of choices reacts to typed characters by jumping to an entry. The scan must be
  // caught before it can change which card is chosen.
  await page.getByRole('combobox', { name: 'Gift card' }).focus()
  await scan(page, '6001000000001')
  await expect(cart(page)).toContainText('KSh 361.50')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(page.getByText('Nothing is left to pay.')).toBeVisible()
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(cart(page)).toContainText('Sale completed: KSh 0.00')
  // The card paid three soaps: 500 − 361.50. It paid for a customer to whom it isn't tied, as
  // whoever shows the code may use it.
  expect(await balance(store)).toBe(138.5)
})

test('a second gift card says which one no longer pays', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Soap', price: 700 }])
  await welcomeNia(store)
  const p_card = { code: 'ZAWADI-300', value: 300, expiry_date: '2999-12-31', issued_to: 'Zawadi' }
  await store.client.rpc('issue_gift_card', { p_store_id: store.id, p_card }).throwOnError()
  await signIn(page, await hireCashier(store), `/sales/new?product=${goods('Soap').product}`)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await page.getByRole('button', { name: 'Enter a code' }).click()
  // Enters a code and waits for the amount that it leaves. The wait is also what separates one
  // card from the next, as the notice depends on which card was paying before.
  const apply = async (code: string, due: string) => {
    await page.getByLabel('Gift card code').fill(code)
    await page.keyboard.press('Enter')
    await expect(page.getByLabel('Cash Amount')).toHaveValue(due)
  }
  const notice = page.getByRole('alert').filter({ hasText: 'no longer pays' })
  await apply('NIA-500', '200.00')
  await expect(notice).toHaveCount(0)
  // 700 − 300 = 400: the second card takes the place of the first. If both paid, nothing would be
  // left. The first use of a card replaces none, so there was no notice then.
  await apply('ZAWADI-300', '400.00')
  await expect(notice).toContainText('Gift card NIA-500 no longer pays for this sale')
  await notice.getByRole('button', { name: 'Dismiss' }).click()
  // It fades out.
  await expect(notice).toHaveCount(0)
  // A code that doesn't exist also ends the use of the card before it, so the full 700 are due and
  // the notice has to name that card.
  await apply('NIA-501', '700.00')
  await expect(notice).toContainText('Gift card ZAWADI-300 no longer pays for this sale')
})

test('stock and prices change under an open checkout, and the answer to its commit gets lost', async ({
  page,
}) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Soap', price: 100, barcode: '6001000000001', stock: 2 }])
  const { variant } = goods('Soap')
  const change = (p_changes: { stock: number }) =>
    store.client
      .rpc('change_variant_stock', { p_store_id: store.id, p_variant_id: variant, p_changes })
      .throwOnError()
  await signIn(page, await hireCashier(store), '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000001', '6001000000001')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  const cash = page.getByLabel('Cash Amount')
  const complete = page.getByRole('button', { name: 'Complete Payment' })
  await expect(cash).toHaveValue('200.00')

  // The checkout shows two pieces, and one of them goes while it is open. The page learns of this
  // only from the refusal of its sale.
  await change({ stock: 1 })
  await complete.click()
  await expect(page.getByRole('alert')).toContainText('one of the items no longer has enough stock')
  await expect(page.getByText('Soap: 1 of 2')).toBeVisible()
  await page.getByRole('button', { name: 'Back to New Transaction' }).click()
  await cart(page).getByRole('button', { name: 'One less: Soap' }).click()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  // Back in the cart one piece is taken out, which brings the sale within the stock of 1.
  await expect(cash).toHaveValue('100.00')

  await store.client.from('product_variants').update({ price: 110 }).eq('id', variant).throwOnError()
  // The press doesn't sell at a price that the customer hasn't heard. It shows the new one, and it
  // takes another press to agree to it.
  await complete.click()
  await expect(page.getByText('Prices have changed since these were added:')).toBeVisible()
  await expect(cash).toHaveValue('110.00')
  // The till quotes the new price too.
  await page.getByRole('button', { name: 'Back to New Transaction' }).click()
  await expect(cart(page)).toContainText('KSh 110.00')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(cash).toHaveValue('110.00')

  await loseNextResponse(page, '**/rpc/create_pos_sale')
  await complete.click()
  await expect(page.getByRole('alert')).toContainText('It is never recorded twice.')
  // What it would come to now no longer matters.
  await store.client.from('product_variants').update({ price: 120 }).eq('id', variant).throwOnError()
  // Ten minutes later by the page's clock, so that what it has loaded counts as old and may be
  // asked for again.
  await page.clock.setSystemTime(Date.now() + 600_000)
  // Collects the addresses of the requests from here on, to tell what the page asks for again once
  // the connection is back.
  const asked: string[] = []
  page.on('request', (request) => asked.push(request.url()))
  await page.context().setOffline(true)
  await page.context().setOffline(false)
  // The tax settings serve as a sign that asking has begun. Without it, the missing request for
  // promotions in the next line would prove nothing.
  await expect.poll(() => asked.join()).toContain('/tax_settings?')
  expect(asked.join()).not.toContain('/promotions?')
  await page.reload()
  // Holds the repeated commit so that the total can be read before the answer. It has to be the
  // 110 of the first attempt, though the product now costs 120.
  const commit = new Promise<Route>((hold) => page.route('**/rpc/create_pos_sale', hold, { times: 1 }))
  await complete.click()
  const held = await commit
  await expect(summary(page)).toContainText('TotalKSh 110.00')
  await held.continue()
  await expect(cart(page)).toContainText('Sale completed: KSh 110.00')
  // One row, although the sale was sent twice. The repeated commit returned the sale recorded
  // before instead of making a second one.
  expect((await store.client.from('sales').select('total')).data).toEqual([{ total: 110 }])
})

/** A cashier at the till of a store that sells two things, a drill for 4,000 and soap for 100. */
async function openShortTill(page: Page) {
  const store = await openTill()
  await shelve(store, [
    { name: 'Drill', price: 4000 },
    { name: 'Soap', price: 100 },
  ])
  await signIn(page, await hireCashier(store), '/sales/new')
  const add = (name: string) => page.getByRole('button', { name: `Add to Cart: ${name}` }).click()
  const checkout = page.getByRole('button', { name: 'Proceed to Checkout' })
  const cash = page.getByLabel('Cash Amount')
  // A locator looks for its element each time it is used. These can therefore be handed out before
  // there is a checkout, and stay valid when the page is changed or reloaded.
  return { add, checkout, cash }
}

test('Back and Forward never lead to the checkout of a cart that has changed since, or was sold', async ({
  page,
}) => {
  const { add, checkout, cash } = await openShortTill(page)
  await add('Soap')
  await checkout.click()
  await expect(cash).toHaveValue('100.00')
  await page.goBack()
  // With the cart unchanged the way forward is open. This is the counterpart to the next steps,
  // where one more product closes it.
  await page.goForward()
  await expect(cash).toHaveValue('100.00')
  await page.goBack()
  await add('Drill')
  await page.goForward()
  // The checkout in the history was for 100. After the drill was added the till shows the cart
  // with 4,100 instead, so the old amount can't be paid by mistake.
  await expect(cart(page)).toContainText('KSh 4,100.00')

  await checkout.click()
  await expect(cash).toHaveValue('4100.00')
  // Another way to the till leaves this checkout in the browser's history.
  await page.getByRole('link', { name: 'Sales', exact: true }).last().click()
  await page.getByRole('link', { name: 'New Transaction' }).click()
  await checkout.click()
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(cart(page)).toContainText('Sale completed: KSh 4,100.00')
  await page.goBack()
  // Two steps lead from the finished sale to the page of sales, and one more to where the checkout
  // was. There the cart is empty, since what it held has been sold.
  await page.goBack()
  await expect(page).toHaveURL('/sales')
  await page.goBack()
  await expect(cart(page)).toContainText('Your cart is empty')
})

test('Back from a slow sale leads to it again, and a cashier who leaves it all the same keeps the next one', async ({
  page,
}) => {
  const { add, checkout, cash } = await openShortTill(page)
  const complete = page.getByRole('button', { name: 'Complete Payment' })
  /** Returns what lets the answer to the sale through. */
  async function sellAndGoBack() {
    await add('Soap')
    await checkout.click()
    await expect(cash).toHaveValue('100.00')
    await cash.fill('500')
    // The promise resolves with the request itself, which is neither sent nor answered until the
    // test decides so.
    const heldRequest = new Promise<Route>((hold) => page.route('**/rpc/create_pos_sale', hold, { times: 1 }))
    await complete.click()
    const commit = await heldRequest
    // Sends the sale to the server, where it is recorded, but keeps the answer back. The page is
    // now in doubt while the database is not.
    const response = await commit.fetch()
    await page.goBack()
    // Going back doesn't leave the pending sale. The page says what was paid and what is to be
    // returned, 500 − 100 = 400, as the customer is still waiting for it.
    await expect(page.getByText('The customer has paid KSh 100.00.')).toBeVisible()
    await expect(page.getByText('KSh 400.00')).toBeVisible()
    return () => commit.fulfill({ response })
  }

  // The inner await brings the page to the pending sale and returns the function, and the outer
  // call lets the answer through. Here the cashier has waited, so the sale ends as usual.
  await (await sellAndGoBack())()
  await expect(cart(page)).toContainText('Sale completed: KSh 100.00')

  const answer = await sellAndGoBack()
  await page.getByRole('button', { name: 'Back to New Transaction' }).click()
  await expect(page.getByText('The sale may have been recorded.')).toBeVisible()
  await page.getByRole('button', { name: 'Leave' }).click()
  // After leaving, the old cart is still there, since the page can't know whether it was sold. The
  // next sale begins by taking the soap out.
  await cart(page).getByRole('button', { name: 'Remove Soap' }).click()
  await add('Drill')
  await checkout.click()
  await expect(cash).toHaveValue('4000.00')
  // The answer to the first sale arrives at the checkout of the second. It must be reported as the
  // earlier one and must not empty the cart or complete anything.
  await answer()
  await expect(page.getByText('The sale before this one is completed: KSh 100.00')).toBeVisible()
  // The reload shows that the new cart is also kept in storage as it is, and hasn't been cleared
  // along with the earlier sale.
  await page.reload()
  await complete.click()
  await expect(cart(page)).toContainText('Sale completed: KSh 4,000.00')
})

test('a checkout that was reloaded without a connection goes on by itself once there is one', async ({
  page,
}) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Soap', price: 100 }])
  await signIn(page, await hireCashier(store), `/sales/new?product=${goods('Soap').product}`)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  const cash = page.getByLabel('Cash Amount')
  await expect(cash).toHaveValue('100.00')
  // Registered by hand, and awaited until it is active, since the reload that follows is meant to
  // go through it.
  await page.evaluate(async () => {
    await navigator.serviceWorker.register('/sw.js')
    await navigator.serviceWorker.ready
  })
  // This one is served by the worker, so that the browser has all that the page needs.
  await page.reload()
  await expect(cash).toHaveValue('100.00')

  await page.context().setOffline(true)
  // Without a connection the page itself can still be loaded, but what it asks of the server
  // can't. It has to show a message and keep trying.
  await page.reload()
  await expect(page.getByText("The server isn't answering")).toBeVisible()
  await page.context().setOffline(false)
  // There is no click and no reload after the connection is back, so the amount can appear only if
  // the page asks again by itself.
  await expect(cash).toHaveValue('100.00')
})

test('whoever takes over a till goes on with its open cart', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Cake', price: 100 }])
  await signIn(page, await hireCashier(store), '/sales/new')
  await page.getByRole('button', { name: 'Add to Cart: Cake' }).click()
  await page.getByRole('button', { name: /^Account of/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  // The sign-in form shows that signing out is finished. Only then is the next person signed in,
  // in the same browser, where the cart was left.
  await expect(page.getByLabel('Email')).toBeVisible()
  await signIn(page, store, '/sales/new')
  await expect(cart(page).getByRole('button', { name: 'One less: Cake' })).toBeVisible()
})

test('who presses "Proceed to Checkout" twice has not sold yet', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Soap', price: 100 }])
  await signIn(page, store, '/sales/new')
  await page.getByRole('button', { name: 'Add to Cart: Soap' }).click()
  const proceed = page.getByRole('button', { name: 'Proceed to Checkout' })
  // A trial does all the checks of a click, such as being visible and at rest, without pressing.
  // The place measured next is then the final one.
  await proceed.click({ trial: true })
  // Within the page: the second press follows as soon as the payment's button is ready in the same place.
  const pressed = await proceed.evaluate(async (button) => {
    const { right, top } = button.getBoundingClientRect()
    const place = { clientX: right - 50, clientY: top + 20 }
    // Sends a click with detail 1, as a pointer does; a click made with the keyboard has 0. It
    // goes to whatever element is passed, so the same place can be pressed after the page has
    // changed.
    const press = (target: Element) =>
      target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1, ...place }))
    press(button)
    // Looks once in each frame at what is now under the same spot, and presses as soon as it is an
    // enabled submit button. The loop has no limit of its own; if the button doesn't come, the
    // test's timeout ends it.
    for (;;) {
      await new Promise(requestAnimationFrame)
      const next = document.elementFromPoint(place.clientX, place.clientY)
      // dispatchEvent returns true when nobody has cancelled the click, and that is then returned.
      // Only a cancelled click gives the button's text, so the comparison below proves both that
      // the payment's button was hit and that the press was refused.
      if (next?.matches('[type=submit]:enabled')) return press(next) || next.textContent
    }
  })
  expect(pressed).toBe('Complete Payment')
  await expect(page.getByLabel('Cash Amount')).toHaveValue('100.00')
  // Half a second later the same button must take a press: the guard is against the second half of
  // a double click and not against the cashier.
  await page.waitForTimeout(500)
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(page.getByRole('button', { name: 'Add to Cart: Soap' })).toBeVisible()
})

test.describe('on a touch screen', () => {
  // Needs a group of its own, because these options apply to the context in which a page is made
  // and can't be switched on within a test.
  test.use({ hasTouch: true, isMobile: true, viewport: { width: 390, height: 844 } })

  test('a double tap puts pieces into the cart, and takes none out', async ({ page }) => {
    const store = await openTill()
    await shelve(store, [{ name: 'Soap', price: 100 }])
    await signIn(page, store, '/sales/new')
    const add = page.getByRole('button', { name: 'Add to Cart: Soap' })
    // “One more” takes the place of the button's right end, and “One less” that of its left one.
    for (const [part, pieces] of [
      [0.9, 2],
      [0.1, 1],
    ] as const) {
      await add.click({ trial: true })
      // Within the page, since two taps from here may be far apart on a busy machine.
      await add.evaluate(async (button, part) => {
        // The place is measured once, while the first button is there. At 0.9 of the width the
        // second tap meets "One more" and makes two pieces. At 0.1 it meets "One less", which has
        // to be ignored so soon, and one piece remains.
        const { left, width, top, height } = button.getBoundingClientRect()
        const place = { clientX: left + width * part, clientY: top + height / 2 }
        for (const _ of [1, 2]) {
          const event = new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1, ...place })
          // Looks up the element anew for each tap, so the second one goes to whatever has taken
          // the place of the button.
          document.elementFromPoint(place.clientX, place.clientY)?.dispatchEvent(event)
          // Waits until the first button has left the document, so that the second tap comes at
          // the earliest moment. After the second tap the condition is already false and the loop
          // ends at once.
          while (button.isConnected) await new Promise(requestAnimationFrame)
        }
      }, part)
      await expect(page.getByRole('button', { name: `Cart (${pieces})` })).toBeVisible()
      // Empties the cart for the next round. The pause before each press keeps it from being taken
      // for part of a double tap, so "One less" works here.
      for (let piece = 0; piece < pieces; piece++) {
        await page.waitForTimeout(500)
        await page.getByRole('button', { name: 'One less: Soap' }).click()
      }
      await expect(add).toBeVisible()
    }
  })
})

test('on a phone: from the day’s figures to a piece that is looked up by its digits', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [
    { name: 'Drill', price: 4000, units: ['UNIT70001', 'UNIT70002'] },
    { name: 'Soap', price: 100 },
  ])
  await page.setViewportSize({ width: 360, height: 740 })
  await signIn(page, await hireCashier(store), '/sales')
  await page.getByRole('button', { name: 'Add to Cart: Soap' }).click()
  // On a narrow screen the cart has to be opened and closed with buttons of its own, and it is
  // closed again before the next product is added.
  await page.getByRole('button', { name: 'Cart (1)' }).click()
  await page.getByRole('button', { name: 'Empty cart' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Empty' }).click()
  await page.getByRole('button', { name: 'Close cart' }).click()

  await page.getByRole('button', { name: 'Add to Cart: Drill' }).click()
  await page.getByRole('button', { name: 'Open Barcode Lookup' }).click()
  const lookup = page.getByRole('combobox', { name: 'Barcode lookup' })
  await expect(lookup).toBeFocused()
  // These characters have a meaning in patterns and filters. Here they are plain text that no code
  // contains, so the answer must be an empty list and not an error.
  await lookup.fill('(7*0[')
  await expect(page.getByText('No products found with this barcode')).toBeVisible()
  // The last digits are enough, and they fit one of the two units.
  await lookup.fill('70002')
  await expect(page.getByText('1 product found')).toBeVisible()
  await expectAccessible(page)
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  // One drill, not two: the looked-up unit names the piece that was already in the cart.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('4000.00')
  // The content is exactly as wide as the screen, so nothing makes the page scroll sideways.
  expect(await page.locator('.main-content').evaluate((area) => area.scrollWidth)).toBe(360)
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await page.getByRole('link', { name: 'Back', exact: true }).click()
  await expect(page.getByText("Today's SalesKSh 4,000.00")).toBeVisible()
  // Two drills less the one sold. The page must have loaded its figures anew, as it was first
  // opened before the sale.
  await expect(page.getByRole('row', { name: /Drill/ })).toContainText('1 in stock')
})

test('a till that was open during an update still gives receipts', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Soap', price: 100, barcode: '6001000000001' }])
  await signIn(page, store, '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  // The code that makes receipts is fetched as soon as there is something in the cart. The wait
  // starts before the scan, since the answer could come before the test looks for it.
  const loaded = page.waitForResponse(/receipt-pdf/)
  await scan(page, '6001000000001')
  await loaded
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  const complete = page.getByRole('button', { name: 'Complete Payment' })
  await expect(complete).toBeEnabled()
  // After an update the files of the old page may be gone from the server. From here none can be
  // fetched, so the receipt has to come from what was loaded before.
  await page.route('**/assets/*', (route) => route.fulfill({ status: 404 }))
  const receipt = page.waitForEvent('download')
  await complete.click()
  expect((await receipt).suggestedFilename()).toMatch(/^receipt-/)
})

test('a till whose page the browser translates sells, and shows the right sums', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Soap', price: 100, barcode: '6001000000001' }])
  await translatePages(page)
  await signIn(page, store, '/sales/new')
  // The mark at the end of the name shows that the text has been replaced. Only now is the page in
  // the state that the test is about.
  await expect(page.getByText('Soap~').first()).toBeVisible()
  await scan(page, '6001000000001')
  await expect(cart(page)).toContainText('100.00')
  await page.waitForTimeout(500)
  await scan(page, '6001000000001')
  // The sum has to change in text that something else has rewritten. A page that held on to its
  // old text nodes could fail here or go on showing 100.
  await expect(cart(page)).toContainText('200.00')
  await expect(page.getByRole('button', { name: /^Cart/ })).toHaveText('Cart (2)~')
  await page.getByRole('button', { name: /Proceed to Checkout/ }).click()
  await expect(summary(page)).toContainText('200.00')
  await page.getByRole('button', { name: /Complete Payment/ }).click()
  // The query isn't sent here but whenever it is awaited, so each round of the poll below asks the
  // database again.
  const sales = store.client.from('sales').select('total').eq('store_id', store.id)
  await expect.poll(async () => (await sales).data).toEqual([{ total: 200 }])
  // The list is still there after the sale, so the rewritten page has also survived the way from
  // the checkout to the till.
  await expect(page.getByText('Soap~').first()).toBeVisible()
})
