import { afterAll, expect, onTestFinished, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { openScriptedModel } from '../../testing/language-model.ts'
import { addProduct } from '../../testing/past-sales.ts'
import { addEmployee, openShop } from '../../testing/shops.ts'
import { openStandIn, type Routes } from '../../testing/stand-in.ts'
import { describeAlert } from '../notifications/describe-alert.ts'
import { signatureOf } from '../payments/signature.ts'
import { storeSecret } from '../vault.ts'
import { checkOrder } from './order-check.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())
const query = (text: string, ...values: unknown[]) =>
  backend.database.query<Record<string, string>>(text, values)

const handler = (body: string) => `export default async function handler(event, ctx) { ${body} }`
const recipe = (...steps: object[]) => ({ tier: 'declarative', definition: { steps } })

async function openStore(routes?: Routes) {
  const shop = await openShop(backend, 'Ext')
  const receiver = await openStandIn(routes)
  onTestFinished(async () => {
    await query('delete from app.jobs')
    await receiver.close()
  })
  const post = async (path: string, body: object, token = shop.token) => {
    const response = await backend.fetch(`http://localhost${path}`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, apikey: token, 'content-type': 'application/json' },
      body: JSON.stringify({ storeId: shop.id, store_id: shop.id, ...body }),
    })
    return JSON.parse(await response.text())
  }
  const manage = (action: string, fields = {}, token?: string) =>
    post('/functions/v1/extensions-manage', { action, ...fields }, token)
  const draft = (fields: object) =>
    manage('create', {
      extension: {
        name: 'Mine',
        tier: 'function',
        kind: 'automation',
        trigger_event: 'payment.succeeded',
        enabled: true,
        ...fields,
      },
    })
  const create = async (fields: object): Promise<string> => (await draft(fields)).extension.id
  const client = backend.client(shop.token)
  const [variant] = await addProduct(backend, shop.id, {
    name: 'Tea',
    variants: [{ name: 'Tin', price: 10, cost: 4, stock: 99 }],
  })
  return {
    shop,
    receiver,
    post,
    manage,
    draft,
    create,
    client,
    variant,
    secret: (secret: string) => post('/functions/v1/encrypt-extension-credential', { alias: 'key', secret }),
    tryOut: async (id: string, input = {}) => (await manage('test_run', { extension_id: id, input })).result,
    runs: async (id: string) => (await manage('runs', { extension_id: id })).runs,
    provide: async (provides: string, code: string) => {
      const id = await create({ provides, trigger_event: 'post.published', code: handler(code) })
      await manage('select_provider', { interface: provides, extension_id: id })
      return id
    },
    sell: (changes = {}) =>
      client
        .rpc('create_pos_sale', {
          p_store_id: shop.id,
          p_payload: {
            checkout_key: crypto.randomUUID(),
            items: [{ variant_id: variant?.id ?? '', quantity: 1, price: 10 }],
            total: 10,
            payment_method: 'cash',
            payment_provider: 'cash',
            ...changes,
          },
        })
        .throwOnError(),
  }
}

test('choosing a provider that is off switches it on, unless its failures had paused it', async () => {
  const store = await openStore()
  const id = await store.create({ provides: 'SmsProvider', enabled: false, code: handler('return {}') })
  const choose = () => store.manage('select_provider', { interface: 'SmsProvider', extension_id: id })
  const inUse = () =>
    backend.database.query(`select id from app.selected_extension($1, 'SmsProvider')`, [store.shop.id])
  expect(await choose()).not.toHaveProperty('error')
  expect(await inUse()).toEqual([{ id }])

  await backend.database.query(`select app.pause_extension($1, 'It timed out.')`, [id])
  expect(await choose()).toMatchObject({ error: { message: expect.stringContaining('It timed out.') } })
  expect(await inUse()).toEqual([])
})

