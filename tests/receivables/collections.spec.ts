/*
 * Drives the collections page in a browser, from making an invoice to its payment, deletion and
 * settings. The service connection plays two parts: it lays down data before the page loads, and
 * it changes rows behind an open page, as a colleague would, to see that the page doesn't act on
 * what it read earlier. Expected amounts are worked out by hand from the inserted prices, so a
 * changed price, quantity or tax rate must be followed through the totals, the PDF texts and the
 * account balances. In the first test, mailing, payment and posting all build on the same invoice.
 */
import { readFile } from 'node:fs/promises'
import type { Page } from '@playwright/test'
import { extractText } from 'unpdf'
import {
  connect,
  expect,
  expectAccessible,
  keys,
  mailTo,
  openStore,
  signIn,
  test,
} from '../support/fixtures.ts'

const PICTURE = '/branding/mv-icon-blue.png'

/**
 * An exact name is case-sensitive too, which tells "Add customer" from "Add Customer". Where
 * several buttons share a name, the last in the document is taken: "Record Payment" first opens
 * the dialog, and the same call then presses the button inside it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()

/**
 * Returns the file name followed by the text of the PDF, so that one pattern can check both.
 */
async function downloadedText(page: Page, button: string): Promise<string> {
  // The wait has to start before the press, or a quick download would be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), press(page, button)])
  const { text } = await extractText(new Uint8Array(await readFile(await download.path())), {
    mergePages: true,
  })
  // Line breaks become spaces, since a dot in the callers' patterns doesn't match a line break.
  return `${download.suggestedFilename()} ${text}`.replace(/\s+/g, ' ')
}

test('an invoice with product lines is mailed and paid', async ({ page }) => {
  const store = await openStore()
  const service = connect(keys().service)
  // The ids are made here so that the product, its variants and the stock row can refer to one
  // another without being read back.
  const [product_id, variant_id, store_id] = [crypto.randomUUID(), crypto.randomUUID(), store.id]
  await service
    .from('products')
    .insert({ id: product_id, store_id, name: 'Lamp', image: PICTURE })
    .throwOnError()
  await service
    .from('product_variants')
    .insert([
      { id: variant_id, store_id, product_id, sku: 'L-1', price: 25, cost_price: 10 },
      { id: crypto.randomUUID(), store_id, product_id, sku: 'L-2', price: 25, cost_price: 10 },
    ])
    .throwOnError()
  // Only L-1 gets a stock row, so the stock check at the end expects a single one.
  await service.from('inventory_tracking').insert({ store_id, variant_id, stock: 5 }).throwOnError()
  await service
    .from('stores')
    .update({ logo_url: PICTURE, full_address: 'Biashara Street 14' })
    .eq('id', store_id)
    .throwOnError()
  await service.from('tax_settings').update({ default_tax_rate: 16 }).match({ store_id }).throwOnError()
  const buyer = `buyer-${store.id}@e2e.test`

  await signIn(page, store, '/collections')
  await press(page, 'Add Collection')
  await press(page, 'Add customer')
  await page.getByPlaceholder('Enter customer name').fill('Lantern Studio')
  // The wrong address is meant: it is corrected in the database later on, and the mail must go to
  // the corrected one.
  await page.getByPlaceholder('Enter email address').fill(`typo-${buyer}`)
  await page.getByPlaceholder('Enter phone number').fill('0700')
  await press(page, 'Add Customer')
  await press(page, 'Add product')
  const choose = async (sku: string) => {
    await page.getByRole('combobox', { name: 'Product' }).click()
    await page.getByRole('option', { name: sku }).click()
  }
  await choose('L-2')
  await expect(page.getByLabel('Unit price')).toHaveValue('25.00')
  // The price that was agreed holds for another size, too.
  await page.getByLabel('Unit price').fill('24')
  await choose('L-1')
  await expect(page.getByLabel('Unit price')).toHaveValue('24')
  await page.getByLabel('Unit price').fill('25')
  // A product is sold in whole units, so this must be refused before an invoice is made.
  await page.getByLabel('Qty').fill('1.5')
  await press(page, 'Create Invoice')
  await expect(page.getByText('Whole units only')).toBeVisible()
  await page.getByLabel('Qty').fill('2')
  await press(page, 'Add custom row')
  await page.getByRole('textbox', { name: 'Item', exact: true }).fill('Delivery')
  await page.getByLabel('Unit price').last().fill('10')
  await expect(page.getByLabel('Tax %')).toHaveValue('16')
  // A date this far off keeps the invoice from falling overdue, whenever the test runs.
  await page.getByLabel('Due Date').fill('2999-01-01')
  // Two lamps at 25 and the delivery at 10 make 60; 16 percent tax adds 9.60.
  await expect(page.getByText(/^Total .*69\.60$/)).toBeVisible()
  await expectAccessible(page)
  await press(page, 'Create Invoice')

  // Saving without an edit must leave the invoice as it is: the PDF and the payment below still
  // count on 69.60.
  await press(page, 'Edit Collection')
  await expect(page.getByLabel('Tax %')).toHaveValue('16')
  await press(page, 'Update')

  // Corrected since the list was read.
  await service.from('customers').update({ email: buyer }).match({ store_id }).throwOnError()
  await press(page, 'Generate Invoice')
  expect(await downloadedText(page, 'Generate & Download')).toMatch(
    /^Invoice-INV-00001\.pdf .*Biashara Street 14.*TOTAL DUE: \D+69\.60/,
  )
  await expect(page.getByRole('link', { name: 'View PDF' })).toBeVisible()
  // Just the first request is cut off, so the second press gets through to the server.
  await page.route('**/email-notifications', (route) => route.abort(), { times: 1 })
  await press(page, 'Send Email')
  await expect(page.getByText('No answer from the server')).toBeVisible()
  await press(page, 'Send Email')
  expect((await mailTo(buyer, 'Invoice')).attachments).toMatchObject([{ filename: 'Invoice-INV-00001.pdf' }])
  await expect(page.getByText('Invoice not mailed')).toBeVisible()
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).last().click()

  await press(page, 'Record Payment')
  // How it was paid comes after the amount, and can't be changed later.
  await page.getByLabel('Payment Amount').press('Enter')
  await page.getByLabel('Transaction Reference').fill('FT77')
  // The amount in the button's name sets it apart from the plain "Record Payment" buttons.
  await page.getByRole('button', { name: /^Record Payment of \D*[\d,.]+$/ }).click()
  await expect(page.getByText('100% paid')).toBeVisible()
  await press(page, 'Delete Collection')
  await expect(page.getByRole('alertdialog')).toContainText('under Returns instead')
  await press(page, 'Cancel')
  await press(page, 'Generate Invoice')
  expect(await downloadedText(page, 'Print Payment Receipt')).toMatch(
    /FT77.*Bank Transfer.*TOTAL PAID \D+69\.60/,
  )

  // The page posts the sale by itself. Reloading could interrupt that, and it would wait for ten minutes.
  const balances = async () => {
    // Accounts at zero are left out, and the rest are keyed by code. The comparison below is
    // exact, so a posting to an unexpected account fails it as well.
    const { data } = await service
      .from('chart_of_accounts')
      .select('account_code, balance')
      .eq('store_id', store_id)
      .neq('balance', 0)
      .throwOnError()
    return Object.fromEntries(data.map((account) => [account.account_code, account.balance]))
  }
  // 69.60 splits into 60 of sales and 9.60 of tax. Two lamps at a cost of 10 move 20 from 1201 to
  // 5001; the delivery row has no cost.
  await expect
    .poll(balances, { timeout: 45_000 })
    .toEqual({ 1002: 69.6, 4001: 60, 2101: 9.6, 5001: 20, 1201: -20 })
  const booked = await service.from('journal_entries').select('reference_type, document').match({ store_id })
  for (const reference_type of ['SALE', 'SALE_COGS'])
    expect(booked.data).toContainEqual({ reference_type, document: 'INV-00001' })
  // One row and no more: the sale must not be posted twice.
  expect((await service.from('sales').select('total').eq('store_id', store_id)).data).toEqual([
    { total: 69.6 },
  ])
  // Two of the five lamps are gone.
  expect((await service.from('inventory_tracking').select('stock').eq('store_id', store_id)).data).toEqual([
    { stock: 3 },
  ])
})

