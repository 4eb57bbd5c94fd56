/*
 * Plays both sides of wholesale trade, mostly with the seller in one page and the buyer in
 * another. Each test first writes a seller, a café and their price agreement straight to the
 * database, then moves quotes, orders, invoices and refunds through the screens. What one side
 * does is then looked up on the other side's freshly loaded page or in the mail sent. The small
 * helpers differ in where they look for a button: in the first row, in a dialog or in a question.
 */
import type { Browser, Page } from '@playwright/test'
import {
  confirmAddress,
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
import { loseNextResponse } from '../support/lost-response.ts'
import { sellForCash, shelve } from '../support/shop.ts'

/** A wholesaler with 500 cups at 10.00, and a café that buys from it. */
async function openTrade(terms: { payment_terms: string; credit_limit?: number }) {
  const [seller, buyer] = await Promise.all([openStore('Cup Depot'), openStore('Corner Café')])
  await confirmAddress(buyer)
  const service = connect(keys().service)
  const store_id = seller.id
  // Returns the new row's id, as the product, variant, price list and customer are tied together
  // by ids in the rows that follow.
  const insert = async (
    table: 'products' | 'product_variants' | 'customers' | 'b2b_price_lists',
    row: object,
  ) =>
    (
      await service
        .from(table)
        .insert(row as never)
        .select('id')
        .single()
        .throwOnError()
    ).data.id
  await service.from('stores').update({ b2b_enabled: true }).eq('id', store_id).throwOnError()
  // The café has one address on its own store and another on the seller's customer record. The
  // tests expect the seller's record on an order made from a quote, and the café's own on one it
  // placed itself.
  await service.from('stores').update({ address: '4 Moi Avenue' }).eq('id', buyer.id).throwOnError()
  const product_id = await insert('products', { store_id, name: 'Cup' })
  // The shop price of 15 differs from the trade price of 10, so a quote that shows 10.00 must have
  // used the price list.
  const variant_id = await insert('product_variants', { store_id, product_id, sku: 'CUP', price: 15 })
  const price_list_id = await insert('b2b_price_lists', { store_id, name: 'Trade', is_default: true })
  const customer_id = await insert('customers', {
    store_id,
    name: 'Corner Café',
    email: buyer.email,
    address: '1 Market Square',
  })
  await service.from('inventory_tracking').insert({ store_id, variant_id, stock: 500 }).throwOnError()
  // One cup costs 10, or 8 once 1000 are bought.
  await service
    .from('b2b_price_list_items')
    .insert({
      store_id,
      price_list_id,
      variant_id,
      unit_price: 10,
      tier_breaks: [{ min_qty: 1000, price: 8 }],
    })
    .throwOnError()
  // The terms go into the row as given, so a limit that is left out is left to the database.
  const account = await service
    .from('b2b_buyer_accounts')
    .insert({ store_id, customer_id, ...terms })
    .select('id')
    .single()
    .throwOnError()
  return { seller, buyer, variant_id, buyer_account_id: account.data.id, service }
}

async function openPages(browser: Browser, page: Page, seller: FreshStore, buyer: FreshStore) {
  // The buyer gets a context of its own, so both can be signed in at once. The origin is read from
  // the seller's page, which must therefore have visited the app already.
  const buying = await browser.newPage({ baseURL: new URL(page.url()).origin })
  await signIn(buying, buyer, '/procurement')
  await signIn(page, seller, '/b2b/quotes')
  return buying
}

/**
 * Rows count from zero and the first is the header, so this is the first row of data.
 */
const row = (page: Page) => page.getByRole('row').nth(1)
const press = (page: Page, name: string) => row(page).getByRole('button', { name, exact: true }).click()
/**
 * Names such as "Record payment" occur in the row and again in the dialog it opens, so each helper
 * searches only its own place.
 */
const submit = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
const agree = (page: Page, name: string) =>
  page.getByRole('alertdialog').getByRole('button', { name, exact: true }).click()
const open = (page: Page, name: string) => page.getByRole('link', { name, exact: true }).click()

/** The buyer looks at its orders or payables anew. */
async function look(buying: Page, tab: 'Purchase Orders' | 'Payables') {
  await buying.goto('/procurement')
  await buying.getByRole('tab', { name: tab }).click()
  return row(buying)
}

test('seller and buyer take an order from request to payment', async ({ page, browser, baseURL }) => {
  await page.goto(baseURL ?? '')
  const { seller, buyer, service, variant_id, buyer_account_id } = await openTrade({
    payment_terms: 'net30',
    credit_limit: 50_000,
  })
  // Puts a request for 200 cups straight into the seller's queue.
  await service
    .from('b2b_rfqs')
    .insert({ store_id: seller.id, buyer_account_id, line_items: [{ variant_id, quantity: 200 }] })
    .throwOnError()
  const buying = await openPages(browser, page, seller, buyer)

  await expect(row(page)).toContainText('200 × Cup')
  await press(page, 'Quote')
  const price = page.getByRole('dialog').getByLabel('Unit price')
  await expect(price).toHaveValue('10.00')
  const quantity = page.getByRole('dialog').getByLabel('Qty')
  // The price follows the quantity both ways: 1000 reaches the lower price, 200 falls back to the
  // usual one.
  await quantity.fill('1000')
  await expect(price).toHaveValue('8.00')
  await quantity.fill('200')
  await expect(price).toHaveValue('10.00')
  // It only ends the number: the quote would be mailed before the other lines are there.
  await quantity.press('Enter')
  await page.getByRole('button', { name: 'Add line' }).click()
  await page.getByRole('combobox', { name: 'Item' }).last().click()
  await page.getByRole('option', { name: 'Cup' }).click()
  // Both lines are for the same cup and count together: 200 and 800 make 1000, so both drop to
  // 8.00.
  await quantity.last().fill('800')
  for (const line of [0, 1]) await expect(price.nth(line)).toHaveValue('8.00')
  await quantity.last().fill('2.5')
  await submit(page, 'Send quote')
  await expect(page.getByText('Whole units only')).toBeVisible()
  await page.getByRole('button', { name: 'Remove line' }).last().click()
  // With the other line gone, 200 cups are too few for the lower price again.
  await expect(price).toHaveValue('10.00')
  // A price of zero raises a question before anything is sent, and cancelling returns to the form
  // with its entries.
  await price.fill('0')
  await submit(page, 'Send quote')
  await agree(page, 'Cancel')
  // 200 cups at 0.95 make the 190.00 that the withdrawal mail names.
  await price.fill('0.95')
  await submit(page, 'Send quote')
  await page.getByRole('tab', { name: 'Quotes' }).click()
  await press(page, 'Withdraw')
  await agree(page, 'Withdraw quote')
  await expect(row(page)).toContainText('expired')
  expect((await mailTo(buyer.email, 'withdrawn')).subject).toContain('190.00')

  // Withdrawing the quote leaves the request open, so it can be quoted again: 200 at 9.50 make
  // 1,900.00.
  await page.getByRole('tab', { name: 'Open requests' }).click()
  await press(page, 'Quote')
  await price.fill('9.50')
  await submit(page, 'Send quote')
  expect((await mailTo(buyer.email, '1,900.00')).text).toContain('200 × Cup')

  await page.getByRole('tab', { name: 'Quotes' }).click()
  await expect(row(page)).toContainText(/200 × Cup.*KSh 9.50 each/)
  await press(page, 'Accept → PO')
  // Each test opens a new seller, so its order numbers begin at one.
  await expect(page.getByText('PO-00001', { exact: true })).toBeVisible()
  await expect(await look(buying, 'Purchase Orders')).toContainText('issued')

  await open(page, 'Purchase Orders')
  for (const text of ['Corner Café', '1 Market Square', '200 × Cup'])
    await expect(row(page)).toContainText(text)
  await expectAccessible(page)
  await press(page, 'Confirm')
  await press(page, 'Record fulfilment')
  const shipped = page.getByLabel('Ship now: Cup')
  // The dialog has focused it already.
  await expect(shipped).toBeFocused()
  await shipped.click()
  // Unlike fill, typing doesn't clear the field first, so ending at 50 means that whatever stood
  // there was replaced. The delay lets the page react between the keys.
  await page.keyboard.type('50', { delay: 90 })
  await shipped.press('Enter')
  // The field is still there after Enter, so the key didn't send the form.
  await expect(shipped).toHaveValue('50')
  await shipped.fill('2.5')
  await submit(page, 'Record fulfilment')
  await expect(page.getByText('Whole units only')).toBeVisible()
  // Only 200 were ordered, so 2001 is more than is left.
  await shipped.fill('2001')
  await submit(page, 'Record fulfilment')
  await expect(page.getByText('That is more than is left to ship.')).toBeVisible()
  await shipped.fill('200')
  await page.getByLabel('Tracking number (optional)').fill('LORRY 7')
  await submit(page, 'Record fulfilment')
  await expect(row(page)).toContainText('Fulfilled')
  await expect(await look(buying, 'Purchase Orders')).toContainText(/200 × Cup.*CUP, KSh 9.50 each.*LORRY 7/)
  // Recording the shipment has also given the buyer an invoice to pay.
  await expect(await look(buying, 'Payables')).toContainText(/for PO-00001.*issued/)

  await open(page, 'Invoices')
  await expect(row(page)).toContainText('PO-00001')
  await press(page, 'Record payment')
  // The amount isn't touched, so the one already filled in has to settle the invoice.
  await submit(page, 'Record payment')
  await expect(row(page)).toContainText('paid')
  await expect(await look(buying, 'Payables')).toContainText('paid')
  await buying.close()
})

test('of several buyers, a quote goes to the one who is chosen', async ({ page, baseURL }) => {
  await page.goto(baseURL ?? '')
  const { seller } = await openTrade({ payment_terms: 'net30' })
  const store_id = seller.id
  // Added after the café, which gives the seller two buyers to choose from; the store id keeps the
  // address unique between runs.
  const newest = { store_id, name: 'Late Bar', email: `bar-${store_id}@e2e.test` }
  const { data } = await seller.client.from('customers').insert(newest).select('id').single().throwOnError()
  await seller.client.from('b2b_buyer_accounts').insert({ store_id, customer_id: data.id }).throwOnError()
  await signIn(page, seller, '/b2b/quotes')
  const choose = async (field: string, option: string) => {
    // The last match belongs to the line added most recently.
    await page.getByRole('combobox', { name: field }).last().click()
    await page.getByRole('option', { name: option }).click()
  }
  await page.getByRole('button', { name: 'New quote' }).click()
  await choose('Item', 'Cup')
  const price = page.getByLabel('Unit price')
  await price.fill('9')
  await page.getByRole('button', { name: 'Add line' }).click()
  await choose('Item', 'Cup')
  // With two buyers and none chosen, the quote must not go out.
  await submit(page, 'Send quote')
  await expect(page.getByText('Choose a buyer')).toBeVisible()
  await choose('Buyer', 'Corner Café')
  // The price nobody typed is filled from the list of the chosen buyer.
  await expect(price.last()).toHaveValue('10.00')
  // It was typed, and no other buyer had been chosen.
  await expect(price.first()).toHaveValue('9')
  await submit(page, 'Send quote')
  await page.getByRole('tab', { name: 'Quotes' }).click()
  // One cup at 9 and one at 10 make 19.00.
  await expect(row(page)).toContainText(/Corner Café.*19\.00/)
})

test('seller and buyer take an order that can’t be delivered to its refund', async ({
  page,
  browser,
  baseURL,
}) => {
  await page.goto(baseURL ?? '')
  const { seller, buyer } = await openTrade({ payment_terms: 'prepaid' })
  const buying = await openPages(browser, page, seller, buyer)

  await buying.getByRole('button', { name: 'Quick order' }).click()
  await buying.getByLabel('SKU').fill('CUP')
  // 600 is more than the 500 in stock. The buyer can still order, and the seller is warned on
  // confirming.
  await buying.getByLabel('Quantity').fill('600')
  await submit(buying, 'Place order')
  const question = buying.getByRole('alertdialog')
  await expect(question).toContainText(/Order for .*600 × Cup.*You pay before delivery/)
  await expectAccessible(buying)
  await agree(buying, 'Order')
  await expect(buying.getByText('Order placed')).toBeVisible()
  await look(buying, 'Payables')
  await press(buying, 'Pay')
  await agree(buying, 'Mark as paid')
  // The buyer's word alone doesn't settle the invoice; it waits until the seller records the
  // payment.
  await expect(row(buying)).toContainText('Awaiting supplier')

  await open(page, 'Purchase Orders')
  await expect(row(page)).toContainText('4 Moi Avenue')
  await press(page, 'Confirm')
  await expect(page.getByRole('alertdialog')).toContainText('Cup: 600 ordered, 500 available.')
  await agree(page, 'Confirm anyway')
  await expect(row(page)).toContainText('confirmed')

  await open(page, 'Invoices')
  await press(page, 'Record payment')
  // Cash or bank is chosen after the amount.
  await page.getByLabel('Amount').press('Enter')
  await submit(page, 'Record payment')
  await expect(row(page)).toContainText('paid')
  await press(page, 'Record refund')
  await page.getByLabel('Amount').press('Enter')
  await expectAccessible(page)
  // Set up before the click, so that the answer to the first attempt is the one lost. The dialog
  // stays open with an alert, and pressing again must end in the refund of 600 × 10.00 = 6,000.00.
  await loseNextResponse(page, '**/b2b_record_refund*')
  await submit(page, 'Record refund')
  await expect(page.getByRole('dialog').getByRole('alert')).toBeVisible()
  await submit(page, 'Record refund')
  await expect(page.getByText('Refund of KSh 6,000.00 recorded')).toBeVisible()
  await press(page, 'Void')
  await agree(page, 'Void invoice')
  await expect(row(page)).toContainText('void')

  // Voiding the refunded invoice also cancels the order on the buyer's side.
  await expect(await look(buying, 'Purchase Orders')).toContainText('cancelled')
  await expect(await look(buying, 'Payables')).toContainText('void')
  expect((await mailTo(buyer.email, 'PO-00001 was cancelled')).text).toContain('We have given back')
  await buying.close()
})

test('whoever packs a shipment reads which units leave with it, and whoever looks one up finds them', async ({
  page,
  baseURL,
}) => {
  await page.goto(baseURL ?? '')
  const { seller, buyer_account_id } = await openTrade({ payment_terms: 'net30', credit_limit: 50_000 })
  const goods = await shelve(seller, [{ name: 'Phone', price: 90, units: ['IMEI-1', 'IMEI-2', 'IMEI-3'] }])
  const line_items = [{ variant_id: goods('Phone').variant, quantity: 2, unit_price: 70 }]
  // Inserted as already sent, which skips the quote form: the test is about the units, not the
  // price.
  const quote = { store_id: seller.id, buyer_account_id, status: 'sent', line_items }
  await seller.client.from('b2b_quotes').insert(quote).throwOnError()
  await signIn(page, seller, '/b2b/quotes')
  await page.getByRole('tab', { name: 'Quotes' }).click()
  await press(page, 'Accept → PO')
  await open(page, 'Purchase Orders')
  await press(page, 'Confirm')
  await press(page, 'Record fulfilment')
  const dialog = page.getByRole('dialog')
  // Two of the three phones are ordered, and the dialog names the first two in stock.
  await expect(dialog).toContainText('IMEI-1, IMEI-2')
  // A phone is sold at the till while the dialog is open. The first unit is gone, so the dialog
  // has to move on to the second and third without being reopened.
  await sellForCash(seller, goods('Phone'), 90, { total: 90 })
  await expect(dialog).toContainText('IMEI-2, IMEI-3')
  await submit(page, 'Record fulfilment')
  await page.getByText('Units shipped').click()
  // The shipment must list the units the dialog showed last, not those it showed when it opened.
  await expect(row(page)).toContainText('Phone: IMEI-2, IMEI-3')
  await expectAccessible(page)
})
