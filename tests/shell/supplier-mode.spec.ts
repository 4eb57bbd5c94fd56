import { expect, openStore, signIn, test } from '../support/fixtures.ts'

test.use({ deploymentMode: 'supplier' })

test('every store has the wholesale pages beside its till', async ({ page }) => {
  await signIn(page, await openStore(), '/b2b/quotes')
  await expect(page.locator('a[href$="/b2b/price-lists"]').first()).toBeVisible()
  await page.getByRole('button', { name: 'Sales', exact: true }).click()
  await expect(page.getByRole('link', { name: 'Returns' })).toBeVisible()
})
