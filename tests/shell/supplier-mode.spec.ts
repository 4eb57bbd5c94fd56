/*
 * Covers what changes when the app is deployed for suppliers: wholesale pages appear beside the
 * till's, and the inventory import is careful about a column of trade prices. The deployment mode
 * is set for the whole file, so both tests run under it, each with a store of its own.
 */
import { expect, openStore, signIn, test } from '../support/fixtures.ts'

test.use({ deploymentMode: 'supplier' })

test('every store has the wholesale pages beside its till', async ({ page }) => {
  await signIn(page, await openStore(), '/b2b/quotes')
  await expect(page.locator('a[href$="/b2b/price-lists"]').first()).toBeVisible()
  await page.getByRole('button', { name: 'Sales', exact: true }).click()
  await expect(page.getByRole('link', { name: 'Returns' })).toBeVisible()
})

test('a list’s trade price may be what buyers pay, so the import asks whether it is the cost', async ({
  page,
}) => {
  await signIn(page, await openStore(), '/inventory')
  await page.getByRole('button', { name: 'Import', exact: true }).first().click()
  const dialog = page.getByRole('dialog', { name: 'Import Inventory' })
  await dialog.locator('input[type=file]').setInputFiles({
    name: 'list.csv',
    mimeType: 'text/csv',
    buffer: Buffer.from('SKU,Name,Trade price,RRP\nL-1,Lentils,160,220\n'),
  })
  // The file has a trade price of 160 and a retail price of 220 but no column named as cost, so
  // the dialog has to ask instead of taking 160 for the cost.
  await expect(dialog).toContainText('Choose "Trade price" only if it is what you pay')
})
