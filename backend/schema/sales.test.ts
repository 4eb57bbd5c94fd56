import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { Json, Database as Tables } from '../../src/foundation/database.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { employ, openShop, type Shop } from '../testing/shops.ts'

type Fields = Record<string, Json>

let backend: TestBackend
let shop: Shop
let rival: Shop
let till: SupabaseClient<Tables>

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  till = backend.client(await employ(backend, shop, 'cashier'))
})
afterAll(() => backend.close())

/** Stores a row, the shop's own unless it names another store, and answers its id. */
async function add(table: string, row: Fields): Promise<string> {
  const columns = Object.entries({ store_id: shop.id, ...row })
  const isJson = (value: Json) => typeof value === 'object' && value !== null
  const [stored] = await backend.database.query<{ id: string }>(
    `insert into ${table} (${columns.map(([name]) => name)})
     values (${columns.map(([, value], at) => `$${at + 1}${isJson(value) ? '::text::jsonb' : ''}`)}) returning *`,
    columns.map(([, value]) => (isJson(value) ? JSON.stringify(value) : value)),
  )
  return stored?.id ?? ''
}

async function read<Value>(sql: string, ...values: unknown[]): Promise<Value | undefined> {
  const [row] = await backend.database.query<{ value: Value }>(`select (${sql}) as value`, values)
  return row?.value
}

interface Goods {
  product: string
  variant: string
}

async function goods(price: number, stock: number, store = shop): Promise<Goods> {
  const product = await add('products', { store_id: store.id, name: 'Thing' })
  const variant = await add('product_variants', {
    store_id: store.id,
    product_id: product,
    sku: crypto.randomUUID(),
    price,
  })
  await add('inventory_tracking', { store_id: store.id, variant_id: variant, stock })
  return { product, variant }
}
const stockOf = ({ variant }: Goods) =>
  read<number>('select stock from inventory_tracking where variant_id = $1', variant)

const CASH = { payment_method: 'cash', payment_provider: 'cash' }
/** One of the goods at 10, paid in cash under a key of its own. */
const saleOf = (item: Goods, changes: Fields = {}): Fields => ({
  checkout_key: crypto.randomUUID(),
  items: [{ variant_id: item.variant, quantity: 1, price: 10 }],
  total: 10,
  ...CASH,
  ...changes,
})
async function commit(payload: Fields, client = till) {
  const { data, error } = await client.rpc('create_pos_sale', { p_store_id: shop.id, p_payload: payload })
  return data?.sale_id ?? error?.message ?? ''
}
const SOLD = /^[0-9a-f-]{36}$/

const ask = async (payload: Fields) => {
  const { data } = await till
    .rpc('compute_checkout_totals', { p_store_id: shop.id, p_input: payload })
    .throwOnError()
  return data
}
/** Money that a provider took for the till. */
const pay = (reference: string, amount: number, receipt: string | null = null, store = shop) =>
  add('app.payments', {
    store_id: store.id,
    provider: 'paypal',
    reference,
    receipt,
    amount,
    charged: amount,
    currency: 'USD',
    paid_at: '2026-01-01',
  })
const BY_PAYPAL = { payment_method: 'paypal', payment_provider: 'paypal' }
const RUNNING = { status: 'active', start_date: '2020-01-01', end_date: '2999-12-31' }