test('whoever deletes an invoice hears of the payment that a colleague records meanwhile', async ({
  page,
}) => {
  const store = await openStore()
  const collections = () => connect(keys().service).from('collections')
  const owed = { store_id: store.id, amount: 100, due_date: '2999-01-01', description: 'Repair' }
  await collections()
    .insert({ ...owed, issue_date: '2000-01-10' })
    .throwOnError()
  await signIn(page, store, '/collections')
  await press(page, 'Delete Collection')
  const question = page.getByRole('alertdialog')
  await expect(question).toContainText(/Delete this collection\?.*100\.00 off this month’s revenue/)
  // The payment arrives while the first question is still open, so the page knows nothing of it
  // yet.
  await collections().update({ amount_paid: 30 }).eq('store_id', store.id).throwOnError()
  await press(page, 'Delete')
  // The press must not delete but ask anew, with what is left after the payment: 100 less 30 is
  // 70.
  await expect(question).toContainText(
    /Delete collection with payments\?.*70\.00 from revenue.*journal entry/,
  )
  // The second question has taken the place of the first, where a press at once is taken for a double click.
  await page.waitForTimeout(500)
  await press(page, 'Delete')
  await expect(page.getByText('No collections found.')).toBeVisible()
})

test('whoever records an instalment sees the one before it', async ({ page }) => {
  const store = await openStore()
  const owed = { store_id: store.id, amount: 300, due_date: '2999-01-01', issue_date: '2000-01-10' }
  await connect(keys().service).from('collections').insert(owed).throwOnError()
  await signIn(page, store, '/collections')
  const dialog = page.getByRole('dialog')
  await press(page, 'Record Payment')
  await dialog.getByLabel('Payment Amount').fill('50')
  await dialog.getByLabel('Transaction Reference').fill('KBC 1201')
  await press(page, 'Record Payment')
  await expect(dialog).toHaveCount(0)
  await page.waitForTimeout(500)
  await press(page, 'Record Payment')
  // The amount and the reference must both come from the first instalment; what stands between
  // them is left open.
  await expect(dialog).toContainText(/Last Payment:.*50\.00, .*, KBC 1201/)
})

