/*
 * Walks through wholesale screens with named accounts that already have data, instead of opening a
 * new store for each test. The first test takes a request to a settled invoice, the second edits a
 * catalogue, a branch and an approval, and the third buys as a store that can't pay into escrow.
 * Each step waits for a text or a cell before the next relies on it.
 */
import type { Page } from '@playwright/test'
import { expect, signIn, test } from '../support/fixtures.ts'

/**
 * Takes the last match, because a dialog's button usually comes after one of the same name on the
 * page beneath.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
const shows = (page: Page, text: string) => expect(page.getByText(text).first()).toBeVisible()

test('a request is quoted at list prices, accepted, confirmed, shipped and paid', async ({ page }) => {
  await signIn(page, 'supplier', '/b2b/quotes')
  await page
    .getByRole('row', { name: /Naivasha/ })
    .getByRole('button', { name: 'Quote' })
    .click()
  await press(page, 'Auto-price from list')
  // The total comes from the prices and quantities already stored, and the same figure has to
  // return when the invoice is settled.
  await shows(page, 'KSh 10,100.00')
  await press(page, 'Send quote')
  await shows(page, 'Quote sent')
  await page.getByRole('tab', { name: 'Quotes' }).click()
  // A locator is looked up anew at each use, so this one serves the quotes, the orders and the
  // invoices in turn.
  const first = page.getByRole('row').nth(1)
  await first.getByRole('button', { name: 'Accept → PO' }).click()
  await shows(page, 'purchase order created')

  await page.getByRole('link', { name: 'Purchase Orders' }).click()
  await first.getByRole('button', { name: 'Confirm' }).click()
  await first.getByRole('button', { name: 'Record fulfilment' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Record fulfilment' }).click()
  await expect(first).toContainText('Fulfilled')

  await page.getByRole('link', { name: 'Invoices' }).click()
  await first.getByRole('button', { name: 'Record payment' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Record payment' }).click()
  await shows(page, 'KSh 10,100.00 settled.')
})

test('a catalogue, a branch and an approval', async ({ page }) => {
  await signIn(page, 'supplier', '/b2b/catalogs')
  await press(page, 'Edit')
  // The name includes the count, so the catalogue must hold exactly three products here; adding
  // one gives the 4 checked below.
  await page.getByRole('combobox', { name: 'Products (3 selected)' }).click()
  await page.getByPlaceholder('Search products…').fill('tin')
  await page.getByRole('option', { name: /Tea Tin/ }).click()
  // Closes the open list, so that the save button can be reached.
  await page.keyboard.press('Escape')
  await press(page, 'Save catalogue')
  await expect(page.getByRole('cell', { name: '4', exact: true })).toBeVisible()

  await page.getByRole('link', { name: 'Buyer Accounts' }).click()
  await press(page, 'People and branches')
  await page.getByRole('tab', { name: 'Branches' }).click()
  await page.getByPlaceholder('Northern depot').fill('Westlands')
  await press(page, 'Add branch')
  await shows(page, 'Branch added')
  // The field is emptied once the branch is saved, ready for another.
  await expect(page.getByPlaceholder('Northern depot')).toHaveValue('')
  await press(page, 'Done')

  await page.getByRole('link', { name: 'Approvals' }).click()
  await press(page, 'Approve')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Approve' }).click()
  // Shows that the approved entry was the only one waiting.
  await shows(page, 'Nothing is waiting')
})

test('a buying store accepts a sourcing quote, and can’t pay without a processor', async ({ page }) => {
  await signIn(page, 'owner', '/procurement')
  await press(page, 'Quick order')
  // Tried with nothing entered: the order must be stopped with a message, and the dialog stays to
  // be cancelled.
  await press(page, 'Place order')
  await shows(page, 'Add at least one item')
  await press(page, 'Cancel')
  await page.getByRole('tab', { name: 'My Requests' }).click()
  await page.getByRole('button', { name: /240 units requested/ }).click()
  await press(page, 'Accept')
  await press(page, 'Accept quote')
  await page.getByRole('tab', { name: 'My Orders' }).click()
  // The order itself is made without a processor; only the payment stops, with a message that says
  // why.
  await press(page, 'Pay into escrow')
  await shows(page, 'Escrow needs a payment processor')
})
