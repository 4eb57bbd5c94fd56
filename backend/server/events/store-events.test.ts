/*
 * Makes writes as merchants, cashiers and the server do, and compares the store events that come
 * out of them. `recordEvents` gives `take`, which hands over the events since its last call, so a
 * test can check one step after another. The database, the shop and the recorder are shared by the
 * whole file; rows stay from test to test, while events are cleared before each. Where a list is
 * compared with `toMatchObject`, its length counts too, so one event too many fails the test.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, recordEvents, runJobs } from '../../testing/jobs.ts'
import { addEmployee, openShop, type Shop } from '../../testing/shops.ts'
import { defineConsumer, emit, type StoreEvent } from './store-events.ts'

let backend: TestBackend
let shop: Shop
let take: () => Promise<StoreEvent[]>

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  take = await recordEvents(backend)
})
// Throws away what the setup or an earlier test has left, so that each test begins without waiting
// events.
beforeEach(async () => void (await take()))
afterAll(() => backend.close())

const takeTypes = async () => (await take()).map((event) => event.type)

test('a rolled-back write emits nothing', async () => {
  const write = backend.database.transaction(async (inside) => {
    await inside.query(`insert into customers (store_id, name) values ($1, 'Ada')`, [shop.id])
    await emit(inside, shop.id, 'order.paid', {})
    // One job comes from the insert of the customer, the other from `emit`. Seeing both inside the
    // transaction proves that there was something to roll back; otherwise the empty list below
    // would prove nothing.
    expect(await inside.query('select from app.jobs')).toHaveLength(2)
    throw new Error('rolled back')
  })
  await expect(write).rejects.toThrow('rolled back')
  expect(await take()).toEqual([])
})

test("a deleted store takes its waiting events along, and no other store's", async () => {
  const closing = await openShop(backend, 'Closing')
  // Both events are still waiting when the store is deleted, since nothing has been taken in
  // between.
  for (const { id } of [closing, shop]) await emit(backend.database, id, 'order.paid', {})
  await backend.database.query('delete from stores where id = $1', [closing.id])
  expect(await take()).toMatchObject([{ store_id: shop.id }])
})

// Of the three events, the first fits the subscription; the second has another type and the third
// another store. The steady consumer sees the first once. The flaky one sees it twice, as its
// first attempt throws and its second succeeds.
test('a consumer gets the types and stores that it subscribes to; only the one that failed is retried', async () => {
  const rival = await openShop(backend, 'Rival')
  const seen: string[] = []
  const jobs = []
  for (const name of ['test.steady', 'test.flaky']) {
    // A subscription is the text of a query that returns stores and types, so the shop's id is
    // written into it. The type is listed twice on purpose: a duplicate row must not deliver an
    // event twice.
    await backend.database.query('select app.consumes($1, $2)', [
      name,
      `select '${shop.id}'::uuid, unnest('{test.wanted,test.wanted}'::text[])`,
    ])
    const run = async (event: StoreEvent, { attempt }: { attempt: number }) => {
      // Noted before the throw, so that the failed attempt shows up in `seen` as well.
      seen.push(`${name} ${event.id} ${event.payload.n}`)
      if (name === 'test.flaky' && attempt === 1) throw new Error('down')
    }
    jobs.push(defineConsumer({ name, run }))
  }
  await emit(backend.database, shop.id, 'test.wanted', { n: 1 })
  await emit(backend.database, shop.id, 'test.other', { n: 2 })
  await emit(backend.database, rival.id, 'test.wanted', { n: 3 })
  // `mayFail` lets this run go on although the flaky consumer throws. Its retry is not due at
  // once, so the clock is moved before the second run.
  await runJobs(backend, { jobs, mayFail: true })
  await moveClock(backend, '1 minute')
  await runJobs(backend, { jobs })
  const id = (await take()).find((event) => event.payload.n === 1)?.id
  // Sorted, because the order between consumers is not promised. The same id in both flaky lines
  // shows that a retry keeps the event's id, by which a consumer can recognise a repeat.
  expect(seen.sort()).toEqual([`test.flaky ${id} 1`, `test.flaky ${id} 1`, `test.steady ${id} 1`])
})

test("a merchant's changes to a customer are emitted, and a save without a change is not", async () => {
  // A function, so that each request starts from a new query builder.
  const customers = () => backend.client(shop.token).from('customers')
  const { data } = await customers()
    .insert({ store_id: shop.id, name: 'Ada' })
    .select('id')
    .single()
    .throwOnError()
  // The first round saves the name that is already there and must emit nothing; the second changes
  // it and gives the one 'customer.updated'.
  for (const name of ['Ada', 'Ada L.']) await customers().update({ name }).eq('id', data.id).throwOnError()
  // The row stays and is marked as deleted. This counts as a deletion, not as one more update.
  await backend.database.query('update customers set deleted_at = now() where id = $1', [data.id])
  expect(await take()).toMatchObject([
    { type: 'customer.created', store_id: shop.id, payload: { id: data.id, name: 'Ada' } },
    { type: 'customer.updated', payload: { name: 'Ada L.' } },
    { type: 'customer.deleted' },
  ])
})

test('changes to the store and its payment providers are emitted', async () => {
  await backend.database.query(`update stores set store_name = 'Corner Shop' where id = $1`, [shop.id])
  // Works whether or not the shop already has a row of payment settings.
  await backend.database.query(
    'insert into payment_settings (store_id, paypal) values ($1, true) on conflict (store_id) do update set paypal = true',
    [shop.id],
  )
  expect(await take()).toMatchObject([
    { type: 'store.updated', payload: { store_name: 'Corner Shop' } },
    { type: 'payment_provider.connected', payload: { provider: 'paypal' } },
  ])
})

test('a product is emitted once a save, and its sales with the stock levels that they reach', async () => {
  // Product, variant and stock are written in one statement. The single event must already carry
  // the stock of 3, although that row belongs to the last of the three tables.
  const [variant] = await backend.database.query<{ id: string }>(
    `with p as (insert into products (store_id, name) values ($1, 'Tea') returning id),
       v as (insert into product_variants (store_id, product_id, sku, price) select $1, id, 'TEA', 4 from p returning id)
     insert into inventory_tracking (store_id, variant_id, stock, threshold) select $1, id, 3, 1 from v
     returning variant_id as id`,
    [shop.id],
  )
  expect(await take()).toMatchObject([{ type: 'product.created', payload: { variants: [{ stock: 3 }] } }])
  await backend.database.query(`update product_variants set price = 5 where sku = 'TEA'`)
  expect(await takeTypes()).toEqual(['product.updated'])

  const till = backend.client(await addEmployee(backend, shop, 'cashier'))
  const items = [{ variant_id: variant?.id ?? '', quantity: 1, price: 5 }]
  // One sale a round, from a stock of 3 with a threshold of 1: 3 to 2 emits no level, 2 to 1
  // reaches the threshold and is low, 1 to 0 is out of stock. At 0 the low level is not reported
  // as well.
  for (const levels of [[], ['product.stock_low'], ['product.out_of_stock']]) {
    const sale = {
      checkout_key: crypto.randomUUID(),
      items,
      total: 5,
      payment_method: 'cash',
      payment_provider: 'cash',
    }
    await till.rpc('create_pos_sale', { p_store_id: shop.id, p_payload: sale }).throwOnError()
    expect(await take()).toMatchObject([
      ...levels.map((type) => ({ type })),
      { type: 'payment.succeeded', payload: { amount: 5, items } },
    ])
  }
})

// Each case gives the variant as created, the change, and the level it must report. With a
// threshold of 1: two counted units and two codes stay at 2 and report nothing; two counted units
// and one code go from 2 to 1, which is low; one code that is removed goes from 1 to 0, which is
// out.
test.each([
  ['counted goods get codes', { stock: 2 }, { tracking_mode: 'barcode', scanned_barcodes: ['A', 'B'] }, []],
  ['only one of them is found', { stock: 2 }, { tracking_mode: 'barcode', scanned_barcodes: ['C'] }, ['low']],
  [
    'the last unit is gone',
    { tracking_mode: 'barcode', scanned_barcodes: ['D'] },
    { removed_barcodes: ['D'] },
    ['out'],
  ],
])(
  'when %s, a save tells of the stock that it leaves, and the log how it changed',
  async (name, before, change, levels) => {
    const client = backend.client(shop.token)
    const { data } = await client
      .rpc('create_product_with_variants', {
        p_store_id: shop.id,
        p_product: { name },
        p_variants: [{ sku: name, price: 5, threshold: 1, ...before }],
      })
      .throwOnError()
    // Drops the events of the creation, so that those of the save below stand alone.
    await take()
    const p_rows = [{ product: { id: data.product_id }, variants: [{ id: data.variant_ids[0], ...change }] }]
    await client.rpc('write_product_rows', { p_store_id: shop.id, p_rows }).throwOnError()
    const types = { low: 'product.stock_low', out: 'product.out_of_stock' }
    // The update of the product itself is left out here, as this test is about the stock levels.
    expect((await takeTypes()).filter((type) => type !== 'product.updated')).toEqual(
      levels.map((level) => types[level as keyof typeof types]),
    )
    // `take` does not clear this table, so it also covers the creation. The last case starts at
    // its threshold of 1 and still expects no alert for low stock.
    const alerts = await backend.database.query(
      'select trigger_key from transactional_notification_logs where record_id = $1',
      [data.product_id],
    )
    const counts = await backend.database.query(
      `select changed -> 'stock' as stock from audit_log where entity_type = 'inventory_tracking' and entity_id = $1`,
      [data.variant_ids[0]],
    )
    // The log must hold one change of stock from the old count to the new, or none when the count
    // stays at 2.
    expect(counts).toEqual(
      levels.map((level) => ({ stock: level === 'low' ? { from: 2, to: 1 } : { from: 1, to: 0 } })),
    )
    expect(alerts).toEqual(
      levels.map((level) => ({ trigger_key: level === 'low' ? 'low_stock' : 'out_of_stock' })),
    )
  },
)

test.each([
  ['an import emits nothing', true, []],
  ['a bulk edit emits each product', false, ['product.created', 'product.created']],
])('%s', async (_, isImport, types) => {
  // The SKU contains the flag, as in 'A-true' and 'A-false', so the two cases do not share SKUs in
  // the shop they both use.
  const rows = ['A', 'B'].map((name) => ({
    product: { name },
    variants: [{ sku: `${name}-${isImport}`, price: 1 }],
  }))
  const { data } = await backend
    .client(shop.token)
    .rpc('write_product_rows', { p_store_id: shop.id, p_rows: rows, p_is_import: isImport })
    .throwOnError()
  // Errors come back per row instead of failing the call. Without this check, an import whose rows
  // were all refused would also emit nothing and pass.
  expect(data.map((answer) => answer.error)).toEqual([undefined, undefined])
  expect(await takeTypes()).toEqual(types)
})

test("gift cards and promotions are emitted as their status changes, without a card's code", async () => {
  // Run one by one, as each status change has to be seen by itself. The updates reach both gift
  // cards, the draft and the sandbox one.
  for (const sql of [
    `insert into gift_cards (store_id, code, value, balance, status) values ($1, 'SECRET', 5, 5, 'draft')`,
    `insert into gift_cards (store_id, code, value, balance, environment) values ($1, 'TRY', 5, 5, 'sandbox')`,
    `update gift_cards set status = 'active' where store_id = $1`,
    `update gift_cards set status = 'expired' where store_id = $1`,
    `insert into promotions (store_id, name, status) values ($1, 'Spring', 'draft')`,
    `update promotions set status = 'active' where store_id = $1`,
    `update promotions set status = 'ended' where store_id = $1`,
  ])
    await backend.database.query(sql, [shop.id])
  const events = await take()
  // One card issued and one expired, though two went through the updates: the sandbox card stays
  // silent. A draft promotion is announced when it is made, a draft gift card not before it
  // becomes active.
  expect(events.map((event) => event.type)).toEqual([
    'gift_card.issued',
    'gift_card.expired',
    'promotion.created',
    'promotion.activated',
    'promotion.deactivated',
  ])
  // Searches the whole text of the events, so the code would be found at any depth of a payload.
  expect(JSON.stringify(events)).not.toContain('SECRET')
})

/** Each step is a statement on the store $1, with the events that it must emit. */
const LIFECYCLES: Record<string, [string, string[]][]> = {
  'a cart': [
    [addLines(2), ['cart.created']],
    [addLines(1), ['cart.updated']],
    ['update shopping_carts set updated_at = now() where store_id = $1', []],
    ['update shopping_carts set quantity = 2 where store_id = $1', ['cart.updated']],
    ['delete from shopping_carts where store_id = $1', ['cart.updated']],
  ],
  'a review': [
    ['insert into product_reviews (store_id, rating) values ($1, 5)', []],
    [`update product_reviews set status = 'approved' where store_id = $1`, ['review.approved']],
    ['update product_reviews set helpful_count = 1 where store_id = $1', []],
  ],
  'a sales channel': [
    [`insert into sales_channels (store_id, provider) values ($1, 'google')`, []],
    [`update sales_channels set status = 'connected' where store_id = $1`, ['channel.connected']],
    [
      `insert into channel_sync_logs (store_id, provider, status, trigger) values ($1, 'google', 'in_progress', 'manual')`,
      [],
    ],
    [
      `select app.finish_channel_sync(c.id, l.id, null)
       from sales_channels c join channel_sync_logs l using (store_id) where store_id = $1`,
      ['channel.sync.completed'],
    ],
  ],
  'a feed': [
    [
      `insert into merchant_ingestion_logs (store_id, status) values ($1, 'success')`,
      ['feed.sync.completed'],
    ],
  ],
  'a shipping provider': [
    ['insert into integration_settings (store_id, shippo_enabled) values ($1, true)', []],
    [
      'update integration_settings set shippo_token_vault_id = gen_random_uuid() where store_id = $1',
      ['shipping_provider.connected'],
    ],
    ['update integration_settings set shippo_test_mode = false where store_id = $1', []],
  ],
  'a payment': [
    [
      `insert into payment_transaction_logs (store_id, status) values ($1, 'success'), ($1, 'failed')`,
      ['payment.failed'],
    ],
    [`insert into returns (store_id, refund_method) values ($1, 'cash'), ($1, 'store_credit')`, []],
    [`select app.close_return(r, 5, refund_method) from returns r where store_id = $1`, ['payment.refunded']],
  ],
}

