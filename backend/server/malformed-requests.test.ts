/*
 * Sends broken, oversized and slow-to-check requests to a test backend and expects a refusal
 * instead of a server error. All tests share one backend, opened before the first and closed after
 * the last, and those that need a signed-in user open a shop of their own. Limits are pinned from
 * both sides where possible, with one body that gets through and one that doesn't.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { openShop } from '../testing/shops.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

const email = 'someone@mail.example'
const password = 'long enough'
/**
 * Each of these survives JSON but trips later steps: PostgreSQL text can't hold a NUL character, a
 * lone surrogate has no UTF-8 form, and an object whose `toString` is a number throws when it is
 * turned into a string.
 */
const MALFORMED: unknown[] = ['a\0b', '\ud800', { toString: 1 }, { name: 'a\0b' }, [{ toString: 1 }], null]

test.each<[string, Record<string, unknown>]>([
  ['auth/v1/signup', { email, password, data: {} }],
  ['auth/v1/token?grant_type=password', { email, password }],
  ['auth/v1/token?grant_type=refresh_token', { refresh_token: 'a' }],
  ['auth/v1/otp', { email, data: {} }],
  ['auth/v1/recover', { email }],
  ['auth/v1/verify', { email, token: '123456', token_hash: '', type: 'email' }],
  ['functions/v1/merchant-signup-verify', { action: 'verify', email, password, code: '123456' }],
  ['functions/v1/user-invitations', { action: 'accept', token: 'a', password }],
  ['functions/v1/b2b-supplier-onboarding', { action: 'register', token: 'a' }],
  ['functions/v1/auth-email', { action: 'recovery', email }],
  ['functions/v1/notifications-onboarding-unsubscribe', { token: 'a' }],
  ['realtime/v1/api/broadcast/a%00b/events/ping', { text: 'a' }],
  ['rest/v1/rpc/log_system_error', { p_source: 'a', p_message: 'b', p_detail: {} }],
])('no malformed field sent to %s is a server error', async (path, fields) => {
  // One field is spoilt at a time while the others stay well-formed, so that a check on one
  // doesn't hide another. The first row has 3 fields and makes 3 × 6 = 18 requests.
  for (const field of Object.keys(fields)) {
    for (const value of MALFORMED) {
      const body = JSON.stringify({ ...fields, [field]: value })
      const answer = await backend.fetch(`http://merovant.test/${path}`, { method: 'POST', body })
      // The body is the assertion's message, so a failure shows which value caused it.
      expect(answer.status, body).toBeLessThan(500)
    }
  }
})

test.each(['auth/v1/signup', 'functions/v1/auth-email', 'realtime/v1/api/broadcast', 'catalog-cache'])(
  'a visitor’s large body to %s is refused',
  async (path) => {
    // No token is sent here. Signed-in callers further down may send far more to some paths.
    const body = JSON.stringify({ email: 'a'.repeat(300_000) })
    expect((await backend.fetch(`http://merovant.test/${path}`, { method: 'POST', body })).status).toBe(413)
  },
)

test('an endless email address or folder is answered at once', async () => {
  const shop = await openShop(backend, 'Endless')
  const send = async (path: string, body: object, token = backend.keys.anon) => {
    const headers = { authorization: `Bearer ${token}` }
    const request = { method: 'POST', headers, body: JSON.stringify(body) }
    return (await backend.fetch(`http://merovant.test/${path}`, request)).status
  }
  // A pattern that backtracks could take very long over so many dots before the second "@" fails
  // it. The test then runs into its timeout.
  const address = `a@a${'.'.repeat(250_000)}@`
  expect(
    await send('functions/v1/merchant-signup-verify', { action: 'send', email: address, password }),
  ).toBe(400)
  const folder = { prefix: `a${'/'.repeat(250_000)}b` }
  expect(await send('storage/v1/object/list/documents', folder, shop.token)).toBeGreaterThanOrEqual(400)
})

test('a signed-in body is refused that would keep the database busy, and one that names a catalogue is not', async () => {
  const shop = await openShop(backend, 'Large')
  const send = async (path: string, body: object) => {
    const headers = { authorization: `Bearer ${shop.token}`, 'x-store-context': shop.id }
    const request = { method: 'POST', headers, body: JSON.stringify(body) }
    return (await backend.fetch(`http://merovant.test/${path}`, request)).status
  }
  // The shop's own id is no collection, so 404 shows that the body was let through and looked up,
  // while 413 means that it was refused beforehand.
  const collection = (count: number) =>
    send('rest/v1/rpc/set_collection_members', {
      p_store_id: shop.id,
      p_collection_id: shop.id,
      p_product_ids: Array(count).fill(shop.id),
    })
  const products = (rows: unknown[]) =>
    send('rest/v1/rpc/write_product_rows', { p_store_id: shop.id, p_rows: rows })
  expect(await collection(20_000)).toBe(404)
  expect(await collection(110_000)).toBe(413)
  // A hundred rows of 30,000 letters, about 3 MB, are accepted, yet 101 empty rows are not: here
  // the number of rows decides, not the size.
  expect(await products(Array(100).fill({ product: { name: 'x'.repeat(30_000) } }))).toBe(200)
  expect(await products(Array(101).fill({}))).toBe(400)
  expect(await send('rest/v1/customers', Array(5001).fill({ store_id: shop.id, name: 'a' }))).toBe(400)

  // This body lacks what a gift card mail needs, so 400 means that its 10 MB passed the size limit
  // of that path. The same body is too large for the other one.
  const files = { storeId: shop.id, pdf: 'x'.repeat(10_000_000) }
  expect(await send('functions/v1/send-gift-card-email', files)).toBe(400)
  expect(await send('functions/v1/settings-cache', files)).toBe(413)
  // 110,000 ones with their commas are only about 220 kB, far less than the 10 MB let through
  // above, so it is the number of values that is refused.
  expect(await send('functions/v1/send-gift-card-email', { list: Array(110_000).fill(1) })).toBe(413)
})
