/*
 * Measures whether tables fit the screen: on a tablet, a chosen column must end before the buttons
 * in the last cell begin. One test is made for each listed page, and another checks which columns
 * a laptop leaves out.
 */
import { expect, signIn, test } from '../support/fixtures.ts'

test.use({ viewport: { width: 1024, height: 768 } })

for (const [person, path, column] of [
  ['owner', '/customers', 'Total Spent'],
  ['owner', '/orders', 'Payment'],
  ['owner', '/returns', 'Type'],
  ['owner', '/sales/history?tab=payments', 'Amount'],
  ['owner', '/procurement?tab=payables', 'Balance'],
  ['owner', '/expenses', 'Status'],
  ['owner', '/gift-cards', 'Status'],
  ['owner', '/marketing', 'Status'],
  ['supplier', '/b2b/invoices', 'Balance'],
  ['supplier', '/b2b/purchase-orders', 'Total and terms'],
] as const)
  test(`a tablet shows ${column} beside the buttons of ${path}`, async ({ page }) => {
    await signIn(page, person, path)
    const row = page.getByRole('table').locator('tbody tr').first()
    const heading = page.getByRole('columnheader', { name: column, exact: true })
    await expect(heading).toBeVisible()
    await expect
      .poll(async () => {
        // A box is null while its element isn't visible; the poll then tries again.
        const [amount, buttons] = await Promise.all([
          heading.boundingBox(),
          row.locator('td:last-child').boundingBox(),
        ])
        // Allows one pixel of overlap for rounding: a heading that ends at 800 passes with buttons
        // starting at 799, but not at 798.
        return amount && buttons && amount.x + amount.width <= buttons.x + 1
      })
      .toBe(true)
  })

test('a table that is too wide for a laptop leaves out what matters less, and brings it back', async ({
  page,
}) => {
  await page.setViewportSize({ width: 1280, height: 800 })
  await signIn(page, 'supplier', '/b2b/invoices')
  const table = page.getByRole('table', { name: 'Invoices' })
  const created = table.getByRole('columnheader', { name: 'Created' })
  await expect(table.getByRole('button', { name: 'Record payment' }).first()).toBeVisible()
  await expect(created).toBeHidden()
  // The due date must stay readable while the "Created" column is hidden.
  await expect(table.getByText(/^due /).first()).toBeVisible()
  await page.setViewportSize({ width: 1920, height: 1000 })
  await expect(created).toBeVisible()
})
