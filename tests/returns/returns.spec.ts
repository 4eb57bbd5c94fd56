/*
 * Takes returns through the browser from the sale to the refund, exchange or store credit, and
 * checks stock, units and saved rows afterwards. Tests open a store of their own, mostly with
 * returns switched on and a Kettle and a Cup shelved, then record sales through the database
 * functions, since the page can only return what was sold. The helpers for the return form stop
 * short of the last click, so that a test decides how to go on. The service key is used for states
 * that the tests don't reach through the pages, such as a card payment or a discount.
 */
import type { Page } from '@playwright/test'
import { orderLink } from '../../backend/server/storefront/order-link.ts'
import {
  connect,
  expect,
  expectAccessible,
  type FreshStore,
  keys,
  mailTo,
  openStore,
  signIn,
  test,
} from '../support/fixtures.ts'
import { holdRequests } from '../support/held-requests.ts'
import { scan } from '../support/scanner.ts'
import { onHost } from '../support/servers.ts'
import { expectStock, shelve } from '../support/shop.ts'

/**
 * Switches returns on before anybody signs in, so the pages find the setting at their first load.
 * The prices matter to the exchange tests: two cups at 25 make up for one kettle at 50. The
 * returned `goods` looks up what was shelved by its name.
 */
async function openReturnsStore() {
  const store = await openStore()
  await connect(keys().service)
    .from('stores')
    .update({ settings: { returns_enabled: true } })
    .eq('id', store.id)
    .throwOnError()
  const goods = await shelve(store, [
    { name: 'Kettle', price: 50 },
    { name: 'Cup', price: 25 },
  ])
  return { store, goods }
}

/**
 * Sells as the store's owner, in cash and to no named customer. The first variant takes the
 * quantity, and further ones are sold once each: a quantity of 2 and one single give two lines
 * with three pieces.
 */
async function sell({ client, id }: FreshStore, variant_id: string, quantity: number, ...singles: string[]) {
  const items = [{ variant_id, quantity }, ...singles.map((variant_id) => ({ variant_id, quantity: 1 }))]
  // The database works out the total first and the sale is sent with that figure, so the two agree
  // whatever the prices are.
  const { data } = await client
    .rpc('compute_checkout_totals', { p_store_id: id, p_input: { items } })
    .throwOnError()
  await client
    .rpc('create_pos_sale', {
      p_store_id: id,
      p_payload: { items, total: data.total, payment_method: 'cash' },
    })
    .throwOnError()
}

/** To Nia, who can be reached there. */
async function sellTo(store: FreshStore, variant: string, contact: { email: string } | { phone: string }) {
  // `sell` names no customer, so the buyer is attached afterwards. The update goes by store and
  // not by sale, so it would give every sale of the store to this buyer; call it while there is
  // only one.
  await sell(store, variant, 1)
  const { data: buyer } = await store.client
    .from('customers')
    .insert({ store_id: store.id, name: 'Nia', ...contact })
    .select('id')
    .single()
    .throwOnError()
  const sales = connect(keys().service).from('sales')
  await sales.update({ customer_id: buyer.id }).eq('store_id', store.id).throwOnError()
}

/**
 * Fills in the form for an in-store return and leaves it unsent: its one click on "Create return"
 * is meant to be refused for want of a description. Callers may still change the form and then
 * have to click again.
 */
async function recordReturn(page: Page, type: string) {
  await page.getByRole('button', { name: 'New in-store return' }).click()
  // Playwright refuses a click that matches several buttons, so this works only while a single
  // sale can be selected.
  await page.getByRole('button', { name: 'Select', exact: true }).click()
  await page.getByLabel('Return type').selectOption(type)
  await page.getByRole('combobox', { name: 'Reason' }).selectOption('other')
  await page.getByRole('button', { name: 'Create return' }).click()
  await expect(page.getByText('A description is required when the reason is "Other".')).toBeVisible()
  await page.getByLabel('Reason details').fill('Too small')
  await expectAccessible(page)
}

