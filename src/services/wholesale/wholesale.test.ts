/*
 * Trades between a selling and a buying store through the buyers, prices, orders and procurement
 * services, against a real test backend, and checks the resulting balances, stock, credit, mails
 * and refusals. One app is opened for the whole run, while two new shops, an account and a price
 * list are set up before each test and shared through module variables. The services act for
 * whoever `actAs` named last, so a test switches to the buyer and back, and the helpers leave the
 * seller acting. Expected sums follow from the set-up: cups at 3, or 2.55 from 100 on, a cost of
 * 1.11 and a stock of 500. Mails are looked at after `runJobs`, and lateness is produced by
 * `moveClock` or by back-dating rows in SQL.
 */
import { randomUUID } from 'node:crypto'
import { QueryClient } from '@tanstack/react-query'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { roundToCents } from '@/foundation/money/money'
import { newId } from '@/foundation/runtime/new-id'
import { ageWholesale } from '../../../backend/server/wholesale/wholesale.jobs.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { moveClock, recordEvents, runJobs } from '../../../backend/testing/jobs.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'

// Vitest hoists this call above the imports, so the services loaded later in `beforeAll` get the
// empty `refreshProductCatalog` as well. The factory replaces the whole module: a second export
// that a service came to need from it would have to be added here.
vi.mock('@/services/products/product-catalog', () => ({ refreshProductCatalog: async () => {} }))

/**
 * These are filled by the hooks below and hold nothing while the file is being read. A `test.each`
 * table is built at that moment, so it can't contain `account` or `cup` directly; it has to wrap
 * their use in a function.
 */
let backend: TestBackend
let buyers: typeof import('./buyers-service.ts')
let prices: typeof import('./prices-service.ts')
let orders: typeof import('./orders-service.ts')
let buying: typeof import('./procurement-service.ts')
let seller: Shop
let buyer: Shop
let account: string
let customer: string
let cup: string
let lid: string

// The services are imported here and not at the top, because static imports would be evaluated
// before any hook and thus before `openTestApp` has finished. The `typeof import` types above are
// erased and load nothing.
beforeAll(async () => {
  backend = await openTestApp()
  buyers = await import('./buyers-service.ts')
  prices = await import('./prices-service.ts')
  orders = await import('./orders-service.ts')
  buying = await import('./procurement-service.ts')
})
afterAll(() => backend.close())

/**
 * Runs SQL straight on the database with the seller's id as `$1`, so the caller's own values start
 * at `$2`. Postgres refuses a parameter that the text doesn't use, which means that a statement
 * passed here has to mention `$1` somewhere, even if it needs no store.
 */
const sql = <Row>(text: string, ...values: unknown[]) =>
  backend.database.query<Row>(text, [seller.id, ...values])

/**
 * Adds a product with one variant, both called `name`, since `$3` serves as product name and as
 * SKU. The price is 5, the cost 1.11 and the stock 500; the expected sums further down rest on
 * these. The `variant` part of the statement runs although nothing reads from it, because Postgres
 * carries out a data-changing `with` query in any case.
 */
async function addVariant(name: string): Promise<string> {
  const id = randomUUID()
  await sql(
    `with product as (insert into products (store_id, name) values ($1, $3) returning id),
     variant as (insert into product_variants (id, store_id, product_id, sku, price, cost_price) select $2, $1, id, $3, 5, 1.11 from product)
     insert into inventory_tracking (store_id, variant_id, stock) values ($1, $2, 500)`,
    id,
    name,
  )
  return id
}

// New shops for each test give each its own numbering, so that PO-00001 and WINV-00001 can be
// expected by name. The customer gets the email of the buyer's owner in capitals: it is what ties
// the account to the buyer's store, and the tests that act as the buyer pass only if that
// comparison ignores case.
beforeEach(async () => {
  seller = await openShop(backend, 'Depot')
  buyer = await openShop(backend, 'Cafe')
  customer = randomUUID()
  for (const shop of [seller, buyer])
    await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // Has to come before the account is created, which is refused for a store that doesn't sell
  // wholesale.
  await sql('update stores set b2b_enabled = true where id = $1')
  await sql(
    `insert into customers (store_id, id, name, email) select $1, $2, 'Cafe', upper(email) from users where id = $3`,
    customer,
    buyer.ownerId,
  )
  cup = await addVariant('Cup')
  lid = await addVariant('Lid')
  // A test may end while the buyer is still acting, so the seller is named anew before the
  // services are called.
  actAs(backend, seller.token)
  account = (
    await buyers.createBuyerAccount(seller.id, {
      customer_id: customer,
      payment_terms: 'net30',
      credit_limit: 1000,
    })
  ).id
  // The list is the store's default and isn't assigned to the account, yet its prices apply to it.
  // The cup costs 3, or 2.55 from 100 on, with a minimum of 20 and packs of 10, so 99 cups are
  // priced at 3 and 100 come to 255.00. The lid is left out on purpose of the tests that need a
  // variant without a wholesale price.
  const list = await prices.createWholesalePriceList(seller.id, {
    id: newId(),
    name: 'Trade',
    currency: 'USD',
    is_default: true,
  })
  await prices.upsertPriceListItem(seller.id, {
    price_list_id: list.id,
    variant_id: cup,
    unit_price: 3,
    moq: 20,
    pack_size: 10,
    tier_breaks: [{ min_qty: 100, price: 2.55 }],
  })
})

/** The balances that are not zero, with the buyer's credit and the cups in stock. */
async function standing() {
  // Accounts with a zero balance are left out, so `toEqual` on the result also proves that nothing
  // was booked elsewhere. `credit` and `stock` are present even at zero. The rows become keys of
  // one object, where a later row replaces an earlier one of the same name: with two buyer
  // accounts in the store, one `credit` would hide the other. `stock` follows the current value of
  // `cup`.
  const rows = await sql<{ name: string; value: number }>(
    `select account_code as name, balance::float8 as value from chart_of_accounts where store_id = $1 and balance <> 0
     union all select 'credit', credit_used::float8 from b2b_buyer_accounts where store_id = $1
     union all select 'stock', stock from inventory_tracking where variant_id = $2`,
    cup,
  )
  return Object.fromEntries(rows.map(({ name, value }) => [name, value]))
}

/**
 * Reads `cup` when it is called, so lines made before `cup` is reassigned keep the earlier
 * variant.
 */
const cups = (quantity: number) => [{ variant_id: cup, quantity }]

/**
 * Makes a quote with one line for each quantity, at 2.55 whatever the quantity, and accepts it;
 * the order that results is not confirmed yet. Quantities such as 1 or 41 go through, so a quote
 * isn't held to the minimum and packs of the price list. Accepting a second time must return the
 * same order, which each caller thereby checks too.
 */
async function acceptedOrder(...quantities: number[]): Promise<string> {
  const line_items = quantities.map((quantity) => ({ variant_id: cup, quantity, unit_price: 2.55 }))
  const quote = await orders.createWholesaleQuote(seller.id, {
    id: newId(),
    buyer_account_id: account,
    line_items,
  })
  const { purchase_order_id } = await orders.acceptWholesaleQuote(seller.id, quote.id)
  expect(await orders.acceptWholesaleQuote(seller.id, quote.id)).toMatchObject({
    already_accepted: true,
    purchase_order_id,
  })
  return purchase_order_id
}

/**
 * Places a direct order as the buyer and hands back to the seller in `finally`, also when the
 * order is refused. A new key is drawn for each call, so two calls are two orders and not a repeat
 * of one. The default of 100 cups comes to 255.00 before tax.
 */
async function order(items = cups(100)) {
  actAs(backend, buyer.token)
  try {
    // The `await` matters: with a bare `return` the `finally` block would run while the call is
    // still waiting for its store context, and the order would be sent with the seller's token.
    return await buying.createWholesaleDirectOrder(buyer.id, { accountId: account, items, key: newId() })
  } finally {
    actAs(backend, seller.token)
  }
}

/** The buyer as one more customer of the seller, with an account of its own. */
async function openAnotherAccount(name: string) {
  // The new customer carries the same owner's email, which is why the account shows up for the
  // same buyer store. The seller is left acting, so a caller that goes on as the buyer has to
  // switch again.
  const customer_id = randomUUID()
  await sql(
    'insert into customers (store_id, id, name, email) select $1, $2, $3, email from users where id = $4',
    customer_id,
    name,
    buyer.ownerId,
  )
  actAs(backend, seller.token)
  return buyers.createBuyerAccount(seller.id, { customer_id, payment_terms: 'net30' })
}

// Follows one order through both stores. The lines of 60 and 41 cups are merged into one of 101,
// and 101 × 2.55 = 257.55 is what is invoiced, owed and taken from the credit. Stock stays at 500
// until goods are shipped.
test('from quote to payment, stock, credit and books agree to the cent', async () => {
  // Recording starts before the first step, as `take` is later expected to hold the events of the
  // whole course.
  const take = await recordEvents(backend)
  const priceOf = async (quantity: number) =>
    (await prices.resolveWholesalePrice(seller.id, { variantId: cup, quantity }))?.unit_price
  expect([await priceOf(99), await priceOf(100)]).toEqual([3, 2.55])
  const orderId = await acceptedOrder(60, 41)
  expect(await orders.listWholesalePurchaseOrders(seller.id)).toMatchObject([
    { total: 257.55, line_items: cups(101) },
  ])
  const { invoice_id: invoiceId } = await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  expect(await standing()).toEqual({ 1101: 257.55, 4001: 257.55, credit: 257.55, stock: 500 })

  // The key doubles as the tracking number here, which the buyer later reads as `first, second`.
  // Repeating a key ships nothing more: after two calls for 40 there are 61 left of 101, so 62 is
  // refused and 61 passes.
  const ship = (quantity: number, key: string) =>
    orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(quantity), trackingNumber: key, key })
  await ship(40, 'first')
  await ship(40, 'first')
  await expect(ship(62, 'second')).rejects.toThrow('more than is left')
  expect(await orders.listWholesalePurchaseOrders(seller.id)).toMatchObject([
    { line_items: [{ shipped: 40 }] },
  ])
  await ship(61, 'second')
  expect((await orders.getFulfilledQuantities(seller.id, orderId)).get(cup)).toBe(101)
  expect(await orders.listWholesalePurchaseOrders(seller.id)).toMatchObject([{ has_shipped_codes: false }])

  // The reference does for money what the key does for shipments. 57.55 sent twice counts once and
  // leaves 257.55 - 57.55 = 200.00, so 200.01 is a cent too much.
  const pay = (amount: number, reference: string, method?: string) =>
    orders.recordWholesaleInvoicePayment(seller.id, { invoiceId, amount, reference, method })
  await pay(57.55, 'first', 'cash')
  await pay(57.55, 'first', 'cash')
  await expect(orders.voidWholesaleInvoice(seller.id, { id: invoiceId })).rejects.toThrow('has payments')
  await expect(pay(200.01, 'second')).rejects.toThrow('cannot exceed')
  await pay(200, 'second')
  // Cash went to 1001 and the payment without a method to 1002. 101 cups at 1.11 make the 112.11
  // that moves from 1201 to 5001, and stock is 500 - 101 = 399. Account 1101 is missing because it
  // is back at zero.
  expect(await standing()).toEqual({
    1001: 57.55,
    1002: 200,
    1201: -112.11,
    4001: 257.55,
    5001: 112.11,
    credit: 0,
    stock: 399,
  })
  expect((await take()).map(({ type }) => type)).toEqual(
    expect.arrayContaining(['b2b.quote.accepted', 'b2b.po.fulfilled', 'b2b.invoice.paid']),
  )
  actAs(backend, buyer.token)
  expect(await buying.listMyWholesalePurchaseOrders(buyer.id)).toMatchObject([
    {
      status: 'fulfilled',
      tracking_numbers: 'first, second',
      line_items: [{ variant_id: cup, quantity: 101, unit_price: 2.55, shipped: 101 }],
    },
  ])
  expect(await buying.listMyWholesalePayables(buyer.id)).toMatchObject([
    { po_number: 'PO-00001', is_quoted: true },
  ])
})

