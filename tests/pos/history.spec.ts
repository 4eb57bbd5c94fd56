/*
 * Seeds sales into new stores, then checks in a browser how the pages for past sales list, search,
 * total and export them. Sales arrive in two ways: `sell` goes through the sale procedure and
 * leaves lines behind, while `soldAt` writes bare rows so that it can choose their moment. Seeding
 * comes before signing in, so the first load of the page can already find the sales. What the page
 * and its files show is then compared with the seeded names, prices and quantities.
 */
import { readFileSync } from 'node:fs'
import { read, utils } from '@e965/xlsx'
import type { Page } from '@playwright/test'
import { extractText } from 'unpdf'
import {
  connect,
  expect,
  expectAccessible,
  type FreshStore,
  keys,
  openStore,
  signIn,
  test,
} from '../support/fixtures.ts'

/** Sells pieces of one new product. */
async function sell(
  { client, id }: FreshStore,
  name: string,
  price: number,
  quantity: number,
  customer_id?: string,
) {
  // The SKU is the name in capitals, so “Cake” gets CAKE, which the CSV of sold items repeats.
  const made = await client.rpc('create_product_with_variants', {
    p_store_id: id,
    p_product: { name },
    p_variants: [{ sku: name.toUpperCase(), price, cost_price: 1, stock: 10 }],
  })
  // The client hands an error back as a value, so without this throw a failed step would surface
  // later as a puzzling mismatch on the page.
  if (made.error) throw new Error(made.error.message)
  // The change is a fixed 50 whatever the total, and comes back as 50.00 in the report. Without a
  // customer_id the field drops out of the JSON.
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

async function download(page: Page, button: string): Promise<{ name: string; bytes: Buffer }> {
  // The wait starts before the click, because a download that begins at once would otherwise go
  // unnoticed.
  const started = page.waitForEvent('download')
  await page.getByRole('button', { name: button, exact: true }).click()
  const file = await started
  // The path is known once the download has finished, so the bytes read here are complete.
  return { name: file.suggestedFilename(), bytes: readFileSync(await file.path()) }
}

test('a past sale is found, its lines are read, and it goes into files', async ({ page }) => {
  const store = await openStore()
  // The quotes in the name are there for the CSV below, which has to double them.
  const { data: customer } = await store.client
    .from('customers')
    .insert({ store_id: store.id, name: 'Ada "Countess" Byron' })
    .select('id')
    .single()
  const sale = await sell(store, 'Чай', 120, 2, customer?.id)
  await sell(store, 'Cake', 250, 1)

  await signIn(page, store, '/sales/history')
  const rows = page.getByRole('table', { name: 'Transactions' }).getByRole('row')
  // The header is a row too: three rows are two sales, and two rows after the search are one.
  await expect(rows).toHaveCount(3)
  await expectAccessible(page)
  await page.getByLabel('Search transactions').fill('countess')
  await expect(rows).toHaveCount(2)
  await expect(rows.last()).toContainText(sale.slice(0, 8))

  await rows.last().getByRole('button', { name: 'View Items' }).click()
  const lines = page.getByRole('dialog', { name: `Items for Transaction #${sale.slice(0, 8)}` })
  await expect(lines.getByRole('row', { name: 'Чай 2 KSh 120.00 KSh 240.00' })).toBeVisible()
  await lines.getByRole('button', { name: 'Close' }).click()

  // The search still leaves one sale in the table, so the button's name fits a single button, as a
  // Playwright click demands.
  const receipt = await download(page, 'Receipt')
  expect(receipt.name).toMatch(new RegExp(`^receipt-${sale}-.*pdf$`))
  // Text taken from a PDF breaks wherever the layout does, so runs of white space are made into
  // one space before comparing.
  const { text } = await extractText(new Uint8Array(receipt.bytes), { mergePages: true })
  expect(text.replace(/\s+/g, ' ')).toContain('Чай 2 × KSh 120.00 KSh 240.00')

  const report = await download(page, 'Download Report')
  expect(report.name).toBe('transactions-last-7-days_0000-2359.csv')
  // The first line is the header. That nothing follows the second shows that the report keeps to
  // the search, which hides the sale of the cake.
  const [, line, ...more] = report.bytes.toString().split('\n')
  expect(line).toMatch(`"Ada ""Countess"" Byron",240.00,50.00,cash,manual,Ada Owner,`)
  expect(more).toEqual([])
  const workbook = await download(page, 'Download All')
  // Unlike the report, this workbook holds both sales although the search is still filled in: 250
  // + 240 = 490.
  const sheets = Object.entries(read(workbook.bytes).Sheets)
  // The newest sale comes first, hence 250 before 240. A date has to arrive as a number, which a
  // spreadsheet can sort and format, and not as text.
  expect(sheets.map(([name, sheet]) => [name, utils.sheet_to_json(sheet)])).toMatchObject([
    ['All Transactions', [{ Total: 250, Date: expect.any(Number) }, { Total: 240 }]],
    ['By User', [{ 'Processed By': 'Ada Owner' }, { 'Transaction ID': sale }]],
    ['User Analytics', [{ Transactions: 2, 'Total Sales': 490 }]],
    ['Marketing Analytics', []],
  ])
  await expect(page.getByText(/Excel file with 2 transactions, 1 users, and 0 marketing/)).toBeVisible()
  await expect(page.getByText('Preparing the file')).toBeHidden()

  await page.getByRole('tab', { name: 'User Analytics' }).click()
  await expect(page.getByText('100.0% of total')).toBeVisible()
  // The notices cover the next tab, and stay as long as the mouse is on them.
  await page.mouse.move(0, 0)

  await page.getByLabel('Search transactions').fill('')
  await page.getByRole('tab', { name: 'Marketing Analytics' }).click()
  await expect(page.getByText('of 2 total')).toBeVisible()
  await expect(page.getByText('No transactions with marketing found.')).toBeVisible()
})

test('what sold best is told by quantity and by revenue', async ({ page }) => {
  const store = await openStore()
  // The two orders are opposite on purpose: Tea leads by quantity with 3 against 1, Cake by
  // revenue with 250 against 3 × 10 = 30.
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
  // The file keeps the order chosen on the page. Tea's average is 30 / 3 = 10, and its three
  // pieces went in one sale, so it was sold once.
  expect(csv.bytes.toString().split('\n')).toEqual([
    // Spreadsheets know by the first character that it is UTF-8.
    '\uFEFFProduct Name,SKU,Category,Quantity Sold,Revenue,Average Price,Times Sold',
    'Cake,CAKE,Uncategorized,1,250.00,250.00,1',
    'Tea,TEA,Uncategorized,3,30.00,10.00,1',
  ])
})

/** Sales of the past, each at its moment and for as much as its place in the list, counted from 1. */
async function soldAt(store: FreshStore, moments: string[], more: object = {}) {
  // `more` is spread last, so a caller can add columns or replace the ones above it.
  const sales = moments.map((created_at, at) => ({
    store_id: store.id,
    total: at + 1,
    payment_method: 'cash',
    accounting_status: 'complete' as const,
    created_at,
    ...more,
  }))
  const { error } = await connect(keys().service).from('sales').insert(sales)
  if (error) throw new Error(error.message)
}

// One zone is ahead of UTC and one behind, so a day cut at UTC midnight would go wrong in both.
// The offsets are those of May; dates in another season may need others.
for (const [timezoneId, offset] of [
  ['Pacific/Auckland', '+12:00'],
  ['America/Los_Angeles', '-07:00'],
] as const) {
  test.describe(timezoneId, () => {
    test.use({ timezoneId })
    test('a day reaches from midnight to midnight there', async ({ page }) => {
      const store = await openStore()
      // The store gets the same zone as the browser, before the page loads.
      await connect(keys().service).from('stores').update({ timezone: timezoneId }).eq('id', store.id)
      // These are the last second before the day, its first second, a moment within its last
      // minute, and the first second after it. Just the middle two belong to 10 May.
      const moments = ['09T23:59:59', '10T00:00:00', '10T23:59:40', '11T00:00:00']
      await soldAt(
        store,
        moments.map((moment) => `2024-05-${moment}${offset}`),
      )
      await signIn(page, store, '/sales/history')
      await expect(page.getByText('No transactions found.')).toBeVisible()
      await page.getByLabel('Period').selectOption('Custom Date Range')
      await page.getByLabel('Start Date').fill('2024-05-10')
      await page.getByLabel('End Date').fill('2024-05-10')
      const dates = page.getByRole('table', { name: 'Transactions' }).locator('tbody td:nth-child(2)')
      await expect(dates).toHaveText(['May 10, 2024, 11:59 PM', 'May 10, 2024, 12:00 AM'])
      // The sale at 23:59:40 stays, so the end time of 23:59 takes in the whole of its minute.
      await page.getByLabel('Start time').fill('23:59')
      await expect(dates).toHaveText(['May 10, 2024, 11:59 PM'])
      await page.getByLabel('End time').fill('02:00')
      await expect(page.getByText('For a shift over midnight')).toBeVisible()
    })
  })
}

test('what offers took off is told, and what can not be read is not passed off as nothing', async ({
  page,
}) => {
  const store = await openStore()
  // 41 less 40 leaves 1, the total that `soldAt` gives to the first sale in its list.
  await soldAt(store, [new Date().toISOString()], {
    applied_promotions: [{ id: 'p', name: 'Happy hour', type: 'discount' }],
    discount_breakdown: { subtotal: 41, promotions_total: 40, total_discounts: 40 },
  })
  await signIn(page, store, '/sales/history')
  // The failure has to be in place before the tab opens and asks for its sums. Once it is lifted,
  // “Try again” reaches the server.
  await page.route('**/rpc/sum_sales_offers', (route) => route.fulfill({ status: 500, json: {} }))
  await page.getByRole('tab', { name: 'Marketing Analytics' }).click()
  await expect(page.getByText('Failed to load transactions. Please try again.')).toBeVisible()
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByText('1 (100.0%)')).toBeVisible()
  await page.getByRole('button', { name: 'View Details' }).click()
  await expect(page.getByRole('dialog')).toContainText('• Happy hour (discount)Discount: -KSh 40.00')
  await page.keyboard.press('Escape')

  // `soldAt` wrote no lines for the sale, so this page has nothing to count.
  await page.goto('/sales/sold-items')
  await expect(page.getByText('No sold items found for the selected period.')).toBeVisible()
  await page.context().setOffline(true)
  await page.getByLabel('Period').selectOption('Today')
  await expect(page.getByText("The server isn't answering")).toBeVisible()
  // The `download` helper would wait here for a file that never comes, so the button is clicked
  // directly.
  await page.getByRole('button', { name: 'CSV' }).click()
  await expect(page.getByText('Export Failed')).toBeVisible()
})
