import { afterAll, expect, test, vi } from 'vitest'
import { openSecondProcess, openTestBackend } from '../../testing/backend.ts'
import { connectorOf, routeToStandIn } from '../../testing/connectors.ts'
import { moveClock } from '../../testing/jobs.ts'
import { KLAVIYO_HOSTS, KLAVIYO_KEY, openKlaviyo } from '../../testing/klaviyo.ts'
import { openQuickBooks, QUICKBOOKS_HOSTS, REALM_ID } from '../../testing/quickbooks.ts'
import { addEmployee, openShop } from '../../testing/shops.ts'

const backend = await openTestBackend()
const [klaviyo, intuit] = await Promise.all([openKlaviyo(), openQuickBooks()])
routeToStandIn(backend, KLAVIYO_HOSTS, klaviyo)
routeToStandIn(backend, QUICKBOOKS_HOSTS, intuit)
afterAll(() => Promise.all([backend.close(), klaviyo.close(), intuit.close()]))

async function openStore() {
  const shop = await openShop(backend, 'OAuth')
  const client = backend.client(shop.token)
  return {
    shop,
    client,
    marketing: connectorOf(backend, shop, 'klaviyo-oauth'),
    books: connectorOf(backend, shop, 'quickbooks'),
    // Reads as the merchant's own client would, and gives null as long as the store has no
    // settings row.
    settings: async () =>
      (await client.from('integration_settings').select('*').maybeSingle().throwOnError()).data,
  }
}

test('a state works once, and only for the store, provider, person and address it was issued for', async () => {
  const { shop, marketing, books, settings } = await openStore()
  const state = await marketing.start()
  expect(JSON.parse(atob(state))).toMatchObject({ store_id: shop.id, provider: 'klaviyo' })
  // In turn: another store's state, another provider's, a made-up nonce, text that does not parse,
  // another person and another address. The other person is an owner too, so the refusal comes
  // from the state and not from a lack of rights.
  const refusals = [
    await marketing.finish(await (await openStore()).marketing.start()),
    await marketing.finish(await books.start()),
    await marketing.finish(
      btoa(JSON.stringify({ store_id: shop.id, provider: 'klaviyo', nonce: crypto.randomUUID() })),
    ),
    await marketing.finish('not a state'),
    await marketing.finish(state, {}, await addEmployee(backend, shop, 'owner')),
    await marketing.finish(state, { redirect_uri: 'https://elsewhere.test/integrations' }),
  ]
  expect(refusals.map(({ error }) => error.code)).toEqual(refusals.map(() => 'invalid_state'))
  // The state is redeemed before the code goes to the provider, so a refused one causes no
  // request. An empty list can be expected only because no earlier test has called Klaviyo.
  expect(klaviyo.requests).toEqual([])
  expect(await settings()).toBeNull()

  // The refusals above did not use the state up, because `redeemState` deletes the row only when
  // all its conditions match.
  expect(await marketing.finish(state)).toEqual({ connected: true })
  expect(await settings()).toMatchObject({ klaviyo_enabled: true, klaviyo_account_id: 'ACCT1' })
  expect((await marketing.finish(state)).error.code).toBe('invalid_state')

  const late = await marketing.start()
  // A state lasts 30 minutes by the clock that this moves, so 31 is just past its end.
  await moveClock(backend, '31 minutes')
  expect((await marketing.finish(late)).error.code).toBe('invalid_state')
})

test('nothing connects without the right, our own redirect address, the company or the app', async () => {
  const { shop, client, books, settings } = await openStore()
  const start = (token?: string) => books.call('start', { redirect_uri: 'https://elsewhere.test/' }, token)
  // The address is wrong here as well, so this also shows that the right is checked before the
  // address.
  expect((await start(await addEmployee(backend, shop, 'cashier'))).error.code).toBe('forbidden')
  expect((await start()).error.code).toBe('invalid_request')
  // The state is good, so this gets past `redeemState` and is refused over the company.
  expect((await books.finish(await books.start(), { realm_id: '42' })).error.code).toBe('provider_refused')
  const forged = {
    p_table: 'integration_settings',
    p_store_id: shop.id,
    p_settings: { quickbooks_enabled: true },
  }
  // The call itself succeeds, but the flag is not taken over. Only a completed sign-in may switch
  // it on.
  await client.rpc('upsert_store_settings', forged).throwOnError()
  expect(await settings()).toMatchObject({ quickbooks_enabled: false })

  backend.settings.oauthApps = {}
  // `startAuthorization` looks for the app before it checks the address, so the same bad address
  // now gives a different error.
  expect((await start()).error.message).toContain('Whoever runs this platform')
  // The backend is shared, so the setup cleared above has to be restored for the tests that
  // follow.
  routeToStandIn(backend, QUICKBOOKS_HOSTS, intuit)
})