// `seenShipped` and `seenPaid` say what the caller's page showed. A call whose key or reference is
// new is refused if that figure is out of date, while a repeat of a recorded one passes in spite
// of it, so the repeat has to be recognised before the figures are compared.
test('a colleague who records the same part of a payment, refund or shipment is told of the first', async () => {
  const orderId = await acceptedOrder(100)
  const { invoice_id: invoiceId } = await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  const ship = (key: string) =>
    orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(40), key, seenShipped: 0 })
  // Picks the payment or the refund function by name, as both take the same input.
  const move = (kind: 'Payment' | 'Refund', reference: string, seenPaid: number) =>
    orders[`recordWholesaleInvoice${kind}`](seller.id, { invoiceId, amount: 50, reference, seenPaid })
  // The order of the pairs counts. The refunds state 50 as already paid, which is true only after
  // Ada's payment in the pair before has been recorded and Bob's refused.
  for (const [first, second] of [
    [() => ship('ada'), () => ship('bob')],
    [() => move('Payment', 'ada', 0), () => move('Payment', 'bob', 0)],
    [() => move('Refund', 'ada back', 50), () => move('Refund', 'bob back', 50)],
  ] as const) {
    // Ada's first call is recorded, Bob's identical part is refused because it was based on the
    // state before hers, and her repeat is accepted without effect. That leaves 40 shipped rather
    // than 80 or 120, and 50 - 50 = 0 paid.
    await first()
    await expect(second()).rejects.toThrow('Somebody else has recorded')
    // Her own retry isn't refused.
    await first()
  }
  expect((await orders.getFulfilledQuantities(seller.id, orderId)).get(cup)).toBe(40)
  expect(await orders.listWholesaleInvoices(seller.id)).toMatchObject([{ amount_paid: 0 }])
})

// Here the invoice is passed as it was read, with the state of its order, where other tests pass
// just an `id`. The state is compared with the present one, so the void is refused after the
// shipment and the 255.00 stay owed.
test('an invoice isn’t voided for an order that a colleague has shipped meanwhile', async () => {
  const orderId = await acceptedOrder(100)
  await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  // Read before the shipment below, because the outdated copy is the point.
  // `noUncheckedIndexedAccess` or not, the check that follows also turns a missing invoice into a
  // clear failure.
  const [seen] = await orders.listWholesaleInvoices(seller.id)
  if (!seen) throw new Error('The order has no invoice.')
  await orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(100), key: 'lorry' })
  await expect(orders.voidWholesaleInvoice(seller.id, seen)).rejects.toThrow('it is fulfilled now')
  expect(await standing()).toMatchObject({ 1101: 255, credit: 255, stock: 400 })
})

// 600 cups at 2.55 come to 1,530.00, more than the credit limit of 1,000 and more cups than the
// 500 in stock. The order is confirmed nevertheless: prepaid orders don't draw on the limit, and a
// shortage is reported but doesn't block.
test('a paid order that can’t be delivered is given back and ended, and its buyer hears of it', async () => {
  await buyers.updateBuyerAccount(seller.id, { id: account, payment_terms: 'prepaid' })
  const orderId = await acceptedOrder(600)
  expect(await orders.getOrderShortages(seller.id, orderId)).toEqual([
    { name: 'Cup', ordered: 600, available: 500 },
  ])
  const { invoice_id: invoiceId } = await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  // The reference is built from kind and method, so two refunds by the same method count as one
  // unless a reference is given.
  const move = (kind: 'Payment' | 'Refund', amount: number, method: string, reference = kind + method) =>
    orders[`recordWholesaleInvoice${kind}`](seller.id, { invoiceId, amount, method, reference })
  const voidInvoice = () => orders.voidWholesaleInvoice(seller.id, { id: invoiceId })
  await move('Payment', 1000, 'bank')
  await move('Payment', 530, 'cash')
  await moveClock(backend, '40 days')
  await expect(voidInvoice()).rejects.toThrow('Record a refund of $1,530.00 first')
  // What can be refused or given back is counted by method: 530.00 came in cash, so 531 is too
  // much although 1,530.00 was paid in total. The refused attempt doesn't use up its reference,
  // since the next call succeeds under the same one.
  await expect(move('Refund', 531, 'cash')).rejects.toThrow('No more than $530.00')
  // Both refunds are sent at once with one reference, and one of them takes effect: the receipts
  // then show the bank's 1,000 alone, with nothing left in cash.
  await Promise.all([move('Refund', 530, 'cash'), move('Refund', 530, 'cash')])
  expect(await orders.getInvoiceReceipts(seller.id, invoiceId)).toEqual([{ method: 'bank', amount: 1000 }])
  await move('Refund', 1000, 'bank')
  // With the money returned the invoice is open again at 1,530.00, but as the account is prepaid
  // and nothing was delivered, none of it counts against the credit.
  expect(await standing()).toEqual({ 1101: 1530, 4001: 1530, credit: 0, stock: 500 })
  // Money that was paid in time and given back isn't late.
  expect(await orders.getWholesaleSummary(seller.id)).toMatchObject({ buyers_on_hold: 0 })

  // Two voids at the same moment must reverse the invoice once. A second reversal would leave 1101
  // and 4001 at -1530 instead of absent, and the buyer is to get a single mail.
  await Promise.all([voidInvoice(), voidInvoice()])
  expect(await standing()).toEqual({ credit: 0, stock: 500 })
  expect(await orders.listWholesalePurchaseOrders(seller.id)).toMatchObject([{ status: 'cancelled' }])
  await runJobs(backend)
  expect(
    backend.mails.filter(({ subject }) => subject === 'Your order PO-00001 was cancelled'),
  ).toMatchObject([{ text: expect.stringContaining('We have given back $1,530.00.') }])
})

test.each([
  { paid: 0, refund: 0, left: 'issued', owed: 118.32 },
  { paid: 18.32, refund: 0, left: 'partially_paid', owed: 100 },
  { paid: 295.8, refund: 177.48, left: 'paid', owed: 0 },
])('voiding the invoice of a partly shipped order bills what has shipped: $left', async (expected) => {
  // The tax has to be set before the order is placed, because the order's total is expected to
  // include it.
  await sql('update tax_settings set default_tax_rate = 16, prices_include_tax = false where store_id = $1')
  const { purchase_order_id: orderId } = await order([...cups(100)])
  const { invoice_id: invoiceId } = await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  await orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(40), key: 'first' })
  const { paid, refund, left, owed } = expected
  const money = { invoiceId, reference: 'paid' }
  if (paid) await orders.recordWholesaleInvoicePayment(seller.id, { ...money, amount: paid })
  expect(await orders.getRefundDue(seller.id, invoiceId)).toBe(refund)
  // An excess payment blocks the void until it is refunded. Payments up to the value of the
  // shipped goods don't: 18.32 is carried over to the new invoice, and the void one shows nothing
  // paid.
  if (refund) {
    await expect(orders.voidWholesaleInvoice(seller.id, { id: invoiceId })).rejects.toThrow(
      'a refund of $177.48',
    )
    await orders.recordWholesaleInvoiceRefund(seller.id, { ...money, reference: 'back', amount: refund })
  }
  await orders.voidWholesaleInvoice(seller.id, { id: invoiceId })

  expect(await orders.listWholesaleInvoices(seller.id)).toMatchObject([
    { invoice_number: 'WINV-00002', status: left, amount: 118.32 },
    { invoice_number: 'WINV-00001', status: 'void', amount_paid: 0 },
  ])
  expect(await orders.listWholesalePurchaseOrders(seller.id)).toMatchObject([
    {
      status: 'fulfilled',
      total: 118.32,
      line_items: cups(40),
      cancellation_reason: 'Not delivered: 60 × Cup',
    },
  ])
  // `standing` leaves out zero balances, so the expected object must too: spreading `0 && {...}`
  // adds no key. `toFixed` removes the binary remainder of 295.8 - 177.48. The cost is 40 × 1.11 =
  // 44.40, and 500 - 40 = 460 cups remain.
  expect(await standing()).toEqual({
    ...(owed && { 1101: owed }),
    ...(paid && { 1002: Number((paid - refund).toFixed(2)) }),
    1201: -44.4,
    2101: 16.32,
    4001: 102,
    5001: 44.4,
    credit: owed,
    stock: 460,
  })
})

