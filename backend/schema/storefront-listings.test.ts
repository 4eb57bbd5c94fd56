/*
 * Checks what shoppers are shown by the storefront's search, listing, facet and price functions,
 * mostly by comparing ordered lists of SKUs. One backend serves all tests, but before each one the
 * existing stores are switched off and a new selling shop is put in the shared store variable,
 * which the product helper reads. Products are written by SQL and read back through the public
 * RPCs. Where prices or large stores depend on background work, a test runs the jobs itself before
 * reading.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { refreshListings, repriceListings } from '../server/storefront/listings.jobs.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { moveClock, runJobs } from '../testing/jobs.ts'
import { openSellingShop } from '../testing/shoppers.ts'

let backend: TestBackend
let store: string
/**
 * The values after the text become $1, $2 and so on; rows are typed as having an id unless the
 * caller names another type.
 */
const sql = <T = { id: string }>(text: string, ...values: unknown[]) =>
  backend.database.query<T>(text, values)

beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  // Older stores are hidden, not deleted. Their rows remain, so a later update without a store
  // condition touches them too.
  await sql('update stores set is_active = false')
  store = (await openSellingShop(backend)).id
  await sql(`update stores set store_name = 'Dunga Pantry' where id = $1`, store)
  // The add helper selects from the store's categories to insert its product, so without this row
  // it would insert nothing.
  await sql(`insert into categories (store_id, name) values ($1, 'Drinks')`, store)
})

/** Each product is its name, brand and description; its sizes are SKUs, of which the first is the default. */
async function add(name: string, sizes = [name], brand = '', description = ''): Promise<string> {
  // clock_timestamp() gives each product its own creation time, in the order of the calls, which
  // settles the order of otherwise equal results.
  const [product] = await sql(
    `insert into products (store_id, name, brand, description, category_id, created_at)
     select $1, $2, $3, $4, id, clock_timestamp() from categories where store_id = $1 returning id`,
    store,
    name,
    brand,
    description,
  )
  // The ordinality counts sizes from 1, so place = 1 marks the first as default. Each size costs
  // 100 and has one in stock, which tests then change.
  await sql(
    `with v as (
       insert into product_variants (store_id, product_id, sku, price, is_default)
       select $1, $2, sku, 100, place = 1 from unnest($3::text[]) with ordinality s (sku, place) returning id)
     insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 1 from v`,
    store,
    product?.id,
    sizes,
  )
  return product?.id ?? ''
}

/**
 * Keeps the order of the page, and a product may appear once per size. A database error rejects
 * the promise, so a refused search cannot pass for an empty one.
 */
async function shown(filters: object): Promise<string[]> {
  const { data } = await backend
    .client()
    .rpc('storefront_products', { p_filters: { ...filters } })
    .throwOnError()
  return data.products.map(({ sku }) => sku)
}

test('a search that names a size shows that one first, and each size once', async () => {
  await add('Kirinyaga AA', ['SMALL', 'LARGE', 'SOLD-OUT'])
  await sql(
    `update product_variants set name = case sku when 'SMALL' then '250 g' when 'LARGE' then '1 kg' else '5 kg' end`,
  )
  await sql(
    `update inventory_tracking t set stock = 0 from product_variants v where v.id = t.variant_id and v.sku = 'SOLD-OUT'`,
  )
  expect((await shown({ query: 'kirinyaga' }))[0]).toBe('SMALL')
  // The size is typed as "1kg" but stored as "1 kg", so the space must not matter. The other sizes
  // still follow, in an order left open here.
  const [first, ...others] = await shown({ query: 'kirinyaga 1kg' })
  expect([first, others.sort()]).toEqual(['LARGE', ['SMALL', 'SOLD-OUT']])
  // Three pages of one must together give three different sizes: moving the named size to the
  // front may neither repeat nor lose one across pages.
  const pages = await Promise.all(
    [0, 1, 2].map((offset) => shown({ query: 'kirinyaga 1kg', limit: 1, offset })),
  )
  expect(pages.flat().sort()).toEqual(['LARGE', 'SMALL', 'SOLD-OUT'])
  // The named size is sold out, so it does not take first place from one that can be bought.
  expect((await shown({ query: 'kirinyaga 5kg' }))[0]).toBe('SMALL')
  // The text 1/2" also ends the name 2 1/2", which must not count as the size asked for.
  await sql(
    `update product_variants set name = case sku when 'SMALL' then '2 1/2"' else '1/2"' end where sku <> 'SOLD-OUT'`,
  )
  expect((await shown({ query: 'kirinyaga 1/2"' }))[0]).toBe('LARGE')
  await sql(`update product_variants set name = '250 g' where sku = 'SMALL'`)
  await add('Kirinyaga Tea', ['TEA'])
  // The tea has the word but no such size, so a size in the search also narrows the products.
  expect(await shown({ query: 'kirinyaga 250g' })).not.toContain('TEA')
  await sql(`update product_variants set sku = 'K-1-KG' where sku = 'SMALL'`)
  expect((await shown({ query: 'K-1-KG' }))[0]).toBe('K-1-KG')
})

