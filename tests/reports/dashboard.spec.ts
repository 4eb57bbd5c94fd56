/*
 * Checks what the dashboard shows to stores in different states: with sales, without any,
 * wholesale only, in another currency, and with a load that fails. Tests that need existing
 * figures sign in as a named account, while those that must know the exact figures or start from
 * nothing open a store of their own. Such a store is prepared before sign-in, so that the first
 * load already sees its settings and sales. The last test also sells while the page is open, to
 * see it catch up.
 */
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { changeCurrency, sellForCash, shelve } from '../support/shop.ts'

test('the dashboard follows its range and channel', async ({ page }) => {
  await signIn(page, 'owner')
  await page.getByLabel('Date range').selectOption('30d')
  const sold = page.getByRole('table', { name: 'Products Sold Last 30 Days' })
  // Ten products to a page and the header row, which is why the next page starts at 11.
  await expect(sold.getByRole('row')).toHaveCount(11)
  await expect(page.getByRole('figure')).toHaveCount(8)
  await page.getByRole('navigation', { name: 'Pages of Products Sold' }).getByLabel('Next page').click()
  await expect(page.getByText(/^Showing 11–20 of/).first()).toBeVisible()
  await expectAccessible(page)

  await page.getByLabel('Sales channel').selectOption('pos')
  const statuses = page.getByRole('table', { name: 'Orders by Status' })
  // A list of texts also checks the number of row headers, so no other status may remain for this
  // channel.
  await expect(statuses.getByRole('rowheader')).toHaveText(['Completed'])
})

test('a new store is led to its first product, a dashboard with sales to what it counts', async ({
  page,
}) => {
  await signIn(page, await openStore())
  await expect(page.getByRole('heading', { name: 'Make your first sale' })).toBeVisible()
  await expect(page.getByRole('figure')).toHaveCount(0)
  await expectAccessible(page)
  await page.getByRole('link', { name: 'Add product' }).click()
  await expect(page.getByRole('dialog')).toBeVisible()

  await signIn(page, 'owner')
  const row = page.getByRole('table', { name: 'Low Stock Items' }).getByRole('link').first()
  // The link's text goes on after a dash, and only the part before it is looked for in the list
  // that opens.
  const name = (await row.textContent())?.split(' – ')[0] ?? ''
  await row.click()
  // The link must lead to the list already narrowed to low stock, and the item has to be in it.
  await expect(page.getByLabel('Stock', { exact: true })).toHaveValue('low')
  await expect(page.getByRole('row').filter({ hasText: name }).first()).toBeVisible()
})

test('a wholesaler is led to the first buyer, and sees stock in place of a till once there are orders', async ({
  page,
}) => {
  const store = await openStore()
  await connect(keys().service)
    .from('stores')
    .update({ b2b_enabled: true, wholesale_only: true })
    .eq('id', store.id)
    .throwOnError()
  await signIn(page, store)
  await expect(page.getByText('Set your tax rate in Settings first')).toBeVisible()
  await page.getByRole('main').getByRole('link', { name: 'Buyer Accounts' }).click()
  await expect(page.getByText('No buyer accounts yet')).toBeVisible()

  await signIn(page, 'supplier')
  // Waiting for the figure comes first, because the heading would also be absent from a page that
  // is still loading.
  await expect(page.getByRole('figure', { name: 'Inventory Health' })).toBeVisible()
  await expect(page.getByRole('heading', { name: 'Get your store going' })).toHaveCount(0)
})

test('a new store in another currency than the storefront is told that shoppers can’t order', async ({
  page,
}) => {
  const store = await openStore()
  await changeCurrency(store, 'GBP')
  await signIn(page, store)
  await expect(page.getByText('Shoppers can’t order online')).toBeVisible()
  // The two messages contradict each other, so the promise must be gone where the warning stands.
  await expect(page.getByText('shoppers may buy online at once')).toHaveCount(0)
})

test('a failed load shows no figures, and a retry brings them', async ({ page }) => {
  // Only this one call fails; the page's other requests go through as usual.
  await page.route('**/rpc/dashboard_sales', (route) =>
    route.fulfill({ status: 500, json: { message: 'down' } }),
  )
  await signIn(page, await openStore())
  const revenue = page.getByRole('region', { name: 'Revenue', exact: true })
  await expect(revenue).toContainText('Failed to load stats.')
  await expect(page.getByText('Failed to load sales data.').first()).toBeVisible()

  // The route has to go before the retry, or the retry would get the same 500.
  await page.unroute('**/rpc/dashboard_sales')
  await page.getByRole('button', { name: 'Try again' }).first().click()
  // Zero is the true figure of a store without sales, and may appear only after a load that
  // worked.
  await expect(revenue).toContainText('0.00')
  await expect(page.getByRole('heading', { name: 'Get your store going' })).toBeVisible()
})

test('a dashboard that stays open shows what has been sold since', async ({ page }) => {
  const store = await openStore()
  // The held clock tells the time of the browser's zone only, where it may be tomorrow already.
  const service = connect(keys().service)
  await service.from('stores').update({ timezone: 'Africa/Nairobi' }).eq('id', store.id).throwOnError()
  const goods = await shelve(store, [{ name: 'Mug', price: 100 }])
  await sellForCash(store, goods('Mug'), 100, { total: 100 })
  // The clock is taken over before the page loads, so that the timers the page sets can be moved
  // forward below.
  await page.clock.install()
  await signIn(page, store)
  const revenue = page.getByRole('region', { name: 'Revenue', exact: true })
  await expect(revenue).toContainText('100.00')
  // Sold behind the open page, which isn't reloaded before the total is read again.
  await sellForCash(store, goods('Mug'), 100, { total: 100 })
  // The time is in minutes and seconds: eleven minutes pass at once, and a timer that falls due
  // fires at most once.
  await page.clock.fastForward('11:00')
  await expect(revenue).toContainText('200.00')
})