test('the part of an order that shipped is taxed as an order for it would be', async () => {
  await sql('update tax_settings set default_tax_rate = 16, prices_include_tax = false where store_id = $1')
  // The numbers are chosen so that the two ways of computing differ by a cent. 33 × 1.01 = 33.33
  // is taxed with 5.33, two thirds of which round to 3.55, whereas 16 % of 22 × 1.01 = 22.22 is
  // 3.5552 and rounds to 3.56. The new invoice is thus 25.78 and not 25.77.
  const quote = await orders.createWholesaleQuote(seller.id, {
    id: newId(),
    buyer_account_id: account,
    line_items: [{ variant_id: cup, quantity: 33, unit_price: 1.01 }],
  })
  const { purchase_order_id: orderId } = await orders.acceptWholesaleQuote(seller.id, quote.id)
  const { invoice_id: id } = await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  await orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(22), key: 'first' })
  await orders.voidWholesaleInvoice(seller.id, { id })
  // 16 % of 22.22, not two thirds of 5.33.
  expect(await standing()).toMatchObject({ 1101: 25.78, 2101: 3.56, 4001: 22.22 })
})

// What is available is the stock less what confirmed orders have yet to receive. An accepted order
// reserves nothing, so 250 cups are covered at first; once the other 300 are confirmed, 500 - 300
// = 200 remain. Shipping them lowers stock and reservation together, and the answer must still be
// 200, not -100.
test('what other confirmed orders still await is not there for the next', async () => {
  const first = await acceptedOrder(300)
  const second = await acceptedOrder(250)
  const shortOf = () => orders.getOrderShortages(seller.id, second)
  expect(await shortOf()).toEqual([])
  await orders.confirmWholesalePurchaseOrder(seller.id, first)
  expect(await shortOf()).toEqual([{ name: 'Cup', ordered: 250, available: 200 }])
  await orders.recordWholesaleFulfilment(seller.id, { orderId: first, lines: cups(300), key: 'first' })
  expect(await shortOf()).toEqual([{ name: 'Cup', ordered: 250, available: 200 }])
})

// 400 cups at 2.55 are 1,020.00, just above the limit of 1,000. The limit can't be changed through
// the ordinary update, not even by the owner; it takes a request, which a manager isn't allowed to
// make here.
test('an order above the credit limit is confirmed once a second person has agreed to a raise', async () => {
  const orderId = await acceptedOrder(400)
  const confirm = () => orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  const raise = () => buyers.requestCreditLimitChange(seller.id, { accountId: account, limit: 2000 })
  await expect(buyers.createBuyerAccount(seller.id, { customer_id: customer })).rejects.toThrow(
    'a buyer already',
  )
  await expect(confirm()).rejects.toThrow('credit_limit_exceeded')
  await expect(buyers.updateBuyerAccount(seller.id, { id: account, credit_limit: 2000 })).rejects.toThrow(
    'permission denied',
  )
  actAs(backend, await addEmployee(backend, seller, 'manager'))
  await expect(raise()).rejects.toThrow('credit_approval_required')

  // With the threshold at 1,500, a limit of 2,000 needs a second person. The settings are saved
  // once more below with a different field, and the request still has to wait afterwards, so
  // saving one setting must not reset the threshold.
  await sql('insert into b2b_settings (store_id, credit_second_approval_above) values ($1, 1500)')
  actAs(backend, seller.token)
  await buyers.saveWholesaleSettings(seller.id, { allow_retail_fallback: true })
  expect(await raise()).toEqual({ applied: false, pending_confirmation: true })
  const [change] = await buyers.listPendingCreditLimitChanges(seller.id)
  // The same function is called for the requester, for the admin and once more for the admin. The
  // requester is refused, the admin's first call applies the raise, and the repeat fails because
  // the change is no longer pending.
  const agree = () => buyers.confirmCreditLimitChange(seller.id, { id: change?.id ?? '', approve: true })
  await expect(agree()).rejects.toThrow('second_approver_required')
  actAs(backend, await addEmployee(backend, seller, 'admin'))
  await agree()
  await expect(agree()).rejects.toThrow('change_not_pending')
  // Refused confirmations have left the order as it was, so it can be confirmed now. Two
  // confirmations at once must yield one invoice, of 1,020.00.
  await Promise.all([confirm(), confirm()])
  expect(await orders.listWholesaleInvoices(seller.id)).toMatchObject([{ amount: 1020, buyer_name: 'Cafe' }])
})

test('a quote can be sent until the day it expires and accepted in its currency, and no later or otherwise', async () => {
  // The days come from the database's `store_day`, because the store's calendar day can differ
  // from that of the machine that runs the test. The default values satisfy the type checker where
  // a row might be absent.
  const [{ today = '', yesterday = '' } = {}] = await sql<Record<'today' | 'yesterday', string>>(
    `select day::text as today, (day - 1)::text as yesterday from app.store_day($1) day`,
  )
  const quote = (valid_until: string) =>
    orders.createWholesaleQuote(seller.id, {
      id: newId(),
      buyer_account_id: account,
      line_items: [{ variant_id: cup, quantity: 1, unit_price: 3 }],
      valid_until,
    })
  await expect(quote(yesterday)).rejects.toThrow('already have expired')
  // A quote that is valid until today can still be sent and accepted today.
  const { id } = await quote(today)
  // Changing the store's currency stands for a quote whose prices would be read in the wrong
  // money. The refusal doesn't consume the quote: as soon as the currency is USD again, the same
  // quote is accepted for the first time.
  await sql(`update stores set currency = 'KES' where id = $1`)
  await expect(orders.acceptWholesaleQuote(seller.id, id)).rejects.toThrow('was made in USD')
  await sql(`update stores set currency = 'USD' where id = $1`)
  expect(await orders.acceptWholesaleQuote(seller.id, id)).toMatchObject({ already_accepted: false })
})

// A request is listed while no live quote answers it. Quoting hides it; withdrawing the quote or
// letting it expire brings it back; declining it or accepting a quote for it removes it.
test('a quote that was withdrawn or has expired leaves its request to be quoted anew', async () => {
  await sql(
    'insert into b2b_rfqs (store_id, buyer_account_id, line_items) values ($1, $2, $3)',
    account,
    cups(20),
  )
  // A new `QueryClient` for each read means that no cached answer can hide a change of the
  // request.
  const request = async () => (await new QueryClient().fetchQuery(orders.quotesQuery(seller.id))).requests[0]
  // The request's id is looked up at the time of the call, so the quote is attached to whatever
  // request is listed then.
  const quote = async (unit_price: number) =>
    orders.createWholesaleQuote(seller.id, {
      id: newId(),
      rfq_id: (await request())?.id,
      buyer_account_id: account,
      line_items: [{ variant_id: cup, quantity: 20, unit_price }],
    })
  expect((await request())?.line_items).toEqual([{ variant_id: cup, quantity: 20, name: 'Cup' }])
  // 20 cups at 0.30 make the 6.00 named in the withdrawal mail. The quote is withdrawn twice, but
  // one mail is expected at the end. Accepting it afterwards reports it as expired, the state that
  // a withdrawn quote shares with one that ran out.
  const wrong = await quote(0.3)
  for (const _ of [1, 2]) await orders.withdrawWholesaleQuote(seller.id, wrong.id)
  await expect(orders.acceptWholesaleQuote(seller.id, wrong.id)).rejects.toThrow('is expired')
  await quote(3.5)
  expect(await request()).toBeUndefined()
  // Back-dating the quote in SQL lets the `ageWholesale` schedule find it expired. After both
  // runs, a day apart, the request has to be listed again, since its id is needed for declining
  // it.
  await sql(`update b2b_quotes set valid_until = current_date - 3 where store_id = $1 and status = 'sent'`)
  await runJobs(backend, { schedules: [ageWholesale] })
  await moveClock(backend, '1 day')
  await runJobs(backend, { schedules: [ageWholesale] })
  const declined = (await request())?.id ?? ''
  for (const _ of [1, 2]) await orders.declineWholesaleRfq(seller.id, declined)
  expect(await request()).toBeUndefined()
  // Puts the declined request back so that it can be quoted at 4 and accepted. From then on
  // neither the quote can be withdrawn nor the request declined, even by someone who still has its
  // id from before.
  await sql(`update b2b_rfqs set status = 'open' where store_id = $1`)
  const right = await quote(4)
  await orders.acceptWholesaleQuote(seller.id, right.id)
  await expect(orders.withdrawWholesaleQuote(seller.id, right.id)).rejects.toThrow('is accepted')
  expect(await request()).toBeUndefined()
  await expect(orders.declineWholesaleRfq(seller.id, declined)).rejects.toThrow('quoted meanwhile')
  await runJobs(backend)
  expect(backend.mails.filter(({ text }) => text?.includes('20 × Cup'))).toContainEqual(
    expect.objectContaining({ subject: 'Your request for a quote is closed' }),
  )
  expect(backend.mails.filter(({ subject }) => subject === 'Our quote for $6.00 is withdrawn')).toHaveLength(
    1,
  )
})

// City and country are added as lines of their own unless the full address names them already. The
// phone is cleared so that it can't add a line to the expected ones.
test.each([
  ['7 Quay Road, Mombasa, Kenya', ['7 Quay Road, Mombasa, Kenya']],
  ['7 Quay Road', ['7 Quay Road', 'Mombasa', 'Kenya']],
  ['', ['Mombasa', 'Kenya']],
])('an order from a store at “%s” names each place once', async (full_address, lines) => {
  await backend.database.query(
    `update stores set full_address = $2, city = 'Mombasa', country = 'Kenya', phone = null where id = $1`,
    [buyer.id, full_address],
  )
  await order()
  expect((await orders.listWholesalePurchaseOrders(seller.id))[0]?.ship_to).toEqual(lines)
})

// Sending again is told apart from sending something new by the id for a quote and by the key for
// a direct order. The same content returns the first result, and different content under the same
// id or key is refused rather than merged.
test('a quote or a direct order that is sent again is kept once, and refused with other lines', async () => {
  const [{ id: rfq_id = '' } = {}] = await sql<{ id: string }>(
    `insert into b2b_rfqs (store_id, buyer_account_id) values ($1, $2) returning id`,
    account,
  )
  // Drawn once outside the two functions below, so their calls differ in the quantity alone.
  const [id, key] = [randomUUID(), randomUUID()]
  const quote = (quantity: number) =>
    orders.createWholesaleQuote(seller.id, {
      id,
      rfq_id,
      buyer_account_id: account,
      line_items: [{ variant_id: cup, quantity, unit_price: 3 }],
    })
  for (const _ of [1, 2]) expect(await quote(20)).toEqual({ id })
  await expect(quote(30)).rejects.toThrow('already sent')
  await runJobs(backend)
  // `toMatchObject` on an array also checks its length, which proves that the second sending
  // produced no second mail. The amount is 20 × 3 = 60.00.
  expect(backend.mails.filter(({ subject }) => subject === 'Your quote for $60.00')).toMatchObject([
    { fromName: 'Depot', text: expect.stringContaining('20 × Cup: $60.00') },
  ])
  expect(await orders.getWholesaleSummary(seller.id)).toMatchObject({ quotes: 1 })

  actAs(backend, buyer.token)
  const place = (quantity: number) =>
    buying.createWholesaleDirectOrder(buyer.id, { accountId: account, items: cups(quantity), key })
  expect(await place(20)).toEqual(await place(20))
  await expect(place(30)).rejects.toThrow('already placed with other items, as PO-00001')
  expect(await buying.listMyWholesalePurchaseOrders(buyer.id)).toHaveLength(1)
})

