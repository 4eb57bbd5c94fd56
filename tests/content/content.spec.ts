/*
 * Browser tests of the CMS: writing posts from blocks, showing stored documents, linking lookbooks
 * with hotspots, and saving when a request fails. The helpers at the top seed a product and drive
 * the block editor, the product picker and the publish step, and the tests chain them. Each test
 * opens a store of its own, so reads with single() or without a filter see just the rows that test
 * made. Most checks compare what the page shows with what the database holds after the save.
 */
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import {
  connect,
  expect,
  expectAccessible,
  type FreshStore,
  keys,
  openStore,
  signIn,
  test,
} from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { anyCategory } from '../support/shop.ts'

/**
 * Playwright ignores exact when the name is a pattern, so /Publish$/ still finds a longer name,
 * while a plain string such as 'Edit' has to be the whole name.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * The bytes are the same for each name, so uploads differ only in file name, which the gallery
 * turns into alt text. The path is relative to the working directory, so the tests have to start
 * where public/ lies.
 */
const picture = (name: string) => ({
  name,
  mimeType: 'image/png',
  buffer: readFileSync('public/icon-512x512.png'),
})

async function addProduct(store: FreshStore, name: string): Promise<string> {
  const service = connect(keys().service)
  const { data } = await service
    .from('products')
    .insert({ store_id: store.id, category_id: await anyCategory(store), name })
    .select('id')
    .single()
    .throwOnError()
  // pickProduct finds the product by this SKU, and 450 is the price expected later in the stored
  // block and the preview. The SKU is fixed, so a second product in the same store would make that
  // lookup ambiguous.
  await service
    .from('product_variants')
    .insert({
      store_id: store.id,
      product_id: data.id,
      name: 'Default',
      sku: 'MUG-1',
      price: 450,
      is_default: true,
    })
    .throwOnError()
  return data.id
}

async function addBlock(page: Page, title: string) {
  const redactor = page.locator('.codex-editor__redactor')
  // It is in the page, but hidden and without a size, until the editor is ready.
  await expect(redactor).toBeVisible()
  // The click lands 10 pixels above the lower edge, below the existing blocks: with a height of
  // 300 that is y = 290. This puts the cursor into an empty paragraph at the end, which the next
  // check waits for.
  const height = (await redactor.boundingBox())?.height ?? 0
  await redactor.click({ position: { x: 100, y: height - 10 } })
  await expect(page.locator('.ce-paragraph').last()).toBeFocused()
  // The editor binds a new block's keys in an idle callback, and those run in order. Before that, "/" is only text.
  await page.evaluate(
    () => new Promise((resolve) => requestIdleCallback(() => resolve(null), { timeout: 2000 })),
  )
  // In an empty paragraph the slash opens the block menu. The title is then matched as part of an
  // entry's text, and the first hit is taken.
  await page.keyboard.type('/')
  await page.locator('.ce-toolbox .ce-popover--opened .ce-popover-item', { hasText: title }).first().click()
}

/**
 * Needs a product from addProduct. The search is typed in lower case although the SKU is MUG-1, so
 * it also shows that case does not matter.
 */
async function pickProduct(page: Page) {
  await page.getByPlaceholder('Search products by name or SKU...').fill('mug-1')
  await button(page, /SKU: MUG-1/).click()
  await button(page, 'Select Product').click()
}

/**
 * Waiting until no dialog is left makes it fair to read the database right afterwards. A save that
 * is refused keeps its dialog and fails here, not at a later and less clear check.
 */
async function savePost(page: Page, label: string) {
  await button(page, /Publish$/).click()
  await button(page, label).click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
}

