/*
 * Sells through the database functions that a till calls and reads the tables afterwards to see
 * what became of stock, gift cards, budgets and payments. A helper builds the payload of a sale, a
 * second has it priced, and a third commits it and returns the sale's id or the error's text,
 * which the tests match. Goods, offers and payments are inserted directly, past the client's
 * rights. Nearly all tests share one shop and nothing is rolled back, so they make their own goods
 * and offers, and a changed store setting lasts. Several tests send calls at once, to show that
 * nothing is spent twice.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { Json, Database as Tables } from '../../src/foundation/backend/database.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../testing/shops.ts'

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
  // Signed in as a cashier, so sales run with the rights of an ordinary till and not with the
  // owner's.
  till = backend.client(await addEmployee(backend, shop, 'cashier'))
})
afterAll(() => backend.close())

/** Stores a row, the shop's own unless it names another store, and returns its id. */
async function add(table: string, row: Fields): Promise<string> {
  // The row is spread last, so a store_id in it replaces the shop's.
  const columns = Object.entries({ store_id: shop.id, ...row })
  // Arrays count as JSON as well. Null does not, and is stored as an SQL null instead of a JSON
  // one.
  const isJson = (value: Json) => typeof value === 'object' && value !== null
  // The lists of names and placeholders are arrays, which the template joins with commas. JSON
  // travels as text and is parsed by the database through ::text::jsonb.
  const [stored] = await backend.database.query<{ id: string }>(
    `insert into ${table} (${columns.map(([name]) => name)})
     values (${columns.map(([, value], at) => `$${at + 1}${isJson(value) ? '::text::jsonb' : ''}`)}) returning *`,
    columns.map(([, value]) => (isJson(value) ? JSON.stringify(value) : value)),
  )
  // A table whose rows have no id gives an empty string, which callers that need no id ignore.
  return stored?.id ?? ''
}

/**
 * The parentheses allow either a query or a bare expression such as app.held($1). A query must
 * yield one column and at most one row; without a row the value is null.
 */
async function read<Value>(sql: string, ...values: unknown[]): Promise<Value | undefined> {
  const [row] = await backend.database.query<{ value: Value }>(`select (${sql}) as value`, values)
  return row?.value
}

interface Goods {
  product: string
  variant: string
}

/**
 * Makes a product with a single variant and its count in stock. The sku is random, so goods made
 * by different tests don't collide.
 */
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

/**
 * Method and provider go together: a sale that changes just one of them is refused as not
 * confirmed.
 */
const CASH = { payment_method: 'cash', payment_provider: 'cash' }
/** One of the goods at 10, paid in cash under a key of its own. */
const saleOf = (item: Goods, changes: Fields = {}): Fields => ({
  checkout_key: crypto.randomUUID(),
  items: [{ variant_id: item.variant, quantity: 1, price: 10 }],
  total: 10,
  ...CASH,
  ...changes,
})
/**
 * Returns the error's text instead of throwing, so a test can match either outcome and calls sent
 * at once all finish.
 */
async function commit(payload: Fields, client = till) {
  const { data, error } = await client.rpc('create_pos_sale', { p_store_id: shop.id, p_payload: payload })
  return data?.sale_id ?? error?.message ?? ''
}
/**
 * Matches a whole UUID. An error message has spaces and other letters, so it can't pass for a
 * sale.
 */
const SOLD = /^[0-9a-f-]{36}$/

/**
 * Prices a cart without selling it. Unlike commit it throws on an error, since the tests expect
 * pricing to succeed.
 */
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
/**
 * Needs a payment_reference beside it that names money stored with pay, by its reference or its
 * receipt.
 */
const BY_PAYPAL = { payment_method: 'paypal', payment_provider: 'paypal' }
/**
 * Wide enough that an offer never fails for its dates, so a refusal must have another reason.
 */
const RUNNING = { status: 'active', start_date: '2020-01-01', end_date: '2999-12-31' }

