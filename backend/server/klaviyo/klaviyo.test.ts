/*
 * Runs the connector against a test database and an imitated Klaviyo, then checks what arrived
 * there and what the store's activity list says. A test opens its own shop, writes rows straight
 * into the tables, moves the clock and runs the jobs that have come due. The backend, with its
 * clock and job queue, is shared by all tests, so each shop is disconnected and the queue emptied
 * when its test ends.
 */
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { connectorOf, routeToStandIn } from '../../testing/connectors.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { KLAVIYO_HOSTS, KLAVIYO_KEY, openKlaviyo } from '../../testing/klaviyo.ts'
import { addProduct } from '../../testing/past-sales.ts'
import { openShop } from '../../testing/shops.ts'
import { abandonedSweep, subscribersSweep } from './klaviyo.jobs.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())

/**
 * The clock has to move before the jobs run, since retries and sweeps go by its time. Naming both
 * sweeps here makes them part of the run.
 */
async function after(interval: string) {
  await moveClock(backend, interval)
  await runJobs(backend, { schedules: [abandonedSweep, subscribersSweep] })
}

async function openStore() {
  const shop = await openShop(backend, 'Leaf')
  const klaviyo = await openKlaviyo()
  routeToStandIn(backend, KLAVIYO_HOSTS, klaviyo)
  const { call } = connectorOf(backend, shop, 'klaviyo-oauth')
  // Registered before the test does anything, so it also runs after a failed one. The delete names
  // no store: a job left in the shared queue would otherwise run in the next test.
  onTestFinished(async () => {
    await call('disconnect')
    await backend.database.query('delete from app.jobs')
    await klaviyo.close()
  })
  async function insert(table: string, row: object): Promise<string> {
    const values = { store_id: shop.id, ...row }
    // The insert names just the columns that were given. The populated record holds null for the
    // others, and selecting those too would override the table's defaults.
    const columns = Object.keys(values).join()
    const [made] = await backend.database.query<{ id: string }>(
      `insert into ${table} (${columns})
       select ${columns} from jsonb_populate_record(null::${table}, $1::text::jsonb) returning id`,
      [JSON.stringify(values)],
    )
    return made?.id ?? ''
  }
  const connect = () => call('save_key', { api_key: KLAVIYO_KEY })
  return {
    shop,
    klaviyo,
    call,
    insert,
    connect,
    activity: async () => (await call('recent_activity')).activity,
  }
}

/** The order's shopper only opened the payment window. Returns the checkout's id. */
async function leaveAtPayment(order: string) {
  // The order is tied to a checkout but not announced. The backfill test relies on this: it
  // inserts two orders and expects one to be counted.
  const [left] = await backend.database.query<{ checkout_id: string }>(
    `with checkout as (insert into app.shop_checkouts (request_key, request, amount, currency)
       values (gen_random_uuid(), '{}', 7, 'KES') returning id)
     insert into app.checkout_orders (order_id, checkout_id, position, is_announced)
     select $1, id, 0, false from checkout returning checkout_id`,
    [order],
  )
  return left?.checkout_id
}

/**
 * The spaces in the number are deliberate, as it should arrive as +442079460000. The same address
 * is used for customers, shoppers, orders and subscribers.
 */
const ADA = { name: 'Ada King', email: 'ada@example.test', phone: '+44 20 7946 0000' }

