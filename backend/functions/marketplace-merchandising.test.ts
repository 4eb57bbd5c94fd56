/*
 * Tests the merchandising actions through HTTP as three callers: an operator with the
 * `catalog_admin` role and two merchants, `shop` and `rival`. They share one database for the
 * whole file, so promotions and products of an earlier test are still there in a later one. Each
 * test acts through `ask` and uses `insert` where it needs rows directly, such as a merchant's own
 * promotion or a paid order.
 */
import { afterAll, expect, it } from 'vitest'
import { openTestBackend } from '../testing/backend.ts'
import { addOperator } from '../testing/operators.ts'
import { postAs } from '../testing/post-as.ts'
import { openShop } from '../testing/shops.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())
await backend.database.query(`update deployment_config set mode = 'marketplace'`)
const operator = await addOperator(backend, ['catalog_admin'])
const [shop, rival] = [await openShop(backend, 'Teas'), await openShop(backend, 'Mugs')]

/**
 * Returns the body of refusals too, so a test can read `error.code` from it without catching
 * anything.
 */
const ask = async ({ token }: { token: string }, action: string, params = {}) =>
  (await postAs(backend, token, 'functions/v1/marketplace-merchandising', { action, ...params })).body

/**
 * Gives the id of the first returned row, or undefined for a statement that returns none, such as
 * a plain update.
 */
const insert = async (sql: string, ...values: unknown[]) =>
  (await backend.database.query<{ id: string }>(sql, values))[0]?.id

/**
 * Adds the product and its variant in one statement. The product's id serves as the SKU, so
 * products that share the name 'Thing' still get different SKUs.
 */
const addProduct = (storeId: string) =>
  insert(
    `with p as (insert into products (store_id, name) values ($1, 'Thing') returning id)
     insert into product_variants (store_id, product_id, name, sku, price)
     select $1, id, 'Thing', id::text, 5 from p returning product_id as id`,
    storeId,
  )

/**
 * A promotion that merchants can join: active, without a start date and with an end far ahead.
 * Tests spread their changes over it, so each case differs only in what it names.
 */
const PROMO = {
  ...{ name: 'Two for one', promo_type: 'bogo', value: 0, min_purchase: 0, funding_model: 'opt_in' },
  ...{ status: 'active', scope: 'all', scope_value: {}, operator_funded_cap: null },
  ...{ start_date: null, end_date: '2099-01-31', start_time: '09:30', end_time: null },
}

const COLLECTION = {
  ...{ slug: 'picks', name: 'Picks', placement_kind: 'product', collection_type: 'manual', rules: {} },
  ...{ is_active: true, show_on_homepage: false, display_priority: 0 },
}

it('puts a merchant who opts in on the roster, which another merchant can’t see', async () => {
  const { promo } = await ask(operator, 'create_marketplace_promo', { promo: PROMO })
  expect((await ask(operator, 'list_marketplace_promos')).promos).toMatchObject([PROMO])
  // Each of these fails one condition for being offered: it is a draft, it has ended, or merchants
  // can't opt in to it. The last also changes the type, because an operator can't fund a 'bogo'
  // promotion, as the refusals below show.
  for (const closed of [
    { status: 'draft' },
    { end_date: '2020-01-01' },
    { funding_model: 'operator', promo_type: 'fixed' },
  ]) {
    await ask(operator, 'create_marketplace_promo', { promo: { ...PROMO, ...closed } })
  }
  expect((await ask(shop, 'list_available_marketplace_promos')).promos).toMatchObject([{ id: promo.id }])

  const own = await insert(
    `insert into promotions (store_id, name, type) values ($1, 'Teas', 'bogo') returning id`,
    shop.id,
  )
  const request = { marketplace_promotion_id: promo.id, merchant_store_id: shop.id, cofund_share: 0.25 }
  const join = () => ask(shop, 'optin_marketplace_promo', { ...request, merchant_promotion_id: own })
  const roster = async () => (await ask(operator, 'list_promo_optins', request)).optins
  // Without a promotion of the merchant's own to link, the request is refused.
  expect((await ask(shop, 'optin_marketplace_promo', request)).error.code).toBe('invalid_promotion')
  // Two requests at the same moment must leave one entry on the roster, and the first answer must
  // still carry the opt-in.
  const [{ optin }] = await Promise.all([join(), join()])
  expect(await roster()).toMatchObject([
    { merchant_name: 'Teas', cofund_share: 0.25, merchant_promotion_id: own },
  ])

  const rivals = { merchant_store_id: rival.id }
  expect((await ask(rival, 'my_optins', rivals)).optins).toEqual([])
  // The rival asks for the other shop's opt-ins, calls an operator's action, withdraws an opt-in
  // that isn't its own, and finally joins for its own store but with the other shop's promotion.
  const refusals = [
    await ask(rival, 'my_optins', request),
    await ask(rival, 'list_promo_optins', request),
    await ask(rival, 'withdraw_optin', { id: optin.id }),
    await ask(rival, 'optin_marketplace_promo', { ...request, ...rivals, merchant_promotion_id: own }),
  ]
  expect(refusals.map(({ error }) => error.code)).toEqual([
    'forbidden',
    'not_allowed',
    'forbidden',
    'invalid_promotion',
  ])

  await ask(shop, 'withdraw_optin', { id: optin.id })
  expect(await roster()).toMatchObject([{ status: 'withdrawn' }])
  // Joining again revives the withdrawn entry: the roster still has exactly one, now active.
  await join()
  expect(await roster()).toMatchObject([{ status: 'active' }])
  // Deleting the promotion has to clear its opt-ins as well.
  await ask(operator, 'delete_marketplace_promo', { id: promo.id })
  expect(await roster()).toEqual([])
})