describe('a sale is refused whole', () => {
  // Takes five figures over all stores before and after: sales, sale lines, pieces in stock, gift
  // card balances and campaign spending. Equal text means that the refused call left no part of
  // itself behind. It relies on the tests of this file running one after another.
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
    // The total follows the quantity, for instance 5 for half a piece, so the quantity is what is
    // wrong and not the sum.
    await refused(item, { items: [line], total: 10 * (quantity ?? 1) }, /Quantities must be whole/)
    // Nor does one bring down what another line costs.
    await refused(item, { items: [{ ...line, quantity: 2 }, line] }, /Quantities must be whole/)
  })

  test('with more charged to its gift card than the till showed', async () => {
    const gift_card_id = await add('gift_cards', { code: 'shown', value: 50, balance: 50 })
    // The goods cost 20 and the card holds 50, so the card would pay all 20, though the customer
    // was shown 10. The total is 0 in both cases, so comparing totals alone would miss it.
    const shown = { gift_card_id, gift_card_amount: 10, total: 0 }
    await refused(await goods(20, 5), shown, /now pays 20\S* instead of 10/)
  })

  test.each([
    ['a price of its own', { items: 'cheap', total: 1 }, /comes to 10\S* instead of 1/],
    ['a total of its own', { total: 0 }, /comes to 10\S* instead of 0/],
    ['no total', { total: null }, /comes to 10/],
    ['too little cash', { change: -5 }, /smaller than the total/],
    ['nothing in the cart', { items: [] }, /cart is empty/],
    ['money that nobody reported', { payment_method: 'mpesa', payment_provider: 'manual' }, /not confirmed/],
    ['a card payment said to be cash', { payment_method: 'stripe' }, /not confirmed/],
    ['cash said to be in the bank', { payment_method: 'card', payment_provider: 'manual' }, /not confirmed/],
    ['change that is no number', { change: 'NaN' }, /change is no amount/],
    ['somebody else as its customer', { customer_id: crypto.randomUUID() }, /customer does not belong/],
  ])('with %s', async (_, changes, reason) => {
    const item = await goods(10, 5)
    // The table above is built before any goods exist, so it says 'cheap' and the line is made
    // here. It claims a price of 1 for goods that the catalogue has at 10.
    const cheap = [{ variant_id: item.variant, quantity: 1, price: 1 }]
    await refused(
      item,
      { ...changes, ...('items' in changes && changes.items === 'cheap' && { items: cheap }) },
      reason,
    )
  })

  test("with another store's goods, or as somebody who may not sell", async () => {
    const item = await goods(10, 5)
    const foreignItem = await goods(10, 5, rival)
    // Even when they are deleted, another store's goods are refused without their name. The shop's
    // own deleted goods are named, as the next test shows.
    await backend.database.query('update product_variants set deleted_at = now() where id = $1', [
      foreignItem.variant,
    ])
    await refused(foreignItem, {}, /^One of the items is no longer in the catalogue/)
    // Three refusals with three messages: an employee whose role may not sell, the owner of
    // another store, and a visitor, who has no right to call the function at all.
    const clerk = backend.client(await addEmployee(backend, shop, 'nobody'))
    expect(await commit(saleOf(item), clerk)).toMatch(/role does not allow/)
    expect(await commit(saleOf(item), backend.client(rival.token))).toMatch(/not authorized/)
    expect(await commit(saleOf(item), backend.client())).toMatch(/permission denied/)
  })

  test('with deleted goods, which it names, since a cart may hold dozens', async () => {
    const item = await goods(10, 5)
    await backend.database.query('update product_variants set deleted_at = now() where id = $1', [
      item.variant,
    ])
    await refused(item, {}, /^No longer in the catalogue: Thing\.$/)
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
    // Claims the offer and takes a number of pieces of a variant for nothing, beside the one piece
    // that saleOf pays for.
    const giving = (quantity: number, { variant }: Goods) => ({
      applied_promotions: [{ id: offer }],
      free_items: [{ variant_id: variant, quantity }],
    })
    await refused(item, giving(2, item), /gives these products away/)
    await refused(item, giving(0.5, item), /gives these products away/)
    await refused(item, giving(-1, item), /gives these products away/)
    // The wrong product, even one piece of it, is not what the offer gives.
    await refused(item, giving(1, await goods(99, 1)), /gives these products away/)
    // A second size of the same product at 99. The offer names products and not sizes, so without
    // a check on the price somebody could buy the one at 10 and take this one free.
    const dearer = await add('product_variants', { product_id: item.product, sku: 'DEAR', price: 99 })
    await add('inventory_tracking', { variant_id: dearer, stock: 2 })
    const free = giving(1, { ...item, variant: dearer })
    await refused(item, free, /gives these products away/)
    // Paying for both sizes, 10 + 99 = 109, doesn't make the dearer one free either.
    const both = [item.variant, dearer].map((variant_id) => ({ variant_id, quantity: 1 }))
    await refused(item, { ...free, items: both, total: 109 }, /gives these products away/)
    expect(await commit(saleOf(item, giving(1, item)))).toMatch(SOLD)
    // Of 5 pieces one was sold and one given away. The refused attempts before took none.
    expect(await stockOf(item)).toBe(3)
  })
})

test('a free line counts as discount given, once, and only when it is handed over', async () => {
  const [tea, cake, mug] = [await goods(10, 5), await goods(10, 5), await goods(4, 5)]
  // Buying the given product earns two free mugs worth 4 each. Two such offers let four mugs go in
  // one sale.
  const mugWith = ({ product }: Goods) =>
    add('promotions', {
      name: 'Free mugs',
      type: 'bogo',
      ...RUNNING,
      bogo_required_products: [{ productId: product, quantity: 1 }],
      bogo_free_products: [{ productId: mug.product, quantity: 2 }],
    })
  const offers = [await mugWith(tea), await mugWith(cake)]
  // Names the goods by product alone. The total is 10 + 10 + 4 = 24 whatever is given away, since
  // free items are no part of it.
  const sale = (free_items: { variant_id: string; quantity: number }[]) =>
    saleOf(tea, {
      items: [tea, cake, mug].map(({ product }) => ({ id: product, quantity: 1 })),
      total: 24,
      applied_promotions: offers.map((id) => ({ id })),
      free_items,
    })
  expect(await commit(sale([]))).toMatch(SOLD)
  expect(await commit(sale([{ variant_id: mug.variant, quantity: 3 }]))).toMatch(SOLD)
  // The first sale handed over no mug and so gave nothing, yet it counts as a use. In the second
  // the first offer covers two of the three mugs, 8, and the other the third, 4. Counting each mug
  // under both offers would give more than the 12 handed out. Ordering by array_position returns
  // the rows in the order of offers.
  expect(
    await backend.database.query(
      `select usage_count as uses, total_discount_given::float8 as given from promotions
       where id = any ($1::uuid[]) order by array_position($1::uuid[], id)`,
      [offers],
    ),
  ).toEqual([
    { uses: 2, given: 8 },
    { uses: 2, given: 4 },
  ])
})

test('the public receipt names the size of what was sold', async () => {
  const tea = await goods(10, 5)
  // Sells with the descriptive fields that a till sends along, then reads the receipt as a
  // visitor, who needs nothing but the sale's id.
  const nameOf = async (item: Record<string, string | Record<string, string>>) => {
    const sale = await commit(saleOf(tea, { items: [{ variant_id: tea.variant, quantity: 1, item }] }))
    const { data } = await backend
      .client()
      .rpc('get_public_sale', { p_sale_id: sale })
      .single()
      .throwOnError()
    return data.items[0]?.name
  }
  // Stands among the attributes in both cases and must not appear in the name. With a size the
  // receipt shows its value; with the condition alone it falls back on the variant's name.
  const condition = 'new'
  expect(
    await nameOf({
      name: 'Tea',
      variant_name: 'Size: 250 g',
      variant_attributes: { Size: '250 g', condition },
    }),
  ).toBe('Tea, 250 g')
  expect(await nameOf({ name: 'Tea', variant_name: 'Small', variant_attributes: { condition } })).toBe(
    'Tea, Small',
  )
})

test('every receipt of a sale lists its lines in the order of the cart', async () => {
  const cart = await Promise.all([1, 2, 3, 4, 5, 6].map(() => goods(10, 9)))
  const items = cart.map(({ variant }, at) => ({ variant_id: variant, quantity: at + 1 }))
  const sale = await commit(saleOf(cart[0] as Goods, { items, total: 210 }))
  const inOrder = [1, 2, 3, 4, 5, 6]
  // Sorting by created_at restores the cart only if the lines of one sale get different times, so
  // they can't share a single timestamp.
  const kept = await till.from('sale_items').select('quantity').eq('sale_id', sale).order('created_at')
  expect(kept.data?.map(({ quantity }) => quantity)).toEqual(inOrder)
  const receipt = await till.rpc('get_public_sale', { p_sale_id: sale }).single().throwOnError()
  expect(receipt.data.items.map(({ quantity }) => quantity)).toEqual(inOrder)
})