test('every kind of event is forwarded once', async () => {
  const { shop, klaviyo, insert, connect, activity } = await openStore()
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  const [tea] = await addProduct(backend, shop.id, {
    name: 'Tea',
    variants: [{ name: 'Tin', price: 5, cost: 0 }],
  })
  // Connected before the first customer is inserted, so that the insertion itself is forwarded.
  await connect()
  const customer_id = await insert('customers', ADA)
  await backend.database.query(`update customers set tier = 'gold' where id = $1`, [customer_id])
  const paid = await insert('online_orders', {
    order_number: 'PAID',
    total_amount: 5,
    customer_email: ADA.email,
  })
  // The insertion above accounts for order.placed. The first move adds order.fulfilled and
  // order.paid, the second order.cancelled and order.refunded.
  for (const move of [`'delivered', 'paid'`, `'cancelled', 'refunded'`]) {
    await backend.database.query(`select app.move_order($1, ${move})`, [paid])
  }
  await insert('sales', { customer_id, total: 5, payment_method: 'cash' })
  const { name: full_name, ...contact } = ADA
  const shopper = await insert('marketplace_customers', { user_id: shop.ownerId, full_name, ...contact })
  // The expiry is taken from the moved clock, because the sweeps compare against that and not
  // against real time.
  const expires_at = (await moveClock(backend, '1 day')).toISOString()
  await insert('stock_reservations', {
    customer_id: shopper,
    variant_id: tea?.id,
    quantity: 1,
    status: 'expired',
    expires_at,
  })
  const wish = { customer_id: shopper, product_id: tea?.productId }
  await insert('wishlists', wish)
  // It was 4 when the shopper put it into the cart.
  await insert('shopping_carts', { ...wish, session_id: 's', quantity: 2, unit_price: 4, total_price: 10 })
  // The cart has to lie untouched for a while before it counts as abandoned.
  await moveClock(backend, '1 hour')
  await backend.database.query('select app.emit_abandoned_carts(10)')
  // The sweep must pass over a suspended store. The same reservation is picked up further down,
  // once the store is active again.
  await backend.database.query('update stores set is_active = false where id = $1', [shop.id])
  await after('2 hours')
  expect(
    await backend.database.query(
      `select from app.klaviyo_activity where store_id = $1 and event_type = 'checkout.abandoned'`,
      [shop.id],
    ),
  ).toEqual([])
  await backend.database.query('update stores set is_active = true where id = $1', [shop.id])
  await after('2 hours')
  // The second round meets the same reservation again. If that were sent twice, the number of
  // accepted requests below would exceed the eleven types.
  await after('2 hours')

  const types =
    `cart.abandoned checkout.abandoned customer.created customer.updated order.cancelled order.fulfilled
    order.paid order.placed order.refunded pos.sale wishlist.added`.split(/\s+/)
  const rows: { event_type: string; status: string }[] = await activity()
  // The types above are in alphabetical order, so the sorted rows can be compared with them
  // directly.
  expect(rows.map((row) => `${row.event_type} ${row.status}`).sort()).toEqual(
    types.map((type) => `${type} sent`),
  )
  // The activity list alone could hide a repeated request for a record, so the requests themselves
  // are counted too.
  expect(klaviyo.accepted).toHaveLength(types.length)
  // The line was stored with a unit price of 4, but the item goes out at the product's price of 5,
  // and two of them make the value of 10. The profile has the number without spaces and the first
  // word of the name.
  expect(
    klaviyo.bodiesOf('events').find((body) => JSON.stringify(body).includes('Abandoned Cart')),
  ).toMatchObject({
    data: {
      attributes: {
        value: 10,
        properties: { Items: [{ ProductName: 'Tea', Quantity: 2, ItemPrice: 5 }] },
        profile: {
          data: { attributes: { email: ADA.email, phone_number: '+442079460000', first_name: 'Ada' } },
        },
      },
    },
  })
})

/**
 * Matches a body by some of its attributes. Each level needs its own objectContaining, as a plain
 * object inside would have to be equal in full.
 */
const sent = (attributes: object) =>
  expect.objectContaining({
    data: expect.objectContaining({ attributes: expect.objectContaining(attributes) }),
  })

test("an exchange adds nothing to what a customer's purchases come to", async () => {
  const { klaviyo, insert, connect } = await openStore()
  await connect()
  const customer_id = await insert('customers', ADA)
  // Both sales have a total of 5. The one paid by exchange is still sent, but with a value of 0,
  // so the two events add up to 5 and not to 10.
  for (const payment_method of ['cash', 'exchange'])
    await insert('sales', { customer_id, total: 5, payment_method })
  await after('1 minute')
  const events = klaviyo.bodiesOf('events')
  expect(events).toHaveLength(2)
  for (const value of [0, 5]) expect(events).toContainEqual(sent({ value }))
})

