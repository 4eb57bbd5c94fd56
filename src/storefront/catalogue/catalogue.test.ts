/*
 * Runs the storefront's product and store services against a real test database that is filled
 * with plain SQL. The setup opens one seller in Nairobi and one in Mombasa, whose three products
 * have four variants between them, and the expected lists follow from their prices, stock and
 * coordinates. The tests share these rows and run in order, so a test that adds or changes
 * something often undoes it before its assertions, which keeps a failure from spoiling the tests
 * after it. A few tests go further and render a component to static markup, or call the backend
 * client directly to check what a visitor is refused.
 */
import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { openShop } from '../../../backend/testing/shops.ts'
import type { MarketplaceProductFilters } from './product-service.ts'

let backend: TestBackend
/**
 * Only the types are imported up here. The services themselves are loaded in beforeAll, once the
 * backend is open.
 */
let products: typeof import('./product-service.ts').marketplaceProductService
let stores: typeof import('../stores/store-service.ts').marketplaceStoreService
let nairobi: string
let mombasa: string
let kettle: string

/**
 * A point about 4.4 km from the Mombasa store, so a radius of 1000 m misses the store and one of
 * 5000 m would reach it.
 */
const NEAR_MOMBASA = { userLatitude: -4.043477, userLongitude: 39.668206 }
/**
 * Resolves to the rows of the statement, so callers destructure the first one. The row type names
 * only the id, even where a query selects other columns.
 */
const run = (sql: string, ...values: unknown[]) => backend.database.query<{ id: string }>(sql, values)
/**
 * Despite its name this gives the SKUs of the listed variants, in the order of the listing.
 */
const names = async (filters?: MarketplaceProductFilters) =>
  (await products.getAllProducts(filters)).products.map((row) => row.sku)

/**
 * The store code is the city in capitals, while tests look it up in small letters too. Every
 * seller gets the same two category names, so counts by category have to merge rows of different
 * stores.
 */
async function openSeller(city: string, latitude: number, longitude: number) {
  const { id } = await openShop(backend, city)
  await run(
    `update stores set currency = 'KES', city = $2, store_code = upper($2), latitude = $3, longitude = $4 where id = $1`,
    id,
    city,
    latitude,
    longitude,
  )
  await run(`insert into categories (store_id, name) values ($1, 'Kitchen'), ($1, 'Books')`, id)
  return id
}

/** Variants are [SKU, price, stock]; the first is the default. */
async function list(store: string, name: string, category: string, ...variants: [string, number, number][]) {
  // The row is selected from the category, so the category must already exist in this store; with
  // an unknown name no product is inserted. The brand is derived from the name: Kettle is sold
  // under 'Kettle Co'.
  const [product] = await run(
    `insert into products (store_id, name, brand, category_id)
     select $1, $2, $2 || ' Co', id from categories where store_id = $1 and name = $3 returning id`,
    store,
    name,
    category,
  )
  // Inserted one after another, so that the first is the default. The SKU doubles as the variant's
  // name, and the stock row takes its variant id from the insert in the same statement.
  for (const [n, [sku, price, stock]] of variants.entries())
    await run(
      `with v as (insert into product_variants (store_id, product_id, sku, name, price, cost_price, is_default)
         values ($1, $2, $3, $3, $4, 7, $5) returning id)
       insert into inventory_tracking (store_id, variant_id, stock) select $1, id, $6 from v`,
      store,
      product?.id,
      sku,
      price,
      n === 0,
      stock,
    )
  return product?.id ?? ''
}

beforeAll(async () => {
  // The backend has to be open before the service modules are loaded, so these imports can't move
  // to the top of the file.
  backend = await openTestApp()
  products = (await import('./product-service.ts')).marketplaceProductService
  stores = (await import('../stores/store-service.ts')).marketplaceStoreService
  nairobi = await openSeller('Nairobi', -1.2998, 36.7765)
  mombasa = await openSeller('Mombasa', -4.03412, 39.70671)
  // By price the catalogue runs ATLAS 300, BOWL 800, SMALL 1000, LARGE 1500. ATLAS has no stock,
  // which makes it the one to vanish wherever only available goods count.
  kettle = await list(nairobi, 'Kettle', 'Kitchen', ['SMALL', 1000, 3], ['LARGE', 1500, 2])
  await list(nairobi, 'Atlas', 'Books', ['ATLAS', 300, 0])
  await list(mombasa, "Cook's Bowl", 'Kitchen', ['BOWL', 800, 5])
})
afterAll(() => backend.close())

