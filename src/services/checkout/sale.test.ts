/*
 * Runs whole checkouts against a test backend with a database and checks what each sale leaves
 * behind: stock, card balances, budgets, payments and the posted books. Most tests stock products,
 * price the cart with checkOut, commit it with sell and then read the tables directly. They share
 * one shop, so products get fresh names, and whatever a test changes for the shop as a whole has
 * to be put back. Each test starts as the cashier, and some switch to the shop's own token or the
 * rival's on the way.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import type { Campaign } from '../marketing/campaigns-service.ts'
import type { GiftCard } from '../marketing/gift-cards-service.ts'
import type { Promotion } from '../marketing/promotions-service.ts'
import { type CartItem, cartSubtotal } from './cart.ts'
import type { PosPaymentDetails } from './sale-payload.ts'
import type { ChosenOffers } from './totals.ts'

let backend: TestBackend
let shop: Shop
let rival: Shop
let cashier: string
/**
 * The service modules are typed here and loaded in beforeAll, after openTestApp has run.
 */
let offers: typeof import('./offers-service.ts')
let rules: typeof import('./offers.ts')
let totals: typeof import('./totals-service.ts')
let tenders: typeof import('./tenders.ts')
let commit: typeof import('./sale-commit.ts')
let queue: typeof import('../accounting/posting-queue.ts')
let client: typeof import('@/foundation/backend/backend-client')

/**
 * Inserts straight into the database, past the services. The store's id comes first, and a
 * store_id in the row would replace it. Table and column names go into the SQL as they are; values
 * travel as parameters.
 */
const add = async (table: string, row: Record<string, unknown>, store = shop): Promise<string> => {
  const columns = Object.entries({ store_id: store.id, ...row })
  const json = (value: unknown) => typeof value === 'object' && value !== null
  // Objects and arrays are sent as JSON text and parsed by the database. A third column that holds
  // a list becomes $3::text::jsonb, a plain one just $3.
  const places = columns.map(([, value], at) => `$${at + 1}${json(value) ? '::text::jsonb' : ''}`)
  const [stored] = await backend.database.query<{ id: string }>(
    `insert into ${table} (${columns.map(([name]) => name)}) values (${places}) returning *`,
    columns.map(([, value]) => (json(value) ? JSON.stringify(value) : value)),
  )
  return stored?.id ?? ''
}

/** One value of the database. */
const read = async (sql: string, ...values: unknown[]) => {
  // The query is used as a scalar subquery, so it must give one column and at most one row; no row
  // reads as null.
  const [row] = await backend.database.query<Record<string, unknown>>(`select (${sql}) as value`, values)
  return row?.value
}

const NO_OFFERS: ChosenOffers = {
  appliedPromotions: [],
  appliedCampaigns: [],
  automationRule: null,
  giftCard: null,
}

beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  rival = await openShop(backend, 'Rival')
  // Only the first shop is provisioned. The rival is there to supply a foreign card, payment and
  // token.
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  cashier = await addEmployee(backend, shop, 'cashier')
  offers = await import('./offers-service.ts')
  rules = await import('./offers.ts')
  totals = await import('./totals-service.ts')
  tenders = await import('./tenders.ts')
  commit = await import('./sale-commit.ts')
  queue = await import('../accounting/posting-queue.ts')
  client = await import('@/foundation/backend/backend-client')
})
afterAll(() => backend.close())

let sku = 0
/** A product with one variant, as a line of the cart. */
async function stocked(price: number, stock: number, more: Record<string, unknown> = {}, quantity = 1) {
  // Await these calls one after the other: sku is read again after the first insert, so two calls
  // running at once could give both variants the same code.
  sku += 1
  const product = await add('products', { name: `Thing ${sku}` })
  // The extra fields come last and win over the price and cost above them. The argument quantity
  // is what the cart holds, stock what the shop has.
  const variant = await add('product_variants', {
    product_id: product,
    sku: `T-${sku}`,
    price,
    cost_price: 1,
    ...more,
  })
  await add('inventory_tracking', { variant_id: variant, stock })
  return line(variant, quantity)
}

async function line(variant: string, quantity: number): Promise<CartItem> {
  // Read through the client as whoever is acting, so the cart line has the shape the view gives
  // it, with only the quantity added.
  const { data, error } = await client.backendClient
    .from('inventory_view')
    .select('*')
    .eq('variant_id', variant)
    .single()
  if (error) throw error
  return { ...data, quantity }
}
const stockOf = (item: CartItem) =>
  read('select stock from inventory_tracking where variant_id = $1', item.variant_id)