// Pricing and placing use the same input. The total shown is passed back as `agreedTotal`, and an
// order that has become dearer in the meantime is refused.
test('a buyer sees what a direct order costs, and pays no price that was raised meanwhile', async () => {
  actAs(backend, buyer.token)
  // This object hides the helper of the same name within the test. Its key stays the same
  // throughout, so the calls below concern one and the same order; the SKU in small letters finds
  // the variant `Cup`.
  const order = { accountId: account, items: [{ variant_id: 'cup', quantity: 20 }], key: newId() }
  const priced = await buying.priceWholesaleDirectOrder(buyer.id, order)
  expect(priced).toMatchObject({
    line_items: [{ name: 'Cup', quantity: 20, unit_price: 3, line_total: 60 }],
    total: 60,
    requires_payment: false,
  })
  expect(await buying.listMyWholesalePurchaseOrders(buyer.id)).toEqual([])

  const raise = () => sql(`update b2b_price_list_items set unit_price = unit_price + 1 where store_id = $1`)
  const place = () => buying.createWholesaleDirectOrder(buyer.id, { ...order, agreedTotal: priced.total })
  // The unit price goes from 3 to 4, so the agreed 60 no longer matches 20 × 4 = 80. The refused
  // attempt leaves the key unused, and the order can be placed under it once 80 has been agreed.
  await raise()
  await expect(place()).rejects.toThrow('prices have changed')
  const { total } = await buying.priceWholesaleDirectOrder(buyer.id, order)
  await buying.createWholesaleDirectOrder(buyer.id, { ...order, agreedTotal: total })
  // The seller learns of it without looking, and once only.
  await buying.createWholesaleDirectOrder(buyer.id, { ...order, agreedTotal: total })
  await runJobs(backend)
  // Mails to the buyer don't pass the filter for the seller's id, so one match means one notice
  // for the two placements. The `s` flag lets the pattern reach across line breaks.
  expect(backend.mails.filter(({ text }) => text?.includes(seller.id))).toMatchObject([
    {
      subject: 'New wholesale order: PO-00001',
      text: expect.stringMatching(/Buyer: Cafe.*20 × Cup: \$80\.00/s),
    },
  ])
  // What was placed is asked for again at its own price, even if it left no credit.
  await raise()
  // The list price is now 5, which would make 100, and the limit of 90 has 80 of it in use. Asking
  // for the price under a key that was placed must still answer 80 and not test the credit again.
  await sql(`update b2b_buyer_accounts set credit_limit = 90 where store_id = $1`)
  expect(await buying.priceWholesaleDirectOrder(buyer.id, order)).toMatchObject({ total: 80 })
})

// The id is chosen by the caller, so sending again updates the record instead of adding one.
// `Nroth` followed by `North` leaves one list with the corrected name; that differs from quotes,
// where changed content is refused.
test('a price list or a branch that is sent again is kept once, as it was typed last', async () => {
  const id = randomUUID()
  const list = (name: string, key = id) =>
    prices.createWholesalePriceList(seller.id, { id: key, name, currency: 'USD', is_default: false })
  const branch = (name: string) =>
    buyers.createBusinessUnit(seller.id, { id, name, buyer_account_id: account })
  for (const create of [list, branch]) {
    await create('Nroth')
    expect(await create('North')).toMatchObject({ id, name: 'North' })
  }
  expect(await sql('select name from b2b_price_lists where store_id = $1 order by name')).toEqual([
    { name: 'North' },
    { name: 'Trade' },
  ])
  // A second window that still shows no list asks for the default too.
  const first = { id: newId(), name: 'Other', currency: 'USD', is_default: true }
  // The wish for a second default is turned down without refusing the list itself: it is created
  // with `is_default` false, and `Trade` from the set-up stays the default.
  expect(await prices.createWholesalePriceList(seller.id, first)).toMatchObject({
    ...first,
    is_default: false,
  })
})

test('the variant picker finds by name and by id, for the seller alone', async () => {
  // A string searches by words, and an array reads exactly those ids.
  const find = (wanted: string | string[]) =>
    new QueryClient().fetchQuery(prices.variantOptionsQuery(seller.id, wanted))
  expect(await find(' LI')).toMatchObject([{ value: lid, label: 'Lid' }])
  expect(await find([cup])).toMatchObject([{ value: cup, label: 'Cup' }])
  expect(await find('')).toHaveLength(2)
  // Adds 60 more variants of the cup's product, with SKUs C1 to C60, so that together with cup and
  // lid there are 62. Their ids are kept for the read by id further down.
  const sizes = await sql<{ id: string }>(
    `insert into product_variants (store_id, product_id, sku, price, cost_price)
     select store_id, product_id, 'C' || size, 5, 1 from product_variants, generate_series(1, 60) size
     where store_id = $1 and id = $2 returning id`,
    cup,
  )
  await sql("update product_variants set sku = 'T-Strap 47 x 100 C9' where store_id = $1 and sku = 'C9'")
  for (const words of ['cup 47x100', '47 x 100 t-strap', 'TSTRAP cup'])
    expect(await find(words)).toMatchObject([{ description: 'T-Strap 47 x 100 C9' }])
  // Words are matched against product name and SKU together, without regard to case, spaces or
  // hyphens, and each word has to be found: `cup` and `47x10` fit the renamed variant, but `lid`
  // doesn't, so nothing is returned.
  expect(await find('cup 47x10 lid')).toEqual([])
  // A search shows the first; names are read for as many as a list has.
  expect(await find('')).toHaveLength(50)
  // The search stops at 50 of the 62 variants. Reading by id returns all 60 that were asked for,
  // as a longer list would otherwise show entries without names.
  expect(await find(sizes.map(({ id }) => id))).toHaveLength(60)
  actAs(backend, buyer.token)
  await expect(find('')).rejects.toThrow('not authorized')
})

test('a price list’s items carry their products’ names', async () => {
  const { lists, counts } = await new QueryClient().fetchQuery(prices.priceListsQuery(seller.id))
  const id = lists[0]?.id ?? ''
  expect(counts).toEqual({ [id]: 1 })
  expect(await prices.listPriceListItems(seller.id, id)).toMatchObject([{ label: 'Cup', unit_price: 3 }])
})

// The account itself still exists with its terms and limit, so both routes have to look at the
// customer: confirming an order accepted earlier, and placing a new one under either payment term.
test('a buyer whose customer was deleted orders nothing more, whether on credit or paid first', async () => {
  await order()
  const accepted = await acceptedOrder(100)
  // Marks the store's customers as deleted, which at this point is the account's one. The customer
  // entered anew below must come after it, or it would be deleted as well.
  await sql('update customers set deleted_at = now() where store_id = $1')
  await expect(orders.confirmWholesalePurchaseOrder(seller.id, accepted)).rejects.toThrow(
    'no more orders on credit',
  )
  for (const terms of ['net30', 'prepaid']) {
    await sql('update b2b_buyer_accounts set payment_terms = $2 where store_id = $1', terms)
    await expect(order()).rejects.toThrow('deleted you as a customer')
  }

  // Entered anew, they are offered the account that takes orders first.
  const { id } = await openAnotherAccount('Cafe')
  actAs(backend, buyer.token)
  const suppliers = await buying.listMyWholesaleSuppliers(buyer.id)
  // The old account is the one with an order to its name, yet the new one comes first because it
  // can still take orders.
  expect(suppliers.map(({ buyer_account_id }) => buyer_account_id)).toEqual([id, account])
})

// Tries the rules one at a time: 10 cups are below the minimum of 20, 25 aren't a multiple of 10,
// and 400 cost 1,020 against a limit of 1,000. The lid has no wholesale price until the fallback
// to the retail price is switched on.
test('a direct order is held to the supplier’s rules', async () => {
  const lids = [{ variant_id: lid, quantity: 1 }]
  await expect(order(cups(10))).rejects.toThrow('minimum order')
  await expect(order(cups(25))).rejects.toThrow('packs of 10')
  await expect(order(cups(400))).rejects.toThrow('credit_limit_exceeded')
  await expect(order([{ variant_id: 'mug', quantity: 1 }])).rejects.toThrow('mug is not a product')
  await expect(order(lids)).rejects.toThrow('no wholesale price')
  await buyers.saveWholesaleSettings(seller.id, { allow_retail_fallback: true })
  await order(lids)
  const { id: catalogId } = await prices.createWholesaleCatalog(seller.id, {
    id: newId(),
    name: 'Cups',
    description: null,
    is_default: false,
  })
  // A catalogue restricts nobody until it is assigned, so its content can be tried out here
  // without affecting orders.
  await prices.saveCatalogItems(seller.id, { catalogId, variantIds: [cup] })
  await expect(
    prices.saveCatalogItems(seller.id, { catalogId, variantIds: [randomUUID()] }),
  ).rejects.toThrow()
  // Two editors open with the cup: one takes it out, the other adds the lid.
  for (const variantIds of [[], [cup, lid]])
    await prices.saveCatalogItems(seller.id, { catalogId, seen: [cup], variantIds })
  // With `seen`, each save applies the editor's own changes. The first editor went from the cup to
  // nothing and removes it; the second went from the cup to cup and lid and adds the lid. The cup
  // must not come back through the second save, so the lid alone remains.
  expect(await prices.listCatalogVariantIds(seller.id, catalogId)).toEqual([lid])
  // Without `seen` the given variants replace the content, so the lid is gone and is refused once
  // the catalogue is assigned.
  await prices.saveCatalogItems(seller.id, { catalogId, variantIds: [cup] })
  for (const _ of [1, 2])
    await prices.assignCatalog(seller.id, { catalog_id: catalogId, buyer_account_id: account })
  await expect(order(lids)).rejects.toThrow('not in your catalogue')
  const assigned = () => sql<{ id: string }>('select id from b2b_catalog_assignments where store_id = $1')
  // Assigning twice must leave one row. The ids are removed twice as well, where the second call
  // finds nothing and still succeeds, and the lid can be ordered again.
  const ids = (await assigned()).map(({ id }) => id)
  expect(ids).toHaveLength(1)
  for (const _ of [1, 2]) await prices.unassignCatalog(seller.id, ids)
  await order(lids)
  await prices.assignCatalog(seller.id, { catalog_id: catalogId, buyer_account_id: account })
  expect(await order()).toMatchObject({ requires_payment: false })
  await buyers.saveWholesaleSettings(seller.id, { direct_checkout_enabled: false })
  await expect(order()).rejects.toThrow('no direct orders')
})

