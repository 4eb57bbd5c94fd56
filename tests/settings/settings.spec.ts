/*
 * Covers the tax, printer and payment sections, and pays most attention to saves that go wrong: a
 * request cut off, an answer lost and a change refused by the server. The tests intercept requests
 * in the page to cause these failures, then check what the form still holds and whether it counts
 * as saved. Stored tax and printer values are also read back through the store's database client.
 * Each test opens its own store, and an interception has to be in place before the click that it
 * should affect.
 */
import type { Page } from '@playwright/test'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'

const openSection = (page: Page, name: string) =>
  page
    .getByRole('navigation', { name: 'Settings', exact: true })
    .getByRole('link', { name, exact: true })
    .click()

/**
 * The name ties the answer to one question, so a dialog that asks something else fails the test.
 * Searching inside it keeps "Save" from matching "Save Changes" on the page.
 */
async function confirm(page: Page, question: string): Promise<void> {
  await page.getByRole('alertdialog', { name: question }).getByRole('button', { name: 'Save' }).click()
}

test('prices are set to include tax, and not to', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/settings')
  await expect(page).toHaveURL(/\/settings\/general$/)
  await openSection(page, 'Tax Configuration')
  const isIncluded = page.getByRole('switch', { name: 'Toggle prices include tax' })
  const save = page.getByRole('button', { name: 'Save Changes' })
  // The parent of the label is taken because the amount stands beside the label, not in it.
  const preview = page.getByText('Total:', { exact: true }).locator('..')
  await expect(save).toBeDisabled()
  await page.getByLabel('Default Tax Rate (%)').fill('16')
  // The preview reckons with 1,000, so 16% on top makes 1,160. Once tax is included, the total
  // stays at 1,000, of which 1,000 - 1,000 / 1.16 = 137.93 is tax.
  await expect(preview).toContainText('KSh 1,160.00')
  await isIncluded.click()
  await expect(preview).toContainText('KSh 1,000.00 (tax incl.)')
  await expect(page.getByText('Tax (16%):').locator('..')).toContainText('KSh 137.93')
  await expectAccessible(page)
  // Cuts off a single request. The second click on Save therefore gets through without the route
  // being removed.
  await page.route('**/rest/v1/tax_settings?*', (route) => route.abort(), { times: 1 })
  await save.click()
  await expect(page.getByText('No answer from the server')).toBeVisible()
  // The failed save must not throw away the edit, as the next click sends it again without setting
  // the switch anew.
  await expect(isIncluded).toBeChecked()
  await save.click()
  await expect(page.getByText('Tax settings have been updated successfully')).toBeVisible()

  const stored = async () =>
    (await store.client.from('tax_settings').select('default_tax_rate, prices_include_tax').single()).data
  expect(await stored()).toEqual({ default_tax_rate: 16, prices_include_tax: true })
  await page.reload()
  await expect(isIncluded).toBeChecked()
  await isIncluded.click()
  // Reset goes back to what was last stored, here included tax, and leaves nothing to save.
  await page.getByRole('button', { name: 'Reset', exact: true }).click()
  await expect(isIncluded).toBeChecked()
  await expect(save).toBeDisabled()
  await isIncluded.click()
  await save.click()
  await expect(page.getByText('Tax settings have been updated successfully')).toBeVisible()
  await expect(save).toBeDisabled()
  expect(await stored()).toEqual({ default_tax_rate: 16, prices_include_tax: false })
})

test('the desktop app finds its printers, tries one and keeps it', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/settings/printer')
  await expect(page.getByText('Printing needs the desktop or mobile app')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Detect Printers' })).toBeDisabled()
  await expectAccessible(page)

  // Moves away so that the printer section is built again with the bridge present. The return must
  // be a link click, since a full page load would wipe the bridge from the window object.
  await openSection(page, 'Tax Configuration')
  await page.evaluate(() => {
    const printers = [
      { id: 'front', name: 'Front counter' },
      { id: 'back', name: 'Kitchen', isSystemDefault: true },
    ]
    // Answers null to anything but the listing, which is enough for the test print to be reported
    // as sent.
    const invoke = async (command: string) => (command === 'list_printers' ? printers : null)
    Object.assign(window, { __TAURI_INTERNALS__: { invoke } })
  })
  await openSection(page, 'Printer')
  await page.getByRole('button', { name: 'Detect Printers' }).click()
  await expect(page.getByText('Kitchen (system default)')).toBeVisible()
  await page.getByLabel('Default Printer').selectOption('Front counter')
  await page.getByRole('button', { name: 'Test Print' }).click()
  await expect(page.getByText('Test receipt sent to printer')).toBeVisible()
  await page.getByLabel('Receipt Footer').fill('Thank you')
  // Left empty on purpose: the save must still succeed, and the field then shows 0.
  await page.getByLabel('Top', { exact: true }).fill('')
  await expect(page.getByText('Not saved')).toBeVisible()
  await page.getByRole('button', { name: 'Save Changes' }).click()
  await confirm(page, 'Save changes to printer settings?')
  await expect(page.getByText('Printer settings saved successfully')).toBeVisible()
  await expect(page.getByText('Not saved')).toBeHidden()
  const { data } = await store.client.from('printer_settings').select('default_printer, footer').single()
  expect(data).toEqual({ default_printer: 'front', footer: 'Thank you' })

  await expect(page.getByLabel('Top', { exact: true })).toHaveValue('0')
  await page.getByLabel('Receipt Footer').fill('Goodbye')
  // The footer returns to "Thank you", the last saved text, and not to what it was when the page
  // opened.
  await page.getByRole('button', { name: 'Reset' }).click()
  await expect(page.getByLabel('Receipt Footer')).toHaveValue('Thank you')
  await expect(page.getByText('Not saved')).toBeHidden()

  // Unlike the aborted tax request, this save must end with no "Not saved" mark, even though the
  // page reports that no answer came. The new footer stays in the field.
  await loseNextResponse(page, '**/upsert_store_settings*')
  await page.getByLabel('Receipt Footer').fill('Come again')
  await page.getByRole('button', { name: 'Save Changes' }).click()
  await confirm(page, 'Save changes to printer settings?')
  await expect(page.getByText('No answer from the server')).toBeVisible()
  await expect(page.getByText('Not saved')).toBeHidden()
  await expect(page.getByLabel('Receipt Footer')).toHaveValue('Come again')
})

