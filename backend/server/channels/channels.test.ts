import { afterAll, expect, onTestFinished, test } from 'vitest'
import type { ChannelPreview } from '../../../src/services/integrations/sales-channels.ts'
import { actAs, openTestApp } from '../../testing/app-client.ts'
import { connectorOf, routeToStandIn } from '../../testing/connectors.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addProduct } from '../../testing/past-sales.ts'
import {
  ACCOUNT_ID,
  CHANNEL_HOSTS,
  openChannels,
  REFUSAL,
  SHOP,
  shopifyReturn,
} from '../../testing/sales-channels.ts'
import { addEmployee, openShop } from '../../testing/shops.ts'
import { channelSweep, reviewSweep } from './channels.jobs.ts'

const backend = await openTestApp()
/**
 * Imported dynamically because a static import would be evaluated before openTestApp has run.
 */
const { saveChannelFixes } = await import('@/features/integrations/sales-channels/fixes/save-channel-fixes')
afterAll(() => backend.close())

const redirect_uri = `${backend.settings.publicUrl}/settings/sales-channels`

async function openStore(provider: 'google' | 'meta' | 'shopify') {
  const shop = await openShop(backend, 'Channels')
  // The shop's id is passed as $1 to each statement, so a caller's own values begin at $2.
  const sql = (text: string, ...values: unknown[]) => backend.database.query(text, [shop.id, ...values])
  await sql(`update stores set currency = 'USD' where id = $1`)
  const outside = await openChannels()
  routeToStandIn(backend, CHANNEL_HOSTS, outside)
  const oauth = connectorOf(backend, shop, 'channel-oauth')
  const sync = connectorOf(backend, shop, 'sales-channel-sync')
  onTestFinished(async () => {
    await oauth.call('disconnect', { provider })
    await outside.close()
  })
  const client = backend.client(shop.token)
  // Written with the shop's own token, not as the database's owner. The label is lower case here
  // and comes out as "US" in the payload that the first test expects, which is also the form
  // configErrorsOf accepts.
  const { data: channel } = await client
    .from('sales_channels')
    .upsert({ store_id: shop.id, provider, feed_label: 'us', content_language: 'en' })
    .select()
    .single()
    .throwOnError()
  // Begins a sign-in and hands back the state from the consent address, which finish needs. The
  // shop name matters to Shopify's branch; the others don't read it.
  async function start() {
    const { consent_url } = await oauth.call('start', { provider, redirect_uri, shop: 'Corner' })
    return new URL(consent_url).searchParams.get('state') ?? ''
  }
  // Sends what any of the three sign-ins reads: Google and Meta take the account's id, Shopify
  // takes the signed params. The added section stands for what our own redirect appends, and the
  // callback has to drop it before the signature is checked. Entries in changes replace whole
  // fields, so a test that passes params loses the section too.
  const finish = (state: string, changes: object = {}) =>
    oauth.finish(state, {
      provider,
      redirect_uri,
      account_id: ACCOUNT_ID,
      params: { ...shopifyReturn(state), section: 'sales-channels' },
      ...changes,
    })
  const row = async () => (await sql('select * from sales_channels where store_id = $1'))[0]
  return {
    ...{ shop, sql, outside, oauth, sync, client, channel, start, finish, row },
    // Asserts as well as connects, so a failed sign-in stops the test here and not at a later,
    // less telling line.
    connect: async () => expect(await finish(await start())).toEqual({ connected: true }),
    preview: (): Promise<ChannelPreview> => sync.call('preview', { provider }),
    // Oldest first, so at(-1) is the latest run.
    runs: () => sql('select * from channel_sync_logs where store_id = $1 order by created_at'),
    // Selects no columns, since the number of rows is what the tests compare.
    bells: (event: string) =>
      sql('select from transactional_notification_logs where store_id = $1 and trigger_key = $2', event),
    // Adds a product with one variant, whose SKU becomes the name followed by "-1", as in "Tea-1".
    // The update finds the product by name, so names within a store must differ.
    async add(name: string, brand: string | null = 'Acme') {
      const [variant] = await addProduct(backend, shop.id, {
        name,
        category: name,
        variants: [{ name: '1', price: 12.5, cost: 0 }],
      })
      // The markup, the entity and the relative image path are there to be converted: Google and
      // Meta get "Hot & good" as plain text, Shopify keeps "Hot &amp; good" as HTML, and Meta's
      // image link is completed with the public URL.
      await sql(
        `update products set brand = $3, description = '<p>Hot &amp; good</p>', image = '/p.webp' where store_id = $1 and name = $2`,
        name,
        brand,
      )
      return { productId: variant?.productId ?? '', variantId: variant?.id ?? '' }
    },
    // The call merely asks for a run; the sending happens in the jobs. Tests that want to step in
    // between make the call themselves.
    async push() {
      await sync.call('', { channel_id: channel.id })
      await runJobs(backend)
    },
  }
}