beforeEach(async () => {
  // Earlier tests may have left another user acting or a tax rate set, so both are put back before
  // each test.
  actAs(backend, cashier)
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  await backend.database.query(
    `update tax_settings set default_tax_rate = 0, prices_include_tax = false where store_id = $1`,
    [shop.id],
  )
})

/**
 * The part of checkOut's result that sell needs, so a test can swap single details before it
 * commits.
 */
interface Checkout {
  cart: CartItem[]
  details: PosPaymentDetails
}

/** The cart at the till with the offers, ready to be paid in cash unless the details say otherwise. */
async function checkOut(
  cart: CartItem[],
  chosen: Partial<ChosenOffers> = {},
  paid: Partial<PosPaymentDetails> = {},
) {
  // Each call makes a new key. Selling the same result twice therefore repeats one sale, while
  // calling checkOut again begins another.
  const checkoutKey = crypto.randomUUID()
  const all = { ...NO_OFFERS, ...chosen }
  const computed = await totals.refreshCheckoutTotals({
    storeId: shop.id,
    checkoutKey,
    cart,
    offers: all,
    storeCountry: 'Kenya',
    automaticTax: null,
  })
  // The cash handed over equals the total, so there is nothing to give back.
  const details = tenders.buildPaymentDetails(
    { method: 'cash', cashAmount: String(computed.totals.total), phoneNumber: '' },
    { provider: 'cash', reference: null },
    {
      checkoutKey,
      ...computed,
      offers: all,
      freeItems: rules.buildFreeItems(cart, all.appliedPromotions),
    },
  )
  // The overrides go in after the figures are computed and nothing is recalculated: a total of 1
  // stays 1 for a cart worth 10. The refusal tests depend on this.
  return { cart, totals: computed.totals, details: { ...details, ...paid } }
}

const ACTOR = { createdBy: null, processedByName: null, userStoreRole: null }
const sell = ({ cart, details }: Checkout, customer = 'walkin') =>
  commit.createPosSale(shop.id, cart, details.method, details, customer, ACTOR)

/**
 * The dates are wide enough for an offer to be running on whatever day the tests run.
 */
const RUNNING = { status: 'active', start_date: '2020-01-01', end_date: '2999-12-31' }
const promotion = async (row: Record<string, unknown>) => {
  const id = await add('promotions', { name: 'Deal', min_purchase: 0, ...RUNNING, ...row })
  // Read back from the database so that columns filled by defaults are there too.
  return (await read('select to_jsonb(p) from promotions p where id = $1', id)) as Promotion
}
const campaign = async (row: Record<string, unknown>) => {
  const id = await add('campaigns', { name: 'Week', budget: 1000, ...RUNNING, ...row })
  return (await read('select to_jsonb(c) from campaigns c where id = $1', id)) as Campaign
}
const giftCard = async (row: Record<string, unknown>, store = shop) => {
  // The random code keeps cards apart. A card holds 20 unless the row says otherwise.
  const id = await add('gift_cards', { code: crypto.randomUUID(), value: 20, balance: 20, ...row }, store)
  return (await read('select to_jsonb(g) from gift_cards g where id = $1', id)) as GiftCard
}

/** What the queue posted of a sale: debits above 0 and credits below, by account. */
async function booksOf(saleId: string) {
  // Entries are posted by the queue and not by the sale, so it has to run before the books are
  // read. The query adds up every entry that refers to the sale; an amount that was posted and
  // later moved away shows as 0.
  await queue.runPostingTick()
  return read(
    `select jsonb_object_agg(code, amount) from (
       select a.account_code as code, sum(l.debit_amount - l.credit_amount) as amount
       from journal_entries e join journal_entry_lines l on l.journal_entry_id = e.id join chart_of_accounts a on a.id = l.account_id
       where e.reference_id = $1 group by 1) posted`,
    saleId,
  )
}

test('a campaign with too little budget for a cart is named as such, and found for a smaller one', async () => {
  // 5 % of 100 is 5, which the budget just covers; 5 % of 101 is 5.05, which it does not.
  const { id } = await campaign({ budget: 5, discount_type: 'percentage', discount_value: 5 })
  const [small, large] = [await stocked(100, 1), await stocked(101, 1)]
  const found = async (item: CartItem) => {
    const { campaigns, shortCampaigns } = await offers.detectEligibleOffers(shop.id, [item], 'walkin')
    // Looks for this campaign's id alone, so other offers in the shop do not matter.
    return [campaigns, shortCampaigns].map((rows) => rows.some((row) => row.id === id))
  }
  expect([await found(small), await found(large)]).toEqual([
    [true, false],
    [false, true],
  ])
})

