/*
 * Signs up against a test backend as the phone shell would, with a Map in place of the preferences
 * plugin. The test checks that the session lands in that Map, that later reads don't reach the
 * plugin, and that signing out empties it even when requests fail.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { openTestApp } from '../../../backend/testing/app-client.ts'

const entries = new Map<string, string>()
const read = vi.fn(async ({ key }: { key: string }) => ({ value: entries.get(key) ?? null }))
vi.mock('@capacitor/preferences', () => ({
  Preferences: {
    get: read,
    set: async ({ key, value }: { key: string; value: string }) => void entries.set(key, value),
    remove: async ({ key }: { key: string }) => void entries.delete(key),
  },
}))

// Set before the test imports the client modules, so `getShellKind` answers 'phone' from their
// first line on.
globalThis.Capacitor = { isNativePlatform: () => true }
const backend = await openTestApp()
afterAll(() => backend.close())

test('the phone shell keeps the session, is seldom asked for it, and loses it at sign-out without a network', async () => {
  const { backendClient } = await import('../backend/backend-client.ts')
  const { signOutSession } = await import('../auth/auth-service.ts')
  const { data } = await backendClient.auth.signUp({ email: 'ada@shop.test', password: 'Difference1' })
  expect(data.session).not.toBeNull()
  expect([...entries.values()].join()).toContain(data.session?.access_token)

  // Drops the calls that sign-up made, so that only the three reads below count.
  read.mockClear()
  for (let look = 0; look < 3; look++)
    expect((await backendClient.auth.getSession()).data.session).not.toBeNull()
  expect(read).not.toHaveBeenCalled()

  globalThis.fetch = async () => {
    throw new TypeError('Failed to fetch')
  }
  await signOutSession()
  expect((await backendClient.auth.getSession()).data.session).toBeNull()
  expect(entries.size).toBe(0)
})