// Limit 2 with offset 1 skips ATLAS and gives BOWL and SMALL. A lone % must match nothing, since
// it is text and not a wildcard, and the quotes in the injection row must stay text as well. A
// position without a radius still leaves out Nairobi, so a limit on distance applies by default.
test.each<[MarketplaceProductFilters, string[]]>([
  [{}, ['ATLAS', 'BOWL', 'SMALL', 'LARGE']],
  [{ limit: 2, offset: 1 }, ['BOWL', 'SMALL']],
  [{ sortBy: 'name_desc' }, ['SMALL', 'LARGE', 'BOWL', 'ATLAS']],
  [{ categories: ['Kitchen'] }, ['BOWL', 'SMALL', 'LARGE']],
  [{ categories: ['Nothing'] }, []],
  [{ inStockOnly: true, maxPrice: 1000 }, ['BOWL', 'SMALL']],
  [{ brands: ["Cook's Bowl Co"] }, ['BOWL']],
  [{ query: " (cook's) " }, ['BOWL']],
  [{ query: '%' }, []],
  [{ query: "' or true --", condition: "new' or '1'='1" }, []],
  [NEAR_MOMBASA, ['BOWL']],
  [{ ...NEAR_MOMBASA, radiusMeters: 1000 }, []],
])('a visitor who asks for %j gets %j', async (filters, expected) => {
  // The row's filters are spread last, so its own sortBy replaces price_asc.
  expect(await names({ sortBy: 'price_asc', ...filters })).toEqual(expected)
})

// The visitor is about 4430 m away, so a radius of 4000 m ends delivery although the store is
// still listed nearby. The polygon then brings it back with the radius unchanged, so either one is
// enough. Its corners are written longitude first, and it holds the visitor at 39.668 but not the
// store at 39.707: the visitor's point is what counts.
test('only stores whose radius or zone reaches the visitor count as delivering', async () => {
  const delivered = () => names({ ...NEAR_MOMBASA, deliveryOnly: true })
  expect(await delivered()).toEqual(['BOWL'])
  await run('update stores set delivery_radius_meters = 4000 where id = $1', mombasa)
  expect(await delivered()).toEqual([])
  expect(await names(NEAR_MOMBASA)).toEqual(['BOWL'])
  await run(
    `insert into delivery_zones (store_id, zone_name, zone_polygon, delivery_fee)
     values ($1, 'Island', to_jsonb('POLYGON((39.6 -4.1, 39.7 -4.1, 39.7 -4, 39.6 -4, 39.6 -4.1))'::text), 100)`,
    mombasa,
  )
  expect(await delivered()).toEqual(['BOWL'])
})

// An offset past the end gives no rows but still the full total. Kitchen counts 3 because SMALL,
// LARGE and BOWL are counted as variants, across both stores.
test('counts and facets span stores and pages', async () => {
  expect(await products.getAllProducts({ offset: 50 })).toEqual({
    products: [],
    total: 4,
    hasMore: false,
    is_partial: false,
  })
  expect(await products.getAvailableCategories()).toMatchObject([
    { category_name: 'Kitchen', product_count: 3 },
    { category_name: 'Books', product_count: 1 },
  ])
  expect(await products.getAvailableBrands({ categories: ['Books'] })).toEqual([
    { brand: 'Atlas Co', product_count: 1 },
  ])
  // The lowest price would be 300, but ATLAS is sold out.
  expect(await products.getPriceRange({ inStockOnly: true })).toEqual({ min: 800, max: 1500 })
  // There are four category rows, two in each store, but the same name counts once.
  expect(await products.getMarketplaceStats()).toMatchObject({
    totalStores: 2,
    totalCategories: 2,
    inStockProducts: 3,
  })
})

test('what is in a category that its store has switched off is neither listed, found nor sold', async () => {
  // The product id is fetched while the category is still on, as the search can't find it
  // afterwards.
  const [atlas] = (await products.getAllProducts({ query: 'Atlas' })).products
  const offered = async () => [
    await names({ sortBy: 'price_asc' }),
    (await products.getAvailableCategories()).map((row) => row.category_name),
    await names({ query: 'Atlas' }),
    (await products.getProductById(atlas?.product_id ?? ''))?.sku,
  ]
  await run(`update categories set active = false where store_id = $1 and name = 'Books'`, nairobi)
  // The results are kept and the category switched on again before anything is asserted. The
  // second call of offered then proves that the product comes back in all four places.
  const off = await offered()
  await run('update categories set active = true where store_id = $1', nairobi)
  expect(off).toEqual([['BOWL', 'SMALL', 'LARGE'], ['Kitchen'], [], undefined])
  expect(await offered()).toEqual([
    ['ATLAS', 'BOWL', 'SMALL', 'LARGE'],
    ['Kitchen', 'Books'],
    ['ATLAS'],
    'ATLAS',
  ])
})