test('goods named by their product alone leave the stock as well', async () => {
  const item = await goods(10, 5)
  // No variant is named, so the database has to find it from the product before it can take 2 of
  // the 5 pieces.
  expect(await commit(saleOf(item, { items: [{ id: item.product, quantity: 2 }], total: 20 }))).toMatch(SOLD)
  expect(await stockOf(item)).toBe(3)
})

test('a code sent for goods that are counted keeps nothing in stock', async () => {
  const item = await goods(10, 5)
  await add('barcode_inventory', { variant_id: item.variant, barcode: 'left-over' })
  // The variant is counted by number and not by barcode, so a scanned code must not stand in for
  // the deduction from stock.
  const items = [{ variant_id: item.variant, quantity: 1, scanned_barcodes: ['left-over'] }]
  expect(await commit(saleOf(item, { items }))).toMatch(SOLD)
  expect(await stockOf(item)).toBe(4)
})

test('a gift card of two uses at half its value each is spent by the second', async () => {
  const item = await goods(10, 5)
  const limits = { maximum_usage_percentage: 50, max_redemptions: 2 }
  const gift_card_id = await add('gift_cards', { code: 'halves', value: 10, balance: 10, ...limits })
  // The card takes 5 off both times. Were the half reckoned on what remains, the second use would
  // bring 2.50 and a total of 5 would be refused.
  for (const use of ['first', 'second']) {
    expect(await commit(saleOf(item, { gift_card_id, total: 5 })), use).toMatch(SOLD)
  }
  expect(await read('select balance from gift_cards where id = $1', gift_card_id)).toBe(0)
})

test('the hours of a gift card are those of New York where the store names no zone', async () => {
  await backend.database.query('update stores set timezone = null where id = $1', [shop.id])
  // Hours as HH:MM:SS on a 24-hour clock. The window reaches from an hour ago to an hour ahead, so
  // around midnight in New York it runs over the end of the day, such as 23:30 to 01:30.
  const inHours = (hours: number) =>
    new Date(Date.now() + hours * 3_600_000).toLocaleTimeString('en-GB', { timeZone: 'America/New_York' })
  const card = await add('gift_cards', {
    code: 'hours',
    value: 5,
    balance: 5,
    usage_restrictions: { time_restrictions: { allowed_hours: { start: inHours(-1), end: inHours(1) } } },
  })
  // The price of 10 falls to 5 only if the card counts as valid at this hour.
  expect(await ask({ ...saleOf(await goods(10, 5)), gift_card_id: card })).toMatchObject({ total: 5 })
})

test('a checkout that is done takes neither other goods nor a second payment', async () => {
  const [item, other] = [await goods(10, 5), await goods(10, 5)]
  const sale = saleOf(item)
  const id = await commit(sale)
  // The same checkout_key with the same goods is a repeat, as after a lost answer. It returns the
  // first sale's id although the change differs.
  expect(await commit({ ...sale, change: 5 })).toBe(id)
  expect(await commit({ ...sale, items: saleOf(other).items ?? [] })).toMatch(
    /already completed with other items/,
  )
  // Real money this time, so answering with the old sale would hide that the customer paid twice.
  await pay('twice', 10)
  expect(await commit({ ...sale, ...BY_PAYPAL, payment_reference: 'twice' })).toMatch(
    /Refund the second payment/,
  )
  // One piece went for the first commit, and none for the three calls that repeated its key.
  expect(await Promise.all([item, other].map(stockOf))).toEqual([4, 5])
})

test('an offer with a figure missing or impossible never makes the goods free or dearer', async () => {
  const item = await goods(10, 5)
  // Returns a list of one id, the form that campaign_ids and promotion_ids take.
  const offer = async (table: string, row: Fields) => [await add(table, { name: 'Odd', ...RUNNING, ...row })]
  const campaigns = { budget: 1000 }
  const bundle = { type: 'bundle', bundle_products: [{ productId: item.product, quantity: 1 }] }
  const card = { code: 'odd', value: 5, balance: 5, maximum_usage_percentage: 300 }
  // Pairs what is chosen with what 10 then comes to. A missing fixed amount or a negative
  // percentage takes nothing off, and a campaign without a percentage counts as 5, giving 9.50. A
  // fixed 999 stops at 0, 12.5 percent leaves 8.75, and a card with a limit of 300 percent still
  // pays no more than its 5.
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
    [{ promotion_ids: await offer('promotions', { type: 'percentage', value: '12.5' }) }, 8.75],
    [{ campaign_ids: await offer('campaigns', { ...campaigns, discount_value: 12.5 }) }, 8.75],
    [{ gift_card_id: await add('gift_cards', card) }, 5],
  ] as [Fields, number][]) {
    expect(await ask({ ...saleOf(item), ...chosen })).toMatchObject({ total })
  }
})

test('an offer named twice is given once', async () => {
  const item = await goods(10, 5)
  const tenth = await add('promotions', { name: 'Tenth', type: 'percentage', value: '10', ...RUNNING })
  const week = await add('campaigns', { name: 'Week', budget: 1000, discount_value: 10, ...RUNNING })
  // The second spelling is the same UUID in capitals, so comparing ids as plain text would take it
  // for another offer.
  const twice = (id: string) => [id, id.toUpperCase()]
  const chosen = { promotion_ids: twice(tenth), campaign_ids: twice(week) }
  // 10 less a tenth is 9, and a tenth off that leaves 8.10. Given twice, the offers would leave
  // 6.56.
  expect(await ask({ ...saleOf(item), ...chosen })).toMatchObject({ total: 8.1 })
})

