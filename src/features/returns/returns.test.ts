/*
 * Tests returns against a running test backend, from the sale or order through approval to refund,
 * exchange or store credit. The checks look at what remains afterwards: stock, posted accounts,
 * gift cards, mails and what the services answer. `setUp` opens a store of its own for a test and
 * hands out helpers that sell, bring back and read the books in it. Most amounts follow from its
 * kettle, which costs 50 plus 10% tax, so 55. The services are imported after the backend has
 * started, and one backend serves the whole run.
 */
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { moveClock, runJobs } from '../../../backend/testing/jobs.ts'
import { addEmployee, openShop } from '../../../backend/testing/shops.ts'

/**
 * Opened once for the file. The tests share its database, mailbox and clock, and stay apart by
 * working in different stores.
 */
const backend = await openTestApp()
afterAll(() => backend.close())
// Undoes the spies on the mailbox and the tax service even when a test fails halfway, so they do
// not leak into the next one.
afterEach(() => vi.restoreAllMocks())
/**
 * Loaded dynamically, because static imports would run before the line that opens the test app.
 */
const { backendClient } = await import('@/foundation/backend/backend-client')
const { createReturn, findSalesToReturn, listReturnableSaleItems, previewKeptGifts } = await import(
  './new-return-service'
)
const decide = await import('./return-decisions-service')
const returns = await import('./returns-service')
const { runPostingTick } = await import('@/services/accounting/posting-queue')
const { OnlineOrdersService: orders, orderReturnsQuery } = await import(
  '@/services/online-orders/online-orders-service'
)
const credits = await import('./store-credits-service')
const { returnQuestion } = await import('./return-question')
const { approvedTotals } = await import('./return-rules')
const { markRefundSent, refundsQuery } = await import('@/services/payments/refunds-service')
const { appQueryClient } = await import('@/foundation/backend/query-client')
const { addUnitBarcode } = await import('@/services/products/barcode-units')
const { getCollectionWithItems, recordCollectionPayment, saveCollection } = await import(
  '@/services/receivables/receivables-service'
)
const { getStoreDay } = await import('@/services/reports/report-periods')
const { deleteProduct, restoreProduct } = await import('@/services/products/product-service')

/**
 * Runs SQL directly on the test database, for states that the services offer no way to reach, such
 * as a sale dated years ago.
 */
const sql = <Row = { id: string }>(text: string, ...values: unknown[]) =>
  backend.database.query<Row>(text, values)
/**
 * Appends `returning id` to an insert and gives that id, or an empty text if no row came back.
 */
const idOf = async (text: string, ...values: unknown[]) =>
  (await sql(`${text} returning id`, ...values))[0]?.id ?? ''
/**
 * Both ends count, so this asks for the first ten rows.
 */
const PAGE = { sort: null, from: 0, to: 9 }
const ANY_RETURN = { search: '', channel: 'all', status: 'all', type: 'all' }

/** A store with 10% tax on top of its prices. Goods cost 20 and start with 10 in stock. */
async function setUp() {
  // Opens a new store on each call, so numbering such as RET-00001 and the starting stock are the
  // same in every test.
  const shop = await openShop(backend, 'Harbour')
  const { id } = shop
  // The client acts as the owner from here on. A second call of `setUp` within a test switches it
  // to the newer store.
  actAs(backend, shop.token)
  await sql(`select app.provision_store($1, 'retail')`, id)
  // The switch has to be the boolean true; the text "true" counts as off, which a test further
  // down relies on.
  await sql(`update stores set settings = '{"returns_enabled": true}' where id = $1`, id)
  // Updates the row if one exists already, so the 10% holds whether or not provisioning has
  // created tax settings.
  await sql(
    'insert into tax_settings (store_id, default_tax_rate, prices_include_tax) values ($1, 10, false) on conflict (store_id) do update set default_tax_rate = 10, prices_include_tax = false',
    id,
  )
  // Contains the store id, which lets `mails` pick out the messages of this test from the shared
  // mailbox.
  const email = `${id}@example.test`
  const customer = await idOf(
    `insert into customers (store_id, name, email) values ($1, 'Ada Wanjiru', $2)`,
    id,
    email,
  )

  // Puts a product on the shelf and gives the id of its variant. With codes its units are tracked
  // one by one, and the number of codes is the stock; without them ten are counted. The name is
  // used as SKU too.
  async function stock(name: string, price: number, codes?: string[]) {
    const goods = codes ? { tracking_mode: 'barcode', scanned_barcodes: codes } : { stock: 10 }
    const { data } = await backendClient
      .rpc('create_product_with_variants', {
        p_store_id: id,
        p_product: { name },
        p_variants: [{ sku: name, price, cost_price: 20, ...goods }],
      })
      .throwOnError()
    return data.variant_ids[0] ?? ''
  }
  // Sells at the till and gives the sale id. `total` is the amount left to pay, with tax and after
  // discounts and gift cards: one kettle is 55, and 25 if a card pays 30 of it.
  async function sell(items: object[], total: number, more = {}) {
    // The round trip through JSON drops undefined fields and leaves a plain payload.
    const p_payload = JSON.parse(JSON.stringify({ items, total, payment_method: 'cash', ...more }))
    return (await backendClient.rpc('create_pos_sale', { p_store_id: id, p_payload }).throwOnError()).data
      .sale_id
  }
  // Records a return of the same quantity of every line of the sale. A new key is made for each
  // call, so two calls are two returns; a test that wants a repeated request passes the key
  // itself.
  async function bringBack(
    sale: string,
    quantity = 1,
    { condition = 'sellable', key = crypto.randomUUID() } = {},
  ) {
    const lines = await sql('select id from sale_items where sale_id = $1', sale)
    return createReturn(id, {
      idempotency_key: key,
      original_sale_id: sale,
      return_type: 'partial_refund',
      reason_code: 'wrong_size',
      items: lines.map((line) => ({
        original_sale_item_id: line.id,
        quantity_returned: quantity,
        condition,
        media: [],
      })),
    })
  }
  // Takes the same arguments as `bringBack` and gives the id of a return that is ready to be
  // processed.
  async function approved(...input: Parameters<typeof bringBack>) {
    const returnId = await bringBack(...input)
    await decide.approveReturn(id, returnId)
    return returnId
  }
  const kettle = await stock('Kettle', 50)
  /** One of two kettles, of an order that paid 110 for them and 7 for shipping, or one each of them and of other goods. */
  async function onlineReturn(...others: string[]) {
    // The order is inserted as it would look after checkout: 100 for goods, 7 for shipping and 10
    // of tax make 117. With other goods added, the header stays the same, as those tests look at
    // items and not at amounts.
    const order = await idOf(
      `insert into online_orders (store_id, customer_id, order_number, subtotal, shipping_amount, tax_amount, total_amount,
         payment_method) values ($1, $2, gen_random_uuid(), 100, 7, 10, 117, 'stripe')`,
      id,
      customer,
    )
    const lines: string[] = []
    for (const variant of [kettle, ...others])
      lines.push(
        await idOf(
          `insert into online_order_items (store_id, order_id, variant_id, product_name, quantity, unit_price, total_price)
           select $1, $2, variant_id, name, 2, 50, 100 from inventory_view where variant_id = $3`,
          id,
          order,
          variant,
        ),
      )
    // Set through the service and not in the insert, so that the order passes through the change
    // to paid.
    await orders.update(order, { payment_status: 'paid' }, id)
    // The unit price of 999 must have no effect. The tests refund 55 for this kettle, half of the
    // 110 paid for two, so the amount is taken from the order and shipping stays out of it.
    const { data } = await backendClient
      .rpc('create_return', {
        p_store_id: id,
        p_channel: 'online',
        p_online_order_id: order,
        p_return_type: 'exchange',
        p_reason_code: 'other',
        p_items: lines.map((line) => ({ source_item_id: line, quantity: 1, unit_price: 999 })),
      })
      .throwOnError()
    return data
  }
  // Changes the first order of the store, which is enough because the tests that use it create one
  // order.
  async function moveOrder(changes: Parameters<typeof orders.update>[1]) {
    const [order] = await orders.getAll(id)
    await orders.update(order?.id ?? '', changes, id)
  }
  /** What has been posted, by account: debits above 0. By default, what returns and exchanges have. */
  async function books(kinds = '^(RETURN|SALE)') {
    // `kinds` is a regular expression on the reference type of the entries. Accounts that come to
    // 0 are left out, so an empty object means that nothing was posted or that the entries cancel
    // each other out.
    const rows = await sql<{ code: string; amount: number }>(
      `select a.account_code as code, sum(l.debit_amount - l.credit_amount)::float as amount
       from journal_entry_lines l join chart_of_accounts a on a.id = l.account_id
       join journal_entries e on e.id = l.journal_entry_id and e.reference_type ~ $2
       where l.store_id = $1 group by 1 having sum(l.debit_amount - l.credit_amount) <> 0`,
      id,
      kinds,
    )
    return Object.fromEntries(rows.map(({ code, amount }) => [code, amount]))
  }
  const mails = () => backend.mails.filter(({ to }) => to === email)
  // Takes the token out of the newest mail to the customer. Any mail that is sent after the offer
  // would hide it, so tests read it before they cause another.
  const offerToken = () =>
    mails()
      .at(-1)
      ?.text.match(/token=(\S+)/)?.[1] ?? ''
  const sellKettles = (quantity: number, more = {}) =>
    sell([{ variant_id: kettle, quantity }], 55 * quantity, more)
  return {
    shop,
    id,
    customer,
    kettle,
    stock,
    sell,
    sellKettles,
    bringBack,
    approved,
    onlineReturn,
    moveOrder,
    books,
    mails,
    offerToken,
  }
}

/**
 * Undefined when the variant has no stock record, which a comparison with a number then reports.
 */
const stockOf = async (variant: string) =>
  (await sql<{ stock: number }>('select stock from inventory_tracking where variant_id = $1', variant))[0]
    ?.stock

/**
 * Counts the attempts that succeeded. It waits for all of them, so one that is refused does not
 * end the test, and a race can be checked by its number of winners.
 */
const fulfilled = async (attempts: Promise<unknown>[]) =>
  (await Promise.allSettled(attempts)).filter(({ status }) => status === 'fulfilled').length

// Two kettles cost 100, the rule takes off 10 and tax adds 9, which makes 99. One unit is thus
// worth 45 plus 4.5 of tax, and not 55.
test('one of two discounted, taxed units moves stock, cash and books once, by what was paid', async () => {
  const { id, kettle, sell, bringBack, approved, books } = await setUp()
  const rule = await idOf(
    `insert into gift_card_automation_rules (store_id, name, threshold, reward) values ($1, 'Ten', 1, 10)`,
    id,
  )
  const sale = await sell([{ variant_id: kettle, quantity: 2 }], 99, {
    applied_automation_rules: [{ id: rule }],
  })
  const returnId = await approved(sale)

  // Both requests start together and one has to be refused. Were both to pass, cash, stock and
  // books would show the amounts below twice.
  expect(await fulfilled([1, 2].map(() => decide.processReturn(id, returnId, 'refund')))).toBe(1)
  expect(await books()).toEqual({ 1001: -49.5, 4004: 45, 2101: 4.5, 1201: 20, 5001: -20 })
  expect(await stockOf(kettle)).toBe(9)
  expect(await returns.getReturn(id, returnId)).toMatchObject({
    return_number: 'RET-00001',
    status: 'processed',
    refund_amount: 49.5,
    refund_method: 'cash',
    return_items: [{ product_name: 'Kettle', restocked: true }],
  })

  await expect(bringBack(sale, 2)).rejects.toThrow('Only 1 of "Kettle" can still be returned.')
  // One unit is left and two requests ask for it at once. The count on the sale line must end at
  // 2, and the sale then has nothing more to offer.
  expect(await fulfilled([bringBack(sale), bringBack(sale)])).toBe(1)
  expect(await sql('select quantity_returned::int as n from sale_items where sale_id = $1', sale)).toEqual([
    { n: 2 },
  ])
  expect(await listReturnableSaleItems(id, sale)).toEqual([])
})

const productOf = async (variant: string) =>
  (await sql('select product_id as id from product_variants where id = $1', variant))[0]?.id ?? ''

// 2.5 hours at 50 are 125, and 12.5 of tax make 137.5. Returning 1.25 gives back 62.5 plus 6.25,
// so 68.75, and a second such return doubles each account. Inventory and cost accounts do not
// appear, because the line is no product.
test('work that was invoiced and paid is given back without any goods', async () => {
  const { id, customer, approved, books } = await setUp()
  const invoice = crypto.randomUUID()
  await saveCollection(id, {
    id: invoice,
    customer_id: customer,
    issue_date: '2026-01-01',
    due_date: '2026-01-15',
    tax_rate: 10,
    items: [{ is_product: false, description: 'Fitting', quantity: 2.5, unit_price: 50 }],
  })
  await recordCollectionPayment(id, {
    id: crypto.randomUUID(),
    collection_id: invoice,
    amount: 137.5,
    payment_date: getStoreDay('UTC', { daysAgo: 1 }),
    payment_method: 'Cash',
  })
  const sale = (await getCollectionWithItems(id, invoice)).sale_id ?? ''
  const [work] = await listReturnableSaleItems(id, sale)
  expect(work).toMatchObject({ product_name: 'Fitting', unit_price: 55, returnable_quantity: 2.5 })
  await decide.processReturn(id, await approved(sale, 1.25), 'refund')
  expect(await books('^RETURN')).toEqual({ 1001: -68.75, 4004: 62.5, 2101: 6.25 })
  await decide.processReturn(id, await approved(sale, 1.25), 'refund')
  expect(await books('^RETURN')).toEqual({ 1001: -137.5, 4004: 125, 2101: 12.5 })
  expect(await listReturnableSaleItems(id, sale)).toEqual([])
})