describe('a sale is refused whole', () => {
  const refused = async (item: Goods, changes: Fields, reason: RegExp) => {
    const state = () =>
      read<string>(
        `select concat(count(*), ' ', (select count(*) from sale_items), ' ', (select sum(stock) from inventory_tracking),
           ' ', (select sum(balance) from gift_cards), ' ', (select sum(budget_spent) from campaigns)) from sales`,
      )
    const before = await state()
    expect(await commit(saleOf(item, changes))).toMatch(reason)
    expect(await state()).toBe(before)
  }

  test.each([-1, 0, 0.5, null])('with a quantity of %s', async (quantity) => {
    const item = await goods(10, 5)
    const line = { variant_id: item.variant, price: 10, quantity }
    await refused(item, { items: [line], total: 10 * (quantity ?? 1) }, /Quantities must be whole/)
    // Nor does one bring down what another line costs.
    await refused(item, { items: [{ ...line, quantity: 2 }, line] }, /Quantities must be whole/)
  })

  test.each([
    ['a price of its own', { items: 'cheap', total: 1 }, /comes to 10\S* instead of 1/],
    ['a total of its own', { total: 0 }, /comes to 10\S* instead of 0/],
    ['no total', { total: null }, /comes to 10/],
    ['too little cash', { change: -5 }, /smaller than the total/],
    ['nothing in the cart', { items: [] }, /cart is empty/],
    ['money that nobody reported', { payment_method: 'mpesa', payment_provider: 'manual' }, /not confirmed/],
    ['a card payment said to be cash', { payment_method: 'stripe' }, /not confirmed/],
    ['somebody else as its customer', { customer_id: crypto.randomUUID() }, /customer does not belong/],
  ])('with %s', async (_, changes, reason) => {
    const item = await goods(10, 5)
    const cheap = [{ variant_id: item.variant, quantity: 1, price: 1 }]
    await refused(
      item,
      { ...changes, ...('items' in changes && changes.items === 'cheap' && { items: cheap }) },
      reason,
    )
  })

  test("with another store's goods, or as somebody who may not sell", async () => {
    const item = await goods(10, 5)
    await refused(await goods(10, 5, rival), {}, /no longer in the catalogue/)
    const clerk = backend.client(await employ(backend, shop, 'nobody'))
    expect(await commit(saleOf(item), clerk)).toMatch(/role does not allow/)
    expect(await commit(saleOf(item), backend.client(rival.token))).toMatch(/not authorized/)
    expect(await commit(saleOf(item), backend.client())).toMatch(/permission denied/)
  })

  test('when it gives away more than its offer', async () => {
    const item = await goods(10, 5)
    const offer = await add('promotions', {
      name: 'One free',
      type: 'bogo',
      ...RUNNING,
      bogo_required_products: [{ productId: item.product, quantity: 1 }],
      bogo_free_products: [{ productId: item.product, quantity: 1 }],
    })
    const giving = (quantity: number, { variant }: Goods) => ({
      applied_promotions: [{ id: offer }],
      free_items: [{ variant_id: variant, quantity }],
    })
    await refused(item, giving(2, item), /gives these products away/)
    await refused(item, giving(0.5, item), /gives these products away/)
    await refused(item, giving(-1, item), /gives these products away/)
    await refused(item, giving(1, await goods(99, 1)), /gives these products away/)
    expect(await commit(saleOf(item, giving(1, item)))).toMatch(SOLD)
    expect(await stockOf(item)).toBe(3)
  })
})

test('goods named by their product alone leave the stock as well', async () => {
  const item = await goods(10, 5)
  expect(await commit(saleOf(item, { items: [{ id: item.product, quantity: 2 }], total: 20 }))).toMatch(SOLD)
  expect(await stockOf(item)).toBe(3)
})

test('a checkout that is done takes neither other goods nor a second payment', async () => {
  const [item, other] = [await goods(10, 5), await goods(10, 5)]
  const sale = saleOf(item)
  const id = await commit(sale)
  expect(await commit({ ...sale, change: 5 })).toBe(id)
  expect(await commit({ ...sale, items: saleOf(other).items ?? [] })).toMatch(
    /already completed with other items/,
  )
  await pay('twice', 10)
  expect(await commit({ ...sale, ...BY_PAYPAL, payment_reference: 'twice' })).toMatch(
    /Refund the second payment/,
  )
  expect(await Promise.all([item, other].map(stockOf))).toEqual([4, 5])
})

test('an offer with a figure missing or impossible never makes the goods free or dearer', async () => {
  const item = await goods(10, 5)
  const offer = async (table: string, row: Fields) => [await add(table, { name: 'Odd', ...RUNNING, ...row })]
  const campaigns = { budget: 1000 }
  const bundle = { type: 'bundle', bundle_products: [{ productId: item.product, quantity: 1 }] }
  const card = { code: 'odd', value: 5, balance: 5, maximum_usage_percentage: 300 }
  for (const [chosen, total] of [
    [
      {
        campaign_ids: await offer('campaigns', {
          ...campaigns,
          discount_type: 'fixed_amount',
          discount_value: null,
        }),
      },
      10,
    ],
    [{ campaign_ids: await offer('campaigns', { ...campaigns, discount_value: null }) }, 9.5],
    [{ campaign_ids: await offer('campaigns', { ...campaigns, discount_value: -50 }) }, 10],
    [{ promotion_ids: await offer('promotions', bundle) }, 10],
    [{ promotion_ids: await offer('promotions', { type: 'fixed', value: '999' }) }, 0],
    [{ gift_card_id: await add('gift_cards', card) }, 5],
  ] as [Fields, number][]) {
    expect(await ask({ ...saleOf(item), ...chosen })).toMatchObject({ total })
  }
})