test("the picks of a store's Featured collection are featured, in their order and before the marked ones", async () => {
  const featured = async () => (await products.getFeaturedProducts()).map((row) => row.sku)
  // Globe is the newest and cheapest product and is not marked as featured, so only the collection
  // can put it first.
  const globe = await list(nairobi, 'Globe', 'Books', ['GLOBE', 90, 1])
  await run(`update products set featured = true where store_id = $1`, mombasa)
  // unnest and generate_series advance together, which gives Globe place 0 and the kettle place 1.
  // The series has two numbers, so it fits exactly two picks.
  await run(
    `with collection as (
       insert into product_collections (store_id, name, collection_type) values ($1, 'Picks', 'featured_collections') returning *)
     insert into product_collection_items (store_id, collection_id, product_id, sort_order)
     select store_id, id, unnest($2::uuid[]), generate_series(0, 1) from collection`,
    nairobi,
    [globe, kettle],
  )
  // A pick is represented by its default variant, so SMALL takes the kettle's place. LARGE comes
  // only after BOWL, which is there because its product is marked.
  expect(await featured()).toEqual(['GLOBE', 'SMALL', 'BOWL', 'LARGE'])
  await run(`update product_collections set show_on_homepage = false where store_id = $1`, nairobi)
  // Without the collection on the homepage just the marked product is left. The lines after this
  // take Globe and the marks away again for the tests that follow.
  expect(await featured()).toEqual(['BOWL'])
  await run('update products set deleted_at = now() where id = $1', globe)
  await run('update products set featured = false')
})

test("a store's page has the collections that are switched on, with what is on sale of them", async () => {
  const { backendClient } = await import('@/foundation/backend/backend-client')
  // Turns each section into its name followed by its SKUs, for easy comparison. Every collection
  // made below has the staff note as its description, so the first check fails if a description
  // ever reaches the shop.
  async function sections(store: string) {
    const { data } = await backendClient.rpc('storefront_collections', { p_store_id: store }).throwOnError()
    expect(JSON.stringify(data)).not.toContain('a note for staff')
    return data.map(({ name, products }) => [name, ...products.map(({ sku }) => sku)])
  }
  const store = await openSeller('Kisumu', 0, 0)
  await run(`insert into categories (store_id, name) values ($1, 'Lake')`, store)
  const goods: string[] = []
  // Fourteen products with two variants each, of which the last, N13, is taken off sale. A section
  // should show a product once, by its default variant, so no SKU ending in L is expected.
  for (const n of Array(14).keys())
    goods.push(await list(store, `Net ${n}`, 'Lake', [`N${n}`, 100, 1], [`N${n}L`, 200, 1]))
  await run('update products set is_online_enabled = false where id = $1', goods[13])
  // The extra values become a product_collections row in which columns not given are null, hence
  // the coalesce that switches a collection on unless told otherwise. The place of a product in
  // the array becomes its sort order, and clock_timestamp gives each collection its own time of
  // creation.
  const collect = (name: string, members: (string | undefined)[], values: object = {}) =>
    run(
      `with c as (
         insert into product_collections
           (store_id, name, description, created_at, show_on_homepage, is_active, deleted_at, rules)
         select $1, $2, 'a note for staff', clock_timestamp(), coalesce(show_on_homepage, true), coalesce(is_active, true), deleted_at, rules
         from jsonb_populate_record(null::product_collections, $4) returning *)
       insert into product_collection_items (store_id, collection_id, product_id, sort_order)
       select store_id, c.id, m.id, place from c, unnest($3::uuid[]) with ordinality m (id, place)`,
      store,
      name,
      members,
      values,
    )
  // N13 is off sale, so Picks keeps only N2 and N0, in the order picked. 'Off sale' has nothing
  // left to show and must disappear as a whole, heading included.
  await collect('Picks', [goods[13], goods[2], goods[0]])
  await collect('Off sale', [goods[13]])
  await collect('Hidden', goods, { show_on_homepage: false })
  await collect('Inactive', goods, { is_active: false })
  await collect('Deleted', goods, { deleted_at: '2026-01-01' })
  // It has no members: its products come from the rule for the newest.
  await collect('Latest', [], { rules: { type: 'auto', auto_kind: 'newest' } })
  // Thirteen products are on sale but a section stops at twelve. The slice has twelve entries and
  // gives N12 down to N1, so the oldest, N0, drops out.
  const latest = goods.slice(1, 13).map((_, n) => `N${12 - n}`)
  expect(await sections(store)).toEqual([
    ['Picks', 'N2', 'N0'],
    ['Latest', ...latest],
  ])
  // Picks, Latest and these five would make seven sections. The page stops at six, so 'More 4' is
  // missing.
  for (const n of Array(5).keys()) await collect(`More ${n}`, goods)
  expect((await sections(store)).map(([name]) => name)).toEqual([
    'Picks',
    'Latest',
    'More 0',
    'More 1',
    'More 2',
    'More 3',
  ])
  // This store stays switched off for the rest of the run, which keeps its products out of the
  // lists and counts of later tests.
  await run('update stores set online_store_enabled = false where id = $1', store)
  expect(await sections(store)).toEqual([])
})

