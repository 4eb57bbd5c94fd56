/*
 * Follows store settings to the places where they have an effect: the till, the receipt, the
 * product fields, the notification rows and the support desk. The first test is the longest,
 * changing the store's details and then making a sale to read them off the downloaded receipt.
 * Where an event or a write could outrun the test, it starts listening before the click or polls
 * the database.
 */
import { readFileSync } from 'node:fs'
import { expect, expectAccessible, openStore, signIn, test } from '../support/fixtures.ts'
import { standInForPrintDialog } from '../support/print-dialog.ts'
import { scan } from '../support/scanner.ts'
import { lastSale, openTill, receiptText, shelve } from '../support/shop.ts'

test('name, logo, time zone and currency are changed, and till and receipt follow', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Soap', price: 120, barcode: '6001000000001' }])
  await standInForPrintDialog(page)
  // Without a connection to the provider of exchange rates.
  await page.route('**/v6/latest/KES', (route) => route.abort())
  await signIn(page, store, '/settings')

  await page.getByLabel('Store Name').fill('Harbour Stores')
  await page.getByRole('textbox', { name: 'Address', exact: true }).fill('1 Pier Road')
  const logo = page.getByRole('region', { name: 'Store Logo' })
  // Listening begins before the click, and the promise is awaited after it; otherwise the chooser
  // could open unnoticed.
  const chooser = page.waitForEvent('filechooser')
  await logo.getByRole('button', { name: 'Upload Logo' }).click()
  await (await chooser).setFiles('public/icon-192x192.png')
  await expect(page.getByText('Logo uploaded successfully!')).toBeVisible()
  await page.getByLabel('Timezone').click()
  await page.getByPlaceholder('Search timezones').fill('Tokyo')
  await page.getByRole('option', { name: /Tokyo/ }).click()
  await page.getByLabel('Currency').selectOption('USD')
  await expectAccessible(page)

  // The page loads itself again after saving. Waiting for that keeps the next goto from cutting
  // the save short.
  const reloaded = page.waitForEvent('load')
  await page.getByRole('button', { name: 'Save Changes' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Save' }).click()
  await reloaded

  await page.goto('/profile')
  await expect(page.getByText('1 Pier Road')).toBeVisible()
  await page.goto('/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000001')
  // The price of 120 stays 120 and only the currency sign changes; nothing is converted.
  await expect(page.getByRole('region', { name: 'Shopping Cart' })).toContainText('$120.00')
  await page.keyboard.press('Enter')
  // Focus here shows that the payment form is ready. No amount is typed before completing.
  await expect(page.getByLabel('Cash Amount')).toBeFocused()
  const receipt = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Complete Payment' }).click()

  const text = await receiptText(receipt)
  const soldAt = new Date((await lastSale(store)).created_at)
  expect(text).toContain('HARBOUR STORES')
  expect(text).toContain('$120.00')
  // Cuts the last six characters, minutes and seconds: 14:07:09 keeps just 14. The receipt's time
  // is thus compared by date and hour in Tokyo, whatever the zone of the machine running the test.
  expect(text).toContain(soldAt.toLocaleString('en-GB', { timeZone: 'Asia/Tokyo' }).slice(0, -6))
  // Reading as latin1 maps each byte to one character, so binary parts of the PDF do no harm. The
  // marker stands for an embedded image, which is how the logo is noticed.
  expect(readFileSync(await (await receipt).path(), 'latin1')).toContain('/Subtype /Image')
})

test('a custom field is added, renamed and deleted; a second one of its name is refused', async ({
  page,
}) => {
  await signIn(page, await openStore(), '/settings/custom-fields')
  const dialog = page.getByRole('dialog')
  // Doesn't wait for the dialog to close, since the second use expects it to stay open with a
  // refusal.
  const add = async (name: string) => {
    await page.getByRole('button', { name: 'Add field' }).first().click()
    await dialog.getByLabel('Field name').fill(name)
    await dialog.getByRole('button', { name: 'Add field' }).click()
  }
  await add('Fabric')
  await page.getByRole('button', { name: 'Edit Fabric' }).click()
  await dialog.getByLabel('Field name').fill('Material')
  await dialog.getByLabel('Kind of information').selectOption('select')
  await dialog.getByRole('button', { name: 'Save changes' }).click()
  await expect(dialog).toContainText('Add at least one choice for this field type.')
  // The blank line between the choices must be dropped, leaving two options.
  await dialog.getByLabel('Choices').fill('Wool\n\nLinen')
  await dialog.getByRole('button', { name: 'Save changes' }).click()
  // The label is new, but the name in storage is still the one made from "Fabric".
  await expect(page.getByRole('row', { name: /Material fabric/ })).toContainText('Choose one · 2 options')

  // "fabric!" comes down to the stored name fabric and so collides, although the field is now
  // labelled Material.
  await add('fabric!')
  await expect(dialog).toContainText('The field "Material" is already stored under this name.')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Delete Material' }).click()
  await page.getByRole('button', { name: 'Delete field' }).click()
  await expect(page.getByText('No custom fields on products yet')).toBeVisible()
})

test('two quick clicks in one row of the notification switches are both stored', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/settings/notifications')
  // Nothing is awaited between the clicks except the clicks themselves. If the second save carried
  // the row's old state, it would switch in-app back on.
  await page.getByRole('switch', { name: 'Low stock: In-app' }).click()
  await page.getByRole('switch', { name: 'Low stock: Email' }).click()
  // The list must hold exactly this one row, with push untouched.
  await expect
    .poll(async () => (await store.client.from('merchant_notification_prefs').select('*')).data)
    .toMatchObject([
      { event_key: 'low_stock', in_app_enabled: false, email_enabled: false, push_enabled: true },
    ])
  await page.reload()
  await expect(page.getByRole('switch', { name: 'Low stock: Email' })).not.toBeChecked()
  await expect(page.getByRole('button', { name: 'Enable push' })).toBeVisible()
  await expectAccessible(page)
})

