/*
 * Runs the connect flow end to end on a test backend: a developer applies, an operator approves, a
 * merchant consents, and the code is exchanged for keys that are then tried on the API. The
 * helpers build this chain step by step, and tests enter it where they need to. Backend, operator
 * and main shop are shared, so each test makes its own applicants, and those that count events
 * open their own stores. Expiry and retries are reached by moving the clock and running jobs.
 */
import { createHmac, randomUUID } from 'node:crypto'
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { API_ADDRESSES } from '../../../src/services/connect/protocol.ts'
import { CONNECT_SCOPE_CATALOG } from '../../../src/services/connect/scope-catalog.ts'
import { openTestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addOperator } from '../../testing/operators.ts'
import { addEmployee, openShop, type Shop, sessionToken } from '../../testing/shops.ts'
import { openStandIn } from '../../testing/stand-in.ts'
import { verifyApiKey } from '../api-keys/verify-api-key.ts'
import { createApp } from '../app.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())
const api = createApp(backend)
const operator = backend.client((await addOperator(backend, ['platform_config'])).token)
const shop = await openShop(backend, 'Connected')
/**
 * The query string matters: it lets the tests see that a redirect keeps existing parameters and
 * that addresses are compared whole.
 */
const CALLBACK = 'https://app.example/callback?from=store'

/**
 * Each developer gets a random address, so the tests can pick out the mails of one developer from
 * the shared mail list.
 */
async function addDeveloper(granted = true) {
  const id = randomUUID()
  const email = `${id}@example.test`
  await backend.database.query('insert into users (id, email, is_developer) values ($1, $2, $3)', [
    id,
    email,
    granted,
  ])
  const client = backend.client(await sessionToken(backend, id))
  // The applicant_email sent here is not the account's own, and a later test expects the stored
  // row to carry the account's address instead. The changes are spread last so that a case can
  // override any default. A refusal comes back in the error field unless the caller adds
  // throwOnError.
  const apply = (changes: object = {}) =>
    client
      .from('mv_connect_applications')
      .insert({
        applicant_user_id: id,
        applicant_email: 'someone@else.test',
        app_name: 'Sync',
        redirect_uris: [CALLBACK, 'http://localhost:3000/back'],
        requested_scopes: CONNECT_SCOPE_CATALOG.map(({ value }) => value),
        ...changes,
      })
      .select()
      .single()
  return { email, client, apply }
}

/**
 * A body makes this a POST; without one it is a GET whose parameters sit in the path. Only the
 * parsed answer is returned, so tests recognise a refusal by its error object, not by the HTTP
 * status.
 */
async function call(path: string, body?: object, token?: string) {
  const response = await api.request(`/v1/connect/${path}`, {
    headers: token ? { authorization: `Bearer ${token}` } : {},
    ...(body && { method: 'POST', body: JSON.stringify(body) }),
  })
  return response.json()
}

/** An approved client, and the calls of the documentation page made for it. */
async function addApp(details: object = {}) {
  const developer = await addDeveloper()
  const client_id = randomUUID()
  const { data: application } = await developer.apply(details).throwOnError()
  // The application asks for the whole catalog, but approval grants only these four scopes. Tests
  // rely on the gap: customers:read is requested later and must be dropped.
  const { data: credentials } = await operator
    .rpc('dev_application_approve', {
      p_application_id: application.id,
      p_client_id: client_id,
      p_scopes: ['read', 'write', 'orders:read', 'store:read'],
    })
    .throwOnError()
  // The state holds a space and an ampersand, so it survives the redirect only if it is escaped
  // properly.
  const link = {
    client_id,
    redirect_uri: CALLBACK,
    scope: 'read write',
    state: 'a b&c',
    environment: 'production',
  }
  const approve = (changes: object = {}, store: Pick<Shop, 'id' | 'token'> = shop) =>
    call('authorize', { ...link, store_id: store.id, ...changes }, store.token)
  // A refused approval has no redirect_to, which makes new URL throw, so this suits only approvals
  // that are expected to succeed.
  const codeFor = async (...approval: Parameters<typeof approve>) =>
    new URL((await approve(...approval)).redirect_to).searchParams.get('code')
  // The changes come last, so a test can replace the secret or the redirect address while the rest
  // of the exchange stays valid.
  const exchange = (code: string | null, changes: object = {}) =>
    call('token', { code, ...credentials, redirect_uri: CALLBACK, ...changes })
  const connect = async (...approval: Parameters<typeof approve>) => exchange(await codeFor(...approval))
  return {
    developer,
    application,
    credentials,
    ref: { p_client_id: client_id },
    link,
    approve,
    codeFor,
    exchange,
    connect,
  }
}

