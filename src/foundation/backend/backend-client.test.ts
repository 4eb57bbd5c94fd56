/*
 * Exercises storeContextFetch over a stubbed global fetch: which requests carry the
 * x-store-context header, and when a 429 is retried, handed back or announced. Tests queue
 * responses in `answers`, then read what went out from the calls that `sent` recorded. The client
 * keeps its store and mode between tests, so both are reset before each one, and fake timers let
 * the waits pass at once.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { toast } from '@/ui/toast'
import {
  clearSuperAdminContext,
  escapeOrTerm,
  setGlobalStoreContext,
  setStoreContext,
  setSuperAdminContext,
  storeContextFetch,
} from './backend-client.ts'

vi.mock('@/ui/toast', () => ({ toast: vi.fn() }))

const REST = 'http://localhost/rest/v1/products?select=id'
const answers: (Response | Promise<Response>)[] = []
/**
 * With the queue empty it answers with an empty list, so a test queues only the responses it
 * depends on.
 */
const sent = vi.fn(
  async (_input: RequestInfo | URL, _init?: RequestInit) => answers.shift() ?? new Response('[]'),
)
const contextOf = (call: number) => new Headers(sent.mock.calls[call]?.[1]?.headers).get('x-store-context')

beforeEach(() => {
  vi.useFakeTimers({ now: Date.now() + 60_000 })
  vi.stubGlobal('fetch', sent)
  sent.mockClear()
  answers.length = 0
  // Both resets are needed: setGlobalStoreContext(null) clears the store but leaves the all-stores
  // mode as it was.
  clearSuperAdminContext()
  setGlobalStoreContext(null)
})
afterEach(() => vi.useRealTimers())

describe('the store context', () => {
  test('goes with tables and procedures alone', async () => {
    await storeContextFetch(REST)
    await setStoreContext('s1')
    // An empty id is ignored, so the next requests still carry "s1".
    await setStoreContext('')
    await storeContextFetch(REST, { headers: { accept: 'text/plain' } })
    await storeContextFetch(new Request(REST))
    await storeContextFetch('http://localhost/functions/v1/auth-email')
    await storeContextFetch(new URL('http://localhost/auth/v1/token'))
    await storeContextFetch(REST, { headers: { 'x-store-context': 's9' } })
    expect([0, 1, 2, 3, 4, 5].map(contextOf)).toEqual([null, 's1', 's1', null, null, 's9'])
    expect(new Headers(sent.mock.calls[1]?.[1]?.headers).get('accept')).toBe('text/plain')
  })

  test('is every store in the all-stores mode, which only the open store ends', async () => {
    // Turning the mode on sends a request itself, call 0, so the first table read is call 1.
    await setSuperAdminContext()
    await setStoreContext('s2')
    await storeContextFetch(REST)
    expect(contextOf(1)).toBe('*')
    setGlobalStoreContext('s2')
    await storeContextFetch(REST)
    expect(contextOf(2)).toBe('s2')

    // The refused switch is call 3. It throws before the open store is cleared, so call 4 still
    // carries "s2".
    answers.push(Response.json({ message: 'no operator', code: '42501' }, { status: 403 }))
    await expect(setSuperAdminContext()).rejects.toMatchObject({ message: 'no operator' })
    await storeContextFetch(REST)
    expect(contextOf(4)).toBe('s2')
  })
})

describe('a refusal for too many requests', () => {
  const refusal = (after?: string) =>
    new Response('', { status: 429, headers: after ? { 'retry-after': after } : {} })

  test.each([
    [undefined, 1200],
    ['3', 3000],
    ['0', 1200],
    ['Wed, 21 Oct 2026 07:28:00 GMT', 1200],
  ])('with retry-after %s is tried again after %i ms', async (after, wait) => {
    answers.push(refusal(after))
    const response = storeContextFetch(REST)
    await vi.advanceTimersByTimeAsync(wait - 1)
    expect(sent).toHaveBeenCalledTimes(1)
    await vi.advanceTimersByTimeAsync(1)
    expect((await response).status).toBe(200)
  })

  test('that lasts is handed back, with one notice in 15 seconds', async () => {
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    const refused = async () => {
      answers.push(refusal('20'))
      expect((await storeContextFetch(REST)).status).toBe(429)
    }
    await refused()
    // Without a retry-after the first refusal is retried once, after 1200 ms; the second is handed
    // back.
    answers.push(refusal(), refusal())
    const twice = storeContextFetch(REST)
    await vi.advanceTimersByTimeAsync(1200)
    expect((await twice).status).toBe(429)
    await vi.waitFor(() => expect(toast).toHaveBeenCalledTimes(1))
    expect(warn.mock.calls[0]?.[0]).toContain('429 on http://localhost/rest/v1/products —')
    await vi.advanceTimersByTimeAsync(15_000)
    await refused()
    await vi.waitFor(() => expect(toast).toHaveBeenCalledTimes(2))
  })

  test('leaves the notice to the page where the answer says how long to wait', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    vi.mocked(toast).mockClear()
    // Each test's clock starts a minute past real time, so the last notice of the test before,
    // some 16 seconds in, can lie ahead of this start. Another minute gets past the 15-second
    // limit.
    await vi.advanceTimersByTimeAsync(60_000)
    const body = {
      code: 'over_request_rate_limit',
      message: 'Too many attempts. Please try again in 4 minutes.',
    }
    // The caller can still read the body, and the single toast counted below comes from the
    // 40-second refusal.
    answers.push(Response.json(body, { status: 429, headers: { 'retry-after': '240' } }))
    expect(await (await storeContextFetch(REST)).json()).toEqual(body)
    answers.push(refusal('40'))
    await storeContextFetch(REST)
    await vi.waitFor(() => expect(toast).toHaveBeenCalledTimes(1))
    expect(vi.mocked(toast).mock.lastCall?.[0]).toMatchObject({
      description: expect.stringContaining('40 seconds'),
    })
  })
})

test('text for an "or" filter loses what would end its pattern', () => {
  expect([escapeOrTerm(undefined), escapeOrTerm(' a,(b)* ')]).toEqual(['', 'ab'])
})