// Ignoring case is a convenience that gives way to doubt. `CUP` finds `Cup` while it is the one
// candidate; once `cup` exists too, `CUP` fits both and is refused, whereas `Cup` still matches
// one of them exactly.
test('a direct order names variants by SKU too, in any case that leaves no doubt', async () => {
  const orderBySku = (variant_id: string) => order([{ variant_id, quantity: 20 }])
  await orderBySku('CUP')
  await addVariant('cup')
  await expect(orderBySku('CUP')).rejects.toThrow('CUP is not a product')
  await orderBySku('Cup')
  const placed = await orders.listWholesalePurchaseOrders(seller.id)
  expect(placed.map(({ line_items }) => line_items[0]?.variant_id)).toEqual([cup, cup])
})

// For 100 cups at 2.55: tax on top gives 255.00 + 40.80, and tax inside gives 255.00 / 1.16 =
// 219.83 plus 35.17. An exempt buyer pays 255.00 in the first case and 219.83 in the second,
// because the tax is taken out of the listed price. A price typed into a quote is left as it is,
// hence `quoted`.
test.each([
  { inside: false, exempt: false, total: 295.8, tax: 40.8, mail: 'Tax: $40.80\nTotal: $295.80' },
  { inside: true, exempt: false, total: 255, tax: 35.17, mail: 'Total: $255.00\nTax (included): $35.17' },
  { inside: false, exempt: true, total: 255, tax: 0 },
  // The seller has typed the price of the quote.
  { inside: true, exempt: true, total: 219.83, tax: 0, quoted: 255 },
])('an order of 255 at 16 %, inside: $inside, exempt: $exempt, comes to $total', async (expected) => {
  await sql(
    'update tax_settings set default_tax_rate = 16, prices_include_tax = $2 where store_id = $1',
    expected.inside,
  )
  await buyers.updateBuyerAccount(seller.id, { id: account, tax_exempt: expected.exempt })
  const { total, tax, quoted = total } = expected
  const listed = { variantId: cup, quantity: 100, accountId: account }
  // `toBeCloseTo` compares to two decimals by default, which 2.1983 needs: the exempt unit price
  // is a fraction of a cent if it isn't rounded.
  expect((await prices.resolveWholesalePrice(seller.id, listed))?.unit_price).toBeCloseTo(
    expected.exempt ? total / 100 : 2.55,
  )
  // Adds up what a direct order and a quoted one should book. Both orders are placed while the
  // array is being built, before the first is confirmed. In the last case 219.83 + 255.00 = 474.83
  // is owed, so the two can't simply be doubled.
  let [owed, earned] = [0, 0]
  for (const [orderId, amount] of [
    [(await order()).purchase_order_id, total],
    [await acceptedOrder(100), quoted],
  ] as const) {
    await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
    owed = roundToCents(owed + amount)
    earned = roundToCents(earned + amount - tax)
  }
  const taxes = roundToCents(2 * tax)
  // 1101 and the credit carry the tax, 4001 doesn't, and 2101 is expected only where there is tax,
  // because `standing` omits zeros.
  expect(await standing()).toEqual({
    1101: owed,
    4001: earned,
    ...(taxes && { 2101: taxes }),
    credit: owed,
    stock: 500,
  })
  actAs(backend, buyer.token)
  const again = { accountId: account, items: [{ variant_id: 'cup', quantity: 100 }], key: newId() }
  expect(await buying.priceWholesaleDirectOrder(buyer.id, again)).toMatchObject({ tax })
  const payables = await buying.listMyWholesalePayables(buyer.id)
  expect(payables.map(({ tax_amount }) => tax_amount)).toEqual([tax, tax])
  await runJobs(backend)
  expect(backend.mails.map(({ text }) => text)).toContainEqual(expect.stringContaining(expected.mail ?? ''))
  // A line without a colon would turn the table into running text.
  const priced = backend.mails.filter(({ text }) => text.includes('\nTotal: '))
  expect(priced.filter(({ html }) => !html?.includes('>Total</td>'))).toEqual([])
})

// 300 cups cost 765.00. The pay-now order leaves the credit untouched and the first order on terms
// fits into 1,000. The second makes 1,530.00, the sum named in the refusal; had the pay-now order
// counted, it would say 2,295.00.
test('an order that waits for its payment takes none of the credit, and its lateness holds nobody', async () => {
  const orderAndConfirm = async (checkout_policy: string) => {
    await buyers.updateBuyerAccount(seller.id, { id: account, checkout_policy })
    const { purchase_order_id } = await order(cups(300))
    await orders.confirmWholesalePurchaseOrder(seller.id, purchase_order_id)
  }
  await orderAndConfirm('pay_now')
  await orderAndConfirm('terms')
  await expect(orderAndConfirm('terms')).rejects.toThrow(
    '$1,530.00 would be owed against a limit of $1,000.00',
  )
  // Back-dates the invoices that carry an `online_order_id` by 31 days. An invoice on terms that
  // is as late puts its buyer on hold, as another test shows, but one that merely waits for
  // payment up front must not.
  await sql(
    `update b2b_invoices set due_date = app.store_day($1) - 31 where store_id = $1 and online_order_id is not null`,
  )
  await sql('select app.settle_credit(id) from b2b_buyer_accounts where store_id = $1')
  expect(await orders.getWholesaleSummary(seller.id)).toMatchObject({ buyers_on_hold: 0 })
})

// 40 of 100 prepaid cups are delivered, worth 102.00. Refunding the other 153.00 leaves the
// delivered goods paid and the credit at 0. Refunding the full 255.00 means that 102.00 of goods
// is with the buyer unpaid, and that is what counts as credit.
test.each([
  ['the undelivered part of a prepaid order takes none of the credit', 153, 0],
  ['a whole prepaid order leaves what was delivered on credit', 255, 102],
])('what is given back for %s', async (_, amount, credit) => {
  await buyers.updateBuyerAccount(seller.id, { id: account, payment_terms: 'prepaid' })
  const orderId = await acceptedOrder(100)
  const { invoice_id: invoiceId } = await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  await orders.recordWholesaleInvoicePayment(seller.id, { invoiceId, amount: 255, reference: 'paid' })
  await orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(40), key: 'first' })
  await orders.recordWholesaleInvoiceRefund(seller.id, { invoiceId, amount, reference: 'back' })
  expect(await standing()).toMatchObject({ 1101: amount, credit })
  await orders.voidWholesaleInvoice(seller.id, { id: invoiceId })
  // Voiding replaces the invoice by one for what was shipped, and the credit must not jump in
  // doing so: the 102.00 were either still paid or already counted.
  expect(await standing()).toMatchObject({ credit })
})

// The counterpart of money that was paid in time and given back. This invoice was late before the
// payment, so recording 255.00 lifts the hold and taking it back restores it, with the original
// due date still in force.
test('money that was entered on the wrong overdue invoice and taken back leaves it as late as it was', async () => {
  const { invoice_id: invoiceId } = await orders.confirmWholesalePurchaseOrder(
    seller.id,
    await acceptedOrder(100),
  )
  await sql('update b2b_invoices set due_date = app.store_day($1) - 31 where store_id = $1')
  const money = { invoiceId, amount: 255 }
  await orders.recordWholesaleInvoicePayment(seller.id, { ...money, reference: 'wrong' })
  expect(await orders.getWholesaleSummary(seller.id)).toMatchObject({ buyers_on_hold: 0 })
  await orders.recordWholesaleInvoiceRefund(seller.id, { ...money, reference: 'back' })
  expect(await orders.getWholesaleSummary(seller.id)).toMatchObject({ overdue: 1, buyers_on_hold: 1 })
})

// Suspending a store stops new direct orders but must not hide those that are open. Of the two
// returns just the pending one counts as open, and the order isn't yet one to ship because it
// hasn't been confirmed.
test('a suspended supplier takes no direct orders, and buyer and operator see what is open', async () => {
  await order()
  await sql(`insert into returns (store_id, status) values ($1, 'pending'), ($1, 'processed')`)
  await sql('update stores set is_active = false where id = $1')
  await expect(order()).rejects.toThrow('not available')
  actAs(backend, buyer.token)
  expect(await buying.listMyWholesaleSuppliers(buyer.id)).toMatchObject([{ is_closed: true }])
  expect(await sql('select app.open_business($1) as open, app.open_business_note($1) as note')).toMatchObject(
    [
      {
        open: { wholesale_orders: 1, orders_to_ship: 0, returns: 1 },
        note: 'Open returns: 1. Open orders of wholesale buyers: 1.',
      },
    ],
  )
  actAs(backend, seller.token)
  await sql('update stores set is_active = true where id = $1')
  expect(await order()).toMatchObject({ requires_payment: false })
})

test('a supplier sees whose store the platform has suspended, before shipping on credit', async () => {
  await order()
  const closed = async () => (await orders.listWholesalePurchaseOrders(seller.id))[0]?.is_buyer_closed
  expect(await closed()).toBe(false)
  // Runs on the database directly, since `sql` would put the seller's id first and this concerns
  // the buyer's store.
  await backend.database.query('update stores set is_active = false where id = $1', [buyer.id])
  expect(await closed()).toBe(true)
  await backend.database.query('update stores set is_active = true where id = $1', [buyer.id])
})

