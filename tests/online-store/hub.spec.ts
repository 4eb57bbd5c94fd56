/*
 * Drives the /ecommerce page in a real browser: putting products online, collections, prices,
 * delivery zones, opening hours and store settings. Most tests open their own store, prepare its
 * rows through that store's client, then sign in, so the page first loads with the data in place.
 * From there they act by role and label as a person would, and check the outcome on the page, in
 * the tables or through the delivery fee function. Some change a row behind the open page, to
 * prove that a save writes only what was edited there.
 */
import type { Page } from '@playwright/test'
import { expect, expectAccessible, type FreshStore, openStore, signIn, test } from '../support/fixtures.ts'
import { shelve } from '../support/shop.ts'

/**
 * Playwright matches names by substring unless told otherwise, so "Delete" would also find "Delete
 * collection", and a click on several matches fails.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const row = (page: Page, text: string) => page.getByRole('listitem').filter({ hasText: text })

/** As another window does, whose changes a save here must not undo. */
const changeElsewhere = (
  { client, id }: FreshStore,
  changes: { delivery_radius_meters?: number; online_store_status?: 'closed' },
) => client.from('stores').update(changes).eq('id', id).throwOnError()

test('products go online in bulk, are edited, and fill a collection in the order picked', async ({
  page,
}) => {
  const store = await openStore()
  await shelve(
    store,
    Object.entries({ Apron: 12, Bowl: 8, Cup: 5, Sample: 0 }).map(([name, price]) => ({ name, price })),
  )
  // Starts every product offline, so that the bulk action has something to change. The client
  // returns errors instead of throwing them, hence throwOnError: a failed setup stops the test
  // here and not at some later check.
  await store.client
    .from('products')
    .update({ is_online_enabled: false })
    .eq('store_id', store.id)
    .throwOnError()
  // As the product form names the only variant of a simple product.
  await store.client
    .from('product_variants')
    .update({ name: 'Default' })
    .eq('store_id', store.id)
    .throwOnError()
  await signIn(page, store, '/ecommerce')
  await page.getByLabel('Select All').click()
  await button(page, 'Enable Online').click()
  // Of the four selected, Sample is the one that fails: its price is 0, and switching it on by
  // itself gives the reason.
  await expect(page.getByText('Successfully enabled 3 products. 1 failed.')).toBeVisible()
  await row(page, 'Sample').getByRole('button', { name: 'Offline' }).click()
  await expect(page.getByText('Set a price first')).toBeVisible()

  await row(page, 'Apron').getByRole('button', { name: 'Edit Website Settings' }).click()
  await page.getByRole('tab', { name: 'SEO' }).click()
  // The field shows the product's name although no title is stored. The null seo_title expected
  // below proves that saving doesn't turn this shown value into a stored one.
  await expect(page.getByLabel('SEO Title')).toHaveValue('Apron')
  await page.getByRole('tab', { name: 'Basic Info' }).click()
  await page.getByRole('switch', { name: 'Featured Product' }).click()
  await page.getByRole('tab', { name: 'Website Content' }).click()
  // The empty entry between the commas is dropped and spaces are trimmed, leaving "summer" and
  // "sale".
  await page.getByLabel('Tags').fill('summer,, sale ')
  // Moves on to one more tab before saving, so edits made on tabs no longer in view must still be
  // part of the save.
  await page.getByRole('tab', { name: 'Reviews' }).click()
  await button(page, 'Save Changes').click()
  // Waits for the page to show the saved state. The query after it runs once, without retrying,
  // and could otherwise read the row too early.
  await expect(page.getByText('4 products · 1 featured')).toBeVisible()
  const saved = await store.client
    .from('products')
    .select('tags, online_price, seo_title')
    .eq('name', 'Apron')
  expect(saved.data).toEqual([{ tags: ['summer', 'sale'], online_price: null, seo_title: null }])
  await expectAccessible(page)

  await page.getByRole('tab', { name: 'Collections' }).click()
  await button(page, 'New Collection').click()
  await page.getByRole('dialog').getByLabel('Name').fill('Summer Sale, 20% off')
  await button(page, 'Create Collection').click()
  const collection = page.getByRole('row', { name: 'Summer Sale' })
  await collection.getByRole('button', { name: 'Manage products' }).click()
  // Cup is ticked before Apron, the reverse of their alphabetical order, so the final list can
  // tell picking order from sorting.
  await page.getByRole('checkbox', { name: 'Cup' }).check()
  await page.getByRole('checkbox', { name: 'Apron' }).check()
  await button(page, 'Save products').click()
  await collection.getByRole('button', { name: 'Delete collection' }).click()
  await button(page, 'Delete').click()
  await button(page, 'Restore').click()
  await collection.getByRole('button', { name: 'Manage products' }).click()
  // An array demands exactly these three items in this order: the two picked ones first, as picked
  // and kept through delete and restore, then Bowl, which wasn't picked. Sample is still offline
  // and must not be listed.
  await expect(page.getByRole('dialog').getByRole('listitem')).toHaveText([/Cup/, /Apron/, /Bowl/])
})