test('a hosted automation is tested and switched on, and a sale sends its request with the secret put in', async () => {
  const store = await openStore({ 'ALL *': ({ headers }) => ({ echo: headers.authorization }) })
  const id = await store.create({
    enabled: false,
    secret_refs: [await store.secret('sk-very-secret')],
    code: handler(`ctx.log('received', event.type, ctx.secret('key'))
      const response = await ctx.fetch('${store.receiver.httpsUrl}', {
        headers: { Authorization: 'Bearer ' + ctx.secret('key') }, body: { amount: event.data.amount } })
      return response.json()`),
  })
  expect(await store.tryOut(id, { amount: 1 })).toMatchObject({
    status: 'ok',
    output: { echo: 'Bearer [secret]' },
  })
  await store.sell()
  await store.manage('toggle', { id, enabled: true })
  await store.sell()
  await runJobs(backend)
  expect(store.receiver.requests.map(({ json, headers }) => [json, headers.authorization])).toEqual([
    [{ amount: 1 }, 'Bearer sk-very-secret'],
    [{ amount: 10 }, 'Bearer sk-very-secret'],
  ])
  const runs = await store.runs(id)
  expect(runs).toMatchObject([{ trigger: 'payment.succeeded', status: 'ok' }, { trigger: null }])
  expect(JSON.stringify(runs)).not.toContain('very-secret')
  expect(
    await query(
      `select from audit_log a where store_id = $1 and strpos(a::text, 'merchant_extensions') > 0`,
      store.shop.id,
    ),
  ).not.toEqual([])
})

test.each([
  ['loops', 'for (;;) {}', /too long/],
  ['backtracks', `/(a+)+$/.test('a'.repeat(60) + '!')`, /too long/],
  ['waits for ever', 'await new Promise(() => {})', /too long/],
  ['eats memory', 'const all = []; for (;;) all.push(new Uint8Array(8e6))', /memory/],
  ['recurses', 'const f = () => f() + 1; f()', /stack/],
  ['throws', `throw new Error('no\\0pe')`, /no.?pe/],
  ['is not JavaScript', '}{)', /unexpected|expecting/],
  ['reaches for the process', `return ctx.log.constructor('return process')().env`, /process.* not defined/],
  ['reaches for the files', `return import('node:fs')`, /module/],
  ['reaches for a private address', `await ctx.fetch('https://169.254.169.254/')`, /public internet/],
  ['names a secret that it lacks', `ctx.secret('key')`, /No secret/],
  [
    'floods the host with forged messages',
    `const text = JSON.stringify({ log: 'x'.repeat(5e5) }); JSON.stringify = () => text; for (;;) ctx.fetch('')`,
    /3 MB/,
  ],
  ['hides a private address', `await ctx.fetch('https://[::ffff:a9fe:a9fe]/')`, /public internet/],
  ['reads a file by its address', `await ctx.fetch('file:///etc/passwd')`, /https/],
  ['returns too much', `return 'x'.repeat(1e6)`, /512 KB/],
])('code that %s is stopped while the till sells', async (_name, code, error) => {
  const store = await openStore()
  // Only code that is meant to time out gets a short timeout: on a busy machine it would overtake other limits.
  const timeout_ms = error.test('too long') ? 1500 : 30_000
  const id = await store.create({ kind: 'order_validate', timeout_ms, code: handler(code) })
  const [result] = await Promise.all([store.tryOut(id), store.sell()])
  expect(result.error).toMatch(error)
})

test('a campaign reaches newsletter subscribers by email only, which is all they agreed to', async () => {
  const { shop, client, post, provide } = await openStore()
  const person = { store_id: shop.id, email: 'ada@example.test' }
  await client
    .from('customers')
    .insert({ ...person, name: 'Ada', phone: '+254712000111' })
    .throwOnError()
  await query('insert into newsletter_subscribers (store_id, email) values ($1, $2)', shop.id, person.email)
  await provide('MarketingProvider', 'return { reason: JSON.stringify(event.data) }')
  const send = async (...channels: string[]) => {
    const offer = {
      store_id: shop.id,
      name: 'Spring',
      start_date: '2020-03-01',
      end_date: '2099-03-31',
      channels,
    }
    const { data } = await client.from('campaigns').insert(offer).select('id').single().throwOnError()
    return post('/functions/v1/campaign-sync', { campaign_id: data.id })
  }
  const both = await send('email', 'sms')
  expect(both).toMatchObject({ dispatched: true, channels: ['email'] })
  expect(JSON.parse(both.reason)).toMatchObject({
    campaign: { channels: ['email'] },
    recipients: [{ email: person.email, name: 'Ada' }],
  })
  expect(both.reason).not.toContain('254712')
  expect(await send('sms')).toMatchObject({
    dispatched: false,
    reason: expect.stringContaining('emails only'),
  })
})