// One price of 12.5 takes three forms: Google gets micros, 12.5 × 1,000,000 = 12500000, Meta gets
// "12.50 USD", and Shopify gets "12.5" without a currency.
test.each([
  [
    'google',
    {
      feedLabel: 'US',
      productAttributes: {
        brand: 'Leaf',
        description: 'Hot & good',
        price: { amountMicros: '12500000', currencyCode: 'USD' },
      },
    },
  ],
  [
    'meta',
    {
      brand: 'Leaf',
      description: 'Hot & good',
      price: '12.50 USD',
      availability: 'in stock',
      image_link: `${backend.settings.publicUrl}/p.webp`,
    },
  ],
  [
    'shopify',
    { vendor: 'Leaf', descriptionHtml: 'Hot &amp; good', status: 'ACTIVE', variants: [{ price: '12.5' }] },
  ],
] as const)(
  '%s: a push is previewed, fixed and sent, and a rejection keeps its reason',
  async (provider, sent) => {
    const store = await openStore(provider)
    const tea = await store.add('Tea', null)
    await store.add('Replica')
    expect(await store.preview()).toMatchObject({
      summary: { total: 2, ready: 1, rejected: 1 },
      items: [{ sku: 'Tea-1', errors: [{ code: 'required', field: 'brand' }] }, { status: 'ready' }],
    })
    // saveChannelFixes is given no token, so the user it acts for has to be set beforehand.
    actAs(backend, store.shop.token)
    // The spaces around the brand must be gone by the time it is sent: the table above expects
    // "Leaf".
    await saveChannelFixes(store.shop.id, { ...tea, fixes: { brand: ' Leaf ' } })
    expect((await store.preview()).summary.rejected).toBe(0)

    await store.connect()
    // Asked for once here and again inside push before any job has run. The list below still holds
    // a single run, so the second request joins the first.
    await store.sync.call('', { channel_id: store.channel.id })
    await store.push()
    expect(Object.fromEntries(store.outside.listings)).toMatchObject({ 'Tea-1': sent })
    expect(await store.runs()).toMatchObject([
      {
        status: 'partial',
        trigger: 'manual',
        items_total: 2,
        items_pushed: 1,
        errors: [{ sku: 'Replica-1', reasons: [expect.stringContaining(REFUSAL)] }],
      },
    ])
    expect(await store.bells('channel_sync_failed')).toHaveLength(1)

    // The channel would go on showing the old price.
    await store.sql(`update products set brand = '' where store_id = $1`)
    await store.push()
    expect([...store.outside.listings.keys()]).toEqual([])
    // A blank brand counts as missing. Both products are now held back, Tea-1 is withdrawn, and
    // with 2 of 2 rejected the run is failed where it was partial before.
    expect((await store.runs()).at(-1)).toMatchObject({ status: 'failed', items_rejected: 2 })
    await store.sql(`update products set brand = 'Leaf' where store_id = $1`)
    await store.push()
    expect([...store.outside.listings.keys()]).toEqual(['Tea-1'])

    // Products taken offline are no longer part of the catalogue, so their listings go and so do
    // their status rows, including the one that held Replica's refusal.
    await store.sql('update products set is_online_enabled = false where store_id = $1')
    await store.push()
    expect(store.outside.listings.size).toBe(0)
    expect(await store.sql('select from channel_item_status where store_id = $1')).toEqual([])
  },
)