// One kettle is paid for and one is free, so the sale books a cost of 40, twice 20. The return
// brings back one unit of each line, and the cost entries have to cancel out, including the share
// of the unit that brought in no money.
test('a unit that an offer gave away comes back at the cost that its sale booked', async () => {
  const { id, kettle, sellKettles, approved, books } = await setUp()
  const goods = JSON.stringify([{ productId: await productOf(kettle), quantity: 1 }])
  const offer = await idOf(
    `insert into promotions (store_id, name, type, status, start_date, end_date, bogo_required_products, bogo_free_products)
     values ($1, 'Pair', 'bogo', 'active', now() - interval '1 day', now() + interval '1 day', $2::text::jsonb, $2::text::jsonb)`,
    id,
    goods,
  )
  const sale = await sellKettles(1, {
    applied_promotions: [{ id: offer }],
    free_items: [{ variant_id: kettle, quantity: 1 }],
  })
  // Posts the sale first. The cost it booked is what the return has to reverse.
  await runPostingTick()
  expect(await books('COGS$')).toEqual({ 1201: -40, 5001: 40 })
  await decide.processReturn(id, await approved(sale), 'refund')
  expect(await books('COGS$')).toEqual({})
})

/** Two kettles bought, and a third one free with them. `bringSome` back some of a line, of this sale or a later one. */
async function sellThreeForTwo({ id, kettle, sellKettles }: Awaited<ReturnType<typeof setUp>>) {
  // May name `productId` before its declaration, since it is called only after that constant has
  // its value.
  const entry = (quantity: number) => JSON.stringify([{ productId, quantity }])
  const productId = await productOf(kettle)
  const offer = await idOf(
    `insert into promotions (store_id, name, type, status, start_date, end_date, bogo_required_products, bogo_free_products)
     values ($1, 'Pair', 'bogo', 'active', now() - interval '1 day', now() + interval '1 day', $2::text::jsonb, $3::text::jsonb)`,
    id,
    entry(2),
    entry(1),
  )
  const sale = await sellKettles(2, {
    applied_promotions: [{ id: offer }],
    free_items: [{ variant_id: kettle, quantity: 1 }],
  })
  // Sorted by price, so the paid line at 55 comes first and the free one at 0 second. Everything
  // the helper offers refers to these two lines.
  const [paid, free] = (await listReturnableSaleItems(id, sale)).sort((a, b) => b.unit_price - a.unit_price)
  if (!paid || !free) throw new Error('nothing to return')
  async function bringSome(
    units: Record<string, number>,
    { from = sale, type = 'partial_refund', approves = Object.keys(units) } = {},
  ) {
    const returnId = await createReturn(id, {
      idempotency_key: crypto.randomUUID(),
      original_sale_id: from,
      return_type: type,
      reason_code: 'other',
      items: Object.entries(units).map(([original_sale_item_id, quantity_returned]) => ({
        original_sale_item_id,
        quantity_returned,
        condition: 'sellable',
        media: [],
      })),
    })
    // Approves as much as the caller asks for: the whole return by default, single items if fewer
    // lines are named, and nothing for an empty list, which leaves the return pending.
    if (approves.length === Object.keys(units).length) await decide.approveReturn(id, returnId)
    else if (approves.length > 0)
      await decide.approveReturnItems(id, returnId, await itemsOf(returnId, approves))
    return returnId
  }
  // A return has item ids of its own. They are found through the sale line that each item came
  // from, as decisions need the item and the tests think in lines.
  const itemsOf = async (returnId: string, lines: string[]) =>
    ((await returns.getReturn(id, returnId))?.return_items ?? [])
      .filter(({ source_item_id }) => lines.includes(source_item_id ?? ''))
      .map((item) => item.id)
  const refund = async (returnId: string) =>
    (await decide.processReturn(id, returnId, 'refund')).refund_amount
  return { sale, paid, free, bringSome, itemsOf, refund }
}

// The customer paid 110 for two and got a third. When one paid unit goes back, the condition for
// the gift no longer holds, so its 55 is set off against the refund. In the end the three kettles
// are back and exactly 110 has been paid out: 0, 55 and 55.
test('a free unit is charged for when it stays while what it came with goes back', async () => {
  const shop = await setUp()
  const { id, books } = shop
  const { sale, paid, free, bringSome, refund } = await sellThreeForTwo(shop)
  const kept = (...lines: (typeof paid)[]) =>
    previewKeptGifts(
      id,
      sale,
      lines.map((line) => ({ original_sale_item_id: line.id, quantity_returned: 1 })),
    )
  expect(await kept(paid)).toEqual([{ name: 'Kettle', amount: 55 }])
  expect(await kept(paid, free)).toEqual([])
  // The preview must not leave a return behind.
  expect(await sql('select id from returns where store_id = $1', id)).toEqual([])

  // One back of two paid leaves two kettles for the price of two.
  const one = { [paid.id]: 1 }
  // The first unit is worth 55, less 55 for the gift that stays. The second brings the full 55,
  // since the gift is charged for once.
  const first = await bringSome(one)
  expect([await refund(first), await refund(await bringSome(one))]).toEqual([0, 55])
  const [mail] = await sql<{ lines: string }>('select app.return_lines_text($1) as lines', first)
  expect(mail?.lines.split('\n').sort()).toEqual([
    '1 × Kettle: $55.00',
    'Kettle (kept, no longer free): -$55.00',
  ])
  // The customer now holds one kettle for 55, so the report has to show one unit sold, 50 of
  // revenue before tax and a cost of 20.
  const everything = { p_from: null, p_to: null, p_channel: 'both', p_limit: 1, p_low_margin: 20 }
  const { data: profit } = await backendClient.rpc('report_product_profit', { p_store_id: id, ...everything })
  expect(profit?.best).toMatchObject([{ total_revenue: 50, total_cogs: 20, units_sold: 1 }])
  // Having been paid for, the formerly free unit is listed at 55 and can itself be returned for
  // that.
  expect(await listReturnableSaleItems(id, sale)).toMatchObject([{ id: free.id, unit_price: 55 }])
  expect(await refund(await bringSome({ [free.id]: 1 }))).toBe(55)
  expect(await books('^RETURN$')).toEqual({ 1001: -110, 4004: 100, 2101: 10 })
})

// The bundle takes 20 off a pot of 30 and a lid of 20, leaving 30, or 33 with tax. The kettles
// have no part in that saving, so the gift still counts as 55. A discount spread over the whole
// sale would give a lower charge.
test('a kept free unit is charged for at its own price, whatever a bundle saved on other goods', async () => {
  const shop = await setUp()
  const { id, kettle, stock, sell } = shop
  const [pot, lid] = [await stock('Pot', 30), await stock('Lid', 20)]
  const set = await Promise.all(
    [pot, lid].map(async (part) => ({ productId: await productOf(part), quantity: 1 })),
  )
  const bundle = await idOf(
    `insert into promotions (store_id, name, type, value, status, start_date, end_date, bundle_products)
     values ($1, 'Set', 'bundle', 'Save $20', 'active', now() - interval '1 day', now() + interval '1 day', $2::text::jsonb)`,
    id,
    JSON.stringify(set),
  )
  const goods = [pot, lid].map((variant_id) => ({ variant_id, quantity: 1 }))
  // Replaces the helper of `setUp`: it adds pot and lid to the cart and the bundle to the
  // promotions, so that sellThreeForTwo can be used unchanged.
  const sellKettles = (quantity: number, { applied_promotions = [{ id: '' }], ...more } = {}) =>
    sell([{ variant_id: kettle, quantity }, ...goods], 55 * quantity + 33, {
      ...more,
      applied_promotions: [...applied_promotions, { id: bundle }],
    })
  const { sale, paid } = await sellThreeForTwo({ ...shop, sellKettles })
  const back = [{ original_sale_item_id: paid.id, quantity_returned: 1 }]
  expect(await previewKeptGifts(id, sale, back)).toEqual([{ name: 'Kettle', amount: 55 }])
})

// Swapping goods pays nothing out, so the gift stays free. The debt follows the replacements,
// though, and is collected when one of them is refunded. The refunds of 0, 27.5, 27.5 and 55 again
// add up to the 110 that was paid.
test('a free unit stays free in an exchange, but not when the money is paid out after all', async () => {
  const shop = await setUp()
  const { id, kettle, stock } = shop
  const { sale, paid, free, bringSome, refund } = await sellThreeForTwo(shop)
  // Exchanges the return for goods of equal shelf value. The value to match is 50 here: the price
  // without tax, and without a charge for the gift.
  const swap = async (returnId: string, variant_id: string, quantity: number) => {
    const { return_items = [] } = (await returns.getReturn(id, returnId)) ?? {}
    expect(approvedTotals(return_items).shelfValue).toBe(50)
    return (await decide.processExchange(id, returnId, [{ variant_id, quantity }])).sale_id
  }
  const exchange = { type: 'exchange' }
  const one = { [paid.id]: 1 }
  const forKettle = await swap(await bringSome(one, exchange), kettle, 1)
  const forCups = await swap(await bringSome(one, exchange), await stock('Cup', 25), 2)
  // Both paid units have been exchanged by now, and the gift is still worth 0.
  expect(await listReturnableSaleItems(id, sale)).toMatchObject([{ id: free.id, unit_price: 0 }])
  const [swapped] = await listReturnableSaleItems(id, forKettle)
  const [cups] = await listReturnableSaleItems(id, forCups)

  // An exchange that finds no replacement ends in a refund.
  const oneCup = { [cups?.id ?? '']: 1 }
  // One cup is worth 27.5 and the gift 55, so the charge stops at what the cup brings. The other
  // 27.5 is taken from the next refund, which is why the swapped kettle yields 27.5 and not 55.
  const oneBack = [{ original_sale_item_id: cups?.id ?? '', quantity_returned: 1 }]
  expect(await previewKeptGifts(id, forCups, oneBack)).toEqual([{ name: 'Kettle', amount: 27.5 }])
  expect(await refund(await bringSome(oneCup, { from: forCups, ...exchange }))).toBe(0)
  expect(await refund(await bringSome({ [swapped?.id ?? '']: 1 }, { from: forKettle }))).toBe(27.5)
  expect(await refund(await bringSome(oneCup, { from: forCups }))).toBe(27.5)
  expect(await refund(await bringSome({ [free.id]: 1 }))).toBe(55)
})

// The return lists two paid units and the gift, but only approved items count as given back. With
// the gift undecided the value is 110 less 55; approving it lifts the value to 110, and rejecting
// it brings the charge back. A later return of the gift pays the remaining 55.
test('a free unit that staff do not take back is charged for, until they do', async () => {
  const shop = await setUp()
  const { id } = shop
  const { paid, free, bringSome, itemsOf, refund } = await sellThreeForTwo(shop)
  const returnId = await bringSome({ [paid.id]: 2, [free.id]: 1 }, { approves: [paid.id] })
  const approvedValue = async () =>
    approvedTotals((await returns.getReturn(id, returnId))?.return_items ?? []).value
  const [gift = ''] = await itemsOf(returnId, [free.id])
  expect(await approvedValue(), 'nobody has decided on the free one').toBe(55)
  await decide.approveReturnItems(id, returnId, [gift])
  expect(await approvedValue()).toBe(110)
  await decide.rejectReturnItem(id, returnId, gift, 'Not in the bag')
  expect(await refund(returnId)).toBe(55)
  expect(await refund(await bringSome({ [free.id]: 1 }))).toBe(55)
})

// The total must not depend on the order. If the paid units are settled first, they bring 55 and
// the gift another 55. If the gift is settled first, it brings 0 and the paid units 110.
test('a free unit is charged for once, in whatever order its returns are settled', async () => {
  const shop = await setUp()
  const { id } = shop
  const { paid, free, bringSome, refund } = await sellThreeForTwo(shop)
  const goods = await bringSome({ [paid.id]: 2 })
  // A pending return of the gift that is deleted again must leave no trace: the unit can be
  // recorded anew and still counts as kept when the goods are refunded.
  const deleted = await bringSome({ [free.id]: 1 }, { approves: [] })
  await returns.deletePendingReturn(id, deleted)
  const gift = await bringSome({ [free.id]: 1 })
  expect([await refund(goods), await refund(gift)]).toEqual([55, 55])

  // A second store with the same sale, for the opposite order.
  const other = await sellThreeForTwo(await setUp())
  const first = await other.bringSome({ [other.free.id]: 1 })
  const second = await other.bringSome({ [other.paid.id]: 2 })
  expect([await other.refund(first), await other.refund(second)]).toEqual([0, 110])
})