test('a lapsed token is refreshed; a refused refresh disconnects and tells the store once', async () => {
  const { shop, books, settings } = await openStore()
  await books.finish(await books.start(), { realm_id: REALM_ID })
  intuit.tokens.valid.access = 'lapsed'
  const healthy = { ok: true, account_count: 3 }
  expect(await Promise.all([books.call('test'), books.call('test')])).toEqual([healthy, healthy])

  // With the refresh token changed too, there is no way back without the merchant.
  Object.assign(intuit.tokens.valid, { access: 'revoked', refresh: 'revoked' })
  for (const { error } of await Promise.all([books.call('test'), books.call('test')])) {
    expect(error.code).toBe('not_connected')
  }
  expect(await settings()).toMatchObject({ quickbooks_enabled: false })
  // Both calls found the connection dead, yet there is one row: `markExpired` matches only while
  // the flag is on, so the second update returns nothing to insert from.
  expect(
    await backend.database.query(
      'select trigger_key from transactional_notification_logs where store_id = $1',
      [shop.id],
    ),
  ).toEqual([{ trigger_key: 'integration_disconnected' }])
})

test('two processes that meet a lapsed token refresh it once', async () => {
  const { shop, books, settings } = await openStore()
  // Two backends share no memory, so what keeps them from refreshing twice has to lie outside
  // either process.
  const second = await openSecondProcess(backend)
  routeToStandIn(second, QUICKBOOKS_HOSTS, intuit)
  const processes = [books, connectorOf(second, shop, 'quickbooks')]
  await books.finish(await books.start(), { realm_id: REALM_ID })
  const refreshes = () => intuit.requests.filter(({ form }) => form.grant_type === 'refresh_token').length
  const before = refreshes()
  for (let round = 1; round <= 5; round++) {
    intuit.tokens.valid.access = 'lapsed'
    const answers = await Promise.all(processes.map((process) => process.call('test')))
    expect(answers).toEqual([expect.objectContaining({ ok: true }), expect.objectContaining({ ok: true })])
    // Each round lets the token lapse once and may add just one refresh, so the third round must
    // end at `before + 3`. A second refresh in any round would break the count.
    expect(refreshes()).toBe(before + round)
  }
  expect(await settings()).toMatchObject({ quickbooks_enabled: true })
})

test('no secret reaches a client, a log or a table in the clear, and disconnecting deletes them', async () => {
  const logged = vi.spyOn(console, 'error')
  const { shop, marketing, books, settings } = await openStore()
  // The entries are awaited in order, so the tables are read after the secrets have been stored.
  // The failed call with a wrong key stays at index 2, where the check below looks for it.
  const seen = [
    await books.call('start', { redirect_uri: `${backend.settings.publicUrl}/integrations` }),
    await books.finish(await books.start(), { realm_id: REALM_ID }),
    await marketing.call('save_key', { api_key: 'pk_SECRET-wrong' }),
    await marketing.call('save_key', { api_key: KLAVIYO_KEY }),
    await settings(),
    await backend.database.query('select * from app.secrets'),
    await backend.database.query('select * from audit_log'),
    await backend.database.query('select * from app.jobs'),
  ]
  expect(seen[2].error.code).toBe('provider_refused')
  expect(JSON.stringify([seen, logged.mock.calls])).not.toContain('SECRET')

  await Promise.all([marketing.call('disconnect'), books.call('disconnect')])
  // QuickBooks has `revokesByJson` set, so the token arrives as JSON, and it is the refresh token
  // that gets revoked.
  expect(intuit.requests.at(-1)?.json).toEqual({ token: intuit.tokens.valid.refresh })
  // The names of a store's secrets contain its id, so this one search covers both connectors.
  expect(
    await backend.database.query('select from app.secrets where strpos(name, $1) > 0', [shop.id]),
  ).toEqual([])
})