// In 4006381333931 the first twelve digits, weighted 1 and 3 in turn, add up to 89, so the check
// digit 1 is right. 2000000412443 has a right check digit as well, but numbers that begin with 2
// are for use within a store and identify nothing elsewhere. In 12345678 the weighted sum is 60,
// which calls for a 0 at the end, not an 8.
test.each([
  ['a manufacturer’s number', '4006381333931', true],
  ['one from the store’s own labels', '2000000412443', false],
  ['one with a wrong check digit', '12345678', false],
])('a barcode is pushed as GTIN only if Google takes it: %s', async (_, barcode, identifierExists) => {
  const store = await openStore('google')
  await store.add('Tea')
  // The type follows the length, so that a refusal is due to the number and not to a type that
  // doesn't fit it.
  const type = barcode.length === 8 ? 'EAN8' : 'EAN13'
  await store.sql(
    'update product_variants set barcode = $2, barcode_type = $3 where store_id = $1',
    barcode,
    type,
  )
  expect((await store.preview()).items).toMatchObject([
    { payload: { productAttributes: { identifierExists } } },
  ])
})

// The same number that the Google test above sees turned down as a GTIN; here it has to come
// through unchanged.
test('Shopify gets the barcodes of the store’s own labels, which its tills scan', async () => {
  const store = await openStore('shopify')
  await store.add('Tea')
  await store.sql(
    `update product_variants set barcode = '2000000412443', barcode_type = 'EAN13' where store_id = $1`,
  )
  expect((await store.preview()).items).toMatchObject([
    { payload: { variants: [{ barcode: '2000000412443' }] } },
  ])
})

test('a fix goes into the specification sheet, whose GTIN and condition win; private fields go only when chosen', async () => {
  const store = await openStore('google')
  const tea = await store.add('Tea')
  // These are the variant's own values. The "12" is reported as a fault because of its length, and
  // the condition is sent in capitals.
  await store.sql(`update product_variants set gtin = '12', condition = 'refurbished' where store_id = $1`)
  expect((await store.preview()).items).toMatchObject([
    { errors: [{ field: 'gtin' }], payload: { productAttributes: { condition: 'REFURBISHED' } } },
  ])
  actAs(backend, store.shop.token)
  const fix = (fixes: object) => saveChannelFixes(store.shop.id, { ...tea, fixes })
  // A fix is stored in the specification sheet, and without a template there is no sheet to put it
  // in.
  await expect(fix({ gtin: '4006381333931' })).rejects.toThrow('No specification template')
  await store.sql(
    `insert into specification_templates (store_id, name, category_id) select $1, 'Tea', id from categories where store_id = $1`,
  )
  await fix({ gtin: '4006381333931' })
  // Saved separately from the GTIN. The preview below shows both, so a later fix leaves the
  // earlier one in place, and both win over the variant's "12" and "refurbished".
  await fix({ condition: 'used' })
  // Of the three fields only origin is public. Batch is private but gets named in
  // custom_field_names below, and margin is private and not named, so the payload must hold
  // exactly batch and origin.
  await store.sql(
    `with defined as (
       insert into custom_field_definitions (store_id, entity_type, field_name, field_label, field_type, owner_scope, is_public)
       select $1, 'products', name, name, 'text', 'store', name = 'origin' from unnest('{origin,batch,margin}'::text[]) name
       returning field_name)
     insert into custom_field_values (store_id, entity_type, entity_id, field_name, value)
     select $1, 'products', $2, field_name, 'x' from defined`,
    tea.productId,
  )
  await store.sql(`update sales_channels set custom_field_names = '{batch}' where store_id = $1`)
  expect((await store.preview()).items).toMatchObject([
    {
      status: 'ready',
      payload: {
        productAttributes: { gtins: ['4006381333931'], condition: 'USED' },
        customAttributes: [{ name: 'batch' }, { name: 'origin' }],
      },
    },
  ])
})

