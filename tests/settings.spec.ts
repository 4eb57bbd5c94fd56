/*
 * Checks two settings sections, tax and printer, by changing them on the page and then reading the
 * stored row through the store's own database client. Each test opens a store and signs in by
 * itself, so neither depends on the other.
 */
import type { Page } from '@playwright/test'
import { expect, expectAccessible, openStore, signIn, test } from './journey.ts'

const openSection = (page: Page, name: string) =>
  page
    .getByRole('navigation', { name: 'Settings', exact: true })
    .getByRole('link', { name, exact: true })
    .click()

/**
 * Finding the dialog by its question makes a wrong question fail the test, and keeps "Save" from
 * matching the page's "Save Changes".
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
  // Steps up from the label to its parent, which also holds the amount.
  const preview = page.getByText('Total:', { exact: true }).locator('..')
  await expect(save).toBeDisabled()
  await page.getByLabel('Default Tax Rate (%)').fill('16')
  // The preview works on 1,000: 16% on top gives 1,160. With tax included the total stays 1,000
  // and the tax within it is 1,000 - 1,000 / 1.16 = 137.93.
  await expect(preview).toContainText('KSh 1,160.00')
  await isIncluded.click()
  await expect(preview).toContainText('KSh 1,000.00 (tax incl.)')
  await expect(page.getByText('Tax (16%):').locator('..')).toContainText('KSh 137.93')
  await expectAccessible(page)
  await save.click()
  await expect(page.getByText('Tax settings have been updated successfully')).toBeVisible()

  // Reads past the page, so a success message alone can't pass the test.
  const stored = async () =>
    (await store.client.from('tax_settings').select('default_tax_rate, prices_include_tax').single()).data
  expect(await stored()).toEqual({ default_tax_rate: 16, prices_include_tax: true })
  await page.reload()
  await expect(isIncluded).toBeChecked()
  await isIncluded.click()
  await save.click()
  await expect(save).toBeDisabled()
  expect(await stored()).toEqual({ default_tax_rate: 16, prices_include_tax: false })
})

test('the desktop app finds its printers, tries one and keeps it', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/settings/printer')
  await expect(page.getByText('Printing needs the desktop or mobile app')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Detect Printers' })).toBeDisabled()
  await expectAccessible(page)

  // Leaves the printer section so that it is built afresh once the desktop bridge exists.
  await openSection(page, 'Tax Configuration')
  // The bridge lives on the window object and would be lost in a full page load. That is why the
  // way back is a click on a link and not goto.
  await page.evaluate(() => {
    const printers = [
      { id: 'front', name: 'Front counter' },
      { id: 'back', name: 'Kitchen', isSystemDefault: true },
    ]
    // Every command but the listing is answered with null, the test print included.
    const invoke = async (command: string) => (command === 'list_printers' ? printers : null)
    Object.assign(window, { __TAURI_INTERNALS__: { invoke } })
  })
  await openSection(page, 'Printer')
  await page.getByRole('button', { name: 'Detect Printers' }).click()
  await expect(page.getByText('Kitchen (system default)')).toBeVisible()
  // Picks the printer that isn't the system default, so the stored value must come from this
  // choice.
  await page.getByLabel('Default Printer').selectOption('Front counter')
  await page.getByRole('button', { name: 'Test Print' }).click()
  await expect(page.getByText('Test receipt sent to printer')).toBeVisible()
  await page.getByLabel('Receipt Footer').fill('Thank you')
  await expect(page.getByText('You have unsaved changes')).toBeVisible()
  await page.getByRole('button', { name: 'Save Changes' }).click()
  await confirm(page, 'Save changes to printer settings?')
  await expect(page.getByText('Printer settings saved successfully')).toBeVisible()
  await expect(page.getByText('You have unsaved changes')).toBeHidden()
  const { data } = await store.client.from('printer_settings').select('default_printer, footer').single()
  // The label was selected, but the printer's id is what gets stored.
  expect(data).toEqual({ default_printer: 'front', footer: 'Thank you' })
})