test('a search finds words in any order and number, wherever a shopper may know them from', async () => {
  await add('Face oil', ['OIL-1'], 'Karura', '<p>Warm it by the <b>kettle</b></p>')
  await add('Swan Kettle', ['SW-K'], 'Crane')
  await add('Morning Mug', ['MUG'], 'Crane', 'For tea')
  await add('Karura Teapot', ['POT'])
  await add('Lover’s Tea Box', ['BOX'])
  await add('Óleo de Coco', ['COCO'], 'Żabka')
  await add('Black T-shirt', ['SHIRT'])
  await add('Huile d’olive', ['OLIVE'])
  await add("Pasta dell'uovo", ['UOVO'])
  await add('Linen Shirt', ['LINEN'])
  await add('Thé Sencha', ['SENCHA'])
  await add('Thermos', ['FLASK'])
  // These two differ only by the decimal point. Dropping it as punctuation would make "1.5" and
  // "15" the same search.
  await add('Drill bit 1.5 mm', ['DRILL-1'])
  await add('Drill bit 15 mm', ['DRILL-2'])
  // Here the comma only groups thousands, so "1000" has to find "1,000".
  await add('Puzzle, 1,000 pieces', ['PUZZLE'])
  await add('Line 0.25mm 300m', ['LINE'])
  await add('Heater 1,500W', ['HEATER'])
  await add('Line 0.30mm 300m', ['LINE-30'])
  // Each search maps to its SKUs in the expected order. For "tea", BOX and POT have it in the name
  // and precede MUG, which has it in the description; BOX was added after POT and leads. Misspelt
  // "ketle" finds the kettle, yet "nettle" finds nothing. The last entries hold pattern and query
  // operators, which must be taken as plain text and neither match everything nor raise an error.
  const searches: Record<string, string[]> = {
    kettle: ['SW-K', 'OIL-1'],
    mugs: ['MUG'],
    'mug morning': ['MUG'],
    'tea pot': ['POT'],
    teabox: ['BOX'],
    tea: ['BOX', 'POT', 'MUG'],
    'crane ket': ['SW-K'],
    'dunga pantry mug': ['MUG'],
    'drinks crane': ['MUG', 'SW-K'],
    "lover's": ['BOX'],
    'sw-k': ['SW-K'],
    oleo: ['COCO'],
    'ÓLEO coco': ['COCO'],
    zabka: ['COCO'],
    tshirt: ['SHIRT'],
    olive: ['OLIVE'],
    uovo: ['UOVO'],
    "huile d'olive": ['OLIVE'],
    doliv: ['OLIVE'],
    // These begin with what is left out of other searches, "t" and "the".
    't-shirt': ['SHIRT', 'LINEN'],
    thé: ['SENCHA', 'FLASK'],
    ketle: ['SW-K', 'OIL-1'],
    'mornign mug': ['MUG'],
    'mornin mag': ['MUG'],
    'the kettle': ['SW-K', 'OIL-1'],
    'drill 1.5': ['DRILL-1'],
    'drill 15mm': ['DRILL-2'],
    '0.25 line': ['LINE'],
    'puzzle 1000': ['PUZZLE'],
    '1500w heater': ['HEATER'],
    'tall mugs': ['MUG'],
    'crane saucer': ['MUG', 'SW-K'],
    // What has most of the words, and of those what is named by the last one.
    'warm lamp oil': ['OIL-1'],
    'red tea pot': ['POT'],
    'crane teapot': ['POT', 'MUG', 'SW-K'],
    'dunga pantry drinks: morning mug for tea by crane swan': ['MUG'],
    'lamp shade': [],
    nettle: [],
    '%': [],
    "' | !a:*": [],
  }
  // All results are gathered before comparing, so a failure shows every search that changed, not
  // just the first.
  const found: typeof searches = {}
  for (const query of Object.keys(searches)) found[query] = await shown({ query })
  expect(found).toEqual(searches)
})