/**
 * Carries an exchange from the form to a chosen replacement and stops before "Confirm exchange".
 * `goods` has to match exactly one option in the list.
 */
async function exchangeFor(page: Page, goods: RegExp) {
  await recordReturn(page, 'exchange')
  await page.getByRole('button', { name: 'Create return' }).click()
  await page.getByRole('button', { name: 'View Details' }).click()
  await page.getByRole('button', { name: 'Approve item' }).click()
  await page.getByRole('combobox', { name: 'Add a replacement' }).click()
  await page.getByRole('option', { name: goods }).click()
}

test('a return is recorded with a photo, approved and refunded', async ({ page }) => {
  const { store, goods } = await openReturnsStore()
  // A text field defined by the store itself, which the details dialog has to show as "Shelf" and
  // save along with the return.
  const field = { entity_type: 'returns', field_name: 'shelf', field_label: 'Shelf', field_type: 'text' }
  await connect(keys().service)
    .from('custom_field_definitions')
    .insert({ ...field, store_id: store.id, owner_scope: 'store' })
    .throwOnError()
  await sell(store, goods('Kettle').variant, 2)
  await signIn(page, store, '/returns')
  await recordReturn(page, 'partial_refund')
  // The handler is in place before the click that raises the browser's question. Dismissing it
  // keeps the half-filled form open, and awaiting it proves that the question was asked.
  const question = page.waitForEvent('dialog').then((dialog) => dialog.dismiss())
  await page.getByRole('link', { name: 'Dashboard' }).click()
  await question
  await page.locator('input[type=file]').setInputFiles('backend/demo/goods/pictures/swan-kettle.webp')
  await expect(page.getByAltText('Evidence 1')).toBeVisible()
  const count = page.getByRole('textbox', { name: 'Quantity' })
  await count.click()
  // It takes the place of the 1 that stands there.
  await page.keyboard.insertText('1')
  // Had the typed digit been added to the one that stood there, the field would read 11.
  await expect(count).toHaveValue('1')
  // Longer ones, as of phones, are heard at the till alone.
  await scan(page, '6001000000001', '356938035643817')
  await expect(count).toHaveValue('1')
  // Gathers failed answers from here until the details are open, so a return that is saved while
  // one of its requests fails doesn't pass unnoticed.
  const refusedRequests: string[] = []
  page.on('response', (response) => response.status() >= 400 && refusedRequests.push(response.url()))
  await page.getByRole('button', { name: 'Create return' }).click()

  await page.getByRole('button', { name: 'View Details' }).click()
  expect(refusedRequests).toEqual([])
  const review = page.getByRole('dialog', { name: 'Return RET-00001' })
  await expect(review.getByText('Customer photos (1)')).toBeVisible()
  await review.getByLabel('Shelf').fill('B4')
  await review.getByRole('button', { name: 'Close' }).last().click()
  // Closing with an unsaved shelf asks first, and Cancel has to lead back to the dialog with "B4"
  // still to be saved.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await review.getByRole('button', { name: 'Save details' }).click()
  await expect(review.getByText('Saved', { exact: true })).toBeVisible()
  await review.getByRole('button', { name: 'Approve entire return' }).click()
  await expect(review.getByRole('button', { name: 'Process refund' })).toBeVisible()
  // Nobody is known who could keep it.
  await expect(review.getByText(/store credit/i)).toHaveCount(0)
  await review.getByRole('button', { name: 'Process refund' }).click()
  // One of the two kettles comes back, so 50.00 is paid and not 100.00. The \D* lets any currency
  // sign stand before the amount.
  const refund = page.getByRole('alertdialog', { name: /^Refund \D*50\.00\?$/ })
  await expect(refund).toContainText('in cash')
  await refund.getByRole('button', { name: 'Refund' }).click()
  await expect(review).toBeHidden()
  await expect(page.getByText(/^1 item\(s\) restocked · \D*50\.00\.$/).first()).toBeVisible()
  // Ten were shelved: two sold leave 8, and the one that came back makes 9.
  await expectStock(store, goods('Kettle'), 9)

  await page.getByRole('tab', { name: 'Configuration' }).click()
  await page.getByLabel('Return window').fill('30')
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Return window set to 30 days').first()).toBeVisible()
  // Once saved, the form holds no change, so there is nothing left to save.
  await expect(page.getByRole('button', { name: 'Save' })).toBeDisabled()
})