test('the schedule keeps the cadence, outlasts an outage, and stops at an expired sign-in', async () => {
  const store = await openStore('google')
  await store.add('Tea')
  await store.connect()
  // Moves the clock before the sweep runs, then returns the statuses of all runs so far, oldest
  // first. Failing jobs are tolerated because the outages here are intended.
  async function after(interval: string) {
    await moveClock(backend, interval)
    await runJobs(backend, { schedules: [channelSweep], mayFail: true })
    return (await store.runs()).map(({ status }) => status)
  }
  // A sweep right after the sign-in leaves no finished run behind: an hour later the list holds
  // just the run that the outage is delaying.
  await runJobs(backend, { schedules: [channelSweep] })
  store.outside.failNext('down')
  // An outage keeps the run open. Twelve hours later that same run has succeeded, so the list
  // still has one entry and not a failed one beside a new one.
  expect(await after('1 hour')).toEqual(['in_progress'])
  expect(await after('12 hours')).toEqual(['success'])
  store.outside.issuer.valid.refresh = 'revoked'
  store.outside.failNext('refuse')
  expect(await after('12 hours')).toEqual(['success', 'failed'])
  expect(await store.row()).toMatchObject({
    status: 'error',
    last_sync_error: expect.stringContaining('Connect it again'),
  })
  // Two days would be time for several runs, but a channel in the error state is left alone until
  // someone connects it again, and the owner is told once.
  expect(await after('2 days')).toHaveLength(2)
  expect(await store.bells('integration_disconnected')).toHaveLength(1)
})

test('after a longer outage a channel gets the new prices within the hour, and the store one notice', async () => {
  const store = await openStore('meta')
  await store.add('Tea')
  await store.connect()
  await store.push()
  await store.sql('update product_variants set price = 20 where store_id = $1')
  await store.sync.call('', { channel_id: store.channel.id })
  // The first run and the one after it give up.
  for (let attempt = 0; attempt < 10; attempt++) {
    // Set again for each attempt. Ten failures in a row show up below as two failed runs, and the
    // longer wait after the fifth attempt falls between them.
    store.outside.failNext('down')
    await runJobs(backend, { mayFail: true })
    await moveClock(backend, attempt === 4 ? '1 hour' : '10 minutes')
  }
  // Unlike an expired sign-in, an outage leaves the channel connected, which is what lets a later
  // run start without anyone's help.
  expect(await store.row()).toMatchObject({ status: 'connected', last_sync_status: 'failed' })
  await moveClock(backend, '1 hour')
  await runJobs(backend)
  expect(store.outside.listings.get('Tea-1')).toMatchObject({ price: '20.00 USD' })
  expect((await store.runs()).map(({ status }) => status)).toEqual(['success', 'failed', 'failed', 'success'])
  // Two runs failed in a row, yet there is one notice.
  expect(await store.bells('channel_sync_failed')).toHaveLength(1)
  // No job is left over, so the recovery hasn't queued further runs.
  expect(await runJobs(backend)).toEqual([])
})

/** Two stores of one owner, both connected to Google. */
async function openBranches() {
  const store = await openStore('google')
  await store.add('Tea')
  const [other] = await store.sql(
    `insert into stores (store_name, store_code, owner_id) select 'Branch', upper(left(gen_random_uuid()::text, 6)), owner_id
     from stores where id = $1 returning id`,
  )
  const branchId = String(other?.id)
  // The owner's token is kept and just the store's id is exchanged, so the same user acts for the
  // second store.
  const branch = connectorOf(backend, { ...store.shop, id: branchId }, 'channel-oauth')
  const { consent_url } = await branch.call('start', { provider: 'google', redirect_uri })
  const state = new URL(consent_url).searchParams.get('state') ?? ''
  await branch.finish(state, { provider: 'google', redirect_uri, account_id: ACCOUNT_ID })
  await store.connect()
  return { store, branch, branchId }
}

