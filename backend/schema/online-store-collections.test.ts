/*
 * Tests how an online store picks and lists its products: the collection of new arrivals, the
 * product picker, and the filters and counts of the website's product list. Three products of one
 * shop, and one of a rival, are made once and shared, with stock and age chosen so that order and
 * stock level are known. The tests change these products through the database and read the outcome
 * through the procedures that a shop's client calls. Those that switch something off put it back,
 * as later tests count on all three being online and without a category.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { openShop, type Shop } from '../testing/shops.ts'

let backend: TestBackend
let shop: Shop
let rival: Shop
/**
 * The ids exist only once `beforeAll` has run, while the tables of `test.each` are built before
 * that. The table of filters therefore expects names and not ids.
 */
let [apron, bowl, cup, foreign] = ['', '', '', '']

/**
 * One number sets the stock, the digits of the SKU and how many days `created_at` lies ahead. A
 * higher stock thus means a newer product: Cup (11) comes before Bowl (10) and Apron (0).
 */
async function addProduct({ id }: Shop, name: string, stock: number): Promise<string> {
  const [row] = await backend.database.query<{ id: string }>(
    `with p as (insert into products (store_id, name, created_at) values ($1, $2, now() + $3::int * interval '1 day') returning id),
       v as (insert into product_variants (store_id, product_id, sku, price, is_default)
         select $1, id, 'SKU-' || $3::int, 10, true from p returning id),
       t as (insert into inventory_tracking (store_id, variant_id, stock) select $1, id, $3::int from v)
     select id from p`,
    [id, name, stock],
  )
  return row?.id ?? ''
}

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  apron = await addProduct(shop, 'Apron', 0)
  bowl = await addProduct(shop, 'Bowl 100%', 10)
  cup = await addProduct(shop, 'Cup', 11)
  foreign = await addProduct(rival, 'Foreign', 1)
})
afterAll(() => backend.close())

const owner = () => backend.client(shop.token)

/**
 * The default is read at each call, so it finds the shop that `beforeAll` has assigned.
 */
async function newArrivals({ id, token } = shop) {
  const { data } = await backend
    .client(token)
    .rpc('get_store_collections_with_members', { p_store_id: id })
    .throwOnError()
  return data.find(({ slug }) => slug === 'new-arrivals')
}

test('an old product that goes online now is the newest arrival', async () => {
  const store = await openShop(backend, 'Attic')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [store.id])
  const [vase, tray] = await backend.database.query<{ id: string }>(
    `insert into products (store_id, name, created_at, is_online_enabled)
     values ($1, 'Vase', '2020-01-01', false), ($1, 'Tray', '2021-01-01', true) returning id`,
    [store.id],
  )
  // The update touches both products, but only Vase was offline. It comes first although it was
  // created a year before Tray, so what counts is the moment of going online, and writing the same
  // value again does not renew it.
  await backend.database.query('update products set is_online_enabled = true where store_id = $1', [store.id])
  expect((await newArrivals(store))?.members).toEqual([vase?.id, tray?.id])
})

test('picks override a rule in their order, and a refused save changes nothing', async () => {
  const automatic = await newArrivals()
  expect(automatic?.members).toEqual([cup, bowl, apron])
  const pick = (p_product_ids: string[], client = owner()) =>
    client.rpc('set_collection_members', {
      p_store_id: shop.id,
      p_collection_id: automatic?.id ?? '',
      p_product_ids,
    })

  // Bowl is given twice and counts once, at its first place. Cup drops out although the rule would
  // list it first, because picks replace the rule's choice.
  await pick([bowl, apron, bowl]).throwOnError()
  // 23503 is a foreign key violation, here for the product of another store. Cup is valid in the
  // same call and must not be saved either, which the next read of the collection shows.
  expect((await pick([cup, foreign])).error?.code).toBe('23503')
  expect((await pick([cup], backend.client(rival.token))).error?.code).toBe('42501')
  expect(await newArrivals()).toMatchObject({
    members: [bowl, apron],
    member_count: 2,
    rules: { type: 'manual_override', auto_kind: 'newest' },
  })

  const setOnline = (online: boolean) =>
    backend.database.query('update products set is_online_enabled = $1 where id = $2', [online, bowl])
  // Bowl is offline while it is picked in first place. The save accepts it, but once it is online
  // again it stands behind Cup and Apron, so the place of an offline pick is not kept.
  await setOnline(false)
  await pick([bowl, cup, apron]).throwOnError()
  await setOnline(true)
  expect((await newArrivals())?.members).toEqual([cup, apron, bowl])
  const entries = await backend.database.query(
    'select changed from audit_log where entity_id = $1 order by occurred_at',
    [automatic?.id],
  )
  // There is one entry for each accepted save, naming only what it added, and none for the refused
  // ones. The second save lists all three products, but Cup alone was new.
  expect(entries).toEqual([{ changed: { added: 'Apron, Bowl 100%' } }, { changed: { added: 'Cup' } }])
})

