/*
 * Exercises edge-function calls, failure reports and cache refreshes against a stubbed `fetch`, so
 * that requests can be inspected without a server. The stub sorts them by address: calls of
 * `log_system_error` land in `reports`, the rest in `sent`, and those are answered by whatever
 * `answer` holds at that moment. A test sets `answer` where the default won't do, makes its call,
 * then checks the error, the reports or the bodies sent. Both lists and `answer` are shared, hence
 * the reset before each test.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { backendClient } from './backend-client.ts'
import { refreshCachesAfterSoftDelete, requestCatalogCache } from './edge-caches.ts'
import { EdgeFunctionError, getEdgeErrorMessage, invokeEdgeFunction } from './edge-functions.ts'
import { logSystemError, reportCapturedError } from './system-errors.ts'

const reports: Record<string, unknown>[] = []
const sent: Request[] = []
/**
 * A function rather than a ready response, because a body can be read only once. It may also
 * throw, which makes the stub reject as a lost connection would.
 */
let answer: () => Response

vi.stubGlobal('fetch', async (input: RequestInfo | URL, init?: RequestInit) => {
  const request = new Request(input, init)
  if (request.url.endsWith('/rpc/log_system_error')) {
    reports.push(await request.json())
    return new Response(null, { status: 204 })
  }
  sent.push(request)
  return answer()
})

beforeEach(() => {
  reports.length = 0
  sent.length = 0
  // Clears the hostname that the test of local machines leaves behind, which would keep later
  // reports from being sent.
  vi.stubGlobal('location', undefined)
  answer = () => Response.json({ ok: true })
})

describe('a call of an edge function', () => {
  const APOLOGY =
    'Something went wrong completing that action. Our team has been notified — please try again.'
  const refusal = { error: { code: 'expired', message: 'The link is too old' } }

  // The last column is the text shown to the user, by default the same as the raw one. Only the
  // HTML answer differs: its raw text is just the client library's message, so
  // `getEdgeErrorMessage` falls back to the apology. A code without a message, such as `locked`,
  // serves as the text too.
  test.each([
    ['a failing status', () => Response.json(refusal, { status: 400 }), 'expired', 'The link is too old'],
    ['an error inside a success', () => Response.json(refusal), 'expired', 'The link is too old'],
    ['a code alone', () => Response.json({ error: { code: 'locked' } }, { status: 409 }), 'locked', 'locked'],
    [
      'a lost connection',
      () => {
        throw new TypeError('Failed to fetch')
      },
      undefined,
      'Check your connection and try again.',
    ],
    [
      'no JSON at all',
      () => new Response('<html>', { status: 500 }),
      undefined,
      expect.stringContaining('non-2xx'),
      APOLOGY,
    ],
  ])(
    'fails for %s, and is reported without what was sent',
    async (_, refuse, code, rawMessage, shown = rawMessage) => {
      answer = refuse
      const failure = await invokeEdgeFunction('auth-email', { email: 'ada@shop.test' }).catch(
        (error) => error,
      )
      expect(failure).toBeInstanceOf(EdgeFunctionError)
      expect(failure).toMatchObject({ message: APOLOGY, code, rawMessage })
      expect(getEdgeErrorMessage(failure, 'Sorry')).toBe(shown)
      // `invokeEdgeFunction` throws without awaiting its report, so the error can get here first.
      await vi.waitFor(() => expect(reports).toHaveLength(1))
      expect(reports[0]).toMatchObject({
        p_source: 'edge:auth-email',
        p_message: rawMessage,
        p_detail: { detail: { name: 'auth-email', body: ['email'] } },
      })
      expect(JSON.stringify(reports)).not.toContain('ada@shop.test')
    },
  )

  test('gives what it answers, nothing included, and reports no refusal that belongs to the work', async () => {
    expect(await invokeEdgeFunction('x')).toEqual({ ok: true })
    answer = () => Response.json(null)
    expect(await invokeEdgeFunction('x')).toBeNull()
    answer = () => Response.json(refusal, { status: 400 })
    const options = { skipLog: true, genericMessage: 'Could not join' }
    await expect(invokeEdgeFunction('x', {}, options)).rejects.toThrow('Could not join')
    // An unwanted report would go out in the background, so it gets time to arrive before the list
    // is checked.
    await new Promise((resolve) => setTimeout(resolve, 20))
    expect(reports).toEqual([])
    expect([getEdgeErrorMessage('text', 'Sorry'), getEdgeErrorMessage(new Error(), 'Sorry')]).toEqual([
      'Sorry',
      'Sorry',
    ])
  })

  test('reports every failure but those whose codes are named as routine', async () => {
    for (const code of ['too_soon', 'crashed']) {
      answer = () => Response.json({ error: { code, message: code } }, { status: 409 })
      await expect(invokeEdgeFunction('x', {}, { skipLog: ['too_soon'] })).rejects.toThrow()
    }
    // `crashed` comes second, so once it has arrived, a list of one shows that `too_soon` was left
    // out.
    await vi.waitFor(() => expect(JSON.stringify(reports)).toContain('crashed'))
    expect(reports).toHaveLength(1)
  })
})

