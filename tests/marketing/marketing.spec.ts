/*
 * Makes promotions and a campaign in the marketing pages, then sells at the till to see them
 * applied and counted. The helpers carry the shared steps: dates, banner, product picker and a
 * whole cash sale. A sale names the amount that the till must propose, so the discounts are
 * checked there, and the marketing page is read again afterwards for use and spending. Some
 * requests are refused, delayed or lost on purpose, to see what the forms keep. The steps within a
 * test build on each other, so their order matters.
 */
import type { Locator, Page } from '@playwright/test'
import { expect, expectAccessible, signIn, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { standInForPrintDialog } from '../support/print-dialog.ts'
import { scan } from '../support/scanner.ts'
import { expectStock, openTill, shelve } from '../support/shop.ts'

// One clock for the form, which goes by the device's date, and the till, which goes by UTC.
test.use({ timezoneId: 'UTC' })
test.beforeEach(({ page }) => standInForPrintDialog(page))

/**
 * Resolved against the directory that the tests are started from. The campaign test looks for
 * crane-mug in the stored image, so another picture needs a change there too.
 */
const BANNER = 'backend/demo/goods/pictures/crane-mug.webp'
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
/**
 * Matches text anywhere in the row, so a promotion can also be found by its conditions, as the
 * last step of the first test does.
 */
const row = (page: Page, name: string) => page.getByRole('row').filter({ hasText: name })

async function runFromToday(page: Page) {
  // The Swedish format gives YYYY-MM-DD, which is the form that fill needs for a date input.
  const today = new Date().toLocaleDateString('sv', { timeZone: 'America/New_York' })
  await page.getByLabel('Start Date').fill(today)
  await page.getByLabel('End Date').fill('2999-12-31')
}

async function uploadBanner(trigger: Locator) {
  // Listening starts before the click, or the chooser could open unnoticed and the wait would run
  // out.
  const chooser = trigger.page().waitForEvent('filechooser')
  await trigger.click()
  await (await chooser).setFiles(BANNER)
}

async function pick(page: Page, list: string, search: string, name: string) {
  await page.getByRole('region', { name: list }).getByRole('button', { name: 'Search Products' }).click()
  await page.getByPlaceholder('Search products by name or SKU...').fill(search)
  // The search has to leave exactly one product. Waiting for that keeps the next step from ticking
  // a box in a list that is still changing.
  await expect(page.getByText('Showing 1 of 1 products')).toBeVisible()
  await page.getByRole('checkbox', { name }).check()
  await button(page, 'Add Selected Products').click()
}

/**
 * Sells for cash and checks on the way that the till proposes the amount in due. The cart must
 * have as many lines as there are barcodes; a free product that the till adds gets no line of its
 * own. The empty cart at the end shows that the sale went through, so the caller may leave the
 * page.
 */
async function sell(page: Page, barcodes: string[], due: string) {
  await page.goto('/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, ...barcodes)
  const cart = page.getByRole('region', { name: 'Shopping Cart' })
  await expect(cart.getByRole('listitem')).toHaveCount(barcodes.length)
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Cash Amount')).toHaveValue(due)
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(cart).toContainText('Your cart is empty')
}

test('a bundle and a BOGO are made in the editor, given at the till and counted', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [
    { name: 'Glass Dripper', price: 1500, barcode: '6001000000001' },
    { name: 'Filters', price: 200, barcode: '6001000000002' },
    { name: 'Beans', price: 1000, barcode: '6001000000003' },
    { name: 'Mug', price: 300, barcode: '6001000000004' },
    // Weighed, and sold per 10 g.
    { name: 'Tea', price: 0.0795 },
  ])
  await signIn(page, store, '/marketing?tab=promotions')
  await expect(page.getByText('No promotions yet')).toBeVisible()
  const value = page.getByLabel('Value (Auto-calculated)')

  await button(page, 'New Promotion').click()
  await page.getByLabel('Promotion Type').selectOption('bundle')
  await button(page, 'Create Promotion').click()
  await expect(page.getByText('Bundle products are required for bundle deals')).toBeVisible()
  await page.getByLabel('Promotion Name').fill('Starter kit')
  await pick(page, 'Bundle Products', 'glass-drip', 'Glass Dripper')
  await pick(page, 'Bundle Products', 'filt', 'Filters')
  // The price is for the whole quantity: nothing is saved before somebody lowers it.
  const filters = page.getByLabel('Quantity of Filters')
  await filters.fill('4')
  // 4 × 200 = 800 is the normal price, so the bundle saves nothing yet.
  await expect(page.getByLabel('Bundle Price of Filters')).toHaveValue('800')
  await expect(value).toHaveValue('Save KSh 0.00')
  await filters.fill('1')
  await pick(page, 'Bundle Products', 'tea', 'Tea')
  await page.getByLabel('Quantity of Tea').fill('100')
  // 100 × 0.0795 = 7.95. A unit price rounded to 0.08 beforehand would give 8.00.
  await expect(page.getByLabel('Bundle Price of Tea')).toHaveValue('7.95')
  await button(page, 'Remove Tea').click()
  // The comma must be read as a thousands separator. The goods cost 1500 + 200 = 1700 and the
  // bundle 1200 + 200 = 1400, which is a saving of 300 and a minimum purchase of 1400. Tea is out
  // by now, or its 7.95 would count too.
  await page.getByLabel('Bundle Price of Glass Dripper').fill('1,200')
  await expect(value).toHaveValue('Save KSh 300.00')
  await expect(page.getByLabel('Minimum Purchase')).toHaveValue('1400')
  await runFromToday(page)
  await uploadBanner(button(page, 'Click to upload banner'))
  await expect(page.getByAltText('Promotion banner')).toBeVisible()
  await expectAccessible(page)
  await button(page, 'Create Promotion').click()
  await expect(row(page, 'Starter kit').getByRole('img', { name: 'Starter kit' })).toBeVisible()

  await button(page, 'New Promotion').click()
  await page.getByLabel('Promotion Name').fill('Mug on us')
  await page.getByLabel('Promotion Type').selectOption('bogo')
  await pick(page, 'Required Products', 'beans', 'Beans')
  await pick(page, 'Free Products', 'mug', 'Mug')
  await expect(value).toHaveValue('Get KSh 300.00 free')
  await runFromToday(page)
  await button(page, 'Create Promotion').click()
  await expect(row(page, 'Mug on us')).toContainText('Used: 0')

  // The bundle for 1400, the beans for 1000 and one mug for 300 make 2700. The beans bring a
  // second mug for nothing.
  await sell(page, ['6001000000001', '6001000000002', '6001000000003', '6001000000004'], '2700.00')
  // One mug was paid for and one was free.
  await expectStock(store, goods('Mug'), 8)
  await page.goto('/marketing?tab=promotions')
  await expect(row(page, 'Starter kit')).toContainText('Used: 1Discount: KSh 300.00')
  await expect(row(page, 'Mug on us')).toContainText('Used: 1Discount: KSh 300.00')
  await expectAccessible(page)

  await uploadBanner(row(page, 'Mug on us').getByRole('button', { name: 'Upload image' }))
  await row(page, 'Mug on us').getByRole('button', { name: 'Remove image' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click()
  await expect(page.getByText('Promotion image removed successfully')).toBeVisible()
  // Used twice, with a restore in between. The second time leaves a single row, which the edit
  // below relies on: its button is looked up on the whole page, and a click fails when two match.
  const deleteMug = async () => {
    await row(page, 'Mug on us').getByRole('button', { name: 'Delete promotion' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
    await expect(page.getByText('Showing 1-1 of 1 promotions')).toBeVisible()
  }
  await deleteMug()
  await button(page, 'Restore').click()
  await expect(page.getByText('Showing 1-2 of 2 promotions')).toBeVisible()
  await deleteMug()

  // Without the prices, an edit keeps the stored figures.
  await page.route('**/inventory_view?*', (route) => route.fulfill({ status: 400, json: { message: 'No' } }))
  await button(page, 'Edit promotion').click()
  await expect(page.getByText('The products could not be loaded')).toBeVisible()
  await page.getByLabel('Conditions').fill('One each')
  await button(page, 'Update Promotion').click()
  // The 300 and the 1,400 were worked out from prices that this edit couldn't load, so they must
  // come from what was saved before.
  await expect(row(page, 'One each')).toContainText('Save KSh 300.00Min: KSh 1,400.00')
})

test('a number typed over the value of a promotion replaces it', async ({ page }) => {
  const store = await openTill()
  await signIn(page, store, '/marketing?tab=promotions')
  await button(page, 'New Promotion').click()
  const value = page.getByLabel('Value', { exact: true })
  await value.fill('200')
  await page.getByLabel('Promotion Name').click()
  await value.click()
  // Typed key by key with pauses, because the first key has to replace the 200 and the later ones
  // have to add to it. A mark set again after each key would leave just 0.
  await page.keyboard.type('150', { delay: 90 })
  await expect(value).toHaveValue('150')
})

test('a prepaid campaign posts to 1401, and the till spends it until it refuses', async ({ page }) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Beans', price: 1000, barcode: '6001000000003' }])
  await signIn(page, store, '/marketing')
  await button(page, 'New Campaign').click()
  await page.getByLabel('Campaign Name').fill('Opening week')
  await runFromToday(page)
  await page.getByRole('textbox', { name: 'Budget', exact: true }).fill('250')
  await page.getByLabel('Budget Type').selectOption('prepaid')
  await page.getByLabel('Discount Value').fill('10')
  await page.getByRole('checkbox', { name: 'Email' }).check()
  await expect(page.getByText('No marketing provider is connected, so nothing')).toBeVisible()
  await expectAccessible(page)

  // Refuses one save. Nothing but the banner is added before the next try, so the form must have
  // kept its entries.
  await page.route('**/campaigns?*', (route) => route.fulfill({ status: 400, json: { message: 'No' } }), {
    times: 1,
  })
  await button(page, 'Create Campaign').click()
  await expect(page.getByText('Could not save campaign')).toBeVisible()
  // The save waits for a banner that is still being uploaded.
  await page.route('**/functions/v1/r2-presigned-url', async (route) => {
    // Holds up the upload for a second, so that the campaign is submitted while it still runs. The
    // image name read from the database below proves that the save waited.
    await new Promise((resume) => setTimeout(resume, 1000))
    await route.continue()
  })
  await uploadBanner(button(page, 'Click to upload banner'))
  await button(page, 'Create Campaign').click()
  await expect(row(page, 'Opening week')).toContainText('Remaining: KSh 250.00')
  const { data: campaign } = await store.client.from('campaigns').select('image').single()
  expect(campaign?.image).toContain('crane-mug')
  const { data: account } = await store.client
    .from('chart_of_accounts')
    .select('balance')
    .eq('account_code', '1401')
    .single()
  // The whole budget is on the account before the first sale.
  expect(account?.balance).toBe(250)

  await loseNextResponse(page, '**/functions/v1/campaign-sync')
  // The first try loses its response and the second gets one, so the two messages are expected in
  // this order.
  for (const answer of ['No answer from the server', 'Campaign not sent']) {
    await button(page, 'Send to your email audience').click()
    await button(page, 'Send campaign').click()
    await expect(page.getByText(answer)).toBeVisible()
  }

  // Ten percent of 1000 is 100, so two sales take the budget from 250 to 150 and then to 50. That
  // is too little for a third discount, and the full price is due.
  for (const due of ['900.00', '900.00', '1000.00']) await sell(page, ['6001000000003'], due)
  await page.goto('/marketing')
  await expect(row(page, 'Opening week')).toContainText('Spent: KSh 200.00Remaining: KSh 50.00')
  await expect(row(page, 'Opening week')).toContainText('Conv: 2')
  await expectAccessible(page)

  await page.getByPlaceholder('Search campaigns...').fill('opening')
  await page.getByRole('tab', { name: 'Promotions' }).click()
  await expect(page.getByPlaceholder('Search promotions...')).toHaveValue('opening')
})