test('a percentage counts on what the offers before it have left', async () => {
  const bag = await goods(5690, 5)
  const half = (name: string) => add('promotions', { name, type: 'percentage', value: '50%', ...RUNNING })
  const promotion_ids = [await half('Half'), await half('Half of the rest')]
  const week = await add('campaigns', { name: 'Week', budget: 1000, discount_value: 10, ...RUNNING })
  // Promotions come before campaigns: 5690 loses 2845, then half of the remaining 2845, then a
  // tenth of the remaining 1422.50. Adding up the percentages would instead give the bag away.
  const priced = await ask({ ...saleOf(bag), promotion_ids, campaign_ids: [week] })
  expect(priced).toMatchObject({
    promotion_discounts: [{ discount: 2845 }, { discount: 1422.5 }],
    campaign_discounts: [{ discount: 142.25 }],
    total: 1280.25,
  })
  // Pricing takes the offers as promotion_ids and campaign_ids, a sale as applied_promotions and
  // applied_campaigns. Both must arrive at the same total, or the sale is refused.
  const sale = saleOf(bag, {
    total: 1280.25,
    applied_promotions: promotion_ids.map((id) => ({ id })),
    applied_campaigns: [{ id: week }],
  })
  expect(await commit(sale)).toMatch(SOLD)
  // What each promotion is recorded to have given equals the discount that was quoted.
  expect(
    await read(
      `select jsonb_agg(total_discount_given order by total_discount_given) from promotions where id = any ($1)`,
      promotion_ids,
    ),
  ).toEqual([1422.5, 2845])
})

test('each offer takes off whole cents, a half rounded up', async () => {
  // The total is what 5.55 leaves after the two rounded amounts, 0.56 and 2.50, so a receipt adds
  // up to the cent.
  const cup = await goods(5.55, 5)
  const tenth = await add('promotions', { name: 'Tenth', type: 'percentage', value: '10%', ...RUNNING })
  const half = await add('campaigns', { name: 'Half', budget: 1000, discount_value: 50, ...RUNNING })
  // 0.555, and 2.495 of the 4.99 that are left.
  expect(await ask({ ...saleOf(cup), promotion_ids: [tenth], campaign_ids: [half] })).toMatchObject({
    promotion_discounts: [{ discount: 0.56 }],
    campaign_discounts: [{ discount: 2.5 }],
    total: 2.49,
  })
})

// The saving is read out of a text for people. Comma and point swap roles between 1,160.00 and
// 1.160,50, the point in Bs.5 belongs to the currency and is no decimal point, digits may be
// Arabic, and a negative saving counts as none.
test.each([
  ['Save KSh 160.00', 160],
  ['Save KSh 1,160.00', 1160],
  ['Save 1.160,50 €', 1160.5],
  ['Save Bs.5', 5],
  ['Save KSh ١٬١٦٠٫٠٠', 1160],
  ['Save -KSh 40.00', 0],
])('a bundle that says "%s" takes that off, also with a larger size', async (value, saving) => {
  const [honey, coffee] = [await goods(780, 5), await goods(1580, 5)]
  // The bundle names products, so this size qualifies too. The saving stays as it is: 780 + 5690
  // less 160 comes to 6310.
  const large = await add('product_variants', { product_id: coffee.product, sku: value, price: 5690 })
  const id = await add('promotions', {
    name: 'Breakfast',
    type: 'bundle',
    value,
    bundle_products: [honey, coffee].map(({ product }) => ({ productId: product, quantity: 1 })),
    ...RUNNING,
  })
  for (const [variant, price] of [
    [coffee.variant, 1580],
    [large, 5690],
  ] as const) {
    // Sends no prices, so the total comes from the catalogue.
    const items = [honey.variant, variant].map((variant_id) => ({ variant_id, quantity: 1 }))
    expect(await ask({ items, promotion_ids: [id] })).toMatchObject({ total: 780 + price - saving })
  }
})

test('a bundle costs what was entered for it, also after a price was changed', async () => {
  const [soda, dip] = [await goods(18, 50), await goods(15, 50)]
  const large = await add('product_variants', { product_id: dip.product, sku: 'large-dip', price: 40 })
  // Three sodas for 36 and the dip for 10 make 46. The text agreed with that at the first prices:
  // 3 × 18 + 15 = 69, less 23.
  const id = await add('promotions', {
    name: 'Three sodas and a dip',
    type: 'bundle',
    value: 'Save KSh 23.00',
    bundle_products: [
      { productId: soda.product, quantity: 3, discountedPrice: '36' },
      { productId: dip.product, quantity: 1, discountedPrice: '10' },
    ],
    ...RUNNING,
  })
  const total = (variant: string) =>
    ask({
      items: [
        { variant_id: soda.variant, quantity: 3 },
        { variant_id: variant, quantity: 1 },
      ],
      promotion_ids: [id],
    })
  // Dearer, cheaper, and so cheap that the parts cost less than the bundle.
  for (const [price, due] of [
    [18, 46],
    [20, 46],
    [12, 46],
    [5, 30],
  ]) {
    // At 20 the parts cost 75 and at 12 they cost 51, but 46 is due both times. At 5 they cost 30,
    // and the bundle must not raise that.
    await backend.database.query('update product_variants set price = $2 where id = $1', [
      soda.variant,
      price,
    ])
    expect(await total(dip.variant)).toMatchObject({ total: due })
  }
  await backend.database.query('update product_variants set price = 20 where id = $1', [soda.variant])
  // The larger dip costs 25 more than the one at 15, and that difference is paid on top of 46. So
  // a dearer size is not sold at the bundle's price.
  expect(await total(large)).toMatchObject({ total: 71 })
})

// Crates cost 20, small ones 18 and bottles 1; three pieces make a bundle for 55. Two crates and
// nine bottles stay at 49. Three crates become 55, with three bottles 58. Three small crates cost
// 54 by themselves and stay there. Two crates and a small one add up to 58 and come down to 55,
// not lower.
test.each([
  ['bottles alone are none', { bottle: 48 }, 48],
  ['two crates and bottles are none', { crate: 2, bottle: 9 }, 49],
  ['bottles beside it cost what they cost', { crate: 3, bottle: 3 }, 58],
  ['the smaller crates cost no less than it', { crate: 3, small: 3 }, 55 + 54],
  ['a crate of another kind makes up for nothing', { crate: 2, small: 1 }, 55],
])('of a bundle of three crates: %s', async (_, quantities, total) => {
  const { product, variant: crate } = await goods(20, 99)
  // The product's id makes the sku unique, since the test runs once for each case.
  const addSize = (sku: string, price: number) =>
    add('product_variants', { product_id: product, sku: `${sku} ${product}`, price })
  const variants = { crate, small: await addSize('small', 18), bottle: await addSize('bottle', 1) }
  const bundle_products = [{ productId: product, quantity: 3, discountedPrice: '55' }]
  const id = await add('promotions', {
    name: 'Three',
    type: 'bundle',
    value: 'Save 5',
    bundle_products,
    ...RUNNING,
  })
  // The keys of a case, such as crate or bottle, pick the variant to buy.
  const items = Object.entries(quantities).map(([name, quantity]) => ({
    variant_id: variants[name as keyof typeof variants],
    quantity,
  }))
  expect(await ask({ items, promotion_ids: [id] })).toMatchObject({ total })
})

