import { inspect } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

const call = (name: string, init: RequestInit = {}) =>
  backend.fetch(`http://merovant.test/functions/v1/${name}`, { method: 'POST', ...init })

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

test('an unexpected failure is logged with the function’s name and tells nothing of the inside', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  await backend.database.script('alter table auth.attempts rename to hidden')
  const answer = await call('auth-email', { body: '{"type":"recovery","email":"ada@mail.example"}' })
  await backend.database.script('alter table auth.hidden rename to attempts')
  expect(answer.status).toBe(500)
  expect(await answer.text()).not.toContain('attempts')
  const logged = inspect(log.mock.calls)
  expect(logged).toContain('function auth-email:')
  expect(logged).not.toContain('ada@mail.example')
  log.mockRestore()
})
