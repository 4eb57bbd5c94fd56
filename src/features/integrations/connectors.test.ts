/*
 * Runs the connector services of the app against a real test backend, with a local server standing
 * in for the outside providers. The tests share that backend and server, and each opens a store of
 * its own and acts as its owner. They queue provider failures, run the background jobs by hand and
 * then look at what was sent, stored or logged. The backend has to be open and pointed at the
 * local server before the services are imported and called.
 */
import { inspect } from 'node:util'
import { afterAll, expect, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { describeAlert } from '../../../backend/server/notifications/describe-alert.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { moveClock, runJobs } from '../../../backend/testing/jobs.ts'
import { openShop } from '../../../backend/testing/shops.ts'
import { openStandIn } from '../../../backend/testing/stand-in.ts'

const backend = await openTestApp()
/**
 * The company lookup answers only the exact filter for DEFAULT, so another code finds nothing. Tax
 * is a fixed 7.25 whatever the cart holds, and the last route lets calls that are not listed
 * succeed with an empty object.
 */
const provider = await openStandIn({
  'GET /api/v2/utilities/ping': () => ({ authenticated: true }),
  'GET /api/v2/companies': ({ query }) => ({
    value: query.$filter === "companyCode eq 'DEFAULT'" ? [{ companyCode: 'DEFAULT' }] : [],
  }),
  'POST /api/v2/transactions/*': () => ({ totalTax: 7.25 }),
  'GET /2010-04-01/Accounts/:sid/Messages.json': () => ({ messages: [] }),
  'ALL *': () => ({}),
})
// From here on the backend reaches these four providers at the local server.
for (const name of ['avalara', 'resend', 'shippo', 'twilio'] as const)
  backend.settings.providerUrls[name] = provider.url
afterAll(() => Promise.all([backend.close(), provider.close()]))

/**
 * These imports are dynamic because static ones are evaluated before the body of the module, and
 * so before openTestApp has run.
 */
const { backendClient, setStoreContext } = await import('@/foundation/backend/backend-client')
const { quoteAutomaticTax, refundAutomaticTax, toTaxLines } = await import(
  '@/services/checkout/automatic-tax'
)
const { getIntegrationSettings } = await import('@/services/settings/store-settings-service')
const { saveAvalaraSettings } = await import('./avalara/avalara-service')
const { callConnector } = await import('./call-connector')
const messages = await import('./messages/messages-service')
const { saveShippoSettings, shippoSettingsOf } = await import('./shippo/shippo-service')

const sql = (text: string, ...values: unknown[]) => backend.database.query<{ id: string }>(text, values)
/**
 * Matches on the end of the path, so account ids and version prefixes do not matter.
 */
const sentTo = (path: string) => provider.requests.filter((request) => request.path.endsWith(path))
/**
 * Reads the activity through the same connector call as a client would, so access rules apply to
 * it too.
 */
const activityOf = async (id: string) =>
  (
    await callConnector<{ activity: object[] }>(id, 'notifications-config', {
      action: 'recent_activity',
      store_id: id,
    })
  ).activity

/**
 * The credentials share the marker SECRET, so that one search can find any of them in stored or
 * logged data.
 */
const RESEND = { api_key: 'SECRET-resend', from_email: 'hi@shop.test', from_name: 'Shop', reply_to: null }
const TWILIO = { account_sid: 'SECRET-sid', auth_token: 'SECRET-twilio', from_number: '+15551234567' }
const SHIPPO = { token: 'SECRET-shippo', testMode: true, defaultCarrier: '' }
const AVALARA = {
  environment: 'production',
  companyCode: 'DEFAULT',
  defaultTaxCode: '',
  addressValidation: false,
  accountId: 'SECRET-id',
  licenseKey: 'SECRET-key',
}

/**
 * Opens a shop and makes its owner the current user, for the test client as well as for code that
 * asks for the session. A second call therefore switches the user, while the id from the first
 * still names the other store.
 */
async function openStore() {
  const { id, token } = await openShop(backend, 'Harbour')
  actAs(backend, token)
  await setStoreContext(id)
  const session = { data: { session: Object({ access_token: token }) }, error: null }
  vi.spyOn(backendClient.auth, 'getSession').mockResolvedValue(session)
  await sql(`select app.provision_store($1, 'retail')`, id)
  return id
}

// Follows one order through its messages: first without a connected sender, then over Resend and
// Twilio with a failure in between, and last with a template that is switched off.
test('an edited template arrives once its order ships, also after an outage, and shows under Activity', async () => {
  const id = await openStore()
  const [order] = await sql(
    `insert into online_orders (store_id, order_number, total_amount, customer_email, customer_phone, tracking_number)
     values ($1, 'W-1', 10, 'ada@buyer.test', '+1 555 000 1111', 'T-9') returning id`,
    id,
  )
  // No sender is connected yet, so this first mail goes out through the platform and is found in
  // backend.mails, not at the provider.
  await runJobs(backend)
  expect(backend.mails.map(({ to, subject }) => `${to}: ${subject}`)).toContain(
    'ada@buyer.test: Your order W-1 has been received',
  )

  await messages.saveResend(id, RESEND)
  await messages.saveTwilio(id, TWILIO)
  // Both saves start from these values. The second replaces the trigger and switches the template
  // off.
  const template = {
    trigger_key: 'order_shipped',
    channel: 'email',
    subject: 'Off it goes',
    enabled: true,
  } as const
  await messages.saveTemplate(id, {
    ...template,
    tpl_body: '{{order_number}} travels as {{tracking_number}}',
  })
  // Being disabled, this template should leave a skipped entry in the activity and send no mail.
  await messages.saveTemplate(id, {
    ...template,
    trigger_key: 'order_delivered',
    tpl_body: 'Here',
    enabled: false,
  })
  await sql(`select app.move_order($1, 'shipped')`, order?.id)
  // The next two requests fail, so this run of the jobs may fail too. An hour later the retries
  // are due. The activity must then show two attempts for the mail: the failed one and the one
  // that got through.
  provider.failNext('down', 2)
  await runJobs(backend, { mayFail: true })
  await moveClock(backend, '1 hour')
  await runJobs(backend)
  expect(sentTo('/emails').at(-1)?.json).toMatchObject({
    from: '"Shop" <hi@shop.test>',
    subject: 'Off it goes',
    text: expect.stringContaining('W-1 travels as T-9'),
  })
  // The number was stored with spaces, as +1 555 000 1111, and has to reach the provider without
  // them.
  expect(sentTo('/Messages.json').at(-1)?.form).toMatchObject({
    To: '+15550001111',
    Body: expect.stringContaining('T-9'),
  })

  await sql(`select app.move_order($1, 'delivered')`, order?.id)
  await runJobs(backend)
  // The entries may come in any order and among others, hence arrayContaining.
  expect(await activityOf(id)).toEqual(
    expect.arrayContaining([
      expect.objectContaining({
        trigger_key: 'order_shipped',
        status: 'sent',
        provider: 'resend',
        attempts: 2,
      }),
      expect.objectContaining({ trigger_key: 'order_delivered', channel: 'email', status: 'skipped' }),
    ]),
  )
})

test('a customer who is added singly is welcomed, an imported list is not', async () => {
  const store_id = await openStore()
  // All names go into a single insert, and its size is what sets a list apart from one customer.
  const add = (...names: string[]) =>
    backendClient
      .from('customers')
      .insert(names.map((name) => ({ id: newId(), store_id, name, email: `${name}@join.test` })))
      .throwOnError()
  await add('ben', 'cleo')
  await add('ada')
  await runJobs(backend)
  // Matching against an array also checks its length, so a welcome to ben or cleo would fail the
  // test.
  expect(backend.mails.filter(({ to }) => to.endsWith('@join.test'))).toMatchObject([
    { to: 'ada@join.test', subject: expect.stringContaining('Welcome') },
  ])
})

// Takes one sale of 100 through its whole tax life. The store's own rate gives 10 and the provider
// quotes 7.25, so the totals 110 and 107.25 show which of the two was used.
test('the till charges the quoted tax and no other, a return reverses it, and an outage leaves the own rate for a minute', async () => {
  const id = await openStore()
  await sql(`update stores set settings = '{"returns_enabled": true}' where id = $1`, id)
  await sql(
    `insert into tax_settings (store_id, default_tax_rate, prices_include_tax) values ($1, 10, false)
     on conflict (store_id) do update set default_tax_rate = 10, prices_include_tax = false`,
    id,
  )
  const store = { p_store_id: id }
  await backendClient
    .rpc('create_product_with_variants', {
      ...store,
      p_product: { name: 'Kettle' },
      p_variants: [{ sku: 'K', price: 100, stock: 9 }],
    })
    .throwOnError()
  const { data: kettle } = await backendClient
    .from('inventory_view')
    .select('*')
    .eq('store_id', id)
    .single()
    .throwOnError()
  await saveAvalaraSettings(id, AVALARA)
  const cart = { storeId: id, shipTo: { country: 'US' }, lines: toTaxLines([{ ...kettle, quantity: 1 }]) }
  // The total is built from the same tax that is claimed, so a refusal is about the tax and not
  // about a sum that does not add up.
  const sell = (tax: number, tax_source: string | null = 'automatic') =>
    backendClient.rpc('create_pos_sale', {
      ...store,
      p_payload: {
        items: [{ variant_id: kettle.variant_id, quantity: 1 }],
        total: 100 + tax,
        payment_method: 'cash',
        tax_amount: tax,
        tax_source,
      },
    })

  await sql(`update tax_settings set default_country = 'KE' where store_id = $1`, id)
  // Posts to the route directly with an empty destination. The provider must then be asked about
  // KE, the default country that was just set for the store.
  await backend.fetch('http://merovant.test/v1/tax/resolve', {
    method: 'POST',
    headers: { 'x-auth-token': (await backendClient.auth.getSession()).data.session?.access_token ?? '' },
    body: JSON.stringify({ store_id: id, ship_to: {}, lines: cart.lines }),
  })
  expect(provider.requests.at(-1)?.json).toMatchObject({ addresses: { singleLocation: { country: 'KE' } } })

  // During an outage there is no quote, and the till may sell at the own rate: 100 plus 10, with
  // no automatic source named.
  provider.failNext('down')
  expect(await quoteAutomaticTax(cart)).toBeNull()
  expect((await sell(10, null)).error).toBeNull()

  expect(await quoteAutomaticTax(cart)).toMatchObject({ tax_amount: 7.25 })
  // A tax of 1 matches no quote, although one of 7.25 was just given. The refusal names 110, the
  // total at the store's own rate.
  expect((await sell(1)).error?.message).toContain('110')
  const { sale_id } = (await sell(7.25).throwOnError()).data
  // The invoice for the sale is sent by a job, so the jobs must run before the requests are
  // checked.
  await runJobs(backend)

  const [line] = await sql('select id from sale_items where sale_id = $1', sale_id)
  const [row] = await sql(
    `insert into returns (store_id, original_sale_id, return_number, return_type, reason_code, status)
     values ($1, $2, 'R-1', 'full_refund', 'wrong_size', 'processed') returning id`,
    id,
    sale_id,
  )
  // The return is written straight into the tables as already processed: 107.25 given back, of
  // which 7.25 is tax added on top of the price of 100.
  await sql(
    `insert into return_items (return_id, source_item_id, inventory_id, product_name, quantity_returned, unit_price, return_amount, added_tax, item_status)
     values ($1, $2, $3, 'Kettle', 1, 100, 107.25, 7.25, 'approved')`,
    row?.id,
    line?.id,
    kettle.variant_id,
  )
  expect(await refundAutomaticTax({ ...cart, docCode: `return:${row?.id}` })).not.toBeNull()
  // The sale is recorded with the tax that was charged, and the return mirrors it with negative
  // amounts. The override fixes the tax at those figures.
  expect(sentTo('/createoradjust').map(({ json }) => Object(json).createTransactionModel)).toMatchObject([
    { type: 'SalesInvoice', code: `pos:${sale_id}`, commit: true, taxOverride: { taxAmount: 7.25 } },
    {
      type: 'ReturnInvoice',
      lines: [{ amount: -100, taxCode: 'P0000000' }],
      taxOverride: { taxAmount: -7.25 },
    },
  ])

  // After a dropped connection the second quote is null as well, but without a new request: the
  // provider is left alone for a while, so that tills do not wait on it at each sale.
  provider.failNext('drop')
  expect(await quoteAutomaticTax(cart)).toBeNull()
  const requestCount = provider.requests.length
  expect(await quoteAutomaticTax(cart)).toBeNull()
  expect(provider.requests).toHaveLength(requestCount)
  // One second past the minute, so the pause has ended when the next quote is asked for.
  const inAMinute = Date.now() + 61_000
  const clock = vi.spyOn(Date, 'now').mockReturnValue(inAMinute)
  expect(await quoteAutomaticTax(cart)).toMatchObject({ tax_amount: 7.25 })
  // Gives the real time back, since the steps below must not run on the frozen clock.
  clock.mockRestore()

  // The store is told once that its own rates apply, and a key that works again needs nothing more.
  for (const status of [401, 403]) {
    // Both statuses for a refused key are tried in a row, and together they may leave only one
    // notice, as the count below checks.
    provider.failNext(new Response(null, { status }))
    expect(await quoteAutomaticTax(cart)).toBeNull()
  }
  expect(
    await sql(
      `select record_id from transactional_notification_logs where store_id = $1 and record_id = 'tax'`,
      id,
    ),
  ).toHaveLength(1)
  const alert = { event: 'integration_disconnected', count: 1, recordIds: ['tax'], earlier: [] }
  expect((await describeAlert(backend.database, id, alert))?.mail.text.join()).toMatch(
    /your tills charge your own tax rates.* plan may have lapsed/,
  )
  // The refusals start no pause like that of an outage: the next quote is answered at once.
  expect(await quoteAutomaticTax(cart)).toMatchObject({ tax_amount: 7.25 })

  // The other environment is saved without credentials for it, and no quote may come from that.
  await saveAvalaraSettings(id, { ...AVALARA, environment: 'sandbox', accountId: '', licenseKey: '' })
  expect(await quoteAutomaticTax(cart)).toBeNull()
})

// Two goods of 100 each, where only the radio is taxed, at 20 percent. Added on top that is 20;
// included in the price it is 100 × 20 / 120 = 16.67. A saving on the radio scales the quoted tax
// with the goods total: 20 off leaves 180 of 200, so 20 becomes 18 and the radio costs 80 + 18 =
// 98. With 95 off, 16.67 × 105 / 200 = 8.75 exceeds the 5 left for the radio, so it is spread by
// price: 8.33 for the book and 0.42 for the radio.
test.each([
  { isIncluded: false, saving: 0, quoted: 20, paid: [100, 120], taxes: [0, 20] },
  { isIncluded: true, saving: 0, quoted: 16.67, paid: [100, 100], taxes: [0, 16.67] },
  { isIncluded: false, saving: 20, quoted: 20, paid: [100, 98], taxes: [0, 18] },
  // More tax was charged than the radio cost.
  { isIncluded: true, saving: 95, quoted: 16.67, paid: [100, 5], taxes: [8.33, 0.42] },
])(
  'goods of different tax rates come back with their own tax, also after an exchange: included $isIncluded, saving $saving',
  async ({ isIncluded, saving, quoted, paid, taxes }) => {
    const id = await openStore()
    const call = { p_store_id: id }
    await sql(`select app.provision_store($1, 'retail')`, id)
    await sql(`update stores set settings = '{"returns_enabled": true}' where id = $1`, id)
    await sql('update tax_settings set prices_include_tax = $2 where store_id = $1', id, isIncluded)
    for (const name of ['Book', 'Radio']) {
      const p_variants = [{ sku: name, price: 100, cost_price: 10, stock: 9 }]
      await backendClient
        .rpc('create_product_with_variants', { ...call, p_product: { name }, p_variants })
        .throwOnError()
    }
    // Sorting by name puts the book first and the radio second. The expected amounts, the quoted
    // lines and goods[1] below rely on that order.
    const { data: goods } = await backendClient
      .from('inventory_view')
      .select('*')
      .eq('store_id', id)
      .order('name')
      .throwOnError()
    // The where clause inserts no promotion when the saving is 0, so offers is then empty.
    // Otherwise the value reads like 'Save $20'.
    const offers = await sql(
      `insert into promotions (store_id, name, type, value, status, start_date, end_date, bundle_products)
       select $1, 'Radio', 'bundle', 'Save $' || $2::integer, 'active', now() - interval '1 day', now() + interval '1 day',
         jsonb_build_array(jsonb_build_object('productId', $3::uuid, 'quantity', 1)) where $2 > 0 returning id`,
      id,
      saving,
      goods[1]?.product_id,
    )
    await saveAvalaraSettings(id, AVALARA)
    provider.failNext(
      Response.json({
        totalTax: quoted,
        lines: [0, quoted].map((tax, index) => ({ lineNumber: String(index + 1), tax })),
      }),
    )
    const lines = toTaxLines(goods.map((row) => ({ ...row, quantity: 1 })))
    // The answer is not used here, but the quote has to be made before the sale, which claims
    // automatic tax on the strength of it.
    await quoteAutomaticTax({ storeId: id, shipTo: { country: 'US' }, lines })
    const items = goods.map(({ variant_id }) => ({ variant_id, quantity: 1 }))
    // Sums both columns of the case. With a saving of 20 and tax on top, the sale is 198 in total
    // with 18 of tax.
    const [total = 0, tax_amount = 0] = [paid, taxes].map((amounts) =>
      amounts.reduce((sum, one) => sum + one),
    )
    const p_payload = { items, total, payment_method: 'cash', tax_amount, tax_source: 'automatic' }
    const { data } = await backendClient
      .rpc('create_pos_sale', { ...call, p_payload: { ...p_payload, applied_promotions: offers } })
      .throwOnError()

    // Returns all lines of a sale, checks what each is worth and approves the return. Processing
    // is left to the caller, who either exchanges or refunds it.
    async function bringBack(sale: string) {
      const { data: p_return_id } = await backendClient
        .rpc('create_return', {
          ...call,
          p_channel: 'pos',
          p_sale_id: sale,
          p_return_type: 'full_refund',
          p_reason_code: 'other',
          p_items: (await sql('select id from sale_items where sale_id = $1', sale)).map((line) => ({
            source_item_id: line.id,
            quantity: 1,
          })),
        })
        .throwOnError()
      const worth = await sql(
        `select return_amount::float8 as paid, tax_amount::float8 as tax from return_items
         where return_id = $1 order by product_name`,
        p_return_id,
      )
      // Paid includes the tax, and each line must come back with its own share and not with half
      // of the total.
      expect(worth).toEqual(taxes.map((tax, index) => ({ paid: paid[index], tax })))
      await backendClient.rpc('approve_return', { ...call, p_return_id }).throwOnError()
      return { ...call, p_return_id }
    }
    // The first return is swapped for the same goods, which makes a new sale. Bringing that one
    // back runs the same check, so the split of the tax must survive the exchange.
    const swap = { ...(await bringBack(data.sale_id)), p_replacements: items }
    const exchange = (await backendClient.rpc('process_exchange', swap).throwOnError()).data
    const refund = { ...(await bringBack(exchange.sale_id)), p_process_type: 'refund' }
    await backendClient.rpc('process_return', refund).throwOnError()
    await runJobs(backend)
    // The original sale and the final refund are reported to the provider. The return that was
    // exchanged must not be, which the next check covers.
    expect(sentTo('/createoradjust').map(({ json }) => Object(json).createTransactionModel.code)).toEqual(
      expect.arrayContaining([`pos:${data.sale_id}`, `return:${refund.p_return_id}`]),
    )
    expect(JSON.stringify(provider.requests)).not.toContain(`return:${swap.p_return_id}`)
  },
)

// The company is looked up while saving. The local server knows only DEFAULT, so the save must
// fail with the code in its message and leave no settings row behind.
test('Avalara is not connected to a company that the account lacks', async () => {
  const id = await openStore()
  await expect(saveAvalaraSettings(id, { ...AVALARA, companyCode: "O'Hara" })).rejects.toThrow(
    "no company with the code O'Hara",
  )
  expect(await getIntegrationSettings(id)).toEqual([])
})

test('two people who change a connector at once both have their way', async () => {
  const id = await openStore()
  const settings = async () => shippoSettingsOf((await getIntegrationSettings(id))[0])
  await saveShippoSettings(id, SHIPPO)
  // What both people had on screen before either saved. Passing it along lets a save tell a
  // changed field from one that was merely shown.
  const seen = await settings()
  await saveShippoSettings(id, { token: '', testMode: true, defaultCarrier: 'UPS', seen })
  // Changes only the test mode. The carrier is the same as in seen, so it does not count as a
  // change and the UPS saved a moment ago stays.
  await saveShippoSettings(id, { token: '', testMode: false, defaultCarrier: '', seen })
  expect(await settings()).toMatchObject({ testMode: false, defaultCarrier: 'UPS' })
})

// Lets the provider repeat each credential in its refusals, first while saving and later in use,
// and gathers whatever comes back, is stored or is printed. The marker SECRET must be nowhere in
// it.
test('a refused credential is not kept, and none comes back, stands in clear or reaches a log', async () => {
  const consoles = (['log', 'warn', 'error'] as const).map((level) => vi.spyOn(console, level))
  const id = await openStore()
  // Pairs each secret with the save that sends it, so that the refusal can quote exactly that
  // secret.
  const saves = [
    [RESEND.api_key, () => messages.saveResend(id, RESEND)],
    [TWILIO.auth_token, () => messages.saveTwilio(id, TWILIO)],
    [SHIPPO.token, () => saveShippoSettings(id, SHIPPO)],
    [AVALARA.licenseKey, () => saveAvalaraSettings(id, AVALARA)],
  ] as const
  const seen: unknown[] = []
  for (const [secret, save] of saves) {
    provider.failNext(Response.json({ message: `${secret} is wrong` }, { status: 401 }))
    // The rejection is kept as text, because an error message is one more place where a secret
    // could show.
    seen.push(await save().catch(String))
  }
  // Selecting no columns still gives one empty object for each row, so an empty array proves that
  // no secret was stored for this store.
  expect(await sql('select from app.secrets where name like $1', `%${id}`)).toEqual([])
  // The same saves again, now accepted, so that the rest of the test works with stored
  // credentials.
  for (const [, save] of saves) seen.push(await save())
  const settings = await getIntegrationSettings(id)
  expect(settings).toMatchObject([
    { notification_provider: 'resend', shippo_configured: true, avalara_configured: true },
  ])

  // Providers also repeat a credential when they refuse it later: in a test message, a job and a quote.
  const refuse = (secret: string) =>
    provider.failNext(Response.json({ message: `${secret} has lapsed` }, { status: 401 }))
  refuse(TWILIO.auth_token)
  // The pattern wants the provider's reason to come through while its lookahead rejects any
  // message that contains the marker.
  await expect(messages.sendTestMessage(id, { channel: 'sms', to: '+15550001111' })).rejects.toThrow(
    /^(?!.*SECRET).*has lapsed\. No message was sent/,
  )
  refuse(RESEND.api_key)
  await backendClient
    .from('customers')
    .insert({ id: newId(), store_id: id, name: 'Ada', email: 'ada@lapsed.test' })
    .throwOnError()
  await runJobs(backend)
  // With Resend refusing the key, the welcome still goes out, through the platform's own sender.
  expect(await activityOf(id)).toMatchObject([{ status: 'sent', provider: 'platform' }])
  refuse(AVALARA.licenseKey)
  const lines = [{ quantity: 1, amount: 5, item_code: 'tea' }]
  expect(await quoteAutomaticTax({ storeId: id, shipTo: { country: 'US' }, lines })).toBeNull()

  // The log entry may be written after the quote has returned, so the table is polled until it
  // shows up.
  await expect
    .poll(async () => JSON.stringify(await sql('select * from system_error_logs')))
    .toContain('has lapsed')
  for (const table of [
    'app.secrets',
    'app.jobs',
    'audit_log',
    'system_error_logs',
    'customer_message_activity',
  ])
    seen.push(await sql(`select * from ${table}`))
  const logged = consoles.flatMap((spy) => spy.mock.calls)
  // Proves that the spies caught the failed quote. Without it, the search for the marker could
  // succeed on empty logs.
  expect(inspect(logged)).toContain('avalara quote')
  // With depth null, inspect prints nested objects in full; by default it would cut them short and
  // could hide a secret.
  expect(JSON.stringify([seen, settings]) + inspect(logged, { depth: null })).not.toContain('SECRET')

  // Disconnecting clears the provider as well as the configured flag.
  await messages.disconnectSender(id, 'resend')
  expect(await getIntegrationSettings(id)).toMatchObject([
    { notification_provider: null, resend_configured: false },
  ])
})

test("another store's owner can neither read nor change a connector", async () => {
  const id = await openStore()
  await messages.saveResend(id, RESEND)
  // Makes the owner of a second store the current user, while id still names the first.
  await openStore()
  // Held as functions, so that each call starts only when the loop reaches it and its rejection is
  // caught there.
  const refused = [
    () => activityOf(id),
    () => messages.disconnectSender(id, 'resend'),
    () => messages.sendTestMessage(id, { channel: 'email', to: 'eve@rival.test' }),
    () => saveShippoSettings(id, SHIPPO),
    () => saveAvalaraSettings(id, AVALARA),
    () => callConnector(id, 'manage-api-keys', { action: 'create', environment: 'production', store_id: id }),
  ]
  // Checks the code of the cause, so that a call which fails for some other reason does not pass
  // as refused.
  for (const call of refused) await expect(call()).rejects.toMatchObject({ cause: { code: 'forbidden' } })
})