test('a product id means its default variant, and each variant has its slug', async () => {
  const [small, large] = await products.getProductVariants(kettle)
  expect(await products.getProductById(kettle)).toEqual(small)
  expect(await products.getProductBySlug(large?.product_slug ?? '')).toMatchObject({ sku: 'LARGE' })
  // A bare product id is not a slug, although getProductById accepts it.
  expect(await products.getProductBySlug(kettle)).toBeNull()
  // The name in front is misspelt on purpose. The first eight characters of the variant id are
  // enough to find the variant, so a link survives a change of name.
  const oldName = `kettel-${large?.variant_id.slice(0, 8)}`
  expect(await products.getProductBySlug(oldName)).toMatchObject({ sku: 'LARGE' })
  const [bowl] = (await products.getAllProducts({ storeId: mombasa })).products
  // Five characters of the product id are accepted too, but then the name has to fit: the same
  // ending finds the bowl behind 'cooks-bowl' and nothing behind 'kettle'.
  const linkEnd = bowl?.product_id.slice(0, 5)
  expect(await products.getProductBySlug(`cooks-bowl-${linkEnd}`)).toMatchObject({ sku: 'BOWL' })
  expect(await products.getProductBySlug(`kettle-${linkEnd}`)).toBeNull()
  // The bowl is in the Kitchen category of the other store. The kettle's own second variant is not
  // offered as related.
  expect(await products.getRelatedProducts(kettle)).toMatchObject([{ sku: 'BOWL' }])
  // The product id stands for SMALL, which has 3 in stock; the 2 of LARGE are not added.
  expect(await products.checkAvailability(kettle, 5)).toEqual({
    available: false,
    stock: 3,
    message: 'Only 3 items available',
  })
})

test('an old product that is put online now is the newest arrival, one that was hidden for a while is not', async () => {
  const setOnline = (id: string, online: boolean) =>
    run('update products set is_online_enabled = $2 where id = $1', id, online)
  const globe = await list(nairobi, 'Globe', 'Books', ['GLOBE', 90, 1])
  // Made the oldest by its creation date, so only the moment it goes online can put it first.
  await run(`update products set created_at = '2020-01-01', is_online_enabled = false where id = $1`, globe)
  // The kettle has no entry left here either, and yet hiding and showing it must not turn it into
  // a new arrival.
  await run('delete from app.first_online')
  await setOnline(globe, true)
  await setOnline(kettle, false)
  await setOnline(kettle, true)
  const arrivals = (await products.getNewArrivals()).map((row) => row.sku)
  await run('update products set deleted_at = now() where id = $1', globe)
  // The kettle keeps its place behind BOWL, which was created after it. ATLAS is missing because
  // it is sold out.
  expect(arrivals).toEqual(['GLOBE', 'BOWL', 'SMALL', 'LARGE'])
})

// The default has stock 0, so the product has to be represented by its second variant. With a
// limit of 2, that variant must also take the first place and not be cut off.
test('a new product whose default variant is sold out is the newest arrival by another', async () => {
  const globe = await list(nairobi, 'Globe', 'Books', ['SMALL GLOBE', 90, 0], ['GLOBE', 120, 1])
  const arrivals = (await products.getNewArrivals(2)).map((row) => row.sku)
  await run('update products set deleted_at = now() where id = $1', globe)
  expect(arrivals).toEqual(['GLOBE', 'BOWL'])
})

// Half off applies to Nairobi alone: LARGE falls from 1500 to 750 and SMALL from 1000 to 500,
// while BOWL stays at 800. Sorted by the undiscounted price, LARGE would come first and BOWL last.
// ATLAS, now 150, is below the minimum.
test('a pricing rule decides the price shown, the price filter and the order', async () => {
  await run(
    `insert into pricing_rules (store_id, name, rule_type, discount_value, applies_to, is_active)
     values ($1, 'Half', 'percentage', 50, 'all', true)`,
    nairobi,
  )
  const matchingNames = await names({ minPrice: 400, sortBy: 'price_desc' })
  const shown = await products.getProductById(kettle)
  await run('delete from pricing_rules')
  expect(matchingNames).toEqual(['BOWL', 'LARGE', 'SMALL'])
  expect(shown).toMatchObject({ online_price: 1000, final_price: 500, discount_percentage: 50 })
})

// The store sells in KES, so a rule limited to USD must leave the kettle at 1000 and one for KES
// halve it to 500. The listing and the current offer are compared side by side, because a shopper
// must not see one price and be charged another.
test.each([
  ['USD', 1000],
  ['KES', 500],
])('a rule for orders in %s is shown only where the checkout applies it', async (currency, price) => {
  const { getCurrentOffers } = await import('../account/guest-list')
  await run(
    `insert into pricing_rules (store_id, name, rule_type, discount_value, applies_to, is_active, currency_code)
     values ($1, 'Half', 'percentage', 50, 'all', true, $2)`,
    nairobi,
    currency,
  )
  const shown = await products.getProductById(kettle)
  const charged = await getCurrentOffers([{ productId: kettle }])
  await run('delete from pricing_rules')
  expect([shown?.final_price, charged[0]?.final_price]).toEqual([price, price])
})

