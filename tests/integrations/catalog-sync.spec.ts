/*
 * Covers bringing products in and giving them out. A CSV feed is previewed, imported with one bad
 * row and later fails to sync, while the store's own catalogue is published behind a token. A
 * Shopify shop is then connected through a consent page that the test answers, and synced from a
 * chosen location.
 */
import { openShopify, signedByShopify } from '../../backend/testing/shopify.ts'
import { openStandIn } from '../../backend/testing/stand-in.ts'
import { expect, expectAccessible, openStore, signIn, test } from '../support/fixtures.ts'

test('a feed is added, previewed and synced, and the catalogue is published', async ({ page }) => {
  // Tea has a usable price and Mug has not, so the preview finds 1 product and the import reports
  // 1 created and 1 failed. With the header as row 1 and Tea as row 2, the error names row 3.
  const supplier = await openStandIn({ 'GET *': () => new Response('sku,name,price\nA,Tea,5\nB,Mug,free') })
  await signIn(page, await openStore(), '/integrations?section=catalog-sync')
  await page.getByRole('button', { name: 'Add source' }).click()
  await page.getByRole('menuitem', { name: 'Add a custom feed source' }).click()
  await page.getByLabel('Name').fill('Supplier')
  await page.getByLabel('Feed URL').fill(supplier.httpsUrl)
  await page.getByLabel('Format').selectOption('csv')
  // The page has an "Add source" button as well, hence the search within the dialog.
  await page.getByRole('dialog').getByRole('button', { name: 'Add source' }).click()
  await page.getByRole('button', { name: 'Preview' }).click()
  await expect(page.getByText('This source would import 1 product (1 variant).')).toBeVisible()
  await page.getByRole('button', { name: 'Import now' }).click()
  await expect(page.getByText('1 created, 0 updated, 1 failed.').first()).toBeVisible()
  // Closed here on purpose: the last step syncs the same feed again and expects it to fail.
  await supplier.close()

  await page.getByRole('button', { name: 'Sync History' }).click()
  await page.getByText('View 1 error').click()
  await expect(page.getByText('Row 3 (B): price is not a number of 0 or more.')).toBeVisible()
  await page.getByRole('button', { name: 'Field Ownership' }).click()
  // Picked by its label, "Me", but stored as the value "merchant".
  await page.getByLabel('Price', { exact: true }).selectOption('Me')
  await expect(page.getByLabel('Price', { exact: true })).toHaveValue('merchant')
  await expectAccessible(page)

  await page.getByRole('button', { name: 'Publish Catalog' }).click()
  await page.getByRole('switch', { name: 'Publish my catalog' }).click()
  await page.getByRole('button', { name: 'Add private token' }).click()
  // The pattern is tied to the end of the text, so the address is read with its whole token.
  const address = await page.getByText(/products\.json\?token=f_[0-9a-f]{32}$/).innerText()
  // Further keys in the answer are ignored, but an empty array matches only an empty array.
  expect(await (await page.request.get(address)).json()).toMatchObject({ products: [] })

  await page.getByRole('button', { name: 'Import Sources' }).click()
  await page.getByRole('button', { name: 'Sync now' }).click()
  await expect(page.getByText('Sync failed', { exact: true })).toBeVisible()
})

test('a shop is connected through its consent page, and its location chosen', async ({
  page,
  standInFor,
}) => {
  const shopify = await openShopify()
  await standInFor(['shopify'], shopify)
  await page.route('**/admin/oauth/authorize?*', (route) => {
    const parameters = new URL(route.request().url()).searchParams
    // The signature covers code, shop and state, so it is computed before `hmac` is added to the
    // same query. In the other order it would have to sign itself.
    const query = new URLSearchParams({
      code: 'abc',
      shop: 'tea.myshopify.com',
      state: parameters.get('state') ?? '',
    })
    query.set('hmac', signedByShopify(String(query), 'hex'))
    return route.fulfill({ status: 302, headers: { location: `${parameters.get('redirect_uri')}?${query}` } })
  })
  await signIn(page, await openStore(), '/integrations?section=catalog-sync')
  await page.getByRole('button', { name: 'Add source' }).click()
  await page.getByRole('menuitem', { name: 'Connect Shopify store' }).click()
  // The short name is enough; the consent answer gives the shop as tea.myshopify.com.
  await page.getByLabel('Shopify store domain').fill('tea')
  await page.getByRole('button', { name: 'Connect Shopify' }).click()
  await page.getByLabel('Location to sync').selectOption('Warehouse')
  await page.getByRole('button', { name: 'Use this location' }).click()
  await page.getByRole('button', { name: 'Sync now' }).click()
  await expect(page.getByText('1 created, 0 updated, 0 failed.').first()).toBeVisible()
  await page.getByRole('button', { name: 'Inventory Sync' }).click()
  // The import just made must not be listed as an inventory event.
  await expect(page.getByText('No inventory sync events yet')).toBeVisible()
  await shopify.close()
})