test('a condition that was chosen stays while the right reason is looked for', async ({ page }) => {
  const { store, goods } = await openReturnsStore()
  await sell(store, goods('Kettle').variant, 1)
  await signIn(page, store, '/returns')
  await page.getByRole('button', { name: 'New in-store return' }).click()
  await page.getByRole('button', { name: 'Select', exact: true }).click()
  const reason = page.getByRole('combobox', { name: 'Reason' })
  const condition = page.getByLabel('Condition')
  await reason.selectOption('defective')
  // Until somebody picks a condition, it follows the reason.
  await expect(condition).toHaveValue('defective')
  await condition.selectOption('damaged')
  // The reason "damaged" could bring about the same condition by itself, so the step to
  // "wrong_size" is the one that shows the choice made by hand is kept.
  for (const passed of ['damaged', 'wrong_size']) await reason.selectOption(passed)
  await expect(condition).toHaveValue('damaged')
})

test('a store with returns switched off reads so before anybody fills in a return', async ({ page }) => {
  // Opened without `openReturnsStore`, which would switch returns on and take away the notice this
  // test looks for.
  const store = await openStore()
  await signIn(page, store, '/returns/new')
  await expect(page.getByText('Returns automation is off.')).toBeVisible()
  await expect(page.getByLabel('Search sales')).toHaveCount(0)
  await page.getByRole('link', { name: 'Settings → General' }).click()
  await page.getByRole('switch', { name: 'Returns & refunds automation' }).click()
  await expect(page.getByText('Automation on')).toBeVisible()
  // A full page load shows that the switch was saved and not just flipped on the screen.
  await page.goto('/returns/new')
  await expect(page.getByLabel('Search sales')).toBeVisible()
})

test('what is set to 0 stays with the customer', async ({ page }) => {
  const { store, goods } = await openReturnsStore()
  // Two kettles and one cup, so that one line can be left out while the other goes back in full.
  await sell(store, goods('Kettle').variant, 2, goods('Cup').variant)
  await signIn(page, store, '/returns/new')
  await page.getByRole('button', { name: 'Select', exact: true }).click()
  await expect(page.getByRole('combobox', { name: 'Reason' })).toBeVisible()
  // What has come back isn't for sale to the next customer.
  const lookups: string[] = []
  // Listening starts before the scan and the list is compared at the very end, so a late lookup is
  // noticed as well.
  page.on('request', (request) => /find_unit_for_sale/.test(request.url()) && lookups.push(request.url()))
  await scan(page, '6001000000001')
  await page.getByRole('combobox', { name: 'Reason' }).selectOption('wrong_size')
  const create = page.getByRole('button', { name: 'Create return' })
  const quantityOf = (name: string) =>
    page.getByRole('listitem').filter({ hasText: name }).getByLabel('Quantity')
  // With both lines at 0 nothing would come back, and the form can't be sent. Raising the kettle
  // to 2 is enough to allow it again.
  await quantityOf('Kettle').fill('0')
  await quantityOf('Cup').fill('0')
  await expect(create).toBeDisabled()
  await quantityOf('Kettle').fill('2')
  await create.click()
  await expect(page.getByText('Return recorded').first()).toBeVisible()
  const { data } = await store.client
    .from('return_items')
    .select('product_name, quantity_returned')
    .throwOnError()
  // The cup at 0 leaves no row at all, rather than one with a quantity of 0.
  expect(data).toEqual([{ product_name: 'Kettle', quantity_returned: 2 }])
  expect(lookups).toEqual([])
})

