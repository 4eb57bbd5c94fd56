/*
 * Checks pages that open without signing in: the lookup of a sale from its receipt, and the pages
 * a customer lands on after a payment. `sell` writes the sale and its lines with the service key,
 * and the browser then knows no more than the id. Two tests take over the page's clock before they
 * load anything, so that waits of ten seconds pass at once.
 */
import { connect, expect, expectAccessible, keys, openStore, test } from '../support/fixtures.ts'
import { holdRequests } from '../support/held-requests.ts'

/**
 * Without a customer the sale is shown as that of a walk-in. The total is 2 × 350 plus a free line
 * of 0, which makes 700.
 */
async function sell(storeId: string, customerId: string | null = null): Promise<string> {
  const client = connect(keys().service)
  const sale = await client
    .from('sales')
    .insert({ store_id: storeId, customer_id: customerId, total: 700, change: 300, payment_method: 'cash' })
    .select('id')
    .single()
  if (sale.error) throw new Error(sale.error.message)
  const line = { store_id: storeId, sale_id: sale.data.id, quantity: 2 }
  const lines = await client.from('sale_items').insert([
    { ...line, price: 350, subtotal: 700, items: { name: 'Masala Chai' } },
    { ...line, price: 0, subtotal: 0, items: { name: 'Mandazi', isFreeItem: true } },
  ])
  if (lines.error) throw new Error(lines.error.message)
  return sale.data.id
}

test('a customer sees the sale that the receipt leads to, and no one needs to sign in', async ({ page }) => {
  const { id } = await openStore('Tea House')
  const sale = await sell(id)
  await page.goto(`/transaction-lookup/${sale}`)
  await expect(page.getByRole('heading', { name: 'Tea House' })).toBeVisible()
  // This counts lines and not pieces, as each of the two lines has a quantity of 2.
  await expect(page.getByText('2 items in this transaction')).toBeVisible()
  // The text of neighbouring cells is joined without a space, so the quantity 2 runs into the
  // price.
  await expect(page.getByRole('row', { name: /Masala Chai/ })).toContainText('2KSh 350.00KSh 700.00')
  await expect(page.getByRole('row', { name: /Mandazi/ })).toContainText('FREE ITEM2FREEFREE')
  await expect(page.getByText('Walk-in Customer')).toBeVisible()
  await expect(page.getByText('Change Given')).toBeVisible()
  await expectAccessible(page)
  await page.setViewportSize({ width: 360, height: 700 })
  // A wider value would mean that the page scrolls sideways on a narrow phone.
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(360)

  await page.goto('/transaction-lookup')
  const search = page.getByRole('textbox', { name: 'Transaction ID' })
  // The store's id is a real id, but not that of a sale.
  await search.fill(id)
  await search.press('Enter')
  await expect(page.getByRole('alert')).toContainText('Transaction not found.')
  await search.fill(` ${sale} `)
  await page.getByRole('button', { name: 'Search' }).click()
  await expect(page.getByText('Masala Chai')).toBeVisible()
  await expect(page.getByRole('alert')).toHaveCount(0)
})

test('a slow answer is spoken of, can be asked for again, and is still shown', async ({ page }) => {
  const { id } = await openStore('Slow Books')
  const sale = await sell(id)
  let requestCount = 0
  const answer = await holdRequests(page, '**/rpc/get_public_sale*')
  // Playwright asks the handler added last first, so this one counts a request before passing it
  // on to be held. It must be added after `holdRequests`.
  await page.route('**/rpc/get_public_sale*', async (route) => {
    // The first request is never answered.
    if (++requestCount > 1) await route.fallback()
  })
  await page.clock.install()
  await page.goto(`/transaction-lookup?id=${sale}`)
  const waitTooLong = async (requests: number) => {
    await expect(page.getByText(`ID: ${sale.slice(0, 8)}...`)).toBeVisible()
    // The request has to be out before the clock leaps, or the leap would not count against its
    // wait.
    await expect.poll(() => requestCount).toBe(requests)
    await page.clock.fastForward(10_000)
    // After such a leap the page may doubt the server as well, until that gives a sign of life.
    await expect(page.getByText('Request is taking longer than expected.')).toBeVisible()
  }
  await waitTooLong(1)
  await page.getByRole('button', { name: 'Retry Loading' }).click()
  await waitTooLong(2)
  // The notice is already up when the second request gets its answer, and the sale must still
  // appear.
  answer()
  await expect(page.getByText('Masala Chai')).toBeVisible()
  await page.getByRole('button', { name: 'Try Again' }).click()
  await expect(page.getByRole('alert')).toHaveCount(0)
})

test('the pages behind a payment close themselves after a while', async ({ page }) => {
  await page.clock.install()
  // The init script runs anew on each page load, before the page's own scripts, and leaves a mark
  // where the window would have closed.
  await page.addInitScript(() => {
    window.close = () => document.body.setAttribute('data-closed', 'yes')
  })
  for (const [path, title] of [
    ['/payment-success', 'Payment Successful!'],
    ['/payment-success?approved&token=ORDER', 'Payment Approved'],
    ['/payment-cancelled', 'Payment Cancelled'],
  ]) {
    await page.goto(path ?? '')
    await expect(page.getByRole('heading', { name: title })).toBeVisible()
    await expectAccessible(page)
    // Each load brings a new body, so a mark left by the page before cannot be mistaken for this
    // one's.
    await expect(page.locator('body')).not.toHaveAttribute('data-closed')
    await page.clock.fastForward(10_000)
    await expect(page.locator('body')).toHaveAttribute('data-closed', 'yes')
  }
})