/**
 * Turns the check of a key into one comparable word, either ok or the error code. Tests pass
 * secret keys here too and expect ok, so asking for a publishable key does not shut out a secret
 * one.
 */
const use = (key: string, scope: string) =>
  verifyApiKey(backend, new Request('http://api.test', { headers: { authorization: `Bearer ${key}` } }), {
    kind: 'publishable',
    scope,
    environments: ['production'],
  }).then(
    () => 'ok',
    (error) => error.code,
  )

/**
 * Gives the error code or else the answer's status, which the tests expect to be success for a
 * production key and checked for a sandbox one. The random sku keeps repeated calls from meeting
 * the same product.
 */
async function sendProduct(key: string) {
  const response = await api.request('/v1/ingest/products', {
    method: 'POST',
    headers: { authorization: `Bearer ${key}` },
    body: JSON.stringify({ products: [{ sku: randomUUID(), name: 'Tea', price: 5 }] }),
  })
  const { status, error } = await response.json()
  return error?.code ?? status
}

const refusal = (code: string) => ({ error: { code, message: expect.any(String) } })

test('the documented addresses are those that take keys, and their examples work', async () => {
  const send = async (method: string, path: string, key: string, body?: object) => {
    const headers = { authorization: `Bearer ${key}` }
    // Route parameters such as ":id" are replaced by "x" so that the pattern becomes an address
    // that can be requested.
    const response = await api.request(path.replace(/:\w+/g, 'x'), {
      method,
      headers,
      body: body && JSON.stringify(body),
    })
    // An answer that is not JSON becomes null and then undefined, so the walk over all routes goes
    // on instead of failing there.
    const answer = await response.json().catch(() => null)
    return answer?.error?.code ?? answer?.status
  }
  const taking: string[] = []
  for (const { method, path } of api.routes) {
    if (method === 'ALL' || !path.startsWith('/v1/')) continue
    const body = method === 'GET' ? undefined : {}
    // A route counts as taking keys when a bad key is what it complains about. The comparison
    // below includes order, so API_ADDRESSES has to list the addresses in the order in which the
    // routes are registered.
    if ((await send(method, path, 'no-key', body)) === 'invalid_api_key') taking.push(`${method} ${path}`)
  }
  expect(taking).toEqual(API_ADDRESSES.map(({ method, path }) => `${method} ${path}`))

  const { connect } = await addApp()
  for (const { method, path, scope, example } of API_ADDRESSES) {
    // The first key holds the granted scopes except the one needed. For orders:read that is "read
    // write store:read", which must still be refused, so no other scope can stand in for the
    // documented one.
    const others = ['read', 'write', 'orders:read', 'store:read'].filter((one) => one !== scope).join(' ')
    expect(await send(method, path, (await connect({ scope: others })).sk, example)).toBe(
      'insufficient_scope',
    )
    expect(await send(method, path, (await connect({ scope })).sk, example)).toBe('success')
  }
})

test('the secret of an approval waits, encrypted, for its developer alone until it is acknowledged', async () => {
  const { developer, credentials, ref, application, connect } = await addApp()
  const stranger = (await addDeveloper()).client
  expect(application.applicant_email).toBe(developer.email)
  // 42501 is the Postgres code for insufficient privilege. The procedures refuse a stranger
  // outright, whereas the table reads below succeed and return no rows.
  for (const procedure of [
    'get_my_connect_pending_secret',
    'dev_client_ack_secret',
    'dev_client_rotate_secret',
  ] as const)
    expect((await stranger.rpc(procedure, ref)).error?.code).toBe('42501')
  expect((await stranger.from('mv_connect_clients').select('client_id')).data).toEqual([])
  expect((await stranger.from('mv_connect_applications').select('id')).data).toEqual([])
  // Even the client's own developer may not read the hash column.
  expect(
    (await developer.client.from('mv_connect_clients').select('client_secret_hash')).error,
  ).not.toBeNull()
  // Casting whole rows to text searches every column of the client and audit tables, along with
  // the stored secrets, for the plain secret.
  const stored = await backend.database.query(
    'select c::text from mv_connect_clients c union all select secret from app.secrets union all select a::text from super_admin_audit a',
  )
  expect(JSON.stringify(stored)).not.toContain(credentials.client_secret)

  expect((await developer.client.rpc('get_my_connect_pending_secret', ref)).data).toBe(
    credentials.client_secret,
  )
  await developer.client.rpc('dev_client_ack_secret', ref).throwOnError()
  expect((await developer.client.rpc('get_my_connect_pending_secret', ref)).data).toBeNull()
  // Acknowledging removes the readable copy only. The secret itself must still work for an
  // exchange.
  expect(await connect()).toHaveProperty('sk')
})