test('a pay-now order has its one invoice from the start, and only the supplier settles it', async () => {
  await buyers.updateBuyerAccount(seller.id, { id: account, checkout_policy: 'pay_now' })
  // Two lines of 50 cups are added up before the price is chosen, so they reach the price for 100:
  // the total is 255.00, where separate lines would cost 2 × 150.00.
  const { purchase_order_id: orderId } = await order([...cups(50), ...cups(50)])
  await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  await expect(
    orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(10), key: 'early' }),
  ).rejects.toThrow('paid up front')
  // The seller is still acting here, and a store's payables are refused even to the supplier that
  // issued them.
  await expect(buying.listMyWholesalePayables(buyer.id)).rejects.toThrow('not authorized')

  actAs(backend, buyer.token)
  expect(await buying.listMyWholesaleSuppliers(buyer.id)).toMatchObject([{ supplier_name: 'Depot' }])
  expect(await buying.listMyWholesalePurchaseOrders(buyer.id)).toMatchObject([{ total: 255 }])
  const [payable] = await buying.listMyWholesalePayables(buyer.id)
  // The buyer's report is a claim, not a payment. It can't be repeated while it stands, and the
  // invoice keeps the status `issued` with nothing paid; the buyer can't record the payment itself
  // either.
  await buying.markWholesaleDirectOrderPaid(buyer.id, payable?.online_order_id ?? '')
  await expect(buying.markWholesaleDirectOrderPaid(buyer.id, payable?.online_order_id ?? '')).rejects.toThrow(
    'already marked as paid',
  )
  await expect(
    orders.recordWholesaleInvoicePayment(buyer.id, {
      invoiceId: payable?.id ?? '',
      amount: 255,
      reference: 'own',
    }),
  ).rejects.toThrow('not authorized')
  expect(await buying.listMyWholesalePayables(buyer.id)).toMatchObject([{ status: 'issued', amount_paid: 0 }])
  await runJobs(backend)
  expect(backend.mails.map((mail) => mail.subject)).toContain('Cafe reports paying WINV-00001')

  const invoiceId = payable?.id ?? ''
  actAs(backend, seller.token)
  // Recording money answers the claim, also when it is just 200 of 255. The claim is cleared,
  // which allows the buyer to report the remaining 55 below.
  await orders.recordWholesaleInvoicePayment(seller.id, { invoiceId, amount: 200, reference: 'received' })
  actAs(backend, buyer.token)
  expect(await buying.listMyWholesalePayables(buyer.id)).toMatchObject([{ payment_claimed_at: null }])

  // The mail server is away until the rest has been recorded too.
  await buying.markWholesaleDirectOrderPaid(buyer.id, payable?.online_order_id ?? '')
  // Empties the array in place, so that the backend and its copy on the next line go on sharing
  // it. The copy differs in `sendMail` alone, which fails for this one run; `mayFail` keeps that
  // from failing the test.
  backend.mails.length = 0
  await runJobs({ ...backend, sendMail: () => Promise.reject(new Error('down')) }, { mayFail: true })
  actAs(backend, seller.token)
  await orders.recordWholesaleInvoicePayment(seller.id, { invoiceId, amount: 55, reference: 'rest' })
  // Gives the failed mail time to be tried again. By then 200 + 55 = 255 has been recorded, so a
  // report of a payment would be out of date and none may go out.
  await moveClock(backend, '1 hour')
  await runJobs(backend)
  expect(backend.mails.filter(({ subject }) => subject.includes('reports paying'))).toEqual([])
})

// Goods are released up to the value of what is paid at the time. After 255 - 51 = 204 that is 80
// cups at 2.55; 90 would be worth 229.50.
test('what is paid of a prepaid order ships, also after a refund for missing goods, and nothing beyond it', async () => {
  await buyers.updateBuyerAccount(seller.id, { id: account, checkout_policy: 'pay_now' })
  const { purchase_order_id: orderId } = await order(cups(100))
  await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  const [invoice] = await orders.listWholesaleInvoices(seller.id)
  const invoiceId = invoice?.id ?? ''
  await orders.recordWholesaleInvoicePayment(seller.id, { invoiceId, amount: 255, reference: 'in' })
  await orders.recordWholesaleInvoiceRefund(seller.id, { invoiceId, amount: 51, reference: 'out' })
  const ship = (quantity: number) =>
    orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(quantity), key: `${quantity}` })
  await expect(ship(90)).rejects.toThrow(/only .*204.* of it is paid/)
  await ship(80)
  // The order's state is passed along and still true, so the void goes through. The new invoice
  // bills the 80 shipped cups at 204.00 and takes over the money, which makes it paid at once.
  await orders.voidWholesaleInvoice(seller.id, { id: invoiceId, order: { status: 'partially_fulfilled' } })
  const left = await orders.listWholesaleInvoices(seller.id)
  expect(left.filter(({ status }) => status !== 'void')).toMatchObject([{ amount: 204, status: 'paid' }])
  expect((await standing()).credit).toBe(0)
})

test('samples ship to a buyer who pays up front', async () => {
  await buyers.updateBuyerAccount(seller.id, { id: account, checkout_policy: 'pay_now' })
  // A price of 0 makes nothing due, so the rule that goods ship once they are paid for must let
  // these through without a payment being recorded.
  const line_items = [{ variant_id: cup, quantity: 2, unit_price: 0 }]
  const samples = { id: newId(), buyer_account_id: account, line_items }
  const { id } = await orders.createWholesaleQuote(seller.id, samples)
  const { purchase_order_id: orderId } = await orders.acceptWholesaleQuote(seller.id, id)
  await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  await orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(2), key: 'samples' })
})

// The order is cancelled while the buyer's report is still unanswered. No payment was recorded, so
// nothing is refunded by itself, and the mail has to tell the buyer to ask for money that was in
// fact sent.
test('a reported payment isn’t forgotten when its order is cancelled', async () => {
  await buyers.updateBuyerAccount(seller.id, { id: account, checkout_policy: 'pay_now' })
  const { purchase_order_id: orderId } = await order()
  actAs(backend, buyer.token)
  const [payable] = await buying.listMyWholesalePayables(buyer.id)
  await buying.markWholesaleDirectOrderPaid(buyer.id, payable?.online_order_id ?? '')
  actAs(backend, seller.token)
  expect(await orders.listWholesalePurchaseOrders(seller.id)).toMatchObject([
    { is_reported_paid: true, awaits_payment: true },
  ])
  await orders.cancelWholesalePurchaseOrder(seller.id, orderId)
  await runJobs(backend)
  expect(backend.mails.map(({ text }) => text)).toContainEqual(
    expect.stringMatching(/PO-00001 .* was cancelled.*please ask us to send the money back/s),
  )
})

test('a new buyer pays up front until enough of its orders are paid, and then gets its terms', async () => {
  // The account was opened before these defaults were saved and has no policy of its own, so it
  // follows them. One paid order is required.
  await buyers.saveWholesaleSettings(seller.id, {
    default_checkout_policy: 'upfront_then_terms',
    default_upfront_orders_required: 1,
  })
  // Placing orders isn't enough: the second still asks for payment because the first is unpaid.
  // Either invoice is for 20 × 3 = 60, so paying whichever is listed first meets the condition.
  for (const _ of [1, 2]) expect(await order(cups(20))).toMatchObject({ requires_payment: true })
  const [invoice] = await orders.listWholesaleInvoices(seller.id)
  await orders.recordWholesaleInvoicePayment(seller.id, {
    invoiceId: invoice?.id ?? '',
    amount: 60,
    reference: 'first',
  })
  expect(await order(cups(20))).toMatchObject({ requires_payment: false })
})

test('an order above a parent branch’s spend limit waits for another approver', async () => {
  const own = { buyer_account_id: account }
  // The limit of 254.99 is one cent below the 255.00 of the order. The requester belongs to
  // `Depot`, which has no limit of its own, so the limit must be found on the parent. Making that
  // parent a child of its own branch is refused, as the way up would have no end.
  const region = await buyers.createBusinessUnit(seller.id, {
    id: newId(),
    ...own,
    name: 'Region',
    spend_limit_cents: 25_499,
  })
  const depot = await buyers.createBusinessUnit(seller.id, {
    id: newId(),
    ...own,
    name: 'Depot',
    parent_id: region.id,
  })
  await expect(buyers.updateBusinessUnit(seller.id, { id: region.id, parent_id: depot.id })).rejects.toThrow(
    'cycle',
  )
  const [colleague, partner] = [randomUUID(), randomUUID()]
  await sql(
    `insert into customers (store_id, id, name, email)
     values ($1, $2, 'Colleague', 'colleague@cafe.test'), ($1, $3, 'Partner', 'partner@cafe.test')`,
    colleague,
    partner,
  )
  // This user stands for the account's own customer, so an order that the buyer's store places
  // counts as requested by it. Being an admin doesn't let it approve its own request.
  const asker = await buyers.createBuyerUser(seller.id, {
    ...own,
    customer_id: customer,
    role: 'admin',
    business_unit_id: depot.id,
  })
  const other = await buyers.createBuyerUser(seller.id, { ...own, customer_id: colleague, role: 'approver' })
  await buyers.createBuyerUser(seller.id, { ...own, customer_id: partner, role: 'approver' })

  const placed = await order()
  // The colleague loses the role after the order was placed, and the role is judged at the moment
  // of the decision: approval is refused now and accepted once the role is given back.
  await buyers.updateBuyerUser(seller.id, { id: other.id, role: 'buyer' })
  const confirm = () => orders.confirmWholesalePurchaseOrder(seller.id, placed.purchase_order_id)
  await expect(confirm()).rejects.toThrow('waiting for approval')
  // Reads the flag from both sides, since seller and buyer get it through different functions, and
  // leaves the seller acting.
  const awaitsApproval = async () => {
    const [asSold] = await orders.listWholesalePurchaseOrders(seller.id)
    actAs(backend, buyer.token)
    const [asBought] = await buying.listMyWholesalePurchaseOrders(buyer.id)
    actAs(backend, seller.token)
    return [asSold?.awaits_approval, asBought?.awaits_approval]
  }
  expect(await awaitsApproval()).toEqual([true, true])
  const [approval] = await buyers.listPendingBuyerApprovals(seller.id)
  const approve = (deciderId: string) =>
    buyers.decideBuyerApproval(seller.id, { id: approval?.id ?? '', decision: 'approved', deciderId })
  await expect(approve(asker.id)).rejects.toThrow('requester_may_not_approve')
  await expect(approve(other.id)).rejects.toThrow('decider_may_not_approve')
  await buyers.updateBuyerUser(seller.id, { id: other.id, role: 'approver' })
  await approve(other.id)
  expect(await awaitsApproval()).toEqual([false, false])
  expect(await confirm()).toMatchObject({ invoice_number: 'WINV-00001' })
  await runJobs(backend)
  // Both approvers hear of the request and of the outcome, including the partner who decided
  // nothing.
  for (const approver of ['colleague@cafe.test', 'partner@cafe.test'])
    expect(backend.mails.filter(({ to }) => to === approver)).toMatchObject([
      {
        subject: 'PO-00001 for $255.00 needs your approval',
        text: expect.stringContaining('100 × Cup: $255.00\nTotal: $255.00'),
      },
      {
        subject: 'PO-00001 for $255.00: approved',
        text: expect.stringContaining('you or a colleague approved'),
      },
    ])
})