test('a return asks before it pays, and says what is to be sent until that is done', async ({ page }) => {
  const { store, goods } = await openReturnsStore()
  const units = await shelve(store, [{ name: 'Mill', price: 80, units: ['MILL-1', 'MILL-2'] }])
  const codes = ['MILL-1', 'MILL-2']
  // Both units are sold on one line. If one of them comes back, the line alone doesn't tell which,
  // so the form has to ask.
  const item = { variant_id: units('Mill').variant, quantity: 2, scanned_barcodes: codes }
  await sell(store, goods('Kettle').variant, 1)
  const { data: sale } = await store.client
    .rpc('create_pos_sale', {
      p_store_id: store.id,
      p_payload: {
        items: [{ ...item, item: { scannedBarcodes: codes } }],
        total: 160,
        payment_method: 'cash',
      },
    })
    .throwOnError()
  // The sale is rung up as cash and then turned into a Stripe payment with a reference. That makes
  // it a refund that can't be settled from the till, which the rest of the test depends on.
  await connect(keys().service)
    .from('sales')
    .update({ payment_method: 'stripe', payment_reference: 'pi_77' })
    .eq('id', sale.sale_id)
    .throwOnError()

  await signIn(page, store, '/returns')
  await page.getByRole('button', { name: 'New in-store return' }).click()
  // Two sales are listed, and the one of the mills, made last, is expected on top.
  await page.getByRole('button', { name: 'Select', exact: true }).first().click()
  const condition = page.getByRole('combobox', { name: 'Condition' })
  await expect(condition).toHaveValue('sellable')
  await page.getByRole('combobox', { name: 'Reason' }).selectOption('defective')
  await expect(condition).toHaveValue('defective')
  // Set back by hand after the reason had changed it, because only a sellable unit is expected to
  // be available again at the end.
  await condition.selectOption('sellable')
  await page.getByRole('button', { name: 'Create return' }).click()
  // The quantity starts at 1 while the line has two units, so the form asks for one code before it
  // saves.
  await expect(page.getByText('Choose 1, as many as come back')).toBeVisible()
  await page.getByRole('checkbox', { name: 'MILL-2' }).check()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Create return' }).click()
  await page.getByRole('button', { name: 'Approve' }).click()

  await page.getByRole('button', { name: 'Process Return' }).click()
  const question = page.getByRole('alertdialog', { name: /^Refund \D*80\.00\?$/ })
  // Backing out of the question must leave the return approved and unpaid, so that it can be
  // processed again.
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByRole('button', { name: 'Process Return' })).toBeEnabled()
  await page.getByRole('button', { name: 'Process Return' }).click()
  // `question` is looked up anew at each use, so it also finds the dialog that the second click
  // opens.
  await expect(question).toContainText('has to be refunded through Stripe afterwards')
  await question.getByRole('button', { name: 'Refund' }).click()

  const review = page.getByRole('dialog', { name: 'Return RET-00001' })
  // Processing records the refund, but the money counts as sent only after "Mark as sent". Until
  // then the dialog shows the amount and the payment reference needed to send it.
  await expect(review.getByText(/80\.00 still has to be sent to the customer/)).toBeVisible()
  await expect(review.getByText('pi_77')).toBeVisible()
  await expectAccessible(page)
  await review.getByRole('button', { name: 'Mark as sent' }).click()
  await expect(review.getByText(/80\.00 sent back through Stripe/)).toBeVisible()
  const { data: free } = await store.client
    .from('barcode_inventory')
    .select('barcode')
    .eq('status', 'available')
  // Only the unit ticked in the form is free again; MILL-1 stays with the customer.
  expect(free).toEqual([{ barcode: 'MILL-2' }])
})

