/*
 * Follows a shop's figures from a sale to the health score, the analytics page and the printed
 * reports. Fresh stores serve where the test needs to know the exact number of sales, and the
 * seeded owner where it needs a longer history. sellKettle makes its sale through the database
 * functions, so a page that is already open has to be reloaded to see it. Failures and outside
 * services are played by routes, whose order matters because the newest match answers first.
 */
import { readFileSync } from 'node:fs'
import type { Route } from '@playwright/test'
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
import { onHost } from '../support/servers.ts'
import { receiptText, shelve } from '../support/shop.ts'

/**
 * Sells one kettle at 50 for cash. The total is first computed by the server and then handed back
 * with the sale, so the test does no price arithmetic of its own that could disagree.
 */
async function sellKettle(store: FreshStore) {
  const goods = await shelve(store, [{ name: 'Kettle', price: 50 }])
  const p_store_id = store.id
  const items = [{ variant_id: goods('Kettle').variant, quantity: 1 }]
  const { data } = await store.client
    .rpc('compute_checkout_totals', { p_store_id, p_input: { items } })
    .throwOnError()
  await store.client
    .rpc('create_pos_sale', { p_store_id, p_payload: { items, total: data.total, payment_method: 'cash' } })
    .throwOnError()
}

test('a new store has no score; after a sale it has one; a second refresh is refused', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/business-health')
  await expect(page.getByText('No Business Health score yet')).toBeVisible()

  // The empty state must be checked before this sale, since the same store has a score afterwards.
  await sellKettle(store)
  await page.reload()
  await expect(page.getByText('out of 850')).toBeVisible()
  await expect(page.getByText('Building your profile')).toBeVisible()
  await expect(page.getByText('Not enough data yet')).toHaveCount(2)
  await page.locator('summary', { hasText: 'Commercial performance' }).click()
  await expect(page.getByText('Sales in the last 90 days: 1')).toBeVisible()
  await expectAccessible(page)

  // Nothing was sold since the score was made, so the first refresh is accepted and reports no
  // change in two places. The second falls within the hour and is refused, so an extra refresh
  // earlier in the test would break this order.
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page.getByText('+0 pts')).toHaveCount(2)
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page.getByText('Please wait at least 1 hour between manual refreshes')).toBeVisible()
})

test('store analytics shows the rolled-up orders, and a failure with a retry', async ({ page }) => {
  // Visits are not recorded, so the demo's products have no views to page through.
  const withViews = (route: Route) =>
    route.fetch().then(async (response) => {
      const sums: { ranked: object[] } = await response.json()
      // The real answer passes through with its sums and order intact. Just the event count of the
      // ranked rows is set to 1, which gives the products views to list.
      await route.fulfill({ json: { ...sums, ranked: sums.ranked.map((row) => ({ ...row, events: 1 })) } })
    })
  await page.route('**/rpc/get_store_analytics', withViews)
  await signIn(page, 'owner', '/analytics')
  await expect(page.getByRole('heading', { name: 'Sessions & revenue (30 days)' })).toBeVisible()
  // The pattern demands a number that does not start with 0, so "0 orders" would fail.
  await expect(page.getByText(/^[1-9]\d* orders$/)).toBeVisible()
  await expectAccessible(page)
  await page.getByRole('tab', { name: 'Engagement' }).click()
  await page.getByRole('button', { name: 'Next page' }).click()
  // A page holds 8 products, so the second of 20 runs from 9 to 16.
  await expect(page.getByText('Showing 9–16 of 20')).toBeVisible()
  // It begins with the same 30 days.
  await page.getByLabel('Period').selectOption('Custom range…')
  // The figures stay the same, but choosing another period must still lead back to the first page.
  await expect(page.getByText('Showing 1–8 of 20')).toBeVisible()

  // A later route takes precedence over an earlier one for the same address, so the error hides
  // withViews without removing it.
  await page.route('**/rpc/get_store_analytics', (route) =>
    route.fulfill({ status: 500, json: { message: 'Down' } }),
  )
  await page.getByLabel('Period').selectOption('Last 90 days')
  await expect(page.getByText('Failed to load analytics')).toBeVisible()
  // This clears the error and withViews alike, so the latter has to be set again before the retry.
  // Without it the products would have no views and the count of 20 could not appear.
  await page.unrouteAll()
  await page.route('**/rpc/get_store_analytics', withViews)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByText('Showing 1–8 of 20')).toBeVisible()

  // Costs come as text in millionths: 40000000 is 40, and a value of 100 over a cost of 40 gives
  // the 2.50× expected below. The empty second row stands for an answer without campaign or
  // metrics and may not break the table.
  await page.route('**/functions/v1/google-ads', (route) =>
    route.fulfill({
      json: {
        rows: [
          { campaign: { name: 'Spring' }, metrics: { costMicros: '40000000', conversionsValue: 100 } },
          {},
        ],
      },
    }),
  )
  await page.getByRole('tab', { name: 'Acquisition' }).click()
  await expect(page.getByRole('row', { name: /Spring/ })).toContainText('2.50×')
})