test('a post with every kind of block is saved, reopened and previewed unchanged', async ({ page }) => {
  const store = await openStore()
  await addProduct(store, 'Cup & Saucer')
  // The embedded player gets an empty answer, so the test does not depend on the network.
  await page.route(/youtube\.com/, (route) => route.fulfill({ body: '' }))
  await signIn(page, store, '/cms')
  await expect(page.getByText('No posts found.')).toBeVisible()
  await button(page, 'New Post').click()
  // Typing key by key makes the slug follow the title as it would for a person: 'Tea time' becomes
  // 'tea-time'.
  await page.getByPlaceholder('Enter post title').pressSequentially('Tea time')
  await expect(page.getByLabel('Slug')).toHaveValue('tea-time')

  await addBlock(page, 'Heading')
  await page.locator('.ce-header').fill('Steeping')
  await addBlock(page, 'Table')
  await page.locator('.tc-cell').first().fill('Three minutes')
  await addBlock(page, 'Product')
  await button(page, 'Click to embed a product').click()
  await pickProduct(page)
  await addBlock(page, 'Gallery')
  // The wait has to start before the click, or the chooser could open unnoticed.
  const chooser = page.waitForEvent('filechooser')
  await button(page, 'Add Image').click()
  await (await chooser).setFiles([picture('summer.look.png'), picture('winter.png')])
  await expect(page.getByAltText('winter')).toBeVisible()
  await addBlock(page, 'Video')
  await button(page, 'Embed URL').click()
  // The keys go to whatever has the focus, so the button must have put it into the address field.
  // The final line break presses Enter and confirms the address.
  await page.keyboard.type('https://youtu.be/abcdefghijk\n')
  await page.getByPlaceholder('Add a caption...').fill('Pour & wait')
  await savePost(page, 'Create Post')

  const stored = async () =>
    (await store.client.from('cms_posts').select('content').single().throwOnError()).data.content
  // toMatchObject lets objects have more fields, but arrays must agree in length and order, so
  // exactly these six blocks are expected. The short address youtu.be/abcdefghijk is stored in its
  // embed form. The caption is stored escaped, the product name as it is, and an empty paragraph
  // closes the document.
  const blocks = [
    { type: 'header', data: { text: 'Steeping', level: 2 } },
    { type: 'table', data: { content: [['Three minutes', '', '']] } },
    { type: 'productEmbed', data: { productName: 'Cup & Saucer', productPrice: 450, productImage: null } },
    { type: 'gallery', data: { images: [{ alt: 'summer.look' }, { alt: 'winter' }], layout: '3-col' } },
    { type: 'video', data: { url: 'https://www.youtube.com/embed/abcdefghijk', caption: 'Pour &amp; wait' } },
    { type: 'paragraph', data: { text: '' } },
  ]
  expect(await stored()).toMatchObject({ blocks })

  await button(page, 'Edit').click()
  // The stored '&amp;' has to come back as '&' in the field. If it did not, the next save would
  // escape it again, and the comparison below would fail.
  await expect(page.getByPlaceholder('Add a caption...')).toHaveValue('Pour & wait')
  await button(page, '2 Columns').click()
  await savePost(page, 'Update Post')
  // Only the gallery's layout may differ, from '3-col' to '2-col'. The other blocks are compared
  // again to show that reopening and saving loses nothing.
  expect(await stored()).toMatchObject({
    blocks: blocks.map((block) =>
      block.type === 'gallery' ? { data: { ...block.data, layout: '2-col' } } : block,
    ),
  })

  await button(page, 'Preview').click()
  await expect(page.getByRole('article')).toContainText(/Steeping.*Three minutes.*Cup & Saucer.*450/)
  await expectAccessible(page)
})