test('an agency’s other client stays connected to Google', async () => {
  const { store, branchId } = await openBranches()
  const { refresh } = store.outside.issuer.valid
  const otherClient = await openShop(backend, 'Client')
  // Puts both stores under an agency with its own Google app and gives the branch to the other
  // client's owner. The stores now share the app but not the owner, so a check that looked at the
  // owner alone would miss that the grant is still in use.
  await store.sql(
    `with agency as (insert into agencies (name, slug, status) values ('Harbour', 'harbour', 'active') returning id),
       app as (insert into agency_integrations (agency_id, provider, enabled, config)
         select id, 'google_channel', true, '{"client_id": "harbour", "client_secret": "hidden"}' from agency)
     update stores set agency_id = agency.id,
       owner_id = case when stores.id = $1 then stores.owner_id else (select owner_id from stores where id = $3) end
     from agency where stores.id in ($1, $2)`,
    branchId,
    otherClient.id,
  )
  await store.oauth.call('disconnect', { provider: 'google' })
  expect(store.outside.issuer.valid.refresh).toBe(refresh)
})

test('the owner’s other store stays connected to Google, and the last to leave revokes the grant', async () => {
  const { store, branch } = await openBranches()
  await branch.call('disconnect', { provider: 'google' })
  // A real push proves that the remaining store's tokens still work; its row alone would say
  // connected even if the grant had been revoked.
  await store.push()
  expect(await store.row()).toMatchObject({ status: 'connected', last_sync_status: 'success' })
  await store.oauth.call('disconnect', { provider: 'google' })
  expect(store.outside.issuer.valid.refresh).toBe('')
})

test('a channel that is connected again gets at once what changed meanwhile', async () => {
  const store = await openStore('meta')
  await store.add('Tea')
  await store.connect()
  await store.push()
  // The disconnection keeps the row with its last sync, by which the callback later recognises a
  // channel that has pushed before.
  await store.oauth.call('disconnect', { provider: 'meta' })
  await store.sql('update product_variants set price = 20 where store_id = $1')
  await store.connect()
  // No push is asked for here. The callback itself started the run, because the channel had been
  // synced before.
  await runJobs(backend)
  expect(store.outside.listings.get('Tea-1')).toMatchObject({ price: '20.00 USD' })
})

test('a rate limit part-way pauses the push, which then sends the rest', async () => {
  const store = await openStore('shopify')
  await store.add('Mug')
  await store.add('Tea')
  await store.connect()
  // The hook trips the limit right after the first listing. At the second listing the size is 2,
  // so the resumed push isn't stopped again.
  store.outside.shop.onListed = () => {
    if (store.outside.listings.size === 1) store.outside.failNext('busy')
  }
  await store.push()
  expect([...store.outside.listings.keys()]).toEqual(['Mug-1'])
  await moveClock(backend, '1 minute')
  await runJobs(backend)
  // One run with 2 items pushed: the pause neither ends the run nor loses the count of what was
  // sent before it.
  expect(await store.runs()).toMatchObject([{ status: 'success', items_pushed: 2 }])
})

test('a new country or language takes the listings out of the former one', async () => {
  const store = await openStore('google')
  await store.add('Tea')
  await store.connect()
  await store.push()
  await store.sql(`update sales_channels set feed_label = 'GB' where store_id = $1`)
  await store.push()
  // Google's listings are addressed by an encoded name. Decoded, its last part reads language,
  // label and SKU, as in "en~US~Tea-1", so a changed label makes a different listing and the
  // former one has to be deleted by its former name.
  const removed = () =>
    store.outside.requests
      .filter(({ method }) => method === 'DELETE')
      .map(({ path }) => Buffer.from(path.split('/').at(-1) ?? '', 'base64url').toString())
  expect(removed()).toEqual(['en~US~Tea-1'])
  // A further push mustn't delete the former listing a second time.
  await store.push()
  expect(removed()).toHaveLength(1)
  expect(store.outside.listings.get('Tea-1')).toMatchObject({ feedLabel: 'GB' })
})