test('rotating ends the previous secret, and the pending copy of it', async () => {
  const { developer, ref, codeFor, exchange } = await addApp()
  const { data: rotated } = await developer.client.rpc('dev_client_rotate_secret', ref).throwOnError()
  // Nothing has acknowledged the first secret, so a null here shows that rotating removed the
  // pending copy.
  expect((await developer.client.rpc('get_my_connect_pending_secret', ref)).data).toBeNull()
  const code = await codeFor()
  expect(await exchange(code)).toEqual(refusal('invalid_client'))
  // The same code is used again, which also shows that an exchange refused for a wrong secret does
  // not use the code up.
  expect(await exchange(code, rotated)).toHaveProperty('sk')
})

test('only developers apply, and a decision is final and told to them', async () => {
  expect((await (await addDeveloper(false)).apply()).error?.code).toBe('42501')
  const { apply, client, email } = await addDeveloper()
  const { id } = (await apply().throwOnError()).data
  const edit = (changes: object) => client.from('mv_connect_applications').update(changes).eq('id', id)
  const approve = (p_client_id: string) =>
    operator.rpc('dev_application_approve', { p_application_id: id, p_client_id, p_scopes: ['read'] })
  expect((await edit({ status: 'approved' })).error).not.toBeNull()
  // The id belongs to another approved client. This refused approval must leave the application
  // pending, because the rename that follows is expected to work.
  expect((await approve((await addApp()).link.client_id)).error?.message).toMatch(/already taken/)
  await edit({ app_name: 'Renamed' }).throwOnError()

  await operator
    .rpc('dev_application_reject', { p_application_id: id, p_reason: 'Too many scopes' })
    .throwOnError()
  expect((await edit({ app_name: 'Again' })).error?.message).toMatch(/already been reviewed/)
  expect((await approve('late')).error?.message).toMatch(/no longer pending/)
  // This second, approved application supplies the approval mail, to be checked next to the
  // rejection mail once the jobs have run.
  const { developer } = await addApp()
  await runJobs(backend)
  const toldTo = (address: string) => backend.mails.find(({ to }) => to === address)
  expect(toldTo(email)?.text).toContain('Too many scopes')
  expect(toldTo(developer.email)?.subject).toMatch(/was approved/)
})

test.each([
  [{ redirect_uris: ['http://app.example/back'] }, /redirect URI/],
  [{ redirect_uris: ['http://localhost.evil.example/'] }, /redirect URI/],
  [{ redirect_uris: ['http://localhost:80@evil.example/'] }, /redirect URI/],
  [{ redirect_uris: [] }, /at least one/],
  [{ website: 'javascript:alert(1)' }, /website/],
  [{ logo_url: 'http://app.example/storage/logo.png' }, /logo/],
  [{ webhook_url: 'http://localhost/hook' }, /webhook/],
  [{ requested_scopes: ['payments:write'] }, /cannot be requested/],
  [{ status: 'approved' }, /review/],
])('an application with %j is refused', async (changes, message) => {
  expect((await (await addDeveloper()).apply(changes)).error?.message).toMatch(message)
})

test("an operator's edit keeps what is left out, clears what is empty and obeys the address rules", async () => {
  const { ref } = await addApp({ website: 'https://app.example', country: 'Kenya' })
  // An empty string clears the website to null, while the country is absent from the call and must
  // keep its value.
  await operator.rpc('dev_client_update', { ...ref, p_website: '' }).throwOnError()
  expect(
    (await operator.rpc('dev_client_update', { ...ref, p_redirect_uris: ['http://a.example'] })).error,
  ).not.toBeNull()
  const { data } = await operator
    .from('mv_connect_clients')
    .select('website, country')
    .eq('client_id', ref.p_client_id)
  expect(data).toEqual([{ website: null, country: 'Kenya' }])
})

