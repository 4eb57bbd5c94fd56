// Keeps the program's page for hours without a network, and shows and opens push notifications.
const CACHE = 'brellix-pos-v1'
/**
 * addAll stores these together or not at all: if one path cannot be fetched, none of them is
 * cached.
 */
const SHELL = ['/', '/index.html', '/manifest.json', '/icon-192x192.png', '/icon-512x512.png']
const ICON = '/icon-192x192.png'
/** Where the backend answers on the program's own address: its answers, and its failures, are the client's to read. */
const BACKEND = /^\/(?:(?:rest|auth|storage|functions|realtime|v1|catalog-cache)\/|health$)/

const { origin } = self.location
const log = (text, ...more) => console.log(`Service Worker: ${text}`, ...more)
const complain = (text, ...more) => console.error(`Service Worker: ${text}`, ...more)

/**
 * A failure is logged and goes no further, so the worker still installs without a fresh shell.
 */
async function install() {
  try {
    const cache = await caches.open(CACHE)
    await cache.addAll(SHELL)
  } catch (error) {
    complain('Failed to cache static assets', error)
  }
}

/**
 * Deletes the origin's caches under other names, so renaming CACHE is what clears out old files.
 * The claim then puts pages that are already open under this worker without a reload.
 */
async function activate() {
  const names = await caches.keys()
  await Promise.all(names.filter((name) => name !== CACHE).map((name) => caches.delete(name)))
  await self.clients.claim()
}

/**
 * Network first, so an online visitor gets the current page. fetch rejects when no answer comes,
 * not for a status such as 404 or 500, so those pass through as they are. Offline, any address
 * gets the cached index.html if there is one.
 */
async function answerPage(request) {
  try {
    return await fetch(request)
  } catch {
    return (
      (await caches.match('/index.html')) ??
      (await caches.match('/offline.html')) ??
      new Response('', { status: 503, statusText: 'Offline' })
    )
  }
}

/**
 * Cache first: a shell file is answered from its stored copy even when the server has a newer one,
 * until an install stores it again. Other files come from the network and are not stored here.
 */
async function answerFile(request) {
  const cached = await caches.match(request)
  if (cached) return cached
  try {
    return await fetch(request)
  } catch {
    return (await caches.match(request)) ?? new Response('', { status: 504, statusText: 'Gateway Timeout' })
  }
}

/**
 * Takes the text before parsing it, so the catch still has it: a push of plain `Hello` becomes the
 * body under a default title. A JSON `null` gives an empty object, which showPush fills with its
 * defaults.
 */
function readPush(data) {
  if (!data) return {}
  let text = ''
  try {
    text = data.text()
    return JSON.parse(text) ?? {}
  } catch {
    return { title: 'Brellix POS Notification', body: text || 'You have a new notification' }
  }
}

function showPush(push) {
  // A click hands openTarget the notification and not the push, so the address has to travel in
  // its data.
  const data = { ...push.data }
  if (push.clickAction) data.clickAction = push.clickAction
  return self.registration.showNotification(push.title || 'Brellix POS', {
    body: push.body || 'You have a new notification',
    icon: push.icon || ICON,
    badge: ICON,
    tag: push.tag || 'general-notification',
    renotify: push.renotify ?? false,
    requireInteraction: push.requireInteraction ?? false,
    silent: push.silent ?? false,
    data,
    actions: push.actions ?? [],
    // A silent notification may not name a pattern.
    ...(!push.silent && { vibrate: push.vibrate ?? [200, 100, 200] }),
  })
}

/** The page that a notification opens: only one of this program. */
function targetOf(clickAction) {
  // `/orders?id=5` gives itself, with or without this origin in front. An address on another
  // origin gives `/dashboard`, and a fragment after `#` is dropped.
  if (!clickAction) return '/dashboard'
  try {
    const url = new URL(clickAction, origin)
    return url.origin === origin ? url.pathname + url.search : '/dashboard'
  } catch {
    return clickAction.startsWith('/') ? clickAction : '/dashboard'
  }
}

async function openTarget({ data }) {
  const clickAction = data?.clickAction
  try {
    const windows = await self.clients.matchAll({ type: 'window', includeUncontrolled: true })
    // The backend sends paths.
    const open = windows.find(({ url }) => url === clickAction || url === origin + clickAction)
    if (open) await open.focus()
    else if (self.clients.openWindow) {
      // Without the encoding, the `&tab=2` of `/orders?id=5&tab=2` would become a parameter of the
      // redirect page instead of a part of the target.
      const redirect = encodeURIComponent(targetOf(clickAction))
      await self.clients.openWindow(`${origin}/dashboard-redirect?redirect=${redirect}`)
    }
  } catch (error) {
    complain('Failed to open the notification', error)
    await self.clients.openWindow(`${origin}/dashboard-redirect`)
  }
}

async function syncNotifications() {
  log('Background sync')
}

self.addEventListener('install', (event) => event.waitUntil(install()))
self.addEventListener('activate', (event) => event.waitUntil(activate()))

self.addEventListener('fetch', (event) => {
  const { request } = event
  const url = new URL(request.url)
  // Returning without respondWith leaves the request to the browser, so writes, other origins and
  // the backend's paths get neither a cached answer nor the 503 and 504 made here.
  if (url.origin !== origin || request.method !== 'GET' || BACKEND.test(url.pathname)) return
  const isPage = request.mode === 'navigate' || request.destination === 'document'
  event.respondWith(isPage ? answerPage(request) : answerFile(request))
})

self.addEventListener('push', (event) => event.waitUntil(showPush(readPush(event.data))))

self.addEventListener('notificationclick', (event) => {
  event.notification.close()
  if (event.action !== 'dismiss') event.waitUntil(openTarget(event.notification))
})
self.addEventListener('notificationclose', () => log('Notification closed'))

self.addEventListener('message', (event) => {
  const type = event.data?.type
  if (type === 'SKIP_WAITING') self.skipWaiting()
  else if (type === 'GET_VERSION') event.ports[0]?.postMessage({ version: CACHE })
  else if (type === 'SYNC_NOTIFICATIONS') event.waitUntil(syncNotifications())
  else log('Unknown message', event.data)
})

self.addEventListener('sync', (event) => {
  if (event.tag === 'background-sync-notifications') event.waitUntil(syncNotifications())
})
self.addEventListener('periodicsync', (event) => {
  if (event.tag === 'periodic-sync-notifications') log('Periodic sync')
})

self.addEventListener('error', (event) => complain('Error', event.error))
self.addEventListener('unhandledrejection', (event) => complain('Unhandled rejection', event.reason))