test('missing settings hold back the whole catalogue', async () => {
  const store = await openStore('google')
  await store.add('Tea')
  await store.connect()
  // An empty label fails the pattern in configErrorsOf, which asks for 1 to 20 characters. The
  // error belongs to the channel but is shown on the item, so nothing can be sent.
  await store.sql(`update sales_channels set feed_label = '' where store_id = $1`)
  expect((await store.preview()).items).toMatchObject([{ errors: [{ code: 'config', field: 'feed_label' }] }])
  await store.push()
  expect(await store.row()).toMatchObject({ last_sync_status: 'failed' })
  expect(store.outside.listings.size).toBe(0)
})

test('a SKU that the shop already has is repriced, and its product is neither replaced nor copied', async () => {
  const store = await openStore('shopify')
  await store.add('Tea')
  // A variant that the shop had before the channel was connected, with the SKU that Tea would get.
  store.outside.shopsOwn.push({ id: 'v1', sku: 'Tea-1', product: { id: 'p1', handle: 'tea' } })
  await store.connect()
  await store.push()
  // Nothing new was listed. The last request changes the price of v1 under its own product p1 and
  // carries no new product.
  expect(store.outside.listings.size).toBe(0)
  expect(store.outside.requests.at(-1)?.json).toMatchObject({
    variables: { productId: 'p1', variants: [{ id: 'v1', price: '12.5' }] },
  })
})

test("prices are converted at the store's rate, and never sent under another currency's name", async () => {
  const store = await openStore('meta')
  await store.add('Tea')
  await store.connect()
  // The currency is given in lower case and passes as a code, so the error is about the missing
  // rate and not about the spelling.
  await store.sql(`update sales_channels set target_currency = 'jpy' where store_id = $1`)
  expect((await store.preview()).items).toMatchObject([
    { errors: [{ code: 'config', field: 'target_currency' }] },
  ])
  await store.push()
  expect(store.outside.listings.size).toBe(0)
  await store.sql(
    `insert into store_currencies (store_id, currency_code, exchange_rate) values ($1, 'JPY', 150.1)`,
  )
  await store.push()
  // 12.5 × 150.1 = 1876.25, rounded to whole yen because the yen has no smaller unit, then written
  // with the two decimals of Meta's format.
  expect(store.outside.listings.get('Tea-1')).toMatchObject({ price: '1876.00 JPY' })
})

test('a shop that sells in another currency is sent nothing', async () => {
  const store = await openStore('shopify')
  await store.add('Tea')
  // The shop's prices are plain numbers without a currency, so 12.5 KES would be read there as
  // 12.5 USD.
  await store.sql(`update stores set currency = 'KES' where id = $1`)
  await store.connect()
  await store.push()
  expect(store.outside.listings.size).toBe(0)
  expect(await store.row()).toMatchObject({ last_sync_error: expect.stringContaining('sells in USD') })
})

