/*
 * Checks that the app's idea of the present follows the date header of the server's answers rather
 * than the device's clock. Requests go through `fetchFromServer`, and the effect is read from
 * `todayIsoDate` or `serverNow`. Fake timers hold the device's clock still, so differences come
 * out exact.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { todayIsoDate } from '@/foundation/locale/dates'
import { fetchFromServer } from '@/foundation/runtime/server-silence'

let date: string
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('fetch', async () => new Response(null, { headers: { date } }))
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a device whose clock is wrong takes the day from the server, until it is set right', async () => {
  date = 'Mon, 28 Dec 2026 12:00:00 GMT'
  vi.setSystemTime('2025-01-01T12:00:00Z')
  await fetchFromServer('/rest/v1/rpc/sell', { method: 'POST' })
  expect(todayIsoDate()).toBe('2026-12-28')
  // The device is now 20 s ahead, less than the tolerated 60 s, so the difference goes back to 0.
  vi.setSystemTime('2026-12-29T12:00:20Z')
  date = 'Tue, 29 Dec 2026 12:00:00 GMT'
  await fetchFromServer('/rest/v1/rpc/sell', { method: 'POST' })
  expect(todayIsoDate()).toBe('2026-12-29')

  // This request is a GET, whose date is ignored; otherwise the day would jump back to 2019.
  date = 'Tue, 01 Jan 2019 12:00:00 GMT'
  await fetchFromServer('/rest/v1/products-from-the-cache')
  expect(todayIsoDate()).toBe('2026-12-29')
})

test('the next page begins with the day that the server had', async () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
  vi.setSystemTime('2025-01-01T12:00:00Z')
  date = 'Mon, 28 Dec 2026 12:00:00 GMT'
  await fetchFromServer('/rest/v1/rpc/sell', { method: 'POST' })
  // A fresh copy of the module has to read the difference from storage: 726 days, added to the
  // device's 1 January 2025.
  vi.resetModules()
  const { serverNow } = await import('@/foundation/runtime/server-clock')
  expect(new Date(serverNow()).toISOString()).toBe('2026-12-28T12:00:00.000Z')
})