// The offer is made at 55, because the gift is still with the customer. When the gift comes back
// before the answer, it brings nothing by itself, and the open return grows to 110. Accepted, the
// 110 goes to store credit on 2300; declined, it is paid out in cash on 1001.
test.each([true, false])(
  'a free unit that comes back while store credit is offered is no longer charged for: accepted %s',
  async (accepts) => {
    const shop = await setUp()
    const { id, customer, books } = shop
    const { sale, paid, free, bringSome, refund } = await sellThreeForTwo(shop)
    // Credit needs a customer, and a sale at the till has none by default.
    await sql('update sales set customer_id = $2 where id = $1', sale, customer)
    const returnId = await bringSome({ [paid.id]: 2 })
    await decide.offerStoreCredit(id, returnId, 55)
    expect(await refund(await bringSome({ [free.id]: 1 }))).toBe(0)
    await sql('select app.answer_credit_offer($1, $2)', returnId, accepts)
    if (!accepts) expect(await refund(returnId)).toBe(110)
    expect(await books('^RETURN$')).toEqual({ [accepts ? 2300 : 1001]: -110, 4004: 100, 2101: 10 })
  },
)

// The sale has to stay returnable on its own data after the product is gone. The refund and the
// cost are posted as usual, and the answer names the kettle as not for sale, so staff know that
// the unit will not show up in the shop.
test('what the store has deleted since can be brought back', async () => {
  const { id, kettle, sellKettles, approved, books } = await setUp()
  const sale = await sellKettles(1)
  await deleteProduct(await productOf(kettle), id)
  expect(await listReturnableSaleItems(id, sale)).toMatchObject([{ product_name: 'Kettle', sku: 'Kettle' }])
  const done = await decide.processReturn(id, await approved(sale), 'refund')
  expect(done.not_for_sale).toEqual(['Kettle'])
  expect(await books()).toEqual({ 1001: -55, 4004: 50, 2101: 5, 1201: 20, 5001: -20 })
})

// The code is put back while the product is deleted, and it has to count once the product returns.
// The stock of 1 is the unit that had been sold.
test('a unit with a code is back in stock when its deleted product is restored', async () => {
  const { id, stock, sell, approved } = await setUp()
  const mill = await stock('Mill', 100, ['M-1'])
  const sale = await sell([{ variant_id: mill, quantity: 1, scanned_barcodes: ['M-1'] }], 110)
  const product = await productOf(mill)
  await deleteProduct(product, id)
  expect(await decide.processReturn(id, await approved(sale), 'refund')).toMatchObject({ restocked_items: 1 })
  await restoreProduct(product, id)
  expect(await sql('select stock::int from inventory_tracking where variant_id = $1', mill)).toEqual([
    { stock: 1 },
  ])
})

// Three cups at 3.33 are 9.99, and tax makes 10.99, which no three equal amounts in cents add up
// to. The three refunds must still sum to the amount paid. The stock remains at 7, and no cost is
// posted, because the cups are damaged.
test('single units add up to the cent, and damaged ones stay out of stock', async () => {
  const { id, stock, sell, approved, books } = await setUp()
  const cup = await stock('Cup', 3.33)
  const sale = await sell([{ variant_id: cup, quantity: 3 }], 10.99)
  for (let unit = 0; unit < 3; unit++)
    await decide.processReturn(id, await approved(sale, 1, { condition: 'damaged' }), 'refund')
  expect(await books()).toEqual({ 1001: -10.99, 4004: 9.99, 2101: 1 })
  expect(await stockOf(cup)).toBe(7)
})

// The condition is changed after the approval and before processing, which is when staff see the
// goods. The order took two of ten, so the stock stays at 8, and the books show the refund without
// any entry for cost or inventory.
test('goods of an online order that come back worn are not for sale again', async () => {
  const { id, kettle, onlineReturn, books } = await setUp()
  const returnId = await onlineReturn()
  await decide.approveReturn(id, returnId)
  const item = (await returns.getReturn(id, returnId))?.return_items[0]?.id ?? ''
  await decide.setReturnItemCondition(id, returnId, item, 'damaged')
  expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ restocked_items: 0 })
  expect(await stockOf(kettle)).toBe(8)
  expect(await books()).toEqual({ 1002: -55, 4004: 50, 2101: 5 })
  // Once processed, the condition has already decided about the stock and is fixed.
  await expect(decide.setReturnItemCondition(id, returnId, item, 'sellable')).rejects.toThrow(
    'already processed',
  )

  // A colleague who refunds a part may not have seen it.
  const [order] = await orders.getAll(id)
  // `seen` is what the colleague's screen showed as already given back. With 0 the request is
  // refused, as the return has refunded 55 in the meantime; with the current figure it goes
  // through.
  const refundPart = (seen: number) => orders.refundInPart(id, order?.id ?? '', crypto.randomUUID(), 17, seen)
  await expect(refundPart(0)).rejects.toThrow('Somebody else')
  const settled = await appQueryClient.fetchQuery(orderReturnsQuery({ id: order?.id ?? '', store_id: id }))
  await refundPart(settled[0]?.given_back ?? 0)
})

// Nobody is at the till when an online return is processed, so the 55 is listed as still to send
// and the cash figure stays 0 until staff mark it.
test('the refund of an online order that was paid in cash is listed until staff have given or sent it', async () => {
  const { id, onlineReturn, books } = await setUp()
  const returnId = await onlineReturn()
  await sql(`update online_orders set payment_method = 'cash' where store_id = $1`, id)
  await decide.approveReturn(id, returnId)
  expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ to_send: 55, cash_refund: 0 })
  const listed = async () => {
    const filters = { ...ANY_RETURN, search: 'RET-00001' }
    return (await returns.listReturns(id, { ...PAGE, filters })).rows
  }
  expect(await listed()).toMatchObject([{ has_unsent_refund: true, cash_refund: 0 }])
  const [refund] = await appQueryClient.fetchQuery(refundsQuery(id, { return_id: returnId }))
  // Marks the refund as sent or takes the mark back. `instead` says that the money went by another
  // way than the one noted.
  const mark = (isSent: boolean, instead?: 'transfer') =>
    markRefundSent(id, { id: refund?.id ?? '', isSent, instead })
  // Marked without another way, the refund counts as cash: the list shows 55, and 1001 carries it.
  // Changing the way is refused until the mark is taken back.
  await mark(true)
  expect(await listed()).toMatchObject([{ has_unsent_refund: false, cash_refund: 55 }])
  expect(await books('^RETURN$')).toEqual({ 1001: -55, 4004: 50, 2101: 5 })
  await expect(mark(true, 'transfer')).rejects.toThrow('already noted as paid in cash')
  // A second cash refund by somebody else, to see both names in the list. It is removed again so
  // that the amounts below stay those of the first.
  const colleague = await idOf(
    `insert into refunds (store_id, return_id, amount, provider, sent_at, sent_by) values ($1, $2, 5, 'cash', now(), 'Ben')`,
    id,
    returnId,
  )
  expect(await listed()).toMatchObject([{ cash_paid_by: 'Ben, Harbour' }])
  await sql('delete from refunds where id = $1', colleague)
  await mark(false)
  // Marking twice must change the books once. The 55 has moved from 1001 to 1002, and the list
  // shows no cash for the return.
  for (const _ of ['sent', 'sent again']) await mark(true, 'transfer')
  expect(await listed()).toMatchObject([{ cash_refund: 0 }])
  expect(await books('^RETURN$')).toEqual({ 1002: -55, 4004: 50, 2101: 5 })
})

// The 117 came in as cash and stays on 1001, while the refunds by transfer reduce 1002, first by
// 17 and then by the remaining 100. When the order counts as paid again, both have to be reversed
// completely.
test('what was paid in cash and refunded by transfer leaves the bank, until the order counts as paid again', async () => {
  const { id, onlineReturn, moveOrder, books } = await setUp()
  await onlineReturn()
  await sql(`update online_orders set payment_method = 'cash' where store_id = $1`, id)
  await runPostingTick()
  const [order] = await orders.getAll(id)
  const refund = () => appQueryClient.fetchQuery(refundsQuery(id, { online_order_id: order?.id ?? '' }))
  // Reads the list anew on each call, as the second refund of the order adds a further entry.
  const sendAll = async () => {
    for (const { id: refundId } of await refund())
      await markRefundSent(id, { id: refundId, isSent: true, instead: 'transfer' })
  }
  // The pattern matches every kind of entry, so this is a snapshot of all the books of the store.
  const before = await books('.')
  await orders.refundInPart(id, order?.id ?? '', crypto.randomUUID(), 17)
  await sendAll()
  expect(await books('.')).toMatchObject({ 1001: 117, 1002: -17 })
  await moveOrder({ payment_status: 'refunded' })
  await sendAll()
  expect(await books('.')).toMatchObject({ 1001: 117, 1002: -117 })
  await moveOrder({ payment_status: 'paid' })
  expect(await books('.')).toEqual(before)
})

// The mill costs 110, of which the card pays 30 and cash 80. The refund has to split the same way
// and restore the card to 30. The second unit is sold on purpose: the one that comes back must be
// the M-2 of this sale.
test('the scanned unit comes back, and a gift card gets its share', async () => {
  const { id, stock, sell, approved, books } = await setUp()
  const mill = await stock('Mill', 100, ['M-1', 'M-2'])
  const card = await idOf(
    `insert into gift_cards (store_id, code, value, balance, status) values ($1, 'GC', 30, 30, 'active')`,
    id,
  )
  const unit = (code: string) => [
    { variant_id: mill, quantity: 1, scanned_barcodes: [code], item: { scannedBarcodes: [code] } },
  ]
  const sale = await sell(unit('M-2'), 80, { gift_card_id: card })
  // The sale can be found by its full price and by what was paid at the till, and shows the full
  // price either way.
  for (const amount of ['110.00', '80.00'])
    expect(await findSalesToReturn(id, amount)).toMatchObject({ total: 1, rows: [{ id: sale, total: 110 }] })
  // Sells the other unit, so that a wrongly chosen code would show in the list of available ones.
  await sell(unit('M-1'), 110)

  expect(await decide.processReturn(id, await approved(sale), 'refund')).toMatchObject({
    gift_card_refund: 30,
    isNotified: false,
  })
  expect(await books()).toMatchObject({ 1001: -80, 2003: -30 })
  // Whoever counts the drawer of one cashier reads it in the list.
  expect((await returns.listReturns(id, { ...PAGE, filters: ANY_RETURN })).rows).toMatchObject([
    { cash_refund: 80, cash_paid_by: 'Harbour' },
  ])
  expect(await sql('select balance::int from gift_cards where id = $1', card)).toEqual([{ balance: 30 }])
  expect(
    await sql(`select barcode from barcode_inventory where variant_id = $1 and status = 'available'`, mill),
  ).toEqual([{ barcode: 'M-2' }])
})

// The card paid the whole 110, so no cash was taken at any point. The replacement comes from a new
// sale without a payment of its own, and the refund has to look back through the exchange to the
// card.
test('a gift card is not paid out in cash after an exchange', async () => {
  const { id, stock, sell, approved } = await setUp()
  const cup = await stock('Cup', 100)
  const card = await idOf(
    `insert into gift_cards (store_id, code, value, balance, status) values ($1, 'ALL', 110, 110, 'active')`,
    id,
  )
  const sale = await sell([{ variant_id: cup, quantity: 1 }], 0, { gift_card_id: card })
  const swap = [{ variant_id: cup, quantity: 1 }]
  const exchange = await decide.processExchange(id, await approved(sale), swap)
  expect(await decide.processReturn(id, await approved(exchange.sale_id), 'refund')).toMatchObject({
    refund_amount: 110,
    gift_card_refund: 110,
  })
})

// In the first case the card may be used once and pays its full 30. In the second it may pay at
// most half of its balance, so 15, and 15 stay on it. `left` is that rest, and the customer pays
// 80 plus `left` in cash.
test.each([
  { uses: 1, percentage: null, left: 0 },
  { uses: 2, percentage: 50, left: 15 },
])('a gift card takes its share back and can spend it again: $uses', async (limits) => {
  const { id, stock, sell, approved } = await setUp()
  const cup = await stock('Cup', 100)
  const card = await idOf(
    `insert into gift_cards (store_id, code, value, balance, status, max_redemptions, maximum_usage_percentage)
     values ($1, 'FEW', 30, 30, 'active', $2, $3)`,
    id,
    limits.uses,
    limits.percentage,
  )
  const sale = await sell([{ variant_id: cup, quantity: 1 }], 80 + limits.left, { gift_card_id: card })
  expect(await decide.processReturn(id, await approved(sale), 'refund')).toMatchObject({
    refund_amount: 110,
    gift_card_refund: 30 - limits.left,
    gift_card_code: 'FEW',
  })
  expect(await sql('select balance::int from gift_cards where id = $1', card)).toEqual([{ balance: 30 }])
  // The same purchase again, at the same amount in cash. It works only if the return has given
  // back the use as well as the money.
  await sell([{ variant_id: cup, quantity: 1 }], 80 + limits.left, { gift_card_id: card })
})

