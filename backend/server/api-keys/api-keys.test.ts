/*
 * Tests the life of API keys and of a store's signing secret, from creation to revocation, through
 * the endpoints and procedures that clients use. One backend and two shops serve all the tests:
 * `shop` owns what is tested and `rival` must never get at it. Whether a key still works is asked
 * of `verifyApiKey` directly, so each change made through an endpoint is judged by its effect on
 * real requests.
 */
import { afterAll, expect, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { addEmployee, openShop } from '../../testing/shops.ts'
import { createApp } from '../app.ts'
import { verifyApiKey } from './verify-api-key.ts'

const backend = await openTestBackend()
afterAll(() => backend.close())
const shop = await openShop(backend, 'Keys')
const rival = await openShop(backend, 'Rival')
const client = backend.client(shop.token)

/**
 * The body is spread last, so a test can replace the store's id with another one.
 */
const manage = (body: object, token = shop.token) =>
  backend.client(token).functions.invoke('manage-api-keys', { body: { store_id: shop.id, ...body } })
const create = async (environment = 'production') => (await manage({ action: 'create', environment })).data
/**
 * Answers with the verified store or, on refusal, the error's code, so both outcomes can be
 * compared in one expression. It accepts secret keys of the production environment only.
 */
const verify = (key: { api_key: string }, scope = 'write') =>
  verifyApiKey(
    backend,
    new Request('http://api.test', { headers: { authorization: `Bearer ${key.api_key}` } }),
    {
      kind: 'secret',
      scope,
      environments: ['production'],
    },
  ).catch((error) => error.code)

test('a key is shown once, does only what it is for, and stops when revoked', async () => {
  const { pair_id, secret_key, publishable_key } = await create()
  // The 48 hexadecimal digits are the 24 random bytes of `createKeyPair`.
  expect(secret_key.api_key).toMatch(/^brellix_sk_live_[0-9a-f]{48}$/)
  expect(await verify(secret_key)).toEqual({ storeId: shop.id, environment: 'production', isOfApp: false })
  expect(await verify(secret_key, 'admin')).toBe('insufficient_scope')
  expect(await verify(publishable_key)).toBe('secret_key_required')
  // Also adds a second, newer pair. The list puts the newest first, which is why the first pair is
  // found at index 1 below.
  expect(await verify((await create('sandbox')).secret_key)).toBe('wrong_environment')

  const { pairs } = (await manage({ action: 'list' })).data
  // The publishable key was refused before the step that records a use, so it counts as never
  // used.
  expect(pairs[1]).toMatchObject({
    pair_id,
    secret: { last_used_at: expect.any(String) },
    publishable: { last_used_at: null },
  })
  // Neither the list nor any column of the table holds the key's text.
  expect(JSON.stringify([pairs, await backend.database.query('select * from api_keys')])).not.toContain(
    secret_key.api_key,
  )

  // The rival names its own store, where it has every right, but a pair that belongs to the other
  // shop.
  expect((await manage({ action: 'revoke', pair_id, store_id: rival.id }, rival.token)).error).not.toBeNull()
  expect(
    (await manage({ action: 'revoke', pair_id }, await addEmployee(backend, shop, 'cashier'))).error,
  ).not.toBeNull()
  await manage({ action: 'revoke', pair_id })
  expect(await verify(secret_key)).toBe('invalid_api_key')
})

test('the signing secret is revealed once, and to its own store only', async () => {
  const store = { p_store_id: shop.id }
  const write = (p_secret: string) =>
    client.rpc('write_store_hmac_secret', { p_secret, p_name: `store_hmac_${shop.id}_1` })
  const { data: reference } = await write('first')
  expect((await write('x'.repeat(10_000))).error?.message).toBe('The secret is invalid or too long.')
  const other = backend.client(rival.token)
  // Without a condition this points the rival's store at the same secret too. Even so, the rival
  // gets nothing from it below.
  await backend.database.query('update stores set hmac_secret_vault_id = $1', [reference])
  expect((await other.rpc('reveal_unseen_hmac_secret', { p_store_id: rival.id })).data).toBeNull()
  expect((await other.rpc('regenerate_store_hmac_secret', store)).error).not.toBeNull()
  // 64 digits are the 32 random bytes made by the signing secret's route.
  expect((await other.rpc('regenerate_store_hmac_secret', { p_store_id: rival.id })).data).toMatch(
    /^[0-9a-f]{64}$/,
  )

  expect((await client.rpc('has_unseen_hmac_secret', store)).data).toBe(true)
  expect((await client.rpc('reveal_unseen_hmac_secret', store)).data).toBe('first')
  // Marking the secret as unseen again from the client doesn't make it readable a second time.
  await client.from('stores').update({ hmac_secret_seen: false }).eq('id', shop.id)
  expect((await client.rpc('reveal_unseen_hmac_secret', store)).data).toBeNull()
})

test('disconnecting an app revokes its keys', async () => {
  const { pair_id, secret_key } = await create()
  await backend.database.query(
    `insert into mv_connect_clients (client_id, name, redirect_uris, allowed_scopes) values ('app', 'App', '{}', '{}')`,
  )
  // The shared pair id is what links the app's session to the keys.
  await backend.database.query(
    `insert into mv_connect_sessions (store_id, client_id, pair_id) values ($1, 'app', $2)`,
    [shop.id, pair_id],
  )
  // Sends a POST when there is a body and a GET otherwise.
  const ask = async (path: string, token: string, body?: object) =>
    (
      await createApp(backend).request(`/v1/connect/${path}`, {
        headers: { authorization: `Bearer ${token}` },
        ...(body && { method: 'POST', body: JSON.stringify(body) }),
      })
    ).json()
  const [list, app] = [`sessions?store_id=${shop.id}`, { store_id: shop.id, pair_id, client_id: 'app' }]

  expect(await ask('revoke', rival.token, app)).toMatchObject({ error: { code: 'forbidden' } })
  expect(await ask(list, shop.token)).toMatchObject({ sessions: [{ client_name: 'App', scopes: [] }] })
  expect(await ask('revoke', shop.token, app)).toEqual({ success: true })
  expect(await ask(list, shop.token)).toEqual({ sessions: [] })
  // The app is allowed no scopes, so a key that was still active would give 'insufficient_scope'.
  // This code shows that the key itself is gone.
  expect(await verify(secret_key)).toBe('invalid_api_key')
})
