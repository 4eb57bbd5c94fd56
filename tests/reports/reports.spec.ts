/*
 * Drives the reports page in a browser and compares what it shows with what its downloads hold.
 * The first test writes one sale straight into a new store, follows that amount through page, PDF
 * and CSV, then makes one report request fail to see the page recover. The second signs in as a
 * manager and narrows the profit table by date and back.
 */
import { readFileSync } from 'node:fs'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { receiptText } from '../support/shop.ts'

test('the overview and its exports show the same revenue', async ({ page }) => {
  const store = await openStore()
  await connect(keys().service)
    .from('sales')
    .insert({ store_id: store.id, total: 1234.5, payment_method: 'cash', accounting_status: 'complete' })
    .throwOnError()
  await signIn(page, store, '/reports')
  // The store has just this sale, so its 1,234.50 is also 100.0% of the revenue.
  await expect(page.getByText(/1,234\.50 · 1 txns · 100\.0%/)).toBeVisible()
  await expectAccessible(page)

  const dialog = page.getByRole('dialog', { name: 'Export Report' })
  const exportButton = dialog.getByRole('button', { name: 'Export', exact: true })
  await page.getByRole('button', { name: 'Export Report' }).click()
  await dialog.getByRole('button', { name: 'Select None' }).click()
  await expect(exportButton).toBeDisabled()
  await dialog.getByRole('button', { name: 'Select All' }).click()
  // The wait starts before the click, because a download that began earlier would go unnoticed.
  const pdf = page.waitForEvent('download')
  await exportButton.click()
  expect(await receiptText(pdf)).toMatch(/Total Revenue \D+1,234\.50 .*Daily Trends/)

  await page.getByRole('button', { name: 'Export Report' }).click()
  await dialog.getByRole('button', { name: 'CSV' }).click()
  const [csv] = await Promise.all([page.waitForEvent('download'), exportButton.click()])
  expect(csv.suggestedFilename()).toMatch(/^business-report-\d{4}-\d\d-\d\d\.csv$/)
  // The CSV carries the bare number: 1234.5 without a thousands separator, and the line break
  // right after it rules out 1234.50.
  expect(readFileSync(await csv.path(), 'utf8')).toContain('Total Revenue,1234.5\n')

  await page.route('**/rpc/report_top_customers', (route) =>
    route.fulfill({ status: 500, json: { message: 'down' } }),
  )
  // Changing the channel makes the page ask again, which is when the failing route is met.
  await page.getByLabel('Sales channel').selectOption('online')
  await expect(page.getByText('Error Loading Report')).toBeVisible()
  await page.unroute('**/rpc/report_top_customers')
  await page.getByRole('button', { name: 'Try again' }).click()
  // The online filter survives the retry, and the cash sale doesn't count under it, so the page
  // reads as empty.
  await expect(page.getByText('No data available for the selected period')).toBeVisible()
  await expect(page.getByText('Sales by Channel')).toHaveCount(0)
})

test('a manager narrows the profit analysis to a range and exports it', async ({ page }) => {
  await signIn(page, 'manager', '/reports?tab=profit')
  const complete = page.getByRole('table', { name: 'Complete Profit Analysis' })
  await expect(complete).toBeVisible()
  await expect(page.getByText('Net profit')).toBeVisible()
  await expectAccessible(page)
  const pdf = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download PDF' }).click()
  expect(await receiptText(pdf)).toMatch(/Period: All Time .*Top Performing Products.*Return Analysis/)

  await page.getByLabel('End Date').fill('2001-01-01')
  await page.getByRole('button', { name: 'Apply Filter' }).click()
  await expect(complete).toHaveCount(0)
  await page.getByRole('button', { name: 'Clear' }).click()
  await expect(complete).toBeVisible()
})