test('who refunds what was to be store credit for a customer without a name reads how to give that', async ({
  page,
}) => {
  const { store, goods } = await openReturnsStore()
  // This sale has no customer, so there is no one whose credit could be kept. The advice has to
  // appear on both ways to a refund, from the list and from the details.
  await sell(store, goods('Kettle').variant, 1)
  await signIn(page, store, '/returns')
  await recordReturn(page, 'store_credit')
  await page.getByRole('button', { name: 'Create return' }).click()
  await page.getByRole('button', { name: 'Approve' }).click()
  await page.getByRole('button', { name: 'Process Return' }).click()
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText('make them a gift card for it')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'View Details' }).click()
  await page.getByRole('button', { name: 'Process refund' }).click()
  await expect(question).toContainText('make them a gift card for it')
})

test('an exchange for a customer with an email address can still be refunded at the counter', async ({
  page,
}) => {
  const { store, goods } = await openReturnsStore()
  // Builds the customer's address from the owner's by swapping one word, so it differs from store
  // to store as the owner's does. An address without "owner" in it would stay the same.
  await sellTo(store, goods('Kettle').variant, { email: store.email.replace('owner', 'nia') })
  await signIn(page, store, '/returns')
  await recordReturn(page, 'exchange')
  await page.getByRole('button', { name: 'Create return' }).click()
  await page.getByRole('button', { name: 'Approve' }).click()
  await page.getByRole('button', { name: 'View Details' }).click()
  const review = page.getByRole('dialog')
  await expect(review).toContainText('offer the credit, then use "Process Return" in the list')
  await review.getByRole('button', { name: 'Offer store credit' }).click()
  await expect(review).toContainText('waiting for the customer')
  await review.getByRole('button', { name: 'Close' }).last().click()
  // The offer is still open at this point, and waiting for its answer must not keep the counter
  // from paying out.
  await page.getByRole('button', { name: 'Process Return' }).click()
  const question = page.getByRole('alertdialog', { name: /^Refund \D*50\.00\?$/ })
  await question.getByRole('button', { name: 'Refund' }).click()
  await expect(page.getByText('Refund processed')).toBeVisible()

  // Somebody else had brought the same goods without a receipt, and it was recorded for this sale.
  await page.getByRole('button', { name: 'New in-store return' }).click()
  await page.getByRole('button', { name: 'Select', exact: true }).click()
  // The sale had a single kettle, and the return above has used it up. Selecting it again
  // therefore leads to advice instead of a form with nothing to return.
  await expect(page.getByText(/choose another sale of the same goods/)).toBeVisible()
})

test('an exchange can be confirmed only once it is even', async ({ page }) => {
  const { store, goods } = await openReturnsStore()
  await sellTo(store, goods('Kettle').variant, { phone: '0712345678' })
  await signIn(page, store, '/returns')
  await recordReturn(page, 'exchange')
  await page.getByRole('button', { name: 'Create return' }).click()
  await page.getByRole('button', { name: 'Approve' }).click()
  // It would settle the return without an exchange, and says where that is.
  await page.getByRole('button', { name: 'Process Return' }).click()
  await expect(page.getByRole('alertdialog')).toContainText('choose them under View Details')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'View Details' }).click()

  // Nia can't be mailed an offer of credit.
  await expect(page.getByLabel('Process as')).toBeVisible()
  // Whoever presses Enter at once doesn't add the cup, which was found before anything was typed.
  const answerSearch = await holdRequests(page, /inventory_view.*kettle/)
  await page.getByRole('combobox', { name: 'Add a replacement' }).click()
  const found = page.getByRole('listbox').getByRole('option')
  // Both goods are listed before anything is typed, which makes the unfiltered list the one that
  // Enter could wrongly choose from.
  await expect(found).toHaveCount(2)
  await page.keyboard.type('kettle')
  await page.keyboard.press('Enter')
  answerSearch()
  // Still showing as an option after the answer, the kettle wasn't chosen by the early Enter
  // either; that takes the click below.
  await expect(found).toHaveText([/^Kettle/])
  await found.click()
  await page.getByRole('button', { name: 'Remove Kettle' }).click()
  const confirm = page.getByRole('button', { name: 'Confirm exchange' })
  // The kettle is worth 50 and a cup 25. Confirming is refused with no cup, when 50 is open, and
  // with one, when 25 is; the second cup makes it even and ends the loop.
  for (let cups = 0; cups < 2; cups++) {
    await expect(confirm).toBeDisabled()
    await page.getByRole('combobox', { name: 'Add a replacement' }).click()
    await page.getByRole('option', { name: /Cup/ }).click()
  }
  await confirm.click()
  await expect(page.getByText('Exchange confirmed').first()).toBeVisible()
  // The kettle sold is back, so 9 becomes 10 again, while the two cups handed over take 10 down to
  // 8.
  await expectStock(store, goods('Kettle'), 10)
  await expectStock(store, goods('Cup'), 8)
})