test('a hostile stored document runs no script and frames nothing, in the preview and in the editor', async ({
  page,
}) => {
  const store = await openStore()
  // If this ran, the body would get a data-hacked attribute, which the locator below looks for.
  const script = 'document.body.dataset.hacked=1'
  // For a script the part after // is a comment, so the address would still run, yet it contains
  // the text of a real embed address. A check that merely searches for that text would let it
  // through.
  const link = `javascript:parent.${script}//youtube.com/embed/`
  const html = `Text<img src="/none" onerror="${script}"><a href="${link}">link</a><iframe src="${link}"></iframe>`
  // Each key becomes a block type and each value its data. The header's text is an array instead
  // of a string, the lists are nested, and the last type is itself markup that no block tool is
  // registered for.
  const blocks = Object.entries({
    header: { text: [html], level: 2 },
    paragraph: { text: html },
    list: { style: 'unordered', items: [{ content: html, items: [{ content: html, items: [] }] }] },
    quote: { text: html, caption: html },
    warning: { title: html, message: html },
    table: { content: [[html]] },
    embed: { service: 'youtube', source: html, embed: link, caption: html },
    productEmbed: { productId: 'one', productName: html, productImage: link },
    image: { url: link, caption: html, alt: html },
    gallery: { images: [{ url: link, caption: html, alt: html }] },
    video: { url: link, type: 'embed', embedCode: html, caption: html },
    [html]: { title: html },
  }).map(([type, data]) => ({ type, data }))
  await store.client
    .from('cms_posts')
    .insert({ store_id: store.id, title: 'Hostile', slug: 'hostile', content: { blocks } })
    .throwOnError()
  // Covers the mark on the body, a surviving onerror attribute, any frame and any script link. A
  // count of zero also holds on an empty page, so the checks first wait for a table or a gallery
  // to be drawn.
  const active = page.locator('[data-hacked], [onerror], iframe, a[href^="javascript"]')

  await signIn(page, store, '/cms')
  await button(page, 'Preview').click()
  await expect(page.getByRole('article').getByRole('table')).toBeVisible()
  await expect(active).toHaveCount(0)
  await button(page, 'Back').click()

  await button(page, 'Edit').click()
  await expect(button(page, 'Delete Gallery')).toBeVisible()
  await expect(active).toHaveCount(0)
  await button(page, '2 Columns').click()
  await savePost(page, 'Update Post')
  await expect(active).toHaveCount(0)
})

test.describe('with touch', () => {
  // tap() throws in a context without touch support.
  test.use({ hasTouch: true })

  test('hotspots of a lookbook in a post lead to the address made from the pattern', async ({ page }) => {
    const store = await openStore()
    const productId = await addProduct(store, 'Red Mug')
    await signIn(page, store, '/dashboard')
    await button(page, 'Selling').click()
    await page.getByRole('link', { name: 'CMS', exact: true }).click()
    await page.getByRole('tab', { name: 'Settings' }).click()
    await page.getByLabel('URL Pattern').fill('/shop/{slug}')
    await page.getByLabel('Storefront URL').fill('shop.example/')
    await button(page, 'Save Settings').click()
    await expect(page.getByText('Settings saved', { exact: true })).toBeVisible()

    await page.getByRole('tab', { name: 'Lookbooks' }).click()
    await button(page, 'New Lookbook').click()
    await page.getByPlaceholder('Lookbook title').fill('Breakfast')
    await page.getByLabel('Status').selectOption('published')
    await page.getByLabel('Drag and drop images').setInputFiles([picture('a.png'), picture('b.png')])
    for (const name of ['Image 1', 'Image 2']) {
      await button(page, name).click()
      await page.getByAltText('Lookbook').click({ position: { x: 420, y: 100 } })
      await pickProduct(page)
      await expect(page.getByText('1 hotspot placed.')).toBeVisible()
      // Dragging the placed hotspot moves it, so each picture is saved with its spot at the second
      // position.
      await button(page, 'Red Mug').dragTo(page.getByAltText('Lookbook'), {
        targetPosition: { x: 450, y: 90 },
      })
      await button(page, 'Save Hotspots').click()
    }
    await expectAccessible(page)
    await button(page, 'Create').click()
    await expect(page.getByText('2 products')).toBeVisible()

    await button(page, 'Edit').click()
    await button(page, 'Image 1').click()
    await button(page, 'Red Mug').dragTo(page.getByAltText('Lookbook'), { targetPosition: { x: 80, y: 90 } })
    const question = page.waitForEvent('dialog')
    // The timer lets evaluate return before the browser's question blocks the page. Dismissing the
    // question stays in the editor, and the moved hotspot can still be saved.
    await page.evaluate(() => setTimeout(() => history.back()))
    await (await question).dismiss()
    await button(page, 'Save Hotspots').click()
    await button(page, 'Update').click()

    await page.getByRole('tab', { name: 'Posts' }).click()
    await button(page, 'New Post').click()
    await page.getByPlaceholder('Enter post title').fill('Mornings')
    await button(page, 'Next →').click()
    await button(page, 'Add Lookbook').click()
    await button(page, /^Breakfast/).click()
    await button(page, 'Add Selected').click()
    // Only the first request that saves the links fails. The refused try with 'scheduled' and no
    // date must not send it, or the failure would be used up before the draft is saved.
    await page.route('**/rpc/set_post_links', (route) => route.abort(), { times: 1 })
    await button(page, /Publish$/).click()
    const status = page.getByRole('region', { name: 'Publish step' }).getByLabel('Status')
    await status.selectOption('scheduled')
    await button(page, 'Create Post').click()
    await expect(page.getByText('Choose when the post is to be published')).toBeVisible()
    await status.selectOption('draft')
    await button(page, 'Create Post').click()
    await expect(page.getByText('No answer from the server')).toBeVisible()
    // The retry must finish the post already begun: the list then shows one post, not two.
    await button(page, 'Create Post').press('Enter')
    await expect(page.getByText('Showing 1-1 of 1 posts')).toBeVisible()

    const search = page.getByPlaceholder('Search posts...')
    await expect(page.getByRole('dialog')).toHaveCount(0)
    await search.fill('evenings')
    await expect(page.getByText('No posts found.')).toBeVisible()
    // The list is replaced by an empty message while someone types, and that must not take the
    // focus from the search field.
    await expect(search).toBeFocused()
    await search.clear()

    await page.setViewportSize({ width: 390, height: 800 })
    await button(page, 'Preview').click()
    // Goes to the second picture, whose hotspot was not moved when the lookbook was edited. On
    // this narrow screen the whole link has to be visible.
    await button(page, 'Next image').tap()
    await button(page, 'Red Mug').tap()
    const link = page.getByRole('link', { name: 'Shop Now' })
    await expect(link).toBeInViewport({ ratio: 1 })
    // The link opens a new page, which a route set on the first page would not cover.
    await page.context().route('https://shop.example/**', (route) => route.fulfill({ body: '' }))
    const opened = page.context().waitForEvent('page')
    await link.tap()
    // The slug is the product name in lower case with hyphens, followed by the first five
    // characters of its id.
    await expect(await opened).toHaveURL(`https://shop.example/shop/red-mug-${productId.slice(0, 5)}`)
  })
})

