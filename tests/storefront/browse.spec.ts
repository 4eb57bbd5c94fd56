/*
 * Walks through the public shop as a visitor: the store directory, product lists, search, product
 * pages, store pages and the cart. Part of the assertions count on demo data in the shared
 * backend, while tests that need goods of their own open a store with openStore and stock it with
 * shelve before visiting it. States that normally pass too quickly are caught by holding, aborting
 * or leaving unanswered the backend requests through page.route. Such a route has to be in place
 * before the step that sends the request. Three tests shrink the window to a phone's size, because
 * layout is what they measure there.
 */
import type { Locator, Route } from '@playwright/test'
import { DEMO_STORE } from '../../backend/demo/known.ts'
import { connect, expect, expectAccessible, keys, openStore, test } from '../support/fixtures.ts'
import { holdRequests } from '../support/held-requests.ts'
import { onHost } from '../support/servers.ts'
import { shelve } from '../support/shop.ts'

test('a shopper picks a town and finds only the store near it', async ({ page }) => {
  await page.goto(onHost('shop', '/stores'))
  // Other tests' stores are in the directory too, so which ones come first is open.
  const cards = page.getByRole('main').getByRole('link')
  // A fourth card proves that at least four stores are listed before filtering, so the single card
  // expected below means the filter removed some.
  await expect(cards.nth(3)).toBeVisible()
  await page.getByRole('button', { name: 'Set Location' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Kisumu' }).click()
  await page.getByRole('button', { name: 'Apply Location Filter' }).click()
  // An array makes toHaveText compare the number of elements too, so one entry means exactly one
  // store is left.
  await expect(cards).toHaveText([/3\.5km away.*Dunga Pantry/])

  await page.goto(onHost('shop'))
  await expect(page.getByText('Products from stores within 10.0km')).toBeVisible()
  // Waits until the loading placeholder has gone, so that the accessibility check sees the
  // products and not the placeholder.
  await expect(page.getByRole('status', { name: 'Loading products' })).toHaveCount(0)
  await expectAccessible(page)
  await page.getByRole('link', { name: 'View All Nearby' }).click()
  await expect(page.getByText('10 Items', { exact: true })).toBeVisible()
  // The total says 10 and ten cards carry this store's name, so no item of another store is
  // counted in.
  await expect(page.getByRole('article').filter({ hasText: 'Dunga Pantry' })).toHaveCount(10)
  await page.getByLabel('Beverages').click()
  await expect(page.getByRole('article')).toHaveCount(2)
  // Going back from two articles to ten works only if choosing the filter made an entry in the
  // browser's history.
  await page.goBack()
  await expect(page.getByRole('article')).toHaveCount(10)

  // An old link to a page that the list no longer has.
  await page.goto(onHost('shop', '/products?location=true&page=9'))
  // The address says location=true but names no town, so the town picked earlier has to survive a
  // full page load. Page 9 of ten items would be empty, yet the ten must show.
  await expect(page.getByRole('article')).toHaveCount(10)
  await page.getByRole('button', { name: /^Near Me/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Mombasa' }).click()
  await page.getByRole('button', { name: 'Apply Location Filter' }).click()
  await expect(page.getByRole('article')).not.toHaveCount(0)
})

test('a suggestion leads to the product, whose other variant goes into the cart', async ({ page }) => {
  await page.goto(onHost('shop', '/product/gone'))
  await expect(page.getByText('Product not found')).toBeVisible()
  // The pattern is anchored at its end, so the visitor must land on the plain product list with no
  // query left over.
  await expect(page).toHaveURL(/\/products$/)
  // Types key by key, unlike fill, so the list sees the unfinished words too and must settle on
  // the result for the whole phrase.
  await page.getByLabel('Search for products').pressSequentially('shea butter')
  await expect(page.getByRole('article')).toHaveText([/Nilotica Shea Butter/])

  const search = page.getByLabel('Search the marketplace')
  await search.fill('zeppelin')
  await expect(page.getByText('No results found')).toBeVisible()
  // The promise's resolve function serves as the route handler: the first matching request
  // resolves it with its Route and then hangs until continue is called. It is registered before
  // the text is filled in so that the request can't slip past, and times: 1 lets later requests
  // through.
  const heldRequest = new Promise<Route>((hold) =>
    page.route('**/rpc/storefront_products', hold, { times: 1 }),
  )
  await search.fill('baobab face')
  const question = await heldRequest
  // The message belonged to the previous word. It must go while the new question is still open, or
  // it would claim that nothing matches the new text.
  await expect(page.getByText('No results found')).toBeHidden()
  await question.continue()
  await page.getByRole('search').getByRole('link', { name: /30 ml/ }).click()
  await page.getByRole('navigation', { name: 'Variants' }).getByRole('link', { name: '60 ml' }).click()
  await expect(page.getByText('KES 3,150')).toBeVisible()
  await expect(page).toHaveTitle(/Baobab Face Oil \| .* · /)
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Increase quantity' }).click()
  // The two that were chosen, once.
  await page.getByRole('button', { name: 'Add to Bag' }).dblclick({ delay: 20 })
  // One increase makes the quantity 2. If both clicks of the double click counted, the button
  // would say 4. Two at KES 3,150 come to the KES 6,300 checked next.
  await page.getByRole('button', { name: 'Cart 2' }).click()
  await expect(page.getByRole('dialog', { name: 'Your Bag' })).toContainText('KES 6,300')
})

test('a list that fails to load says so and recovers', async ({ page }) => {
  // Aborts this request however often the page repeats it, until the routes are removed.
  await page.route('**/rpc/storefront_products', (route) => route.abort())
  await page.goto(onHost('shop', '/category/health-beauty'))
  await expect(page.getByText('Unable to load products')).toBeVisible()
  // Has to come before the click on Try Again, or the new attempt would be aborted as well.
  await page.unrouteAll()
  await page.getByRole('button', { name: 'Try Again' }).click()
  await expect(page.getByRole('article').filter({ hasText: 'Lemongrass Soap' })).toBeVisible()
})

test('a shopper on a phone filters in a sheet, and a product opens before the backend answers', async ({
  page,
}) => {
  const scripts: string[] = []
  // Collects the address of whatever the page requests, not just scripts. It listens before the
  // first navigation so that the initial load is included.
  page.on('request', (request) => scripts.push(request.url()))
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto(onHost('shop', '/products'))
  await page.getByRole('button', { name: 'Filters' }).click()
  await page.getByRole('dialog').getByLabel('Skincare').click()
  await page.getByRole('button', { name: /^Show \d+ Items/ }).click()
  await expect(page).toHaveURL(/category=Skincare/)

  await page.getByRole('contentinfo').getByRole('link', { name: 'All Products' }).click()
  // The link sits in the footer, far down a phone's page, so the heading is in view only if the
  // new list starts from its top.
  await expect(page.getByRole('heading', { name: 'Marketplace' })).toBeInViewport()
  // A handler that neither continues nor fulfils leaves the request pending for good. The button
  // to buy must therefore appear without that answer.
  await page.route('**/rpc/storefront_listings', () => undefined)
  await page.getByRole('article').first().getByRole('link').click()
  await expect(page.getByRole('button', { name: 'Add to Bag' })).toBeVisible()
  // Checked last, since this assertion doesn't wait: it covers what was requested during the whole
  // walk from list to product.
  expect(scripts.filter((url) => /main-router|surface-routes|use-auth|use-store-/.test(url))).toEqual([])
})

test('on a phone notices leave the cart and the way out of it free', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto(onHost('shop', '/search?q=kirinyaga'))
  await page.getByRole('article').first().getByRole('link').first().click()
  await page.getByRole('button', { name: 'Add to Bag' }).click()
  const notice = page.getByRole('region', { name: 'Notices' }).getByRole('listitem')
  const cart = page.getByRole('button', { name: /^Cart/ })
  // The lower edge in pixels from the top of the window, as y plus height.
  const bottomOf = async (control: Locator) => {
    const box = await control.boundingBox()
    return (box?.y ?? 0) + (box?.height ?? 0)
  }
  await expect(notice).toContainText('Added to cart')
  // Taken once the notice has its text. offsetTop ignores CSS transforms, so a notice that is
  // still sliding in gives the same number as one at rest.
  const top = await notice.evaluate((element: HTMLElement) => element.parentElement?.offsetTop ?? 0)
  expect(await bottomOf(cart)).toBeLessThanOrEqual(top)
  await cart.click()
  // The open cart's Close button is held to the same edge as the cart button was, so the notice
  // covers neither.
  expect(await bottomOf(page.getByRole('dialog').getByRole('button', { name: 'Close' }))).toBeLessThanOrEqual(
    top,
  )
})

test('on a phone price, variants and button fit one screen, and stay where they are as the variants load', async ({
  page,
}) => {
  // What a browser's own bars leave of a common phone.
  await page.setViewportSize({ width: 390, height: 664 })
  await page.goto(onHost('shop', '/search?q=kirinyaga'))
  const card = page.getByRole('article').first()
  await expect(card).toBeVisible()
  // Starts after the results are on screen and before the click, so that it is the product page
  // that has to wait for its answer.
  const answer = await holdRequests(page, '**/rpc/storefront_listings')
  await card.getByRole('link').first().click()
  const button = page.getByRole('button', { name: 'Add to Bag' })
  const variants = page.getByRole('navigation', { name: 'Variants' }).getByRole('link')
  // While the answer is held, the page knows just the one variant that the card led to.
  await expect(variants).toHaveCount(1)
  const before = await button.boundingBox()
  expect((before?.y ?? 0) + (before?.height ?? 0)).toBeLessThanOrEqual(664)
  answer()
  // Waiting for the number to change ensures that the other variants have been drawn before the
  // button is measured again. Position and size must both be equal.
  await expect(variants).not.toHaveCount(1)
  expect(await button.boundingBox()).toEqual(before)
})

test('the server sends the top of a product and of the home page, to be read before any script', async ({
  page,
  browser,
}) => {
  await page.goto(onHost('shop', '/search?q=kirinyaga'))
  const address = await page.getByRole('article').getByRole('link').first().getAttribute('href')
  // With scripts off, whatever this reader sees must be in the HTML that the server sent, and
  // links must work as plain navigation.
  const context = await browser.newContext({ javaScriptEnabled: false })
  const reader = await context.newPage()
  await reader.goto(onHost('shop', address ?? ''))
  await expect(reader.getByRole('heading', { name: 'Kirinyaga AA' })).toBeVisible()
  await expect(reader.getByText('KES 1,390')).toBeVisible()
  await reader.getByRole('link', { name: '1 kg / Whole bean' }).click()
  // The lookahead refuses the ending 45fcce49, so the address must carry a different one after the
  // product's name.
  await expect(reader).toHaveURL(/kirinyaga-aa-(?!45fcce49)/)
  await reader.goto(onHost('www'))
  await expect(reader.getByRole('heading', { name: 'Run your entire store.' })).toBeInViewport()
  await reader.goto(onHost('app'))
  // Unlike the home page, the app's host sends no heading to a reader without scripts.
  await expect(reader.getByRole('heading')).toHaveCount(0)
  await context.close()
})

test("a product's description keeps its formatting, and is plain text where it is cut short", async ({
  page,
}) => {
  const store = await openStore()
  const { product } = (await shelve(store, [{ name: 'Cruet', price: 900 }]))('Cruet')
  // The short form must lose the tags, turn &amp; into a plain ampersand and keep words apart.
  // Nothing separates the two list items in the markup, yet the text expected below reads "Glass
  // Cork" and not "GlassCork".
  const description =
    '<h2>For two</h2>\n<p>Salt &amp; <b>pepper</b></p>\n<ul><li>Glass</li><li>Cork</li></ul>'
  await store.client.from('products').update({ description }).eq('id', product).throwOnError()
  // The address needs the slug that the backend gave the product, so it is asked for and not built
  // from the name.
  const { data } = await store.client.rpc('storefront_listings', { p_product_ids: [product] })
  await page.goto(onHost('shop', `/product/${data?.[0]?.product_slug}`))
  await expect(page.getByText('For two Salt & pepper Glass Cork')).toBeVisible()
  await page.getByText('Description', { exact: true }).click()
  await expect(page.getByRole('heading', { name: 'For two' })).toBeVisible()
  await expect(page.getByRole('listitem').filter({ hasText: 'Cork' })).toBeVisible()
})

test("a store's page shows its collections under their banners, and does without them when they fail to load", async ({
  page,
}) => {
  const store = await openStore('Manda Pottery')
  // Two products, of which just the plate joins the collection, so the section can be told from
  // the store's full list.
  const shelf = await shelve(store, [
    { name: 'Jug', price: 900 },
    { name: 'Plate', price: 500 },
  ])
  const collection = await store.client
    .from('product_collections')
    .insert({
      store_id: store.id,
      name: 'For the table',
      description: 'Thrown by hand',
      image: '/placeholder-product.png',
      image_mobile: '/icon-192x192.png',
    })
    .select('id')
    .single()
    .throwOnError()
  // Membership is a separate call that needs the new collection's id, so it follows the insert.
  await store.client
    .rpc('set_collection_members', {
      p_store_id: store.id,
      p_collection_id: collection.data.id,
      p_product_ids: [shelf('Plate').product],
    })
    .throwOnError()
  const { data } = await store.client
    .from('stores')
    .select('store_code')
    .eq('id', store.id)
    .single()
    .throwOnError()

  await page.goto(onHost('shop', `/store/${data.store_code}`))
  const section = page.getByRole('region', { name: 'For the table' })
  await expect(section.getByRole('article')).toHaveText([/Plate/])
  // Merchants keep notes there.
  await expect(section.getByText('Thrown by hand')).toHaveCount(0)
  const banner = section.locator('picture img')
  // currentSrc is the image the browser picked from the picture's sources. It is empty until one
  // is picked, hence the polling. The origin is cut off to compare paths alone.
  const shown = () =>
    banner.evaluate((image: HTMLImageElement) => image.currentSrc.replace(location.origin, ''))
  await expect.poll(shown).toBe('/placeholder-product.png')
  await expectAccessible(page)
  // Resizing without a reload must be enough to switch from the wide image to the one for phones.
  await page.setViewportSize({ width: 390, height: 844 })
  await expect.poll(shown).toBe('/icon-192x192.png')

  await page.route('**/rpc/storefront_collections', (route) => route.abort())
  await page.reload()
  // Without collections the store still lists both products. The failure stays silent: no empty
  // section, and no button to try again.
  await expect(page.getByRole('article')).toHaveCount(2)
  await expect(section).toHaveCount(0)
  await expect(page.getByRole('button', { name: 'Try Again' })).toHaveCount(0)

  // Seen first while the store is open, so that its absence after the closure says something.
  await expect(page.getByText('Accepts orders 24/7')).toBeVisible()
  const closed = { online_store_status: 'closed', closure_message: 'Back on January 12' } as const
  await connect(keys().service).from('stores').update(closed).eq('id', store.id).throwOnError()
  await page.reload()
  await expect(page.getByText('Back on January 12')).toBeVisible()
  await expect(page.getByText('Accepts orders 24/7')).toHaveCount(0)

  // A deactivated store still answers at its old address, with a way to get help for people who
  // have ordered from it.
  await connect(keys().service).from('stores').update({ is_active: false }).eq('id', store.id).throwOnError()
  await page.reload()
  await expect(page.getByText(/If you have ordered from it, write to support@/)).toBeVisible()
})

test("turning a store's page shows the next products, not its collections again", async ({ page }) => {
  await page.goto(onHost('shop', `/store/${DEMO_STORE.code}`))
  await expect(page.getByRole('region', { name: 'Best Sellers' })).toBeVisible()
  await page.getByRole('navigation', { name: 'Pages' }).getByRole('button', { name: 'Next' }).click()
  // Items 101 to 200 are the second page of a hundred.
  await expect(page.getByText('Showing 101 to 200')).toBeVisible()
  // The exact name keeps out longer headings that contain the word. In view, it shows that the
  // reader lands at the product list.
  await expect(page.getByRole('heading', { name: 'Collection', exact: true })).toBeInViewport()
})
