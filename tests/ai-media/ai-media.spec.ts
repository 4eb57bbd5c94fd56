import { openMediaGenerator } from '../../backend/testing/media-generator.ts'
import { expect, expectAccessible, openStore, signIn, test } from '../support/fixtures.ts'
import { shelve } from '../support/shop.ts'

test('pictures for three products, of which one fails, and banners for a collection', async ({
  page,
  standInFor,
}) => {
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const generator = await openMediaGenerator()
  await standInFor(['gemini'], generator)
  const store = await openStore()
  await shelve(
    store,
    ['Mug', 'Undrawable', 'Bowl'].map((name) => ({ name, price: 5 })),
  )
  await signIn(page, store, '/inventory')
  await page.getByRole('button', { name: /Enhance with AI/ }).click()
  await page.getByRole('button', { name: /Generate missing product images/ }).click()
  await button('Select all').click()
  await expectAccessible(page)
  await button('Generate images for 3 products').click()
  await expect(page.getByText('Could not process this item')).toBeVisible()
  await button('Add 2 to product').click()
  await expect(page.getByText('2 images added to your product.')).toBeVisible()

  await page.goto('/ecommerce?section=collections')
  await page.getByRole('button', { name: /^Edit/ }).first().click()
  await button('Generate with AI').click()
  await expect(page.getByLabel('Describe the collection')).toHaveValue(/"Best Sellers"/)
  await button('Generate').click()
  await button('Use these banners').click()
  await button('Update Collection').click()
  await expect
    .poll(
      async () =>
        (
          await store.client
            .from('product_collections')
            .select('image_mobile')
            .eq('name', 'Best Sellers')
            .single()
        ).data?.image_mobile,
    )
    .toContain('/ai-media/')
  await generator.close()
})