test('voiding the invoice of shipped goods takes them back, so that what the buyer keeps can be shipped and billed anew', async () => {
  // The lid is tracked by unit from here on, with three barcodes, while the cup stays counted by
  // quantity.
  await sql(`update product_variants set tracking_mode = 'barcode' where store_id = $1 and id = $2`, lid)
  await sql(
    `insert into barcode_inventory (store_id, variant_id, barcode) select $1, $2, unnest('{L-1,L-2,L-3}'::text[])`,
    lid,
  )
  const lidsLeft = async () =>
    (
      await sql<{ barcode: string }>(
        `select barcode from barcode_inventory where store_id = $1 and status = 'available' order by barcode`,
      )
    ).map(({ barcode }) => barcode)
  // Sells cups and lids at 3 from quote to shipment and returns the invoice. Each line ships
  // separately under its variant's id as key. The same keys recur with the next sale and still
  // ship, so a key has to be unique within its order and not beyond.
  const sell = async (quantity: number, lids: number) => {
    const lines = [...cups(quantity), ...(lids ? [{ variant_id: lid, quantity: lids }] : [])]
    const quote = await orders.createWholesaleQuote(seller.id, {
      id: newId(),
      buyer_account_id: account,
      line_items: lines.map((line) => ({ ...line, unit_price: 3 })),
    })
    const { purchase_order_id: orderId } = await orders.acceptWholesaleQuote(seller.id, quote.id)
    const { invoice_id: invoiceId } = await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
    for (const line of lines)
      await orders.recordWholesaleFulfilment(seller.id, { orderId, lines: [line], key: line.variant_id })
    return invoiceId
  }
  const { findOldestUnits } = await import('@/services/products/barcode-units')
  expect(await findOldestUnits(seller.id, lid, 1)).toEqual(['L-1'])
  const earlier = await sell(10, 1)
  expect(await lidsLeft(), 'whoever packs reads which one to take').toEqual(['L-2', 'L-3'])
  const invoiceId = await sell(100, 1)
  // 11 and 101 pieces have been sold: 112 × 3 = 336.00 is owed, at a cost of 112 × 1.11 = 124.32.
  // `stock` counts the cups alone, 500 - 110 = 390.
  const before = { 1101: 336, 1201: -124.32, 4001: 336, 5001: 124.32, credit: 336, stock: 390 }
  expect(await standing()).toEqual(before)
  expect(await lidsLeft()).toHaveLength(1)

  // This order had shipped in full, so its void takes the goods back instead of billing them
  // again. Two voids at once return 100 cups and one lid a single time, which leaves the earlier
  // sale's 33.00 and 11 × 1.11 = 12.21.
  await Promise.all([1, 2].map(() => orders.voidWholesaleInvoice(seller.id, { id: invoiceId })))
  expect(await standing()).toEqual({ 1101: 33, 1201: -12.21, 4001: 33, 5001: 12.21, credit: 33, stock: 490 })
  expect(await lidsLeft()).toHaveLength(2)

  // The 60 cups that the buyer keeps are sold anew: 33 + 180 = 213.00 is owed, the cost is 71 ×
  // 1.11 = 78.81 and the stock 490 - 60 = 430.
  await sell(60, 0)
  expect(await standing()).toEqual({
    1101: 213,
    1201: -78.81,
    4001: 213,
    5001: 78.81,
    credit: 213,
    stock: 430,
  })
  await orders.voidWholesaleInvoice(seller.id, { id: earlier })
  expect(await lidsLeft()).toEqual(['L-1', 'L-2', 'L-3'])
  await runJobs(backend)
  expect(backend.mails.map(({ subject }) => subject)).toEqual(
    expect.arrayContaining([1, 2].map((order) => `You owe nothing for your order PO-0000${order}`)),
  )
})

test('goods of a void invoice come back at today’s cost, with their units, even if they were deleted meanwhile', async () => {
  await sql(`update product_variants set tracking_mode = 'barcode' where store_id = $1 and id = $2`, cup)
  await sql(
    `insert into barcode_inventory (store_id, variant_id, barcode) select $1, $2, unnest('{C-1,C-2,C-3}'::text[])`,
    cup,
  )
  const orderId = await acceptedOrder(2)
  const { invoice_id: invoiceId } = await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  await orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(2), key: 'first' })
  expect(await orders.listWholesalePurchaseOrders(seller.id)).toMatchObject([{ has_shipped_codes: true }])
  expect(await new QueryClient().fetchQuery(orders.shippedUnitsQuery(seller.id, orderId))).toEqual([
    { variant_id: cup, codes: ['C-1', 'C-2'] },
  ])
  // Deletes the product and restores it. The value is written into the statement because `now()`
  // is an expression, which a parameter can't carry.
  for (const deleted of ['now()', 'null'])
    await sql(`update products set deleted_at = ${deleted} where store_id = $1 and name = 'Cup'`)
  // The two cups left at 2 × 1.11 = 2.22 and come back at 2 × 2.00 = 4.00. The 2.22 on 5001 is
  // reversed in full, and the difference of 1.78 goes to 5002, so that 1201 agrees with what the
  // units cost today.
  await sql('update product_variants set cost_price = 2 where store_id = $1 and id = $2', cup)
  await orders.voidWholesaleInvoice(seller.id, { id: invoiceId })
  // 2 × (2.00 - 1.11)
  expect(await standing()).toEqual({ 1201: 1.78, 5002: -1.78, credit: 0, stock: 3 })
})

test('a variant that was removed and added again is shipped in place of the old one, and comes back to it', async () => {
  const orderId = await acceptedOrder(2)
  const { invoice_id: invoiceId } = await orders.confirmWholesalePurchaseOrder(seller.id, orderId)
  await sql('update product_variants set deleted_at = now() where store_id = $1 and id = $2', cup)
  // Adds a variant of the same product and SKU, at a cost of 2 and with 5 in stock. It must come
  // after the old one was marked as deleted, as it is meant to take its place.
  const [present] = await sql<{ id: string }>(
    `with present as (
       insert into product_variants (store_id, product_id, sku, price, cost_price)
       select store_id, product_id, sku, price, 2 from product_variants where store_id = $1 and id = $2 returning id)
     insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 5 from present returning variant_id as id`,
    cup,
  )
  // The lines are made before `cup` is reassigned, so the shipment still names the removed
  // variant, while `standing` reads the stock of the new one. 2 × 2 = 4 is booked and the stock
  // falls from 5 to 3; the void returns both to where they were.
  const ordered = cups(2)
  cup = present?.id ?? ''
  await orders.recordWholesaleFulfilment(seller.id, { orderId, lines: ordered, key: 'first' })
  expect(await standing()).toMatchObject({ 1201: -4, 5001: 4, stock: 3 })
  await orders.voidWholesaleInvoice(seller.id, { id: invoiceId })
  expect(await standing()).toEqual({ credit: 0, stock: 5 })
})

test('a long overdue invoice holds the account; voiding it reverses the receivable and cancels the order', async () => {
  const { invoice_id } = await orders.confirmWholesalePurchaseOrder(seller.id, await acceptedOrder(100))
  await runJobs(backend, { schedules: [ageWholesale] })
  // With terms of 30 days, 62 days put the invoice about a month past its due date when the
  // schedule runs again.
  await moveClock(backend, '62 days')
  await runJobs(backend, { schedules: [ageWholesale] })
  expect(await orders.getWholesaleSummary(seller.id)).toMatchObject({
    overdue: 1,
    buyers_on_hold: 1,
    outstanding: 255,
  })
  await expect(order()).rejects.toThrow('on hold')
  const part = { invoiceId: invoice_id, amount: 55, method: 'cash' }
  await orders.recordWholesaleInvoicePayment(seller.id, { ...part, reference: 'part' })
  expect(await orders.getWholesaleSummary(seller.id)).toMatchObject({ overdue: 1, outstanding: 200 })
  // The part payment has to go back before the void, because an invoice with payments on an
  // undelivered order is refused. Voiding twice in a row has the effect of voiding once.
  await orders.recordWholesaleInvoiceRefund(seller.id, { ...part, reference: 'back' })
  await orders.voidWholesaleInvoice(seller.id, { id: invoice_id })
  await orders.voidWholesaleInvoice(seller.id, { id: invoice_id })
  expect(await orders.getWholesaleSummary(seller.id)).toMatchObject({ buyers_on_hold: 0, outstanding: 0 })
  expect(await standing()).toEqual({ credit: 0, stock: 500 })
  expect(await orders.listWholesalePurchaseOrders(seller.id)).toMatchObject([{ status: 'cancelled' }])
})

test('a cashier can’t move a buyer’s credit to another store by changing the customer’s address', async () => {
  const other = await openShop(backend, 'Rival')
  const [owner] = await backend.database.query<{ email: string }>('select email from users where id = $1', [
    other.ownerId,
  ])
  // Changes the address through a client for the given token, so the database applies that user's
  // rights. Such a client reports a failure in its answer instead of throwing, which is why the
  // cashier's attempt reads `error` and the owner's ends in `throwOnError`.
  const readdress = (token: string) =>
    backend
      .client(token)
      .from('customers')
      .update({ email: owner?.email })
      .eq('id', customer)
      .select('id')
      .single()
  const linked = () => sql('select buyer_store_id as id from b2b_buyer_accounts where store_id = $1')
  expect((await readdress(await addEmployee(backend, seller, 'cashier'))).error?.message).toContain(
    'wholesale buyer',
  )
  expect(await linked()).toEqual([{ id: buyer.id }])
  await readdress(seller.token).throwOnError()
  // The link follows the customer's email to the store of whoever owns that address. Were this
  // open to a cashier, the account's credit would pass to the other store with it.
  expect(await linked()).toEqual([{ id: other.id }])
  expect(await buyers.buysFromOwnStore(seller.id, customer)).toBe(true)
  await backend.database.query('update customers set email = $2 where id = $1', [
    customer,
    'accounts@cafe.test',
  ])
  expect(await buyers.buysFromOwnStore(seller.id, customer)).toBe(false)
})