test('each refund of an order counts with what it gave back', async () => {
  const { shop, klaviyo, insert, connect } = await openStore()
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  await connect()
  const order = await insert('online_orders', {
    order_number: 'R',
    total_amount: 100,
    customer_email: ADA.email,
  })
  // The null leaves the order's status alone and moves just the payment.
  const pay = (status: string) =>
    backend.database.query('select app.move_order($1, null, $2)', [order, status])
  await pay('paid')
  // Two partial refunds of 10 and 25 leave 65 of the 100, which is what the full refund afterwards
  // has to report. Each gets a fresh id, so that the second isn't taken for a repetition of the
  // first.
  for (const p_amount of [10, 25]) {
    const refund = { p_store_id: shop.id, p_order_id: order, p_refund_id: crypto.randomUUID(), p_amount }
    await backend.client(shop.token).rpc('refund_order_in_part', refund).throwOnError()
  }
  await pay('refunded')
  await after('1 minute')
  // The order's placing and payment are among the events as well, so the refunds are picked by the
  // start of their unique id.
  const refunds = klaviyo
    .bodiesOf('events')
    .map((body) => Object(body).data.attributes)
    .filter(({ unique_id }) => unique_id.startsWith('order.refunded'))
  expect(refunds.map(({ value }) => value).sort()).toEqual([10, 25, 65])
  // Klaviyo takes events with the same unique id for one event, so a shared id would lose a
  // refund.
  expect(new Set(refunds.map(({ unique_id }) => unique_id)).size).toBe(3)
  // Klaviyo may have been told of the order's refund before it was told of each.
  expect(refunds.find(({ value }) => value === 10).unique_id).toBe(`order.refunded:${order}`)
})

test('an outage is retried, a refusal is not, a mistyped number is left out, and a customer without an address is skipped', async () => {
  const { klaviyo, insert, connect, activity } = await openStore()
  await connect()
  await insert('customers', ADA)
  await insert('customers', { name: 'Bo', email: 'bo@bounce.test' })
  await insert('customers', { name: 'Cy', phone: '0712345678' })
  // One digit short. The number is left out and the address alone identifies the customer.
  await insert('customers', { name: 'Di', email: 'di@mail.test', phone: '+254 712 345 67' })
  // Only the next request fails, and that is the one for the customer inserted first.
  klaviyo.failNext('down')
  await runJobs(backend, { mayFail: true })
  // The failed job waits for its next attempt, which comes due once the clock has moved.
  await after('10 minutes')
  // The latest change comes first: Ada on the second attempt, then Di, then Cy, whose local number
  // can't be completed, then Bo, whose address is refused with a 400 and not tried again.
  expect(await activity()).toMatchObject([
    { status: 'sent', http_status: 202, attempts: 2 },
    { status: 'sent', http_status: 202, attempts: 1 },
    { status: 'skipped' },
    { status: 'failed', http_status: 400, attempts: 1 },
  ])
})

test("a till customer's local number is completed with the store's country, an online shopper's is not", async () => {
  const { shop, klaviyo, insert, connect, activity } = await openStore()
  await backend.database.query(`update stores set country = 'Kenya' where id = $1`, [shop.id])
  await connect()
  // With the country set to Kenya, 0712 345 678 becomes +254712345678, which is enough to identify
  // a customer without an address.
  await insert('customers', { name: 'Cy', phone: '0712 345 678' })
  // The same digits typed into an online order stay as they are. With no address either, this
  // order is skipped.
  await insert('online_orders', { order_number: 'W', total_amount: 7, customer_phone: '0712 345 678' })
  const customer_id = await insert('customers', { name: 'Di', email: 'di@mail.test', phone: '0712 345 679' })
  // Di is a customer at the till who has also ordered online. Her number is then completed
  // nowhere, neither on her profile nor with the till sale, and she is identified by her address.
  await insert('online_orders', { order_number: 'X', total_amount: 7, customer_id })
  await insert('sales', { customer_id, total: 5, payment_method: 'cash' })
  await after('1 minute')
  const profiles = klaviyo.bodiesOf('profile-import')
  expect(profiles).toHaveLength(2)
  expect(profiles).toContainEqual(sent({ phone_number: '+254712345678' }))
  const events = JSON.stringify(klaviyo.bodiesOf('events'))
  expect(events).toContain('di@mail.test')
  expect(JSON.stringify(profiles) + events).not.toContain('+254712345679')
  expect(await activity()).toContainEqual(
    expect.objectContaining({ event_type: 'order.placed', status: 'skipped' }),
  )
})