test('keys hold only what the merchant ticked and the client is allowed, while it is switched on', async () => {
  const { link, ref, approve, connect } = await addApp()
  // customers:read is not among the granted scopes, so the description leaves it out and keeps the
  // others in the order asked: write, then read.
  const query = new URLSearchParams({ ...link, scope: 'write customers:read read' })
  expect((await call(`authorize?${query}`)).request).toMatchObject({
    scopes: ['write', 'read'],
    receives_webhooks: false,
  })
  const back = new URL((await approve()).redirect_to)
  expect(Object.fromEntries(back.searchParams)).toEqual({
    from: 'store',
    code: expect.any(String),
    state: 'a b&c',
  })

  const full = await connect({ scope: 'read write store:read customers:read' })
  expect(full).toEqual({
    sk: expect.stringMatching(/_sk_live_/),
    pk: expect.stringMatching(/_pk_live_/),
    pair_id: expect.any(String),
    store_id: shop.id,
    environment: 'production',
    scopes: ['read', 'write', 'store:read'],
    client_id: link.client_id,
  })
  expect(await sendProduct(full.sk)).toBe('success')
  expect(await use(full.pk, 'read')).toBe('ok')
  // The connection was granted store:read, yet its publishable key is refused for that scope, so
  // the two keys of a pair do not carry the same rights.
  expect(await use(full.pk, 'store:read')).toBe('insufficient_scope')
  expect(await sendProduct((await connect({ scope: 'read' })).sk)).toBe('insufficient_scope')
  // JSON.stringify omits an undefined environment, and the request schema then falls back to
  // sandbox, where the product is checked rather than accepted as success.
  expect(await sendProduct((await connect({ environment: undefined })).sk)).toBe('checked')

  // The key was issued with write, so its refusal here shows that the client's current allowance
  // is applied at use and not only at issue.
  await operator.rpc('dev_client_update', { ...ref, p_allowed_scopes: ['read'] }).throwOnError()
  expect(await sendProduct(full.sk)).toBe('insufficient_scope')
  await operator.rpc('dev_client_set_active', { ...ref, p_active: false }).throwOnError()
  expect(await use(full.sk, 'read')).toBe('invalid_api_key')
  expect(await approve()).toEqual(refusal('invalid_client'))
  // Switching the client on again revives keys already issued, without a new approval.
  await operator.rpc('dev_client_set_active', { ...ref, p_active: true }).throwOnError()
  expect(await use(full.sk, 'read')).toBe('ok')
})

