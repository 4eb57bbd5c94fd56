/*
 * Runs the saves of website settings against a test backend, each test in a newly opened shop with
 * one product. The first three tests cover edits made on values that may be outdated by the time
 * they are saved; the last two cover switching many products when an answer is lost or the server
 * is slow.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { answerConflicts } from '@/shared/forms/merged-edits'
import { actAs, dropNextResponse, onSlowServer, openTestApp } from '../../../../backend/testing/app-client.ts'
import { openShop } from '../../../../backend/testing/shops.ts'

/**
 * The services are imported dynamically below because static imports would be evaluated before
 * this line has opened the app.
 */
const backend = await openTestApp()
const { createProduct, updateProduct } = await import('@/services/products/product-service')
const { setBulkRefreshSuppressed } = await import('@/services/products/product-catalog')
const { updateWebsiteProduct, updateWebsiteProducts } = await import('./website-products-service')

setBulkRefreshSuppressed(true)
afterAll(() => backend.close())

async function openJarShop() {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  const productId = await createProduct({ name: 'Jar' }, { sku: 'JAR', price: 9, cost_price: 1 }, shop.id)
  return { shop, productId }
}

/**
 * What the form is taken to have opened with: an online price of 0, and one description standing
 * in both text fields.
 */
const SEEN = { tags: [], onlinePrice: 0, webDescription: 'Holds jam.', seoDescription: 'Holds jam.' }

test('an online price that a colleague has changed since the form opened is asked about', async () => {
  const { shop, productId } = await openJarShop()
  const save = (online_price: number) =>
    updateWebsiteProduct(shop.id, {
      productId,
      fields: { online_price, seo_title: `Jar for ${online_price}` },
      seen: SEEN,
    })
  // The stored price still matches the seen 0, so 8 is written. The repeat finds 8 stored, which
  // is what it wants, and passes too. Then 7 meets a stored 8 that the form never saw, and with
  // nobody to answer it is rejected.
  expect(await save(8)).toMatchObject({ online_price: 8 })
  expect(await save(8)).toMatchObject({ online_price: 8 })
  await expect(save(7)).rejects.toThrow('Somebody else has changed this')
  // Choosing theirs drops only the price from the save: 8 stays, while the title is still written.
  const stopAnswering = answerConflicts(async () => 'theirs')
  expect(await save(7)).toMatchObject({ online_price: 8, seo_title: 'Jar for 7' })
  // Nothing is left to write, and the sale goes on.
  await updateProduct(productId, { online_sale_price: 6 }, shop.id)
  // The 7 loses to the stored 8 again, and the null that would end the sale is dropped along with
  // it.
  const fields = { online_price: 7, online_sale_price: null }
  expect(await updateWebsiteProduct(shop.id, { productId, fields, seen: SEEN })).toMatchObject({
    online_price: 8,
    online_sale_price: 6,
  })
  // Later tests expect a rejection, which this answer would otherwise settle.
  stopAnswering()
})

test('so is a text for the website, but not one that stands in the place of the product description', async () => {
  const { shop, productId } = await openJarShop()
  const save = (fields: { online_description?: string; seo_description?: string }) =>
    updateWebsiteProduct(shop.id, { productId, fields, seen: SEEN })
  // Only the product's description changes, and there is no online description yet, so the first
  // save meets no conflict. Once 'For jam.' is stored it differs from the seen text, and the next
  // save is refused.
  await updateProduct(productId, { description: 'Holds honey.' }, shop.id)
  expect(await save({ online_description: 'For jam.' })).toMatchObject({ online_description: 'For jam.' })
  await expect(save({ online_description: 'For honey.' })).rejects.toThrow('Somebody else has changed this')
  expect(await save({ seo_description: 'Jar' })).toMatchObject({ online_description: 'For jam.' })
})

test('a sale ends where the base price is typed back', async () => {
  const { shop, productId } = await openJarShop()
  await updateProduct(productId, { online_sale_price: 6 }, shop.id)
  // A price of 0 equals the seen one, so it is no edit that could lose to a colleague's, and the
  // null is sent.
  const fields = { online_price: 0, online_sale_price: null }
  expect(await updateWebsiteProduct(shop.id, { productId, fields, seen: SEEN })).toMatchObject({
    online_sale_price: null,
  })
})

test('products switched without an answer are no failures', async () => {
  const { shop, productId } = await openJarShop()
  const rows = [{ id: productId, productId, websiteEnabled: true, featured: false }]
  // The first call throws instead of counting failures, and the repeat counts the product as
  // updated.
  dropNextResponse('set_website_products')
  await expect(updateWebsiteProducts(shop.id, { rows, online: false })).rejects.toThrow('Failed to fetch')
  expect(await updateWebsiteProducts(shop.id, { rows, online: false })).toMatchObject({ failed: 0 })
})

test('a server too slow for many products at once gets fewer', async () => {
  const { shop } = await openJarShop()
  const made = await backend.database.query<{ id: string }>(
    `insert into products (store_id, name) select $1, 'Jar ' || n from generate_series(1, 5) n returning id`,
    [shop.id],
  )
  const rows = made.map(({ id }) => ({ id, productId: id, websiteEnabled: true, featured: false }))
  // Requests naming more than two of the five ids are too slow here, so all five succeed only if
  // the batch is split.
  const outcome = await onSlowServer(
    (body) => made.filter(({ id }) => body.includes(id)).length > 2,
    () => updateWebsiteProducts(shop.id, { rows, online: false }),
  )
  expect(outcome).toEqual({ updated: 5, failed: 0 })
})
