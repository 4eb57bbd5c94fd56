/*
 * Checks when the server is reported as silent and when a request is given up. Requests go to a
 * stubbed `fetch` that leaves them hanging until a test answers them, while the health address
 * replies as long as `isDown` is false. Advancing the fake clock then shows whether
 * `isServerSilent` tells a dead server from a slow answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isNetworkError } from '@/foundation/backend/backend-errors'

const ALIVE = new URL('/health', 'http://localhost').href

let fetchFromServer: typeof import('@/foundation/runtime/server-silence').fetchFromServer
let isServerSilent: () => boolean
let isDown: boolean
/** Answers the requests that are still waiting. */
let answers: (() => void)[]

beforeEach(async () => {
  vi.useFakeTimers()
  // The clock begins anew.
  vi.resetModules()
  ;({ fetchFromServer, isServerSilent } = await import('@/foundation/runtime/server-silence'))
  isDown = true
  answers = []
  // Only the health address can answer by itself. Other requests wait in `answers`, in the order
  // they were made, or reject when their signal is aborted.
  vi.stubGlobal('fetch', (url: string, { signal }: RequestInit = {}) =>
    url === ALIVE && !isDown
      ? Promise.resolve(new Response())
      : new Promise((resolve, reject) => {
          answers.push(() => resolve(new Response()))
          signal?.addEventListener('abort', () => reject(signal.reason))
        }),
  )
})

afterEach(async () => {
  // Settles what is still waiting while the fake clock can still run the timers that follow.
  for (const answer of answers) answer()
  await vi.advanceTimersByTimeAsync(1000)
  vi.useRealTimers()
})

test('a server that says nothing is reported within 5 s, until it answers', async () => {
  const reading = fetchFromServer('/rest/v1/products')
  await vi.advanceTimersByTimeAsync(3000)
  expect(isServerSilent()).toBe(false)
  // That makes 4.9 s in all, just inside the promised five.
  await vi.advanceTimersByTimeAsync(1900)
  expect(isServerSilent()).toBe(true)
  answers[0]?.()
  await reading
  expect(isServerSilent()).toBe(false)
})

test('a slow answer is no silence', async () => {
  isDown = false
  const reading = fetchFromServer('/rest/v1/rpc/import_products', { method: 'POST', body: '{}' })
  // The health address keeps answering, so even a minute's wait neither reports silence nor ends
  // the request.
  for (let second = 0; second < 60; second++) {
    await vi.advanceTimersByTimeAsync(1000)
    expect(isServerSilent()).toBe(false)
  }
  answers[0]?.()
  await expect(reading).resolves.toBeInstanceOf(Response)
})

test('a server out of reach is reported until it is back, and not for one request that fails', async () => {
  isDown = false
  // Keeps the earlier stub, which still answers for the health address once the server is back.
  const fetchAnswer = fetch
  const failing = (url: string, init?: RequestInit) =>
    url === ALIVE && !isDown ? fetchAnswer(url, init) : Promise.reject(new TypeError('Failed to fetch'))
  vi.stubGlobal('fetch', failing)
  const read = () => expect(fetchFromServer('/rest/v1/products')).rejects.toThrow('Failed to fetch')
  await read()
  await vi.advanceTimersByTimeAsync(5000)
  expect(isServerSilent()).toBe(false)

  isDown = true
  await read()
  await vi.advanceTimersByTimeAsync(3000)
  expect(isServerSilent()).toBe(true)
  isDown = false
  await vi.advanceTimersByTimeAsync(4000)
  expect(isServerSilent()).toBe(false)
})

test('a load balancer that answers for a process that is gone is no answer; a refusal of the backend is one', async () => {
  // The JSON body with a code marks this 503 as the backend's own, so the caller gets the very
  // same response. The HTML 502 below is turned into a network error instead.
  const busy = Response.json({ code: '55P03' }, { status: 503 })
  vi.stubGlobal('fetch', async () => busy)
  await expect(fetchFromServer('/rest/v1/expenses')).resolves.toBe(busy)

  vi.stubGlobal('fetch', async () => new Response('<h1>502 Bad Gateway</h1>', { status: 502 }))
  await expect(fetchFromServer('/rest/v1/expenses')).rejects.toSatisfy(isNetworkError)
  await vi.advanceTimersByTimeAsync(3000)
  expect(isServerSilent()).toBe(true)
})

test('waiting ends, except for uploads', async () => {
  // The handler is attached before the clock moves, since the read is rejected while the timers
  // advance.
  const reading = expect(fetchFromServer('/rest/v1/products')).rejects.toThrow('did not answer')
  const uploading = fetchFromServer('/storage/v1/object/a.jpg', { method: 'POST', body: new Blob(['a']) })
  await vi.advanceTimersByTimeAsync(31_000)
  await reading
  expect(isServerSilent()).toBe(true)
  // The read has already been rejected, so a late answer changes nothing for it; the upload is
  // still waiting and completes.
  for (const answer of answers) answer()
  await uploading
})