// The required product itself must reach both 2 pieces and the minimum of 40. A crate and 20
// bottles make 20 + 20 = 40 and earn it. A crate and a bottle are two pieces but come to 21, and
// the other goods at 90 don't count towards the rest.
test.each([
  [{ crate: 2 }, true],
  [{ crate: 1, bottle: 20 }, true],
  [{ bottle: 2, other: 1 }, false],
  [{ crate: 1, bottle: 1, other: 1 }, false],
])('of "buy two crates, get one", %j earns the free one: %s', async (quantities, earns) => {
  const { product, variant: crate } = await goods(20, 99)
  const bottle = await add('product_variants', { product_id: product, sku: `bottle ${product}`, price: 1 })
  const variants = { crate, bottle, other: (await goods(90, 9)).variant }
  const id = await add('promotions', {
    name: 'Two and one',
    type: 'bogo',
    value: 'Get 20 free',
    min_purchase: 40,
    bogo_required_products: [{ productId: product, quantity: 2 }],
    bogo_free_products: [{ productId: product, quantity: 1 }],
    ...RUNNING,
  })
  const items = Object.entries(quantities).map(([name, quantity]) => ({
    variant_id: variants[name as keyof typeof variants],
    quantity,
  }))
  // Looks at whether the offer applies, not at an amount. An empty list expects that no promotion
  // applies at all.
  expect(await ask({ items, promotion_ids: [id] })).toMatchObject({
    promotion_discounts: earns ? [{ promotion_id: id }] : [],
  })
})

test('a quoted tax falls with the discounts, and the sale is charged the same', async () => {
  const item = await goods(100, 5)
  // Stays switched on for the shop in the tests that follow.
  await add('integration_settings', { avalara_enabled: true })
  await backend.database.query(
    `insert into app.tax_quotes (store_id, document, digest, item_codes, subtotal, tax_amount)
     values ($1, '{}', 'quote', array[$2], 100, 8)`,
    [shop.id, item.product],
  )
  const id = await add('promotions', { name: 'Quarter', type: 'percentage', value: '25', ...RUNNING })
  // The quote was 8 on a subtotal of 100. A quarter off leaves 75, the tax shrinks in proportion
  // to 6, and 81 is due.
  const priced = await ask({ ...saleOf(item), promotion_ids: [id], avalara_tax_amount: 8 })
  expect(priced).toMatchObject({ tax: 6, total: 81 })
  const tax = { tax_source: 'automatic', tax_amount: 6 }
  // Sends the reduced tax of 6 and not the quoted 8, as the sale is worked out again and has to
  // agree.
  const sale = await commit(saleOf(item, { ...tax, total: 81, applied_promotions: [{ id }] }))
  expect(sale).toMatch(SOLD)
  expect(await read(`select concat(tax_source, ' ', tax_amount) from sales where id = $1`, sale)).toBe(
    'automatic 6',
  )
})

test('a quoted tax is named with its rate where all goods have the same', async () => {
  const [bread, soap] = [await goods(50, 5), await goods(100, 5)]
  // The row may be there from the test before, or not when this test runs alone, so both cases are
  // covered.
  await backend.database.query(
    `insert into integration_settings (store_id, avalara_enabled) values ($1, true)
     on conflict (store_id) do update set avalara_enabled = true`,
    [shop.id],
  )
  const quote = async (breadTax: number, soapTax: number) => {
    const tax = breadTax + soapTax
    await backend.database.query(
      `insert into app.tax_quotes (store_id, document, digest, item_codes, subtotal, tax_amount, item_taxes)
       values ($1, '{}', 'rates', $2, 150, $3, $4)`,
      [shop.id, [bread.product, soap.product], tax, { [bread.product]: breadTax, [soap.product]: soapTax }],
    )
    const items = [bread, soap].map(({ variant }) => ({ variant_id: variant, quantity: 1 }))
    return ask({ items, avalara_tax_amount: tax })
  }
  // 4 on 50 and 8 on 100 are both 8 percent, so that rate can be shown. Below, the bread is free
  // of tax, and a single rate for the cart would be wrong.
  expect(await quote(4, 8)).toMatchObject({ tax: 12, tax_rate: 8 })
  expect(await quote(0, 8)).toMatchObject({ tax: 8, tax_rate: null })
})