test('one online price for sizes of different prices is asked about, and the base price typed back is none', async ({
  page,
}) => {
  const store = await openStore()
  const { data: honey } = await store.client
    .rpc('create_product_with_variants', {
      p_store_id: store.id,
      p_product: { name: 'Honey' },
      p_variants: [
        { sku: 'H-250', name: '250 g', price: 790 },
        { sku: 'H-500', name: '500 g', price: 1400 },
      ],
    })
    .throwOnError()
  // Reads the stored value, not the one on screen. Callers must first wait for the form to close,
  // because toBe on the result doesn't retry.
  const onlinePrice = async () => {
    const { data } = await store.client
      .from('products')
      .select('online_price')
      .eq('id', honey.product_id)
      .single()
    return data?.online_price
  }
  await signIn(page, store, '/ecommerce')
  const price = page.getByLabel('Online Price')
  const type = async (amount: string) => {
    await row(page, '250 g').getByRole('button', { name: 'Edit Website Settings' }).click()
    await price.fill(amount)
    await button(page, 'Save Changes').click()
  }
  await type('750')
  // One price of 750 would cut the 500 g size from 1,400, so the question names that size and both
  // amounts.
  await expect(page.getByText('500 g: KSh 750.00 instead of KSh 1,400.00')).toBeVisible()
  await expectAccessible(page)
  await button(page, 'Back').click()
  // Going back must keep the typed amount, so that it can be corrected or saved again.
  await expect(price).toHaveValue('750')
  await button(page, 'Save Changes').click()
  await button(page, 'Use one price').click()
  await expect(price).toBeHidden()
  expect(await onlinePrice()).toBe(750)
  await type('790')
  await expect(price).toBeHidden()
  // 790 is the 250 g size's own price, so it is stored as 0, meaning no separate online price, and
  // no question has to be answered.
  expect(await onlinePrice()).toBe(0)
})

test('someone who may not change products is offered no switch for it', async ({ page }) => {
  await signIn(page, 'marketing', '/ecommerce')
  // Waits for a product first. The two checks below would pass at once on a page that hasn't
  // loaded its list yet.
  await expect(page.getByText('Acacia Honey').first()).toBeVisible()
  await expect(page.getByTitle('Disable Online')).toHaveCount(0)
  await expect(page.getByRole('link', { name: 'Add Product' })).toBeHidden()
})