describe('a failure that nobody caught', () => {
  test('is told without end only once, and twenty different ones a minute at most', async () => {
    for (let time = 0; time < 50; time++) {
      // These messages differ only in the position after the address, unlike the 25 kinds below,
      // which alone exceed the limit of twenty.
      reportCapturedError('window:error', `Broken at https://shop.test/a.js:${time}:1`, { stack: '' })
    }
    for (let kind = 0; kind < 25; kind++) reportCapturedError('window:error', `Fault ${kind}`, {})
    await vi.waitFor(() => expect(reports).toHaveLength(20))
  })

  test('is cut to length, and not sent from a developer’s machine', async () => {
    await logSystemError('window:error', 'Long', { detail: 'x'.repeat(5000) })
    expect(reports).toMatchObject([{ p_detail: { detail: 'x'.repeat(3500) } }])
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => undefined)
    for (const hostname of ['localhost', '127.0.0.1', '192.168.1.7', '10.0.0.2', '172.31.0.1']) {
      vi.stubGlobal('location', { hostname })
      await logSystemError('window:error', 'Local')
    }
    expect(reports).toHaveLength(1)
    expect(warn).toHaveBeenCalledTimes(5)
  })
})

describe('the catalogue cache', () => {
  test('waits for a session that is still being restored, and refuses without one', async () => {
    vi.useFakeTimers()
    const none = { data: { session: null }, error: null }
    const session = { data: { session: { access_token: 'token' } }, error: null } as never
    const look = vi.spyOn(backendClient.auth, 'getSession').mockResolvedValue(none)
    // The expectation is attached before the clock moves, so that the rejection finds a handler.
    // Seven looks have six pauses between them: 6 × 150 = 900 ms.
    const refused = expect(requestCatalogCache({ resource: 'products', mode: 'get' })).rejects.toThrow(
      'catalog-cache requires an active merchant session',
    )
    await vi.advanceTimersByTimeAsync(900)
    await refused
    expect(look).toHaveBeenCalledTimes(7)

    // One look finds nothing and the next a session, so a single pause of 150 ms is enough. The
    // spy isn't undone here, and the catalogue refreshes tested below need a session too.
    look.mockResolvedValueOnce(none).mockResolvedValue(session)
    const answer = requestCatalogCache({ storeId: 's1', resource: 'products', mode: 'get' })
    await vi.advanceTimersByTimeAsync(150)
    expect((await answer).ok).toBe(true)
    expect(Object.fromEntries(sent[0]?.headers ?? [])).toMatchObject({
      'x-auth-token': 'token',
      'x-store-id': 's1',
    })
    vi.useRealTimers()
  })

  test.each([
    ['promotions', [{ storeId: 's1' }]],
    [
      'product_variants',
      [
        { storeId: 's1', resource: 'products', mode: 'refresh' },
        { storeId: 's1', resource: 'products_online', mode: 'refresh' },
      ],
    ],
    ['expenses', []],
  ])('a deleted row of %s refreshes what it stood in', async (table, bodies) => {
    await refreshCachesAfterSoftDelete(table, 's1')
    // The refresh returns only when its requests have settled, so `sent` is complete here.
    // `expenses` feeds neither cache, hence no request.
    expect(await Promise.all(sent.map((request) => request.json()))).toEqual(bodies)
  })
})
