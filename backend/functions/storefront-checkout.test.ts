/*
 * Plays shoppers, stores and operators against the storefront checkout, with a test processor that
 * knows only the payments a test has entered. A typical test opens a seller, places an order
 * through `openCheckout`, enters a payment, and then either confirms it or lets the jobs find it
 * after the clock was moved. The database, the mailbox and the lists of payments and refunds are
 * shared by all tests, so checks go by store, address or reference. Settings that tests change are
 * reset before each one.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { makeKeys } from '../server/keys.ts'
import { signLink } from '../server/link-token.ts'
import type { RefundList, VerifiedTransaction } from '../server/payments/paystack.ts'
import { remindOfReturnRequests } from '../server/returns/returns.jobs.ts'
import { announceAbandonedCarts } from '../server/shopping/carts.jobs.ts'
import { refundPayment } from '../server/storefront/checkout-payments.ts'
import { orderLink } from '../server/storefront/order-link.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { moveClock, recordEvents, runJobs } from '../testing/jobs.ts'
import { returnUnit } from '../testing/online-returns.ts'
import { addOperator } from '../testing/operators.ts'
import { addShopper } from '../testing/shoppers.ts'
import { openShop, sessionToken } from '../testing/shops.ts'
import { openStandIn, type StandIn } from '../testing/stand-in.ts'

let backend: TestBackend
let paystack: StandIn
let takeEvents: Awaited<ReturnType<typeof recordEvents>>
/**
 * What the processor will say about a reference, with amounts in minor units. Entering a payment
 * here without confirming it is how a test pays behind the backend's back.
 */
const paid = new Map<
  string,
  { amount: number; currency: string; paidAt?: string; requested_amount?: number }
>()
/**
 * The bodies of all refunds that the processor has accepted, over the whole file. Look up a
 * reference in it and do not rely on its length. `push` returns the new length, which serves as
 * the answer's data.
 */
const refunded: unknown[] = []
/**
 * While this is true, the processor turns every refund down. No hook resets it, so the test that
 * sets it has to clear it again.
 */
let refusesRefunds = false
/**
 * What the processor lists when it is asked which refunds it has. It isn't reset between tests
 * either.
 */
let refundList: Partial<RefundList['data'][number]>[] = []

const sql = (text: string, ...values: unknown[]) =>
  backend.database.query<Record<string, unknown>>(text, values)
/**
 * Gives the first column of the first row. Without a row it is `undefined`, which tests use to
 * show that something was not created.
 */
const value = async (text: string, ...values: unknown[]) =>
  Object.values((await sql(text, ...values))[0] ?? {})[0]

beforeAll(async () => {
  backend = await openTestBackend()
  takeEvents = await recordEvents(backend)
  paystack = await openStandIn({
    'GET /transaction/verify/:reference': ({ headers }, { reference = '' }) => {
      // A refused key answers 401 and an unknown reference 400. The tests need both, since the
      // first means that nobody can pay, and the second only that this payment does not exist.
      if (headers.authorization === 'Bearer sk_test_mistyped')
        return Response.json({ message: 'Invalid key' }, { status: 401 })
      const payment = paid.get(reference)
      if (!payment) return Response.json({ message: 'Transaction reference not found' }, { status: 400 })
      // The entered payment is spread last, so a test can replace the status, for example by
      // `failed`.
      return { data: { reference, status: 'success', ...payment } satisfies Partial<VerifiedTransaction> }
    },
    'POST /refund': ({ json }) =>
      refusesRefunds
        ? Response.json({ message: 'Balance too low' }, { status: 400 })
        : { data: refunded.push(json) },
    'GET /refund': () => ({ data: refundList }),
  })
  backend.settings.providerUrls.paystack = paystack.url
})
// Tests switch the mode, break the keys and add commission rules without tidying up, so each one
// starts from here. Clearing `auth.attempts` keeps what earlier tests used up from counting
// against the next. Stores and orders stay, which is why tests open sellers of their own.
beforeEach(async () => {
  backend.settings.platformPaystackPublicKey = 'pk_test_1'
  backend.settings.platformPaystackSecretKey = 'sk_test_1'
  await sql(`update deployment_config set mode = 'marketplace'`)
  await sql('delete from marketplace_commissions')
  await sql('delete from auth.attempts')
})
afterAll(() => Promise.all([backend.close(), paystack.close()]))

/** A store with one product, whose second variant costs `price`. */
async function openSeller(price = 1000, stock = 5) {
  const shop = await openShop(backend, 'Duka')
  await sql(
    `update stores set currency = 'KES', marketplace_status = 'active', listing_status = 'approved',
       latitude = -1.28, longitude = 36.82 where id = $1`,
    shop.id,
  )
  const product = await value(
    `insert into products (store_id, name, is_online_enabled) values ($1, 'Kikoi', true) returning id`,
    shop.id,
  )
  // The first row, the default variant at a price of 1, is skipped. Orders use the second one, so
  // a price wrongly taken from the default variant would show in every total.
  const [, variant] = await sql(
    `insert into product_variants (store_id, product_id, sku, price, is_default)
     values ($1, $2, 'S', 1, true), ($1, $2, 'L', $3, false) returning id`,
    shop.id,
    product,
    price,
  )
  // The row for the variant may exist already, in which case its stock is overwritten.
  await sql(
    `insert into inventory_tracking (store_id, variant_id, stock) values ($1, $2, $3)
     on conflict (variant_id) do update set stock = excluded.stock`,
    shop.id,
    variant?.id,
    stock,
  )
  return {
    ...shop,
    item: { variant_id: variant?.id, quantity: 1 },
    stock: () => value('select stock::int from inventory_tracking where variant_id = $1', variant?.id),
    tax: (rate: number, isIncluded: boolean) =>
      sql(
        `insert into tax_settings (store_id, default_tax_rate, prices_include_tax) values ($1, $2, $3)
         on conflict (store_id) do update set default_tax_rate = $2, prices_include_tax = $3`,
        shop.id,
        rate,
        isIncluded,
      ),
    chargeDelivery: (fee: number) =>
      sql(
        `insert into delivery_pricing_tiers (store_id, tier_name, min_distance_meters, max_distance_meters, delivery_fee)
         values ($1, 'Near', 0, 5000, $2)`,
        shop.id,
        fee,
      ),
    change: (p_order_id: string, p_changes: Record<string, string>) =>
      backend.client(shop.token).rpc('update_online_order', { p_store_id: shop.id, p_order_id, p_changes }),
    orders: async () =>
      (await backend.client(shop.token).from('online_orders').select().order('created_at')).data ?? [],
    // Accounts with a balance of zero are left out. Comparing with `toEqual` therefore also proves
    // that no other account has anything on it.
    books: () =>
      value(
        `select coalesce(jsonb_object_agg(account_code, balance), '{}') from chart_of_accounts
         where store_id = $1 and balance <> 0`,
        shop.id,
      ),
    // Undefined until the store has a split, which tests use to show that unpaid orders make none.
    split: () =>
      value('select to_jsonb(s) from marketplace_order_splits s where merchant_store_id = $1', shop.id),
  }
}

/** The token of a shopper who has opened their account before. */
async function addProfile(): Promise<string> {
  const { token } = await addShopper(backend)
  await backend.client(token).rpc('get_or_create_shopper_profile').throwOnError()
  return token
}

/**
 * Acts as one browser. The key is what ties its requests together, so passing another checkout's
 * key with a different token plays a second person at the same browser, and the same token with a
 * new key plays a second device. The fresh address keeps its mails apart from those of others.
 */
function openCheckout(token?: string, key = randomUUID()) {
  const email = `${randomUUID()}@buyer.test`
  const contact = {
    fullName: 'Wanjiru',
    email,
    phone: '0712 345 678',
    address: '1 Moi Ave',
    city: 'Nairobi',
    postalCode: '',
    country: 'Kenya',
  }
  // Errors come back as values with `code` and `message`, not as exceptions, so a test can read
  // either kind of answer from the same call.
  const call = async (body: object) => {
    const { data, error } = await backend.client(token).functions.invoke('storefront-checkout', { body })
    return error ? (await error.context.json()).error : data
  }
  const confirm = (reference: string) => call({ action: 'confirm', key, reference })
  return {
    key,
    contact,
    confirm,
    quote: (items: object[]) =>
      call({
        action: 'quote',
        key,
        request: { items, fulfillment_method: 'pickup', delivery_location: null },
      }),
    // `more` replaces single fields, such as the contact or the way of delivery. `isTold` says
    // whether the shopper has heard of an earlier payment, and null leaves the field out
    // altogether, as an older page does.
    place: (items: object[], more = {}, isTold: boolean | null = false) =>
      call({
        action: 'place',
        key,
        ...(isTold !== null && { is_told: isTold }),
        request: {
          items,
          contact,
          fulfillment_method: 'pickup',
          delivery_location: null,
          payment_method: 'card',
          ...more,
        },
      }),
    // First the payment is entered at the processor, then the browser reports it. `instead`
    // falsifies parts of the payment, such as its amount or status.
    pay(placed: { reference: string; amount_minor: number }, instead = {}) {
      paid.set(placed.reference, { amount: placed.amount_minor, currency: 'KES', ...instead })
      return confirm(placed.reference)
    },
    // The jobs have to run before a mail exists, so a call here may also settle payments or let
    // orders lapse that are due. Nothing is removed: the result holds all mails to this address so
    // far.
    async mails() {
      await runJobs(backend)
      return backend.mails.filter((mail) => mail.to === email)
    },
  }
}

/**
 * Inserted with the service key. Without other values the rule takes 10 percent and, naming no
 * store, applies to all of them.
 */
const addRule = (rule: object) =>
  backend
    .client(backend.keys.service)
    .from('marketplace_commissions')
    .insert({ name: 'Rule', commission_type: 'percentage', commission_value: 10, ...rule })
    .throwOnError()

const deliveredTo = (latitude: number) => ({
  fulfillment_method: 'delivery',
  delivery_location: { latitude, longitude: 36.82, source: 'gps' },
})

test.each([
  ['KE', [{ gclid: 'Cj0-click', value: 1000, currency: 'KES' }]],
  ['DE', []],
])(
  'a paid order from %s is offered to the ad platform with its click ID, where no consent is needed',
  async (country, claimed) => {
    const seller = await openSeller()
    const checkout = openCheckout()
    const contact = {
      fullName: 'A',
      email: 'a@buyer.test',
      phone: '0712 345 678',
      address: '',
      city: '',
      postalCode: '',
      country,
    }
    const placed = await checkout.place([seller.item], { gclid: 'Cj0-click', contact })
    // The click is claimed under the store's id. Before the payment the list is empty for both
    // countries, and afterwards only the order from KE is offered.
    const claim = () =>
      value(`select to_jsonb(array(select app.claim_ad_conversions($1, 'google', false, 30)))`, seller.id)
    expect(await claim()).toEqual([])
    await checkout.pay(placed)
    expect(await claim()).toMatchObject(claimed)
  },
)

test('a guest pays once for two stores: each sees its order, stock falls once and the books balance', async () => {
  const [first, second] = [await openSeller(1250), await openSeller(100.1)]
  // Both stores charge 25 percent, the first within its prices and the second on top. In the
  // first, 1250 contains 250 of tax, and with 200 for delivery the order comes to 1450. In the
  // second, 300.30 of goods, 75.08 of tax and the small-order fee of 30 make 405.38. Together that
  // is 1855.38, or 185538 in minor units.
  await first.tax(25, true)
  await second.tax(25, false)
  await sql('update stores set small_order_threshold = 500, small_order_fee = 30 where id = $1', second.id)
  await first.chargeDelivery(200)
  await addRule({})
  const checkout = openCheckout()
  const items = [first.item, { ...second.item, quantity: 3 }]
  // The same cart is sent twice at once, as by a double click. Both answers must name the same
  // orders.
  const [placed, again] = await Promise.all([1, 2].map(() => checkout.place(items, deliveredTo(-1.29))))
  expect(placed).toMatchObject({
    amount_minor: 185538,
    orders: [
      { total_amount: 1450, store_name: expect.any(String) },
      { total_amount: 405.38, store_name: expect.any(String) },
    ],
  })
  expect(again.orders).toEqual(placed.orders)
  expect(await checkout.mails()).toEqual([])
  expect(await first.split()).toBeUndefined()

  expect((await checkout.pay(placed)).orders).toMatchObject(placed.orders)
  // A repeated confirmation gives the same answer. The stock below, 5 − 1 and 5 − 3, shows that
  // the goods were taken only once.
  expect((await checkout.confirm(placed.reference)).orders).toMatchObject(placed.orders)
  expect(await first.orders()).toMatchObject([
    { order_status: 'confirmed', payment_status: 'paid', tax_amount: 250, customer_id: expect.any(String) },
  ])
  expect(await second.orders()).toMatchObject([{ small_order_fee: 30, payment_reference: placed.reference }])
  expect([await first.stock(), await second.stock()]).toEqual([4, 2])
  // The commission is 10 percent of the goods, 125 of 1250, and leaves the delivery fee alone. The
  // net amount is 1450 − 125 = 1325.
  expect(await first.split()).toMatchObject({ gross_amount: 1450, commission_amount: 125, net_amount: 1325 })
  // Both sides come to 1450: 1325 still to be received and 125 of commission against 1200 of
  // sales, delivery included, and 250 of tax.
  expect(await first.books()).toEqual({ 1105: 1325, 6017: 125, 4001: 1200, 2101: 250 })
  expect(await checkout.mails()).toHaveLength(2)
})

test.each([
  [{ source: 'gps' }, { latitude: -1.29, longitude: 36.82 }],
  [{ source: 'city', city: 'Nairobi' }, { fee_city: 'Nairobi' }],
  [{ source: 'city' }, {}],
])('an order names its shopper’s position, and a city without its middle (%o)', async (chosen, stored) => {
  const seller = await openSeller()
  const { delivery_location, ...delivered } = deliveredTo(-1.29)
  await openCheckout().place([seller.item], {
    ...delivered,
    delivery_location: { ...delivery_location, ...chosen },
  })
  const [placed] = await seller.orders()
  // The contact's own fields are taken out, so that `address` holds just the place and the exact
  // comparison fails on any additional field. `Object` turns a missing address into an empty
  // object.
  const { fullName, email, phone, postalCode, country, ...address } = Object(placed?.shipping_address)
  expect(address).toEqual({ address: '1 Moi Ave', city: 'Nairobi', ...stored })
})