test('a connection gets signed events of its scopes, until the merchant disconnects it', async () => {
  const receiver = await openStandIn()
  onTestFinished(() => receiver.close())
  const store = await openShop(backend, 'Hooks')
  const merchant = backend.client(store.token)
  const { ref, connect, developer } = await addApp({ webhook_url: receiver.httpsUrl })
  const addProduct = async (name: string) => {
    const p_variants = [{ sku: name, price: 5, stock: 50 }]
    await merchant
      .rpc('create_product_with_variants', { p_store_id: store.id, p_product: { name }, p_variants })
      .throwOnError()
    await runJobs(backend)
  }
  // Three connections of one app to one store: sandbox, production without the read scope, and
  // production with read and write. The single request expected after adding a product, signed
  // with the third one's secret, shows that the other two stay silent.
  await connect({ environment: 'sandbox' }, store)
  await connect({ scope: 'store:read' }, store)
  const { sk, pair_id, client_id, webhook_signing_secret } = await connect({}, store)
  await addProduct('Mug')
  expect(receiver.requests).toHaveLength(1)
  const [request] = receiver.requests
  // The header carries a time and a hex digest. The signed text is the time, a dot and the raw
  // body, so time 100 with body {} is signed as "100.{}".
  const [, time, signature] = request?.headers['x-brellix-signature']?.match(/^t=(\d+),v1=(\w+)$/) ?? []
  expect(signature).toBe(
    createHmac('sha256', webhook_signing_secret).update(`${time}.${request?.text}`).digest('hex'),
  )

  await operator.rpc('dev_client_set_active', { ...ref, p_active: false }).throwOnError()
  await addProduct('Unheard')
  // One notice is expected for the store, although three connections were made to it.
  const told = await backend.database.query(
    `select record_id from transactional_notification_logs where store_id = $1 and trigger_key = 'integration_disconnected'`,
    [store.id],
  )
  expect(told).toEqual([{ record_id: 'api-keys' }])
  expect(backend.mails.filter(({ to }) => to === developer.email).at(-1)?.subject).toBe(
    'Sync was switched off',
  )
  await operator.rpc('dev_client_set_active', { ...ref, p_active: true }).throwOnError()
  // The client is on again but now lacks the scope for product events, so this separates a missing
  // scope from a client that is switched off.
  await operator.rpc('dev_client_update', { ...ref, p_allowed_scopes: ['store:read'] }).throwOnError()
  await addProduct('Unheard, the scope being gone')
  await operator
    .rpc('dev_client_update', {
      ...ref,
      p_allowed_scopes: ['read', 'write', 'store:read'],
      p_webhook_url: `${receiver.httpsUrl}/moved`,
    })
    .throwOnError()
  await addProduct('Bowl')
  // The first entry is the Mug event. Everything after it must be the single Bowl event at the new
  // address, so neither unheard product was delivered late.
  expect(receiver.requests.slice(1)).toMatchObject([{ path: '/moved' }])
  // The dropped delivery leaves a retry outstanding, which the end of this test needs. The count
  // is taken after the failed attempt, so any later request would show up.
  receiver.failNext('drop')
  await addProduct('Owed a retry')
  const before = receiver.requests.length
  expect(JSON.stringify(receiver.requests)).not.toContain('Unheard')

  // Whoever edits the store's webhooks gives an app no more than its owner granted.
  await merchant
    .from('webhook_endpoints')
    .update({ events: ['*'] })
    .eq('store_id', store.id)
    .throwOnError()
  // The endpoint now asks for every event, but the connection was never granted customers:read, so
  // a new customer must not reach the app.
  await merchant.from('customers').insert({ store_id: store.id, name: 'Ada' }).throwOnError()
  await runJobs(backend)
  expect(receiver.requests).toHaveLength(before)

  const listed = async () =>
    JSON.stringify(await call(`sessions?store_id=${store.id}`, undefined, store.token))
  expect(await listed()).toMatch(`"receives_events":true`)
  expect(await listed()).toContain(pair_id)
  // A switched-off app stays in the list, marked inactive, and the merchant can still disconnect
  // it in that state.
  await operator.rpc('dev_client_set_active', { ...ref, p_active: false }).throwOnError()
  expect(await listed()).toContain(`"is_active":false`)
  expect(await call('revoke', { pair_id, client_id, store_id: store.id }, store.token)).toEqual({
    success: true,
  })
  // Moving the clock gives the outstanding retry time to come round. The unchanged count shows
  // that disconnecting cancels both the owed event and new ones.
  await moveClock(backend, '1 hour')
  await addProduct('Too late')
  expect(receiver.requests).toHaveLength(before)
  expect(await sendProduct(sk)).toBe('invalid_api_key')
  expect(await listed()).not.toContain(pair_id)
})

test('a developer hears once that an address is dead, and what merchants missed follows to the new one', async () => {
  const receiver = await openStandIn()
  onTestFinished(() => receiver.close())
  const { ref, connect, developer } = await addApp({ webhook_url: receiver.httpsUrl })
  const stores = [await openShop(backend, 'First'), await openShop(backend, 'Second')]
  // 26 failures are two stores times 13 attempts: the first run of the jobs and the 12 rounds of
  // the loop below.
  receiver.failNext('down', 26)
  for (const store of stores) {
    await connect({}, store)
    const p_variants = [{ sku: 'MUG', price: 5, stock: 50 }]
    await backend
      .client(store.token)
      .rpc('create_product_with_variants', { p_store_id: store.id, p_product: { name: 'Mug' }, p_variants })
      .throwOnError()
  }
  await runJobs(backend)
  for (let retry = 0; retry < 12; retry++) {
    await moveClock(backend, '25 hours')
    await runJobs(backend)
  }
  expect(receiver.requests).toHaveLength(26)
  // The first mail to the developer is the approval, so it is skipped. Exactly one more may
  // follow, although the events of two stores failed.
  const news = backend.mails.filter(({ to }) => to === developer.email).slice(1)
  expect(news).toMatchObject([{ subject: 'Sync gets no more events' }])

  const moved = { ...ref, p_webhook_url: `${receiver.httpsUrl}/moved` }
  await operator.rpc('dev_client_update', moved).throwOnError()
  await runJobs(backend)
  // Entries from index 26 on come after the failures. Changing the address must send one missed
  // event per store, in the order of the stores, with no new product added.
  expect(receiver.requests.slice(26).map(({ path, json }) => [path, Object(json).store_id])).toEqual(
    stores.map(({ id }) => ['/moved', id]),
  )
})