test('a shop that is also imported from keeps its own prices, and its token until both are gone', async () => {
  const store = await openStore('shopify')
  await store.add('Tea')
  store.outside.shopsOwn.push({ id: 'v1', sku: 'Tea-1', product: { id: 'p1', handle: 'tea' } })
  // The source's address is the shop's domain. Disconnecting compares it with the channel's
  // account_id to see whether the import needs the same token.
  const importFrom = (shop: string) =>
    store.sql(
      `insert into merchant_ingestion_sources (store_id, name, source_type, feed_url) values ($1, 'Shop', 'shopify_pull', $2)`,
      shop,
    )
  const stopImporting = () => store.sql('delete from merchant_ingestion_sources where store_id = $1')
  const disconnect = () => store.oauth.call('disconnect', { provider: 'shopify' })
  // The token's name ends in the store's id, which keeps other stores' tokens out of the result.
  const tokens = () => store.sql(`select from app.secrets where name like 'shopify%' || $1`)
  await store.connect()
  await importFrom(SHOP)
  await store.push()
  // The same set-up without an import is repriced in an earlier test. With the import the shop is
  // where prices come from, so sending ours back would overwrite their source.
  expect(JSON.stringify(store.outside.requests)).not.toContain('productVariantsBulkUpdate')
  await stopImporting()
  // The import has ended but the channel is still connected, so the token stays. The next steps
  // check the reverse, a disconnection while the import goes on.
  expect(await tokens()).toHaveLength(1)
  await importFrom(SHOP)
  await disconnect()
  expect(await tokens()).toHaveLength(1)

  await store.connect()
  await stopImporting()
  // An import from a different shop doesn't use this shop's token, so it mustn't keep it alive.
  await importFrom('other.myshopify.com')
  await disconnect()
  expect(await tokens()).toEqual([])
})

test('a selected extension carries the push in place of the channel', async () => {
  const store = await openStore('meta')
  await store.add('Tea')
  await store.connect()
  // Registers the extension and selects it for the interface that clientOf looks up. Its code
  // refuses the first item it is given.
  await store.sql(
    `with own as (
       insert into merchant_extensions (store_id, name, enabled, tier, kind, provides, execution, is_sync, code)
       values ($1, 'Own', true, 'function', 'automation', 'SalesChannelProvider', 'hosted', false, $2) returning id)
     insert into store_provider_selection (store_id, interface, extension_id) select $1, 'SalesChannelProvider', id from own`,
    `export default (event) => ({ rejected: [{ sku: event.data.items[0].sku, reason: 'Not here' }] })`,
  )
  await store.push()
  expect(store.outside.listings.size).toBe(0)
  // The extension's reason arrives in the run unchanged, and the empty listings show that the
  // channel itself was not sent the item.
  expect(await store.runs()).toMatchObject([{ errors: [{ sku: 'Tea-1', reasons: ['Not here'] }] }])
})

test('forged returns, foreign accounts and callers without the right connect nothing', async () => {
  const google = await openStore('google')
  // Well-formed, but never issued by start, so it can't be redeemed.
  expect((await google.finish(btoa('{"provider":"google"}'))).error.code).toBe('invalid_state')
  // The state is genuine this time; what fails is opening the account with the new token.
  expect((await google.finish(await google.start(), { account_id: '1' })).error.code).toBe('provider_refused')
  const cashier = await addEmployee(backend, google.shop, 'cashier')
  expect((await google.sync.call('preview', { provider: 'google' }, cashier)).error.code).toBe('forbidden')
  // A user who may edit the channel's settings still can't write these columns directly. Otherwise
  // a store could declare itself connected, or point its channel at an account that no sign-in has
  // opened.
  for (const change of [{ status: 'connected' }, { account_id: '1' }, { provider: 'meta' }] as const) {
    expect(
      (await google.client.from('sales_channels').update(change).eq('id', google.channel.id)).error,
    ).not.toBeNull()
  }
  expect((await google.sync.call('', { channel_id: google.channel.id })).error.code).toBe('not_connected')

  const shopify = await openStore('shopify')
  const state = await shopify.start()
  // The shop is changed after signing, so the signature no longer fits the parameters.
  const params = { ...shopifyReturn(state), shop: 'other.myshopify.com' }
  expect((await shopify.finish(state, { params })).error.code).toBe('invalid_signature')
  const elsewhere = await shopify.oauth.call('start', {
    provider: 'shopify',
    redirect_uri,
    shop: 'evil.example',
  })
  expect(elsewhere.error.code).toBe('invalid_shop')
  // The state that came with the wrong signature completes the sign-in here, so a refused return
  // doesn't use it up.
  await shopify.finish(state)
  expect(await shopify.row()).toMatchObject({ status: 'connected', account_id: SHOP })
  // Another store's channel gets the same answer as one that isn't connected, which doesn't give
  // away that it exists.
  expect((await google.sync.call('', { channel_id: shopify.channel.id })).error.code).toBe('not_connected')

  // Comes last because the settings belong to the backend that both stores use, and start asks for
  // the app before anything else.
  backend.settings.oauthApps = {}
  const { error } = await google.oauth.call('start', { provider: 'google', redirect_uri })
  expect(error.message).toMatch(/not configured.*Whoever runs this platform/)
})