/**
 * Adds up to `count` lines to the cart of one session, a line for each product. Two lines in one
 * statement must still give a single 'cart.created', and a later line belongs to the same cart and
 * updates it. It has to remain a function declaration: `LIFECYCLES` calls it further up, which
 * works because declarations are hoisted.
 */
function addLines(count: number) {
  return `insert into shopping_carts (store_id, product_id, session_id, quantity, unit_price, total_price)
    select store_id, id, 'visit', 1, 5, 5 from products where store_id = $1 limit ${count}`
}

test.each(Object.entries(LIFECYCLES))('%s emits once at each step that matters', async (name, steps) => {
  // A store of its own for each lifecycle, because the statements change all rows of the store $1.
  const { id } = await openShop(backend, name.replaceAll(' ', '-'))
  // Two products, since `addLines(2)` takes its lines from them and would add fewer if there were
  // less.
  await backend.database.query(`insert into products (store_id, name) values ($1, 'Tea'), ($1, 'Mug')`, [id])
  await take()
  // The steps build on each other's rows and must run in order. An empty list is a check too: it
  // shows that a new timestamp, a helpful vote or a provider without its token does not emit.
  for (const [sql, types] of steps) {
    await backend.database.query(sql, [id])
    // The statement serves as the message, so that a failure names its step.
    expect(await takeTypes(), sql).toEqual(types)
  }
})

test('a collection is emitted when it is made, and when its details or products change', async () => {
  const client = backend.client(shop.token)
  const collections = () => client.from('product_collections')
  const { data } = await collections()
    .insert({ store_id: shop.id, name: 'Summer' })
    .select('id')
    .single()
    .throwOnError()
  await collections().update({ name: 'Autumn' }).eq('id', data.id).throwOnError()
  const products = await backend.database.query<{ id: string }>(
    `insert into products (store_id, name) values ($1, 'Scarf') returning id`,
    [shop.id],
  )
  const members = {
    p_store_id: shop.id,
    p_collection_id: data.id,
    p_product_ids: products.map(({ id }) => id),
  }
  await client.rpc('set_collection_members', members).throwOnError()
  // The same members again: nothing changes, so the list below has one 'collection.updated' for
  // the products, not two.
  await client.rpc('set_collection_members', members).throwOnError()
  expect(await take()).toMatchObject([
    { type: 'collection.created', payload: { name: 'Summer' } },
    { type: 'collection.updated', payload: { name: 'Autumn' } },
    { type: 'product.created' },
    { type: 'collection.updated', payload: { product_ids: members.p_product_ids } },
  ])
})
