import { readFileSync } from 'node:fs'
import { runInNewContext } from 'node:vm'
import { beforeEach, expect, test, vi } from 'vitest'

const script = readFileSync('public/sw.js', 'utf8')
const origin = 'https://shop.test'

type Listener = (event: Record<string, unknown>) => void

const listeners = new Map<string, Listener>()
const cache = new Map<string, Response>()
const network = vi.fn<(request: Request) => Promise<Response>>()
const showNotification = vi.fn()
const openWindow = vi.fn()
const focus = vi.fn()

// The script runs anew for each test, so its own variables don't carry over, and its listeners
// replace the earlier ones under the same type. Call counts are cleared because the tests expect
// exact numbers of calls.
beforeEach(() => {
  vi.clearAllMocks()
  cache.clear()
  // Looks entries up by path alone, whether the worker asks with a string or a request, so a test
  // can store a page under '/index.html'.
  const match = async (key: string | Request) =>
    cache.get(typeof key === 'string' ? key : new URL(key.url).pathname)
  runInNewContext(script, {
    self: {
      location: { origin },
      registration: { showNotification },
      clients: { matchAll: async () => [{ url: `${origin}/orders?order=7`, focus }], openWindow },
      addEventListener: (type: string, listener: Listener) => listeners.set(type, listener),
    },
    caches: { match },
    fetch: network,
    console: { log() {}, error() {} },
    URL,
    Response,
  })
})

/** Gives the worker an event and waits for all that it does with it. */
async function send(type: string, event: Record<string, unknown>): Promise<unknown> {
  // Stays undefined if the listener calls neither `waitUntil` nor `respondWith`, which is how a
  // test sees that a request was left alone.
  let work: unknown
  const keep = (promise: unknown) => {
    work = promise
  }
  listeners.get(type)?.({ ...event, waitUntil: keep, respondWith: keep })
  return work
}

/**
 * A plain object, because the `Request` constructor refuses the mode 'navigate'. A path is
 * resolved against `origin`, while a full URL keeps its own.
 */
const request = (path: string, mode = 'no-cors', method = 'GET') => ({
  request: { url: new URL(path, origin).href, mode, method, destination: '' },
})

// Navigation to /orders gets the page kept as /index.html, first missing (503) and then present. A
// script that isn't kept gets 504 even then, and not the page.
test('without a network every page is the one that is kept, or says that there is none', async () => {
  network.mockRejectedValue(new TypeError('offline'))
  expect(await send('fetch', request('/orders', 'navigate'))).toMatchObject({
    status: 503,
    statusText: 'Offline',
  })
  const page = new Response('page')
  cache.set('/index.html', page)
  expect(await send('fetch', request('/orders', 'navigate'))).toBe(page)
  expect(await send('fetch', request('/assets/a.js'))).toMatchObject({
    status: 504,
    statusText: 'Gateway Timeout',
  })
})

test.each([
  ['another origin', request('https://elsewhere.test/a.js')],
  ['the backend', request('/rest/v1/sales')],
  ['what is sent', request('/anything', 'cors', 'POST')],
])('%s is left to the browser', async (_, event) => {
  expect(await send('fetch', event)).toBeUndefined()
})

const BODY = 'You have a new notification'

// Text that isn't JSON becomes the body, and JSON supplies the title and the click action. Only
// the options listed in a row are compared.
test.each([
  [undefined, 'Brellix POS', { body: BODY, tag: 'general-notification', data: {} }],
  ['Till 2 is open', 'Brellix POS Notification', { body: 'Till 2 is open' }],
  ['', 'Brellix POS Notification', { body: BODY }],
  ['{"title":"New order","clickAction":"/orders"}', 'New order', { data: { clickAction: '/orders' } }],
])('a push of %s shows "%s"', async (text, title, options) => {
  await send('push', { data: text === undefined ? null : { text: () => text } })
  expect(showNotification).toHaveBeenCalledExactlyOnceWith(title, expect.objectContaining(options))
})

// A target on this origin is cut down to path and query, and one on another origin becomes
// /dashboard. The result travels encoded in `redirect`, so its own query stays part of that value.
test.each([
  ['/orders?order=8', '/orders?order=8'],
  [`${origin}/returns?return=1`, '/returns?return=1'],
  ['https://evil.test/orders', '/dashboard'],
  [undefined, '/dashboard'],
])('a click on a notification for %s opens %s past the sign-in check', async (clickAction, path) => {
  await send('notificationclick', { notification: { close() {}, data: { clickAction } } })
  expect(openWindow).toHaveBeenCalledExactlyOnceWith(
    `${origin}/dashboard-redirect?redirect=${encodeURIComponent(path)}`,
  )
})

test.each([origin, ''])(
  'a page that is open already comes to the front, and dismissing opens nothing',
  async (host) => {
    // The open window in the setup already shows order 7. The first click focuses it and the
    // dismissal only closes the notification, hence one focus and two closes.
    const notification = { close: vi.fn(), data: { clickAction: `${host}/orders?order=7` } }
    await send('notificationclick', { notification })
    await send('notificationclick', { notification, action: 'dismiss' })
    expect(focus).toHaveBeenCalledOnce()
    expect(openWindow).not.toHaveBeenCalled()
    expect(notification.close).toHaveBeenCalledTimes(2)
  },
)