test('what was bought at a discount is exchanged for the same, say in another size', async ({ page }) => {
  const { store, goods } = await openReturnsStore()
  await sell(store, goods('Kettle').variant, 1)
  // The kettle costs 50 but was paid with 45. Compared by price, the exchange would be 5 short and
  // couldn't be confirmed; for the same goods it has to count as even.
  const discounted = { total: 45, discount_total: 5 }
  await connect(keys().service).from('sales').update(discounted).eq('store_id', store.id).throwOnError()
  await signIn(page, store, '/returns')
  await exchangeFor(page, /Kettle/)
  await page.getByRole('button', { name: 'Confirm exchange' }).click()
  await expect(page.getByText('Exchange confirmed').first()).toBeVisible()
})

test('of goods with unit codes, the unit that the customer takes along is named', async ({ page }) => {
  const { store } = await openReturnsStore()
  const mill = (await shelve(store, [{ name: 'Mill', price: 80, units: ['MILL-1', 'MILL-2', 'MILL-3'] }]))(
    'Mill',
  )
  // Sold without naming a unit, which leaves two of the three for the exchange.
  await sell(store, mill.variant, 1)
  await signIn(page, store, '/returns')
  await exchangeFor(page, /Mill/)
  const confirm = page.getByRole('button', { name: 'Confirm exchange' })
  await expect(confirm).toBeDisabled()
  const units = page.getByRole('combobox', { name: 'Units of Mill for the customer' })
  // Picks one unit in the open list. Enter has to wait until the code is shown, or it could act on
  // a list that isn't filtered yet; Escape then closes the list so that the buttons behind it can
  // be reached.
  const choose = async (code: string) => {
    await units.click()
    await page.getByRole('combobox', { name: 'Scan or search' }).fill(code)
    await expect(page.getByRole('option', { name: code })).toBeVisible()
    await page.keyboard.press('Enter')
    await page.keyboard.press('Escape')
  }
  await choose('MILL-2')
  // Sells another mill while the page still holds its choice of MILL-2. Confirming then meets a
  // unit that has gone, and the page must say so instead of completing the exchange.
  await sell(store, mill.variant, 1)
  await confirm.click()
  await expect(units).toHaveText('MILL-2 (not in stock)')
  await choose('MILL-3')
  // The new choice takes the place of the sold unit rather than joining it, as one mill is due.
  await expect(units).toHaveText('MILL-3')
  await expectAccessible(page)
  await confirm.click()
  await expect(page.getByText('Exchange confirmed').first()).toBeVisible()
  const { data } = await store.client
    .from('barcode_inventory')
    .select('barcode, status')
    .eq('barcode', 'MILL-3')
  expect(data).toEqual([{ barcode: 'MILL-3', status: 'sold' }])
})