test('a zone is drawn without tiles or place search, and tiers price the rest', async ({ page }) => {
  const store = await openStore()
  // Cuts off the map tiles and the place search. It has to be in place before signing in opens the
  // page that requests them.
  await page.route(/openstreetmap/, (route) => route.abort())
  await signIn(page, store, '/ecommerce?section=location')
  // As a map copies it.
  await page.getByLabel('Latitude').evaluate((field) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', '-1.286389, 36.817223')
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await expect(page.getByLabel('Longitude')).toHaveValue('36.817223')
  await page.getByRole('switch', { name: 'Allow In-Store Pickup' }).click()
  await page.getByRole('switch', { name: 'Allow Delivery' }).click()
  await expect(page.getByText('At least one fulfillment method must be enabled')).toBeVisible()
  // The page has already loaded the old radius. After the save it must show 9.0km, so the save may
  // neither write the old value back nor go on showing it.
  await changeElsewhere(store, { delivery_radius_meters: 9000 })
  await button(page, 'Save Location Settings').click()
  await expect(page.getByText('Location settings saved successfully')).toBeVisible()
  await expect(page.getByText('9.0km')).toBeVisible()

  // Both tiers keep the form's suggested range of 0 to 5,000 m. The first is created; the second
  // overlaps it and is refused, which leaves its dialog open to be cancelled.
  for (const name of ['Local', 'Again']) {
    await button(page, 'Add Tier').click()
    await page.getByLabel('Tier Name').fill(name)
    await button(page, 'Create Tier').click()
  }
  await expect(page.getByText('Overlaps with existing tier "Local" (0-5000m)')).toBeVisible()
  await button(page, 'Cancel').click()
  await expect(page.getByText(/range is 9\.0km, but your tiers end at 5\.0km: .*"Local"/i)).toBeVisible()

  await button(page, 'Add Zone').click()
  await page.getByLabel('Zone Name').fill('Centre')
  await button(page, 'Create Zone').click()
  await expect(page.getByText('Please draw a zone on the map')).toBeVisible()
  await page.getByLabel('Search for Geographic Area').fill('Westlands')
  await expect(page.getByText('Failed to search for places')).toBeVisible()
  const map = page.getByRole('region', { name: 'Zone map' })
  await map.getByTitle('Draw Polygons').click()
  // Click positions count from the map's top left corner, so half the size gives the centre, where
  // the store lies.
  const { width = 0, height = 0 } = (await map.boundingBox()) ?? {}
  // The first corner is where the store's popup was.
  for (const [x, y] of [
    [0, -70],
    [-70, 70],
    [70, 70],
  ] as const) {
    await map.click({ position: { x: width / 2 + x, y: height / 2 + y } })
  }
  // A triangle of 140 by 140 pixels, at 19.1 m each.
  await expect(page.getByText(/^Area: 3\.[56]\d km²$/)).toBeVisible()
  // Half of 140 by 140 is 9,800 square pixels, at 19.1 m each about 3.58 km². Clicking the first
  // corner again closes the triangle, and the running area goes away.
  await map.click({ position: { x: width / 2, y: height / 2 - 70 } })
  await expect(page.getByText(/^Area: /)).toBeHidden()
  await button(page, 'Create Zone').click()
  await expect(page.getByText('Delivery Zones (1)')).toBeVisible()
  await expect(page.getByText('Your store is inside your zone “Centre”')).toBeVisible()
  await expectAccessible(page)

  // Keeps the store's longitude and varies only the latitude, so a smaller number means a point
  // further south.
  const quote = async (user_lat: number) => {
    const point = { user_lat, user_lng: 36.817223 }
    return (
      await store.client.rpc('calculate_delivery_fee', { store_id_param: store.id, ...point, order_total: 1 })
    ).data
  }
  expect(await quote(-1.286389)).toMatchObject({ fee: 150, reason: 'Centre' })
  // About 3.7 km south of the store: outside the triangle, which reaches some 1.3 km that way, but
  // within the 5 km tier.
  expect(await quote(-1.32)).toMatchObject({ fee: 100, reason: 'Local' })

  // GeoJSON puts longitude first and repeats the first corner to close the ring. This box holds
  // the point at -1.32 but not the store at -1.286389.
  const corners = [
    [36.8, -1.33],
    [36.9, -1.33],
    [36.9, -1.31],
    [36.8, -1.31],
    [36.8, -1.33],
  ]
  const place = {
    name: 'Langata',
    display_name: 'Langata, Nairobi',
    geojson: { type: 'Polygon', coordinates: [corners] },
  }
  // Playwright tries the route added last first, so this answer wins over the abort above for
  // searches.
  await page.route(/\/search\?/, (route) => route.fulfill({ json: [place] }))
  await button(page, 'Edit zone').click()
  await page.getByLabel('Search for Geographic Area').fill('Langata')
  await page.getByRole('button', { name: 'Has boundary' }).click()
  // As another window does: the save leaves the new fee alone.
  await store.client
    .from('delivery_zones')
    .update({ delivery_fee: 170 })
    .eq('store_id', store.id)
    .throwOnError()
  await button(page, 'Update Zone').click()
  await expect(page.getByText('Zone updated successfully')).toBeVisible()
  // The same point was priced by the tier before. The reason shows that the zone took over the
  // place's shape and name, and 170 that the fee set elsewhere survived.
  expect(await quote(-1.32)).toMatchObject({ fee: 170, reason: 'Langata' })

  // Taken off the map and not drawn anew, the zone keeps its shape.
  await button(page, 'Edit zone').click()
  await map.getByTitle('Remove Layers').click()
  await map.locator('path.leaflet-interactive').click()
  await expect(map.locator('path.leaflet-interactive')).toHaveCount(0)
  await button(page, 'Update Zone').click()
  // Waits for the save to finish before asking for the quote, which is fetched only once.
  await expect(page.getByRole('dialog')).toBeHidden()
  expect(await quote(-1.32)).toMatchObject({ fee: 170, reason: 'Langata' })
})

test('a zone drawn past the date line holds the addresses there', async ({ page }) => {
  const store = await openStore()
  await page.route(/openstreetmap/, (route) => route.abort())
  await signIn(page, store, '/ecommerce?section=location')
  await button(page, 'Add Zone').click()
  await page.getByLabel('Zone Name').fill('Japan')
  const map = page.getByRole('region', { name: 'Zone map' })
  // From North America, the short way to Japan leads west.
  for (const _ of [1, 2, 3])
    await map.dragTo(map, { sourcePosition: { x: 80, y: 160 }, targetPosition: { x: 520, y: 160 } })
  // Three drags of 440 pixels to the right have moved the view 1,320 pixels west, across the date
  // line.
  await map.getByTitle('Draw Polygons').click()
  for (const [x, y] of [
    [200, 100],
    [450, 100],
    [450, 250],
    [200, 250],
    [200, 100],
  ] as const) {
    await map.click({ position: { x, y } })
  }
  await button(page, 'Create Zone').click()
  await expect(page.getByText('Delivery Zones (1)')).toBeVisible()
  // The address uses the ordinary longitude 145, while a map scrolled west may count the same
  // place as 145 - 360 = -215. The zone must match all the same.
  const point = { user_lat: 37, user_lng: 145, order_total: 1 }
  const { data } = await store.client.rpc('calculate_delivery_fee', { store_id_param: store.id, ...point })
  expect(data).toMatchObject({ reason: 'Japan', deliverable: true })
})

test('a first week is saved as it is shown, closed on all days', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/ecommerce?section=settings')
  await button(page, 'Save Hours').click()
  await expect(page.getByText('Operating hours saved successfully')).toBeVisible()
  const { data } = await store.client
    .from('store_operating_hours')
    .select('is_closed')
    .eq('store_id', store.id)
  // Nothing was touched before saving, so all seven days must be written as rows, not just edited
  // ones.
  expect(data).toEqual(Array(7).fill({ is_closed: true }))
})

