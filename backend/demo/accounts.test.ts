/*
 * Runs the guard against one test backend that all tests share, with a single demo account that
 * starts out with the published password. The order of the tests matters: the refused starts leave
 * that password in place, while the last test replaces it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createAccount } from '../server/auth/accounts.ts'
import { DEFAULT_DEMO_PASSWORD, readSettings } from '../server/settings.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { guardDemoAccounts } from './accounts.ts'
import { DEMO_PEOPLE } from './known.ts'

const { email } = DEMO_PEOPLE.operator
let backend: TestBackend
/**
 * Only the settings differ between starts. The spread keeps the same database, so a password
 * changed by one start is still changed at the next.
 */
const start = async (env: Record<string, string>) =>
  guardDemoAccounts({ ...backend, settings: readSettings(env) })
const signsIn = async (password: string) =>
  !(await backend.client().auth.signInWithPassword({ email, password })).error

beforeAll(async () => {
  backend = await openTestBackend()
  await createAccount(backend, { email, password: DEFAULT_DEMO_PASSWORD })
})
afterAll(() => backend.close())

test.each<[string, Record<string, string>]>([
  ['HOST', { HOST: '0.0.0.0' }],
  ['HOST', { HOST: '0.0.0.0', DEMO: 'off' }],
  ['PUBLIC_URL', { PUBLIC_URL: 'https://duka.example' }],
])('the published password keeps the program closed to other machines: %s in %j', async (setting, env) => {
  // The anchor demands that the message opens with the setting that caused the refusal.
  await expect(start(env)).rejects.toThrow(new RegExp(`^${setting} .*DEMO_PASSWORD`))
})

test('a password of the settings takes the place of the published one', async () => {
  await start({})
  expect(await signsIn(DEFAULT_DEMO_PASSWORD)).toBe(true)
  await start({ HOST: '0.0.0.0', DEMO_PASSWORD: 'nobody-knows-this' })
  expect([await signsIn(DEFAULT_DEMO_PASSWORD), await signsIn('nobody-knows-this')]).toEqual([false, true])
})