// In turn: operator funding for a 'bogo' promotion, a discount of 120 percent, and a start on
// 2099-02-01, one day after the end that `PROMO` sets.
it.each([
  { funding_model: 'operator' },
  { promo_type: 'percentage', value: 120 },
  { start_date: '2099-02-01' },
])('refuses a promotion with %o', async (changes) => {
  const { error } = await ask(operator, 'create_marketplace_promo', { promo: { ...PROMO, ...changes } })
  expect(error.code).toBe('invalid_request')
})

it('resolves a collection to what is on sale, by hand or by rule', async () => {
  const [tea, mug] = [await addProduct(shop.id), await addProduct(rival.id)]
  const { collection } = await ask(operator, 'create_collection', { collection: COLLECTION })
  expect((await ask(operator, 'create_collection', { collection: COLLECTION })).error.code).toBe('duplicate')
  const collection_id = collection.id
  const add = (merchant_store_id: string, product_id?: string, sort_order = 0) =>
    ask(operator, 'add_collection_item', {
      item: { collection_id, merchant_store_id, product_id, sort_order },
    })
  const members = async () =>
    (await ask(operator, 'list_collection_members', { collection_id })).members.map(
      (member: { product_id: string }) => member.product_id,
    )
  // Sends the whole of `COLLECTION` with the changes on top, so whatever a call doesn't name
  // returns to its initial value.
  const change = (changes: object) =>
    ask(operator, 'update_collection', { id: collection_id, collection: { ...COLLECTION, ...changes } })

  // Both shops sell a 'Thing', so finding the mug alone shows that the search keeps to the named
  // store. It also ignores case.
  const search = { kind: 'product', merchant_store_id: rival.id, search: 'thi' }
  expect((await ask(operator, 'find_collection_items', search)).records).toEqual([{ id: mug, name: 'Thing' }])
  // The mug goes in first but with the higher sort order, so a result of tea before mug proves
  // that `sort_order` decides, not the order of adding.
  await add(rival.id, mug, 2)
  await add(shop.id, tea, 1)
  // The mug belongs to the rival, so it can't be listed under this shop.
  expect((await add(shop.id, mug)).error.code).toBe('invalid_item')
  expect((await add(shop.id, tea)).error.code).toBe('duplicate')
  // The kind of a collection is fixed while it has items, since those were chosen for the old
  // kind.
  expect((await change({ placement_kind: 'merchant' })).error.code).toBe('has_items')
  expect((await ask(operator, 'list_collections')).collections).toMatchObject([{ item_count: 2 }])
  expect(await members()).toEqual([tea, mug])

  // One paid order gives the tea a sale and leaves the mug with none, which the rule for best
  // sellers needs below.
  await insert(
    `with o as (insert into online_orders (store_id, order_number, total_amount, payment_status)
       values ($1, 'O1', 5, 'paid') returning id)
     insert into online_order_items (store_id, order_id, product_id, quantity, product_name, unit_price, total_price)
     select $1, id, $2, 1, 'Thing', 5, 5 from o`,
    shop.id,
    tea,
  )
  // Without an `auto_kind` the limit of 1 leaves the mug, which was added after the tea, although
  // only the tea has sold.
  await change({ collection_type: 'auto', rules: { limit: 1 } })
  expect(await members()).toEqual([mug])
  // These rules replace the earlier ones, so the limit is gone. The tea leads with its sale, and
  // the unsold mug still follows.
  await change({ collection_type: 'auto', rules: { auto_kind: 'best_selling' } })
  expect(await members()).toEqual([tea, mug])
  // Suspending the rival's store takes its product out of the result without any change to the
  // collection.
  await insert(`update stores set marketplace_status = 'suspended' where id = $1`, rival.id)
  expect(await members()).toEqual([tea])
})

it('enters every change of an operator in the audit log', async () => {
  const { promo } = await ask(operator, 'create_marketplace_promo', { promo: PROMO })
  const collection = { ...COLLECTION, slug: 'audited', placement_kind: 'merchant' }
  const { id } = (await ask(operator, 'create_collection', { collection })).collection
  // In a collection of merchants an item names a store and no product.
  await ask(operator, 'add_collection_item', { item: { collection_id: id, merchant_store_id: shop.id } })
  await ask(operator, 'update_marketplace_promo', { id: promo.id, promo: { ...PROMO, status: 'ended' } })
  // Repeats the update before it word for word. Nothing changes, so the trail below has a single
  // update entry.
  await ask(operator, 'update_marketplace_promo', { id: promo.id, promo: { ...PROMO, status: 'ended' } })
  await ask(operator, 'delete_collection', { id })
  const trail = await backend.database.query<{ action: string }>(
    `select action from super_admin_audit where target_id in ($1, $2) or payload ->> 'collection_id' = $2
     order by created_at`,
    [promo.id, id],
  )
  // Deleting the collection also logs the removal of the item in it. Entries of items are found by
  // the `collection_id` in their payload, as their target is another id.
  expect(trail.map(({ action }) => action)).toEqual([
    'CREATE_MARKETPLACE_PROMOTION',
    'CREATE_MARKETPLACE_COLLECTION',
    'CREATE_MARKETPLACE_COLLECTION_ITEM',
    'UPDATE_MARKETPLACE_PROMOTION',
    'DELETE_MARKETPLACE_COLLECTION',
    'DELETE_MARKETPLACE_COLLECTION_ITEM',
  ])
})