test('an owner of several stores buys with the oldest', async () => {
  const [second] = await backend.database.query<{ id: string }>(
    `insert into stores (store_name, store_code, owner_id) values ('Kiosk', 'KIOSK1', $1) returning id`,
    [buyer.ownerId],
  )
  // Cuts the link, so that listing the suppliers has to find the buyer's store again by email.
  await sql('update b2b_buyer_accounts set buyer_store_id = null where store_id = $1')
  actAs(backend, buyer.token)
  // The younger store asks first, and that order is needed. Listing is what links an account, so
  // after a call by the older store the empty answer here would prove nothing.
  expect(await buying.listMyWholesaleSuppliers(second?.id ?? '')).toEqual([])
  expect(await buying.listMyWholesaleSuppliers(buyer.id)).toMatchObject([{ supplier_name: 'Depot' }])
})

test('a store that opens an account unasked comes after the suppliers that the buyer orders from', async () => {
  await order()
  // `Aardvark` comes before `Depot` in the alphabet, so finding it second shows that orders placed
  // weigh more than the name.
  const stranger = await openShop(backend, 'Aardvark')
  await backend.database.query(
    `with customer as (insert into customers (store_id, name, email) select $1, 'Cafe', email from users where id = $2 returning id)
     insert into b2b_buyer_accounts (store_id, customer_id) select $1, id from customer`,
    [stranger.id, buyer.ownerId],
  )
  actAs(backend, buyer.token)
  const suppliers = await buying.listMyWholesaleSuppliers(buyer.id)
  expect(suppliers.map((supplier) => supplier.supplier_name)).toEqual(['Depot', 'Aardvark'])
})

test('a buyer with an account for each of its shops can tell them apart', async () => {
  // Leaves the buyer acting. That does no harm to the step between its two calls, because
  // `openAnotherAccount` names the seller itself.
  const names = async () => {
    actAs(backend, buyer.token)
    return (await buying.listMyWholesaleSuppliers(buyer.id)).map(buying.supplierLabel)
  }
  expect(await names()).toEqual(['Depot'])
  await openAnotherAccount('Cafe at the port')
  // `account_name` is filled once there is something to tell apart, so the first account's label
  // changes too when the second is opened.
  expect(await names()).toEqual(['Depot (Cafe)', 'Depot (Cafe at the port)'])
})

test('a store fills another’s orders and payables with no more than 50 quotes a day', async () => {
  // Puts 49 quotes with an order each into the database, so the next one is the 50th and still
  // passes, and the one after it is refused.
  await sql(
    `with quotes as (
       insert into b2b_quotes (store_id, buyer_account_id, status) select $1, $2, 'accepted' from generate_series(1, 49) returning id)
     insert into b2b_purchase_orders (store_id, buyer_account_id, quote_id, po_number, total) select $1, $2, id, 'PO', 1 from quotes`,
    account,
  )
  await acceptedOrder(1)
  await expect(acceptedOrder(1)).rejects.toThrow('50 quotes for this buyer')
  // Who has no store here sees none of it.
  await sql('update b2b_buyer_accounts set buyer_store_id = null where store_id = $1')
  // The limit protects the buyer's lists, so it doesn't apply while no store is linked. After the
  // link is back, moving the orders' `created_at` back by a day is what makes room for new ones.
  await acceptedOrder(1)
  await sql(`update b2b_purchase_orders set created_at = created_at - interval '1 day' where store_id = $1`)
  await sql('update b2b_buyer_accounts set buyer_store_id = $2 where store_id = $1', buyer.id)
  await acceptedOrder(1)
})

test('of a suspended store’s quotes, buyers owe only for what has shipped', async () => {
  // The entries of the array are awaited one after the other, so the order that ships is PO-00001
  // and the other PO-00002.
  const [orderId, unshippedId] = [await acceptedOrder(10), await acceptedOrder(10)]
  for (const id of [orderId, unshippedId]) await orders.confirmWholesalePurchaseOrder(seller.id, id)
  await orders.recordWholesaleFulfilment(seller.id, { orderId, lines: cups(10), key: 'first' })
  actAs(backend, buyer.token)
  const numbers = async () =>
    (await buying.listMyWholesalePayables(buyer.id)).map(({ po_number }) => po_number).sort()
  expect(await numbers()).toEqual(['PO-00001', 'PO-00002'])
  // Both orders are confirmed and invoiced, yet after the suspension the buyer is shown the
  // delivered one alone, since goods that a closed store has not sent may never arrive.
  await sql('update stores set is_active = false where id = $1')
  expect(await numbers()).toEqual(['PO-00001'])
})

test('a store without wholesale opens no account, so its invoices reach no payables', async () => {
  const input = { customer_id: customer }
  await sql('delete from b2b_buyer_accounts where store_id = $1')
  await sql('update stores set b2b_enabled = false where id = $1')
  await expect(buyers.createBuyerAccount(seller.id, input)).rejects.toThrow('does not sell wholesale')
  // Switches the feature on for the whole installation, which admits the store although its own
  // flag is off. The condition on `$1` is always true and is there because `sql` passes that
  // parameter in any case.
  await sql(
    `update deployment_config set feature_overrides = feature_overrides || '{"b2b.enabled": true}' where $1::uuid is not null`,
  )
  // This row isn't tied to a shop, so new shops don't reset it, and the override has to be taken
  // out again for the tests that follow.
  await buyers.createBuyerAccount(seller.id, input)
  await sql(
    `update deployment_config set feature_overrides = feature_overrides - 'b2b.enabled' where $1::uuid is not null`,
  )
})

test('visitors, cashiers and other stores can take no step of a trade, and read none of it', async () => {
  await buyers.updateBuyerAccount(seller.id, { id: account, checkout_policy: 'pay_now' })
  const { purchase_order_id: orderId } = await order()
  const invoiceId = (await orders.listWholesaleInvoices(seller.id))[0]?.id ?? ''
  const before = await standing()
  const rival = await openShop(backend, 'Rival')
  // `undefined` is a visitor who isn't signed in. The functions are called through a client
  // directly, because it takes a token and returns each refusal as a value, so the ten answers can
  // be compared together.
  for (const token of [undefined, await addEmployee(backend, seller, 'cashier'), rival.token]) {
    const client = backend.client(token)
    const answers = await Promise.all([
      client.rpc('b2b_confirm_purchase_order', { p_purchase_order_id: orderId }),
      client.rpc('b2b_cancel_purchase_order', { p_purchase_order_id: orderId }),
      client.rpc('b2b_record_fulfillment', { p_purchase_order_id: orderId, p_line_items: cups(10) }),
      client.rpc('b2b_record_payment', { p_invoice_id: invoiceId, p_amount: 1 }),
      client.rpc('b2b_void_invoice', { p_invoice_id: invoiceId }),
      client.rpc('b2b_set_credit_limit', { p_buyer_account_id: account, p_new_limit: 0 }),
      client.rpc('b2b_create_direct_order', {
        p_buyer_account_id: account,
        p_items: cups(100),
        p_idempotency_key: 'k',
      }),
      client.rpc('b2b_mark_direct_order_paid', { p_online_order_id: orderId }),
      client.rpc('b2b_summary', { p_store_id: seller.id }),
      client.rpc('b2b_my_payables', { p_buyer_store_id: buyer.id }),
    ])
    // 42501 is the Postgres code for insufficient privilege. Expecting it throughout proves that
    // the caller was turned away for lack of rights and not because of an unsuitable argument.
    expect(answers.map(({ error }) => error?.code)).toEqual(answers.map(() => '42501'))
    expect((await client.from('b2b_invoices').select('id')).data ?? []).toEqual([])
  }
  // Shows that no refused call had booked anything before it was turned away.
  expect(await standing()).toEqual(before)
})

// `place` is a function so that the order is made inside the test, when `account` and `cup` exist.
// Approval has a different effect by origin: a direct order is invoiced at once, whereas a quoted
// one waits until the seller confirms it.
test.each([
  ['direct order: rejecting it cancels the order', () => order(), 'rejected', 'cancelled', 0],
  ['direct order: approving it issues the invoice', () => order(), 'approved', 'issued', 1],
  ['quote: rejecting it cancels the order', () => acceptedOrder(100), 'rejected', 'cancelled', 0],
  ['quote: approving it lets the seller confirm', () => acceptedOrder(100), 'approved', 'issued', 0],
] as const)('a prepaid %s', async (_, place, decision, status, invoices) => {
  await buyers.updateBuyerAccount(seller.id, { id: account, payment_terms: 'prepaid' })
  const colleague = randomUUID()
  await sql(`insert into customers (store_id, id, name) values ($1, $2, 'Colleague')`, colleague)
  const own = { buyer_account_id: account }
  // The limit of 100 cents lies far below the 255.00 of either order, so both wait for approval,
  // also the one that came from a quote the seller accepted.
  await buyers.createBuyerUser(seller.id, {
    ...own,
    customer_id: customer,
    role: 'buyer',
    spend_limit_cents: 100,
  })
  const approver = await buyers.createBuyerUser(seller.id, {
    ...own,
    customer_id: colleague,
    role: 'approver',
  })
  await place()
  const [placed] = await orders.listWholesalePurchaseOrders(seller.id)
  const confirm = () => orders.confirmWholesalePurchaseOrder(seller.id, placed?.id ?? '')
  await expect(confirm()).rejects.toThrow('waiting for approval')
  expect(await orders.listWholesaleInvoices(seller.id)).toEqual([])
  const [approval] = await buyers.listPendingBuyerApprovals(seller.id)
  await buyers.decideBuyerApproval(seller.id, { id: approval?.id ?? '', decision, deciderId: approver.id })
  expect(await orders.listWholesalePurchaseOrders(seller.id)).toMatchObject([{ status }])
  expect(await orders.listWholesaleInvoices(seller.id)).toHaveLength(invoices)
  // Confirming after approval ends at WINV-00001 on both routes: for the direct order this is the
  // invoice that the approval issued, and for the quote it is made now.
  if (decision === 'approved') expect(await confirm()).toMatchObject({ invoice_number: 'WINV-00001' })
})
