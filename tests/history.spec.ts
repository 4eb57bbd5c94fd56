/*
 * Checks the sales history and the list of sold items, on screen and in the files they export.
 * `sell` makes the sales through the store's client before signing in, and `download` presses an
 * export button and hands back the file's name and bytes. The expected figures follow from the
 * prices and quantities given to `sell`.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { expect, expectAccessible, type FreshStore, openStore, signIn, test } from './journey.ts'

/** Sells pieces of one new product. */
async function sell(
  { client, id }: FreshStore,
  name: string,
  price: number,
  quantity: number,
  customer_id?: string,
) {
  // One variant per product, its SKU the name in capitals: "Tea" becomes "TEA", as the exported
  // file expects.
  const made = await client.rpc('create_product_with_variants', {
    p_store_id: id,
    p_product: { name },
    p_variants: [{ sku: name.toUpperCase(), price, cost_price: 1, stock: 10 }],
  })
  // The client reports a failure in `error` rather than throwing, so a failed setup is stopped
  // here with its own message.
  if (made.error) throw new Error(made.error.message)
  // Without a customer the field is undefined and drops out of the JSON. The change of 50 turns up
  // in the report as 50.00.
  const sold = await client.rpc('create_pos_sale', {
    p_store_id: id,
    p_payload: {
      customer_id,
      total: price * quantity,
      payment_method: 'cash',
      change: 50,
      items: [{ variant_id: made.data.variant_ids[0], quantity, price, item: { name } }],
    },
  })
  if (sold.error) throw new Error(sold.error.message)
  return sold.data.sale_id
}

/**
 * The listener is created before the click so that a quick download is not missed. `path` waits
 * until the file is complete, so the bytes read are the whole file.
 */
async function download(page: Page, button: string): Promise<{ name: string; bytes: Buffer }> {
  const started = page.waitForEvent('download')
  await page.getByRole('button', { name: button, exact: true }).click()
  const file = await started
  return { name: file.suggestedFilename(), bytes: readFileSync(await file.path()) }
}

test('a past sale is found, its lines are read, and it goes into files', async ({ page }) => {
  const store = await openStore()
  // The quotes in the name are there for the report, where CSV has to double them.
  const { data: customer } = await store.client
    .from('customers')
    .insert({ store_id: store.id, name: 'Ada "Countess" Byron' })
    .select('id')
    .single()
  const sale = await sell(store, 'Tea', 120, 2, customer?.id)
  await sell(store, 'Cake', 250, 1)

  await signIn(page, store, '/sales/history')
  const rows = page.getByRole('table', { name: 'Transactions' }).getByRole('row')
  // The header counts as a row: two sales make 3, and the search leaves 2. Searching in small
  // letters must still find "Countess".
  await expect(rows).toHaveCount(3)
  await expectAccessible(page)
  await page.getByLabel('Search transactions').fill('countess')
  await expect(rows).toHaveCount(2)
  await expect(rows.last()).toContainText(sale)

  await rows.last().getByRole('button', { name: 'View Items' }).click()
  const lines = page.getByRole('dialog', { name: `Items for Transaction #${sale.slice(-12)}` })
  await expect(lines.getByRole('row', { name: 'Tea 2 KSh 120.00 KSh 240.00' })).toBeVisible()
  await lines.getByRole('button', { name: 'Close' }).click()

  // The search still leaves one sale, so a single "Receipt" button can match.
  const receipt = await download(page, 'Receipt')
  expect(receipt.name).toMatch(new RegExp(`^receipt-${sale}-.*pdf$`))
  expect(receipt.bytes.subarray(0, 5).toString()).toBe('%PDF-')

  const report = await download(page, 'Download Report')
  expect(report.name).toBe('transactions-last-7-days_0000-2359.csv')
  // The header is skipped, one sale follows, and nothing may come after it, not even a final line
  // break. The report therefore keeps to the search.
  const [, line, ...more] = report.bytes.toString().split('\n')
  expect(line).toMatch(`"Ada ""Countess"" Byron",240.00,50.00,cash,manual,Ada Owner,`)
  expect(more).toEqual([])
  // Unlike the report, the workbook counts both sales in spite of the search. It starts with "PK"
  // because an xlsx file is a zip archive.
  const workbook = await download(page, 'Download All')
  expect(workbook.bytes.subarray(0, 2).toString()).toBe('PK')
  await expect(page.getByText(/Excel file with 2 transactions, 1 users, and 0 marketing/)).toBeVisible()

  await page.getByRole('tab', { name: 'User Analytics' }).click()
  await expect(page.getByText('100.0% of total')).toBeVisible()

  await page.getByLabel('Search transactions').fill('')
  await page.getByRole('tab', { name: 'Marketing Analytics' }).click()
  await expect(page.getByText('of 2 total')).toBeVisible()
  await expect(page.getByText('No transactions with marketing found.')).toBeVisible()
})

test('what sold best is told by quantity and by revenue', async ({ page }) => {
  const store = await openStore()
  // Chosen so that the two orders differ: Tea leads by quantity, 3 to 1, and Cake by revenue, 250
  // to 30. The file follows the order on screen, with Cake first.
  await sell(store, 'Tea', 10, 3)
  await sell(store, 'Cake', 250, 1)
  await signIn(page, store, '/sales/sold-items')
  const names = page.getByRole('table', { name: 'Sold items' }).locator('tbody td:first-child')
  await expect(names).toHaveText(['Tea', 'Cake'])
  await page.getByLabel('Sort').selectOption('Sort by Revenue')
  await expect(names).toHaveText(['Cake', 'Tea'])
  await expectAccessible(page)
  const csv = await download(page, 'CSV')
  expect(csv.name).toBe('sold-items-last-30-days.csv')
  expect(csv.bytes.toString().split('\n')).toEqual([
    'Product Name,SKU,Category,Quantity Sold,Revenue,Average Price,Times Sold',
    'Cake,CAKE,Uncategorized,1,250.00,250.00,1',
    'Tea,TEA,Uncategorized,3,30.00,10.00,1',
  ])
})