test('the picker lists the opening picks first, and only to members', async () => {
  // The limit of 2 cuts the rows but not the total of 3. Cup leads because it is in `p_first`;
  // without that, Apron would not come second to it.
  const parameters = { p_store_id: shop.id, p_first: [cup], p_limit: 2 }
  expect((await owner().rpc('search_products', parameters)).data).toMatchObject({
    total: 3,
    rows: [{ id: cup, price: 10 }, { id: apron }],
  })
  expect((await backend.client(rival.token).rpc('search_products', parameters)).error?.code).toBe('42501')
})

test('the picker of what is sold online leaves out products of a category that is off', async () => {
  const pickable = async () => {
    const parameters = { p_store_id: shop.id, p_online_only: true, p_search: 'Cup' }
    return (await owner().rpc('search_products', parameters).throwOnError()).data.total
  }
  expect(await pickable()).toBe(1)
  // On a conflict the insert updates the category, so `returning` gives its id whether it is new
  // or not; with `do nothing` an existing category would give no row, and the product would lose
  // its category.
  const switchTo = (active: boolean) =>
    backend.database.query(
      `with category as (
         insert into categories (store_id, name, active) values ($1, 'Cups', $3)
         on conflict (store_id, name) do update set active = $3 returning id)
       update products set category_id = (select id from category) where id = $2`,
      [shop.id, cup, active],
    )
  await switchTo(false)
  expect(await pickable()).toBe(0)
  // The filter for `Uncategorized` below expects Cup, so it must leave this category again.
  await backend.database.query('update products set category_id = null where id = $1', [cup])
})

// A search for `%` finds only the name that contains it; taken as a wildcard, it would match all
// three. The search also covers the SKU and ignores case. The stocks sit at the limits: 0 is out
// of stock, 10 is still low, and 11 is in stock.
test.each([
  [{ search: '%' }, ['Bowl 100%']],
  [{ search: 'sku-11' }, ['Cup']],
  [{ stock: 'out_of_stock' }, ['Apron']],
  [{ stock: 'low_stock' }, ['Bowl 100%']],
  [{ stock: 'in_stock', category: 'Uncategorized', website: 'enabled' }, ['Cup']],
  [{ website: 'disabled' }, []],
])('online products filtered by %j', async (p_filters, names) => {
  const { data } = await owner()
    .rpc('list_website_products', { p_store_id: shop.id, p_filters, p_offset: 0, p_limit: 20 })
    .throwOnError()
  expect(data.rows.map(({ name }) => name)).toEqual(names)
})

test('what is inactive counts as offline, be it the product or one variant', async () => {
  const online = async () => {
    const counts = await owner().rpc('count_website_products', { p_store_id: shop.id }).throwOnError()
    return counts.data.online
  }
  const before = await online()
  // Cup has a single variant, found by `product_id`. Each round switches its row on again, so the
  // second one starts from the same count.
  for (const [table, key] of [
    ['products', 'id'],
    ['product_variants', 'product_id'],
  ]) {
    // SQL cannot bind the names of tables and columns as parameters, so they go into the text;
    // they come from the fixed pairs above.
    const switchTo = (active: boolean) =>
      backend.database.query(`update ${table} set is_active = $1 where ${key} = $2`, [active, cup])
    await switchTo(false)
    expect(await online()).toBe(before - 1)
    await switchTo(true)
  }
})
