import { afterAll, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../testing/app-client.ts'
import { connectorOf, routeToStandIn } from '../../testing/connectors.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { KLAVIYO_HOSTS, KLAVIYO_KEY, openKlaviyo } from '../../testing/klaviyo.ts'
import { openQuickBooks, QUICKBOOKS_HOSTS, REALM_ID } from '../../testing/quickbooks.ts'
import { ACCOUNT_ID, openChannels } from '../../testing/sales-channels.ts'
import { LOCATIONS, openShopify, signedByShopify } from '../../testing/shopify.ts'
import { openShop } from '../../testing/shops.ts'
import { type HeardRequest, openForgetful, openStandIn } from '../../testing/stand-in.ts'
import { channelSweep } from '../channels/channels.jobs.ts'
import { feedSweep, salePriceSweep } from '../feeds/feeds.jobs.ts'
import { quickBooksSweep } from '../quickbooks/quickbooks.jobs.ts'
import { stockSweep } from '../shopify/shopify.jobs.ts'

const backend = await openTestApp()
/**
 * A static import would be evaluated before openTestApp has run, so the client's module is loaded
 * here.
 */
const { postPendingSale } = await import('@/services/accounting/posting-queue')
const [shopify, channels, klaviyo, intuit] = await Promise.all([
  openShopify(),
  openChannels(),
  openKlaviyo(),
  openQuickBooks(),
])
let mailKey = 'first'
const mails: string[] = []
const mailed = new Set<string>()
const texts: string[] = []
const resend = await openStandIn({
  'GET /domains': () => ({ data: [] }),
  'POST /emails': ({ headers, json }) => {
    if (headers.authorization !== `Bearer ${mailKey}`) return Response.json({}, { status: 403 })
    // A repeated request with the same idempotency key is answered as a success but not counted as
    // another mail, so a retry after a lost answer does no harm.
    const key = headers['idempotency-key'] ?? ''
    if (!mailed.has(key)) mails.push(Object(json).to[0])
    mailed.add(key)
    return { id: 'mail' }
  },
})
/**
 * Gives true for the right key and otherwise the 401 to answer with, which is why the result is
 * compared with true below.
 */
const isTwilioKey = ({ headers }: HeardRequest) =>
  headers.authorization === `Basic ${btoa(`AC1:${mailKey}`)}` || Response.json({}, { status: 401 })
/**
 * The list shows each accepted text with a date far beyond the moved clock, so a sender that looks
 * for its recent messages can find one whose answer was lost.
 */
const twilio = await openStandIn({
  'GET /2010-04-01/Accounts/:sid': () => ({}),
  'GET /2010-04-01/Accounts/:sid/Messages.json': () => ({
    messages: texts.map((body) => ({ body, date_created: '2099-01-01' })),
  }),
  'POST /2010-04-01/Accounts/:sid/Messages.json': (request) => {
    const answer = isTwilioKey(request)
    if (answer === true) texts.push(request.form.Body ?? '')
    return answer
  },
})
const down = await openStandIn({ 'ALL *': () => new Response('Service unavailable', { status: 503 }) })
// The callback reads forgetful only after the tests, when the declaration further down has long
// been evaluated.
afterAll(() =>
  Promise.all(
    [backend, shopify, channels, klaviyo, intuit, resend, twilio, down, ...forgetful].map((one) =>
      one.close(),
    ),
  ),
)

const GOOGLE_HOSTS = ['google_consent', 'google_merchant', 'google_token'] as const
const services = [
  [['shopify'], shopify],
  [GOOGLE_HOSTS, channels],
  [KLAVIYO_HOSTS, klaviyo],
  [QUICKBOOKS_HOSTS, intuit],
  [['resend'], resend],
  [['twilio'], twilio],
] as const
/** The same services, which do all that they are asked and lose every third answer to a write. */
const forgetful = await Promise.all(services.map(([, service]) => openForgetful(service)))
type Trouble = 'outage' | 'lost answers'
/**
 * Sends all services the same way: to the one that answers 503, to their forgetful twins, or
 * without an argument back to normal. The twins are found by index, so both lists must keep the
 * same order.
 */
function route(trouble?: Trouble) {
  for (const [index, [hosts, service]] of services.entries())
    routeToStandIn(backend, hosts, trouble === 'outage' ? down : ((trouble && forgetful[index]) ?? service))
}

const SCHEDULES = [channelSweep, feedSweep, salePriceSweep, quickBooksSweep, stockSweep]
const FLOOR = LOCATIONS[0].id
const DOMAIN = 'tea.myshopify.com'

// The ten minutes at the end are the time limit for all seven weeks.
test('after seven weeks with an outage, revoked keys, reconnects and restocks both sides agree', async () => {
  route()
  // The client notes each sale that has no costs.
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const shop = await openShop(backend, 'Seven weeks')
  // The shop's id is always $1, so further values begin at $2.
  const rows = <Row = Record<string, unknown>>(sql: string, ...values: unknown[]) =>
    backend.database.query<Row>(sql, [shop.id, ...values])
  await rows(`update stores set currency = 'KES' where id = $1`)
  await rows(`select app.provision_store($1, 'retail')`)
  const client = backend.client(shop.token)
  const connector = (name: string) => connectorOf(backend, shop, name)
  const oauth = connector('channel-oauth')
  const redirect_uri = `${backend.settings.publicUrl}/settings/sales-channels`
  // The state of a started consent is read from its address, in place of a person who follows the
  // link and agrees.
  const stateIn = ({ consent_url }: { consent_url: string }) =>
    new URL(consent_url).searchParams.get('state') ?? ''

  // Each entry connects one service as a merchant would. They run again after access was lost, so
  // they have to work for a shop that was connected before.
  const connect = {
    async shopify() {
      const target = { provider: 'shopify', target: 'ingestion' }
      const signed = {
        code: 'abc',
        shop: DOMAIN,
        state: stateIn(await oauth.call('start', { ...target, shop: 'Tea', redirect_uri })),
      }
      // The signature covers the parameters in alphabetical order,
      // "code=abc&shop=tea.myshopify.com&state=...", so the keys of signed must stay in that
      // order.
      const text = Object.entries(signed)
        .map((pair) => pair.join('='))
        .join('&')
      const params = { ...signed, hmac: signedByShopify(text, 'hex') }
      const { source_id } = await oauth.call('callback', { ...target, params })
      await connector('product-feed-ingest').call('', { action: undefined, source_id })
    },
    async google() {
      const state = stateIn(await oauth.call('start', { provider: 'google', redirect_uri }))
      await oauth.finish(state, { provider: 'google', redirect_uri, account_id: ACCOUNT_ID })
    },
    async klaviyo() {
      await connector('klaviyo-oauth').call('save_key', { api_key: KLAVIYO_KEY })
      await connector('klaviyo-sync').call('', { mode: 'backfill' })
    },
    async quickbooks() {
      const { start, finish, call } = connector('quickbooks')
      await finish(await start(), { realm_id: REALM_ID })
      const { accounts } = await call('suggest_map')
      // Two outside accounts are enough: cash and bank accounts go to "1", all others to "2".
      const mappings = accounts.map((account: Record<string, string>) => ({
        mv_account_code: account.mv_account_code,
        external_account_id: account.mv_account_type === 'CASH_BANK' ? '1' : '2',
      }))
      await call('save_map', { mappings })
    },
    // mailKey is read when this runs, so a later reconnect hands over the new key.
    twilio: () =>
      connector('notifications-config').call('save_twilio', {
        account_sid: 'AC1',
        auth_token: mailKey,
        from_number: '+15551234567',
      }),
    resend: () =>
      connector('notifications-config').call('save_resend', {
        api_key: mailKey,
        from_email: 'tea@shop.test',
      }),
  }
  await client
    .from('sales_channels')
    .upsert({ store_id: shop.id, provider: 'google', feed_label: 'KE', content_language: 'en' })
    .throwOnError()
  // One after the other, and before the update below, so that products which the Shopify import
  // brings are put online too.
  for (const join of Object.values(connect)) await join()
  await rows(`update products set is_online_enabled = true, image = '/tea.webp' where store_id = $1`)
  const [tea] = await rows<{ id: string }>('select id from product_variants where store_id = $1')
  const [ada] = await rows<{ id: string }>(
    `insert into customers (store_id, name, email) values ($1, 'Ada', 'ada@mail.test') returning id`,
  )

  // The stock both sides should end with. Seven restocks add 105, the till sells 49 and Shopify 25
  // on the even days 0 to 48, so unless Shopify runs out, 10 becomes 41.
  let expected = 10
  const orders: string[] = []
  const sales: string[] = []
  async function restock(units: number) {
    expected += units
    await rows('update inventory_tracking set stock = stock + $2 where store_id = $1', units)
  }
  /** One sale at the till, one order online, and every other day one in the Shopify shop. */
  async function day(number: number) {
    const p_payload = {
      checkout_key: crypto.randomUUID(),
      items: [{ variant_id: tea?.id ?? '', quantity: 1, price: 5 }],
      total: 5,
      customer_id: ada?.id,
      payment_method: 'cash',
      payment_provider: 'cash',
    }
    const { data } = await client.rpc('create_pos_sale', { p_store_id: shop.id, p_payload }).throwOnError()
    expected--
    sales.push(data.sale_id)
    // The till's client posts a sale to the journal itself, so the test reads the new row and does
    // that step in the shop's name.
    const sale = await client.from('sales').select('*').eq('id', data.sale_id).single().throwOnError()
    actAs(backend, shop.token)
    await postPendingSale({ ...sale.data, sale_items: [] })
    // The address is also the order number, which lets the end of the test recognise an order in a
    // text message as well as in a mail.
    const to = `day${number}@mail.test`
    orders.push(to)
    await rows(
      `insert into online_orders (store_id, order_number, total_amount, customer_email, customer_phone)
       values ($1, $2, 5, $2, '+15557654321')`,
      to,
    )
    // Shopify sells from its own level, which may lag behind during an outage, and only while
    // something is left.
    if (number % 2 === 0 && (shopify.levels[FLOOR] ?? 0) > 0) {
      shopify.levels[FLOOR] = (shopify.levels[FLOOR] ?? 0) - 1
      expected--
    }
    // Three steps of eight hours make a day, with the scheduled jobs run after each. Jobs may
    // fail, since the services are down or refuse at times.
    for (let part = 0; part < 3; part++) {
      await moveClock(backend, '8 hours')
      await runJobs(backend, { schedules: SCHEDULES, mayFail: true })
    }
  }
  // An event happens before the sales of its weekday, counted from 0. Weekday 1 of week 2 is
  // therefore day 15.
  async function week(number: number, happens: Record<number, () => unknown> = {}) {
    await restock(15)
    for (let weekday = 0; weekday < 7; weekday++) {
      await happens[weekday]?.()
      await day(number * 7 + weekday)
    }
  }

  await week(0)
  // Nothing answers on days 9, 10 and 11, while the shop goes on selling.
  await week(1, {
    2: () => route('outage'),
    5: () => route(),
  })
  await week(2, {
    1() {
      mailKey = 'second'
      shopify.grants++
      for (const { valid } of [channels.issuer, intuit.tokens])
        Object.assign(valid, { access: 'revoked', refresh: 'revoked' })
      klaviyo.failNext('refuse', 1)
    },
  })
  const notices = await rows(
    `select from transactional_notification_logs where store_id = $1 and trigger_key = 'integration_disconnected'`,
  )
  // One notice for each of the six services. A repeated notice, or one for the mere outage of week
  // 1, would make the count too high.
  expect(notices).toHaveLength(services.length)
  await week(3, {
    async 1() {
      for (const join of Object.values(connect)) await join()
    },
  })
  // Shopify is disconnected from day 29 to day 32, with sales on both sides that have to be
  // settled after it returns.
  await week(4, {
    1: () => oauth.call('disconnect', { provider: 'shopify', target: 'ingestion' }),
    4: connect.shopify,
  })
  await week(5, { 3: () => rows('update products set online_price = 7 where store_id = $1') })
  // From day 43 to 46 writes take effect although some of their answers are lost, so a blind retry
  // would count twice. Days 47 and 48 leave time to settle.
  await week(6, {
    1: () => route('lost answers'),
    5: () => route(),
  })

  const [stock] = await rows<{ stock: number }>('select stock from inventory_tracking where store_id = $1')
  // Both are compared with the expected number, as two equal but wrong stocks would otherwise
  // pass.
  expect([stock?.stock, shopify.levels[FLOOR]]).toEqual([expected, expected])
  // The price of 7 from week 5 is 7000000 in millionths.
  expect(channels.listings.get('TEA-1')).toMatchObject({
    productAttributes: {
      availability: expected > 0 ? 'IN_STOCK' : 'OUT_OF_STOCK',
      price: { amountMicros: '7000000', currencyCode: 'KES' },
    },
  })

  // A confirmation may have gone out through Resend or the backend's own mail, so both lists are
  // joined. Comparing sorted lists finds a missing mail as well as a double one; the filter drops
  // mails to others than the buyers.
  const confirmed = [...mails, ...backend.mails.map(({ to }) => to)].filter((to) => to.startsWith('day'))
  expect(confirmed.sort()).toEqual([...orders].sort())
  expect(texts.flatMap((text) => text.match(/day\d+@mail\.test/) ?? []).sort()).toEqual([...orders].sort())
  // The set ignores repeats, so this asks only that each sale reached Klaviyo and no unknown one
  // did.
  const told = new Set(JSON.stringify(klaviyo.accepted).match(/(?<=pos\.sale:)[\w-]+/g))
  expect([...told].sort()).toEqual([...sales].sort())

  // The casts make the driver return numbers, where a bigint count would come as text.
  const [journal] = await rows<{ entries: number; total: number }>(
    `select count(*)::int as entries, sum(total_debit)::float8 as total from journal_entries where store_id = $1`,
  )
  // Debits alone are enough for the total, since the credits of a balanced entry add up to the
  // same.
  const debits = [...intuit.entries.values()].flatMap(({ Line }) =>
    Line.flatMap(({ Amount, JournalEntryLineDetail: { PostingType } }) =>
      PostingType === 'Debit' ? Amount : [],
    ),
  )
  // The number of entries shows a lost or doubled posting, and the sum below shows a wrong amount.
  expect(intuit.entries.size).toBe(journal?.entries)
  expect(debits.reduce((sum, amount) => sum + amount, 0)).toBeCloseTo(journal?.total ?? 0, 2)
}, 600_000)