// Each row names a column, the value that hides the store and the value that restores it. Any one
// of them has to be enough on its own.
test.each([
  ['is_active', false, true],
  ['online_store_enabled', false, true],
  ['marketplace_status', 'suspended', null],
  ['marketplace_status', 'pending_approval', null],
  ['listing_status', 'pending', null],
])('a store with %s = %s is nowhere to be found', async (column, off, on) => {
  // A column name can't be a bound parameter, so it is put into the SQL as text. It comes only
  // from the table above; the value is still bound.
  await run(`update stores set ${column} = $2 where id = $1`, nairobi, off)
  const found = [
    await names(),
    await products.getProductById(kettle),
    await stores.getStoreByCode('nairobi'),
    await stores.getAvailableCities(),
  ]
  await run(`update stores set ${column} = $2 where id = $1`, nairobi, on)
  // Every way in is closed at once: the listing, the product by its id, the store by its code and
  // the list of cities.
  expect(found).toEqual([['BOWL'], null, null, ['Mombasa']])
})

test('a rejected product is off sale until a later submission is approved', async () => {
  // Each review is dated an hour later than the one before, by the number of reviews so far: the
  // first now, the second in one hour, the third in two. That keeps the order of submissions
  // clear.
  const review = (status: string) =>
    run(
      `with r as (insert into merchant_listing_reviews (merchant_store_id, status, submitted_at)
         select $1, $3, now() + count(*) * interval '1 hour' from merchant_listing_reviews returning id)
       insert into merchant_listing_items (review_id, product_id, status) select id, $2, $3 from r`,
      nairobi,
      kettle,
      status,
    )
  await review('rejected')
  // A new submission that is still waiting doesn't lift the rejection; only the approval does. It
  // also leaves the kettle on sale for the tests that follow.
  await review('pending')
  expect(await products.getProductById(kettle)).toBeNull()
  await review('approved')
  expect(await products.getProductById(kettle)).not.toBeNull()
})

test('a name with commas and brackets is found as it is written', async () => {
  // Matches on the old value, so renaming back needs only the two names swapped. The table and
  // column names are literals from this test.
  const rename = (table: string, column: string, from: string, to: string) =>
    run(`update ${table} set ${column} = $2 where ${column} = $1`, from, to)
  await rename('products', 'name', 'Atlas', 'Atlas, Large (2026)')
  await rename('stores', 'store_name', 'Nairobi', 'Duka (Westlands)')
  expect(await names({ query: 'Atlas, Large (2026)' })).toEqual(['ATLAS'])
  // The bracket is never closed here, which must be as harmless as any other character.
  expect((await stores.searchStores('Duka (West')).total).toBe(1)
  await rename('products', 'name', 'Atlas, Large (2026)', 'Atlas')
  await rename('stores', 'store_name', 'Duka (Westlands)', 'Nairobi')
})

// 'Stove' is found inside a tag and in other letter case, and '2 l +' shows that the plus sign is
// ordinary text. The word 'table' occurs only as a tag, so it must find nothing.
test('a search finds the words of a formatted description, not its tags', async () => {
  const describe = (html: string | null) =>
    run('update products set description = $2 where id = $1', kettle, html)
  await describe(
    '<p>For the <strong>stove</strong></p><table><tbody><tr><td>2 l + lid</td></tr></tbody></table>',
  )
  expect(await names({ query: 'Stove' })).toEqual(['SMALL', 'LARGE'])
  expect(await names({ query: '2 l +' })).toEqual(['SMALL', 'LARGE'])
  expect(await names({ query: 'table' })).toEqual([])
  await describe(null)
})

test('the directory finds stores by distance, text and slug', async () => {
  const near = await stores.getAllStores({ ...NEAR_MOMBASA, hasProducts: true })
  // The store is at -4.03412, but visitors get its latitude rounded to three decimals.
  expect(near.stores).toMatchObject([{ id: mombasa, product_count: 1, latitude: -4.034 }])
  // A precision of -2 allows the distance to be off by less than 50 metres.
  expect(near.stores[0]?.distance_meters).toBeCloseTo(4430, -2)
  expect((await stores.searchStores('NAIR')).total).toBe(1)
  // Mombasa has a Books category as well, but no product in it.
  expect(await stores.getStoresByCategory('Books')).toMatchObject([{ id: nairobi }])
  // The count is of variants and includes the sold-out one: SMALL, LARGE and ATLAS.
  expect(await stores.getStoreBySlug('main-street-nairobi')).toMatchObject({ id: nairobi, product_count: 3 })
  expect(await stores.getStoreByCode('%')).toBeNull()
})