// Each case makes the old card unusable in a different way: expired, inactive or deleted. Three
// cups come to 33, of which the card paid 13, so a new card is issued with each return.
test.each([`expiry_date = '2020-01-01'`, `status = 'inactive'`, 'deleted_at = now()'])(
  'what a card paid goes onto a new one when the old one can not take it: %s',
  async (ending) => {
    const { id, stock, sell, approved, books } = await setUp()
    const cup = await stock('Cup', 10)
    const card = await idOf(
      `insert into gift_cards (store_id, code, value, balance, status) values ($1, 'OLD', 13, 13, 'active')`,
      id,
    )
    const sale = await sell([{ variant_id: cup, quantity: 3 }], 20, { gift_card_id: card })
    await sql(`update gift_cards set ${ending} where id = $1`, card)
    const codes: (string | null)[] = []
    for (let unit = 0; unit < 3; unit++) {
      const returnId = await approved(sale)
      // The preview has to name the same share as the processing that follows, and no code, since
      // the new card does not exist yet.
      const preview = await decide.previewReturn(id, returnId)
      const done = await decide.processReturn(id, returnId, 'refund')
      expect(preview).toMatchObject({
        providers: [],
        gift_card_refund: done.gift_card_refund,
        gift_card_code: null,
      })
      codes.push(done.gift_card_code)
    }
    expect(await books()).toMatchObject({ 1001: -20, 2003: -13 })
    const issued = await sql<{ id: string; balance: number }>(
      'select id, balance::float from gift_cards where code = any($1) order by created_at',
      codes,
    )
    // 13 does not divide by three in cents. The shares are 4.33, 4.34 and 4.33, which add up to
    // 13.00.
    expect(issued.map(({ balance }) => balance)).toEqual([4.33, 4.34, 4.33])
    // Asks for the entry that a newly sold card would get. Nothing may be posted for it, because
    // the return has already booked the amount on 2003.
    await backendClient
      .rpc('post_gift_card_issuance_journal', { p_store_id: id, p_gift_card_id: issued[0]?.id ?? '' })
      .throwOnError()
    expect(await books('GIFT_CARD')).toEqual({})
    // Shows that a new card can be spent: a cup costs 11, the card pays 4.33 and 6.67 is left.
    await sell([{ variant_id: cup, quantity: 1 }], 6.67, { gift_card_id: issued[0]?.id })
  },
)

/** Of two kettles paid by card, one comes back. */
async function refundByCard(
  { id, kettle, sell, approved }: Awaited<ReturnType<typeof setUp>>,
  { currency, charged } = { currency: 'USD', charged: 110 },
) {
  // The payment is entered as the provider reported it: 110 in the currency of the store, and what
  // was charged in the customer's own. `cs_1` links it to the sale, and `pi_1` is the receipt.
  await sql(
    `insert into app.payments (store_id, provider, reference, amount, currency, charged, receipt, paid_at)
     values ($1, 'stripe', 'cs_1', 110, $2, $3, 'pi_1', now())`,
    id,
    currency,
    charged,
  )
  const paid = { payment_method: 'stripe', payment_provider: 'stripe', payment_reference: 'cs_1' }
  const returnId = await approved(await sell([{ variant_id: kettle, quantity: 2 }], 110, paid))
  await decide.processReturn(id, returnId, 'refund')
  return returnId
}

// The refund is listed under the receipt `pi_1`, not under the reference of the checkout, and
// stays open until staff mark it. The list of returns shows the same state as a flag.
test('a refund of a card payment says where the money is until staff have sent it', async () => {
  const shop = await setUp()
  const { id } = shop
  const returnId = await refundByCard(shop)
  const refunds = () => appQueryClient.fetchQuery(refundsQuery(id, { return_id: returnId }))
  const [refund] = await refunds()
  expect(refund).toMatchObject({ provider: 'stripe', reference: 'pi_1', amount: 55, sent_at: null })
  const isListed = async () =>
    (await returns.listReturns(id, { ...PAGE, filters: ANY_RETURN })).rows[0]?.has_unsent_refund
  expect(await isListed()).toBe(true)
  await markRefundSent(id, { id: refund?.id ?? '', isSent: true })
  expect(await refunds()).toMatchObject([{ sent_at: expect.any(String), sent_by: expect.any(String) }])
  expect(await isListed()).toBe(false)

  // As before refunds were noted.
  await sql('delete from refunds where store_id = $1', id)
  expect((await returns.listReturns(id, { ...PAGE, filters: ANY_RETURN })).rows).toMatchObject([
    { cash_refund: null },
  ])
})

// 110 was charged as 99 EUR, so the returned half of 55 is 49.5 EUR. The same rate applies to a
// payment that belongs to no sale and of which 55 was received.
test('a refund and a payment without a sale say what they are in the currency that the provider charged', async () => {
  const shop = await setUp()
  const return_id = await refundByCard(shop, { currency: 'EUR', charged: 99 })
  expect(await appQueryClient.fetchQuery(refundsQuery(shop.id, { return_id }))).toMatchObject([
    { amount: 55, charged: 49.5, charged_currency: 'EUR' },
  ])
  await sql(
    'update app.payments set outcome = null, sale_id = null, received = 55 where store_id = $1',
    shop.id,
  )
  const { data: unclaimed } = await backendClient.rpc('find_payments', { p_store_id: shop.id })
  expect(unclaimed).toMatchObject([{ amount: 55, charged: 49.5, currency: 'EUR' }])
})

// Half of 99.99 is 49.995. One refund is rounded to 50, and the other takes the rest of 49.99, so
// that the two match the charge and do not exceed it by a cent.
test('refunds of both halves come to what was charged in another currency, to the cent', async () => {
  const shop = await setUp()
  const { id, approved } = shop
  await refundByCard(shop, { currency: 'EUR', charged: 99.99 })
  const [sale] = await sql<{ id: string }>('select id from sales where store_id = $1', id)
  await decide.processReturn(id, await approved(sale?.id ?? ''), 'refund')
  expect(
    await sql('select charged::float from refunds where store_id = $1 order by charged desc', id),
  ).toEqual([{ charged: 50 }, { charged: 49.99 }])
})

// While payment and store share a currency, nothing extra is noted. After the change of currency
// the amounts of the store no longer say what was paid, so both the earlier refund and the new one
// have to name 55 USD.
test('refunds of a sale from before the store changed its currency name the one that was paid', async () => {
  const { id, approved, ...shop } = await setUp()
  await sql(`insert into store_currencies (store_id, currency_code, is_default) values ($1, 'USD', true)`, id)
  await refundByCard({ id, approved, ...shop })
  const charged = () =>
    sql('select charged::float, charged_currency as currency from refunds where store_id = $1', id)
  expect(await charged()).toEqual([{ charged: null, currency: null }])
  await sql(`select app.rebase_currencies($1, 'USD', 'KES', null, null, 0.0077)`, id)
  const [sale] = await sql<{ id: string }>('select id from sales where store_id = $1', id)
  await decide.processReturn(id, await approved(sale?.id ?? ''), 'refund')
  const paid = { charged: 55, currency: 'USD' }
  expect(await charged()).toEqual([paid, paid])
})

// The way the money went decides the account: 1002 if the provider sent it, 1001 if it was handed
// over. Goods and tax stay the same.
test('a refund that the provider refuses is paid in cash, also in the books', async () => {
  const shop = await setUp()
  const { id, books } = shop
  const returnId = await refundByCard(shop)
  const [refund] = await appQueryClient.fetchQuery(refundsQuery(id, { return_id: returnId }))
  const mark = (isSent: boolean, isCash = false) =>
    markRefundSent(id, { id: refund?.id ?? '', isSent, instead: isCash ? 'cash' : undefined })
  const sentByCard = { 1002: -55, 4004: 50, 2101: 5 }
  const paidInCash = { 1001: -55, 4004: 50, 2101: 5 }

  // Two clicks at once must move the amount once.
  await Promise.all([mark(true, true), mark(true, true)])
  expect(await books('^RETURN$')).toEqual(paidInCash)
  await expect(mark(true)).rejects.toThrow('already noted as paid in cash')
  // Taking the mark back twice must also have the effect of one, and it returns the entry to its
  // first form.
  await mark(false)
  await mark(false)
  expect(await books('^RETURN$')).toEqual(sentByCard)
  await mark(true)
  // The change is refused in this direction as well. Staff have to take the mark back first.
  await expect(mark(true, true)).rejects.toThrow('already noted as sent')
  expect(await books('^RETURN$')).toEqual(sentByCard)
})

// One checkout was settled by two payments, 40 and 70. The first refund of 55 fits into the larger
// one. The second uses up the 15 left there and takes the remaining 40 from the other, so neither
// gets back more than it brought.
test('the refund of a sale that took several payments names each with its part', async () => {
  const { id, kettle, sell, approved } = await setUp()
  const checkout_key = crypto.randomUUID()
  await sql(
    `insert into app.payments (store_id, provider, reference, amount, currency, charged, receipt, paid_at, checkout_key)
     select $1, provider, reference, amount, 'USD', amount, receipt, now(), $2
     from (values ('stripe', 'cs_2', 40, 'pi_2'), ('mpesa_api', 'ws_2', 70, 'QK2')) p (provider, reference, amount, receipt)`,
    id,
    checkout_key,
  )
  const sale = await sell([{ variant_id: kettle, quantity: 2 }], 110, {
    checkout_key,
    payment_method: 'stripe',
    payment_provider: 'stripe',
    payment_reference: 'cs_2',
  })
  const refund = async () => {
    const returnId = await approved(sale)
    // Processing must use the same providers that the preview named to staff.
    const { providers } = await decide.previewReturn(id, returnId)
    expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ to_send: 55, providers })
    const sent = await appQueryClient.fetchQuery(refundsQuery(id, { return_id: returnId }))
    return sent.map(({ reference, amount }) => [reference, amount]).toSorted()
  }
  // The payment that the sale names is the smaller one.
  expect(await refund()).toEqual([['QK2', 55]])
  expect(await refund()).toEqual([
    ['QK2', 15],
    ['pi_2', 40],
  ])
})

// The sale was settled by 70 and 40, and then the 40 is taken off it, which leaves that part to
// cash. It must not matter whether the sale had been posted before: 40 stands on 1001 and 70 on
// 1002, and the refund returns each the same way.
test.each(['before', 'after'])(
  'what a payment leaves to cash when it is taken off its sale %s that is posted is given back in cash',
  async (moment) => {
    const { id, kettle, sell, approved, books } = await setUp()
    await sql(`update stores set currency = 'KES' where id = $1`, id)
    const checkout_key = crypto.randomUUID()
    const received: string[] = []
    for (const amount of [70, 40]) {
      // Two payments that arrive by themselves and are then picked for the same checkout.
      await sql('select app.confirm_c2b_payment($1, $2, $3, null)', id, amount, `Q${amount}`)
      const [payment] = await sql(
        'select id from pending_c2b_payments where transaction_id = $1 and store_id = $2',
        `Q${amount}`,
        id,
      )
      received.push(payment?.id ?? '')
      await backendClient
        .rpc('pick_payment', {
          p_store_id: id,
          p_payment_id: payment?.id ?? '',
          p_checkout_key: checkout_key,
        })
        .throwOnError()
    }
    const sale = await sell([{ variant_id: kettle, quantity: 2 }], 110, {
      checkout_key,
      payment_method: 'mpesa_c2b',
      payment_provider: 'mpesa_c2b',
      payment_reference: 'Q70',
      c2b_payment_id: received[0],
    })
    if (moment === 'after') await runPostingTick()
    await backendClient
      .rpc('resolve_payment', { p_store_id: id, p_payment_id: received[1] ?? '' })
      .throwOnError()
    await runPostingTick()
    expect(await books()).toMatchObject({ 1001: 40, 1002: 70 })

    const returnId = await approved(sale, 2)
    const { data: listed } = await backendClient
      .rpc('find_sales', { p_store_id: id, p_filter: {} })
      .throwOnError()
    // The list of sales names the remaining payment and puts the part that became cash next to it.
    expect(listed[0]?.payments.map(({ reference }) => reference)).toEqual(['Q70', '$40.00 in cash'])
    expect(await decide.previewReturn(id, returnId)).toMatchObject({
      cash_refund: 40,
      providers: ['mpesa_c2b'],
    })
    expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ cash_refund: 40, to_send: 70 })
    // After the return of both kettles, only revenue and returns are left, with 100 each. Cash,
    // bank, tax and cost have come back to 0 and drop out of the result.
    expect(await books()).toEqual({ 4001: -100, 4004: 100 })
  },
)

// Two units with different codes were sold in one line, so a return of one has to say which.
// Without a code it is refused, and so is M-2, which was not part of the sale.
test('the unit that came back is the one that can be sold again', async () => {
  const { id, stock, sell } = await setUp()
  const mill = await stock('Mill', 100, ['M-1', 'M-2', 'M-3'])
  const codes = ['M-1', 'M-3']
  const sale = await sell(
    [{ variant_id: mill, quantity: 2, scanned_barcodes: codes, item: { scannedBarcodes: codes } }],
    220,
  )
  const [line] = await listReturnableSaleItems(id, sale)
  expect(line?.unit_codes).toEqual(codes)
  const record = (unit_codes: string[], condition = 'sellable') =>
    createReturn(id, {
      idempotency_key: crypto.randomUUID(),
      original_sale_id: sale,
      return_type: 'partial_refund',
      reason_code: 'defective',
      items: [
        { original_sale_item_id: line?.id ?? '', quantity_returned: 1, condition, media: [], unit_codes },
      ],
    })
  await expect(record([])).rejects.toThrow('Choose which units of "Mill" came back')
  await expect(record(['M-2'])).rejects.toThrow('Choose them again')
  const available = async () =>
    (
      await sql<{ barcode: string }>(
        `select barcode from barcode_inventory where variant_id = $1 and status = 'available' order by 1`,
        mill,
      )
    ).map(({ barcode }) => barcode)
  // M-3 and not the first code, so that a default choice would be noticed.
  const first = await record(['M-3'])
  await decide.approveReturn(id, first)
  await decide.processReturn(id, first, 'refund')
  expect(await available()).toEqual(['M-2', 'M-3'])
  // All that is left needs no choice.
  const last = await record([])
  await decide.approveReturn(id, last)
  await decide.processReturn(id, last, 'refund')
  expect(await available()).toEqual(['M-1', 'M-2', 'M-3'])
})