test('a support request keeps its draft, is sent and replied to; a deleted product is restored', async ({
  page,
}) => {
  const store = await openStore()
  const goods = await shelve(store, [{ name: 'Soap', price: 120 }])
  // Deleted before signing in, so that there is something to restore at the end of the test.
  await store.client.rpc('soft_delete_row', {
    p_table: 'products',
    p_store_id: store.id,
    p_id: goods('Soap').product,
  })
  await signIn(page, store, '/settings/support')
  const dialog = page.getByRole('dialog')
  const newRequest = page.getByRole('button', { name: 'New request' }).first()
  await newRequest.click()
  await dialog.getByLabel('What do you need help with?').fill('Printer')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  // The title isn't typed again after Cancel. The row named Printer further down shows that the
  // draft kept it.
  await newRequest.click()
  // The angle brackets must come out as plain text in the conversation, not vanish as markup.
  await dialog.getByLabel('Tell us more').fill('It prints <nothing>')
  await dialog.getByRole('button', { name: 'Send request' }).click()
  await page
    .getByRole('row', { name: /Printer/ })
    .getByRole('button', { name: 'View request' })
    .click()
  await dialog.getByLabel('Reply').fill('Still nothing')
  await dialog.getByRole('button', { name: 'Send reply' }).click()
  await expect(dialog.getByRole('listitem')).toContainText(['It prints <nothing>', 'Still nothing'])
  // A sent reply leaves the field empty, ready for another.
  await expect(dialog.getByLabel('Reply')).toHaveValue('')
  await page.keyboard.press('Escape')

  await page.getByRole('tab', { name: 'Recently deleted' }).click()
  await page.getByRole('button', { name: 'Restore' }).click()
  await expect(page.getByText('Nothing has been deleted recently.')).toBeVisible()
})