test('what a key without the right to send has held back is sent once it has it, and the store is told', async () => {
  const { shop, klaviyo, insert, connect, activity } = await openStore()
  await connect()
  for (const name of ['Ada', 'Bo']) {
    // The answer has to be set up before the jobs run, as it applies to the next request.
    klaviyo.failNext(Response.json({ errors: [{ detail: 'Missing scope' }] }, { status: 403 }))
    await insert('customers', { name, email: `${name}@example.test` })
    await runJobs(backend, { mayFail: true })
  }
  // Two customers were refused, yet the store is told once.
  expect(
    await backend.database.query(
      `select record_id from transactional_notification_logs where store_id = $1 and trigger_key = 'integration_disconnected'`,
      [shop.id],
    ),
  ).toEqual([{ record_id: 'marketing' }])
  await after('10 minutes')
  // A plain refusal would have ended both jobs. A refused account keeps them waiting, and they go
  // out without being queued again.
  expect(await activity()).toMatchObject([{ status: 'sent' }, { status: 'sent' }])
})

test('the check names missing scopes, and a revoked key disconnects', async () => {
  const { klaviyo, call, connect } = await openStore()
  await connect()
  expect(await call('test')).toEqual({ ok: true, missing_scopes: [] })
  klaviyo.forbidden.add('events')
  // The check tries the rights one by one and names the scope, where a bare failure would not tell
  // the store what to add to its key.
  expect(await call('test')).toEqual({ ok: false, missing_scopes: ['events:write'] })
  // Klaviyo refuses just this one request. The error of the next call therefore comes from the
  // connection having been marked as lost.
  klaviyo.failNext('refuse')
  await call('test')
  expect((await call('list_lists')).error.code).toBe('not_connected')
})

test('the backfill goes in batches, around an address that is refused, and counts what was accepted', async () => {
  const { shop, klaviyo, insert, connect } = await openStore()
  // One statement makes the 600 customers, enough to need more than one batch.
  await backend.database.query(
    `insert into customers (store_id, name, email) select $1, 'C', n || '@example.test' from generate_series(1, 600) n`,
    [shop.id],
  )
  await insert('customers', { name: 'Bo', email: 'bo@bounce.test' })
  const sale = { customer_id: await insert('customers', ADA), total: 5, payment_method: 'cash' }
  await insert('sales', sale)
  // Too old for the backfill, so one of the two sales is counted.
  await insert('sales', { ...sale, created_at: '2001-01-01' })
  const order = { total_amount: 7, customer_email: ADA.email }
  await insert('online_orders', { order_number: 'OLD', ...order })
  const unpaid = await insert('online_orders', { order_number: 'PAYMENT WINDOW CLOSED', ...order })
  await leaveAtPayment(unpaid)
  // The rows were made before the connection, which leaves it to the backfill to send them.
  await connect()
  const answer = await connectorOf(backend, shop, 'klaviyo-sync').call('', { mode: 'backfill' })
  // The 600 and Ada make 601. Bo's address is refused and not counted, and the others in the same
  // batch still arrive.
  expect(answer).toEqual({ ok: true, customers: 601, orders: 1, sales: 1 })
  // The hyphenated key is one of those that Wire exempts from snake case, and Klaviyo expects it
  // in this form.
  expect(klaviyo.bodiesOf('event-bulk-create-jobs')[0]).toMatchObject({
    data: { attributes: { 'events-bulk-create': { data: [{ attributes: { backfill: true } }] } } },
  })
})

test('an outage of days loses nothing, and a backfill sends what a lost connection has missed', async () => {
  const { shop, klaviyo, insert, connect, call } = await openStore()
  await connect()
  const order = { total_amount: 7, customer_email: ADA.email }
  const [kept, missed] = [
    await insert('online_orders', { order_number: 'KEPT', ...order }),
    await insert('online_orders', { order_number: 'MISSED', ...order }),
  ]
  // Sends the two placed orders first, so that the outage below meets nothing but the
  // cancellation.
  await after('1 minute')
  const cancel = (id: string) => backend.database.query(`select app.move_order($1, 'cancelled', null)`, [id])
  // Reads the order ids out of the unique ids, as in "order.cancelled:" followed by the id. A
  // repeated sending would show up as a repeated id.
  const cancelled = () =>
    JSON.stringify(klaviyo.accepted)
      .match(/order\.cancelled:[\w-]+/g)
      ?.map((id) => id.split(':')[1])
  await cancel(kept)
  // Three days of four attempts, six hours apart. Each round needs its own failure, because one
  // covers a single request.
  for (let day = 0; day < 3; day++) {
    for (let hour = 0; hour < 4; hour++) {
      klaviyo.failNext('down')
      await moveClock(backend, '6 hours')
      await runJobs(backend, { mayFail: true })
    }
  }
  await after('2 hours')
  expect(cancelled()).toEqual([kept])

  await call('disconnect')
  // Cancelled while the store is disconnected, so no job is left to send it after the
  // reconnection.
  await cancel(missed)
  await connect()
  await after('1 minute')
  const before = klaviyo.accepted.length
  await connectorOf(backend, shop, 'klaviyo-sync').call('', { mode: 'backfill' })
  // The one that was sent before goes too: the account may be another one by now.
  klaviyo.accepted.splice(0, before)
  // The earlier requests were cut off above, so both ids must come from the backfill itself.
  expect(cancelled()?.sort()).toEqual([kept, missed].sort())
})