// A defective unit is refunded but not restocked, so one of two remains. Scanning its code after
// the repair adds it again, and it can then be sold and returned in good condition.
test('a unit that came back damaged is scanned in again once it is repaired, and sold like any other', async () => {
  const { id, stock, sell, approved } = await setUp()
  const mill = await stock('Mill', 100, ['M-1', 'M-2'])
  const sold = { scanned_barcodes: ['M-1'], item: { scannedBarcodes: ['M-1'] } }
  const sale = () => sell([{ variant_id: mill, quantity: 1, ...sold }], 110)
  await decide.processReturn(id, await approved(await sale(), 1, { condition: 'defective' }), 'refund')
  expect(await stockOf(mill)).toBe(1)
  // The code is already known to the store. It may be added again because the unit came back and
  // is not on the shelf.
  await addUnitBarcode('M-1', mill, id)
  expect(await stockOf(mill)).toBe(2)
  await decide.processReturn(id, await approved(await sale()), 'refund')
  expect(await stockOf(mill)).toBe(2)
})

// The same for an order, where no code is scanned at the sale. Three units less two ordered leave
// 1.
test('a unit of an online order that came back damaged is scanned in again once it is repaired', async () => {
  const { id, stock, onlineReturn, moveOrder } = await setUp()
  const mill = await stock('Mill', 50, ['M-1', 'M-2', 'M-3'])
  const returnId = await onlineReturn(mill)
  await moveOrder({ order_status: 'delivered' })
  await sql(`update return_items set condition = 'defective' where return_id = $1`, returnId)
  await decide.approveReturn(id, returnId)
  // While the return is merely approved, the unit still belongs to the order and its code counts
  // as taken. After processing, the same call succeeds and the stock rises to 2.
  await expect(addUnitBarcode('M-2', mill, id)).rejects.toThrow('already exists')
  await decide.processReturn(id, returnId, 'refund')
  expect(await stockOf(mill)).toBe(1)
  await addUnitBarcode('M-2', mill, id)
  expect(await stockOf(mill)).toBe(2)
})

// The replacement is of the same product, so a wrong choice of unit would not show in the number
// in stock. The codes tell it: M-1 is back, M-3 has gone and M-2 has not moved.
test('the unit that was handed over in an exchange is the one that leaves the stock', async () => {
  const { id, stock, sell, approved } = await setUp()
  const mill = await stock('Mill', 100, ['M-1', 'M-2', 'M-3'])
  const codes = ['M-1']
  const sale = await sell(
    [{ variant_id: mill, quantity: 1, scanned_barcodes: codes, item: { scannedBarcodes: codes } }],
    110,
  )
  const returnId = await approved(sale)
  const give = (code: string) =>
    decide.processExchange(id, returnId, [{ variant_id: mill, quantity: 1, scanned_barcodes: [code] }])
  // A code that does not exist is refused before anything moves, so the return can still be
  // exchanged afterwards.
  await expect(give('M-4')).rejects.toThrow('no longer available')
  const { sale_id } = await give('M-3')
  const free = await sql<{ barcode: string }>(
    `select barcode from barcode_inventory where variant_id = $1 and status = 'available' order by 1`,
    mill,
  )
  expect(free.map(({ barcode }) => barcode)).toEqual(['M-1', 'M-2'])
  expect(await listReturnableSaleItems(id, sale_id)).toMatchObject([{ unit_codes: ['M-3'] }])
})

// The first kettle was sold while stock was counted by number, so nobody knows its code. K-1 was
// sold later to somebody else. The return must not release it, and so restocks nothing and names
// the kettle as not for sale.
test('goods that were sold by number bring back none of the units that got codes since', async () => {
  const { id, kettle, sellKettles, approved } = await setUp()
  const sale = await sellKettles(1)
  await sql(`update product_variants set tracking_mode = 'barcode' where id = $1`, kettle)
  await sql(
    `insert into barcode_inventory (store_id, variant_id, barcode) values ($1, $2, 'K-1')`,
    id,
    kettle,
  )
  await sellKettles(1)
  expect(await decide.processReturn(id, await approved(sale), 'refund')).toMatchObject({
    restocked_items: 0,
    not_for_sale: ['Kettle'],
  })
  expect(await stockOf(kettle)).toBe(0)
})

// The order takes two of three units, one is returned and sold again, and then the order is
// cancelled. Only the unit that the order still holds may become available; releasing both would
// offer a kettle that has already been sold.
test('a returned unit of an order that was sold again stays sold when the order is cancelled', async () => {
  const { id, kettle, sellKettles, onlineReturn, moveOrder } = await setUp()
  await sql(`update product_variants set tracking_mode = 'barcode' where id = $1`, kettle)
  // The units get rising creation times, which makes the order take K-1 and K-2. This is why K-3
  // cannot be the one that came back.
  await sql(
    `insert into barcode_inventory (store_id, variant_id, barcode, created_at)
     select $1, $2, 'K-' || n, now() + n * interval '1 second' from generate_series(1, 3) n`,
    id,
    kettle,
  )
  const available = async () =>
    (
      await sql<{ barcode: string }>(
        `select barcode from barcode_inventory where variant_id = $1 and status = 'available' order by 1`,
        kettle,
      )
    ).map(({ barcode }) => barcode)
  const returnId = await onlineReturn()
  await decide.approveReturn(id, returnId)
  await decide.processReturn(id, returnId, 'refund')
  // K-3 is available too, but sorts last, so the first code is the returned one.
  const [returned = ''] = await available()
  expect(returned).not.toBe('K-3')
  await sellKettles(2)
  await moveOrder({ order_status: 'cancelled' })
  expect(await available()).toEqual(['K-1', 'K-2'].filter((code) => code !== returned))
})

// Rejecting the last item leaves nothing to act on, and the status becomes cancelled. Approving it
// after all reopens the return, which can then be processed as usual.
test('a return ends with the rejection of its last item, and goes on if that is taken back', async () => {
  const { id, sellKettles, onlineReturn, moveOrder, approved } = await setUp()
  const read = async (returnId: string) => {
    const { status, return_items } = (await returns.getReturn(id, returnId)) ?? {}
    return { status, items: return_items?.map((item) => item.id) ?? [] }
  }
  const returnId = await approved(await sellKettles(1))
  const [item = ''] = (await read(returnId)).items
  await decide.rejectReturnItem(id, returnId, item)
  expect(await read(returnId)).toMatchObject({ status: 'cancelled' })
  await decide.approveReturnItems(id, returnId, [item])
  expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ restocked_items: 1 })

  const ordered = await onlineReturn()
  const { items } = await read(ordered)
  // Here the order itself has been cancelled in the meantime, so reopening its return is refused.
  for (const one of items) await decide.rejectReturnItem(id, ordered, one)
  await moveOrder({ order_status: 'cancelled' })
  await expect(decide.approveReturnItems(id, ordered, items)).rejects.toThrow('already cancelled')
})