test('paying again makes no second order, a changed cart replaces the first, and paying twice is refunded', async () => {
  const seller = await openSeller()
  const checkout = openCheckout()
  await checkout.place([seller.item])
  const items = [{ ...seller.item, quantity: 5 }]
  // The stock is 5, so this order for all five can only succeed if the unit held by the first
  // order is given back when the new cart replaces it.
  const closed = await checkout.place(items)
  expect((await checkout.confirm(closed.reference)).code).toBe('not_paid')
  // A different way of paying opens a second payment for the same order. Both references can now
  // be paid, which the next lines do.
  const retried = await checkout.place(items, { payment_method: 'mpesa' })
  expect(retried.orders).toEqual(closed.orders)
  expect(await checkout.pay(retried)).toMatchObject({ is_paid_twice: false })
  expect(await checkout.pay(closed)).toMatchObject({ is_paid_twice: true })
  expect(await seller.orders()).toMatchObject([
    { order_status: 'cancelled' },
    { payment_status: 'paid', payment_method: 'mpesa' },
  ])
  expect(await seller.stock()).toBe(0)
  // Only the second payment is announced and sent back, and the mail names the order that the
  // first one had settled. Four units more than at first explain the 5,000.
  const [refund, ...others] = (await checkout.mails()).filter(({ subject }) => /refunded/.test(subject))
  expect(others).toEqual([])
  expect(refund?.subject).toBe('Your payment of KES 5,000 is being refunded')
  expect(refund?.text).toContain(`Your purchase (${retried.orders[0].order_number}) was paid for already`)
  expect(refunded).toContainEqual({ transaction: closed.reference })
  expect(refunded).not.toContainEqual({ transaction: retried.reference })
})

