/*
 * Sends requests to a complete test backend and checks how edge functions refuse, how an
 * unsubscribe link behaves when it is opened repeatedly, and what an unexpected failure reveals.
 * The tests share one backend and its database, so what one of them changes stays for the next.
 */
import { inspect } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { unsubscribeLink, wantsMail } from './mail/unsubscribe.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

/**
 * The spread comes last, so a row of the table below can replace POST with GET.
 */
const call = (name: string, init: RequestInit = {}) =>
  backend.fetch(`http://merovant.test/functions/v1/${name}`, { method: 'POST', ...init })

// Encoded slashes keep the second name within one path segment, so the lookup among the known
// functions has to refuse it. "[1]" is valid JSON but no object, and is refused like broken JSON.
test.each([
  ['no-such-function', {}, 404, 'not_found'],
  ['..%2Fserver%2Fkeys', {}, 404, 'not_found'],
  ['auth-email', { body: '[1]' }, 400, 'bad_json'],
  ['auth-email', { body: '{"type":' }, 400, 'bad_json'],
  ['auth-email', { method: 'GET' }, 405, 'method_not_allowed'],
  ['auth-email', { headers: { authorization: 'Bearer nonsense' } }, 401, 'unauthorized'],
])('%s with %j is refused with %i', async (name, init, status, code) => {
  const answer = await call(name, init)
  expect(answer.status).toBe(status)
  expect(await answer.json()).toMatchObject({ error: { code } })
})

test('a mailed link ends the onboarding mails of its owner, however often it is opened, and can bring them back', async () => {
  const email = 'Ada@mail.example'
  const link = new URL(await unsubscribeLink(backend, email, 'onboarding'))
  const open = (token: string, more = {}) =>
    backend.fetch(
      `http://merovant.test/functions/v1/notifications-onboarding-unsubscribe?${new URLSearchParams({ token, format: 'json', ...more })}`,
      { headers: { apikey: backend.keys.anon, accept: 'application/json' } },
    )
  const token = link.searchParams.get('token') ?? ''
  expect(await wantsMail(backend, email, 'onboarding')).toBe(true)
  expect((await open(`${token}x`)).status).toBe(404)
  expect((await open(backend.keys.anon)).status).toBe(404)
  // The elements are awaited in order, so the second opening really follows the first.
  expect([(await open(token)).status, (await open(token)).status]).toEqual([200, 200])
  expect(await wantsMail(backend, email, 'onboarding')).toBe(false)
  expect((await open(token, { again: 'true' })).status).toBe(200)
  expect(await wantsMail(backend, email, 'onboarding')).toBe(true)
})

test('an unexpected failure is logged with the function’s name and tells nothing of the inside', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  // The missing table makes a query fail with an SQLSTATE that httpErrorOf has no answer for,
  // which leads to the general 500. The name comes back before the first expectation, so a failed
  // one leaves the database whole.
  await backend.database.script('alter table auth.attempts rename to hidden')
  const answer = await call('auth-email', { body: '{"type":"recovery","email":"ada@mail.example"}' })
  await backend.database.script('alter table auth.hidden rename to attempts')
  expect(answer.status).toBe(500)
  expect(await answer.text()).not.toContain('attempts')
  // JSON.stringify would leave out the messages of errors; inspect writes them too.
  const logged = inspect(log.mock.calls)
  expect(logged).toContain('function auth-email:')
  expect(logged).not.toContain('ada@mail.example')
  log.mockRestore()
})