// A merchant's disconnection also cancels a code approved earlier but not yet exchanged, while the
// app's own revocation leaves that code usable.
test.each([
  ['merchant', refusal('invalid_grant')],
  ['app', { sk: expect.any(String) }],
])('an approval that was not used yet, when the %s ends the connection', async (who, outcome) => {
  const { credentials, codeFor, exchange, connect } = await addApp()
  const { pair_id, client_id, store_id } = await connect()
  const code = await codeFor()
  // The app proves itself with its credentials and sends no token. The merchant sends only the
  // client id in the body and relies on the session token.
  const [proof, token] = who === 'app' ? [credentials] : [{ client_id }, shop.token]
  expect(await call('revoke', { pair_id, store_id, ...proof }, token)).toEqual({ success: true })
  expect(await exchange(code)).toMatchObject(outcome)
})

test("an application revokes its own connections, and no other's", async () => {
  const [app, other] = [await addApp(), await addApp()]
  const { sk, pair_id, store_id } = await app.connect()
  const revoke = (credentials: object) => call('revoke', { pair_id, store_id, ...credentials })
  // The other application's credentials are valid, but the pair is not its own, so the answer is
  // that nothing was found rather than that the client is wrong.
  expect(await revoke(other.credentials)).toEqual(refusal('not_found'))
  expect(await revoke({ ...app.credentials, client_secret: '' })).toEqual(refusal('invalid_client'))
  expect(await revoke(app.credentials)).toEqual({ success: true })
  expect(await sendProduct(sk)).toBe('invalid_api_key')
})

test('a cashier, a foreign redirect address, and a used, misdirected or old code or a dismissed colleague’s are refused', async () => {
  const [{ link, approve, codeFor, exchange }, other] = [await addApp(), await addApp()]
  expect(await approve({}, { id: shop.id, token: await addEmployee(backend, shop, 'cashier') })).toEqual(
    refusal('forbidden'),
  )
  const foreign = { redirect_uri: `${CALLBACK}&more` }
  expect(await call(`authorize?${new URLSearchParams({ ...link, ...foreign })}`)).toEqual(
    refusal('invalid_redirect_uri'),
  )
  expect(await approve(foreign)).toEqual(refusal('invalid_redirect_uri'))

  const token = await addEmployee(backend, shop, 'developer')
  const atWork = `store_id = '${shop.id}' and role = 'developer'`
  // With this permission the employee can approve, so the later refusals come from the dismissal
  // and not from the role.
  await backend.database.query(`update user_stores set permissions = '["manage_api_keys"]' where ${atWork}`)
  // Each code is obtained while the colleague is still active and exchanged after the dismissal,
  // so the approver's standing has to be looked at again on exchange. The loop covers a
  // deactivated account and a removed membership.
  for (const dismissal of [
    `update users set status = 'inactive' where id in (select user_id from user_stores where ${atWork})`,
    `delete from user_stores where ${atWork}`,
  ]) {
    const dismissed = await codeFor({}, { id: shop.id, token })
    await backend.database.query(dismissal)
    expect(await exchange(dismissed)).toEqual(refusal('invalid_grant'))
    // Reactivating the account lets the second round approve again before its membership is
    // deleted.
    await backend.database.query(`update users set status = 'active' where status = 'inactive'`)
  }

  const [code, old] = [await codeFor(), await codeFor()]
  expect(await other.exchange(code)).toEqual(refusal('invalid_grant'))
  expect(await exchange(code, { redirect_uri: 'http://localhost:3000/back' })).toEqual(
    refusal('invalid_grant'),
  )
  // Two refused exchanges came before, and neither may use up the code. Sent twice at once, it
  // must succeed exactly once, which a separate read and delete could not ensure.
  const answers = await Promise.all([exchange(code), exchange(code)])
  expect(answers.filter(({ error }) => error)).toEqual([refusal('invalid_grant')])
  // Codes live for 10 minutes, so 11 minutes puts the unused one past its end.
  await moveClock(backend, '11 minutes')
  expect(await exchange(old)).toEqual(refusal('invalid_grant'))
})