describe('a sale with every offer', () => {
  // With tax inside, 31 is left after the discounts and 31 × 16 / 116 = 4.28 of it is tax, so 40 −
  // 4.28 = 35.72 stands before tax. The card gives 10 in both cases, half of its 20. In the books,
  // 4003 holds the discounts 4 + 3 + 2, and the cost of 5 covers four units paid for and one given
  // away, at 1 each.
  test.each([
    {
      name: 'tax on top',
      tax: { default_tax_rate: 16, prices_include_tax: false },
      // 40 less 4 (promotion), 3 (campaign) and 2 (reward), 16 % of 31 on top, 10 from the card.
      expected: {
        subtotal: 40,
        subtotalBeforeTax: 40,
        tax: 4.96,
        taxRate: 16,
        beforeGift: 35.96,
        giftCardDiscount: 10,
        total: 25.96,
      },
      books: { 1001: 25.96, 4003: 9, 2003: 10, 4001: -40, 2101: -4.96, 5001: 5, 1201: -5 },
    },
    {
      name: 'tax inside the prices',
      tax: { default_tax_rate: 16, prices_include_tax: true },
      expected: {
        subtotal: 40,
        subtotalBeforeTax: 35.72,
        tax: 4.28,
        beforeGift: 31,
        giftCardDiscount: 10,
        total: 21,
      },
      books: { 1001: 21, 4003: 9, 2003: 10, 4001: -35.72, 2101: -4.28, 5001: 5, 1201: -5 },
    },
  ])('$name: stock, card, budget and books agree', async ({ tax, expected, books }) => {
    await backend.database.query(
      'update tax_settings set default_tax_rate = $2, prices_include_tax = $3 where store_id = $1',
      [shop.id, tax.default_tax_rate, tax.prices_include_tax],
    )
    // Three units and one unit at 10 make the subtotal of 40.
    const cart = [await stocked(10, 9, {}, 3), await stocked(10, 3)]
    const [first, second] = cart as [CartItem, CartItem]
    const tenth = await promotion({ type: 'discount', value: '10%' })
    // The three units of the first product in the cart meet the condition, and one of the second
    // comes free.
    const gift = await promotion({
      type: 'bogo',
      value: 'Get $10.00 free',
      bogo_required_products: [{ productId: first.id, quantity: 3 }],
      bogo_free_products: [{ productId: second.id, quantity: 1 }],
    })
    const week = await campaign({ discount_type: 'fixed_amount', discount_value: 3, budget: 5 })
    const card = await giftCard({ maximum_usage_percentage: 50 })
    // The cart's 40 is above the threshold of 30, so the rule is found and takes 2 off.
    await add('gift_card_automation_rules', { name: 'Loyal', threshold: 30, reward: 2 })
    const [rule] = await offers.getEligibleAutomationRules(40, shop.id)

    const checkout = await checkOut(cart, {
      appliedPromotions: [tenth, gift],
      appliedCampaigns: [week],
      automationRule: rule ?? null,
      giftCard: card,
    })
    expect(checkout.totals).toMatchObject(expected)
    const { saleId } = await sell(checkout)

    // The first product goes from 9 to 6. The second loses two of its 3, the one that was sold and
    // the free one.
    expect(await Promise.all(cart.map(stockOf))).toEqual([6, 1])
    expect(await read('select balance from gift_cards where id = $1', card.id)).toBe(10)
    expect(await read('select budget_spent from campaigns where id = $1', week.id)).toBe(3)
    expect(await read('select total_discount_given from promotions where id = $1', tenth.id)).toBe(4)
    // The free unit is stored as a line of its own with a subtotal of 0.
    expect(
      await read(`select jsonb_agg(subtotal order by subtotal) from sale_items where sale_id = $1`, saleId),
    ).toEqual([0, 10, 30])
    // Compared in full, so a posting to an account that is not listed fails the test.
    expect(await booksOf(saleId)).toEqual(books)
    // The rule would otherwise be offered to the next case and to later tests.
    await backend.database.query('delete from gift_card_automation_rules')
  })
})