test('an offer named twice is given once', async () => {
  const item = await goods(10, 5)
  const tenth = await add('promotions', { name: 'Tenth', type: 'percentage', value: '10', ...RUNNING })
  const week = await add('campaigns', { name: 'Week', budget: 1000, discount_value: 10, ...RUNNING })
  const twice = (id: string) => [id, id.toUpperCase()]
  const chosen = { promotion_ids: twice(tenth), campaign_ids: twice(week) }
  expect(await ask({ ...saleOf(item), ...chosen })).toMatchObject({ total: 8 })
})

describe('money that came in', () => {
  test('buys one sale, whichever of its names is given', async () => {
    const item = await goods(10, 5)
    await pay('order-1', 10, 'capture-1')
    const by = (reference: string) => saleOf(item, { ...BY_PAYPAL, payment_reference: reference })
    expect(await commit(by('capture-1'))).toMatch(SOLD)
    expect(await commit(by('order-1'))).toMatch(/another sale has used it/)
    expect(await commit(by('capture-1'))).toMatch(/another sale has used it/)
    await pay('foreign', 10, null, rival)
    expect(await commit(by('foreign'))).toMatch(/not confirmed/)
  })

  test('for the rest of a gift card takes its share from that card', async () => {
    const item = await goods(10, 5)
    const card = await add('gift_cards', { code: crypto.randomUUID(), value: 8, balance: 8 })
    const sale = saleOf(item, { ...BY_PAYPAL, payment_reference: 'rest', total: 2 })
    expect(await ask({ ...sale, gift_card_id: card })).toMatchObject({ total: 2, gift_card_discount: 8 })
    await pay('rest', 2)
    // The sale names none.
    expect(await commit(sale)).toMatch(SOLD)
    expect(await read('select balance from gift_cards where id = $1', card)).toBe(0)
  })

  test('is not turned away because a campaign has gone', async () => {
    const item = await goods(10, 5)
    const week = await add('campaigns', { name: 'Week', budget: 100, discount_value: 50, ...RUNNING })
    const sale = saleOf(item, { ...BY_PAYPAL, payment_reference: 'half', total: 5 })
    await ask({ ...sale, campaign_ids: [week] })
    await pay('half', 5)
    await backend.database.query('delete from campaigns where id = $1', [week])
    expect(await commit(sale)).toMatch(SOLD)
  })
})

test('8 tills at once spend no card, budget or payment twice', async () => {
  const item = await goods(10, 100)
  const atOnce = async (changes: Fields) => {
    const answers = await Promise.all(Array.from({ length: 8 }, () => commit(saleOf(item, changes))))
    return answers.filter((answer) => SOLD.test(answer)).length
  }
  const card = await add('gift_cards', { code: 'A', value: 100, balance: 25 })
  expect(await atOnce({ gift_card_id: card, total: 0 })).toBe(2)
  const once = await add('gift_cards', { code: 'B', value: 100, balance: 100, max_redemptions: 1 })
  expect(await atOnce({ gift_card_id: once, total: 0 })).toBe(1)
  const week = await add('campaigns', { name: 'Week', budget: 16, discount_value: 50, ...RUNNING })
  expect(await atOnce({ applied_campaigns: [{ id: week }], total: 5 })).toBe(3)
  await pay('shared', 10)
  expect(await atOnce({ ...BY_PAYPAL, payment_reference: 'shared' })).toBe(1)
  expect(await stockOf(item)).toBe(93)
  expect(
    await read(
      `select jsonb_build_array(sum(balance), (select budget_spent from campaigns where id = $1)) from gift_cards where code in ('A', 'B')`,
      week,
    ),
  ).toEqual([95, 15])
})
