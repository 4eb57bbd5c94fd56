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
beforeEach(async () => void (await take()))
afterAll(() => backend.close())

const takeTypes = async () => (await take()).map((event) => event.type)

test('a rolled-back write emits nothing', async () => {
  const write = backend.database.transaction(async (inside) => {
    await inside.query(`insert into customers (store_id, name) values ($1, 'Ada')`, [shop.id])
    await emit(inside, shop.id, 'order.paid', {})
    expect(await inside.query('select from app.jobs')).toHaveLength(2)
    throw new Error('rolled back')
  })
  await expect(write).rejects.toThrow('rolled back')
  expect(await take()).toEqual([])
})

test("a deleted store takes its waiting events along, and no other store's", async () => {
  const closing = await openShop(backend, 'Closing')
  for (const { id } of [closing, shop]) await emit(backend.database, id, 'order.paid', {})
  await backend.database.query('delete from stores where id = $1', [closing.id])
  expect(await take()).toMatchObject([{ store_id: shop.id }])
})

test('a consumer gets the types and stores that it subscribes to; only the one that failed is retried', async () => {
  const rival = await openShop(backend, 'Rival')
  const seen: string[] = []
  const jobs = []
  for (const name of ['test.steady', 'test.flaky']) {
    await backend.database.query('select app.consumes($1, $2)', [
      name,
      `select '${shop.id}'::uuid, unnest('{test.wanted,test.wanted}'::text[])`,
    ])
    const run = async (event: StoreEvent, { attempt }: { attempt: number }) => {
      seen.push(`${name} ${event.id} ${event.payload.n}`)
      if (name === 'test.flaky' && attempt === 1) throw new Error('down')
    }
    jobs.push(defineConsumer({ name, run }))
  }
  await emit(backend.database, shop.id, 'test.wanted', { n: 1 })
  await emit(backend.database, shop.id, 'test.other', { n: 2 })
  await emit(backend.database, rival.id, 'test.wanted', { n: 3 })
  await runJobs(backend, { jobs, mayFail: true })
  await moveClock(backend, '1 minute')
  await runJobs(backend, { jobs })
  const id = (await take()).find((event) => event.payload.n === 1)?.id
  expect(seen.sort()).toEqual([`test.flaky ${id} 1`, `test.flaky ${id} 1`, `test.steady ${id} 1`])
})

test("a merchant's changes to a customer are emitted, and a save without a change is not", async () => {
  const customers = () => backend.client(shop.token).from('customers')
  const { data } = await customers()
    .insert({ store_id: shop.id, name: 'Ada' })
    .select('id')
    .single()
    .throwOnError()
  for (const name of ['Ada', 'Ada L.']) await customers().update({ name }).eq('id', data.id).throwOnError()
  await backend.database.query('update customers set deleted_at = now() where id = $1', [data.id])
  expect(await take()).toMatchObject([
    { type: 'customer.created', store_id: shop.id, payload: { id: data.id, name: 'Ada' } },
    { type: 'customer.updated', payload: { name: 'Ada L.' } },
    { type: 'customer.deleted' },
  ])
})

test('changes to the store and its payment providers are emitted', async () => {
  await backend.database.query(`update stores set store_name = 'Corner Shop' where id = $1`, [shop.id])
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

test.each([
  ['an import emits nothing', true, []],
  ['a bulk edit emits each product', false, ['product.created', 'product.created']],
])('%s', async (_, isImport, types) => {
  const rows = ['A', 'B'].map((name) => ({
    product: { name },
    variants: [{ sku: `${name}-${isImport}`, price: 1 }],
  }))
  const { data } = await backend
    .client(shop.token)
    .rpc('write_product_rows', { p_store_id: shop.id, p_rows: rows, p_is_import: isImport })
    .throwOnError()
  expect(data.map((answer) => answer.error)).toEqual([undefined, undefined])
  expect(await takeTypes()).toEqual(types)
})

test("gift cards and promotions are emitted as their status changes, without a card's code", async () => {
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
  expect(events.map((event) => event.type)).toEqual([
    'gift_card.issued',
    'gift_card.expired',
    'promotion.created',
    'promotion.activated',
    'promotion.deactivated',
  ])
  expect(JSON.stringify(events)).not.toContain('SECRET')
})