// The prices are chosen to be awkward to round: 7 units at 1.255 and 0.305 come to 8.785 and
// 2.135, each ending in half a cent, and a third off at 33.3 % adds further fractions.
test.each([
  { prices: [105, 7], inside: false },
  { prices: [105, 7], inside: true },
  { prices: [10.99, 0.05], inside: false },
  { prices: [10.99, 0.05], inside: true },
  { prices: [1.255, 0.305], inside: false },
  { prices: [1.255, 0.305], inside: true },
])(
  'prices of $prices with tax inside: $inside come to the same on the receipt, the sale and in the books',
  async ({ prices, inside }) => {
    const cart: CartItem[] = []
    // A stock of 20 is enough for both rounds of the loop below, which sell 7 each.
    for (const price of prices) cart.push(await stocked(price, 20, {}, 7))
    const third = await promotion({ type: 'percentage', value: '33.3' })
    const card = await giftCard({ balance: 1.11 })
    // Both ways of rounding the tax must hold the same rules, so the cart is sold once under each.
    for (const rounding of ['round_per_line', 'round_total']) {
      await backend.database.query(
        `update tax_settings set default_tax_rate = 7.5, prices_include_tax = $2, tax_rounding_method = $3 where store_id = $1`,
        [shop.id, inside, rounding],
      )
      const checkout = await checkOut(cart, { appliedPromotions: [third], giftCard: card })
      const { subtotal, promotionDiscount, giftCardDiscount, tax, total } = checkout.totals
      expect(cartSubtotal(cart)).toBe(subtotal)
      // Tax inside the prices is already part of the subtotal and must not be added again.
      const due = subtotal - promotionDiscount - giftCardDiscount + (inside ? 0 : tax)
      expect(total).toBeCloseTo(due, 8)
      // The total must be in whole cents. Rounding to six places first removes binary noise: 0.29
      // * 100 gives 28.999999999999996, which would otherwise look like a fraction.
      expect(Number((total * 100).toFixed(6)) % 1).toBe(0)
      const { saleId } = await sell(checkout)
      expect(await read('select sum(subtotal)::float8 from sale_items where sale_id = $1', saleId)).toBe(
        subtotal,
      )
      const books = (await booksOf(saleId)) as Record<string, number>
      expect(books['1001']).toBe(total)
      // Tax is a credit, so it shows as a negative amount.
      expect(books['2101']).toBe(-tax)
      // The first round uses up the card's 1.11. The second takes nothing from it and may have no
      // posting here, which counts as 0.
      expect(books['2003'] ?? 0).toBe(giftCardDiscount)
      // Debits and credits of a sale must cancel out.
      expect(Object.values(books).reduce((sum, amount) => sum + amount, 0)).toBeCloseTo(0, 8)
    }
    expect(await read('select balance from gift_cards where id = $1', card.id)).toBe(0)
  },
)

// A reward of 0.007 leaves 8.193, charged as 8.19 with 0.01 posted as discount. The card pays
// 38.59 of its 38.597, in whole cents. The tax inside 0.17 at 36 % is exactly 0.045 and goes up to
// 0.05. Three times 9.2 is 27.599999999999998 in binary numbers, but 27.6 must be posted.
test.each([
  { name: 'a reward finer than cents', price: 8.2, reward: 0.007, total: 8.19, books: { 4003: 0.01 } },
  { name: 'a card finer than cents', price: 72.81, balance: 38.597, total: 34.22, books: { 2003: 38.59 } },
  { name: 'a tax of exactly half a cent', price: 0.17, rate: 36, total: 0.17, books: { 2101: -0.05 } },
  {
    name: 'a cost that binary numbers miss',
    price: 10,
    quantity: 3,
    cost: 9.2,
    total: 30,
    books: { 5001: 27.6 },
  },
])(
  '$name comes out exactly',
  async ({ price, quantity, cost = 1, reward, balance, rate = 0, total, books }) => {
    // With tax inside the prices, the rate does not change what the customer pays.
    await backend.database.query(
      'update tax_settings set default_tax_rate = $2, prices_include_tax = true where store_id = $1',
      [shop.id, rate],
    )
    if (reward) await add('gift_card_automation_rules', { name: 'Loyal', threshold: 0, reward })
    // Without a reward in the case no rule is expected, and the default turns the empty result
    // into null.
    const [automationRule = null] = await offers.getEligibleAutomationRules(price, shop.id)
    const checkout = await checkOut([await stocked(price, 5, { cost_price: cost }, quantity)], {
      automationRule,
      giftCard: balance ? await giftCard({ balance }) : null,
    })
    const { saleId } = await sell(checkout)
    // Deleted ahead of the assertions, so a figure that is wrong in one case does not hand its
    // rule to the next.
    await backend.database.query('delete from gift_card_automation_rules')
    expect(checkout.totals.total).toBe(total)
    expect(await booksOf(saleId)).toMatchObject({ 1001: total, ...books })
  },
)