// A mail for every single decision would confuse the customer. After the first of two items is
// approved, the newest mail is still the receipt; the approval goes out with the second decision
// and names both outcomes.
test('the last decision on an online return tells its customer what comes back, and an exchange what they get', async () => {
  const { shop, id, stock, onlineReturn, mails } = await setUp()
  const [cup, mug] = [await stock('Cup', 50), await stock('Mug', 50)]
  // Mails leave through the job queue, so the jobs have to run before the mailbox is read.
  const lastMail = async () => {
    await runJobs(backend)
    return mails().at(-1)
  }
  const returnId = await onlineReturn(cup)
  const items = (await returns.getReturn(id, returnId))?.return_items ?? []
  const itemOf = (name: string) => items.find((item) => item.product_name === name)?.id ?? ''

  await decide.approveReturnItems(id, returnId, [itemOf('Kettle')])
  expect((await lastMail())?.subject).toMatch('We received')
  await decide.rejectReturnItem(id, returnId, itemOf('Cup'))
  const approval = await lastMail()
  expect(approval).toMatchObject({ subject: expect.stringContaining('approved') })
  // The accepted item is listed with its amount and the refused one without any, which is why the
  // text may not contain "Cup:".
  expect(approval?.text).toMatch(/1 × Kettle: .*can't take back 1 × Cup\./s)
  expect(approval?.text).not.toContain('Cup:')
  await decide.rejectReturnItem(id, returnId, itemOf('Kettle'))
  expect((await lastMail())?.subject).toMatch('declined')

  const exchange = await onlineReturn()
  await lastMail()
  await decide.approveReturn(id, exchange)
  await decide.processExchange(id, exchange, [{ variant_id: mug, quantity: 1 }])
  // An exchange pays nothing out, so the mail names the replacement.
  expect((await lastMail())?.text).toMatch(/what you get for it:\s+1 × Mug\s/)
  const replacement = { sale_items: [{ quantity: 1, variant: { product: { name: 'Mug' } } }] }
  const exchanged = await returns.getReturn(id, exchange)
  // Acts as an employee with the permission for orders alone, to show that this query needs
  // neither access to returns nor to sales.
  expect(exchanged).toMatchObject({ replacement })
  // Whoever packs the order reads it there, and what came back, also without access to returns and sales.
  actAs(backend, await addEmployee(backend, shop, 'packer'))
  await sql(
    `update user_stores set permissions = '["view_ecommerce"]' where store_id = $1 and role = 'packer'`,
    id,
  )
  const order = { id: exchanged?.online_order_id ?? '', store_id: id }
  expect(await appQueryClient.fetchQuery(orderReturnsQuery(order))).toMatchObject([
    { replacement, items: [{ units: 1 }], has_refund: false },
  ])
})

// The variant name is a single letter that also begins the product name, so a check for whether
// one contains the other would drop it. Both ways of reading items have to give the full name.
test('a returned item is named with its variant, however short', async () => {
  const { id, kettle, sellKettles, onlineReturn } = await setUp()
  await sql(`update product_variants set name = 'K' where id = $1`, kettle)
  const item = { product_name: 'Kettle – K' }
  expect(await listReturnableSaleItems(id, await sellKettles(1))).toMatchObject([item])
  expect(await returns.getReturn(id, await onlineReturn())).toMatchObject({ return_items: [item] })
})

// Goods for 50, 10 and 20 make 80, and 88 with tax. In the end only the cup is approved, so the
// refund is 11 and the tax service is told of the 10 for the cup. Kettle and tray can be returned
// later.
test('rejected, undecided and deleted items are returnable again, and only approved ones are refunded and untaxed', async () => {
  const { id, kettle, stock, sell, bringBack } = await setUp()
  const goods = [kettle, await stock('Cup', 10), await stock('Tray', 20)]
  const sale = await sell(
    goods.map((variant_id) => ({ variant_id, quantity: 1 })),
    88,
  )
  // Both updates make this a sale whose tax was worked out by the tax service, so that the refund
  // has to be reported there.
  await sql(`update sales set tax_source = 'automatic' where id = $1`, sale)
  await sql(`update stores set country = 'US' where id = $1`, id)
  await returns.deletePendingReturn(id, await bringBack(sale))
  const key = crypto.randomUUID()
  const returnId = await bringBack(sale, 1, { key })
  // A repeated request with the same key gives the return that exists. With another quantity under
  // that key it is refused, since it cannot be the same request.
  expect(await bringBack(sale, 1, { key })).toBe(returnId)
  await expect(bringBack(sale, 2, { key })).rejects.toThrow('recorded with other items, as RET-00001')
  // The items come sorted by product name: cup, kettle, tray. The gap leaves out the kettle, on
  // which nobody decides.
  const [cup = '', , tray = ''] =
    (await returns.getReturn(id, returnId))?.return_items.map((item) => item.id) ?? []

  await expect(decide.processReturn(id, returnId, 'refund')).rejects.toThrow('Approve this return first.')
  await decide.rejectReturnItem(id, returnId, cup)
  await decide.approveReturnItems(id, returnId, [cup, tray])
  await decide.rejectReturnItem(id, returnId, tray, 'Used')
  await expect(returns.deletePendingReturn(id, returnId)).rejects.toThrow(
    'Only pending returns can be deleted',
  )
  await expect(decide.processReturn(id, returnId, 'store_credit')).rejects.toThrow('needs a customer')
  await expect(decide.offerStoreCredit(id, returnId)).rejects.toThrow('e-mail address')

  // The spy answers in place of the tax service and keeps the arguments of the call.
  const tax = vi
    .spyOn(await import('@/services/checkout/automatic-tax'), 'refundAutomaticTax')
    .mockResolvedValue(null)
  expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({
    refund_amount: 11,
    restocked_items: 1,
  })
  expect(tax.mock.calls).toMatchObject([
    [{ originalDocCode: `pos:${sale}`, lines: [{ amount: 10, description: 'Cup' }] }],
  ])
  expect((await listReturnableSaleItems(id, sale)).map((line) => line.product_name)).toEqual([
    'Kettle',
    'Tray',
  ])
})

// Kettle and cup come to 66. The amount that staff agreed to is sent along, and when a colleague
// rejects the cup, 66 no longer matches the 55 that is left. The refusal must post nothing.
test('a refund is refused when a colleague has taken an item off it since its amount was agreed to', async () => {
  const { id, kettle, stock, sell, approved, books } = await setUp()
  const goods = [kettle, await stock('Cup', 10)]
  const returnId = await approved(
    await sell(
      goods.map((variant_id) => ({ variant_id, quantity: 1 })),
      66,
    ),
  )
  const agreed = await decide.previewReturn(id, returnId)
  expect(agreed.amount).toBe(66)
  const [cup = ''] = (await returns.getReturn(id, returnId))?.return_items.map((item) => item.id) ?? []
  await decide.rejectReturnItem(id, returnId, cup)
  await expect(decide.processReturn(id, returnId, 'refund', agreed.amount)).rejects.toThrow('now comes to')
  expect(await books('^RETURN')).toEqual({})
  await decide.processReturn(id, returnId, 'refund', 55)
  expect(await books('^RETURN')).toMatchObject({ 1001: -55 })
})

// One cup at 25 is no match for a kettle at 50, but two are. The books show 50 given back and 50
// sold, and a cost of 20 more going out, as two cups cost 40 and the kettle 20. Cash and tax do
// not appear.
test('an even exchange moves both stocks and no cash; its replacement is refunded as the first sale was paid', async () => {
  const { id, kettle, stock, sellKettles, approved, books } = await setUp()
  const cup = await stock('Cup', 25)
  const returnId = await approved(await sellKettles(1))
  const swap = (quantity: number) => decide.processExchange(id, returnId, [{ variant_id: cup, quantity }])

  await expect(swap(1)).rejects.toThrow('even swap')
  const { sale_id } = await swap(2)
  await expect(swap(2)).rejects.toThrow('already processed')
  // A colleague may still have it open as approved.
  await expect(decide.previewReturn(id, returnId)).rejects.toThrow('already processed')
  expect([await stockOf(kettle), await stockOf(cup)]).toEqual([10, 8])
  expect(await books()).toEqual({ 4004: 50, 4001: -50, 5001: 20, 1201: -20 })

  // The replacement was paid for by the first sale, so returning both cups gives 55 in cash, of
  // which 5 is tax.
  await decide.processReturn(id, await approved(sale_id, 2), 'refund')
  expect(await books()).toMatchObject({ 1001: -55, 2101: 5 })
})

// The platform received the money for the order, but the mug was handed over by the store in a
// sale of its own. The refund therefore goes through the bank of the store, and carries no
// reference that the platform's processor would have to look up.
test('the store itself refunds the replacement for goods of an order that the platform was paid for', async () => {
  const { id, stock, onlineReturn, approved } = await setUp()
  const mug = await stock('Mug', 50)
  const exchange = await onlineReturn()
  await sql(
    `update online_orders set paid_to_platform = true, payment_reference = 'MKT-1' where store_id = $1`,
    id,
  )
  await decide.approveReturn(id, exchange)
  const { sale_id } = await decide.processExchange(id, exchange, [{ variant_id: mug, quantity: 1 }])
  const returnId = await approved(sale_id)
  expect(await decide.previewReturn(id, returnId)).toMatchObject({ amount: 55, providers: ['bank'] })
  await decide.processReturn(id, returnId, 'refund')
  // The platform's payment processor knows the reference, and not the store.
  expect(
    await sql('select provider, by_platform, reference from refunds where return_id = $1', returnId),
  ).toEqual([{ provider: 'bank', by_platform: false, reference: null }])
})

// Twenty lines are exchanged four times, each time on the latest replacement sale, so the last
// refund has to trace its 110 back through the whole chain.
test('a large cart can be exchanged again and again, and refunded after all', async () => {
  const { id, stock, sell, approved, books } = await setUp()
  const goods: { variant_id: string; quantity: number }[] = []
  for (let line = 0; line < 20; line++)
    goods.push({ variant_id: await stock(`Tile ${line}`, 5), quantity: 1 })
  let sale = await sell(goods, 110)
  for (let times = 0; times < 4; times++)
    sale = (await decide.processExchange(id, await approved(sale), goods)).sale_id
  expect((await decide.processReturn(id, await approved(sale), 'refund')).refund_amount).toBe(110)
  expect(await books()).toMatchObject({ 1001: -110 })
})

// A shirt at 50 less 10 was paid with 44. A swap compares the listed prices for the same product,
// so M at 50 fits although less was paid, while XL at 60 and two of M do not. The discount moves
// to the new sale, and a later refund pays 44.
test('discounted goods are swapped for another size at what was paid, and refunded so later', async () => {
  const { id, kettle, stock, sell, approved, books } = await setUp()
  const sizes = ['S', 'M', 'XL'].map((sku) => ({
    ...{ sku, name: sku, cost_price: 20, stock: 10 },
    price: sku === 'XL' ? 60 : 50,
  }))
  const { data } = await backendClient
    .rpc('create_product_with_variants', {
      p_store_id: id,
      p_product: { name: 'Shirt', has_variants: true },
      p_variants: sizes,
    })
    .throwOnError()
  const [small = '', medium = '', large = ''] = data.variant_ids
  const rule = await idOf(
    `insert into gift_card_automation_rules (store_id, name, threshold, reward) values ($1, 'Ten', 1, 10)`,
    id,
  )
  const sale = await sell([{ variant_id: small, quantity: 1 }], 44, {
    applied_automation_rules: [{ id: rule }],
  })
  const returnId = await approved(sale)
  const swap = (variant_id: string, quantity = 1) =>
    decide.processExchange(id, returnId, [{ variant_id, quantity }])
  await expect(swap(large)).rejects.toThrow('even swap')
  await expect(swap(medium, 2)).rejects.toThrow('even swap')
  const { sale_id } = await swap(medium)
  const { data: listed } = await backendClient
    .rpc('find_sales', { p_store_id: id, p_filter: {} })
    .throwOnError()
  expect(listed.find((one) => one.id === sale_id)?.discount_breakdown).toMatchObject({ total_discounts: 10 })
  expect(await decide.processReturn(id, await approved(sale_id), 'refund')).toMatchObject({
    refund_amount: 44,
  })
  expect(await books()).toMatchObject({ 1001: -44 })

  // Shirt and kettle come to 90 after the discount, or 99 with tax, so each was paid with 49.5. M
  // takes the place of the shirt, and the cap at 45 matches what was paid for the kettle before
  // tax.
  const both = [small, kettle].map((variant_id) => ({ variant_id, quantity: 1 }))
  const bag = await sell(both, 99, { applied_automation_rules: [{ id: rule }] })
  const others = [medium, await stock('Cap', 45)].map((variant_id) => ({ variant_id, quantity: 1 }))
  const mixed = await decide.processExchange(id, await approved(bag), others)
  expect(await listReturnableSaleItems(id, mixed.sale_id)).toMatchObject([
    { product_name: 'Cap', unit_price: 49.5 },
    { product_name: 'Shirt – M', unit_price: 49.5 },
  ])
})

// Of the 15 of tax, all belongs to the kettle and none to the book. The replacements come in the
// opposite order, so the tax has to follow the price: the lamp at 50 takes it and becomes 65, and
// the atlas stays at 100.
test('goods that are swapped for others at the same prices hand their tax on to them', async () => {
  const { id, kettle, stock, sell, approved } = await setUp()
  const [book, lamp, atlas] = [await stock('Book', 100), await stock('Lamp', 50), await stock('Atlas', 100)]
  const items = [kettle, book].map((variant_id) => ({ variant_id, quantity: 1 }))
  const sale = await sell(items, 165)
  // As where a tax service taxed the kettle alone.
  const taxes =
    'update sale_items set own_tax = case inventory_id when $2 then 15 else 0 end where sale_id = $1'
  await sql(taxes, sale, kettle)
  const replacements = [atlas, lamp].map((variant_id) => ({ variant_id, quantity: 1 }))
  const { sale_id } = await decide.processExchange(id, await approved(sale), replacements)
  expect(await listReturnableSaleItems(id, sale_id)).toMatchObject([
    { product_name: 'Atlas', unit_price: 100 },
    { product_name: 'Lamp', unit_price: 65 },
  ])
})

// All goods cost 50, so the price cannot tell which replacement stands for which item. The
// category decides: the stove shares that of the kettle and takes over its 10 of tax, while the
// atlas shares that of the book and takes none.
test('of several goods at one price, each takes over the tax of its own category', async () => {
  const { id, kettle, stock, sell, approved } = await setUp()
  const [book, stove, atlas] = [await stock('Book', 50), await stock('Stove', 50), await stock('Atlas', 50)]
  const categories = await sql('select id from categories where store_id = $1 order by name limit 2', id)
  for (const [at, { id: category }] of categories.entries())
    await sql(
      'update products set category_id = $1 where id in (select product_id from product_variants where id = any ($2))',
      category,
      at === 0 ? [kettle, stove] : [book, atlas],
    )
  const items = [kettle, book].map((variant_id) => ({ variant_id, quantity: 1 }))
  const sale = await sell(items, 110)
  await sql(
    'update sale_items set own_tax = case inventory_id when $2 then 10 else 0 end where sale_id = $1',
    sale,
    kettle,
  )
  const replacements = [atlas, stove].map((variant_id) => ({ variant_id, quantity: 1 }))
  const { sale_id } = await decide.processExchange(id, await approved(sale), replacements)
  expect(await listReturnableSaleItems(id, sale_id)).toMatchObject([
    { product_name: 'Atlas', unit_price: 50 },
    { product_name: 'Stove', unit_price: 60 },
  ])
})

// Removed sizes must remain known to open returns. Processed while the size is gone, a return pays
// the money but restocks nothing. If the size is added again, it gets its former id, and the
// returns that were waiting go back into its stock.
test('what was sold of a size that is removed can be exchanged, and is in stock again if the size is added anew', async () => {
  const { id, sell, approved } = await setUp()
  const size = (name: string, more: object) => ({ sku: name, name, price: 50, cost_price: 20, ...more })
  const coded = (...scanned_barcodes: string[]) => ({ tracking_mode: 'barcode', scanned_barcodes })
  const { data: shirt } = await backendClient
    .rpc('create_product_with_variants', {
      p_store_id: id,
      p_product: { name: 'Shirt', has_variants: true },
      p_variants: [size('Small', {}), size('Large', { stock: 10 }), size('Huge', coded('H-1', 'H-2'))],
    })
    .throwOnError()
  const [small, large = '', huge = ''] = shirt.variant_ids
  // Settled while the size is removed. The other two returns wait until it is back.
  const early = await approved(await sell([{ variant_id: large, quantity: 1 }], 55))
  const returnIds = [
    await approved(await sell([{ variant_id: large, quantity: 1 }], 55)),
    await approved(await sell([{ variant_id: huge, quantity: 1, scanned_barcodes: ['H-1'] }], 55)),
  ]
  // Saves the product with the small size and whatever is passed, so a call without arguments
  // removes the other two.
  const saveSizes = async (...added: ReturnType<typeof size>[]) => {
    const p_product = { id: shirt.product_id, has_variants: true }
    const p_variants = [{ id: small }, ...added]
    const call = { p_store_id: id, p_product, p_variants: JSON.parse(JSON.stringify(p_variants)) }
    return (await backendClient.rpc('update_product_with_variants', call).throwOnError()).data.variant_ids
  }
  await saveSizes()
  expect((await returns.getReturn(id, returnIds[0] ?? ''))?.return_items).toMatchObject([
    { product_id: shirt.product_id, price: 50 },
  ])
  expect(await decide.processReturn(id, early, 'refund')).toMatchObject({
    restocked_items: 0,
    not_for_sale: [expect.stringContaining('Shirt')],
  })

  // Written in lower case and with another SKU, the size still counts as the same, as the
  // unchanged ids show. Its stock starts at the 3 that were entered.
  const respelled = size('large', { sku: 'SHIRT-L', stock: 3 })
  expect(await saveSizes(respelled, size('Huge', coded('H-3')))).toEqual([small, large, huge])
  expect([await stockOf(large), await stockOf(huge)]).toEqual([3, 1])
  for (const returnId of returnIds)
    expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ restocked_items: 1 })
  // Each size has gained the one unit from its return: 3 became 4, and 1 became 2.
  expect([await stockOf(large), await stockOf(huge)]).toEqual([4, 2])
})

// The order held two kettles and has not been packed, and one of them is cancelled by a return.
// That unit is free for anybody again, which leaves 9 in stock and 1 held for the customer.
test('what was taken off an order before it was packed waits on the shelf for nobody', async () => {
  const { id, kettle, onlineReturn } = await setUp()
  const returnId = await onlineReturn()
  await decide.approveReturn(id, returnId)
  expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ restocked_items: 1 })
  const [order] = await orders.getAll(id)
  if (!order) throw new Error('No order')
  const line = order.items[0]?.id ?? null
  // Whoever packs the order reads it.
  expect(await appQueryClient.fetchQuery(orderReturnsQuery(order))).toMatchObject([
    { items: [{ line, units: 1 }], has_refund: true, replacement: null },
  ])

  // Of the ten on the shelf, one is for the customer.
  const [product] = await sql('select product_id as id from product_variants where id = $1', kettle)
  // The save carries the figures that the screen showed. It has to be accepted with 1 held, so the
  // returned unit may not count as held any more.
  const count = { id: kettle, stock: 9, stock_shown: 9, held_shown: 1 }
  const saved = await backendClient.rpc('update_product_with_variants', {
    p_store_id: id,
    p_product: { id: product?.id ?? '' },
    p_variants: [count],
  })
  expect(saved.error).toBeNull()
})