test("a shopper asks for a return by the mail's link; the bell opens it, and credit is accepted by another", async ({
  page,
  browser,
}) => {
  const { store, goods } = await openReturnsStore()
  const service = connect(keys().service)
  // The store's id in the address keeps it apart from other runs, so `mailTo` finds the mails of
  // this test.
  const [store_id, email] = [store.id, `ada-${store.id}@example.test`]
  const customer = await service
    .from('customers')
    .insert({ store_id, name: 'Ada Wanjiru', email })
    .select('id')
    .single()
    .throwOnError()
  const order = await service
    .from('online_orders')
    .insert({
      store_id,
      customer_id: customer.data.id,
      customer_email: email,
      order_number: store_id,
      subtotal: 100,
      total_amount: 100,
      order_status: 'delivered',
      payment_status: 'paid',
    })
    .select('id')
    .single()
    .throwOnError()
  // Two lines at 50 each add up to the order's 100. The ladle has no variant, so the order also
  // holds goods that aren't tied to the shelf.
  const line = { store_id, order_id: order.data.id, quantity: 1, unit_price: 50, total_price: 50 }
  await service
    .from('online_order_items')
    .insert([
      { ...line, variant_id: goods('Kettle').variant, product_name: 'Kettle' },
      { ...line, product_name: 'Ladle' },
    ])
    .throwOnError()

  // A page opened from the browser has its own context, so the shopper doesn't share the session
  // of the store's owner.
  const shopper = await browser.newPage()
  const settings = { storefrontUrl: onHost('shop').slice(0, -1) }
  await shopper.goto(await orderLink({ keys: keys(), settings }, order.data.id))
  await shopper.getByRole('button', { name: 'Return Items' }).click()
  const kettles = shopper.getByRole('group', { name: /send back/ }).getByLabel('Kettle')
  await shopper.getByRole('combobox', { name: 'Reason' }).selectOption('wrong_item')
  // Sent with no quantity, the request is stopped and the focus goes to the first field that needs
  // an answer.
  await shopper.getByRole('button', { name: 'Request Return' }).click()
  await expect(kettles).toBeFocused()
  await kettles.fill('1')
  // It arrives, but its answer is lost: sent again, it adds no second return.
  await shopper.route(
    '**/storefront-order',
    async (route) => {
      // The request is passed on by the test itself and awaited, so the return exists before the
      // browser is told that the call failed. The route applies once, and the next click goes
      // through as usual.
      await connect().functions.invoke('storefront-order', { body: route.request().postDataJSON() })
      await route.abort()
    },
    { times: 1 },
  )
  await shopper.getByRole('button', { name: 'Request Return' }).click()
  await expect(shopper.getByText('Return RET-00001')).toBeVisible()
  await shopper.getByRole('button', { name: 'Request Return' }).click()
  await expect(shopper.getByText('Return requested')).toBeVisible()
  // A retry that made a second return would show two numbers here.
  await expect(shopper.getByText(/RET-/)).toHaveCount(1)
  await mailTo(email, 'We received your return')

  await signIn(page, store, '/returns')
  await page.getByRole('button', { name: /notifications/i }).click()
  await page
    .getByText(/return request/i)
    .first()
    .click()
  const review = page.getByRole('dialog', { name: 'Return RET-00001' })
  await review.getByRole('button', { name: 'Approve entire return' }).click()
  const condition = review.getByRole('combobox', { name: 'Condition of Kettle' })
  // The condition decides about the stock later on: a damaged kettle isn't put back for sale.
  await condition.selectOption('damaged')
  await expect(condition).toBeEnabled()
  await review.getByRole('button', { name: 'Offer store credit' }).click()
  await expect(review.getByText(/waiting for the customer/)).toBeVisible()

  // The link is read from the mail's text, so the shopper follows what was really sent.
  await shopper.goto((await mailTo(email, 'Store credit')).text?.match(/http\S+credit-offer\S+/)?.[0] ?? '')
  await shopper.getByRole('button', { name: 'Accept store credit' }).click()
  await expect(shopper.getByRole('heading', { name: 'Store credit accepted' })).toBeVisible()
  await shopper.close()
  // The order was written straight into its tables and took nothing off the shelf, so 10 means
  // unchanged. Had the damaged kettle been restocked, it would be 11.
  await expectStock(store, goods('Kettle'), 10)

  await review.getByRole('button', { name: 'Close' }).last().click()
  await page.getByRole('tab', { name: 'Store credit' }).click()
  await expect(page.getByRole('row', { name: /Ada Wanjiru.*RET-00001.*50\.00.*active/ })).toBeVisible()

  // Had she declined, the list would say that she waits for her money.
  await connect(keys().service)
    .from('returns')
    .update({ status: 'approved', credit_offer_status: 'refund_requested' })
    .eq('store_id', store_id)
    .throwOnError()
  await page.goto('/returns')
  await page.getByRole('row', { name: /RET-00001.*Refund requested/ }).click()
  await review.getByRole('button', { name: 'Process return' }).click()
  await expect(page.getByRole('alertdialog', { name: /^Refund \D*50\.00\?$/ })).toBeVisible()
})