describe('money that came in', () => {
  test('buys one sale, whichever of its names is given', async () => {
    const item = await goods(10, 5)
    // The payment goes by its reference, order-1, and by its receipt, capture-1. Once a sale has
    // used it under one name, the other is used up too.
    await pay('order-1', 10, 'capture-1')
    const by = (reference: string) => saleOf(item, { ...BY_PAYPAL, payment_reference: reference })
    expect(await commit(by('capture-1'))).toMatch(SOLD)
    expect(await commit(by('order-1'))).toMatch(/another sale has used it/)
    expect(await commit(by('capture-1'))).toMatch(/another sale has used it/)
    // Stored for the rival, so in this shop it counts as if nobody had reported it.
    await pay('foreign', 10, null, rival)
    expect(await commit(by('foreign'))).toMatch(/not confirmed/)
  })

  test('for the rest of a gift card takes its share from that card', async () => {
    const item = await goods(10, 5)
    const card = await add('gift_cards', { code: crypto.randomUUID(), value: 8, balance: 8 })
    const sale = saleOf(item, { ...BY_PAYPAL, payment_reference: 'rest', total: 2 })
    // Pricing has a lasting effect here. The commit below carries the same checkout_key but no
    // card, and still takes 8 from it, so the database must remember what was quoted.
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
    // The customer has paid the 5 that was quoted. Refusing now would leave money without a sale,
    // so the quote holds though its campaign no longer exists.
    await backend.database.query('delete from campaigns where id = $1', [week])
    expect(await commit(sale)).toMatch(SOLD)
  })

  test('buys its free line, though the offer ended and the cart was priced again', async () => {
    const item = await goods(10, 5)
    const one = [{ productId: item.product, quantity: 1 }]
    const offer = await add('promotions', {
      name: 'One free',
      type: 'bogo',
      ...RUNNING,
      bogo_required_products: one,
      bogo_free_products: one,
    })
    const free_items = [{ variant_id: item.variant, quantity: 1 }]
    const sale = saleOf(item, { ...BY_PAYPAL, payment_reference: 'free', free_items })
    await ask({ ...sale, promotion_ids: [offer] })
    await pay('free', 10)
    await backend.database.query(`update promotions set status = 'ended' where id = $1`, [offer])
    // A second pricing, now without the offer, must not wipe out the promise that the payment was
    // made for.
    await ask(sale)
    // Deleted goods stop a cash sale, as tested above, but not one that is already paid for.
    await backend.database.query('update product_variants set deleted_at = now() where id = $1', [
      item.variant,
    ])
    expect(await commit(sale)).toMatch(SOLD)
    // Both the paid piece and the free one left the stock of 5.
    expect(await stockOf(item)).toBe(3)
  })

  test('does not bring back a gift card that once covered the whole cart', async () => {
    const item = await goods(10, 5)
    const covered = {
      gift_card_id: await add('gift_cards', { code: 'whole', value: 10, balance: 10 }),
      total: 0,
    }
    // Has a checkout_key of its own. It is priced while the card still covers the 10, and the next
    // sale then empties the card.
    const again = saleOf(item, { ...covered, ...BY_PAYPAL, payment_reference: 'cent' })
    await ask(again)
    expect(await commit(saleOf(item, covered))).toMatch(SOLD)
    // Without the refusal this cent would buy goods worth 10 on the strength of the old quote.
    await pay('cent', 0.01)
    expect(await commit(again)).toMatch(/gift card is used up/)
  })
})

// Runs the same tests on two kinds of offer, both good for exactly 6 off goods at 10, so one
// checkout uses up the whole of either.
describe.each([
  {
    offer: 'a gift card',
    create: () => add('gift_cards', { code: crypto.randomUUID(), value: 6, balance: 6 }),
    choose: (id: string): Fields => ({ gift_card_id: id }),
    left: 'select balance from gift_cards where id = $1',
    refusal: /gift card no longer covers/,
  },
  {
    offer: 'a campaign budget',
    // 60 percent of 10 is 6, the entire budget.
    create: () => add('campaigns', { name: 'Week', budget: 6, discount_value: 60, ...RUNNING }),
    // Carries both names for the same choice, since pricing reads campaign_ids and the sale reads
    // applied_campaigns.
    choose: (id: string): Fields => ({ campaign_ids: [id], applied_campaigns: [{ id }] }),
    left: 'select budget - budget_spent from campaigns where id = $1',
    refusal: /budget of this campaign is used up/,
  },
])('$offer', ({ create, choose, left, refusal }) => {
  /** A checkout that takes all 6 of the offer, with 4 left to pay. */
  async function quote(offer: string) {
    const sale = saleOf(await goods(10, 5), { ...choose(offer), total: 4 })
    expect(await ask(sale)).toMatchObject({ total: 4 })
    return sale
  }
  async function hold(sale: Fields, client = till) {
    const { error } = await client.rpc('hold_checkout_offers', { p_store_id: shop.id, p_payload: sale })
    return error?.message ?? 'held'
  }
  // Hands back the whole response, so that a test can look at the error's code.
  const release = (sale: Fields, client = till) =>
    client.rpc('release_checkout_holds', { p_store_id: shop.id, p_checkout_key: String(sale.checkout_key) })
  // Pays the 4 under a new reference and then commits, as a checkout does once the provider has
  // taken the money.
  async function payAndCommit(sale: Fields) {
    const reference = crypto.randomUUID()
    await pay(reference, 4)
    return commit({ ...sale, ...BY_PAYPAL, payment_reference: reference })
  }

  test('is held by one of five checkouts that ask at once, and spent by that one', async () => {
    const offer = await create()
    // Pricing reserves nothing: all five are quoted 4, though the offer has enough for one.
    const sales = await Promise.all(Array.from({ length: 5 }, () => quote(offer)))
    // Wrapped in a function because map passes the index as second argument, which hold would take
    // for its client.
    const answers = await Promise.all(sales.map((sale) => hold(sale)))
    expect(answers.filter((answer) => refusal.test(answer))).toHaveLength(4)
    const holder = sales[answers.indexOf('held')] ?? {}
    const other = sales.find((sale) => sale !== holder) ?? {}

    // Unpaid, the sale is simply priced anew without the offer that another checkout holds. Below,
    // with 4 already paid, the refusal names the offer instead.
    expect(await commit(other)).toMatch(/comes to 10/)
    expect(await payAndCommit(other)).toMatch(refusal)
    // A checkout's own hold doesn't count against it, and asking for the hold again is harmless.
    expect(await ask(holder)).toMatchObject({ total: 4 })
    expect(await hold(holder)).toBe('held')
    expect(await payAndCommit(holder)).toMatch(SOLD)
    // The sale uses up the offer and ends the hold. A hold left behind would block the same amount
    // a second time.
    expect([await read(left, offer), await read('app.held($1)', offer)]).toEqual([0, 0])
  })

  test('is not overspent by paid checkouts that skipped the hold', async () => {
    const offer = await create()
    const sales = await Promise.all(Array.from({ length: 5 }, () => quote(offer)))
    // Without holds the commits themselves have to queue for the offer. Five times 6 would
    // otherwise take it to -24.
    const answers = await Promise.all(sales.map(payAndCommit))
    expect(answers.filter((answer) => SOLD.test(answer))).toHaveLength(1)
    expect(await read(left, offer)).toBe(0)
  })

  test('is free again once its hold is released or expires, and closed to other stores', async () => {
    const offer = await create()
    const [first, second] = [await quote(offer), await quote(offer)]
    const stranger = backend.client(rival.token)
    expect(await hold(first, stranger)).not.toBe('held')
    expect(await hold(first)).toBe('held')
    // The refused release must leave the hold standing.
    expect((await release(first, stranger)).error?.code).toBe('42501')
    await release(first)
    expect(await hold(second)).toBe('held')
    expect(await hold(first)).toMatch(refusal)
    // Moves the end of every hold into the past instead of waiting. The second checkout then no
    // longer blocks the first.
    await backend.database.query(`update app.holds set expires_at = now() - interval '1 second'`)
    expect(await hold(first)).toBe('held')
  })
})