// Follows an offer from the approval to the credit. More than the 55 that the return is worth
// cannot be offered, and while the offer is open, staff cannot issue the credit on their own.
test('credit offered on an online return is accepted once by the mailed link', async () => {
  const { id, kettle, onlineReturn, books, mails, offerToken } = await setUp()
  const returnId = await onlineReturn()
  await runJobs(backend)
  expect(await decide.approveReturn(id, returnId)).toEqual({ isNotified: true })
  await expect(decide.offerStoreCredit(id, returnId, 500)).rejects.toThrow('come to $55.00')
  expect(await decide.offerStoreCredit(id, returnId, 55)).toEqual({ isNotified: true })
  await expect(decide.processReturn(id, returnId, 'store_credit')).rejects.toThrow('Store credit was offered')

  const token = offerToken()
  // A token with one letter too many opens nothing.
  await expect(credits.openCreditOffer(`${token}x`, 'accept')).rejects.toMatchObject({
    code: 'invalid_token',
  })
  // Opening the link without an answer only reads the offer, so a look at it does not accept it.
  expect(await credits.openCreditOffer(token)).toMatchObject({ status: 'pending', amount: '$55.00' })
  // Two answers at once issue one credit, as the books and the summary show. A later wish for a
  // refund gets the state back and changes nothing.
  await Promise.all([1, 2].map(() => credits.openCreditOffer(token, 'accept')))
  expect(await credits.openCreditOffer(token, 'refund')).toMatchObject({ status: 'accepted' })
  await expect(decide.processReturn(id, returnId, 'refund')).rejects.toThrow('already processed')

  expect(await books()).toEqual({ 2300: -55, 4004: 50, 2101: 5, 1201: 20, 5001: -20 })
  expect(await stockOf(kettle)).toBe(9)
  expect(await credits.getStoreCreditSummary(id)).toEqual({
    outstanding: 55,
    issued: 55,
    redeemed: 0,
    customersOwed: 1,
    count: 1,
  })
  // Typed in lower case, the number still finds the credit of its return.
  const filters = { search: 'ret-00001', status: 'active', order: 'balance' }
  expect((await credits.listStoreCredits(id, { ...PAGE, filters })).rows).toMatchObject([
    { customer_name: 'Ada Wanjiru', balance: 55 },
  ])
  await runJobs(backend)
  // One mail each for the receipt, the approval, the offer and the credit that was issued.
  expect(mails()).toHaveLength(4)
  expect(mails().at(-1)?.text).toContain('We issued $55.00 of store credit in your name.')
})

// The customer record is deleted, so the address on the order is used. No name is known at first,
// hence the general greeting. Store credit needs a customer to belong to and is refused.
test('who bought online is written to as on their order when the store has deleted them as a customer', async () => {
  const { id, customer, onlineReturn, mails } = await setUp()
  await sql('update customers set deleted_at = now() where id = $1', customer)
  const returnId = await onlineReturn()
  await sql('update online_orders set customer_email = $2 where store_id = $1', id, `${id}@example.test`)
  expect(await decide.approveReturn(id, returnId)).toEqual({ isNotified: true })
  expect(mails().at(-1)?.text).toContain('Hello there,')
  // Whoever sends the refund sees whose it is.
  await sql(`update online_orders set customer_name = 'Otieno Ouma' where store_id = $1`, id)
  const filters = { search: 'otieno', channel: 'all', status: 'all', type: 'all' }
  expect((await returns.listReturns(id, { ...PAGE, filters })).rows).toMatchObject([
    { id: returnId, customer_name: 'Otieno Ouma' },
  ])
  await expect(decide.offerStoreCredit(id, returnId)).rejects.toThrow('needs a customer')
})

// Two requests at once must give one card with one code. The 55 moves from 2300 to 2003, so the
// debt of the store stays the same, and the sale at the end uses up the card.
test('store credit is spent at the till from a gift card, and only once', async () => {
  const { id, customer, kettle, onlineReturn, sell, books } = await setUp()
  const returnId = await onlineReturn()
  await decide.approveReturn(id, returnId)
  await decide.processReturn(id, returnId, 'store_credit')
  const every = { ...PAGE, filters: { search: '', status: 'all', order: 'recent' } }
  const [credit] = (await credits.listStoreCredits(id, every)).rows
  if (!credit) throw new Error('No credit was issued')

  const codes = await Promise.all([1, 2].map(() => credits.putCreditOnGiftCard(id, credit)))
  expect(codes[1]).toBe(codes[0])
  const [card] = await sql('select id, balance::float, customer_id from gift_cards where store_id = $1', id)
  expect(card).toMatchObject({ balance: 55, customer_id: customer })
  expect((await credits.listStoreCredits(id, every)).rows).toMatchObject([
    { balance: 0, status: 'depleted', gift_card_code: codes[0] },
  ])
  expect(await credits.getStoreCreditSummary(id)).toMatchObject({ outstanding: 0, redeemed: 55 })
  // Nothing is given away: what was owed as credit is owed on the card.
  expect(await books('GIFT')).toEqual({ 2003: -55, 2300: 55 })

  await sell([{ variant_id: kettle, quantity: 1 }], 0, { gift_card_id: card?.id })
  expect(await sql('select balance::float from gift_cards where store_id = $1', id)).toEqual([{ balance: 0 }])
})

// A mail that fails must not undo the offer. The answer says that nobody was notified, and the
// queue sends it once the clock has moved on. After the customer declines, credit is no longer
// possible, and the refund of 55 goes through 1002.
test('an offer is mailed later when the mail server was down, and a declined one can only be refunded', async () => {
  const { id, onlineReturn, books, offerToken } = await setUp()
  const returnId = await onlineReturn()
  await runJobs(backend)
  await decide.approveReturn(id, returnId)
  // Fails a single time, so the next attempt gets through.
  vi.spyOn(backend.mails, 'push').mockImplementationOnce(() => {
    throw new Error('The mail server is down')
  })
  expect(await decide.offerStoreCredit(id, returnId)).toEqual({ isNotified: false })
  await moveClock(backend, '3 minutes')
  await runJobs(backend)

  expect(await credits.openCreditOffer(offerToken(), 'refund')).toMatchObject({ status: 'refund_requested' })
  await runJobs(backend)
  expect(backend.mails.at(-1)?.subject).toContain('Store credit declined: RET-00001')
  await expect(decide.processReturn(id, returnId, 'store_credit')).rejects.toThrow('asked for a refund')
  expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ isNotified: true })
  expect(await books()).toMatchObject({ 1002: -55 })
})

/** A return of an online order whose customer was offered store credit. */
async function offerCredit() {
  const shop = await setUp()
  const returnId = await shop.onlineReturn()
  // Sends the waiting mails before the offer is made, so that the offer is the newest one and
  // `offerToken` finds its link.
  await runJobs(backend)
  await decide.approveReturn(shop.id, returnId)
  await decide.offerStoreCredit(shop.id, returnId)
  return { ...shop, returnId }
}

// Waiting for an answer must not block staff. The refund closes the offer, and its link then
// counts as invalid, so the customer cannot get credit on top of the 55.
test('a customer who never answers an offer can be refunded, which withdraws it', async () => {
  const { id, returnId, books, offerToken } = await offerCredit()
  expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ refund_amount: 55 })
  await expect(credits.openCreditOffer(offerToken(), 'accept')).rejects.toMatchObject({
    code: 'invalid_token',
  })
  expect(await books()).toEqual({ 1002: -55, 4004: 50, 2101: 5, 1201: 20, 5001: -20 })
})

// The condition changes between offer and answer. The customer still gets the 55, but the stock
// stays at 8, since the check is made when the goods would be restocked and not when credit was
// offered.
test('goods that arrive damaged after credit was offered stay out of stock once it is accepted', async () => {
  const { id, kettle, returnId, offerToken } = await offerCredit()
  const item = (await returns.getReturn(id, returnId))?.return_items[0]?.id ?? ''
  await decide.setReturnItemCondition(id, returnId, item, 'damaged')
  expect(await credits.openCreditOffer(offerToken(), 'accept')).toMatchObject({ status: 'accepted' })
  expect(await stockOf(kettle)).toBe(8)
  // Reads the order as the shopper sees it, where the credit has to appear as well.
  const [seen] = await sql<{ order: object }>(
    'select app.shopper_order(o) as order from online_orders o where store_id = $1',
    id,
  )
  expect(seen?.order).toMatchObject({ returns: [{ status: 'processed', store_credit: 55 }] })
})

// Accepting would create a new debt of a store that is suspended, so it is refused and nothing is
// posted. Asking for a refund only records a wish and remains possible.
test('nobody accepts credit of a suspended store, but they can still ask for the money', async () => {
  const { id, books, offerToken } = await offerCredit()
  await sql('update stores set is_active = false where id = $1', id)
  await expect(credits.openCreditOffer(offerToken(), 'accept')).rejects.toMatchObject({ code: 'conflict' })
  expect(await books()).toEqual({})
  expect(await credits.openCreditOffer(offerToken(), 'refund')).toMatchObject({ status: 'refund_requested' })
})

// The question before a refund has to say who sends the money. The same return is asked about
// after each change to its order: paid through a provider, in cash, to the platform, and after an
// earlier refund.
test('whoever refunds a return is told what the platform sends back, and what was refunded before', async () => {
  const { id, onlineReturn } = await setUp()
  const returnId = await onlineReturn()
  await decide.approveReturn(id, returnId)
  const ask = async () => returnQuestion(await decide.previewReturn(id, returnId), 'refund', String).message
  expect(await ask()).toContain('55 has to be refunded through Stripe afterwards')
  await sql(`update online_orders set payment_method = 'cash' where store_id = $1`, id)
  // Giving it now and again for the refund that is then to send would pay it twice.
  expect(await ask()).toContain('55 has to be given or sent back afterwards')
  await sql('update online_orders set paid_to_platform = true where store_id = $1', id)
  expect(await ask()).toContain('The operator of the platform sends 55 back through Paystack')
  expect(await ask()).not.toContain('earlier')
  await sql(
    `insert into refunds (store_id, online_order_id, is_partial, amount, provider)
     select store_id, id, true, 12, 'stripe' from online_orders where store_id = $1`,
    id,
  )
  expect(await ask()).toContain('12 of the order was refunded earlier')
  // Of 117, 100 has been refunded, which leaves 17. An offer of 55 would exceed that.
  await sql('update refunds set amount = 100 where store_id = $1', id)
  // The customer couldn't accept it.
  await expect(decide.offerStoreCredit(id, returnId)).rejects.toThrow('exceeds what is left')
})

/**
 * Covers the entries of the order, those that reverse them, and the entries of its returns.
 */
const WHOLE_ORDER = '^(ONLINE_ORDER|RETURN)'

/**
 * Gives every order of the steps: each one in turn goes first, followed by the orderings of the
 * rest. Four steps make 24 cases.
 */
const orderings = (steps: string[]): string[][] =>
  steps.length < 2
    ? [steps]
    : steps.flatMap((step) => orderings(steps.filter((one) => one !== step)).map((rest) => [step, ...rest]))

// Whichever comes first, a fully refunded and cancelled order must leave ten kettles and matching
// books. The 107 is the 117 without its 10 of tax; it stands as revenue and as its return, while
// bank, tax and cost end at 0.
test.each(orderings(['post', 'return', 'refund', 'cancel']))(
  'stock and books end where they began: %s, %s, %s, %s',
  async (...steps) => {
    const { id, kettle, onlineReturn, moveOrder, books } = await setUp()
    const returnId = await onlineReturn()
    await decide.approveReturn(id, returnId)
    // A cancelled order closes its return, so processing is then expected to fail. The money and
    // goods come back through the cancellation instead, and the end is the same.
    const isCancelledFirst = steps.indexOf('cancel') < steps.indexOf('return')
    for (const step of steps) {
      if (step === 'post') await runPostingTick()
      else if (step === 'refund') await moveOrder({ payment_status: 'refunded' })
      else if (step === 'cancel') await moveOrder({ order_status: 'cancelled' })
      else if (!isCancelledFirst) await decide.processReturn(id, returnId, 'refund')
      else await expect(decide.processReturn(id, returnId, 'refund')).rejects.toThrow('already cancelled')
    }
    // The first entry of the order is kept as it was; corrections are entries of their own.
    expect(await books('^ONLINE_ORDER$')).toMatchObject({ 1002: 117 })
    expect(await books(WHOLE_ORDER)).toEqual({ 4001: -107, 4004: 107 })
    expect(await stockOf(kettle)).toBe(10)
  },
)

