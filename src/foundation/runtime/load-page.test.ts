// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loadOrReload, PageLoadError } from './load-page'

/**
 * Fails on every call, so the second attempt inside `loadOrReload` fails as well and the choice
 * between reloading and throwing is reached.
 */
const load = () => Promise.reject(new TypeError('Failed to fetch dynamically imported module'))
const badGateway = () =>
  new Response('<h1>502</h1>', { status: 502, headers: { 'content-type': 'text/html' } })

let answer: () => Response
let reload: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  vi.useFakeTimers()
  // Removes the time of the last reload. Left over from an earlier test, it would make
  // `loadOrReload` throw instead of reloading within the same minute.
  sessionStorage.clear()
  history.replaceState(null, '', '/customers')
  answer = badGateway
  // Looks up `answer` at each request, so a test can bring the server back between two polls.
  vi.stubGlobal('fetch', async () => answer())
  reload = vi.spyOn(window.location, 'reload').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('a page whose script is missing reloads once the server is there to answer', async () => {
  // Not awaited, because after a reload the promise never settles.
  void loadOrReload(load)
  await vi.advanceTimersByTimeAsync(20_000)
  expect(reload).not.toHaveBeenCalled()
  answer = () => new Response('<!doctype html>')
  await vi.advanceTimersByTimeAsync(2000)
  expect(reload).toHaveBeenCalledOnce()
})

test('who has gone on to another page meanwhile keeps it', async () => {
  // The expectation is attached before the timers run, so that the rejection finds a handler.
  const opened = expect(loadOrReload(load)).rejects.toThrow(PageLoadError)
  await vi.advanceTimersByTimeAsync(3000)
  history.replaceState(null, '', '/expenses')
  answer = () => new Response('<!doctype html>')
  await vi.advanceTimersByTimeAsync(2000)
  await opened
  expect(reload).not.toHaveBeenCalled()
})

test('a script that a broken connection kept away is asked for again, without a reload', async () => {
  answer = () => new Response('<!doctype html>')
  // The server answers at once here, so the second attempt follows without any timer being
  // advanced.
  const failsOnce = vi.fn(async () => 'page').mockRejectedValueOnce(new TypeError('Failed to fetch'))
  expect(await loadOrReload(failsOnce)).toBe('page')
  expect(reload).not.toHaveBeenCalled()
})