describe('money from M-Pesa', () => {
  const setCurrency = (code: string) =>
    backend.database.query('update stores set currency = $2 where id = $1', [shop.id, code])
  // M-Pesa takes shillings. The other tests use the same shop, so the currency is set back to
  // dollars afterwards.
  beforeAll(() => setCurrency('KES'))
  afterAll(() => setCurrency('USD'))
  // Reports 10 shillings paid to the shop's number and returns the id of the row that now carries
  // the receipt, which may be one that was already waiting.
  const report = async (receipt: string) => {
    await backend.database.query('select app.confirm_c2b_payment($1, 10, $2, null)', [shop.id, receipt])
    return (
      (await read<string>('select id from pending_c2b_payments where transaction_id = $1', receipt)) ?? ''
    )
  }
  const byTill = (id: string, receipt: string) => ({
    payment_method: 'mpesa_c2b',
    payment_provider: 'mpesa_c2b',
    payment_reference: receipt,
    c2b_payment_id: id,
  })

  // The same money is known twice, as a push payment and as a report from the number. Whichever
  // way a sale names it first, the second one must be turned away.
  test.each([
    ['report', 'push', 'till'],
    ['report', 'till', 'push'],
    ['push', 'report', 'till'],
  ])('that a push brought and the number reports as well buys one sale: %s, %s, %s', async (...steps) => {
    const item = await goods(10, 5)
    const receipt = steps.join('-')
    await pay(`push-${receipt}`, 10, receipt)
    // The helper stores payments as PayPal's, so the provider is corrected here.
    await backend.database.query(`update app.payments set provider = 'mpesa_api' where receipt = $1`, [
      receipt,
    ])
    const byPush = { payment_method: 'mpesa', payment_provider: 'mpesa_api', payment_reference: receipt }
    let reported = ''
    const answers: string[] = []
    for (const step of steps) {
      if (step === 'report') reported = await report(receipt)
      else answers.push(await commit(saleOf(item, step === 'push' ? byPush : byTill(reported, receipt))))
    }
    expect(answers).toEqual([expect.stringMatching(SOLD), expect.stringMatching(/another sale has used it/)])
    // The reported row points to the first sale even when that was paid by the push, or made
    // before the report came in.
    expect(await read('select sale_id from pending_c2b_payments where id = $1', reported)).toBe(answers[0])
  })

  test('goes to the sale that it pays and to no other, under its own number', async () => {
    const item = await goods(10, 20)
    const id = await report('QK1')
    await pay('beside', 10)
    // Paid by PayPal, with the id of the M-Pesa money merely sent along. That must not use the
    // money up, or the eight sales below would all fail.
    const other = { ...BY_PAYPAL, payment_reference: 'beside', c2b_payment_id: id }
    expect(await commit(saleOf(item, other))).toMatch(SOLD)
    expect(await commit(saleOf(item, byTill(id, 'QK2')))).toMatch(/not confirmed/)
    // Its id and its number are two names, and the tills use both.
    const answers = await Promise.all(
      Array.from({ length: 8 }, (_, own) => commit(saleOf(item, byTill(id, own % 2 ? id : 'QK1')))),
    )
    expect(answers.filter((answer) => SOLD.test(answer))).toHaveLength(1)
  })

  test('is not taken by the wait of a sale that was paid otherwise', async () => {
    const sale = saleOf(await goods(10, 5))
    // A request for 10 that still waits under the key of this sale, which is then paid in cash.
    await add('pending_c2b_payments', {
      amount: 10,
      reference_code: 'PAY-1',
      expires_at: '2100-01-01',
      checkout_key: sale.checkout_key ?? null,
    })
    expect(await commit(sale)).toMatch(SOLD)
    const next = await report('QK4')
    // The next customer's 10 must not be tied to the finished sale, so the row that takes it
    // carries no checkout key.
    expect(await read('select checkout_key from pending_c2b_payments where id = $1', next)).toBe(null)
  })

  test('that paid an invoice is no longer offered for a sale', async () => {
    const id = await report('QK3')
    const owner = backend.client(shop.token)
    const customer = await add('customers', { name: 'Ada' })
    const { data: invoice } = await owner
      .rpc('save_collection', {
        p_store_id: shop.id,
        p_collection_id: crypto.randomUUID(),
        p_values: { customer_id: customer, amount: 10, due_date: '2100-01-01' },
        p_items: [],
      })
      .throwOnError()
    // The number is typed by hand, here with a space and in small letters, and must still be
    // recognised as QK3.
    const payment = {
      id: crypto.randomUUID(),
      amount: 10,
      payment_method: 'mpesa',
      transaction_reference: ' qk3',
    }
    await owner
      .rpc('record_collection_payment', {
        p_store_id: shop.id,
        p_collection_id: String(invoice),
        p_payment: { ...payment, payment_date: '2026-01-01' },
      })
      .throwOnError()
    // Marks the money as spent on an invoice, and the till then refuses it just as if a sale had
    // used it.
    expect(await read('select outcome from pending_c2b_payments where id = $1', id)).toBe('invoice')
    expect(await commit(saleOf(await goods(10, 5), byTill(id, 'QK3')))).toMatch(/another sale has used it/)
  })

  test('pays the cents that M-Pesa does not take with a whole shilling, also of another sale than had asked', async () => {
    const asked = { amount: 9.2, reference_code: 'PAY-2', expires_at: '2100-01-01' }
    const wait = await add('pending_c2b_payments', asked)
    // M-Pesa takes whole shillings, so a request for 9.20 is answered with 10, and the report
    // still has to find that request.
    expect(await report('QK5')).toBe(wait)
    // The cashier has seen that it is the colleague's customer's.
    await backend.database.query('update pending_c2b_payments set held_until = null where id = $1', [wait])
    // Another sale, of 9.80, likewise rounds up to the 10 that came in.
    expect(await commit(saleOf(await goods(9.8, 5), { ...byTill(wait, 'QK5'), total: 9.8 }))).toMatch(SOLD)
  })

  test('pays a sale without the cents that it does not take, but no shilling less', async () => {
    const buy = async (price: number, receipt: string) => {
      const payment = byTill(await report(receipt), receipt)
      return commit(saleOf(await goods(price, 5), { ...payment, total: price }))
    }
    // The 10 paid must reach the whole shillings of the price: 11 asks for 11, while 10.95 asks
    // for 10 and the 0.95 is let go.
    expect(await buy(11, 'QK6')).toMatch(/smaller than the total/)
    const sale = await buy(10.95, 'QK7')
    expect(sale).toMatch(SOLD)
    // Nobody looks for the cents in the drawer, nor gives them back from there.
    expect(await read('select app.cash_part(s)::float8 from sales s where id = $1', sale)).toBe(0)
  })

  test('is asked for and counted at the exchange rate where prices are in dollars', async () => {
    // A store of its own, so its currency and rates don't disturb the shop's.
    const store = await openShop(backend, 'Lodge')
    const query = (text: string, ...values: unknown[]) =>
      backend.database.query<{ amount: number; shillings: number | null }>(text, [store.id, ...values])
    await query(`update stores set currency = 'USD' where id = $1`)
    const ask = () =>
      query(`insert into pending_c2b_payments (store_id, amount, reference_code, expires_at)
        values ($1, 10.01, 'TILL', now() + interval '1 hour') returning amount::float8, shillings::float8`)
    await expect(ask()).rejects.toThrow('no exchange rate to KES')
    const report = (paid: number, receipt: string) =>
      query('select app.confirm_c2b_payment($1, $2, $3, null)', paid, receipt)
    // What was paid is kept also while it can't be converted.
    await report(1500, 'Q0')
    // Clears whatever currencies the store began with before its own two rates are entered.
    await query(`delete from store_currencies where store_id = $1`)
    await query(`insert into store_currencies (store_id, currency_code, exchange_rate, is_default)
      values ($1, 'USD', 1, true), ($1, 'KES', 130, false)`)
    // 10.01 × 130 is 1301.30, rounded up to a whole shilling.
    expect(await ask()).toEqual([{ amount: 10.01, shillings: 1302 }])
    await report(10, 'Q1')
    await report(1302, 'Q2')
    // The 1500 from before there was a rate stays at an amount of 0. 10 shillings are 0.08
    // dollars. The 1302 answer the request and count as its 10.01, where converting them back
    // would give 10.02.
    expect(
      await query(`select amount::float8, shillings::float8 from pending_c2b_payments where store_id = $1
        and status = 'confirmed' order by transaction_id`),
    ).toEqual([
      { amount: 0, shillings: 1500 },
      { amount: 0.08, shillings: 10 },
      { amount: 10.01, shillings: 1302 },
    ])
  })
})