// The refund of the order already contains the money for the returned kettle. Offer, new offer and
// exchange are therefore refused, while processing still takes the goods back, for a refund of 0.
test('refunding an order withdraws its offer and leaves its return only the goods; reopening takes the rest again', async () => {
  const { id, kettle, stock, onlineReturn, moveOrder, books, mails, offerToken } = await setUp()
  const returnId = await onlineReturn()
  await runPostingTick()
  await decide.approveReturn(id, returnId)
  await decide.offerStoreCredit(id, returnId)
  await moveOrder({ payment_status: 'refunded' })

  await expect(credits.openCreditOffer(offerToken(), 'accept')).rejects.toMatchObject({
    code: 'invalid_token',
  })
  await expect(decide.offerStoreCredit(id, returnId)).rejects.toThrow('already refunded')
  const swap = [{ variant_id: await stock('Pot', 50), quantity: 1 }]
  await expect(decide.processExchange(id, returnId, swap)).rejects.toThrow('already refunded')
  expect(await decide.processReturn(id, returnId, 'store_credit')).toMatchObject({
    refund_amount: 0,
    restocked_items: 1,
  })
  expect(mails().at(-1)?.text).toContain('refunded with your order')
  // One kettle stays with the customer: its cost of 20 remains booked, and the stock is 9.
  const oneKept = [{ 4001: -107, 4004: 107, 5001: 20, 1201: -20 }, 9]
  expect([await books(WHOLE_ORDER), await stockOf(kettle)]).toEqual(oneKept)

  // Cancelling brings the last kettle back and reopening takes it out again. The returned one may
  // not be taken a second time.
  await moveOrder({ order_status: 'cancelled' })
  await moveOrder({ order_status: 'processing' })
  expect([await books(WHOLE_ORDER), await stockOf(kettle)]).toEqual(oneKept)
})

// The request names its own recipient and amount, and neither may be used: the mail goes to the
// customer of the return and states the 55 that was refunded.
test("a return's mail is sent only for its store's staff, while it is true, to its own customer", async () => {
  const { shop, id, onlineReturn, mails } = await setUp()
  const returnId = await onlineReturn()
  const data = { returnNumber: 'RET-00001', recipientEmail: 'thief@example.test', refundAmount: 999 }
  // Gives the HTTP status of a refusal, or else whether a mail was sent.
  async function ask(token: string | undefined, type: string, storeId = id) {
    const body = { storeId, type, data }
    const answer = await backend.client(token).functions.invoke('email-notifications', { body })
    return answer.error?.context.status ?? answer.data.sent
  }
  // The return is still pending, so a mail that calls it processed would be untrue and is not
  // sent.
  expect(await ask(shop.token, 'return_processed')).toBe(false)
  await decide.approveReturn(id, returnId)
  await decide.processReturn(id, returnId, 'refund')
  const rival = await openShop(backend, 'Rival')
  const before = mails().length

  // In order: no login, an employee without the right, another store's owner, that owner with
  // their own store id, where no such return exists, an unknown kind, a kind that looks like a
  // path, and the owner.
  expect([
    await ask(undefined, 'return_processed'),
    await ask(await addEmployee(backend, shop, 'staff'), 'return_processed'),
    await ask(rival.token, 'return_processed'),
    await ask(rival.token, 'return_processed', rival.id),
    await ask(shop.token, 'no_such_mail'),
    await ask(shop.token, '../email-notification'),
    await ask(shop.token, 'return_processed'),
  ]).toEqual([401, 403, 403, 404, 400, 400, true])
  expect(mails().slice(before)).toMatchObject([{ text: expect.stringContaining('$55.00') }])
})

// 366 is above the limit, and 12.7 is stored as 12. With that window a sale from 2020 is refused,
// and without one it is accepted.
test("the store's window and switch are obeyed", async () => {
  const { id, kettle, sellKettles, bringBack, approved, books } = await setUp()
  const sale = await sellKettles(3)
  const returnId = await approved(sale)
  await expect(returns.setReturnsWindowDays(id, 366)).rejects.toThrow('between 1 and 365')
  await returns.setReturnsWindowDays(id, 12.7)
  expect(await returns.getReturnSettings(id)).toEqual({ isEnabled: true, windowDays: 12 })
  await sql(`update sales set created_at = '2020-03-02 02:00Z' where id = $1`, sale)
  await expect(bringBack(sale)).rejects.toThrow('closed on March 13, 2020')
  await returns.setReturnsWindowDays(id, null)
  await bringBack(sale)

  // The text "true" is not the boolean, so the store counts as switched off. New returns are
  // refused. The one approved earlier can be processed, but it changes neither the books nor the
  // stock, which stays at 7 after the sale of three.
  await sql(`update stores set settings = '{"returns_enabled": "true"}' where id = $1`, id)
  await expect(bringBack(sale)).rejects.toThrow('Returns automation is turned off')
  expect(await decide.processReturn(id, returnId, 'refund')).toMatchObject({ is_posted: false })
  expect([await books(), await stockOf(kettle)]).toEqual([{}, 7])
})

// Commas and brackets separate conditions in the filter syntax of the database interface, so a
// name that contains them finds its product only if it is passed on properly quoted.
test('the replacement in an exchange is found by its whole name, commas and brackets included', async () => {
  const { id, stock } = await setUp()
  const variant = await stock('Kettle, 2 l (steel)', 50)
  const replacements = await appQueryClient.fetchQuery(decide.replacementsQuery(id, 'kettle, 2 l (steel)'))
  expect(replacements).toMatchObject([{ variant_id: variant }])
})

/**
 * Creates a product with several variants at the same price and one of each in stock, so that only
 * their names and SKUs tell them apart.
 */
const shelveSizes = (p_store_id: string, name: string, sizes: { name: string; sku: string }[]) =>
  backendClient
    .rpc('create_product_with_variants', {
      p_store_id,
      p_product: { name },
      p_variants: sizes.map((size) => ({ ...size, price: 50, cost_price: 20, stock: 1 })),
    })
    .throwOnError()

// Three colours in sizes 36 to 43 make 24 variants. Each of the three ways of typing has to lead
// to one of them, even though "sandal" alone fits them all.
test('of many sizes, the replacement in an exchange is found by colour and size, its SKU or the name in the list', async () => {
  const { id } = await setUp()
  const variants = ['Red', 'Blue', 'Sand'].flatMap((colour) =>
    Array.from({ length: 8 }, (_, size) => ({
      name: `${colour} / ${size + 36}`,
      sku: `S-${colour}-${size + 36}`,
    })),
  )
  await shelveSizes(id, 'Sandal', variants)
  for (const search of ['sandal blue 41', 's-blue-41', 'Sandal – Blue / 41'])
    expect(await appQueryClient.fetchQuery(decide.replacementsQuery(id, search))).toMatchObject([
      { name: 'Sandal – Blue / 41' },
    ])
})

// The letters S and L also occur in "Dress Lena", and so would fit all three sizes. The variant
// whose size is the typed letter has to come first.
test('of the replacements in an exchange, the typed size comes before those with its letter elsewhere', async () => {
  const { id } = await setUp()
  const variants = ['S', 'M', 'L'].map((size) => ({ name: `${size} / Black`, sku: `LENA-${size}` }))
  await shelveSizes(id, 'Dress Lena', variants)
  for (const size of ['S', 'M', 'L']) {
    const [first] = await appQueryClient.fetchQuery(decide.replacementsQuery(id, `lena ${size} black`))
    expect(first?.name).toBe(`Dress Lena – ${size} / Black`)
  }
})

test('the sales of goods are found by words of their name and size, and those of a letter only by that size', async () => {
  const { id, sell } = await setUp()
  const sizes = ['S/Black', 'M / Black', 'M/Silver'].map((name) => ({ name, sku: name }))
  const { data } = await shelveSizes(id, 'Summer-dress', sizes)
  for (const variant_id of data.variant_ids) await sell([{ variant_id, quantity: 1 }], 55)
  const searches = [
    'dress black',
    'black summer',
    'dress m silver',
    'silver summer s',
    'dress red',
    'dress %',
  ]
  // In order: two sizes are black, in either word order; one is M in silver; silver does not exist
  // in S, though "summer" and "silver" begin with that letter; there is no red; and "%" is taken
  // as a character and not as a wildcard.
  const found = await Promise.all(searches.map((goods) => findSalesToReturn(id, goods)))
  expect(found.map(({ total }) => total)).toEqual([2, 2, 1, 0, 0, 0])
})

// The customer still has the first receipt after two exchanges. A part of its id has to find the
// whole chain, newest first, because the last sale holds what can be returned now. The unrelated
// sale at the end must stay out.
test('the receipt of goods that were exchanged, twice at that, also finds what the customer has now', async () => {
  const { id, kettle, sellKettles, approved } = await setUp()
  const receipt = await sellKettles(1)
  const exchange = async (sale: string) =>
    (await decide.processExchange(id, await approved(sale), [{ variant_id: kettle, quantity: 1 }])).sale_id
  const second = await exchange(receipt)
  const third = await exchange(second)
  await sellKettles(1)
  const found = await findSalesToReturn(id, receipt.slice(0, 13))
  expect(found.rows.map((sale) => sale.id)).toEqual([third, second, receipt])
})

// One store is filled step by step and searched in between. The first counts cover a part of the
// customer's name, the reason as code and as label, the sale number, and a channel without
// returns.
test('lists find by customer, reason, sale and total, and only for those who handle returns', async () => {
  const { shop, id, customer, stock, sell, sellKettles, bringBack } = await setUp()
  await sql(`update customers set name = 'Áda Wanjirú & Sons (K), Ltd' where id = $1`, customer)
  const sale = await sellKettles(1, { customer_id: customer })
  const returnId = await bringBack(sale)
  await bringBack(await sellKettles(3))
  const count = async (changes: object) =>
    (
      await returns.listReturns(id, {
        ...PAGE,
        filters: { ...ANY_RETURN, ...changes },
      })
    ).total
  expect([
    await count({ search: ' sons (k), ltd ' }),
    await count({ search: 'wrong_size' }),
    await count({ search: 'Wrong Size' }),
    await count({ search: `#${sale.slice(0, 8)}` }),
    await count({ channel: 'online' }),
  ]).toEqual([1, 2, 2, 1, 0])
  // One kettle is coming back from each of two sales, so the amount is 110, whatever those sales
  // came to.
  expect(await returns.getReturnStats(id)).toMatchObject({
    totalReturns: 2,
    totalAmount: 110,
    pendingReturns: 2,
  })
  // Found although the name is stored with accents and typed without them.
  expect(await findSalesToReturn(id, 'ADA W')).toMatchObject({ total: 1, rows: [{ total: 55 }] })
  expect((await findSalesToReturn(id, '165')).rows).toContainEqual(expect.objectContaining({ total: 165 }))
  await sell([{ variant_id: await stock('Stove', 1000), quantity: 1 }], 1100)
  // The same total in the notations of different countries, also with a decimal left off.
  for (const amount of ['1,100.00', '1.100,00', '1100,0'])
    expect(await findSalesToReturn(id, amount)).toMatchObject({ total: 1, rows: [{ total: 1100 }] })
  const phone = await stock('Phone', 200, ['R58M-1', 'R58M-2'])
  const sellPhone = (code: string) =>
    sell(
      [{ variant_id: phone, quantity: 1, scanned_barcodes: [code], item: { scannedBarcodes: [code] } }],
      220,
    )
  const phoneSale = await sellPhone('R58M-1')
  await sellPhone('R58M-2')
  // Two phones of one product were sold separately. The code of a unit leads to its own sale.
  expect(await findSalesToReturn(id, 'r58m-1')).toMatchObject({ total: 1, rows: [{ id: phoneSale }] })
  const iron = await stock('Iron', 300)
  // A spreadsheet has dropped the zero of the GTIN.
  await sql(
    `update product_variants set barcode = '6001234567890', gtin = '614141000005' where id = $1`,
    iron,
  )
  const bought = [iron, await stock('Toaster', 200)].map((variant_id) => ({ variant_id, quantity: 1 }))
  const ironSale = await sell(bought, 550)
  await sql(
    `update products set name = 'Água steam-iron 220.0' where id = (select product_id from product_variants where id = $1)`,
    iron,
  )
  // Finds the iron by its former name, its codes with the zero that is absent from the stored one,
  // the start of a word, words without accents, and two words typed as one. "team" lies inside a
  // word and finds nothing.
  for (const goods of [
    'iron',
    '6001234567890',
    '0614141000005',
    'steam i',
    'IRON 220',
    'agua',
    'ÁGUA steamiron',
  ])
    expect(await findSalesToReturn(id, goods)).toMatchObject({ total: 1, rows: [{ id: ironSale }] })
  expect(await findSalesToReturn(id, 'team')).toMatchObject({ total: 0 })
  // The phones were sold for that, the iron is only named so. Without its point, the number could be part of a sale's id.
  expect((await findSalesToReturn(id, '220.0')).rows).not.toContainEqual(
    expect.objectContaining({ id: ironSale }),
  )

  // A cashier may not change the window. The last two checks act as the owner of another store:
  // with the first store's id the access is denied, and with their own id the return is not found.
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  await expect(returns.setReturnsWindowDays(id, 5)).rejects.toThrow('Your role does not allow')
  const other = await setUp()
  await expect(decide.approveReturn(id, returnId)).rejects.toThrow('not authorized')
  await expect(decide.approveReturn(other.id, returnId)).rejects.toThrow('Return not found')
})
