/*
 * Tests AI pictures from the request to the saved product, collection, offer or post. A local
 * generator stands in for the provider and must be in place before a picture is asked for. The
 * first test covers a partly failed batch and a collection's banners on a wide screen; the second
 * connects the store's own key, narrows the screen and then repeats the banner steps in four
 * forms. What counts in the end is the image address in the database, not just the message on
 * screen.
 */
import { openMediaGenerator } from '../../backend/testing/media-generator.ts'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { shelve } from '../support/shop.ts'

// One test at a time can stand in for a provider; the other would only keep a worker waiting.
test.describe.configure({ mode: 'default' })

test('pictures for three products, of which one fails, and banners for a collection', async ({
  page,
  standInFor,
}) => {
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const generator = await openMediaGenerator()
  await standInFor(['gemini'], generator)
  const store = await openStore()
  // Three products go in and one of them cannot be processed, so the dialog must offer the other
  // two: "Add 2" and not "Add 3". One failure may not cost the rest of the batch.
  await shelve(
    store,
    ['Mug', 'Undrawable', 'Bowl'].map((name) => ({ name, price: 5 })),
  )
  await signIn(page, store, '/inventory')
  await page.getByRole('button', { name: /Enhance with AI/ }).click()
  await page.getByRole('button', { name: /Generate missing product images/ }).click()
  await button('Select all').click()
  await expectAccessible(page)
  // The count is part of the button's name, so finding it also proves that "Select all" reached
  // all three products.
  await button('Generate images for 3 products').click()
  await expect(page.getByText('Could not process this item')).toBeVisible()
  // A slip beside the dialog must not lose pictures that were paid for.
  await page.mouse.click(5, 5)
  await button('Add 2 to product').click()
  await expect(page.getByText('2 images added to your product.')).toBeVisible()

  await page.goto('/ecommerce?section=collections')
  await page.getByRole('button', { name: /^Edit/ }).first().click()
  await button('Generate with AI').click()
  // The description is prefilled with the collection's name in quotes. The same name serves to
  // find the row below, so the first Edit button has to belong to Best Sellers.
  await expect(page.getByLabel('Describe the collection')).toHaveValue(/"Best Sellers"/)
  await button('Generate').click()
  await expect(button('Use these banners')).toBeVisible()
  await page.mouse.click(5, 5)
  await button('Use these banners').click()
  // The form's own button takes its place, and a press at once is taken for a double click.
  await page.waitForTimeout(500)
  await button('Update Collection').click()
  // The press on the button returns before the save is finished, so the row is read again and
  // again until the image address arrives. A single read could still see the old value.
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

test('a product’s pictures are made on the store’s own key, and each form saves its banners', async ({
  page,
  standInFor,
}) => {
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const generator = await openMediaGenerator()
  await standInFor(['gemini'], generator)
  const store = await openStore()
  await shelve(store, [{ name: 'Mug', price: 5 }])
  // These columns are shared by the promotion and the campaign, and those of story by the post and
  // the lookbook. All four end up called "Tea week", which lets one pattern check the prefilled
  // description in each form.
  const offer = { store_id: store.id, name: 'Tea week', start_date: '2099-01-01', end_date: '2099-01-08' }
  const story = { store_id: store.id, title: 'Tea week', slug: 'tea-week' }
  const service = connect(keys().service)
  // A promotion keeps its value as text and a campaign as a number, which is why the same 10 is
  // written in two ways.
  await service
    .from('promotions')
    .insert({ ...offer, type: 'discount', value: '10' })
    .throwOnError()
  await service
    .from('campaigns')
    .insert({ ...offer, discount_type: 'percentage', discount_value: 10, budget: 100 })
    .throwOnError()
  await service
    .from('cms_posts')
    .insert({ ...story, content: { blocks: [{ type: 'paragraph', data: { text: 'Steep.' } }] } })
    .throwOnError()
  await service.from('cms_lookbooks').insert(story).throwOnError()

  await signIn(page, store, '/inventory')
  await button('Edit Mug').click()
  await page.getByRole('tab', { name: 'Media & Assets' }).click()
  await button('Generate / Edit').first().click()
  await button('Use your own key').click()
  await page.getByLabel('API key').fill('the-stores-own-key')
  await button('Connect').click()
  // The Disconnect button shows that the key was taken. Generating before that could still run
  // without it.
  await expect(button('Disconnect')).toBeVisible()
  await button('Done').click()
  // From here on the test runs at the width of a phone, so the picture dialog and the four forms
  // below must work there too.
  await page.setViewportSize({ width: 390, height: 800 })
  await button('Generate').click()
  await page.getByAltText('AI preview 2').click()
  // The 3 is the count after preview 2 was pressed, so a change in what that press does to the
  // selection shows up here.
  await button('Add 3 to product').click()
  await expect(page.getByText('3 images added to your product.')).toBeVisible()
  // The header of the latest request proves that the store's key was really used. The message on
  // screen would look the same with another one.
  expect(generator.requests.at(-1)?.headers['x-goog-api-key']).toBe('the-stores-own-key')

  // A row holds the page, its edit button, its save button, and the table and column where the
  // result lands. as const keeps the table names literal, which the typed client needs in
  // from(table).
  for (const [path, edit, save, table, column] of [
    ['/marketing?tab=promotions', /^Edit promotion$/i, 'Update Promotion', 'promotions', 'image_mobile'],
    ['/marketing', /^Edit campaign$/i, 'Update Campaign', 'campaigns', 'image_mobile'],
    ['/cms?tab=lookbooks', /^Edit$/, 'Update', 'cms_lookbooks', 'featured_image_mobile'],
    ['/cms', /^Edit$/, 'Update Post', 'cms_posts', 'featured_image_mobile'],
  ] as const) {
    await page.goto(path)
    await page.getByRole('button', { name: edit }).click()
    // The post form keeps its parts folded away: Media has to be opened to reach the generator,
    // and Publish to reach the save button. The other three forms show both at once.
    if (table === 'cms_posts') await page.getByRole('button', { name: /Media$/ }).click()
    await page.getByRole('button', { name: /^Generate (banner|cover) with AI/ }).click()
    await expect(page.getByLabel(/^Describe the/)).toHaveValue(/"Tea week"/)
    await button('Generate').click()
    await button('Use these banners').click()
    // The same half second as after the collection's banners, so that the next press is not taken
    // for the second half of a double click.
    await page.waitForTimeout(500)
    if (table === 'cms_posts') await page.getByRole('button', { name: /Publish$/ }).click()
    await button(save).click()
    // single() fails unless exactly one row matches, so this relies on the store having just the
    // one row inserted above in each table. The computed key checks the column that belongs to
    // that form.
    await expect
      .poll(async () => (await service.from(table).select().match({ store_id: store.id }).single()).data)
      .toMatchObject({ [column]: expect.stringContaining('/ai-media/') })
  }
  await generator.close()
})
