import { expect, openStore, signIn, test } from '../support/fixtures.ts'

test.use({ deploymentMode: 'supplier' })

test('every store has the wholesale pages', async ({ page }) => {
  await signIn(page, await openStore(), '/b2b/quotes')
  await expect(page.locator('a[href$="/b2b/price-lists"]').first()).toBeVisible()
})
