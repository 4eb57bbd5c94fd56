import { expect, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'

test.use({ deploymentMode: 'marketplace', viewport: { width: 768, height: 1024 } })

test('a tablet shows whether a promotion runs beside the buttons for it', async ({ page }) => {
  await signInOperator(page, '/super/marketplace-merchandising')
  await page.getByRole('tab', { name: 'Marketplace Promotions' }).click()
  const table = page.getByRole('table', { name: 'Marketplace promotions' })
  await expect(table.getByText('Market Week')).toBeVisible()
  await expect
    .poll(() => table.locator('..').evaluate((box) => box.scrollWidth - box.clientWidth))
    .toBeLessThanOrEqual(0)
})