test('shoppers read what is published of a product on sale, and the custom fields marked for them', async () => {
  const { QueryClient, QueryClientProvider } = await import('@tanstack/react-query')
  const { ProductDetails } = await import('./product/product-details')
  const { specificationsQuery } = await import('./product-service')
  const product = await products.getProductById(kettle)
  if (!product) throw new Error('The kettle is not on sale')
  const variant = product.variant_id
  // The same variant gets one published specification and one draft. Whatever must stay hidden in
  // this test has the value 'Secret', so a leak would show up as an extra row.
  for (const [status, value] of [
    ['published', 'Whistling'],
    ['draft', 'Secret'],
  ])
    await run(
      `with t as (insert into specification_templates (store_id, name, category_id)
         select $1, $3, category_id from products where id = $5 returning id),
       f as (insert into specification_fields (store_id, template_id, field_name, field_label, field_type)
         select $1, id, 'lid_type', 'Lid type', 'text' from t returning template_id)
       select app.write_specification($1, $2, template_id, jsonb_build_object('lid_type', $4::text), $3) from f`,
      nairobi,
      variant,
      status,
      value,
      kettle,
    )
  // The optional last entry changes the defaults of a field, which is otherwise public and active.
  // The three fields holding 'Secret' are kept back for different reasons: not public, not active,
  // and belonging to customers.
  const fields: [kind: string, label: string, type: string, value: unknown, change?: object][] = [
    ['products', 'pH value', 'number', '7', { unit_type: 'pH' }],
    ['products', 'Organic', 'boolean', 'true', { unit_type: 'kg' }],
    ['products', 'Made', 'date', '2026-03-01'],
    ['products', 'Colours', 'multiselect', ['Red', 'Blue']],
    ['products', 'Size', 'dimensions', { width: 10, height: 5 }, { unit_type: 'cm' }],
    ['product_variants', 'Pack', 'text', 'Box'],
    ['products', 'Supplier', 'text', 'Secret', { is_public: false }],
    ['products', 'Retired', 'text', 'Secret', { is_active: false }],
    ['customers', 'Birthday', 'text', 'Secret'],
  ]
  // The index becomes the display order, so the rows are expected in the order of the table. The
  // customer field is stored under the kettle's id too, which leaves its entity type as the only
  // thing that keeps it off the page.
  for (const [n, [kind, label, type, value, change]] of fields.entries())
    await run(
      `with d as (insert into custom_field_definitions
         (store_id, owner_scope, entity_type, field_name, field_label, field_type, display_order, is_public, is_active, unit_type)
         values ($1, 'store', $2, $4, $4, $5, $7, coalesce(($8::jsonb ->> 'is_public')::boolean, true),
           coalesce(($8::jsonb ->> 'is_active')::boolean, true), $8::jsonb ->> 'unit_type'))
       insert into custom_field_values (store_id, entity_type, entity_id, field_name, value_json)
       values ($1, $2, $3, $4, $6)`,
      nairobi,
      kind,
      kind === 'product_variants' ? variant : kettle,
      label,
      type,
      JSON.stringify(value),
      n,
      JSON.stringify(change ?? {}),
    )

  const client = new QueryClient()
  // Static rendering runs no effects, so the component can't fetch for itself. The query has to be
  // in the cache before the page is drawn.
  await client.fetchQuery(specificationsQuery(variant))
  const page = createElement(QueryClientProvider, { client }, createElement(ProductDetails, { product }))
  const rows = renderToStaticMarkup(page).matchAll(/<dt[^>]*>(.*?)<\/dt><dd[^>]*>(.*?)<\/dd>/g)
  // The first three rows are other details of the product and are skipped. A number gets its unit,
  // as in '7 pH', but a yes-or-no field shows none although 'kg' is set on it.
  expect([...rows].slice(3).map(([, label, value]) => [label, value])).toEqual([
    ['Lid Type', 'Whistling'],
    ['pH value', '7 pH'],
    ['Organic', 'Yes'],
    ['Made', 'Mar 1, 2026'],
    ['Colours', 'Red, Blue'],
    ['Size', 'width 10, height 5 cm'],
    ['Pack', 'Box'],
  ])

  await run('update products set is_online_enabled = false where id = $1', kettle)
  // With staleTime 0 the cached answer is passed over and the database asked again. The
  // specification must be gone as soon as the product is off sale.
  const offSale = await client.fetchQuery({ ...specificationsQuery(variant), staleTime: 0 })
  await run('update products set is_online_enabled = true where id = $1', kettle)
  expect(offSale).toBeNull()
})