test('secrets can’t be used to blow up a request or a response', async () => {
  const store = await openStore({ 'ALL *': () => ({ text: 'secret, secret' }) })
  const secret_refs = []
  for (const [index, value] of [...'secret', 'secret', 'x'.repeat(10_000)].entries())
    secret_refs.push({ ...(await store.secret(value)), alias: `key${index}` })
  const code = handler(`const body = ctx.secret('key7').repeat(event.data.times)
    return (await ctx.fetch('${store.receiver.httpsUrl}', { body })).json()`)
  const id = await store.create({ secret_refs, code })
  expect((await store.tryOut(id, { times: 1 })).output).toEqual({ text: '[secret], [secret]' })
  expect((await store.tryOut(id, { times: 15_000 })).error).toMatch(/too many secrets/)
  expect(store.receiver.requests).toHaveLength(1)
})

test('a checkout stops waiting for a store whose threads are taken, and other stores go on', async () => {
  let release = () => {}
  const held = new Promise<void>((resolve) => {
    release = resolve
  })
  const [store, other] = [await openStore({ 'ALL *': () => held }), await openStore()]
  const check = { kind: 'order_validate', code: handler('') }
  const slow = await store.create({
    ...check,
    timeout_ms: 30_000,
    code: handler(`await ctx.fetch('${store.receiver.httpsUrl}')`),
  })
  const runs = Array.from({ length: 6 }, () => store.tryOut(slow))
  await expect.poll(() => store.receiver.requests.length, { timeout: 25_000 }).toBe(6)
  expect((await store.tryOut(await store.create({ ...check, timeout_ms: 100 }))).status).toBe('skipped')
  expect((await other.tryOut(await other.create(check))).status).toBe('ok')
  release()
  await Promise.all(runs)
})

test('another store’s secrets and extensions, and a cashier, are refused', async () => {
  const [store, other] = [await openStore(), await openStore()]
  const code = handler('')
  expect((await store.draft({ code, secret_refs: [await other.secret('x')] })).error.message).toMatch(
    /does not belong/,
  )
  const id = await other.create({ code, provides: 'TaxProvider' })
  for (const action of ['get', 'update', 'delete', 'toggle', 'test_run', 'select_provider']) {
    const fields = { id, extension_id: id, enabled: false, patch: {}, interface: 'TaxProvider' }
    expect((await store.manage(action, fields)).error, action).toBeDefined()
  }
  const cashier = await addEmployee(backend, other.shop, 'cashier')
  expect((await other.manage('get', { id }, cashier)).error.code).toBe('forbidden')
})

test('one that keeps failing is switched off and the bell says so', async () => {
  const store = await openStore()
  const id = await store.create(recipe({ type: 'http', url: 'https://10.0.0.1/' }))
  for (let sale = 0; sale < 11; sale++) {
    await store.sell()
    await runJobs(backend)
  }
  expect(await store.runs(id)).toHaveLength(10)
  const state = async () => (await store.manage('list')).extensions[0]
  expect(await state()).toMatchObject({ enabled: false, disabled_reason: expect.stringMatching(/^10 runs/) })
  const bell = `select from transactional_notification_logs where record_id = $1 and trigger_key = 'extension_auto_disabled'`
  expect(await query(bell, id)).toHaveLength(1)
  await store.manage('toggle', { id, enabled: true })
  expect(await state()).toMatchObject({ enabled: true, disabled_reason: null })
})

test('texts wait for a provider of the store’s own that is down, and it is not switched off', async () => {
  const store = await openStore()
  const { receiver, shop } = store
  const id = await store.provide(
    'SmsProvider',
    `const { ok } = await ctx.fetch('${receiver.httpsUrl}'); if (!ok) throw new Error('Out of credit')`,
  )
  receiver.failNext('down', 12)
  for (let order = 0; order < 12; order++)
    await query(`select app.queue_template($1, 'order_shipped', null, '+15550100', '{}')`, shop.id)
  await runJobs(backend, { mayFail: true })
  expect(
    await query('select trigger_key from transactional_notification_logs where record_id = $1', id),
  ).toEqual([{ trigger_key: 'extension_audit_findings' }])
  const alert = { event: 'extension_audit_findings', earlier: [], count: 1, recordIds: [id] }
  expect((await describeAlert(backend.database, shop.id, alert))?.mail.text.join()).toMatch(/Out of credit/)

  await query('update app.jobs set run_at = now() where store_id = $1', shop.id)
  await runJobs(backend)
  expect(receiver.requests).toHaveLength(24)
  expect(
    await query('select distinct status from customer_message_activity where store_id = $1', shop.id),
  ).toEqual([{ status: 'sent' }])
})