test('each scanned unit is sold, and the oldest for one that was only counted up', async () => {
  // The stock starts at 0 and is not set again by the test; the three codes added below bring it
  // up.
  const item = await stocked(4, 0, { tracking_mode: 'barcode' }, 2)
  for (const barcode of ['old', 'middle', 'new']) {
    // 'old' is dated the 1st and 'middle' the 2nd; 'new' is not in the small table and falls back
    // to the 3rd.
    await add('barcode_inventory', {
      variant_id: item.variant_id,
      barcode,
      created_at: `2026-01-0${{ old: 1, middle: 2 }[barcode] ?? 3}`,
    })
  }
  // Two units are sold but one code was scanned. 'new' goes because it was scanned, and 'old'
  // fills the other place as the earliest.
  await sell(await checkOut([{ ...item, scannedBarcodes: ['new'] }]))
  expect(
    await read(
      `select jsonb_agg(barcode order by barcode) from barcode_inventory where variant_id = $1 and status = 'sold'`,
      item.variant_id,
    ),
  ).toEqual(['new', 'old'])
  expect(await stockOf(item)).toBe(1)
  // 'middle' is still in stock, but a code that was already sold is refused and not swapped for
  // another.
  await expect(sell(await checkOut([{ ...item, quantity: 1, scannedBarcodes: ['new'] }]))).rejects.toThrow(
    /insufficient_stock/,
  )
})

/** A customer pays to the store's own number. */
async function pay(amount: number, number: string): Promise<string> {
  await backend.database.query('select app.confirm_c2b_payment($1, $2, $3, null)', [shop.id, amount, number])
  // The id is looked up by transaction number, so each test has to use numbers of its own.
  return String(await read('select id from pending_c2b_payments where transaction_id = $1', number))
}
async function resolve(payment: string, outcome?: string, sale?: string): Promise<string> {
  // Without an outcome the payment is released and becomes open again. An error comes back as its
  // message and is not thrown, so a test can compare refusals and successes alike.
  const { error } = await client.backendClient.rpc('resolve_payment', {
    p_store_id: shop.id,
    p_payment_id: payment,
    p_outcome: outcome,
    p_sale_id: sale,
  })
  return error?.message ?? 'done'
}

test('a sale that was recorded as cash gets the payment that came for it, also in the books', async () => {
  const item = await stocked(10, 5, {}, 1)
  const { saleId } = await sell(await checkOut([item]))
  expect(await booksOf(saleId)).toMatchObject({ 1001: 10 })
  actAs(backend, shop.token)
  // The shop works in KES for this test and is set to USD at the end, the currency of the provider
  // payments further down.
  await backend.database.query(`update stores set currency = 'KES' where id = $1`, [shop.id])
  const [small, right, second] = [await pay(9, 'QS1'), await pay(10, 'QS2'), await pay(10, 'QS3')]
  // The customer paid the rest in cash.
  expect(await resolve(small, 'tied', saleId)).toBe('done')
  // The 9 moves from 1001 to 1002, and the 1 that was paid in cash stays.
  expect(await booksOf(saleId)).toMatchObject({ 1001: 1, 1002: 9 })
  expect(await resolve(small)).toBe('done')
  expect(await resolve(right, 'tied', saleId)).toBe('done')
  // Tying the same payment to the same sale again changes nothing and is no error.
  expect(await resolve(right, 'tied', saleId)).toBe('done')
  // The first payment of 10 covers the sale, so another one is refused until that is released.
  expect(await resolve(second, 'tied', saleId)).toMatch(/already paid/)
  expect(await booksOf(saleId)).toMatchObject({ 1001: 0, 1002: 10 })

  // It was another customer's.
  expect(await resolve(right)).toBe('done')
  expect(await booksOf(saleId)).toMatchObject({ 1001: 10, 1002: 0 })
  expect(await resolve(second, 'tied', saleId)).toBe('done')
  expect(await booksOf(saleId)).toMatchObject({ 1001: 0, 1002: 10 })
  // A payment settled in either of these ways must be released before it can be tied, and the
  // release clears its outcome.
  for (const outcome of ['returned', 'elsewhere']) {
    expect(await resolve(right, outcome)).toBe('done')
    expect(await resolve(right, 'tied', saleId)).toMatch(/settled meanwhile/)
    expect(await resolve(right)).toBe('done')
    expect(await read('select outcome from pending_c2b_payments where id = $1', right)).toBe(null)
  }
  await backend.database.query(`update stores set currency = 'USD' where id = $1`, [shop.id])
})