test('no number of accents on a letter keeps the database busy', async () => {
  await add('Chá verde', ['CHA'])
  // The two marks belong to different combining classes, and normalizing must move the second kind
  // before the first. Done by swapping neighbours, that is 60,000 × 60,000, or 3.6 billion, steps.
  const accents = '\u0301'.repeat(60_000) + '\u0316'.repeat(60_000)
  await expect(shown({ query: `cha ${accents}` })).rejects.toThrow('Too many filters')
  // A smaller pile of 500 accents is still accepted and simply ignored.
  expect(await shown({ query: `cha verde ${'\u0301'.repeat(500)}` })).toEqual(['CHA'])
  // Calls the folding function directly, so that the long text reaches it without the limit on
  // filters. Case, accents, Arabic digits, full-width characters and curly quotes are folded,
  // while the Hangul syllable stays whole.
  const [found] = await sql(
    'select app.typed_name($1) as name',
    `${'Chá Łódź Işık ΞΈΝΟΣ أميرة ٥٤　Ａ 8”\n'.repeat(99)}${accents}É한`,
  )
  expect(found).toEqual({ name: `${'cha lodz isik ξενοσ اميره 54 a 8"\n'.repeat(99)}e한` })
})

test('the first size of each product comes before all further sizes, and a sold-out one leaves its place to the next', async () => {
  await add('Tea', ['T-S', 'T-M', 'T-L'])
  const coffee = await add('Coffee', ['C-S', 'C-M'])
  await sql('update products set featured = true where id = $1', coffee)
  // Coffee is featured and leads each round: first sizes C-S and T-S, then second sizes starting
  // with C-M.
  expect((await shown({})).slice(0, 3)).toEqual(['C-S', 'T-S', 'C-M'])
  await sql(
    `update inventory_tracking t set stock = 0 from product_variants v where v.id = variant_id and sku = 'C-S'`,
  )
  // With C-S sold out, C-M stands for the coffee, so the product does not vanish from a list that
  // shows each once.
  expect((await shown({ eachOnce: true })).sort()).toEqual(['C-M', 'T-S'])
  expect(await shown({ query: 'T-L', eachOnce: false, limit: 1 })).toEqual(['T-L'])
})

test('a price in another currency is never shown as Kenyan shillings', async () => {
  const tea = await add('Tea')
  // Counts the tea in three places: the product page, listings by id and the bag's offers. Empty
  // entries are filtered out, so a null offer counts as zero.
  const offered = async () => {
    const client = backend.client()
    const page = await client.rpc('storefront_listings', { p_product_ids: [tea] }).throwOnError()
    const bag = await client.rpc('get_current_offers', { p_items: [{ product_id: tea }] }).throwOnError()
    return [(await shown({})).length, page.data.length, bag.data.filter(Boolean).length]
  }
  // The ones before the change show that the later zeros come from the currency alone.
  expect(await offered()).toEqual([1, 1, 1])
  await sql(`update stores set currency = 'USD' where id = $1`, store)
  expect(await offered()).toEqual([0, 0, 0])
})