test('one that triggers itself ends', async () => {
  const rename = () => query(`update stores set description = gen_random_uuid() where id = $1`, store.shop.id)
  const store = await openStore({ 'ALL *': rename })
  await store.create({
    trigger_event: 'store.updated',
    ...recipe({ type: 'http', url: store.receiver.httpsUrl }),
  })
  await rename()
  await runJobs(backend)
  expect(store.receiver.requests).toHaveLength(20)
})

test('nothing runs for a suspended store, and an extension that is gone leaves no run', async () => {
  const store = await openStore({ 'ALL *': () => ({}) })
  const create = () => store.create(recipe({ type: 'http', url: store.receiver.httpsUrl }))
  const [kept, removed] = [await create(), await create()]
  await store.sell()
  await store.manage('delete', { id: removed })
  await query('update stores set is_active = false where id = $1', store.shop.id)
  await runJobs(backend)
  expect(store.receiver.requests).toEqual([])
  expect(
    await query('select extension_id, status, log from extension_runs where store_id = $1', store.shop.id),
  ).toEqual([{ extension_id: kept, status: 'skipped', log: ['Not run: the store was suspended.'] }])
})

test('an order waits for a store’s checks together, not for one after the other', async () => {
  const store = await openStore({
    'ALL *': async () => {
      await expect.poll(() => store.receiver.requests.length, { timeout: 4000 }).toBe(2)
      return {}
    },
  })
  const code = handler(`const { ok } = await ctx.fetch('${store.receiver.httpsUrl}')
    return { approved: false, reason: ok ? 'Asked together' : 'Asked alone' }`)
  for (let check = 0; check < 2; check++) await store.create({ kind: 'order_validate', code })
  await expect(checkOrder(backend, store.shop.id, {})).rejects.toThrow('Asked together')
})

test('a recipe mails only for real, and only when its condition holds', async () => {
  const store = await openStore()
  const id = await store.create({
    trigger_event: 'order.paid',
    ...recipe(
      { type: 'condition', when: `order.total > 100 and not (order.customer_email contains 'test')` },
      { type: 'notify', channel: 'email', template: 'vip_thanks' },
    ),
  })
  const order = (total_amount: number) => ({ total_amount, customer_email: 'vip@mail.example' })
  expect((await store.tryOut(id, { order: { total: 101 } })).status).toBe('ok')
  expect((await store.tryOut(id, order(100))).status).toBe('skipped')
  for (const total of [50, 150]) {
    await query(
      `select app.emit($1, 'order.paid', $2::text::jsonb)`,
      store.shop.id,
      JSON.stringify(order(total)),
    )
  }
  await runJobs(backend)
  expect(backend.mails.filter(({ to }) => to === 'vip@mail.example')).toMatchObject([
    { subject: 'Thank you from Ext' },
  ])
  expect((await store.draft(recipe({ type: 'condition', when: 'a >' }))).error.message).toMatch(
    /can't be read/,
  )
})

test('selected providers carry mail, texts and product changes, and quote the tax of a sale', async () => {
  const store = await openStore()
  const forward = `await ctx.fetch('${store.receiver.httpsUrl}/' + event.type)`
  for (const provides of ['EmailProvider', 'SmsProvider', 'SalesChannelProvider'])
    await store.provide(provides, forward)
  await query(
    `select app.queue_template($1, 'customer_welcome', 'own@mail.example', '+15550100', '{}')`,
    store.shop.id,
  )
  await query(`update products set name = 'Green tea' where store_id = $1`, store.shop.id)
  await runJobs(backend)
  expect(store.receiver.requests.map(({ path }) => path).sort()).toEqual([
    '/email.send',
    '/product.updated',
    '/sms.send',
  ])
  expect(backend.mails.map(({ to }) => to)).not.toContain('own@mail.example')

  const id = await store.provide('TaxProvider', 'return { tax_amount: 1.5 }')
  const cart = { ship_to: {}, lines: [{ quantity: 1, amount: 10, item_code: store.variant?.productId }] }
  expect(await store.post('/v1/tax/resolve', cart)).toMatchObject({
    tax_source: 'extension',
    tax_amount: 1.5,
  })
  await store.sell({ total: 11.5, tax_source: 'automatic', tax_amount: 1.5 })
  expect(await query('select tax_amount::float8 from sales where store_id = $1', store.shop.id)).toEqual([
    { tax_amount: 1.5 },
  ])
  await store.manage('update', { id, patch: { code: handler('return { tax_amount: -1 }') } })
  // However often it fails, its taxes are back with the next quote that it answers.
  for (let quote = 0; quote < 11; quote++)
    expect(await store.post('/v1/tax/resolve', cart)).toEqual({ tax_source: 'manual' })
  await store.manage('update', { id, patch: { code: handler('return { tax_amount: 2 }') } })
  expect(await store.post('/v1/tax/resolve', cart)).toMatchObject({ tax_amount: 2 })
})