test('a store is shown by the icon of its logo, else by the logo', async () => {
  // Both stores get the same logo, but only Nairobi has an icon. The dark variant of Mombasa must
  // not be taken for one.
  await run(`update stores set logo_url = '/logo.png' where id = any ($1)`, [nairobi, mombasa])
  await run(
    `insert into store_logo_variants (store_id, variant, url)
     values ($1, 'icon', '/icon.png'), ($2, 'dark_bg', '/dark.png')`,
    nairobi,
    mombasa,
  )
  expect(await stores.getStoreByCode('nairobi')).toMatchObject({ logo_url: '/icon.png' })
  expect(await stores.getStoreByCode('mombasa')).toMatchObject({ logo_url: '/logo.png' })
})

test("one seller's impossible zone or point does not fail the directory, and the town still finds them", async () => {
  await run(`update stores set timezone = 'Mars/Olympus', latitude = 900 where id = $1`, nairobi)
  // The last radius is longer than the greatest distance between two points on Earth. It rules out
  // no real place, so Nairobi, whose latitude of 900 is no place at all, has to be found by its
  // town.
  const searches = [{}, NEAR_MOMBASA, { ...NEAR_MOMBASA, city: 'nairobi', radiusMeters: 20_100_000 }]
  const totals = []
  for (const search of searches) totals.push((await stores.getAllStores(search)).total)
  await run('update stores set timezone = null, latitude = -1.2998 where id = $1', nairobi)
  // Without a position both stores are listed. Near Mombasa the impossible point is left out
  // without failing the search.
  expect(totals).toEqual([2, 1, 1])
})

test('visitors get no private columns and cannot query the catalogue freely', async () => {
  const answers = JSON.stringify([await products.getAllProducts(), await stores.getAllStores()])
  // The whole answer is searched as text, so the names of columns count as well as their values.
  expect(answers).not.toMatch(/cost|owner|token|stripe|settings/)
  const { backendClient } = await import('@/foundation/backend/backend-client')
  expect((await backendClient.from('marketplace_products_view').select()).error).not.toBeNull()
  // One more than the hundred ids a call may ask for; 22023 is PostgreSQL's code for an invalid
  // parameter value.
  const tooMany = await backendClient.rpc('storefront_listings', { p_product_ids: Array(101).fill(kettle) })
  expect(tooMany.error?.code).toBe('22023')
  // A single value of 10,000 characters is refused just like a long list would be, in filters and
  // in the lookup by code alike.
  const long = 'x'.repeat(10_000)
  await expect(products.getAllProducts({ brands: [long] })).rejects.toThrow('Too many filters')
  await expect(products.getAvailableBrands({ categories: [long] })).rejects.toThrow('Too many filters')
  await expect(stores.getStoreByCode(long)).rejects.toThrow('Too many filters')
})

// With no settings a store takes no returns. In the last row the window of 30 days outweighs the
// switch that is off, so returns are accepted.
test.each([
  [{}, { accepts_returns: false, returns_window_days: null }],
  [{ returns_enabled: true }, { accepts_returns: true, returns_window_days: null }],
  [
    { returns_enabled: false, returns_window_days: 30 },
    { accepts_returns: true, returns_window_days: 30 },
  ],
])("a listing states its store's terms of return: %j", async (settings, terms) => {
  await run('update stores set settings = $2::text::jsonb where id = $1', mombasa, JSON.stringify(settings))
  expect((await products.getAllProducts({ storeId: mombasa })).products).toMatchObject([terms])
})

// A store closed by hand is still found by its code, unlike one whose online store is disabled, so
// its page can give the reason. If it were not found, the null would fail the assertion as well.
test('the page of a store that was closed by hand says why', async () => {
  const { StoreFacts } = await import('../stores/store-facts')
  const { id } = await openShop(backend, 'Naivasha')
  await run(
    `update stores set store_code = 'LAKE', online_store_status = 'closed', closure_message = 'Back on Monday'
     where id = $1`,
    id,
  )
  const store = await stores.getStoreByCode('lake')
  expect(store && renderToStaticMarkup(createElement(StoreFacts, { store }))).toContain('Back on Monday')
})

test('the last ones stay in stock on their page for the guest whose unfinished checkout holds them', async () => {
  const { checkoutKey, forgetCheckoutKey } = await import('../checkout/checkout-key.ts')
  const product = await list(nairobi, 'Vase', 'Kitchen', ['VASE', 900, 2])
  const [variant] = await products.getProductVariants(product)
  // Asks for both vases, so the checkout holds the entire stock.
  const request = {
    items: [{ variant_id: variant?.variant_id, quantity: 2 }],
    contact: { fullName: 'Wanjiru', email: 'wanjiru@buyer.test' },
    fulfillment_method: 'pickup',
    payment_method: 'card',
  }
  // The key of this guest is sent along with the order, and it is how the shop later recognises
  // the hold as the guest's own.
  await run(
    'select app.place_checkout($1::text::uuid, $2::text::jsonb, null, $1)',
    checkoutKey(),
    JSON.stringify(request),
  )
  const onPage = async () => [
    await products.getProductBySlug(variant?.product_slug ?? ''),
    ...(await products.getProductVariants(product)),
  ]
  expect(await onPage()).toMatchObject([{ in_stock: true }, { in_stock: true, available_stock: 2 }])
  // Without the key the same guest counts as a stranger, for whom the two held vases are sold out.
  // The checkout itself is not touched.
  forgetCheckoutKey()
  expect(await onPage()).toMatchObject([{ in_stock: false }, { in_stock: false }])
})