test.each([
  ['nothing since', false],
  ['an order since', true],
])('a checkout abandoned while Klaviyo was down, with %s', async (_, hasOrdered) => {
  const { shop, klaviyo, insert, connect, activity } = await openStore()
  const [tea] = await addProduct(backend, shop.id, {
    name: 'Tea',
    variants: [{ name: 'Tin', price: 5, cost: 0 }],
  })
  // At the price of a sale.
  const order_id = await insert('online_orders', { order_number: crypto.randomUUID(), total_amount: 4 })
  const goods = { variant_id: tea?.id, quantity: 1 }
  const line = { ...goods, product_name: 'Tea', product_sku: 'T', unit_price: 4, total_price: 4 }
  await insert('online_order_items', { order_id, ...line })
  await connect()
  const { name: full_name, ...contact } = ADA
  const customer_id = await insert('marketplace_customers', { user_id: shop.ownerId, full_name, ...contact })
  const now = (await moveClock(backend, '1 minute')).toISOString()
  // The reservation carries the checkout's id as its session, which links it to the order and its
  // lines.
  const reservation = { ...goods, customer_id, status: 'expired', session_id: await leaveAtPayment(order_id) }
  await insert('stock_reservations', { ...reservation, created_at: now, expires_at: now })
  klaviyo.failNext('down')
  await moveClock(backend, '2 hours')
  await runJobs(backend, { schedules: [abandonedSweep], mayFail: true })
  // Makes sure that the first attempt took place and failed. Otherwise the new order below would
  // come before any attempt, and the retry would go untested.
  expect(await activity()).toMatchObject([{ event_type: 'checkout.abandoned', status: 'failed' }])
  if (hasOrdered) {
    const created_at = (await moveClock(backend, '1 minute')).toISOString()
    // The same shopper orders after the reservation expired, so the reminder has lost its point.
    await insert('online_orders', { order_number: 'SINCE', total_amount: 5, customer_id, created_at })
  }
  await after('2 hours')
  const events = klaviyo.bodiesOf('events')
  // The retry reads the record again, finds that it no longer applies and sends no event.
  expect(JSON.stringify(events).includes('Abandoned Checkout')).toBe(!hasOrdered)
  // The shopper is reminded of the price seen at the checkout.
  if (!hasOrdered) expect(events).toContainEqual(sent({ value: 4 }))
})

test('subscribers join the chosen list, and leave it when they unsubscribe', async () => {
  const { klaviyo, call, insert, connect } = await openStore()
  await insert('customers', ADA)
  const id = await insert('newsletter_subscribers', { email: ADA.email })
  // Has left before a list is chosen, and must not appear in any request.
  await insert('newsletter_subscribers', { email: 'left@example.test', status: 'unsubscribed' })
  await connect()
  await after('2 minutes')
  // Without a chosen list there is nowhere to put subscribers, so they wait.
  expect(klaviyo.accepted).toEqual([])
  expect((await call('save_list', { list_id: 'foreign' })).error.code).toBe('not_found')

  await call('save_list', { list_id: 'L1' })
  await after('2 minutes')
  // The second round must not subscribe Ada again. The comparison below would fail on a third
  // request, since it also checks the array's length.
  await after('2 minutes')
  await backend.database.query(`update newsletter_subscribers set status = 'unsubscribed' where id = $1`, [
    id,
  ])
  await after('2 minutes')
  // Builds the part of a request that holds the profile, with the same consent for each of the
  // channels named.
  const ada = (consent: string, ...channels: string[]) => {
    const subscriptions = Object.fromEntries(channels.map((channel) => [channel, { marketing: { consent } }]))
    return { profiles: { data: [{ attributes: { email: ADA.email, subscriptions } }] } }
  }
  const subscribed = ada('SUBSCRIBED', 'email')
  // Joining covers email alone, while leaving withdraws the consent for text messages too.
  expect(klaviyo.accepted).toMatchObject([
    { json: { data: { attributes: subscribed, relationships: { list: { data: { id: 'L1' } } } } } },
    { json: { data: { attributes: ada('UNSUBSCRIBED', 'email', 'sms') } } },
  ])
  // Nobody gave a consent to text messages.
  expect(JSON.stringify(klaviyo.accepted[0])).not.toMatch(/sms|phone/)
})