test('whoever deletes a return that was asked for online is told that its customer gets no answer', async ({
  page,
}) => {
  const { store } = await openReturnsStore()
  // The two returns differ only in number and channel, so the channel alone explains why one
  // question has the warning and the other doesn't.
  const asked = {
    store_id: store.id,
    return_type: 'full_refund',
    reason_code: 'wrong_size',
    status: 'pending',
  }
  await connect(keys().service)
    .from('returns')
    .insert([
      { ...asked, return_number: 'RET-00001', channel: 'online' },
      { ...asked, return_number: 'RET-00002', channel: 'pos' },
    ])
    .throwOnError()
  await signIn(page, store, '/returns')
  const question = page.getByRole('alertdialog')
  // Only opens the question; nothing is deleted until its own Delete button is clicked. The first
  // return is left alone by Cancel.
  const askToDelete = (number: string) =>
    page.getByRole('row', { name: number }).getByRole('button', { name: 'Delete' }).click()
  await askToDelete('RET-00001')
  await expect(question).toContainText('gets no answer')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await askToDelete('RET-00002')
  await expect(question).not.toContainText('gets no answer')
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByRole('row', { name: 'RET-00002' })).toBeHidden()
})

test('a return says which unit each line is, also where two lines have the same goods', async ({ page }) => {
  const { store } = await openReturnsStore()
  const goods = await shelve(store, [{ name: 'Phone', price: 200, units: ['IMEI-01', 'IMEI-02', 'IMEI-03'] }])
  const phone = { variant_id: goods('Phone').variant, quantity: 1 }
  // One line for each unit, with IMEI-03 first, so that a page that went by the order of the codes
  // would name the wrong one.
  const items = ['IMEI-03', 'IMEI-01'].map((code) => ({
    ...phone,
    scanned_barcodes: [code],
    item: { scannedBarcodes: [code] },
  }))
  await store.client
    .rpc('create_pos_sale', {
      p_store_id: store.id,
      p_payload: { items, total: 400, payment_method: 'cash' },
    })
    .throwOnError()
  await signIn(page, store, '/returns/new')
  await page.getByRole('button', { name: 'Select', exact: true }).click()
  const lines = page.getByRole('listitem').filter({ hasText: 'SKU: PHONE' })
  // Exactly one line may name this unit. If units were matched by goods alone, both lines could
  // claim it.
  await expect(lines.filter({ hasText: 'Coming back: IMEI-03' })).toHaveCount(1)
  await lines
    .filter({ hasText: 'Coming back: IMEI-03' })
    .getByRole('button', { name: 'Remove Phone' })
    .click()
  await page.getByLabel('Reason', { exact: false }).first().selectOption('no_longer_needed')
  await page.getByRole('button', { name: 'Create return' }).click()
  await expect(page.getByText('Return recorded')).toBeVisible()
  const { data } = await store.client.from('return_items').select('unit_codes').throwOnError()
  // The line with IMEI-03 was removed, so the saved return must hold the unit of the other line
  // and no more.
  expect(data).toEqual([{ unit_codes: ['IMEI-01'] }])
})
