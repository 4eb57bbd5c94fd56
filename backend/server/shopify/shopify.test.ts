import { afterAll, expect, onTestFinished, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { connectorOf, routeToStandIn } from '../../testing/connectors.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { LOCATIONS, openShopify, signedByShopify } from '../../testing/shopify.ts'
import { openShop } from '../../testing/shops.ts'
import { handleOf } from './handle-of.ts'
import { stockSweep } from './shopify.jobs.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())
const DOMAIN = 'tea.myshopify.com'
/**
 * Sign-in picks `FLOOR` as the synced location, as the answer of `callback` shows below, so
 * `counts` looks there by default.
 */
const [{ id: FLOOR }, { id: WAREHOUSE }] = LOCATIONS

/**
 * The default signature covers the JSON text of the body, so it holds only while the client
 * serializes the body the same way. A refusal comes back in the result, with the response in
 * `error.context`; it isn't thrown.
 */
function webhook(topic: string, body: object, signature = signedByShopify(JSON.stringify(body), 'base64')) {
  const headers = {
    'x-shopify-shop-domain': DOMAIN,
    'x-shopify-topic': topic,
    'x-shopify-hmac-sha256': signature,
  }
  return backend.client().functions.invoke('shopify-webhooks', { body, headers })
}
const levelChanged = (signature?: string) =>
  webhook('inventory_levels/update', { inventory_item_id: 1 }, signature)

async function openStore() {
  const shop = await openShop(backend, 'Both ways')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  const shopify = await openShopify()
  routeToStandIn(backend, ['shopify'], shopify)
  const call = (action: string, fields = {}) =>
    connectorOf(backend, shop, 'channel-oauth').call(action, {
      provider: 'shopify',
      target: 'ingestion',
      ...fields,
    })
  onTestFinished(async () => {
    await call('disconnect')
    await shopify.close()
  })
  // Passes the shop's id as the sole parameter, so a statement given to it has to use `$1`;
  // Postgres refuses a parameter that the statement doesn't have.
  const rows = (sql: string) => backend.database.query(sql, [shop.id])
  async function consent() {
    const { consent_url } = await call('start', {
      shop: 'Tea',
      redirect_uri: `${backend.settings.publicUrl}/settings/catalog-sync`,
    })
    // The keys stand in alphabetical order because `finishShopifySignIn` sorts them before it
    // checks the signature; another order would sign another text and be refused. Values are
    // joined unescaped, one of the two forms accepted there.
    const signed = { code: 'abc', shop: DOMAIN, state: new URL(consent_url).searchParams.get('state') }
    return {
      ...signed,
      hmac: signedByShopify(
        Object.entries(signed)
          .map((pair) => pair.join('='))
          .join('&'),
        'hex',
      ),
    }
  }
  // Calling it again reconnects the same source. The import must give exactly one result with
  // `status`, and the queued jobs have run by the time it returns.
  async function connect(status = 'success') {
    const { source_id } = await call('callback', { params: await consent() })
    const { results } = await connectorOf(backend, shop, 'product-feed-ingest').call('', {
      action: undefined,
      source_id,
    })
    expect(results).toMatchObject([{ status }])
    await runJobs(backend)
    return source_id
  }
  // Sells one unit of the first variant that the query returns, in no set order. The fresh
  // `checkout_key` makes each call a sale of its own.
  async function sell() {
    const [variant] = await rows('select id from product_variants where store_id = $1')
    const items = [{ variant_id: String(variant?.id), quantity: 1, price: 5 }]
    const p_payload = {
      checkout_key: crypto.randomUUID(),
      items,
      total: 5,
      payment_method: 'cash',
      payment_provider: 'cash',
    }
    await backend.client(shop.token).rpc('create_pos_sale', { p_store_id: shop.id, p_payload }).throwOnError()
  }
  // The figure from here is the first row returned, so it speaks for the whole store only where
  // one variant is tracked.
  async function counts(location: string = FLOOR) {
    await runJobs(backend)
    return [
      (await rows('select stock from inventory_tracking where store_id = $1'))[0]?.stock,
      shopify.levels[location],
    ]
  }
  // Oldest first, so `at(-1)` is the latest entry.
  const log = () =>
    rows('select origin, delta, note from inventory_sync_log where store_id = $1 order by created_at')
  // `select from` without columns gives an empty row for each alert, which is enough to count
  // them.
  const alerts = () =>
    rows(
      `select from transactional_notification_logs where store_id = $1 and trigger_key = 'integration_disconnected'`,
    )
  return { shopify, alerts, call, rows, consent, connect, sell, counts, log }
}

test('a sale on either side lowers the other once, and a forged webhook is refused', async () => {
  const { shopify, connect, sell, counts, log, rows } = await openStore()
  await connect()
  await sell()
  expect(await counts()).toEqual([9, 9])
  await levelChanged()
  expect(await counts()).toEqual([9, 9])

  // Two sales in the shop, 9 to 7. The forged webhook must leave the 9 here alone even though
  // `counts` runs the jobs.
  shopify.levels[FLOOR] = 7
  expect((await levelChanged('forged')).error.context.status).toBe(401)
  expect(await counts()).toEqual([9, 7])
  for (const _ of ['first', 'again']) {
    await levelChanged()
    expect(await counts()).toEqual([7, 7])
  }
  // The sale here is -1, the echo of its write finds no difference and is 0, and the two sales in
  // the shop are -2. The repeated webhook adds no fourth entry.
  expect(await log()).toEqual([
    { origin: 'mv_sale', delta: -1, note: null },
    { origin: 'reconcile', delta: 0, note: null },
    { origin: 'external_sale', delta: -2, note: null },
  ])
  expect(
    await rows(
      `select total_debit from journal_entries where store_id = $1 and reference_type = 'INVENTORY_SYNC'`,
    ),
  ).toEqual([{ total_debit: 4 }])
})

test.each([
  ['lost', new Response(null, { status: 503 })],
  ['cut short', new Response('{"data": {"inven')],
  [
    'an internal error',
    Response.json({ errors: [{ message: 'Internal error', extensions: { code: 'INTERNAL_SERVER_ERROR' } }] }),
  ],
])(
  'sales on both sides add up, also when an answer is %s; the sweep finds what no webhook told',
  async (_, answer) => {
    const { shopify, connect, sell, counts } = await openStore()
    await connect()
    // Both sides sell before either hears of the other: 10 - 2 - 1 = 7. Copying one side's figure
    // over the other would give 8 or 9.
    shopify.levels[FLOOR] = 8
    await sell()
    expect(await counts()).toEqual([7, 7])

    shopify.nextAnswer = answer
    await sell()
    await runJobs(backend).catch(() => {})
    // The write from 7 to 6 counts as done although its answer was unusable, so 5 means one more
    // sale in the shop. Measured against 7 it would look like two, and both sides would end at 4.
    shopify.levels[FLOOR] = 5
    await moveClock(backend, '10 minutes')
    await levelChanged()
    expect(await counts()).toEqual([5, 5])

    // A rise that no webhook reports. The sweep marks variants stale and queues the stock job,
    // which turns stale into due and reads the 12. The schedule is hourly, hence the 61 minutes.
    shopify.levels[FLOOR] = 12
    await runJobs(backend, { schedules: [stockSweep] })
    await moveClock(backend, '61 minutes')
    await runJobs(backend, { schedules: [stockSweep] })
    expect(await counts()).toEqual([12, 12])
  },
)

test('sales wait for write access, and another location brings its own count', async () => {
  const { shopify, call, connect, sell, counts, log } = await openStore()
  // Removes `write_inventory`, the last scope, which is pushed back below. The sale still counts
  // here, while the shop stays at 10.
  shopify.scopes.pop()
  const source_id = await connect()
  await sell()
  expect(await counts()).toEqual([9, 10])
  expect(await log()).toMatchObject([{ note: expect.stringContaining('Blocked') }])
  expect(await call('test_connection', { source_id })).toMatchObject({
    ok: false,
    capabilities: { write_inventory: false },
    locations: LOCATIONS,
  })

  shopify.scopes.push('write_inventory')
  expect(await connect()).toBe(source_id)
  expect(await counts()).toEqual([9, 9])
  // The count of the new location replaces the one here, so 9 becomes 40. The way back is booked
  // as one adjustment of 9 - 40 = -31, not as sales.
  await call('set_synced_location', { source_id, location_id: WAREHOUSE })
  expect(await counts(WAREHOUSE)).toEqual([40, 40])
  await call('set_synced_location', { source_id, location_id: FLOOR })
  expect(await counts()).toEqual([9, 9])
  expect((await log()).at(-1)).toMatchObject({ origin: 'external_adjust', delta: -31 })
})

test('a return counts once and only as Shopify signed it; disconnecting forgets the token', async () => {
  const { call, consent, rows } = await openStore()
  expect(await call('start', { shop: 'evil.example', redirect_uri: '' })).toMatchObject({
    error: { code: 'invalid_shop' },
  })
  const params = await consent()
  expect(JSON.parse(atob(params.state ?? ''))).toMatchObject({
    provider: 'shopify',
    target: 'ingestion',
    shop: DOMAIN,
  })
  // The signature is checked before the state is redeemed, so this refusal leaves the state usable
  // for the next call. That call uses it up, and the same params then fail with `invalid_state`.
  expect(await call('callback', { params: { ...params, shop: 'other.myshopify.com' } })).toMatchObject({
    error: { code: 'invalid_signature' },
  })
  expect(await call('callback', { params })).toMatchObject({ synced_location_id: FLOOR })
  expect(await call('callback', { params })).toMatchObject({ error: { code: 'invalid_state' } })
  await call('disconnect')
  expect(await rows(`select from app.secrets where name like 'shopify%' || $1`)).toEqual([])
})

test('every page is imported, and a price that the sales channel pushed does not come back', async () => {
  const { shopify, connect, rows } = await openStore()
  shopify.more.push({ sku: 'MUG', handle: 'mug' }, { sku: 'POT', handle: 'pot' })
  await connect()
  await rows('update product_variants set price = 8 where store_id = $1')
  // The handle is now `pot-` and eight hex digits of the SKU's hash, which tells the import that
  // the price came from here. POT keeps its 8, while MUG goes back to the shop's 5.
  shopify.more[1] = { sku: 'POT', handle: handleOf('POT') }
  await connect()
  expect(await rows('select sku, price from product_variants where store_id = $1 order by sku')).toEqual([
    { sku: 'MUG', price: 5 },
    { sku: 'POT', price: 8 },
    { sku: 'TEA-1', price: 5 },
  ])
})

test('the copy of a product that the sales channel made in the shop changes nothing of it here', async () => {
  const { shopify, connect, rows } = await openStore()
  await rows(`with product as (insert into products (store_id, name, is_online_enabled) values ($1, 'Pot', true) returning id)
    insert into product_variants (store_id, product_id, sku, name, price, barcode) select $1, id, 'POT', 'Tin', 8, 'OWN-1' from product`)
  // The barcode differs from `OWN-1`, so that an import which overwrote it would show.
  const copy = { sku: 'POT', handle: handleOf('POT'), barcode: '4006381333931' }
  shopify.more.push(copy)
  await connect()
  await rows('update merchant_ingestion_sources set publish_on_import = true where store_id = $1')
  await connect()
  // Sold out.
  shopify.more = [{ ...copy, status: 'DRAFT' }]
  await connect()
  expect(
    await rows(`select p.name, p.is_online_enabled, v.price, v.barcode from products p join product_variants v on v.product_id = p.id
      where p.store_id = $1 and v.sku = 'POT'`),
  ).toEqual([{ name: 'Pot', is_online_enabled: true, price: 8, barcode: 'OWN-1' }])
})

test.each([
  ['counts', true, 0],
  ["doesn't count", false, 0],
  ['no longer counts', false, 5],
])(
  'a product that the sales channel made in the shop, which %s it, gets its first count from here',
  async (_, isTracked, formerCount) => {
    const { shopify, connect, rows, counts } = await openStore()
    await rows(`with product as (insert into products (store_id, name) values ($1, 'Tea') returning id),
      variant as (insert into product_variants (store_id, product_id, sku, name, price) select $1, id, 'TEA-1', 'Tin', 5 from product returning id)
    insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 12 from variant`)
    shopify.handle = handleOf('TEA-1')
    Object.assign(shopify, { isTracked })
    // With 5 left from an earlier count, the sync takes 5 as already agreed on and sends 12. Read
    // as a delivery, it would make 17.
    shopify.levels[FLOOR] = formerCount
    await connect()
    expect(await counts()).toEqual([12, 12])
    expect(shopify.isTracked).toBe(true)
  },
)

test('the count of a product that the sales channel made moves on with the synced location, and back', async () => {
  const { shopify, call, connect, sell, rows, counts } = await openStore()
  await rows(`with product as (insert into products (store_id, name) values ($1, 'Tea') returning id),
      variant as (insert into product_variants (store_id, product_id, sku, name, price) select $1, id, 'TEA-1', 'Tin', 5 from product returning id)
    insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 12 from variant`)
  shopify.handle = handleOf('TEA-1')
  // Both locations start empty, so what they hold later was sent from here.
  Object.assign(shopify.levels, { [FLOOR]: 0, [WAREHOUSE]: 0 })
  const source_id = await connect()
  expect(await counts()).toEqual([12, 12])
  // Each round sells one here and two at the location being left: 12 - 1 - 2 = 9, then 9 - 1 - 2 =
  // 6. The units move along, so the location left behind must end at 0.
  for (const [location_id, left, stock] of [
    [WAREHOUSE, FLOOR, 9],
    [FLOOR, WAREHOUSE, 6],
  ] as const) {
    await call('set_synced_location', { source_id, location_id })
    // Sold on both sides before the new location is counted.
    await sell()
    shopify.levels[left] = Number(shopify.levels[left]) - 2
    expect(await counts(location_id)).toEqual([stock, stock])
    expect(shopify.levels[left]).toBe(0)
  }
  // The answer that the former location is empty is lost.
  await call('set_synced_location', { source_id, location_id: WAREHOUSE })
  shopify.nextAnswer = new Response(null, { status: 503 })
  await runJobs(backend).catch(() => {})
  // The location was emptied although the job failed. The next run reads 0 there and must not take
  // the 6 that were moved for sold.
  expect(shopify.levels[FLOOR]).toBe(0)
  await moveClock(backend, '10 minutes')
  expect(await counts(WAREHOUSE)).toEqual([6, 6])
  // The former location is closed.
  await call('set_synced_location', { source_id, location_id: FLOOR })
  delete shopify.levels[WAREHOUSE]
  // A location without a level tells nothing of sales; reading it as 0 would book its 6 as sold.
  expect(await counts()).toEqual([6, 6])
})

test('what is sold after an import broke off stays sold', async () => {
  const { shopify, connect, sell, counts, rows } = await openStore()
  shopify.more = Array.from({ length: 200 }, (_, at) => ({ sku: `MUG-${at}`, handle: `mug-${at}` }))
  // Makes the import fail at the last of the 200 products in the list.
  await backend.database.query(
    `create function app.break_off() returns trigger language plpgsql as $$ begin raise 'Gone'; end $$`,
  )
  await backend.database.query(
    `create trigger break_off before insert on products for each row when (new.name = 'MUG-199') execute function app.break_off()`,
  )
  await connect('failed')
  // The trigger depends on the function, so without `cascade` Postgres would refuse the drop.
  await backend.database.query('drop function app.break_off() cascade')
  await sell()
  shopify.more = []
  await connect()
  // Only the shop's figure is taken from `counts`, since several variants may have stock rows by
  // now; the sum below covers them all.
  expect((await counts())[1]).toBe(9)
  expect(await rows('select sum(stock)::int as stock from inventory_tracking where store_id = $1')).toEqual([
    { stock: 9 },
  ])
})

test('a shop in another currency shares its stock, not its prices', async () => {
  const { shopify, connect, counts, rows } = await openStore()
  await rows(`update stores set currency = 'KES' where id = $1`)
  await connect()
  // Prices in the shop now mean another currency than the store's, so the import reports `partial`
  // and leaves the 640. A count has no currency and still follows the shop to 7.
  shopify.currency = 'USD'
  await rows('update product_variants set price = 640 where store_id = $1')
  await connect('partial')
  expect(await rows('select price from product_variants where store_id = $1')).toEqual([{ price: 640 }])
  shopify.levels[FLOOR] = 7
  await levelChanged()
  expect(await counts()).toEqual([7, 7])
})

test('a lapsed token is refreshed; a refused refresh asks for a new sign-in, which catches up', async () => {
  const { shopify, connect, sell, counts, alerts } = await openStore()
  shopify.tokenLife = 1
  await connect()
  await sell()
  expect(await counts()).toEqual([9, 9])
  expect(shopify.grants).toBeGreaterThan(2)

  shopify.grants++
  await sell()
  expect(await counts()).toEqual([8, 9])
  expect(await alerts()).toHaveLength(1)
  shopify.tokenLife = 3600
  await connect()
  expect(await counts()).toEqual([8, 8])
})

test('what was sold while the shop was disconnected stays sold on both sides when it is connected again', async () => {
  const { shopify, call, connect, sell, counts } = await openStore()
  await connect()
  await call('disconnect')
  // Three sales here and one in the shop while nothing is exchanged: 10 - 3 - 1 = 6 once connected
  // again.
  for (const _ of [1, 2, 3]) await sell()
  shopify.levels[FLOOR] = 9
  expect(await counts()).toEqual([7, 9])
  await connect()
  expect(await counts()).toEqual([6, 6])
})

test('uninstalling the app tells the store once, and only for the shop that the body names', async () => {
  const { connect, rows, alerts } = await openStore()
  await connect()
  // The header names `DOMAIN` in both cases, but the signature covers only the body, so the body
  // decides which shop is meant.
  await webhook('app/uninstalled', { myshopify_domain: 'other.myshopify.com' })
  expect(await alerts()).toEqual([])
  for (const _ of ['first', 'again']) await webhook('app/uninstalled', { myshopify_domain: DOMAIN })
  expect(await alerts()).toHaveLength(1)
  // While this flag is set, `syncStock` neither empties a location left behind nor makes Shopify
  // start counting an item.
  expect(
    await rows('select needs_write_inventory from merchant_ingestion_sources where store_id = $1'),
  ).toEqual([{ needs_write_inventory: true }])
})