test('a key is refused, saved, replaced and tried in the provider’s own window', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/settings/payment')
  const card = page.getByRole('region', { name: 'Paystack' })
  const secret = card.getByLabel('Secret Key')
  // Stops after confirming and leaves the outcome to the caller, because the first save is refused
  // and the second succeeds.
  const save = async () => {
    await page.getByRole('button', { name: 'Save Changes' }).click()
    await confirm(page, 'Save changes to payment settings?')
  }
  await card.getByRole('switch', { name: 'Paystack in-store' }).click()
  await expect(card).toContainText('Needs keys')
  // The whole button must be visible without scrolling; this assertion doesn't scroll to it.
  await expect(page.getByRole('button', { name: 'Save Changes' })).toBeInViewport({ ratio: 1 })
  await card.getByLabel('Public Key').fill('pk_test_1')
  await secret.fill('sk_test_1')
  await expect(card).toContainText('Not saved')
  // 42501 is PostgreSQL's code for insufficient privilege. The message is expected on the page
  // word for word.
  const refuse = { status: 403, json: { code: '42501', message: 'Your role has changed.' } }
  await page.route('**/rpc/upsert_store_settings', (route) => route.fulfill(refuse))
  await save()
  await expect(page.getByText('Your role has changed.')).toBeInViewport()
  // Lifts the refusal. The keys aren't typed again, so the form must have kept them.
  await page.unrouteAll()
  await save()
  await expect(page.getByText('Payment settings saved.')).toBeInViewport()
  await expect(card).toContainText('In-store only')

  // Once saved, the secret shows as dots only, with no button to reveal it.
  await expect(secret).toHaveValue(/^•+$/)
  await expect(card.getByRole('button', { name: 'Show value' })).toBeHidden()
  // Real key strokes are used because fill would replace the content by itself. Here the field has
  // to drop the dots, or the value would be a mix of dots and text.
  await secret.focus()
  await page.keyboard.type('sk_test_2')
  // A link asks first, and the browser of a test always stays.
  await page.getByRole('link', { name: 'Dashboard' }).first().click()
  // The typed key is still there, so the attempt to leave neither left the page nor emptied the
  // field.
  await expect(secret).toHaveValue('sk_test_2')

  let script = ''
  // The handler reads the variable when a request arrives, so assigning a new script below changes
  // the next answer. The second try must therefore load the script again after the first one
  // failed.
  await page.route('**/v1/inline.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: script }),
  )
  await card.getByRole('button', { name: 'Test checkout' }).click()
  await expect(card.getByText('❌ Paystack’s payment window could not be loaded.')).toBeVisible()
  // Calls back with success only if the page passes the public key saved above; any other key
  // counts as a closed window.
  script = `PaystackPop = { setup: (asked) => ({ openIframe: asked.key === 'pk_test_1' ? asked.callback : asked.onClose }) }`
  await card.getByRole('button', { name: 'Test checkout' }).click()
  await expect(card.getByText('✅ Checkout works — your keys are valid.')).toBeVisible()
})

test('with a tax service a category gets a code of its own, and gives it back', async ({ page }) => {
  const store = await openStore()
  // Written before signing in, so the page finds the service enabled when it loads. The conflict
  // target updates the store's row if it already has one.
  await connect(keys().service)
    .from('integration_settings')
    .upsert({ store_id: store.id, avalara_enabled: true }, { onConflict: 'store_id' })
  await signIn(page, store, '/settings/tax')
  const bakery = page.getByRole('row', { name: /^Bakery/ })
  const code = bakery.getByRole('textbox')
  await code.fill('PF050700')
  await bakery.getByRole('button', { name: 'Save' }).click()
  await expect(bakery).toContainText('custom')
  // Saving an empty code removes the category's own one: P0000000 appears again and the "custom"
  // mark goes.
  await code.fill('')
  await bakery.getByRole('button', { name: 'Save' }).click()
  await expect(code).toHaveValue('P0000000')
  await expect(bakery).not.toContainText('custom')
})
