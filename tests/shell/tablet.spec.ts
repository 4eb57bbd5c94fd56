import { expect, signIn, test } from '../support/fixtures.ts'

test.use({ viewport: { width: 1024, height: 768 } })

for (const [person, path, column] of [
  ['owner', '/customers', 'Total Spent'],
  ['owner', '/sales/history?tab=payments', 'Amount'],
  ['owner', '/procurement?tab=payables', 'Balance'],
  ['supplier', '/b2b/invoices', 'Balance'],
] as const)
  test(`a tablet shows ${column} beside the buttons of ${path}`, async ({ page }) => {
    await signIn(page, person, path)
    const row = page.getByRole('table').locator('tbody tr').first()
    const heading = page.getByRole('columnheader', { name: column, exact: true })
    await expect(heading).toBeVisible()
    await expect
      .poll(async () => {
        const [amount, buttons] = await Promise.all([
          heading.boundingBox(),
          row.locator('td:last-child').boundingBox(),
        ])
        return amount && buttons && amount.x + amount.width <= buttons.x + 1
      })
      .toBe(true)
  })