test('whoever looks after the till sees which payments a cashier picked by hand, and can take them off', async () => {
  await backend.database.query(`update stores set currency = 'KES' where id = $1`, [shop.id])
  // Together the two payments make up the 10 that the sale costs.
  const [large, small] = [await pay(7, 'QP1'), await pay(3, 'QP2')]
  const checkout = await checkOut([await stocked(10, 5, {}, 1)])
  const { checkoutKey } = checkout.details
  // Picking ties the payments to the checkout key before there is a sale.
  for (const p_payment_id of [large, small]) {
    await client.backendClient
      .rpc('pick_payment', { p_store_id: shop.id, p_payment_id, p_checkout_key: checkoutKey ?? undefined })
      .throwOnError()
  }
  // The details name only the larger payment. The smaller one reaches the sale through the key, as
  // the 10 in 1002 shows.
  const by = { method: 'mpesa_c2b', provider: 'mpesa_c2b', reference: 'QP1', c2bPaymentId: large }
  const { saleId } = await sell({ ...checkout, details: { ...checkout.details, ...by } })
  expect(await booksOf(saleId)).toMatchObject({ 1002: 10 })

  actAs(backend, shop.token)
  // The name comes from the sale itself: the actor sent along is null, yet the sale knows who
  // created it.
  const name = await read(
    'select name from users where id = (select created_by from sales where id = $1)',
    saleId,
  )
  const find = async (search: string) => {
    const request = { p_store_id: shop.id, p_filter: { search } }
    return (await client.backendClient.rpc('find_sales', request).throwOnError()).data
  }
  const picked = [
    { reference: 'QP1', picked_by: name },
    { reference: 'QP2', picked_by: name },
  ]
  // One payment's reference, in lower case, finds the sale, and the result lists both payments.
  expect(await find('qp2')).toMatchObject([{ id: saleId, payments: picked }])
  const { data: settled } = await client.backendClient
    .rpc('find_payments', { p_store_id: shop.id, p_settled: true })
    .throwOnError()
  const ofSale = { settled_by: name, sale_id: saleId }
  // Payments settled in other tests may be in the list as well, so it is enough that these two are
  // among them.
  expect(settled).toEqual(
    expect.arrayContaining(
      ['QP1', 'QP2'].map((reference) => expect.objectContaining({ reference, is_picked: true, ...ofSale })),
    ),
  )
  expect(
    await read(
      `select count(*)::int from audit_log where changed ? 'picked_for_sale' and entity_id = $1`,
      small,
    ),
  ).toBe(1)

  // The report covers the shop's other till sales too, so the test compares it before and after
  // and does not look at absolute figures.
  const byMethod = async () => {
    const all = { p_store_id: shop.id, p_from: null, p_to: null, p_channel: 'pos' }
    const { data } = await client.backendClient.rpc('report_payment_methods', all).throwOnError()
    const revenueOf = (name: string) => data.find(({ method }) => method === name)?.revenue ?? 0
    return { cash: revenueOf('cash'), mpesa: revenueOf('mpesa_c2b') }
  }
  const before = await byMethod()
  expect(await resolve(small)).toBe('done')
  // Releasing the payment of 3 turns that part of the sale back into cash.
  expect(await booksOf(saleId)).toMatchObject({ 1001: 3, 1002: 7 })
  const after = await byMethod()
  expect([after.cash - before.cash, after.mpesa - before.mpesa]).toEqual([3, -3])
  const { data: fitting } = await client.backendClient
    .rpc('find_sales_to_tie', { p_store_id: shop.id, p_payment_id: small })
    .throwOnError()
  // A sale with 3 in cash is offered for a payment of 3.
  expect(fitting.find(({ id }) => id === saleId)).toMatchObject({ cash: 3 })
  expect(await resolve(small, 'tied', saleId)).toBe('done')
  expect(await booksOf(saleId)).toMatchObject({ 1001: 0, 1002: 10 })
  expect(await resolve(small)).toBe('done')
  expect(await resolve(large)).toBe('done')
  // With both payments released, the sale counts as an ordinary cash sale again.
  expect(await find(saleId)).toMatchObject([{ payment_method: 'cash', payments: [] }])
  expect(await booksOf(saleId)).toMatchObject({ 1001: 10, 1002: 0 })
  // A payment above the total may be tied. The sale then lists the 2 over 10 next to the payment.
  expect(await resolve(await pay(12, 'QP3'), 'tied', saleId)).toBe('done')
  expect(await find(saleId)).toMatchObject([
    { payments: [{ reference: 'QP3' }, { reference: '$2.00 too much' }] },
  ])
  await backend.database.query(`update stores set currency = 'USD' where id = $1`, [shop.id])
})