test('on a phone an invoice shows a price in full beside a large amount', async ({ page }) => {
  const store = await openStore()
  // Set before sign-in, so that the page is laid out for the narrow screen from the start.
  await page.setViewportSize({ width: 390, height: 844 })
  await signIn(page, store, '/collections')
  await page.getByRole('button', { name: /^Add/ }).first().click()
  await press(page, 'Add custom row')
  await page.getByLabel('Qty').fill('10')
  const price = page.getByLabel('Unit price')
  await price.fill('1250000.00')
  // Ten times 1,250,000 gives the large amount that competes with the price for room.
  await expect(page.getByText(/^Total .*12,500,000\.00$/)).toBeVisible()
  // Content wider than its field makes scrollWidth exceed clientWidth, so zero means that no digit
  // is cut off.
  expect(await price.evaluate((field) => field.scrollWidth - field.clientWidth)).toBe(0)
  await page.getByLabel('Issue Date').fill('2999-12-28')
  await expect(page.getByText('This day is still to come')).toBeVisible()
})

test('saving the invoice settings leaves alone what was not edited, and payment methods keep their order', async ({
  page,
}) => {
  const store = await openStore()
  const settings = () => connect(keys().service).from('invoice_settings')
  // The first call makes the store's row if there is none, a later one updates it. Columns that
  // are not passed keep their values.
  const changeElsewhere = (changes: { next_number: number; footer?: string }) =>
    settings()
      .upsert({ store_id: store.id, ...changes }, { onConflict: 'store_id' })
      .throwOnError()
  // 7 is the number that the page loads and holds from here on.
  await changeElsewhere({ next_number: 7 })
  await signIn(page, store, '/collections?tab=invoice-settings')
  await page.getByLabel('Invoice Prefix').fill('KC')
  // Going to another tab and back must not lose the unsaved prefix.
  await page.getByRole('tab', { name: 'Analytics' }).click()
  await page.getByRole('tab', { name: 'Invoice settings' }).click()
  // Changed behind the open form. Only the prefix was edited there, so saving must not put back
  // the 7 or empty the footer.
  await changeElsewhere({ next_number: 9, footer: 'Asante' })
  await press(page, 'Save Changes')
  await press(page, 'Save')
  await expect(page.getByText('Settings saved')).toBeVisible()
  const stored = async () =>
    (await settings().select('prefix, next_number, footer').eq('store_id', store.id).single()).data
  expect(await stored()).toEqual({ prefix: 'KC', next_number: 9, footer: 'Asante' })
  // This time the number itself is edited, so it replaces the 9, although it is lower.
  await page.getByLabel('Next Invoice Number').fill('3')
  await press(page, 'Save Changes')
  await press(page, 'Save')
  // The notice of the first save may still be showing, so the stored row is polled instead.
  await expect.poll(stored).toEqual({ prefix: 'KC', next_number: 3, footer: 'Asante' })

  await page.getByRole('tab', { name: 'Payment Instructions' }).click()
  for (const type of ['Bank Transfer', 'Cash Payment']) {
    await press(page, 'Add Payment Method')
    await page.getByLabel('Payment Method Type').selectOption({ label: type })
    await press(page, 'Add Method')
  }
  const methods = page.getByRole('tabpanel').getByRole('listitem')
  await expect(methods).toHaveText([/^Bank Transfer/, /^Cash Payment/])
  // The last button belongs to Cash Payment, which moves to the front. The last "Edit" below is
  // then that of Bank Transfer.
  await press(page, 'Move up')
  await expect(methods).toHaveText([/^Cash Payment/, /^Bank Transfer/])
  await press(page, 'Edit')
  await page.getByLabel('Bank Name').fill('Harbour Bank')
  await press(page, 'Update Method')
  await expect(methods).toHaveText([/^Cash Payment/, /Bank Name: Harbour Bank/])
  await methods.last().getByRole('button', { name: 'Edit' }).click()
  await page.getByLabel('Display Name').fill('Our bank')
  // The row changes while its dialog is open with Harbour Bank in it. Saving a new display name
  // must keep Lake Bank.
  const moved = { is_active: false, instructions: 'Bank Name: Lake Bank' }
  await connect(keys().service)
    .from('invoice_payment_settings')
    .update(moved)
    .match({ store_id: store.id, method_type: 'bank_transfer' })
    .throwOnError()
  await press(page, 'Update Method')
  await expect(methods.last()).toHaveText(/^Our bank.*Lake Bank/)
  await expectAccessible(page)
})