test('what is counted beforehand agrees with going through a store, whatever has changed', async () => {
  const tea = await add('Green Tea', ['TEA', 'TEA-M', 'TEA-L'], 'Karura')
  const cup = await add('Tea Cup', ['CUP'], 'Crane', 'For tea')
  const box = await add('Box', ['BOX-S', 'BOX-L'], 'Crane', 'Holds tea')
  const deletedProduct = await add('Tea Towel', ['TOWEL'])
  await sql(
    `update inventory_tracking t set stock = 0 from product_variants v where v.id = variant_id and sku in ('TEA', 'CUP')`,
  )
  await sql(`update product_variants set deleted_at = now() where store_id = $1 and sku = 'BOX-L'`, store)
  await sql('update products set featured = true where id = $1', box)
  await sql('update products set is_online_enabled = false where id = $1', deletedProduct)
  await sql(`update product_variants set condition = 'used' where product_id = $1`, cup)

  // Returns the filters with the results, so a failed comparison tells which filter it was.
  const read = async (filters: object) => {
    const client = backend.client()
    const [page, categories, brands] = await Promise.all([
      client.rpc('storefront_products', { p_filters: { ...filters } }).throwOnError(),
      client.rpc('storefront_facet', { p_facet: 'category', p_filters: { ...filters } }).throwOnError(),
      client.rpc('storefront_facet', { p_facet: 'brand', p_filters: { ...filters } }).throwOnError(),
    ])
    const skus = page.data.products.map(({ sku }) => sku)
    return { filters, total: page.data.total, skus, categories: categories.data, brands: brands.data }
  }
  // Several limits are smaller than the number of matches, so the total cannot be had by counting
  // the page.
  const FILTERS: object[] = [
    {},
    { inStockOnly: true },
    { eachOnce: true, exceptProductId: tea },
    { categories: ['Drinks'], sortBy: 'price_asc' },
    { brands: ['Crane'], condition: 'used' },
    { featured: true },
    { query: 'tea' },
    { query: 'tea', limit: 2 },
    { query: 'tea', limit: 1, offset: 1, inStockOnly: true },
    { query: 'tea', limit: 2, eachOnce: true, inStockOnly: true },
    { query: 'tea-m', limit: 1 },
  ]
  // The comparison runs before and after the counts are summed, so both states must give the same
  // answers.
  for (const counted of [false, true]) {
    if (counted) await sql('select app.sum_listing_counts()')
    for (const filters of FILTERS) {
      // This is the only active store, so naming it must change nothing in the result. The filters
      // are put back below because they alone differ by storeId.
      const inStore = await read({ ...filters, storeId: store })
      expect(await read(filters)).toEqual({ ...inStore, filters })
    }
  }
  // Three teas, the cup and BOX-S make five. Sold-out sizes count; the deleted BOX-L and the towel
  // taken offline do not.
  expect((await read({})).total).toBe(5)
})

test('a rule that begins by the clock changes the order of prices', async () => {
  const tea = await add('Tea')
  await add('Coffee')
  await sql(`update product_variants set price = 90 where store_id = $1 and sku = 'Coffee'`, store)
  // The rule starts in two days and halves the tea from 100 to 50, which then undercuts the coffee
  // at 90.
  await sql(
    `insert into pricing_rules (store_id, name, rule_type, discount_value, applies_to, target_ids, start_date)
     values ($1, 'Soon', 'percentage', 50, 'product', array[$2::uuid], app.now()::date + 2)`,
    store,
    tea,
  )
  expect(await shown({ sortBy: 'price_asc' })).toEqual(['Coffee', 'Tea'])
  await moveClock(backend, '3 days')
  // The job has to run after the clock has moved past the start date, since it works with the time
  // it finds.
  await runJobs(backend, { schedules: [repriceListings] })
  expect(await shown({ sortBy: 'price_asc' })).toEqual(['Tea', 'Coffee'])
})

test('the products of a large store are listed by a job, and leave the lists at once', async () => {
  // Spliced into the statement below as text, where its $1 is the same store id.
  const drinks = `(select id from categories where store_id = $1)`
  // All 201 products arrive in one statement. Each product's id doubles as its SKU, which keeps
  // the SKUs distinct.
  await sql(
    `with p as (insert into products (store_id, name, category_id) select $1, 'Tea ' || n, ${drinks} from generate_series(1, 201) n returning id)
     insert into product_variants (store_id, product_id, sku, price) select $1, id, id, 3 from p`,
    store,
  )
  // Reads the total instead of counting SKUs, because a page may hold fewer than all matches.
  const total = async () =>
    (
      await backend
        .client()
        .rpc('storefront_products', { p_filters: { query: 'tea' } })
        .throwOnError()
    ).data.total
  // The job must have run before the total is read, as it is what lists these products.
  expect(await runJobs(backend)).toContain(refreshListings.name)
  expect(await total()).toBe(201)
  await sql('update categories set active = false where store_id = $1', store)
  // No job runs after the category is switched off, so the products must leave the results with
  // the update itself.
  expect(await total()).toBe(0)
})