describe('nothing is written when a sale is refused', () => {
  // Counts the sales and the stock before and after the attempt, so a refusal that left part of
  // its work behind would be noticed.
  const refused = async (checkout: Checkout, reason: RegExp) => {
    const before = await read('select count(*) from sales')
    const stock = await Promise.all(checkout.cart.map(stockOf))
    await expect(sell(checkout)).rejects.toThrow(reason)
    expect(await read('select count(*) from sales')).toBe(before)
    expect(await Promise.all(checkout.cart.map(stockOf))).toEqual(stock)
  }

  test('because a line lacks stock', async () => {
    // The first line has enough stock and the second asks for 2 of 1. The first must not stay
    // deducted when the second fails.
    await refused(await checkOut([await stocked(1, 5), await stocked(1, 1, {}, 2)]), /insufficient_stock/)
  })

  test('because a figure was changed', async () => {
    const item = await stocked(10, 5)
    await refused(await checkOut([item], {}, { total: 1 }), /comes to 10\S* instead of 1/)
    // A cart at an old or invented price is charged at the present one.
    const cheap = await checkOut([{ ...item, price: 1 }])
    expect(cheap.totals).toMatchObject({ total: 10, newPrices: { [item.variant_id]: 10 } })
  })

  test('because an offer does not hold', async () => {
    const item = await stocked(10, 5)
    // Half of 10 is 5, exactly the budget, so the checkout still accepts the campaign.
    const spent = await campaign({ discount_type: 'percentage', discount_value: 50, budget: 5 })
    const checkout = await checkOut([item], { appliedCampaigns: [spent] })
    expect(checkout.totals.total).toBe(5)
    // Now 4 of the budget are left for a discount of 5, which changed after the customer saw the
    // total.
    await backend.database.query('update campaigns set budget_spent = 1 where id = $1', [spent.id])
    await refused(checkout, /budget of this campaign is used up/)

    const foreign = await giftCard({}, rival)
    const withCard = await checkOut([item], { giftCard: foreign })
    expect(withCard.totals).toMatchObject({ giftCardValid: false, giftCardDiscount: 0, total: 10 })
    // Even with a total that pretends the card paid for everything, the refusal is about the card.
    withCard.details.total = 0
    await refused(withCard, /not one of this store/)

    const generous = await checkOut([item])
    // No promotion was chosen, so nothing entitles the cart to a free line.
    generous.details.freeItems = [
      {
        originalProductId: item.id,
        productId: 'free',
        variantId: item.variant_id,
        name: 'Free',
        quantity: 1,
      },
    ]
    await refused(generous, /gives these products away/)
  })

  test('because the till works for another store', async () => {
    const checkout = await checkOut([await stocked(1, 1)])
    // The cart is priced as the cashier; only the commit is made with the rival's token.
    actAs(backend, rival.token)
    await refused(checkout, /not authorized/)
  })
})

test('a commit that is never answered is given up, and can be sent again', async () => {
  const item = await stocked(10, 5)
  const checkout = await checkOut([item])
  const patience = new AbortController()
  // Set after checkOut, because the replaced signal goes to the next caller of timeout, which has
  // to be the commit.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(patience.signal)
  const answering = globalThis.fetch
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (input, init) => {
    // The request really reaches the backend, so the sale is stored while the till never sees the
    // answer.
    await answering(input, init)
    patience.abort(new DOMException('signal timed out', 'TimeoutError'))
    return new Promise((_, fail) => {
      // Fails only if the commit passed its signal on to fetch. Otherwise the promise stays open
      // and the test cannot finish.
      if (init?.signal?.aborted) fail(init.signal.reason)
    })
  })
  await expect(sell(checkout)).rejects.toThrow('TimeoutError')
  await sell(checkout)
  // Sent twice with one key, but one unit is gone.
  expect(await stockOf(item)).toBe(4)
})

test('a sale sent twice is committed once', async () => {
  const item = await stocked(10, 5)
  const checkout = await checkOut([item])
  // Both are sent at the same time with the same key, so neither can count on the other being
  // finished.
  const both = await Promise.all([sell(checkout), sell(checkout)])
  expect(new Set(both.map(({ saleId }) => saleId)).size).toBe(1)
  expect(await stockOf(item)).toBe(4)
  // The key protects one particular sale: with another total it is refused and does not return the
  // first.
  await expect(sell({ ...checkout, details: { ...checkout.details, total: 5 } })).rejects.toThrow(
    /already completed/,
  )
})