test('8 tills at once sell the last piece once, and one checkout once', async () => {
  // Takes a function, so that each of the eight can build a sale with its own checkout_key.
  // Passing one that returns the same object makes them repeats of a single checkout.
  const atOnce = async (sale: () => Fields) =>
    (await Promise.all(Array.from({ length: 8 }, () => commit(sale())))).filter((answer) => SOLD.test(answer))
  const [last, coded, plenty] = [await goods(10, 1), await goods(10, 0), await goods(10, 9)]
  expect(await atOnce(() => saleOf(last))).toHaveLength(1)

  await backend.database.query(`update product_variants set tracking_mode = 'barcode' where id = $1`, [
    coded.variant,
  ])
  // Two coded pieces are in stock, and all eight tills scan the same one.
  for (const barcode of ['one', 'two']) await add('barcode_inventory', { variant_id: coded.variant, barcode })
  const items = [{ variant_id: coded.variant, quantity: 1, scanned_barcodes: ['two'] }]
  expect(await atOnce(() => saleOf(coded, { items }))).toHaveLength(1)

  const same = saleOf(plenty)
  const answers = await atOnce(() => same)
  // All eight get the id of one and the same sale, and the stock below falls by one, from 9 to 8.
  expect(answers).toEqual(Array(8).fill(answers[0]))
  expect(await Promise.all([last, coded, plenty].map(stockOf))).toEqual([0, 1, 8])
})

test('8 tills at once spend no card, budget or payment twice', async () => {
  const item = await goods(10, 100)
  const atOnce = async (changes: Fields) => {
    const answers = await Promise.all(Array.from({ length: 8 }, () => commit(saleOf(item, changes))))
    return answers.filter((answer) => SOLD.test(answer)).length
  }
  // A total of 0 needs the full 10 from the card. 25 is enough for two sales, and the 5 left over
  // can't cover a third.
  const card = await add('gift_cards', { code: 'A', value: 100, balance: 25 })
  expect(await atOnce({ gift_card_id: card, total: 0 })).toBe(2)
  const once = await add('gift_cards', { code: 'B', value: 100, balance: 100, max_redemptions: 1 })
  expect(await atOnce({ gift_card_id: once, total: 0 })).toBe(1)
  // Half of 10 is 5, so a budget of 16 allows three sales. The 1 that remains doesn't pay for a
  // fourth.
  const week = await add('campaigns', { name: 'Week', budget: 16, discount_value: 50, ...RUNNING })
  expect(await atOnce({ applied_campaigns: [{ id: week }], total: 5 })).toBe(3)
  await pay('shared', 10)
  expect(await atOnce({ ...BY_PAYPAL, payment_reference: 'shared' })).toBe(1)
  // 2 + 1 + 3 + 1 sales went through, so 7 of 100 pieces are gone.
  expect(await stockOf(item)).toBe(93)
  // Card A keeps 5 and card B 90, together 95. The campaign has spent 15 of its 16.
  expect(
    await read(
      `select jsonb_build_array(sum(balance), (select budget_spent from campaigns where id = $1)) from gift_cards where code in ('A', 'B')`,
      week,
    ),
  ).toEqual([95, 15])
})