test.each(['a guest by the mailed link', 'a shopper in their account'])(
  '%s sends part of an order back, once and within the limit',
  async (who) => {
    const seller = await openSeller(1250)
    // Without a token the requests go through the mailed link, otherwise through the account. The
    // rest of the test is the same for both ways.
    const token = who.startsWith('a guest') ? undefined : await addProfile()
    const checkout = openCheckout(token)
    await checkout.pay(await checkout.place([{ ...seller.item, quantity: 3 }]))
    const [order] = await seller.orders()
    const link = (await orderLink(backend, String(order?.id))).split('#')[1]
    const shown = async () => {
      const { data } = await backend.client().functions.invoke('storefront-order', { body: { token: link } })
      return { returnable: data.items[0].returnable_quantity, returns: data.returns }
    }
    const line = await value('select id from online_order_items where order_id = $1', order?.id)
    // Gives null when the request was accepted, and the message when it was refused. The line's id
    // is fetched by the test itself, as the store would see it.
    const ask = async (quantity: number, key = randomUUID()) => {
      const request = {
        items: [{ id: line, quantity }],
        reason_code: 'damaged',
        reason_description: 'Torn',
        key,
      }
      const { error } = token
        ? await backend.client(token).rpc('request_order_return', {
            p_order_id: String(order?.id),
            p_request: { ...request, items: [{ id: String(line), quantity }] },
          })
        : await backend
            .client()
            .functions.invoke('storefront-order', { body: { token: link, returning: request } })
      return error && (token ? error.message : (await error.context.json()).error.message)
    }

    await sql(
      `update stores set settings = '{"returns_enabled": true, "returns_window_days": 14}' where id = $1`,
      seller.id,
    )
    // Nothing can be sent back before delivery, even though returns are enabled. Once the order is
    // delivered, all three units can.
    expect(await shown()).toEqual({ returnable: 0, returns: [] })
    expect(await ask(1)).toMatch(/answer the store's email/)
    await sql(`select app.move_order($1, 'delivered')`, order?.id)
    expect((await shown()).returnable).toBe(3)
    const key = randomUUID()
    // The same key twice is one request, sent again. Counted twice it would ask for 4 of 3 units.
    // Counted once it leaves 1, so asking for 2 more is refused.
    expect([await ask(2, key), await ask(2, key)]).toEqual([null, null])
    expect(await shown()).toMatchObject({
      returnable: 1,
      returns: [{ status: 'pending', goods: '2 × Kikoi' }],
    })
    expect(await ask(2)).toMatch(/./)
    expect(
      (await checkout.mails()).filter(({ subject }) => /received your return/.test(subject)),
    ).toHaveLength(1)

    const p_return_id = String(await value('select id from returns where store_id = $1', seller.id))
    const merchant = await value('select email from app.merchant_contact($1)', seller.id)
    // Counts all reminders to this store so far, not just the new ones. The pair `[1, 1]` further
    // down therefore means that the second round sent none.
    const countReminders = async () => {
      await remindOfReturnRequests.enqueue(backend.database, {})
      await runJobs(backend)
      return backend.mails.filter(
        ({ subject, to }) => subject.startsWith('Return requests that wait') && to === merchant,
      ).length
    }
    expect(await countReminders()).toBe(0)
    // The request is made four days old, as a fresh one brought no reminder in the line before.
    await sql(`update returns set created_at = created_at - interval '4 days' where id = $1`, p_return_id)
    expect([await countReminders(), await countReminders()]).toEqual([1, 1])
    const staff = backend.client(seller.token)
    await staff.rpc('approve_return', { p_store_id: seller.id, p_return_id }).throwOnError()
    const { data } = await staff
      .rpc('process_return', { p_store_id: seller.id, p_return_id, p_process_type: 'refund' })
      .throwOnError()
    // What arrived torn doesn't go back on the shelf.
    expect([data, await seller.stock()]).toMatchObject([{ refund_amount: 2500 }, 2])

    // The store allows 14 days from delivery, so after 16 days the remaining unit can no longer be
    // returned.
    await sql(`update online_orders set delivered_at = now() - interval '16 days' where id = $1`, order?.id)
    expect((await shown()).returnable).toBe(0)
    expect(await ask(1)).toMatch(/answer the store's email/)
  },
)

test('nobody returns an order of somebody else', async () => {
  const seller = await openSeller()
  const checkout = openCheckout(await addProfile())
  await checkout.pay(await checkout.place([seller.item]))
  const [order] = await seller.orders()
  const other = backend.client(await addProfile())
  // The request is empty and would be refused in any case. The message shows that ownership is
  // checked first and that the stranger does not learn that the order exists.
  const { error } = await other.rpc('request_order_return', { p_order_id: String(order?.id), p_request: {} })
  expect(error?.message).toBe('Order not found')
})

test('the confirmation lists the items, says where they change hands, and leads to the order', async () => {
  const seller = await openSeller(1250)
  await sql(
    `update stores set full_address = '12 Moi Ave, Nairobi', city = 'Nairobi', phone = '0711 000' where id = $1`,
    seller.id,
  )
  // Days 1 to 6 have hours and day 0 has none. Six is Saturday, which closes at 14:00, so the mail
  // has to join Monday to Friday and list Saturday separately.
  await sql(
    `insert into store_operating_hours (store_id, day_of_week, open_time, close_time)
     select $1, day, '09:00', case day when 6 then '14:00' else '17:00' end from generate_series(1, 6) day`,
    seller.id,
  )
  await sql(
    `insert into store_closure_exceptions (store_id, exception_date, exception_type) values ($1, current_date + 3, 'closed')`,
    seller.id,
  )
  // Without this, whether the orders are accepted would depend on the hour at which the test runs.
  await sql('update stores set accept_orders_when_closed = true where id = $1', seller.id)
  await sql(`update product_variants set name = 'Large' where id = $1`, seller.item.variant_id)
  const [collected, delivered] = [openCheckout(), openCheckout()]
  await collected.pay(await collected.place([{ ...seller.item, quantity: 2 }]))
  await delivered.pay(await delivered.place([seller.item], deliveredTo(-1.29)))
  const [pickup] = await collected.mails()
  // Without a gap for the address that it has none of: lines together are one table.
  expect(pickup?.text).toMatch(
    /2 × Kikoi – Large: KES 2,500\nTotal: KES 2,500\n(Expected: .+\n)?Pickup at: 12 Moi Ave, Nairobi, 0711 000\nOpen: Mon–Fri 09:00–17:00, Sat 09:00–14:00, \w+ \d+ \w+ closed/,
  )
  const [delivery] = await delivered.mails()
  expect(delivery?.text).toContain('Delivery to: 1 Moi Ave, Nairobi')
  expect(delivery?.text).not.toMatch(/Pickup|Open:/)
  // The mails above were sent while there were hours. From here on the store has only its closing
  // day left, and the next mail has to say `usual hours`.
  await sql('delete from store_operating_hours where store_id = $1', seller.id)
  const [order] = (await seller.orders()).filter(
    ({ fulfillment_method }) => fulfillment_method === 'delivery',
  )
  // Without an account. What opens it stands where no server is sent it.
  const [, token = ''] = /\/order#(\S+)/.exec(delivery?.text ?? '') ?? []
  // Asks for the order without any account, with nothing but the token that followed the `#`.
  const open = (text: string) =>
    backend.client().functions.invoke('storefront-order', { body: { token: text } })
  const { data: shown } = await open(token)
  expect(shown).toMatchObject({
    order_number: order?.order_number,
    order_status: 'confirmed',
    shipping_address: { address: '1 Moi Ave', city: 'Nairobi' },
    items: [{ product_name: 'Kikoi', variant_name: 'Large', quantity: 1 }],
  })
  // Whoever gets hold of the link sees the order and where it goes, but not the name, the phone
  // number or the mail address.
  expect(JSON.stringify(shown)).not.toMatch(/Wanjiru|0712|buyer\.test/)

  // Five things that must not open the order: nothing, its plain id, a token signed for another
  // purpose, one signed with another secret, and the public key. The line after them checks that
  // the order's token is no login to the database either.
  const otherUse = await signLink(backend, 'credit-offer', { order: String(order?.id) })
  const { secret } = await makeKeys()
  const forged = await orderLink({ ...backend, keys: { ...backend.keys, secret } }, String(order?.id))
  for (const wrong of ['', String(order?.id), otherUse, forged.split('#')[1] ?? '', backend.keys.anon])
    expect((await open(wrong)).data).toBeNull()
  expect((await backend.client(token).from('online_orders').select()).data).toBeNull()

  await sql(`select app.move_order(id, 'shipped') from online_orders where store_id = $1`, seller.id)
  // One step, `shipped`, is worded in two ways: as ready for pickup with place and hours, or as
  // shipped without a word on pickup.
  const shipped = async ({ mails }: typeof collected) =>
    (await mails()).find(({ subject }) => /shipped|ready/.test(subject))
  expect(await shipped(collected)).toMatchObject({
    subject: expect.stringMatching(/is ready for pickup$/),
    text: expect.stringMatching(
      /is ready for pickup\.[\s\S]+Pickup at: 12 Moi Ave, Nairobi, 0711 000\nOpen: usual hours, \w+ \d+ \w+ closed/,
    ),
  })
  expect(await shipped(delivered)).toMatchObject({
    subject: expect.stringMatching(/has been shipped$/),
    text: expect.not.stringMatching(/[Pp]ickup/),
  })

  await sql(`select app.move_order(id, 'delivered') from online_orders where store_id = $1`, seller.id)
  const last = async ({ mails }: typeof collected) => (await mails()).map(({ subject }) => subject)
  expect(await last(collected)).toContainEqual(expect.stringMatching(/has been collected$/))
  expect(await last(delivered)).toContainEqual(expect.stringMatching(/has been delivered$/))
})

test('an order to collect from a store without an address tells both sides to settle the place', async () => {
  const seller = await openSeller()
  const [storeAddress, checkout] = [`${randomUUID()}@store.test`, openCheckout()]
  await sql(
    `update stores set email = $2, full_address = null, address = null, city = 'Nairobi', phone = '0711 000' where id = $1`,
    seller.id,
    storeAddress,
  )
  await checkout.pay(await checkout.place([seller.item]))
  expect((await checkout.mails())[0]?.text).toMatch(/^Pickup at: please ask the store, 0711 000$/m)
  // Takes the latest mail to the store, so the same function serves for the new order and for the
  // change of its status.
  const told = () => backend.mails.filter(({ to }) => to === storeAddress).at(-1)
  expect(told()?.text).toContain('Tell the customer where')

  await sql(`select app.move_order(id, 'shipped') from online_orders where store_id = $1`, seller.id)
  await runJobs(backend)
  expect(told()?.subject).toMatch(/^Order ready: /)
  expect(told()?.text).toMatch(/^Status: Ready$/m)
})

test('a store gets one mail with the facts of an order that is paid, and none of a checkout that is left', async () => {
  const seller = await openSeller(1250)
  const address = `${randomUUID()}@store.test`
  await sql('update stores set email = $2 where id = $1', seller.id, address)
  await sql(`update product_variants set name = 'Large' where id = $1`, seller.item.variant_id)
  const toStore = async () => {
    await runJobs(backend)
    return backend.mails.filter(({ to }) => to === address)
  }
  // One shopper signs in and pays, the other leaves without paying. The store may hear only of the
  // first.
  const [bought, left] = [openCheckout((await addShopper(backend)).token), openCheckout()]
  await left.place([seller.item])
  const placed = await bought.place([{ ...seller.item, quantity: 2 }], deliveredTo(-1.29))
  expect(await toStore()).toEqual([])
  await bought.pay(placed)
  // After half an hour the unpaid order has lapsed as well, and even that must not be mailed to
  // the store.
  await moveClock(backend, '31 minutes')
  const [mail, ...others] = await toStore()
  expect(others).toEqual([])
  expect(mail?.subject).toMatch(/^New order: MKT\w+, .*2,500\.00$/)
  for (const fact of [
    '2 × Kikoi – Large: ',
    'Payment: Paid',
    'Wanjiru',
    '1 Moi Ave, Nairobi',
    'first online order',
  ])
    expect(mail?.text).toContain(fact)
  expect(mail?.text).toContain(encodeURIComponent(`/orders?order=${placed.orders[0].id}`))

  // This refund of 500 is announced with its amount. The later move to `shipped` mentions the
  // partial refund only in the subject, since the store has been told of it.
  const refund = { p_order_id: placed.orders[0].id, p_refund_id: randomUUID(), p_amount: 500 }
  await backend
    .client(seller.token)
    .rpc('refund_order_in_part', { p_store_id: seller.id, ...refund })
    .throwOnError()
  expect((await toStore()).at(-1)?.text).toMatch(/^Refund: .*500\.00$/m)
  // It isn't told as another refund.
  await sql(`select app.move_order($1, 'shipped')`, placed.orders[0].id)
  expect((await toStore()).at(-1)?.subject).toMatch(/^Order shipped, partially refunded: MKT/)
})

test('a store whose orders the marketplace ships is told to send nothing, and offers no pickup', async () => {
  const [seller, checkout] = [await openSeller(), openCheckout()]
  const address = `${randomUUID()}@store.test`
  await sql(`update stores set email = $2, fulfillment_mode = 'operator' where id = $1`, seller.id, address)
  await checkout.pay(await checkout.place([seller.item], deliveredTo(-1.29)))
  await runJobs(backend)
  const mail = backend.mails.find(({ to }) => to === address)
  expect(mail?.text).toContain('The marketplace ships this order, so send nothing yourself')
  // For such a store the quote names the method as the reason, so that the page can tell this
  // refusal from one about the goods.
  expect((await checkout.quote([seller.item])).stores).toMatchObject([
    { refusal: 'Duka does not offer pickup.', refused: 'method', takes_pickup: false },
  ])
})

test.each([
  [{ phone: 'abc' }, 'Please enter a valid phone number.'],
  [{ address: ' ' }, 'Please enter the address and city to deliver to.'],
  [{ city: '' }, 'Please enter the address and city to deliver to.'],
])('a delivery with %j is refused before anything is ordered', async (missing, refusal) => {
  const seller = await openSeller()
  const checkout = openCheckout()
  const contact = { ...checkout.contact, ...missing }
  // The missing field overwrites the valid contact. An address of one blank must count as empty.
  const refused = await checkout.place([seller.item], { ...deliveredTo(-1.29), contact })
  expect(refused.message).toContain(refusal)
  expect(await seller.orders()).toEqual([])
})

test('a refund tells the store that the platform’s account took the payment, and the shopper how much comes back', async () => {
  const seller = await openSeller()
  const checkout = openCheckout()
  await checkout.pay(await checkout.place([seller.item]))
  const [order] = await seller.orders()
  const staff = backend.client(seller.token)
  const refund = { p_refund_id: randomUUID(), p_amount: 100 }
  await staff
    .rpc('refund_order_in_part', { p_store_id: seller.id, p_order_id: order?.id ?? '', ...refund })
    .throwOnError()
  // `by_platform` is true because the payment went to the platform's account, so the store does
  // not have to send the money itself.
  const { data } = await staff.from('refunds').select('amount, by_platform').match({ store_id: seller.id })
  expect(data).toEqual([{ amount: 100, by_platform: true }])
  expect((await checkout.mails()).at(-1)?.text).toContain('Refund: KES 100\n')

  const p_changes = { order_status: 'cancelled' }
  await staff
    .rpc('update_online_order', { p_store_id: seller.id, p_order_id: order?.id ?? '', p_changes })
    .throwOnError()
  // The first two mails are the confirmation and the refund of 100. Cancelling then returns the
  // remaining 900 of 1000, in a single mail that covers both the cancellation and the refund.
  const [cancellation, ...others] = (await checkout.mails()).slice(2)
  expect(cancellation?.text).toMatch(/has been cancelled.\n\nRefund: KES 900\n/)
  expect(others).toEqual([])
})

test('what a return has paid back is not announced again when the order is refunded or cancelled', async () => {
  const seller = await openSeller()
  // The one unit that is returned is the whole order, so whichever way the store then closes it,
  // nothing is left to pay back and no mail may speak of a refund.
  for (const p_changes of [{ payment_status: 'refunded' }, { order_status: 'cancelled' }]) {
    const checkout = openCheckout()
    const { orders } = await checkout.pay(await checkout.place([seller.item]))
    await returnUnit(backend, seller, orders[0].id)
    await backend
      .client(seller.token)
      .rpc('update_online_order', { p_store_id: seller.id, p_order_id: orders[0].id, p_changes })
      .throwOnError()
    const told = (await checkout.mails()).filter(({ text }) => /Refund:|being refunded/.test(text ?? ''))
    expect(told).toEqual([])
  }
})

test('the mail on a shipped order lists what is in the parcel, not what was returned before', async () => {
  const [seller, checkout] = [await openSeller(), openCheckout()]
  const { orders } = await checkout.pay(await checkout.place([{ ...seller.item, quantity: 3 }]))
  await returnUnit(backend, seller, orders[0].id)
  const staff = backend.client(seller.token)
  const order = { p_store_id: seller.id, p_order_id: orders[0].id }
  await staff
    .rpc('refund_order_in_part', { ...order, p_refund_id: randomUUID(), p_amount: 100 })
    .throwOnError()
  await staff.rpc('update_online_order', { ...order, p_changes: { order_status: 'shipped' } }).throwOnError()
  // Of three units one came back, so the parcel holds two for 2,000. The mail names only the
  // refund of 100, while the order's page adds the returned unit: 1000 + 100 = 1100.
  expect((await checkout.mails()).at(-1)?.text).toContain(
    'ready for pickup.\n\n2 × Kikoi: KES 2,000\nRefunded: KES 100\n',
  )
  // On the order's page stands all that goes back.
  const seen =
    "select app.shopper_order(o) -> 'refunded_amount' as refunded from online_orders o where id = $1"
  expect(await sql(seen, orders[0].id)).toEqual([{ refunded: 1100 }])
})

test('who pays on delivery reads what to have ready, delivery included', async () => {
  await sql(`update deployment_config set mode = 'standard'`)
  const [seller, checkout] = [await openSeller(), openCheckout()]
  await seller.chargeDelivery(200)
  const { orders } = await checkout.place([seller.item], deliveredTo(-1.29))
  // The order is unpaid when it is shipped, so the mail must show the full sum to have ready:
  // 1,000 for the goods and 200 for delivery.
  await seller.change(orders[0].id, { order_status: 'shipped' }).throwOnError()
  expect((await checkout.mails()).map(({ text }) => text)).toEqual([
    expect.stringContaining('KES 1,000\nDelivery, taxes and discounts: KES 200\nTotal: KES 1,200\n'),
  ])
})

test('a store’s message about an order leads its customer to the order, and nobody else', async () => {
  const seller = await openSeller()
  const checkout = openCheckout()
  await checkout.pay(await checkout.place([seller.item]))
  const [order] = await seller.orders()
  const stranger = `${randomUUID()}@buyer.test`
  const staff = backend.client(seller.token)
  // The store writes to two addresses about the same order. Only the address that the order was
  // placed with may get the link, because the link opens the order without a login.
  for (const customer_email of [checkout.contact.email, stranger]) {
    const { data: thread } = await staff
      .from('ecommerce_message_threads')
      .insert({ store_id: seller.id, order_id: order?.id, customer_email, subject: 'Your parcels' })
      .select('id')
      .single()
      .throwOnError()
    const message = { thread_id: thread.id, sender_type: 'store', message_content: 'The second one follows.' }
    await staff
      .from('ecommerce_messages')
      .insert({ store_id: seller.id, ...message })
      .throwOnError()
  }
  // The first mail is the confirmation, the second the store's message.
  const [, letter] = await checkout.mails()
  expect(letter?.text).toMatch(/The second one follows\.\n\nView your order:\n\S+\/order#/)
  expect(backend.mails.find(({ to }) => to === stranger)?.text).not.toContain('/order#')
})

test('a guest hears what is sold out, but not of what their own unpaid order holds', async () => {
  const seller = await openSeller(1000, 2)
  const [buyer, other] = [openCheckout(), openCheckout()]
  const items = [{ ...seller.item, quantity: 2 }]
  // This unpaid order takes both units. The buyer's own key must leave their hold out of account,
  // or they would be told that their own cart is sold out.
  await buyer.place(items)
  expect((await buyer.quote(items)).stores).toMatchObject([
    { refusal: null, refused: null, refused_items: [] },
  ])
  await sql(`update product_variants set name = 'Large' where id = $1`, seller.item.variant_id)
  expect((await other.quote(items)).stores).toMatchObject([
    { refusal: 'Kikoi – Large is out of stock.', refused: 'items', refused_items: [seller.item.variant_id] },
  ])
  const variant_id = String(seller.item.variant_id)
  const product_id = await value('select product_id from product_variants where id = $1', variant_id)
  // Asks for the current offer as the bag does. The key decides whose hold is disregarded, so the
  // same variant is in stock for one browser and not for the other.
  const inBag = async ({ key }: { key: string }) =>
    (
      await backend
        .client()
        .rpc('get_current_offers', { p_items: [{ product_id: String(product_id), variant_id }], p_key: key })
    ).data
  expect(await inBag(buyer)).toMatchObject([{ in_stock: true }])
  expect(await inBag(other)).toMatchObject([{ in_stock: false }])
})

test('who closes the tab and pays on the phone hears of it within minutes', async () => {
  const seller = await openSeller(1000, 1)
  const checkout = openCheckout()
  const { reference } = await checkout.place([seller.item])
  // A job asks after the first minute already, when there is nothing to find. The payment is
  // entered only then, which shows that the job asks again and does not give up after one try.
  await moveClock(backend, '61 seconds')
  await runJobs(backend)
  expect(await checkout.mails()).toEqual([])
  paid.set(reference, { amount: 100000, currency: 'KES' })
  await moveClock(backend, '2 minutes')
  await runJobs(backend)
  expect(await checkout.mails()).toHaveLength(1)
  // Back at the checkout, the last one isn't out of stock for whoever has it.
  expect((await checkout.quote([seller.item])).stores).toMatchObject([{ refusal: null }])
  expect((await checkout.place([seller.item])).is_paid).toBe(true)
  expect((await openCheckout().quote([seller.item])).stores).toMatchObject([{ refused: 'items' }])
})

test('an unpaid order gives its stock back, while a payment that no browser reported is still found', async () => {
  const seller = await openSeller()
  const [late, silent, retrying] = [openCheckout(), openCheckout(), openCheckout()]
  const lapsed = await late.place([seller.item])
  for (const checkout of [silent, retrying]) {
    paid.set((await checkout.place([seller.item])).reference, { amount: 100000, currency: 'KES' })
  }
  // Paid without a confirmation, this order is discovered by the second attempt to place it. The
  // silent one is left for the job to find.
  expect((await retrying.place([seller.item])).is_paid).toBe(true)
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  // Three units were reserved and the lapsed order returned one, so 5 − 2 = 3 remain.
  expect(await seller.stock()).toBe(3)
  expect(await silent.mails()).toHaveLength(1)
  const merchant = backend.client(seller.token)
  const { data: abandoned } = await merchant.rpc('list_abandoned_checkouts', { p_store_id: seller.id })
  expect(abandoned).toMatchObject([{ variant_id: seller.item.variant_id, quantity: 1 }])
  const { data: conversion } = await merchant.rpc('get_shopping_conversion', { p_store_id: seller.id })
  // Of three checkouts two were paid, which leaves one abandoned: 33.3 percent.
  expect(conversion).toMatchObject({
    funnel: { checkoutsReserved: 3, paidOrders: 2 },
    checkoutAbandonmentRate: 33.3,
  })
  // Here the payment comes after the order has lapsed. It is sent back, and the order is not
  // revived.
  expect((await late.pay(lapsed)).code).toBe('payment_returned')
  expect(await late.mails()).toMatchObject([{ text: expect.stringContaining('nothing was bought with') }])
  expect(refunded).toContainEqual({ transaction: lapsed.reference })
})

test('a payment that the processor reports days later goes back to the shopper', async () => {
  const [seller, checkout] = [await openSeller(), openCheckout()]
  const { reference } = await checkout.place([seller.item])
  // Two rounds a day apart find nothing. The payment appears only after that, more than two days
  // after the order, and must still be noticed and returned.
  for (const _ of [1, 2]) {
    await moveClock(backend, '25 hours')
    await runJobs(backend)
  }
  paid.set(reference, { amount: 100000, currency: 'KES' })
  await moveClock(backend, '25 hours')
  expect(await checkout.mails()).toMatchObject([{ subject: 'Your payment of KES 1,000 is being refunded' }])
  expect(refunded).toContainEqual({ transaction: reference })
})

test('an unpaid order that its store prepares stays, and is not cancelled without a word when the shopper orders anew', async () => {
  const seller = await openSeller()
  const [collecting, changing] = [openCheckout(), openCheckout()]
  // A store that starts to prepare an unpaid order takes it up, and from then on it no longer
  // lapses like an ordinary unpaid one.
  const prepare = ({ orders }: { orders: { id: string }[] }) =>
    seller.change(orders[0]?.id ?? '', { order_status: 'processing' }).throwOnError()
  for (const checkout of [collecting, changing]) await prepare(await checkout.place([seller.item]))
  await runJobs(backend)
  await changing.place([{ ...seller.item, quantity: 2 }])
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  // The first order stays although it is unpaid. The second was replaced by the changed cart, and
  // that replacement lapsed after half an hour, since no store had taken it up. Only the first
  // still holds a unit.
  expect(await seller.orders()).toMatchObject([
    { order_status: 'processing', payment_status: 'pending' },
    { order_status: 'cancelled', payment_status: 'pending' },
    { order_status: 'cancelled', payment_status: 'pending' },
  ])
  expect(await seller.stock()).toBe(4)
  const subjects = async ({ mails }: typeof collecting) => (await mails()).map(({ subject }) => subject)
  expect(await subjects(collecting)).toEqual([expect.stringMatching('is being prepared')])
  expect((await collecting.mails())[0]?.text).toContain('order the same again): KES 1,000')
  expect(await subjects(changing)).toEqual([
    expect.stringMatching('is being prepared'),
    expect.stringMatching('has been cancelled'),
  ])
  // The store hears that the order it was preparing is cancelled, but not of the replacement, of
  // which it never knew.
  const cancelled = (await seller.orders()).filter(({ order_status }) => order_status === 'cancelled')
  expect(
    cancelled.map(({ order_number }) =>
      backend.mails.some(({ subject }) => subject.startsWith(`Order cancelled: ${order_number}`)),
    ),
  ).toEqual([true, false])
})

test('an order that its store prepares is not cancelled by what its shopper orders elsewhere', async () => {
  const [seller, other] = [await openSeller(), await openSeller()]
  const token = await addProfile()
  const { orders } = await openCheckout(token).place([seller.item])
  await seller.change(orders[0].id, { order_status: 'processing' }).throwOnError()
  // The account is the same but the browser and the store are others. This purchase must leave the
  // first order alone, as replacing is meant for the goods of one store.
  await openCheckout(token).place([other.item])
  expect(await seller.orders()).toMatchObject([{ order_status: 'processing' }])
  expect(await seller.stock()).toBe(4)
})

test.each([
  ['processing', 'order the same again): KES 1,000'],
  ['shipped', 'order the same again in the same browser, within 24 hours of your order): KES 1,000'],
])(
  'who hears that an order is %s but unpaid, and pays later, pays for that one and buys no second',
  async (order_status, due) => {
    const [seller, checkout] = [await openSeller(1000, 1), openCheckout()]
    const { orders } = await checkout.place([seller.item])
    await seller.change(orders[0].id, { order_status }).throwOnError()
    await moveClock(backend, '3 hours')
    await runJobs(backend)
    expect((await checkout.mails())[0]?.text).toContain(due)
    // Placing the same cart again must pay the existing order. With a stock of 1 a second order
    // would not even be possible, and the final 0 shows that nothing more was taken.
    expect((await checkout.pay(await checkout.place([seller.item]))).orders).toMatchObject(orders)
    expect(await seller.orders()).toMatchObject([{ order_status, payment_status: 'paid' }])
    expect(await seller.stock()).toBe(0)
  },
)

test.each([
  ['corrects their address', '31 minutes', false],
  ['adds something', '31 minutes', true],
  ['comes back days later', '3 days', false],
])('who %s for the last one, which their store has set aside, still gets it', async (_, time, isAdding) => {
  // With a single unit in stock, the corrected order can only succeed by taking over the unit that
  // the first one holds.
  const [seller, other, checkout] = [await openSeller(1000, 1), await openSeller(), openCheckout()]
  const { orders } = await checkout.place([seller.item])
  await seller.change(orders[0].id, { order_status: 'confirmed' }).throwOnError()
  await moveClock(backend, time)
  await runJobs(backend)
  const contact = { ...checkout.contact, phone: '0722 999 999' }
  // The replacement carries the new phone number, and it is the one that gets paid. The first
  // order ends as cancelled, whether half an hour or three days have passed.
  const corrected = await checkout.place([seller.item, ...(isAdding ? [other.item] : [])], { contact })
  await checkout.pay(corrected)
  expect(await seller.orders()).toMatchObject([
    { order_status: 'cancelled', payment_status: 'pending' },
    { order_status: 'confirmed', payment_status: 'paid', customer_phone: '0722 999 999' },
  ])
  expect(await seller.stock()).toBe(0)
})

test('what a marketplace’s store has set aside is for sale again after a day, unless it was paid after all', async () => {
  const [seller, checkout, late] = [await openSeller(1000, 2), openCheckout(), openCheckout()]
  const placed = [await checkout.place([seller.item]), await late.place([seller.item])]
  for (const { orders } of placed)
    await seller.change(orders[0].id, { order_status: 'confirmed' }).throwOnError()
  // This is ten minutes short of a day, so both orders are still set aside. The clock then passes
  // the full day with the 11 minutes below.
  await moveClock(backend, '1430 minutes')
  await runJobs(backend)
  // Approved on the phone long ago, while the other shopper's payment window is open again.
  paid.set(placed[1].reference, { amount: 100_000, currency: 'KES' })
  // Placing the cart again opens the payment window anew. That protects this order when the day
  // ends, so the stock is still 0 afterwards, and only the next half hour cancels it.
  await checkout.place([seller.item])
  await moveClock(backend, '11 minutes')
  await runJobs(backend)
  expect(await seller.stock()).toBe(0)
  await moveClock(backend, '31 minutes')
  expect((await checkout.mails()).map(({ subject }) => subject)).toEqual([
    expect.stringMatching('is confirmed'),
    expect.stringMatching('has been cancelled'),
  ])
  expect(await seller.orders()).toMatchObject([
    { order_status: 'cancelled', payment_status: 'pending' },
    { order_status: 'confirmed', payment_status: 'paid' },
  ])
  expect(await seller.stock()).toBe(1)
})

test.each(['20 hours', '8 days'])(
  'an unpaid order that a marketplace’s store reopens after %s is kept for a day, and no longer',
  async (time) => {
    // The order lapses first and is then reopened by its store after a further 20 hours or 8 days.
    // The day must count from the reopening, not from when the order was placed.
    const [seller, checkout] = [await openSeller(), openCheckout()]
    const { orders } = await checkout.place([seller.item])
    await moveClock(backend, '25 hours')
    await runJobs(backend)
    await moveClock(backend, time)
    await runJobs(backend)
    await seller.change(orders[0].id, { order_status: 'confirmed' }).throwOnError()
    // The waits add up: after 23 hours the order still stands, after 25 it is cancelled.
    for (const [wait, order_status] of [
      ['23 hours', 'confirmed'],
      ['2 hours', 'cancelled'],
    ] as const) {
      await moveClock(backend, wait)
      await runJobs(backend)
      expect(await seller.orders()).toMatchObject([{ order_status }])
    }
  },
)

test('a shopper of a marketplace gets the last one, which their store has set aside, on another device too', async () => {
  const seller = await openSeller(1000, 1)
  const token = await addProfile()
  const { orders } = await openCheckout(token).place([seller.item])
  await seller.change(orders[0].id, { order_status: 'confirmed' }).throwOnError()
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  // A new key with the same account. Only the account connects this device with the order that the
  // store has set aside, and paying here replaces it.
  const laptop = openCheckout(token)
  await laptop.pay(await laptop.place([seller.item]))
  expect(await seller.orders()).toMatchObject([
    { order_status: 'cancelled', payment_status: 'pending' },
    { order_status: 'confirmed', payment_status: 'paid' },
  ])
  expect(await seller.stock()).toBe(0)
})

test('who corrects their address and pays on delivery keeps the order that their store has confirmed', async () => {
  await sql(`update deployment_config set mode = 'standard'`)
  const [seller, checkout] = [await openSeller(), openCheckout()]
  const { orders } = await checkout.place([seller.item])
  await seller.change(orders[0].id, { order_status: 'confirmed' }).throwOnError()
  // The new order takes over the confirmation of the one it replaces. If it started as an ordinary
  // unpaid order, the half hour below would cancel it.
  await checkout.place([seller.item], { contact: { ...checkout.contact, phone: '0722 999 999' } })
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  expect(await seller.orders()).toMatchObject([
    { order_status: 'cancelled' },
    { order_status: 'confirmed', payment_status: 'pending', customer_phone: '0722 999 999' },
  ])
  expect(await seller.stock()).toBe(4)
  expect((await checkout.mails()).at(-1)?.subject).toMatch('is confirmed')
})

test('a confirmed order whose shopper changes it again and again writes to ten other addresses a day at most', async () => {
  await sql(`update deployment_config set mode = 'standard'`)
  const [seller, checkout] = [await openSeller(), openCheckout()]
  const { orders } = await checkout.place([seller.item])
  await seller.change(orders[0].id, { order_status: 'confirmed' }).throwOnError()
  const changeTo = (email: string) =>
    checkout.place([seller.item], { contact: { ...checkout.contact, email } })
  // Each change makes a new confirmed order that mails another address. The tenth is still allowed
  // and the eleventh refused, so a confirmed order can't be used to write to any number of people.
  for (let change = 1; change <= 10; change++) await changeTo(`stranger-${change}@buyer.test`)
  expect((await changeTo('stranger-11@buyer.test')).message).toMatch('contact the store')
  await runJobs(backend)
  expect(backend.mails.filter(({ to }) => to === 'stranger-11@buyer.test')).toEqual([])
  // The last change stands.
  expect((await seller.orders()).at(-1)).toMatchObject({
    order_status: 'confirmed',
    customer_email: 'stranger-10@buyer.test',
  })
})

test('what a store has set aside is replaced neither by another account in that browser nor once it is paid', async () => {
  const [seller, other] = [await openSeller(1000, 2), await openSeller()]
  const [ada, ben] = [await addShopper(backend), await addShopper(backend)]
  for (const { token } of [ada, ben])
    await backend.client(token).rpc('get_or_create_shopper_profile').throwOnError()
  const checkout = openCheckout(ada.token)
  const { orders, reference, amount_minor } = await checkout.place([seller.item])
  await seller.change(orders[0].id, { order_status: 'confirmed' }).throwOnError()
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  const twoOf = [{ ...seller.item, quantity: 2 }, other.item]
  // The key is the first shopper's, the account another's. One of the two units stays reserved for
  // the first account, so this person can have only one.
  expect((await openCheckout(ben.token, checkout.key).place(twoOf)).message).toMatch('Only 1 of')
  await openCheckout(ben.token, checkout.key).place([seller.item])
  // The confirmed order is still there beside the new one, which proves that the second account
  // has not replaced it.
  expect(await seller.orders()).toMatchObject([{ order_status: 'confirmed' }, { order_status: 'pending' }])

  // Approved on the phone after the hold had ended, and not heard of yet.
  paid.set(reference, { amount: amount_minor, currency: 'KES' })
  // The payment is discovered while the changed cart is being placed. The order is then marked as
  // paid and kept, and the shopper is told instead of being charged again.
  expect((await checkout.place([seller.item, other.item])).code).toBe('already_paid')
  expect(await seller.orders()).toMatchObject([{ payment_status: 'paid' }, { payment_status: 'pending' }])
})

test('who has received an order, and pays the store for it, can order the same again on the next day', async () => {
  const [seller, checkout] = [await openSeller(), openCheckout()]
  const { orders } = await checkout.place([seller.item])
  await seller.change(orders[0].id, { order_status: 'delivered' }).throwOnError()
  await moveClock(backend, '16 hours')
  await runJobs(backend)
  // The delivered order is finished even though it is unpaid here. The same cart must therefore
  // make a new order and not pay the old one.
  await checkout.pay(await checkout.place([seller.item]))
  expect(await seller.orders()).toMatchObject([
    { order_status: 'delivered', payment_status: 'pending' },
    { order_status: 'confirmed', payment_status: 'paid' },
  ])
})

test('goods of a lapsed order that its store reopens are not sold to others', async () => {
  const [seller, checkout] = [await openSeller(1000, 1), openCheckout()]
  const { orders } = await checkout.place([seller.item])
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  const reopen = () => seller.change(orders[0].id, { order_status: 'confirmed' })
  // The last unit now belongs to someone else, so reopening fails for lack of stock. Once that
  // hold is released the order can be reopened, and then the item is out of stock for others.
  const other = await openCheckout().place([seller.item])
  expect((await reopen()).error?.message).toContain('insufficient_stock')
  await sql(
    'select app.release_checkout(checkout_id) from app.checkout_payments where reference = $1',
    other.reference,
  )
  await reopen().throwOnError()
  expect((await openCheckout().place([seller.item])).message).toContain('out of stock')
  // The shopper can still pay for it.
  expect((await checkout.pay(await checkout.place([seller.item]))).orders).toMatchObject(orders)
})

test('an order that was paid while the processor could not be asked is confirmed within an hour of its return', async () => {
  const [seller, checkout] = [await openSeller(), openCheckout()]
  const { reference } = await checkout.place([seller.item])
  paid.set(reference, { amount: 100_000, currency: 'KES' })
  // Without a key the backend can't ask about payments. For four hours the jobs run in vain, and
  // the order must stay pending, because cancelling it could discard one that was paid.
  backend.settings.platformPaystackSecretKey = null
  vi.spyOn(console, 'error').mockImplementation(() => {})
  for (let minutes = 0; minutes < 240; minutes += 10) {
    await moveClock(backend, '10 minutes')
    await runJobs(backend, { mayFail: true })
  }
  expect(await seller.orders()).toMatchObject([{ order_status: 'pending' }])
  backend.settings.platformPaystackSecretKey = 'sk_test_1'
  // The hour is the promise that is tested: however long the failure lasted, the next question may
  // not come later than that.
  await moveClock(backend, '61 minutes')
  await runJobs(backend)
  expect(await seller.orders()).toMatchObject([{ order_status: 'confirmed', payment_status: 'paid' }])
})

test('a store hears of a declined payment once its order lapses, unless the shopper tries again and pays', async () => {
  const seller = await openSeller()
  const [declined, recovered, abandoned] = [openCheckout(), openCheckout(), openCheckout()]
  const placed = await declined.place([seller.item])
  // A declined payment doesn't close the checkout. The second shopper shows this by paying for the
  // same reference on the next try.
  expect((await declined.pay(placed, { status: 'failed' })).code).toBe('not_paid')
  const retried = await recovered.place([seller.item])
  expect((await recovered.pay(retried, { status: 'failed' })).code).toBe('not_paid')
  expect((await recovered.pay(retried)).orders).toHaveLength(1)
  await abandoned.place([seller.item])
  // The alerts are read from the log by store. At first there are none, since a shopper may still
  // try again. The second pass of the loop shows that a day later the same order isn't reported
  // once more.
  const alerts = () =>
    sql(
      `select record_id from transactional_notification_logs where store_id = $1 and trigger_key = 'payment_failed'`,
      seller.id,
    )
  expect(await alerts()).toEqual([])
  for (const wait of ['31 minutes', '1 day']) {
    await moveClock(backend, wait)
    await runJobs(backend)
    expect(await alerts()).toEqual([{ record_id: placed.orders[0].id }])
    // The two unpaid orders have returned their units, so only the paid one is missing from the 5.
    expect(await seller.stock()).toBe(4)
  }
  expect(await seller.orders()).toMatchObject([
    { order_status: 'cancelled', payment_status: 'failed' },
    { order_status: 'confirmed', payment_status: 'paid' },
    { order_status: 'cancelled', payment_status: 'pending' },
  ])
})

test('analytics credit a pricing rule with what was sold under it', async () => {
  const seller = await openSeller()
  const rule = await value(
    `insert into pricing_rules (store_id, name, rule_type, discount_value, applies_to)
     values ($1, 'Autumn', 'percentage', 10, 'all') returning id`,
    seller.id,
  )
  const buy = async (quantity: number) => {
    const checkout = openCheckout()
    await checkout.pay(await checkout.place([{ ...seller.item, quantity }]))
  }
  await buy(2)
  // The rule is switched off between the purchases. Two units at 10 percent off earn 1800 under
  // it, and the later one at 1000 counts only for the product, which comes to 2800.
  await sql('update pricing_rules set is_active = false where id = $1', rule)
  await buy(1)
  await sql('select app.roll_up_orders($1, 0, 31)', seller.id)
  const period = { p_store_id: seller.id, p_from: '2000-01-01', p_to: '2100-01-01' }
  const { data } = await backend.client(seller.token).rpc('get_store_analytics', period).throwOnError()
  const ranked = (dimension: string) => data?.ranked.filter((row) => row.dimension === dimension)
  expect(ranked('pricing_rule')).toMatchObject([{ key: rule, label: 'Autumn', orders: 1, revenue: 1800 }])
  expect(ranked('product')).toMatchObject([{ orders: 2, revenue: 2800 }])
})

test('what a shopper buys after all, or pays the store for, does not stay abandoned', async () => {
  await sql(`update deployment_config set mode = 'standard'`)
  const seller = await openSeller()
  const abandoned = async () => {
    const merchant = backend.client(seller.token)
    return (await merchant.rpc('list_abandoned_checkouts', { p_store_id: seller.id })).data?.length
  }
  const checkout = openCheckout()
  await checkout.place([seller.item])
  await openCheckout().place([seller.item])
  // The second order is marked as paid directly in the table, as when a shopper pays the store
  // itself. It must not count as abandoned, so one remains, until that shopper buys after all.
  await sql(`update online_orders set payment_status = 'paid' where id = $1`, (await seller.orders())[1]?.id)
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  expect(await abandoned()).toBe(1)
  await checkout.pay(await checkout.place([seller.item]))
  expect(await abandoned()).toBe(0)
})

test.each([
  [
    `online_store_status = 'closed', closure_message = 'Back on Monday'`,
    /closed and not accepting orders. Back on Monday$/,
  ],
  ['online_store_enabled = false', /unavailable/],
  [`marketplace_status = 'suspended'`, /available/],
  ['is_active = false', /no longer available/],
  [`currency = 'USD'`, /KES/],
  ['min_delivery_amount = 1001', /from KES 1001/],
  ['latitude = -4', /Outside the delivery area/],
])('a store with %s refuses the whole checkout', async (change, message) => {
  const [fine, refusing] = [await openSeller(), await openSeller()]
  // The change comes from the table above and is put into the statement as it stands. The other
  // store has no fault, and its empty list and full stock show that a checkout is placed as a
  // whole or not at all.
  await sql(`update stores set ${change} where id = $1`, refusing.id)
  expect((await openCheckout().place([fine.item, refusing.item], deliveredTo(-1.29))).message).toMatch(
    message,
  )
  expect([await fine.orders(), await fine.stock()]).toEqual([[], 5])
})

test('a payment that comes in after its store was suspended goes back, since nobody would ship the order', async () => {
  const seller = await openSeller()
  const checkout = openCheckout()
  const placed = await checkout.place([seller.item])
  // The order was valid when it was placed, so the check has to be made again at the payment. The
  // money goes back, and no split for the store may arise.
  await sql(`update stores set is_active = false, marketplace_status = 'suspended' where id = $1`, seller.id)
  expect((await checkout.pay(placed)).message).toMatch(/being refunded/)
  await runJobs(backend)
  expect(refunded).toContainEqual({ transaction: placed.reference })
  expect(await seller.split()).toBeUndefined()
})

test('an order can be scheduled for a time at which the store is open, as far ahead as it allows', async () => {
  const [seller, other] = [await openSeller(), await openSeller()]
  await sql(
    'update stores set allow_order_scheduling = true, max_advance_order_days = 3 where id = $1',
    seller.id,
  )
  await sql(
    `insert into store_operating_hours (store_id, day_of_week, slot_number, open_time, close_time, is_closed)
     select $1, day, 1, '09:00', '17:00', false from generate_series(0, 6) day`,
    seller.id,
  )
  // Builds the time from the date in the store's own zone, so the result does not depend on the
  // zone or the hour in which the test runs.
  const local = (days: number, time: string) =>
    value(
      `select to_char((app.now() at time zone app.store_time_zone($1))::date + $2::integer, 'YYYY-MM-DD') || $3`,
      seller.id,
      days,
      `T${time}`,
    )
  const place = async (items: object[], days: number, time: string) =>
    (await openCheckout().place(items, { scheduled_for: await local(days, time) })).message
  const refused = /not available at the time you chose/
  // Four refusals: after closing at 17:00, beyond the three days allowed, in the past, and
  // together with a store that takes no scheduled orders.
  expect(await place([seller.item], 2, '18:00')).toMatch(refused)
  expect(await place([seller.item], 4, '10:00')).toMatch(refused)
  expect(await place([seller.item], -1, '10:00')).toMatch(refused)
  expect(await place([seller.item, other.item], 3, '10:00')).toMatch(refused)
  const checkout = openCheckout()
  await checkout.pay(await checkout.place([seller.item], { scheduled_for: await local(3, '10:00') }))
  expect(await seller.orders()).toMatchObject([{ estimated_delivery: expect.stringMatching(/10:00 AM$/) }])
  expect((await checkout.mails())[0]?.text).toMatch(/Expected: .* 10:00 AM$/m)
})

test.each([null, 'sk_live_1', 'sk_test_mistyped'])(
  'nothing is placed with the secret key %s',
  async (key) => {
    const seller = await openSeller()
    backend.settings.platformPaystackSecretKey = key
    // A missing key, a live one and one that the processor rejects all stop the checkout before an
    // order or a hold exists.
    expect((await openCheckout().place([seller.item])).code).toBe('not_configured')
    expect(await seller.orders()).toEqual([])
  },
)

test('operators are told once a day that the processor refuses the platform’s key', async () => {
  const operator = await addOperator(backend, ['money_movement'])
  const seller = await openSeller()
  backend.settings.platformPaystackSecretKey = 'sk_test_mistyped'
  // Both attempts fail for the same reason, and operators get one mail about it, not one for each
  // shopper.
  for (const _ of ['first', 'second']) await openCheckout().place([seller.item])
  await runJobs(backend)
  expect(backend.mails.filter(({ to }) => to === operator.email)).toMatchObject([
    { subject: 'Nobody can pay in the storefront' },
  ])
})

test.each(['down', 'busy', 'hang'] as const)(
  'an order is soon placed with a key that the processor can’t be asked about: %s',
  async (failure) => {
    const seller = await openSeller()
    // Each case has a key of its own, so that nothing learnt about the key of another case can
    // help it.
    backend.settings.platformPaystackSecretKey = `sk_test_${failure}`
    paystack.failNext(failure)
    const start = performance.now()
    expect((await openCheckout().place([seller.item])).reference).toBeTruthy()
    // The order must not wait for the full timeout. When the processor gives no answer about the
    // key, the checkout goes ahead after less than half of it.
    expect(performance.now() - start).toBeLessThan(backend.settings.outboundTimeoutMs / 2)
  },
)

test('a forged price, status, amount or reference pays nothing', async () => {
  const seller = await openSeller()
  const [checkout, other] = [openCheckout(), openCheckout()]
  // Prices come from the database. A field that the request does not know is refused and not
  // silently ignored, and the same holds for a status in the next line.
  expect((await checkout.place([{ ...seller.item, unit_price: 1 }])).code).toBe('invalid_request')
  expect((await checkout.place([seller.item], { payment_status: 'paid' })).code).toBe('invalid_request')
  // The processor reports that 40,000 were paid of 100,000 requested. Looking only at the
  // requested amount would count this order as paid.
  const inPart = { amount: 40_000, requested_amount: 100_000 }
  for (const instead of [{ amount: 100 }, inPart, { currency: 'NGN' }]) {
    expect((await checkout.pay(await checkout.place([seller.item]), instead)).code).toBe('payment_returned')
  }
  const others = await other.place([seller.item])
  await other.pay(others)
  // The reference is real and paid, but belongs to another checkout, so it can't be used to settle
  // this one.
  expect((await checkout.confirm(others.reference)).code).toBe('not_found')
  const [order] = await seller.orders()
  const claim = {
    p_store_id: seller.id,
    p_order_id: order?.id ?? null,
    p_changes: { payment_status: 'paid' },
  }
  // In a marketplace the store can't declare an order paid either: the database denies it the
  // permission.
  expect((await backend.client(seller.token).rpc('update_online_order', claim)).error?.code).toBe('42501')
  expect((await seller.orders())[0]?.payment_status).toBe('pending')
})

test('an order is paid where the processor adds its fee to what the shopper pays', async () => {
  const seller = await openSeller()
  const checkout = openCheckout()
  // The shopper paid 103,000 because the fee was added. The requested 100,000 still match the
  // order, so this is not taken for a wrong amount.
  const withFee = { amount: 103_000, requested_amount: 100_000 }
  expect(await checkout.pay(await checkout.place([seller.item]), withFee)).toMatchObject({ is_paid: true })
})

test('whoever pays for an order that a restored backup lacks is told not to pay again', async () => {
  const seller = await openSeller()
  const checkout = openCheckout()
  const placed = await checkout.place([seller.item])
  // Only the record of the payment is removed, as if the backup were older than it. An unpaid
  // reference is then merely unknown, whereas a paid one must yield `order_lost` with the
  // reference to quote.
  await sql('delete from app.checkout_payments where reference = $1', placed.reference)
  expect((await checkout.confirm(placed.reference)).code).toBe('not_found')
  expect(await checkout.pay(placed)).toMatchObject({
    code: 'order_lost',
    message: expect.stringContaining(placed.reference),
  })
})

test('of two shoppers who want the last unit one gets it', async () => {
  const seller = await openSeller(1000, 1)
  const answers = await Promise.all([1, 2].map(() => openCheckout().place([seller.item])))
  // Either of the two may win, so the answers are sorted before they are compared.
  expect(answers.map((answer) => answer.message ?? 'placed').sort()).toEqual([
    'Kikoi is out of stock.',
    'placed',
  ])
  expect(await seller.stock()).toBe(0)
})

test('a shopper reads their own orders only, and their first order fills their profile', async () => {
  const seller = await openSeller()
  const signUp = async () => {
    const email = `${randomUUID()}@buyer.test`
    const user = await value(`insert into users (email, name) values ($1, 'Shopper') returning id`, email)
    const id = await value(
      `insert into marketplace_customers (user_id, email, full_name) values ($1, $2, 'Shopper') returning id`,
      user,
      email,
    )
    return { id, token: await sessionToken(backend, String(user)) }
  }
  const [buyer, stranger] = [await signUp(), await signUp()]
  const checkout = openCheckout(buyer.token)
  const placed = await checkout.place([seller.item])
  // Reads orders as the owner of the given token. Depending on the arguments, it names a customer
  // or filters by order number or mail.
  const read = (token: string | undefined, asked: object) =>
    backend.client(token).rpc('get_shopper_orders', asked)
  expect((await read(buyer.token, {})).data).toMatchObject([{ awaits_payment: true }])
  const { orders, email } = await checkout.pay(placed)
  // Adds two notes and shows only `Packed` to the customer. The other is internal and must not
  // appear in what the shopper reads.
  await sql(
    `insert into order_status_notes (store_id, order_id, body, is_customer_visible)
     select store_id, id, note, note = 'Packed' from online_orders, unnest(array['Packed', 'Ask for the gate code']) note
     where order_number = $1`,
    orders[0].order_number,
  )
  expect((await read(buyer.token, { p_customer_id: buyer.id })).data).toMatchObject([
    {
      store_name: 'Duka',
      awaits_payment: false,
      items: [{ variant_id: seller.item.variant_id, unit_price: 1000 }],
      store_notes: [{ body: 'Packed' }],
    },
  ])
  // Naming somebody else's customer id is denied. Filtering by their order number or mail is
  // allowed, but finds nothing.
  expect((await read(stranger.token, { p_customer_id: buyer.id })).error?.code).toBe('42501')
  for (const p_filters of [{ orderNumber: orders[0].order_number }, { email }]) {
    expect((await read(stranger.token, { p_filters })).data).toEqual([])
  }
  expect((await read(undefined, {})).error).not.toBeNull()
  expect(
    await sql(
      `select total_orders, total_spent::int, address_line1 from marketplace_customers c
       join marketplace_customer_addresses a on a.customer_id = c.id where c.id = $1`,
      buyer.id,
    ),
  ).toEqual([{ total_orders: 1, total_spent: 1000, address_line1: '1 Moi Ave' }])

  const refund = async () => (await read(buyer.token, {})).data?.[0]
  await sql(`select app.move_order(id, null, 'refunded') from online_orders where store_id = $1`, seller.id)
  // Refunded and sent are two steps. The sum stands as still to be sent until it is noted that the
  // refund went out.
  expect(await refund()).toMatchObject({ refunded_amount: 1000, refund_to_send: 1000 })
  await sql('select app.note_refund_sent(id, true) from refunds where store_id = $1', seller.id)
  expect(await refund()).toMatchObject({ refunded_amount: 1000, refund_to_send: 0 })

  const told = `select c.email from transactional_notification_logs n join customers c on c.id::text = n.record_id
    where n.store_id = $1 and n.trigger_key = 'new_customer'`
  expect(await sql(told, seller.id)).toEqual([{ email }])
})

test('the last units stay in the cart of the shopper who holds them, after signing in and on another device', async () => {
  const seller = await openSeller(1000, 3)
  // The seller's own token serves here as the shopper's account. The product comes from the other
  // store.
  const { token } = await openSeller()
  const shopper = backend.client(token)
  const product = await value('select product_id from product_variants where id = $1', seller.item.variant_id)
  const addToCart = () =>
    shopper.rpc('add_to_cart', {
      p_product_id: String(product),
      p_variant_id: String(seller.item.variant_id),
      p_quantity: 3,
      p_session_id: 'tab',
    })
  const asGuest = openCheckout()
  // The guest holds all three units, so the account finds the item sold out, although it is the
  // same person.
  await asGuest.place([{ ...seller.item, quantity: 3 }])
  expect((await addToCart()).error?.message).toBe('Product is out of stock')
  // After signing in, the browser hands over the key of its checkout. The hold then counts as the
  // account's own and the item can be put in the cart. The guest's order itself does not appear
  // among the account's orders.
  await shopper.rpc('keep_checkout_hold', { p_key: asGuest.key }).throwOnError()
  await addToCart().throwOnError()
  const { data: lines } = await shopper.rpc('get_shopper_cart').throwOnError()
  expect(lines).toMatchObject([{ quantity: 3, product: { in_stock: true } }])
  expect((await shopper.rpc('get_shopper_orders', {})).data).toEqual([])

  await shopper.rpc('set_cart_quantity', { p_line_id: lines[0]?.id ?? '', p_quantity: 2 }).throwOnError()
  // This checkout has a new key and only the account in common. It replaces the earlier order, so
  // the stock is 3 − 2 = 1 and not short of units that are held twice.
  await openCheckout(token).place([{ ...seller.item, quantity: 2 }])
  expect(await seller.orders()).toMatchObject([{ order_status: 'cancelled' }, { order_status: 'pending' }])
  expect(await seller.stock()).toBe(1)
})

test('a changed cart is not charged before the shopper hears that their earlier payment went through', async () => {
  const seller = await openSeller()
  const checkout = openCheckout()
  paid.set((await checkout.place([seller.item])).reference, { amount: 100000, currency: 'KES' })
  // The cart differs from what was paid, so answering with the paid order would mislead the
  // shopper, and charging at once would surprise them. They get `already_paid` first.
  expect((await checkout.place([{ ...seller.item, quantity: 2 }])).code).toBe('already_paid')
  expect(await seller.orders()).toMatchObject([{ payment_status: 'paid' }])
})

test('what was paid behind the browser’s back is neither sold again unasked nor confirmed as a new order', async () => {
  const [seller, other] = [await openSeller(), await openSeller()]
  const checkout = openCheckout()
  paid.set((await checkout.place([seller.item])).reference, { amount: 100000, currency: 'KES' })
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  // Shortly after the payment, the same cart is taken for the same purchase and answered with it.
  // A larger cart is not. Two hours later even the same cart gets the notice, since it may well be
  // a new wish.
  expect((await checkout.place([seller.item])).is_paid).toBe(true)
  expect((await checkout.place([seller.item, other.item])).code).toBe('already_paid')
  await moveClock(backend, '2 hours')
  expect((await checkout.place([seller.item])).code).toBe('already_paid')
  expect(await seller.orders()).toHaveLength(1)
  // This item was not in the paid order, so it is sold without any notice.
  expect((await checkout.place([other.item])).is_paid).toBe(false)
})

async function runLater() {
  // Longer than the half hour after which unpaid orders lapse and payments that no browser
  // reported have been found.
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
}

/** Pays without the browser's hearing of it, which a job does half an hour later. */
async function payUnheard(checkout: ReturnType<typeof openCheckout>, items: object[]) {
  const placed = await checkout.place(items)
  paid.set(placed.reference, { amount: placed.amount_minor, currency: 'KES' })
  await runLater()
  return placed
}

test.each<Record<string, string>>([{ order_status: 'cancelled' }, { payment_status: 'refunded' }])(
  'an order that was paid behind the browser’s back and is %o since is not confirmed, but can be placed again',
  async (p_changes) => {
    const [seller, other] = [await openSeller(), await openSeller()]
    const [alone, together] = [openCheckout(), openCheckout()]
    const change = (p_order_id: string) =>
      backend
        .client(seller.token)
        .rpc('update_online_order', { p_store_id: seller.id, p_order_id, p_changes })
        .throwOnError()
    const { orders, reference } = await payUnheard(alone, [seller.item])
    await change(orders[0].id)
    // The store has withdrawn the order since, so the browser must not show its old payment as a
    // success.
    expect((await alone.confirm(reference)).code).toBe('payment_returned')
    const again = await alone.place([seller.item])
    expect(again.is_paid).toBe(false)
    expect((await alone.pay(again)).orders).toHaveLength(1)
    expect(await seller.orders()).toMatchObject([{ id: orders[0].id }, { payment_status: 'paid' }])

    const items = [seller.item, other.item]
    const both = await payUnheard(together, items)
    await change(both.orders[0].id)
    // Of the two orders only the second is still valid, and only that one is confirmed.
    expect((await together.confirm(both.reference)).orders).toMatchObject([both.orders[1]])
    // The item of the cancelled order gets another name, so that the message can be checked to
    // mention only the order that still stands.
    await sql(
      `update online_order_items set product_name = 'Cancelled Kikoi' where order_id = $1`,
      both.orders[0].id,
    )
    expect(await together.place(items)).toMatchObject({
      code: 'already_paid',
      message: expect.stringContaining('payment for Kikoi went through'),
    })
    // The first store's order is cancelled, so its item alone can be bought again without a
    // notice.
    expect((await together.place([seller.item])).is_paid).toBe(false)
  },
)

async function addToCart(token: string, { item }: Awaited<ReturnType<typeof openSeller>>) {
  const p_product_id = String(
    await value('select product_id from product_variants where id = $1', item.variant_id),
  )
  const line = { p_product_id, p_variant_id: String(item.variant_id), p_quantity: 1, p_session_id: 'tab' }
  await backend.client(token).rpc('add_to_cart', line).throwOnError()
}

/** A shopper's account with one item in its cart. */
async function openBag() {
  const [seller, { token }] = [await openSeller(), await addShopper(backend)]
  await addToCart(token, seller)
  return { seller, token }
}

test.each([true, false])(
  'what was paid on a phone (found by then: %s) is sold again on another device only after a word',
  async (isFound) => {
    const { seller, token } = await openBag()
    const { reference, amount_minor } = await openCheckout(token).place([seller.item])
    paid.set(reference, { amount: amount_minor, currency: 'KES' })
    // In one case the job has found the payment beforehand. In the other, placing the order on the
    // second device has to find it.
    if (isFound) await runLater()
    // Signing in moves what was put into a guest's bag there into the account's.
    await addToCart(token, seller)
    const laptop = openCheckout(token)
    // The first answer is lost.
    for (const _ of [1, 2])
      expect(await laptop.place([seller.item])).toMatchObject({
        code: 'already_paid',
        message: expect.stringContaining('payment for Kikoi went through'),
      })
    // Only `is_told` set by the page counts as heard. That the server has answered is not enough,
    // because the answer may have been lost on the way, which is why the two attempts above get
    // the same notice. After this one the purchase is open and needs no more telling.
    expect((await laptop.place([seller.item], {}, true)).is_paid).toBe(false)
    expect((await laptop.place([seller.item])).is_paid).toBe(false)
  },
)

test.each([
  ['signed in', false],
  ['signed in', true],
  ['a guest', false],
  ['a guest', true],
])(
  'what a shopper (%s, lapsed: %s) has paid to the store itself is sold again only after a word',
  async (who, isLapsed) => {
    await sql(`update deployment_config set mode = 'standard'`)
    const { seller, token } = await openBag()
    const openDevice = () => openCheckout(who === 'a guest' ? undefined : token)
    const phone = openDevice()
    const { orders } = await phone.place([seller.item])
    // The store marks the order as paid in cash, so the processor knows of no payment. The notice
    // has to rest on the order itself.
    await seller.change(orders[0].id, { payment_status: 'paid', payment_method: 'cash' }).throwOnError()
    if (isLapsed) await runLater()
    // A guest is recognised only by the browser's key, so just the phone is tested. With an
    // account the notice must appear on another device as well.
    for (const device of who === 'a guest' ? [phone] : [phone, openDevice()])
      expect((await device.place([seller.item])).code).toBe('already_paid')
    // The browser has dropped its key.
    expect((await openDevice().place([seller.item], {}, true)).is_paid).toBe(false)
  },
)

test('a page from before an update, which says nothing of what it has heard, can pay after one word', async () => {
  const { seller, token } = await openBag()
  const phone = openCheckout(token)
  await phone.pay(await phone.place([seller.item]))
  const openPage = openCheckout(token)
  // Null leaves the field out, as this page doesn't know it. For such a page the first answer has
  // to count as the word, or it could never get past the notice.
  expect((await openPage.place([seller.item], {}, null)).code).toBe('already_paid')
  expect((await openPage.place([seller.item], {}, null)).is_paid).toBe(false)
})

test.each([true, false])(
  'whoever orders the same on a device whose shopper has paid (found by then: %s) and signed out is not given that order',
  async (isFound) => {
    const { seller, token } = await openBag()
    const account = openCheckout(token)
    const { reference, amount_minor } = await account.place([seller.item])
    paid.set(reference, { amount: amount_minor, currency: 'KES' })
    if (isFound) await runLater()
    // The browser's key is the one that paid, but nobody is signed in. Whoever sits there now gets
    // the notice and not the order of the account.
    expect((await openCheckout(undefined, account.key).place([seller.item])).code).toBe('already_paid')
  },
)

test.each([true, false])(
  'a changed cart is sold on the device that paid (found by then: %s) after one word',
  async (isFound) => {
    const [seller, other] = [await openSeller(), await openSeller()]
    const { token } = await addShopper(backend)
    for (const one of [seller, other]) await addToCart(token, one)
    const phone = openCheckout(token)
    const { reference, amount_minor } = await phone.place([seller.item])
    paid.set(reference, { amount: amount_minor, currency: 'KES' })
    if (isFound) await runLater()
    const items = [seller.item, other.item]
    // The paid item is in the cart together with another one. The phone itself gets the notice,
    // and so its key alone does not let the changed cart through.
    expect((await phone.place(items)).code).toBe('already_paid')
    // The browser has dropped its key.
    expect((await openCheckout(token).place(items, {}, true)).is_paid).toBe(false)
  },
)

test('a cart that was paid behind the browser’s back, or without signing in, is not announced as abandoned', async () => {
  const [seller, other, third] = [await openSeller(), await openSeller(), await openSeller()]
  const { token, email } = await addShopper(backend)
  const shopper = backend.client(token)
  for (const one of [seller, other, third]) await addToCart(token, one)
  const guest = openCheckout()
  // The third item is bought without signing in, and only the mail address links the purchase to
  // the account.
  await guest.pay(await guest.place([third.item], { contact: { ...guest.contact, email } }))
  const placed = await openCheckout(token).place([seller.item])
  paid.set(placed.reference, { amount: placed.amount_minor, currency: 'KES' })
  await moveClock(backend, '1 day')
  await runJobs(backend)
  await runJobs(backend, { schedules: [announceAbandonedCarts] })
  // The recorder returns all events since it was last asked, also those of other tests. That is
  // why the checks name the stores and don't compare the whole list.
  const abandoned = (await takeEvents()).flatMap((event) =>
    event.type === 'cart.abandoned' ? event.store_id : [],
  )
  expect(abandoned).toContain(other.id)
  expect(abandoned).not.toContain(seller.id)
  expect(abandoned).not.toContain(third.id)
  const { data: lines } = await shopper.rpc('get_shopper_cart').throwOnError()
  // The paid item has left the cart. The one bought as a guest is still in it, although it is no
  // longer announced as abandoned.
  expect(lines?.map(({ variant_id }) => variant_id).sort()).toEqual(
    [other, third].map(({ item }) => item.variant_id).sort(),
  )
})

test('apps and automations hear of an order once it is paid or taken up, and nothing of payments that were only begun', async () => {
  const seller = await openSeller()
  // Takes the events off the recorder, so each call gives only what happened since the one before.
  // It keeps those of this store that concern orders or payments.
  const news = async () =>
    (await takeEvents()).flatMap(({ type, store_id, payload }) =>
      store_id === seller.id && /^(order|payment)/.test(type) ? `${type}: ${payload.payment_status}` : [],
    )
  const checkout = openCheckout()
  await checkout.place([seller.item])
  const placed = await checkout.place([{ ...seller.item, quantity: 2 }])
  // One unpaid order has been replaced by another, and neither is news to apps yet.
  expect(await news()).toEqual([])
  await checkout.pay(placed)
  expect(await news()).toEqual(['order.created: paid', 'order.paid: paid', 'order.updated: paid'])

  await openCheckout().place([seller.item])
  // The order lapses unheard, too, as nobody was ever told that it exists.
  await runLater()
  expect(await news()).toEqual([])
  const order = (await seller.orders()).at(-1)?.id ?? ''
  const moveTo = (order_status: string) => seller.change(order, { order_status }).throwOnError()
  // Its shopper called, and pays on delivery.
  await moveTo('confirmed')
  // The store takes up the lapsed order. For apps it begins at this moment, so `order.created` has
  // to come first, although the row is older.
  expect(await news()).toEqual(['order.created: pending', 'order.updated: pending'])
  for (const status of ['pending', 'confirmed', 'cancelled']) await moveTo(status)
  expect(await news()).toEqual([
    'order.updated: pending',
    'order.updated: pending',
    'order.cancelled: pending',
    'order.updated: pending',
  ])
})

test('one network address holds the stock of 200 lines at most, until its orders lapse', async () => {
  // The limit counts the holds of a network address, and all tests share one. Holds left by
  // earlier tests would use it up before this one begins.
  await sql('select app.release_checkout(id) from app.shop_checkouts')
  const seller = await openSeller(1000, 500)
  // Two orders of 100 lines each reach the limit of 200, so a single further line is refused.
  // After they have lapsed the stock is full again, and one more order leaves 499.
  for (const _ of [1, 2]) await openCheckout().place(Array(100).fill(seller.item))
  expect((await openCheckout().place([seller.item])).message).toMatch(/waiting for payment/)
  expect(await seller.stock()).toBe(300)
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  await openCheckout().place([seller.item])
  expect(await seller.stock()).toBe(499)
})

test('nor more than a thousand units', async () => {
  await sql('select app.release_checkout(id) from app.shop_checkouts')
  const seller = await openSeller(10, 5000)
  const place = (quantity: number) => openCheckout().place([{ ...seller.item, quantity }])
  // A single order is refused for its size alone. Below that the sum counts: 900 and 101 exceed a
  // thousand, while 900 and 100 reach it exactly and pass.
  expect((await place(5000)).message).toMatch(/1,000 units/)
  await place(900)
  expect((await place(101)).message).toMatch(/waiting for payment/)
  await place(100)
  expect(await seller.stock()).toBe(4000)
  // Gives the thousand units back, so that the following tests are not refused for them.
  await sql('select app.release_checkout(id) from app.shop_checkouts')
})

test('unpaid orders keep the last of an item from others for a few hours a day at most', async () => {
  await sql('select app.release_checkout(id) from app.shop_checkouts')
  await sql('delete from auth.attempts')
  const seller = await openSeller(1000, 2)
  const plenty = await openSeller(1000, 500)
  const lastOnes = { ...seller.item, quantity: 2 }
  // Declined twice, then an hour later once more.
  const checkout = openCheckout()
  // Repeating the same cart continues one order. Three attempts in a row must not count as three
  // holds.
  for (const _ of [1, 2, 3]) expect(await checkout.place([lastOnes])).toHaveProperty('reference')
  let hours = 0
  // Every 25 minutes the order is renewed just before it would lapse, which would keep the last
  // two units from others all day. The loop ends when the backend refuses, or after 24 hours,
  // which the upper bound below would report.
  while (hours < 24 && (await checkout.place([lastOnes, plenty.item])).reference) {
    await moveClock(backend, '25 minutes')
    await runJobs(backend)
    hours += 25 / 60
  }
  expect(hours).toBeGreaterThan(4)
  expect(hours).toBeLessThan(6)
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  // The stock is free again, as the next line shows, yet another guest from this address can't
  // hold the last units. Items with plenty of stock can still be ordered.
  expect((await openCheckout().place([lastOnes])).message).toMatch(/were not paid for/)
  expect(await seller.stock()).toBe(2)
  expect(await openCheckout().place([plenty.item])).toHaveProperty('reference')
  // Others on the same network can sign in, and there is enough for all once the shelf is full.
  const token = await addProfile()
  expect(await openCheckout(token).place([lastOnes])).toHaveProperty('reference')
  await sql('select app.release_checkout(id) from app.shop_checkouts')
  // With 50 in stock the two units are no longer the last ones, so the same guest order goes
  // through.
  await sql('update inventory_tracking set stock = 50 where variant_id = $1', seller.item.variant_id)
  expect(await openCheckout().place([lastOnes])).toHaveProperty('reference')
  await sql('select app.release_checkout(id) from app.shop_checkouts')
})

// Runs only against the database named in the environment, since the test needs two connections
// that wait for each other's locks.
test.runIf(process.env.TEST_DATABASE_URL)(
  'an order that replaces an unpaid one does not deadlock with one that lapses',
  async () => {
    const seller = await openSeller()
    const [replaced, lapsing] = [
      await openCheckout().place([seller.item]),
      await openCheckout().place([seller.item]),
    ]
    await sql(`update app.checkout_payments set created_at = created_at - interval '20 minutes'`)
    // Started within the transaction below but awaited after it. It waits for the lock on the
    // stock, which is released only when that transaction ends, so awaiting it inside would never
    // return.
    let lapse: Promise<unknown> | undefined
    await backend.database.transaction(async (placing) => {
      // A new order has locked the stock of its items.
      await placing.query('select from inventory_tracking where variant_id = $1 for update', [
        seller.item.variant_id,
      ])
      lapse = sql('select app.release_checkout($1)', lapsing.id)
      // Goes on only when some lock is really being waited for. Without this the two releases
      // could run one after the other, and the test would pass without testing anything.
      await vi.waitUntil(() => value('select exists (select from pg_locks where not granted)'))
      await placing.query('select app.release_checkout($1, $2)', [replaced.id, '[]'])
    })
    await lapse
    // Both orders have returned their unit, and each of them once.
    expect(await seller.stock()).toBe(5)
  },
)

test('an unpaid order that nobody released overnight keeps its shopper from nothing', async () => {
  const seller = await openSeller()
  const all = { ...seller.item, quantity: 5 }
  await openCheckout().place([all])
  // No job ran for 14 hours, so the order held the whole stock for far longer than it should have.
  // That time must not be charged to the shopper in full, or they would be refused as in the test
  // on the last units.
  await moveClock(backend, '14 hours')
  await runJobs(backend)
  expect(await openCheckout().place([all])).toHaveProperty('reference')
  await sql('select app.release_checkout(id) from app.shop_checkouts')
})

test('a payment that the processor cannot find is not recorded as refunded', async () => {
  const seller = await openSeller()
  const checkout = openCheckout()
  const placed = await checkout.place([seller.item])
  // Only 100 came in, so the payment is due to go back. It is then taken away from the processor,
  // and the refund has to fail loudly. Once the payment is there again, the job must still know
  // that a refund is owed.
  await checkout.pay(placed, { amount: 100 })
  const payment = paid.get(placed.reference)
  paid.delete(placed.reference)
  await expect(refundPayment(backend, placed.reference)).rejects.toThrow('due a refund')
  if (payment) paid.set(placed.reference, payment)
  await runJobs(backend)
  expect(refunded).toContainEqual({ transaction: placed.reference })
})

test.each([
  ['keeps a payment that had come in before', {}, -1, false],
  ['sends back one that came on top', {}, 1, true],
  ['in cash sends back one that had come in before', { payment_method: 'cash' }, -1, true],
])('an order that its store marks as paid %s', async (_, method, minutes, isSentBack) => {
  await sql(`update deployment_config set mode = 'standard'`)
  const seller = await openSeller()
  const checkout = openCheckout()
  const placed = await checkout.place([seller.item])
  await seller.change(placed.orders[0].id, { payment_status: 'paid', ...method }).throwOnError()
  // The payment lies a minute before or after the moment at which the store marked the order. An
  // earlier one may be what the store meant, while a later one came on top. With cash as the
  // method, neither can be.
  const paidAt = new Date(Date.now() + minutes * 60_000).toISOString()
  paid.set(placed.reference, { amount: placed.amount_minor, currency: 'KES', paidAt })
  await moveClock(backend, '31 minutes')
  await runJobs(backend)
  // A payment that is kept has to be named by the order, because a later refund goes by that
  // reference.
  const payment_reference = isSentBack ? null : placed.reference
  expect(await seller.orders()).toMatchObject([{ payment_status: 'paid', payment_reference }])
  expect(refunded.filter((refund) => Object(refund).transaction === placed.reference)).toHaveLength(
    Number(isSentBack),
  )
  const toldOfSecond = (await checkout.mails()).filter(({ text }) => text.includes('was paid for already'))
  expect(toldOfSecond).toHaveLength(Number(isSentBack))
})

test.each([
  ['no refund yet', '', 1],
  ['one that needs attention', 'needs-attention', 1],
  ['one whose answer was lost', 'pending', 0],
])('of a refund that the processor refuses while it lists %s', async (_, status, letters) => {
  const operator = await addOperator(backend, ['money_movement'])
  const seller = await openSeller()
  const checkout = openCheckout()
  const placed = await checkout.place([seller.item])
  vi.spyOn(console, 'error').mockImplementation(() => {})
  refusesRefunds = true
  // The processor can have a refund on its list although its answer was an error. One that is
  // pending counts as done, so nothing is tried again and nobody is written to. One that needs
  // attention does not.
  refundList = [{ transaction_reference: placed.reference, amount: 100, transaction_amount: 100, status }]
  if (!status) refundList = []
  await checkout.pay(placed, { amount: 100 })
  // Twelve rounds an hour apart let the attempts run out. Each case must end with either one mail
  // to the operator or none, however many attempts have failed.
  for (let hour = 0; hour < 12; hour++) {
    await runJobs(backend, { mayFail: true })
    await moveClock(backend, '1 hour')
  }
  refusesRefunds = false
  await runJobs(backend)
  // Once refunds are accepted again, those that had failed are carried out, except where the
  // listed one already stands for it.
  const isTriedAgain = refunded.some((refund) => Object(refund).transaction === placed.reference)
  expect(isTriedAgain).toBe(letters > 0)
  const mails = backend.mails.filter(
    ({ to, subject }) => to === operator.email && subject.includes(placed.reference),
  )
  expect(mails.map(({ text }) => text)).toEqual(
    Array(letters).fill(expect.stringContaining('Balance too low')),
  )
})

/**
 * One step of a graduated commission. Null as the limit means that the step is open upwards.
 */
const band = (max_amount: number | null, commission_value: number) => ({
  max_amount,
  commission_type: 'percentage',
  commission_value,
})

test.each([
  ['no active rule', [{ is_active: false }], 0],
  ['the lower priority number', [{}, { priority: 1, commission_value: 3 }], 30],
  ['a flat fee, at most the goods', [{ commission_type: 'flat', commission_value: 5000 }], 1000],
  ['the band up to and including the amount', [{ tiers: [band(null, 1), band(1000, 5), band(500, 9)] }], 50],
  ['the open band', [{ tiers: [band(null, 1), band(500, 9)] }], 10],
])('commission follows %s', async (_, rules, commission) => {
  const [seller, other] = [await openSeller(), await openSeller()]
  // The rule for the other store has the smallest number and would win everywhere if it weren't
  // limited to its store. The goods cost 1000, so 3 percent make 30, a flat 5000 is cut to 1000,
  // the band up to 1000 gives 50 and the open band 10, whatever order the bands are listed in.
  for (const rule of [...rules, { merchant_store_id: other.id, priority: 0 }]) await addRule(rule)
  const checkout = openCheckout()
  await checkout.pay(await checkout.place([seller.item]))
  expect(await seller.split()).toMatchObject({ commission_amount: commission, net_amount: 1000 - commission })
})

test('commission follows the rule that held when the order was placed', async () => {
  const seller = await openSeller()
  await addRule({})
  const [known, older] = [openCheckout(), openCheckout()]
  const placed = [await known.place([seller.item]), await older.place([seller.item])]
  // As in a database from before the commission was kept.
  await sql('update app.checkout_orders set commission = null where order_id = $1', placed[1].orders[0].id)
  await sql('update marketplace_commissions set is_active = false')
  await addRule({ commission_value: 30 })
  // This order kept its 10 percent from when it was placed, so 100 are taken although the rule now
  // says 30. The other has no stored commission and falls back on the rule at the time of payment,
  // which makes 300.
  await known.pay(placed[0])
  await older.pay(placed[1])
  const splits = await sql(
    'select commission_amount from marketplace_order_splits where merchant_store_id = $1 order by created_at',
    seller.id,
  )
  expect(splits).toEqual([{ commission_amount: 100 }, { commission_amount: 300 }])
})

test('a return, a cancellation and a refund come off the split and the receivable, with their commission', async () => {
  const seller = await openSeller()
  await addRule({})
  const checkout = openCheckout()
  const { orders } = await checkout.pay(await checkout.place([{ ...seller.item, quantity: 2 }]))
  const merchant = backend.client(seller.token)
  const p_store_id = seller.id
  const move = (p_changes: Record<string, string>) =>
    merchant.rpc('update_online_order', { p_store_id, p_order_id: orders[0].id, p_changes }).throwOnError()
  await move({ order_status: 'delivered' })
  // One of two units comes back. The split gives up 1000 and the 100 of commission on it, and the
  // receivable falls from 1800 to 900.
  await returnUnit(backend, seller, orders[0].id)
  expect(await seller.split()).toMatchObject({
    status: 'partially_refunded',
    refunded_amount: 1000,
    commission_refunded: 100,
  })
  expect(await seller.books()).toMatchObject({ 1105: 900, 6017: 100 })
  await move({ order_status: 'cancelled' })
  // After the cancellation the money is on its way back, so neither the status nor the payment may
  // be set to what it was.
  await expect(move({ order_status: 'processing' })).rejects.toThrow('cannot be reopened')
  await expect(move({ payment_status: 'paid' })).rejects.toThrow('cannot be reopened')
  expect(await seller.split()).toMatchObject({
    status: 'refunded',
    refunded_amount: 2000,
    commission_refunded: 200,
  })
  // Sales and refunds stand against each other with 2000 each. The receivable and the commission
  // have returned to zero and are therefore missing here.
  expect(await seller.books()).toEqual({ 4001: 2000, 4004: 2000 })
  expect(await seller.stock()).toBe(5)
})

test.each([
  ['all goods', 1160, { commission_refunded: 100 }, { 1105: 200, 4001: 1200, 4004: 1000 }],
  [
    'half of them',
    580,
    { commission_refunded: 50 },
    { 1105: 730, 2101: 80, 6017: 50, 4001: 1200, 4004: 500 },
  ],
])(
  'a refund of %s takes their commission and tax along, of which delivery bears none',
  async (_, p_amount, split, books) => {
    // The price contains 16 percent of tax: 1000 and 160. With delivery the order comes to 1360,
    // of which 1260 are due after the commission. Refunding all goods leaves 1260 − 1160 + 100 =
    // 200, which is the delivery. Refunding half leaves 1260 − 580 + 50 = 730, with 80 of tax and
    // 50 of commission.
    const seller = await openSeller(1160)
    await seller.tax(16, true)
    await seller.chargeDelivery(200)
    await addRule({ commission_type: 'flat', commission_value: 100 })
    const checkout = openCheckout()
    const { orders } = await checkout.pay(await checkout.place([seller.item], deliveredTo(-1.29)))
    await backend
      .client(seller.token)
      .rpc('refund_order_in_part', {
        p_store_id: seller.id,
        p_order_id: orders[0].id,
        p_refund_id: randomUUID(),
        p_amount,
      })
      .throwOnError()
    expect(await seller.split()).toMatchObject(split)
    expect(await seller.books()).toEqual(books)
  },
)

test('outside a marketplace the orders are the stores’ own', async () => {
  await sql(`update deployment_config set mode = 'standard'`)
  const seller = await openSeller()
  const checkout = openCheckout()
  await checkout.pay(await checkout.place([seller.item]))
  expect(await seller.orders()).toMatchObject([{ payment_status: 'paid', marketplace_order_group_id: null }])
  // Neither a split nor an entry in the books arises, because no marketplace stands between the
  // shopper and the store.
  expect([await seller.split(), await seller.books()]).toEqual([undefined, {}])

  // The money came through the shop's processor, whatever the shopper paid with, and can only go back there.
  await sql(`select app.move_order(id, null, 'refunded') from online_orders where store_id = $1`, seller.id)
  expect(await sql('select provider, reference from refunds where store_id = $1', seller.id)).toEqual([
    { provider: 'paystack', reference: expect.stringMatching(/^MKT-/) },
  ])
})

test('a store that took a payment for its own hears that the payment has failed if it goes back', async () => {
  await sql(`update deployment_config set mode = 'standard'`)
  const [inCash, told] = [await openSeller(), await openSeller()]
  const checkout = openCheckout()
  const placed = await checkout.place([inCash.item, told.item])
  const markAsPaid = async ({ id, token, orders }: typeof told) => {
    const change = { p_order_id: (await orders())[0]?.id ?? '', p_changes: { payment_status: 'paid' } }
    await backend
      .client(token)
      .rpc('update_online_order', { p_store_id: id, ...change })
      .throwOnError()
  }
  await markAsPaid(inCash)
  // The time is read from the database between the two marks, so the payment lies after the first
  // store's and before the second's. The first had been paid otherwise, while the second must have
  // meant this very payment.
  const paidAt = String(await value('select to_json(clock_timestamp())'))
  await markAsPaid(told)

  expect((await checkout.pay(placed, { paidAt })).code).toBe('payment_returned')
  expect(await inCash.orders()).toMatchObject([{ payment_status: 'paid' }])
  const [unpaid] = await told.orders()
  // When the payment goes back, the second store's order loses what it was marked as paid for. It
  // is set to `failed` with a note, or the store would ship goods that nobody has paid for.
  expect(unpaid).toMatchObject({ payment_status: 'failed' })
  expect(await value('select notes from online_orders where id = $1', unpaid?.id)).toMatch(
    / goes back to the customer/,
  )
  const alerts = `select record_id from transactional_notification_logs where store_id = $1 and trigger_key = 'payment_failed'`
  expect(await sql(alerts, told.id)).toEqual([{ record_id: placed.orders[1].id }])
})

/** A seller with books, of whom `place` buys one item and pays for it. */
async function openOutsideMarketplace() {
  await sql(`update deployment_config set mode = 'standard'`)
  const seller = await openSeller()
  await sql(`select app.provision_store($1, 'retail')`, seller.id)
  const merchant = backend.client(seller.token)
  const place = async () => {
    const checkout = openCheckout()
    return (await checkout.pay(await checkout.place([seller.item]))).orders[0]
  }
  return { seller, merchant, place }
}

test('the operator finds what is to be refunded also outside a marketplace, and of a store that was closed', async () => {
  const { seller, merchant, place } = await openOutsideMarketplace()
  const [reduced, withdrawn, cancelled] = [await place(), await place(), await place()]
  const part = { p_refund_id: randomUUID(), p_amount: 100 }
  await merchant
    .rpc('refund_order_in_part', { p_store_id: seller.id, p_order_id: reduced.id, ...part })
    .throwOnError()
  const note = { p_store_id: seller.id, p_refund_id: part.p_refund_id }
  // The platform took this payment, so the store can't declare the refund as sent. That is left to
  // the operator.
  expect((await merchant.rpc('mark_refund_sent', note)).error?.message).toContain('its operator notes')
  const withdrawal = { p_order_id: withdrawn.id, p_changes: { order_status: 'cancelled' } }
  await merchant.rpc('update_online_order', { p_store_id: seller.id, ...withdrawal }).throwOnError()
  const reopening = { p_order_id: withdrawn.id, p_changes: { order_status: 'confirmed' } }
  const reopened = await merchant.rpc('update_online_order', { p_store_id: seller.id, ...reopening })
  expect(reopened.error?.message).toContain('cannot be reopened')
  // A closed store can't take care of its refunds any more, and those of its customers must not
  // vanish from the operator's list for that.
  await sql(`update stores set is_active = false, fulfillment_mode = 'operator' where id = $1`, seller.id)

  const operator = backend.client((await addOperator(backend, ['money_movement'])).token)
  const cancellation = { p_order_id: cancelled.id, p_action: 'cancel' }
  await operator.rpc('marketplace_operator_fulfill_transition', cancellation).throwOnError()
  // The list covers the whole platform, so it is narrowed to the three orders of this test.
  const listed = async () =>
    (await operator.rpc('marketplace_refunds_to_send').throwOnError()).data
      .filter(({ order_number }) =>
        [reduced, withdrawn, cancelled].some((order) => order.order_number === order_number),
      )
      .map(({ id, amount }) => ({ id, amount }))
  expect(await listed()).toEqual([
    { id: part.p_refund_id, amount: 100 },
    { id: expect.any(String), amount: 1000 },
    { id: expect.any(String), amount: 1000 },
  ])
  await operator.rpc('marketplace_refund_mark_sent', { p_refund_id: part.p_refund_id }).throwOnError()
  expect(await listed()).toMatchObject([{ amount: 1000 }, { amount: 1000 }])

  await sql(`update stores set is_active = true, fulfillment_mode = 'merchant' where id = $1`, seller.id)
  const undo = { p_store_id: seller.id, p_order_id: reduced.id, p_changes: { payment_status: 'paid' } }
  // The refund of 100 has been noted as sent. Marking the order as paid would pretend that it
  // never was, and is refused.
  expect((await merchant.rpc('update_online_order', undo)).error?.message).toContain('cannot be taken back')

  // The operator may be sending a refund just then.
  const mistaken = { p_store_id: seller.id, p_order_id: (await place()).id }
  const mark = (payment_status: string) =>
    merchant.rpc('update_online_order', { ...mistaken, p_changes: { payment_status } }).throwOnError()
  // Looks up the refund now and returns a function that notes it as sent later. The test can thus
  // let the store withdraw the refund in between, as when the operator has an outdated list open.
  const noteSent = async () => {
    const id = await value('select id from refunds where online_order_id = $1', mistaken.p_order_id)
    return () => operator.rpc('marketplace_refund_mark_sent', { p_refund_id: String(id) })
  }
  await mark('refunded')
  const noteLate = await noteSent()
  await mark('paid')
  // The refund that the operator has in mind no longer exists. After the store marks the order as
  // refunded anew, the id has to be fetched again, and noting it then succeeds.
  expect((await noteLate()).error?.message).toContain('ask the store to mark the order as refunded again')
  await mark('refunded')
  expect((await (await noteSent())()).error).toBeNull()
})

test('outside a marketplace the operator sees what to pass on to a store, and for which orders', async () => {
  const { seller, merchant, place } = await openOutsideMarketplace()
  const change = (p_order_id: string, p_changes: Record<string, string>) =>
    merchant.rpc('update_online_order', { p_store_id: seller.id, p_order_id, p_changes }).throwOnError()
  const [kept, reduced, cancelled] = [await place(), await place(), await place()]
  const part = { p_order_id: reduced.id, p_refund_id: randomUUID(), p_amount: 100.01 }
  await merchant.rpc('refund_order_in_part', { p_store_id: seller.id, ...part }).throwOnError()
  await change(cancelled.id, { order_status: 'cancelled' })

  // The merchant was paid for this one, though it names a payment that the platform took.
  const payment_reference = (await seller.orders())[0]?.payment_reference
  // The store's own order copies the reference of a payment to the platform. Claiming outright
  // that the platform was paid is denied, and the reference alone must not make it count as such.
  const own = { store_id: seller.id, order_number: `OWN-${seller.id}`, total_amount: 5000, payment_reference }
  const forged = await merchant.from('online_orders').insert({ ...own, paid_to_platform: true })
  expect(forged.error?.code).toBe('42501')
  const { data } = await merchant.from('online_orders').insert(own).select('id').single().throwOnError()
  await change(data.id, { payment_status: 'paid' })

  const operator = backend.client((await addOperator(backend, ['catalog_admin'])).token)
  const list = { p_match: { store_id: seller.id }, p_from: 0, p_to: 24 }
  const listed = (await operator.rpc('operator_list_orders', list).throwOnError()).data
  // The store's own order is missing from the list, newest first, and is only counted as external
  // further down.
  expect(listed.rows.map((order: { id: string }) => order.id)).toEqual([cancelled.id, reduced.id, kept.id])
  const month = { p_month: new Date().toISOString(), p_store_id: seller.id }
  const { data: figures } = await operator.rpc('operator_order_stats', month).throwOnError()
  // Of three orders at 1000 the first is due in full, the second less 100.01, and the cancelled
  // one not at all: 1000 + 899.99 = 1899.99.
  expect(figures).toMatchObject([{ held_for_store: 1899.99 }])
  const others = await operator.rpc('operator_external_order_count', { p_store_id: seller.id }).throwOnError()
  expect(others.data).toBe(1)

  await change(data.id, { payment_status: 'refunded' })
  // The store took this payment itself, so it also has to send the refund itself.
  expect(await value('select by_platform from refunds where online_order_id = $1', data.id)).toBe(false)
})

test.each([null, 'refunded'])(
  'an order that the platform’s account was paid for (now %s) cannot be marked as unpaid, which would keep its refund back',
  async (payment_status) => {
    const { seller, merchant, place } = await openOutsideMarketplace()
    const { id } = await place()
    const change = (p_changes: Record<string, string>) =>
      merchant.rpc('update_online_order', { p_store_id: seller.id, p_order_id: id, p_changes })
    if (payment_status) await change({ payment_status }).throwOnError()
    expect((await change({ payment_status: 'failed' })).error?.message).toContain(
      'cannot be marked as unpaid',
    )
    await change({ order_status: 'cancelled' }).throwOnError()
    // Whether or not the order was marked as refunded before, the cancellation must leave 1000 in
    // refunds, and not a second time the same sum.
    expect(await value('select sum(amount) from refunds where online_order_id = $1', id)).toBe(1000)
  },
)

test.each([
  ['refunded it', { payment_status: 'refunded' }, false],
  ['refunded it with money of its own', { payment_status: 'refunded' }, true],
  ['cancelled it', { order_status: 'cancelled' }, false],
])(
  'a payment that is found after the store has marked its order as paid and %s goes back once',
  async (_, withdrawal, isSent) => {
    const { seller, merchant } = await openOutsideMarketplace()
    const checkout = openCheckout()
    const placed = await checkout.place([seller.item])
    const order = { p_store_id: seller.id, p_order_id: placed.orders[0].id }
    for (const p_changes of [{ payment_status: 'paid' }, withdrawal])
      await merchant.rpc('update_online_order', { ...order, p_changes }).throwOnError()
    const refunds = async () =>
      (await merchant.from('refunds').select('id, amount, by_platform, provider').eq('store_id', seller.id))
        .data ?? []
    const [refund] = await refunds()
    // As long as no payment is known, the store counts as the one that was paid, and the refund is
    // its own. The payment found below changes that.
    if (refund) expect(refund.provider).toBe('store')
    const note = { p_store_id: seller.id, p_refund_id: refund?.id ?? '' }
    if (isSent) await merchant.rpc('mark_refund_sent', note).throwOnError()

    // The payment lies before the store's mark, so it is taken for the one the store meant and
    // stays with the order.
    await checkout.pay(placed, { paidAt: new Date(Date.now() - 60_000).toISOString() })
    await runJobs(backend)
    expect(await refunds()).toMatchObject([{ amount: 1000, by_platform: !isSent }])
    // The payment isn't sent back by itself, as a refund for it is on record already. If the store
    // has sent its own money, the platform owes it the 1000. Otherwise the refund becomes the
    // platform's and nothing is held for the store.
    expect(refunded).not.toContainEqual({ transaction: placed.reference })
    expect(await value('select app.held_for_store($1)', seller.id)).toBe(isSent ? 1000 : 0)
  },
)

test('outside a marketplace a store is passed on what it gave as store credit for an order that is then cancelled', async () => {
  const { seller, merchant } = await openOutsideMarketplace()
  const checkout = openCheckout()
  const { orders } = await checkout.pay(await checkout.place([{ ...seller.item, quantity: 3 }]))
  await returnUnit(backend, seller, orders[0].id, 'store_credit')
  await returnUnit(backend, seller, orders[0].id)
  const held = () => value('select app.held_for_store($1)', seller.id)
  // Three units make 3000. The unit refunded in money is deducted, but not the one returned for
  // credit: there the store owes its customer goods, and the payment for them is still its due.
  expect(await held()).toBe(2000)
  const cancellation = { p_order_id: orders[0].id, p_changes: { order_status: 'cancelled' } }
  await merchant.rpc('update_online_order', { p_store_id: seller.id, ...cancellation }).throwOnError()
  // The cancellation returns the third unit's 1000 to the customer. What remains is the unit for
  // which the store gave credit.
  expect(await held()).toBe(1000)
})

test('a store’s order check blocks the orders that it refuses', async () => {
  const seller = await openSeller()
  // The first step lets the second run only above 1500. Two units make 2000 and are refused with
  // the shopper's name filled in, while one unit at 1000 never reaches the refusal.
  const steps = [
    { type: 'condition', when: 'order.subtotal > 1500' },
    { type: 'return', value: { approved: false, reason: 'One each, {{order.contact.fullName}}.' } },
  ]
  const extension = {
    name: 'Limit',
    tier: 'declarative',
    kind: 'order_validate',
    enabled: true,
    definition: { steps },
  }
  const body = { storeId: seller.id, action: 'create', extension }
  await backend.client(seller.token).functions.invoke('extensions-manage', { body })
  expect(await openCheckout().place([{ ...seller.item, quantity: 2 }])).toMatchObject({
    message: 'One each, Wanjiru.',
  })
  expect(await seller.orders()).toEqual([])
  await openCheckout().place([seller.item])
  expect(await seller.orders()).toHaveLength(1)
})