describe('a sale paid through a provider', () => {
  // Records the provider's payment directly; a null paidAt stands for one that was started but not
  // paid.
  const pay = (reference: string, amount: number, paidAt: string | null = '2026-01-01') =>
    add('app.payments', {
      provider: 'paystack',
      reference,
      amount,
      currency: 'USD',
      charged: amount,
      paid_at: paidAt,
    })
  const by = (reference: string) => ({ method: 'paystack', provider: 'paystack', reference })

  test('needs the money, once', async () => {
    const item = await stocked(10, 5)
    // The item costs 10, so 9 is too little, 'open' has the right amount but no payment date, and
    // 'unknown' below has no row at all.
    await pay('small', 9)
    await pay('open', 10, null)
    await pay('good', 10)
    await expect(sell(await checkOut([item], {}, by('unknown')))).rejects.toThrow(/not confirmed/)
    await expect(sell(await checkOut([item], {}, by('open')))).rejects.toThrow(/not confirmed/)
    await expect(sell(await checkOut([item], {}, by('small')))).rejects.toThrow(/smaller than the total/)
    await sell(await checkOut([item], {}, by('good')))
    await expect(sell(await checkOut([item], {}, by('good')))).rejects.toThrow(/another sale has used it/)
    // Five attempts, one sale.
    expect(await stockOf(item)).toBe(4)
  })

  test('stands at what was asked for, and only missing stock refuses it', async () => {
    const item = await stocked(10, 1)
    const half = await promotion({ type: 'percentage', value: '50' })
    const card = await giftCard({ balance: 2 })
    const checkout = await checkOut([item], { appliedPromotions: [half], giftCard: card }, by('asked'))
    // Half of 10 is 5, and the card takes off its 2.
    expect(checkout.totals.total).toBe(3)
    await pay('asked', 3)
    // After the money came in, the price rises, the promotion ends and the stock runs out. Of
    // these, only the missing stock may stop the sale.
    await backend.database.query('update product_variants set price = 12 where id = $1', [item.variant_id])
    await backend.database.query(`update promotions set status = 'ended' where id = $1`, [half.id])
    await backend.database.query('update inventory_tracking set stock = 0 where variant_id = $1', [
      item.variant_id,
    ])
    await expect(sell(checkout)).rejects.toThrow(/insufficient_stock/)
    await backend.database.query('update inventory_tracking set stock = 1 where variant_id = $1', [
      item.variant_id,
    ])
    const { saleId } = await sell(checkout)
    expect(await read('select balance from gift_cards where id = $1', card.id)).toBe(0)
    // Posted at the old figures: 10 of sales, not 12, paid with 3 by the provider, 2 from the card
    // and 5 of discount.
    expect(await booksOf(saleId)).toEqual({ 1002: 3, 2003: 2, 4003: 5, 4001: -10, 5001: 1, 1201: -1 })
  })
})

test('a till payment of this store is linked to one sale', async () => {
  const item = await stocked(10, 5)
  const confirmed = {
    amount: 10,
    reference_code: 'PAY-1',
    transaction_id: 'QK1',
    status: 'confirmed',
    expires_at: '2999-01-01',
  }
  // Both rows are alike except for the store, so the first refusal can only come from whose
  // payment it is.
  const own = await add('pending_c2b_payments', confirmed)
  const foreign = await add('pending_c2b_payments', confirmed, rival)
  const by = (c2bPaymentId: string) => ({
    method: 'mpesa_c2b',
    provider: 'mpesa_c2b',
    reference: 'QK1',
    c2bPaymentId,
  })
  await expect(sell(await checkOut([item], {}, by(foreign)))).rejects.toThrow(/not confirmed/)
  const { saleId } = await sell(await checkOut([item], {}, by(own)))
  expect(await read('select sale_id from pending_c2b_payments where id = $1', own)).toBe(saleId)
  await expect(sell(await checkOut([item], {}, by(own)))).rejects.toThrow(/another sale has used it/)
})

// The tills ask for 8 × 25 × 4 = 800 units and the shop has 50 × 12 = 600, so some sales must be
// refused.
test('8 tills sell the same 50 products at once: none is lost, none sold twice', async () => {
  const items: CartItem[] = []
  for (let n = 0; n < 50; n += 1) items.push(await stocked(1 + n / 100, 12))
  const before = Number(await read('select count(*) from sales'))
  let shortages = 0
  const till = async (own: number) => {
    for (let sale = 0; sale < 25; sale += 1) {
      // The steps of 13 keep the four products of a cart different. Till 1 in its sale 2 takes 13,
      // 26, 39 and 2.
      const cart = Array.from({ length: 4 }, (_, n) => items[(own * 7 + sale * 3 + n * 13) % 50] as CartItem)
      // Even tills go through their carts backwards, so sales that overlap ask for shared products
      // in opposite orders.
      const checkout = await checkOut(own % 2 ? cart : cart.reverse())
      await sell(checkout).catch((error: Error) => {
        // Missing stock is expected here; anything else, such as a deadlock, fails the test.
        if (!/insufficient_stock/.test(error.message)) throw error
        shortages += 1
      })
    }
  }
  await Promise.all(Array.from({ length: 8 }, (_, own) => till(own)))
  expect(Number(await read('select count(*) from sales')) - before).toBe(200 - shortages)
  expect(shortages).toBeGreaterThan(0)
  const left = await Promise.all(items.map(stockOf))
  expect(Math.min(...left.map(Number))).toBeGreaterThanOrEqual(0)
  // The units gone must be four for each sale that was committed, which also shows that a refused
  // sale took none.
  expect(50 * 12 - left.reduce<number>((sum, stock) => sum + Number(stock), 0)).toBe(4 * (200 - shortages))
})