test('a post whose links could not be read is saved without touching them', async ({ page }) => {
  const store = await openStore()
  const link = { product_id: await addProduct(store, 'Red Mug'), display_type: 'inline' }
  const post = await store.client
    .from('cms_posts')
    .insert({ store_id: store.id, title: 'Mornings', slug: 'mornings' })
    .select('id')
    .single()
    .throwOnError()
  await store.client
    .rpc('set_post_links', {
      p_store_id: store.id,
      p_post_id: post.data.id,
      p_products: [link],
      p_lookbook_ids: [],
    })
    .throwOnError()
  // Fails just the browser's reads of the links. The test's own client does not pass through the
  // page, so it can still read the table at the end.
  await page.route('**/cms_post_products?*', (route) =>
    route.fulfill({ status: 500, json: { message: 'down' } }),
  )
  await signIn(page, store, '/cms')
  await button(page, 'Edit').click()
  await button(page, 'Next →').click()
  await expect(page.getByText('Saving the post leaves them as they are.')).toBeVisible()
  await savePost(page, 'Update Post')
  // The array must hold exactly one row, so neither a lost link nor a doubled one passes.
  expect((await store.client.from('cms_post_products').select()).data).toMatchObject([link])
})

test('a status changed back after a save whose response was lost is stored', async ({ page }) => {
  const store = await openStore()
  const post = { store_id: store.id, title: 'Mornings', slug: 'mornings', status: 'draft' }
  await store.client.from('cms_posts').insert(post).throwOnError()
  await signIn(page, store, '/cms')
  await button(page, 'Edit').click()
  await button(page, /Publish$/).click()
  await page.getByLabel('Status', { exact: true }).selectOption('published')
  await loseNextResponse(page, '**/cms_posts*')
  await button(page, 'Update Post').click()
  await expect(page.getByText('No answer from the server')).toBeVisible()
  // The choice is back at the value the form was opened with. A form that compares with that value
  // would see nothing to save, although the lost save may have stored 'published'.
  await page.getByLabel('Status', { exact: true }).selectOption('draft')
  await savePost(page, 'Update Post')
  const { data } = await store.client.from('cms_posts').select('status').single().throwOnError()
  expect(data.status).toBe('draft')
})
