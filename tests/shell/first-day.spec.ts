/*
 * Follows a new store through its first day in one session: a product is added by hand, scanned
 * twice, paid in cash, and then looked up in the sales and the history. Each step takes its
 * numbers from the ones before, so a changed price or quantity has to be carried through to the
 * end. The tablet size and the German locale hold for the whole file.
 */
import { expect, openStore, signIn, test } from '../support/fixtures.ts'
import { standInForPrintDialog } from '../support/print-dialog.ts'
import { scan } from '../support/scanner.ts'
import { receiptText } from '../support/shop.ts'

test.use({ viewport: { width: 768, height: 1024 }, locale: 'de-DE' })

test('a new store on a tablet, from its empty shelves to its first sale in the history', async ({ page }) => {
  await standInForPrintDialog(page)
  const store = await openStore()
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const link = (name: string) => page.getByRole('main').getByRole('link', { name })
  await signIn(page, store, '/inventory')

  await button('Quick Add').click()
  await page.getByLabel('Product Name').fill('Rye Loaf')
  await page.getByLabel(/^SKU/).fill('RYE-1')
  await page.getByRole('combobox', { name: 'Category', exact: true }).click()
  await page.getByRole('option', { name: 'Bakery', exact: true }).click()
  // The decimal comma belongs to the German locale set above. It has to be read as three and a
  // half, or the 7.00 asked for at the till would not come out.
  await page.getByLabel(/^Selling Price/).fill('3,50')
  await page.getByLabel(/^Cost Price/).fill('1,20')
  await page.getByLabel('Stock Quantity').fill('12')
  await page.getByLabel('UPC / EAN / GTIN').fill('4006381333931')
  await button('Add Product').click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.getByRole('main').getByText('Rye Loaf')).toBeVisible()

  await scan(page, '4006381333931')
  await expect(button('Cart (1)')).toBeVisible()
  // The same barcode again raises the quantity: 2 × 3,50 makes the 7,00 due.
  await scan(page, '4006381333931')
  await expect(button('Cart (2)')).toBeVisible()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()

  // No way to pay is switched on yet, and the cart waits until one is.
  await button('Accept cash').click()
  await expect(page.getByLabel('Cash Amount')).toHaveValue('7.00')
  await page.getByLabel('Cash Amount').fill('10')
  // Waiting begins before the click, so a quick download isn't missed. 10 given less 7,00 leaves
  // the change of 3,00.
  const receipt = page.waitForEvent('download')
  await button('Complete Payment').click()
  expect(await receiptText(receipt)).toMatch(/Rye Loaf 2 × KSh 3,50 .*TOTAL: KSh 7,00 .*Change: KSh 3,00/)

  await link('Back to Sales').click()
  await expect(page.getByText("Today's Sales").locator('../..')).toContainText('KSh 7,00')
  // 12 were put on the shelf and 2 were sold.
  await expect(page.getByText('10 in stock')).toBeVisible()
  await link('Transaction History').click()
  const sale = page.getByRole('row', { name: /KSh 7,00/ })
  // The row has to fit the tablet's width, with its last buttons in reach without scrolling.
  await expect(sale.getByRole('button', { name: 'Receipt' })).toBeInViewport()
  await sale.getByRole('button', { name: 'View Items' }).click()
  await expect(page.getByRole('dialog')).toContainText('Rye Loaf')
})