test('a campaign goes to the list by each channel, and a refused channel is not reported as sent', async () => {
  const { shop, klaviyo, call, insert, connect } = await openStore()
  // The campaign began long ago and ends far ahead, so it is running whatever the clock says.
  const dates = { start_date: '2020-03-01', end_date: '2099-03-31' }
  const hours = {
    has_time_restrictions: true,
    start_time: '17:00',
    end_time: '19:00',
    apply_to_days: ['friday', 'saturday'],
  }
  // The angle brackets in the name show whether it is escaped in the email's HTML.
  const offer = { name: 'Spring <b>', channels: ['email', 'sms'], budget: 100, ...dates, ...hours }
  const campaign_id = await insert('campaigns', offer)
  const send = () => connectorOf(backend, shop, 'campaign-sync').call('', { campaign_id })
  await connect()
  // A missing list is an ordinary answer with a reason, not an error.
  expect(await send()).toMatchObject({ dispatched: false, reason: expect.stringContaining('marketing list') })

  await call('save_list', { list_id: 'L1' })
  expect(await send()).toEqual({ dispatched: true, channels: ['email', 'sms'] })
  // Each channel gets a send job of its own, which is why one can fail without the other.
  expect(klaviyo.bodiesOf('campaign-send-jobs')).toHaveLength(2)
  expect(
    await backend.database.query('select last_sent_at is not null as is_sent from campaigns where id = $1', [
      campaign_id,
    ]),
  ).toEqual([{ is_sent: true }])
  expect(JSON.stringify(klaviyo.bodiesOf('templates'))).toContain(
    'Spring &lt;b&gt; at Leaf: 5% off in store while the budget lasts, Mar 1, 2020 to Mar 31, 2099, 17:00 to 19:00 on Fridays, Saturdays.',
  )

  // Two cases in which no discount may be promised in store: a campaign that applies online, and
  // one whose budget of 100 is spent. The text then goes straight from the shop's name to the
  // dates.
  for (const [applies_to, spent] of [
    ['online', 0],
    ['all', 100],
  ]) {
    await backend.database.query('update campaigns set applies_to = $2, budget_spent = $3 where id = $1', [
      campaign_id,
      applies_to,
      spent,
    ])
    await send()
    // Templates pile up from one sending to the next, so the latest is the one to look at.
    expect(JSON.stringify(klaviyo.bodiesOf('templates').at(-1))).toContain('at Leaf: Mar 1, 2020 to')
  }

  // The email needs a template and fails without that right. The text message doesn't, and still
  // goes out.
  klaviyo.forbidden.add('templates')
  expect(await send()).toMatchObject({ channels: ['sms'], reason: expect.stringContaining('scope') })
})

test('a campaign whose sending Klaviyo leaves unanswered is not called unsent', async () => {
  const { shop, klaviyo, call, insert, connect } = await openStore()
  const dates = { start_date: '2020-03-01', end_date: '2099-03-31' }
  const campaign_id = await insert('campaigns', { name: 'Spring', channels: ['sms'], ...dates })
  await connect()
  await call('save_list', { list_id: 'L1' })
  // The request arrives, but its answer doesn't, so the campaign may or may not have gone out.
  klaviyo.loseNextAnswer('campaign-send-jobs')
  expect(await connectorOf(backend, shop, 'campaign-sync').call('', { campaign_id })).toMatchObject({
    error: { message: expect.stringContaining('look at your provider before you send it again') },
  })
  // Sending again could reach the whole list twice, so there is no second attempt.
  expect(klaviyo.bodiesOf('campaign-send-jobs')).toHaveLength(1)
})