test.each([
  ['return { approved: true }', 'closed', 'placed'],
  [`return { approved: false, reason: 'Too big' }`, 'open', 'Too big'],
  ['throw 1', 'open', 'placed'],
  ['throw 1', 'closed', 'could not be checked'],
])('the order check "%s", failing %s: %s', async (code, fail_mode, outcome) => {
  const store = await openStore()
  await store.create({ kind: 'order_validate', fail_mode, code: handler(code) })
  expect(await checkOrder(backend, store.shop.id, {}).then(() => 'placed', String)).toContain(outcome)
})

test('no shopper switches an order check off by orders that make it fail', async () => {
  const store = await openStore()
  const code = handler('return { approved: event.data.phone.length > 9 }')
  const id = await store.create({ kind: 'order_validate', fail_mode: 'closed', code })
  const place = (order: object) => checkOrder(backend, store.shop.id, order).then(() => 'placed', String)
  for (let order = 0; order < 11; order++) expect(await place({})).toContain('could not be checked')
  expect(await place({ phone: '1' })).toContain('cannot accept')
  // The store is told once a day at most, however often its check passes in between.
  await query('update merchant_extensions set consecutive_failures = 9 where id = $1', id)
  await place({})
  expect(
    await query('select trigger_key from transactional_notification_logs where record_id = $1', id),
  ).toEqual([{ trigger_key: 'extension_audit_findings' }])
})

test('an app of the store’s agency is installed and runs, until the store leaves', async () => {
  const [store, stranger] = [await openStore(), await openStore()]
  const [app] = await query(
    `with a as (insert into agencies (name, slug, status) values ('A', 'apps', 'active') returning id),
       c as (insert into agency_clients (agency_id, store_id, name) select id, $1, 'Ext' from a)
     insert into agency_extensions (agency_id, name, kind, execution, endpoint_url, endpoint_secret_vault_id)
     select id, 'CRM', 'automation', 'remote', $2, $3 from a returning id`,
    store.shop.id,
    store.receiver.httpsUrl,
    await storeSecret(backend, 'agency_signing', 'signing'),
  )
  const install = (who: typeof store, refs: { alias: string; vault_id: string }[] | null) =>
    who.client.rpc('agency_extension_install', {
      p_store_id: who.shop.id,
      p_extension_id: app?.id ?? '',
      p_config: { branch: 'North' },
      p_secret_refs: refs,
    })
  expect((await install(stranger, null)).error?.message).toMatch(/not available/)
  expect((await install(store, [await stranger.secret('x')])).error?.message).toMatch(/does not belong/)
  await install(store, [await store.secret('mine')]).throwOnError()
  await install(store, null).throwOnError()
  const { data } = await store.client.rpc('store_available_agency_apps', { p_store_id: store.shop.id })
  expect(data).toMatchObject([{ name: 'CRM', installed: true, enabled: true }])
  expect(
    await query('select secret_refs from merchant_extensions where store_id = $1', store.shop.id),
  ).toMatchObject([{ secret_refs: [{ alias: 'key' }] }])
  const [installation] = await query('select id from merchant_extensions where store_id = $1', store.shop.id)
  const own = { name: 'Mine', tier: 'function', kind: 'automation', trigger_event: 'post.published' }
  expect(
    await store.manage('create', { id: installation?.id, extension: { ...own, code: handler('') } }),
  ).toHaveProperty('error')
  await store.sell()
  await runJobs(backend)
  await query(`update agency_clients set status = 'archived' where store_id = $1`, store.shop.id)
  await store.sell()
  await runJobs(backend)
  expect(
    await query(
      `select record_id from transactional_notification_logs where store_id = $1 and trigger_key = 'extension_auto_disabled'`,
      store.shop.id,
    ),
  ).toEqual([{ record_id: installation?.id }])
  expect(store.receiver.requests).toMatchObject([
    { json: { type: 'payment.succeeded', config: { branch: 'North' } } },
  ])
  const [request] = store.receiver.requests
  const [, sentAt, signature] = request?.headers['x-brellix-signature']?.match(/^t=(\d+),v1=(\w+)$/) ?? []
  expect(signature).toBe(signatureOf(`${sentAt}.${request?.text}`, 'signing'))
})