test('a daily report is loaded on demand and downloaded', async ({ page }) => {
  const store = await openStore()
  await sellKettle(store)
  // Of another origin, like most logos, but one that exists: other tests open the storefront with this store.
  const logo = onHost('shop', '/icon-192x192.png')
  await connect(keys().service).from('stores').update({ logo_url: logo }).eq('id', store.id).throwOnError()
  // The browser lets a page read an image of another origin only with this header, and the PDF
  // needs the image's bytes.
  await page.route(logo, (route) =>
    route.fulfill({ path: 'public/icon-192x192.png', headers: { 'access-control-allow-origin': '*' } }),
  )
  await signIn(page, store, '/reports?tab=daily')
  // There is nothing to download until a report has been loaded. A custom range without dates is
  // then refused, and choosing a week brings the first report.
  await expect(page.getByRole('button', { name: 'Download PDF' })).toBeDisabled()
  await page.getByLabel('Time Period').selectOption('custom')
  await page.getByRole('button', { name: 'Apply Filters' }).click()
  await expect(
    page.getByText('Please select both start and end dates for custom range').first(),
  ).toBeVisible()

  await page.getByLabel('Time Period').selectOption('week')
  await page.getByRole('button', { name: 'Apply Filters' }).click()
  await expect(page.getByRole('row', { name: /Kettle/ })).toContainText('50.00')
  // Downloads the report, checks that its title and the kettle are in the text, and tells whether
  // a picture is embedded. latin1 turns every byte into one character, so the search works on
  // binary data. The download promise is handed on and awaited again, which is fine for a settled
  // promise.
  async function downloadedPdfHasLogo() {
    const download = page.waitForEvent('download')
    await page.getByRole('button', { name: 'Download PDF' }).click()
    expect(await receiptText(download)).toMatch(/Daily General Report.*Kettle/)
    return readFileSync(await (await download).path(), 'latin1').includes('/Subtype /Image')
  }
  expect(await downloadedPdfHasLogo()).toBe(true)

  // The newer route wins, so the logo is now missing. Reloading drops the loaded report, which is
  // why the filters are applied again. The PDF must still be made, just without a picture.
  await page.route(logo, (route) => route.fulfill({ status: 404 }))
  await page.reload()
  await page.getByRole('button', { name: 'Apply Filters' }).click()
  expect(await downloadedPdfHasLogo()).toBe(false)

  await page.getByRole('tab', { name: 'Trends & Seasonality' }).click()
  await expect(page.getByText(/has only 1 day of transaction data/)).toBeVisible()
})

test("trends are drawn from the page's report", async ({ page }) => {
  // The seeded owner is used because a fresh store with a single day of sales gets the notice
  // checked in the previous test and no trend.
  await signIn(page, 'owner', '/reports?tab=trends')
  await expect(page.getByText(/\d+ data points analyzed/)).toBeVisible()
  await expectAccessible(page)
  await page.getByRole('tab', { name: 'Forecast' }).click()
  await expect(page.getByText(/% accuracy based on historical data/)).toBeVisible()
})