test('a split shift, a closure and thresholds are saved', async ({ page }) => {
  const store = await openStore()
  await signIn(page, store, '/ecommerce?section=settings')
  await page.getByRole('switch', { name: 'Monday Is Open' }).click()
  // Monday now has two slots; last() below addresses the added one, leaving the first as
  // suggested.
  await button(page, 'Add Slot').click()
  await page.getByLabel('Monday opens').last().fill('18:00')
  await page.getByLabel('Monday closes').last().fill('22:00')
  // The question whether to leave is declined.
  await page.getByRole('tab', { name: 'Reviews' }).click()
  await button(page, 'Save Hours').click()
  await expect(page.getByText('Operating hours saved successfully')).toBeVisible()

  await button(page, 'Add Your First Exception').click()
  await page.getByRole('dialog').getByLabel('Date').fill('2025-12-25')
  await expect(page.getByRole('dialog')).toContainText('Nobody can order online on this day')
  await page.getByRole('dialog').getByRole('button', { name: 'Add Exception' }).click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await page.getByLabel('Small order threshold').fill('500')
  await page.getByLabel('Small order fee').fill('50')
  await page.getByRole('tab', { name: 'Reviews' }).click()
  await page.getByRole('link', { name: 'Reviews' }).click()
  // Set while the thresholds are still unsaved on the page, so the save below must store them
  // without reopening the store.
  await changeElsewhere(store, { online_store_status: 'closed' })
  await button(page, 'Save Settings').click()
  await expect(page.getByText('Store settings saved successfully')).toBeVisible()

  // Reloading drops the page's own state, so the checks that follow see only what was stored.
  await page.reload()
  await expect(page.getByLabel('Store Status')).toHaveValue('closed')
  await expect(page.getByLabel('Monday opens').last()).toHaveValue('18:00')
  await expect(page.getByText('Thu, December 25, 2025')).toBeVisible()
  await expect(page.getByText(/Orders under .*500.00 will incur a .*50.00 small order fee/)).toBeVisible()
  await expectAccessible(page)

  for (const name of ['Messages', 'Reviews']) {
    await page.getByRole('tab', { name }).click()
    await expect(page.getByRole('tabpanel', { name })).toContainText(/No /)
  }
  await page.getByRole('tab', { name: 'Store Settings' }).click()
  // Takes the shop's public address from the page, to see at the end that the closed status
  // reaches customers too.
  const address = await page.getByRole('link', { name: /\/store\// }).getAttribute('href')
  await page.goto('/ecommerce?section=orders')
  await expect(page).toHaveURL(/\/orders$/)
  await page.goto(address ?? '')
  await expect(page.getByText('This store is temporarily closed')).toBeVisible()
})