test('a size without a picture shows that of its colour, else that of the product, never another colour', async () => {
  const shoe = await list(nairobi, 'Shoe', 'Kitchen', ['BLUE-40', 1, 1], ['RED-40', 1, 1], ['RED-41', 1, 1])
  await run('update products set has_variants = true where id = $1', shoe)
  // Colour and size are cut from the SKU, so 'RED-41' becomes RED and 41. Only RED-40 gets a
  // picture; the case gives null to the other two.
  await run(
    `update product_variants set image = case sku when 'RED-40' then 'red.png' end,
       variant_attributes = jsonb_build_object('Colour', split_part(sku, '-', 1), 'Size', split_part(sku, '-', 2))
     where product_id = $1`,
    shoe,
  )
  // Reads the same variants through the shop's view and the inventory's, since the two differ once
  // the product has a picture.
  const pictures = async () => {
    const [row] = await run(
      `select json_object_agg(m.sku, m.variant_image) as shop, json_object_agg(m.sku, i.variant_image) as inventory
       from marketplace_products_view m join inventory_view i using (variant_id) where m.product_id = $1`,
      shoe,
    )
    return row
  }
  const reds = { 'BLUE-40': null, 'RED-40': 'red.png', 'RED-41': 'red.png' }
  const unpictured = await pictures()
  await run(`update products set image = 'shoe.png' where id = $1`, shoe)
  const pictured = await pictures()
  await run('update products set deleted_at = now() where id = $1', shoe)
  expect(unpictured).toEqual({ shop: reds, inventory: reds })
  // In the shop BLUE-40 falls back to the product's picture, while RED-41 still prefers that of
  // its colour. The inventory shows null for both, although it gave RED-41 the red picture before.
  expect(pictured).toEqual({
    shop: { ...reds, 'BLUE-40': 'shoe.png' },
    inventory: { 'BLUE-40': null, 'RED-40': 'red.png', 'RED-41': null },
  })
})

test('a size that was added later, by its name alone, shows the picture of the colour in its name', async () => {
  // These get no attributes, so their colour can be read only from the name, with different
  // separators and letter case. The options are the regular variants, which do have attributes.
  const byHand = ['Blue / XL', 'red, XL', 'Red XL', 'Green / M', 'Dark Red / M', 'XL']
  const options = ['Red / S', 'Blue / S', 'Blue / M']
  const dress = await list(
    nairobi,
    'Dress',
    'Kitchen',
    ...[...options, ...byHand].map((name): [string, number, number] => [name, 1, 1]),
  )
  // Only the three options are given a colour and a size, and 'Blue / M' is left without a picture
  // so that it has to borrow one.
  await run('update products set has_variants = true where id = $1', dress)
  await run(
    `update product_variants set image = case name when 'Red / S' then 'red.png' when 'Blue / S' then 'blue.png' end,
       variant_attributes = jsonb_build_object('Color', split_part(name, ' / ', 1), 'Size', split_part(name, ' / ', 2))
     where product_id = $1 and name = any($2)`,
    dress,
    options,
  )
  const pictures = async () => {
    const [row] = await run(
      'select json_object_agg(variant_name, variant_image) as shown from marketplace_products_view where product_id = $1',
      dress,
    )
    return row
  }
  const pictured = await pictures()
  // One that was added by hand may also be the only one with a picture.
  await run(
    `update product_variants set image = case name when 'Blue / XL' then 'blue-xl.png' end where product_id = $1`,
    dress,
  )
  const byItsName = await pictures()
  await run('update products set deleted_at = now() where id = $1', dress)
  // 'Dark Red / M' must not pass for Red, and no variant has a picture for Green, so both stay
  // empty. 'XL' names no colour and shows red.png, the picture of the default variant, 'Red / S'.
  expect(pictured).toHaveProperty('shown', {
    'Red / S': 'red.png',
    'Blue / S': 'blue.png',
    'Blue / M': 'blue.png',
    'Blue / XL': 'blue.png',
    'red, XL': 'red.png',
    'Red XL': 'red.png',
    'Green / M': null,
    'Dark Red / M': null,
    XL: 'red.png',
  })
  // The update cleared the other pictures, so 'Blue / M' now borrows from the variant added by
  // hand, while 'Red / S' gets nothing rather than a blue picture.
  expect(byItsName).toMatchObject({ shown: { 'Blue / M': 'blue-xl.png', 'Red / S': null } })
})