test('an extension’s own server gets what it missed, and is switched off after a day without an answer', async () => {
  const store = await openStore()
  const id = await store.create({
    execution: 'remote',
    endpoint_url: store.receiver.httpsUrl,
    endpoint_secret_vault_id: (await store.secret('signing')).vault_id,
  })
  const emit = (count: number) =>
    query(
      `select app.emit($1, 'payment.succeeded', '{}') from generate_series(1, $2::int)`,
      store.shop.id,
      count,
    )
  store.receiver.failNext('down', 24)
  await emit(12)
  await runJobs(backend)
  for (const pause of ['1 minute', '4 minutes']) {
    await moveClock(backend, pause)
    await runJobs(backend)
  }
  const isEnabled = async () => (await store.manage('list')).extensions[0].enabled
  const eventIds = store.receiver.requests.map(({ json }) => (json as { id: string }).id)
  expect([eventIds.length, new Set(eventIds).size, await isEnabled()]).toEqual([36, 12, true])

  store.receiver.failNext('down', 1000)
  await emit(10)
  for (let hour = 0; hour < 26; hour++) {
    await runJobs(backend)
    await moveClock(backend, '1 hour')
  }
  expect([await isEnabled(), (await store.runs(id))[0].error]).toEqual([false, expect.any(String)])
})

test('an agency’s hosted app that has no code yet does nothing, and stays on', async () => {
  const store = await openStore()
  await query(
    `with a as (insert into agencies (name, slug, status) values ('B', 'bare', 'active') returning id),
       c as (insert into agency_clients (agency_id, store_id, name) select id, $1, 'Ext' from a),
       x as (insert into agency_extensions (agency_id, name, kind, execution) select id, 'Soon', 'automation', 'hosted' from a returning *)
     insert into merchant_extensions (store_id, agency_extension_id, name, enabled, tier, kind, execution, is_sync)
     select $1, id, name, true, 'function', kind, execution, false from x`,
    store.shop.id,
  )
  await query(`select app.emit($1, 'order.paid', '{}') from generate_series(1, 10)`, store.shop.id)
  await runJobs(backend)
  const [{ id, enabled }] = (await store.manage('list')).extensions
  expect([enabled, (await store.runs(id))[0]]).toMatchObject([true, { status: 'skipped' }])
})

test('the builder refuses without a key, uses the merchant’s own, and has a broken draft mended', async () => {
  const store = await openStore()
  const build = () => store.post('/v1/assistant/build-extension', { description: 'Thank big spenders' })
  const model = await openScriptedModel(backend)
  onTestFinished(model.close)
  backend.settings.assistantKey = null
  expect((await build()).error.code).toBe('not_configured')
  await store.post('/functions/v1/encrypt-anthropic-credential', { api_key: 'sk-ant-0123456789' })
  const draft = (when: string) => ({
    write_extension: {
      extension: {
        name: 'VIP',
        kind: 'automation',
        trigger_event: 'order.paid',
        ...recipe({ type: 'condition', when }),
      },
      notes: '',
      test_plan: { expect: 'It passes.' },
      references: ['Recipes', 'Invented'],
    },
  })
  model.script(draft('order.total >'), draft('order.total > 1'), 'What should it do?')
  expect(await build()).toMatchObject({
    extension: { definition: { steps: [{ when: 'order.total > 1' }] } },
    grounding_used: [{ heading: 'Recipes' }],
  })
  expect(model.requests[0]?.headers['x-api-key']).toBe('sk-ant-0123456789')
  expect(await build()).toEqual({ not_a_build: true, reply: 'What should it do?' })
})