test.each(['google', 'meta'] as const)(
  '%s: what is disapproved after a push is listed, until it is approved',
  async (provider) => {
    const store = await openStore(provider)
    await store.add('Tea')
    await store.add('Mug')
    await store.connect()
    await store.push()
    const rejected = () =>
      store.sql(`select sku, reasons from channel_item_status where store_id = $1 and state = 'rejected'`)
    // A round of review is two sweeps an hour apart, with the queued jobs worked off each time.
    async function review() {
      await runJobs(backend, { schedules: [reviewSweep] })
      await moveClock(backend, '1 hour')
      await runJobs(backend, { schedules: [reviewSweep] })
    }
    await review()
    expect(await rejected()).toEqual([])
    store.outside.disapproved.add('Tea-1')
    await review()
    const found = [{ sku: 'Tea-1', reasons: [expect.objectContaining({ message: REFUSAL })] }]
    expect(await rejected()).toEqual(found)
    // A push that the channel accepts doesn't undo a disapproval. Tea stays listed as rejected
    // with its reason and is counted so in the run, which leaves Mug as the one item pushed.
    await store.push()
    expect(await rejected()).toEqual(found)
    expect((await store.runs()).at(-1)).toMatchObject({ items_pushed: 1, items_rejected: 1 })
    store.outside.disapproved.clear()
    await review()
    expect(await rejected()).toEqual([])
  },
)

test.each(['google', 'meta'] as const)(
  '%s: the products of a store that is closed are taken out, and listed again once it is open',
  async (provider) => {
    const store = await openStore(provider)
    await store.add('Tea')
    await store.connect()
    await store.push()
    // No push is asked for: the change to the store has to start the run by itself. The change is
    // put into the statement as text, so it must be a literal from this test.
    const listed = async (change: string) => {
      await store.sql(`update stores set ${change} where id = $1`)
      await runJobs(backend)
      return [...store.outside.listings.keys()]
    }
    expect(await listed(`is_active = false, marketplace_status = 'suspended'`)).toEqual([])
    expect(await listed(`is_active = true, marketplace_status = 'active'`)).toEqual(['Tea-1'])
    expect(await listed('online_store_enabled = false')).toEqual([])
    expect(await listed('online_store_enabled = true')).toEqual(['Tea-1'])

    // Opened again while the push that withdraws its products is under way.
    store.outside.failNext('down')
    await store.sql('update stores set online_store_enabled = false where id = $1')
    await runJobs(backend, { mayFail: true })
    await store.sql('update stores set online_store_enabled = true where id = $1')
    await moveClock(backend, '5 minutes')
    await runJobs(backend)
    expect([...store.outside.listings.keys()]).toEqual(['Tea-1'])
    expect((await store.runs()).map(({ status }) => status)).not.toContain('in_progress')
    expect(await store.row()).toMatchObject({ last_sync_status: 'success' })

    // A suspension while the channel is down.
    store.outside.failNext('down', 6)
    await store.sql('update stores set is_active = false where id = $1')
    for (let hour = 0; hour < 9; hour++) {
      await runJobs(backend, { schedules: [channelSweep], mayFail: true })
      await moveClock(backend, '1 hour')
    }
    expect(store.outside.listings.size).toBe(0)
    const runs = await store.runs()
    await moveClock(backend, '2 days')
    await runJobs(backend, { schedules: [channelSweep] })
    // With the store closed and its listings gone, the schedule has nothing to do and adds no more
    // runs.
    expect(await store.runs()).toHaveLength(runs.length)
  },
)
