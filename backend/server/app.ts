/*
 * Assembles the whole HTTP surface as one Hono app from routers that each get the same backend. A
 * request first passes the CORS middleware, then runs inside the sender context, and on a few
 * large text paths through compression, before a router answers it. Hono runs handlers in the
 * order they were registered, so the order of the calls below is part of the behaviour.
 */
import { Hono } from 'hono'
import { compress } from 'hono/compress'
import { cors } from 'hono/cors'
import { brandingAt, whiteLabelOf } from './agencies/white-label.ts'
import { signingSecretRoutes } from './api-keys/signing-secret.ts'
import { authRoutes } from './auth/routes.ts'
import type { Backend } from './backend.ts'
import { pendingSecretRoutes } from './connect/pending-secret.ts'
import { asSender } from './database/sender.ts'
import { functionRoutes } from './functions.ts'
import { healthRoutes } from './health.ts'
import { outboxRoutes } from './mail/outbox.ts'
import { publicApiRoutes } from './public/routes.ts'
import { realtimeRoutes } from './realtime/routes.ts'
import { restRoutes } from './rest/routes.ts'
import { isLocal, strangerOf } from './sender.ts'
import { siteFileRoutes } from './site/routes.ts'
import { storageRoutes } from './storage/routes.ts'

/** Every endpoint of the backend as one request handler; tests call its fetch without a network. */
export function createApp(backend: Backend): Hono {
  const app = new Hono()
  app.use(
    '*',
    cors({
      origin: '*',
      allowHeaders: ['*', 'authorization'],
      exposeHeaders: ['content-range', 'date', 'retry-after', 'x-environment', 'x-supabase-api-version'],
      maxAge: 86400,
    }),
  )
  // Has to stand before the routes, because only handlers registered later run inside this
  // context. Preflight requests are answered by the CORS middleware above and don't get this far.
  app.use('*', (c, next) => asSender(strangerOf(c, backend.settings), next))
  // A catalogue is megabytes of much the same text; on this machine itself, packing it would only cost time.
  const packed = compress()
  for (const path of ['/rest/*', '/catalog-cache', '/v1/feeds/*'])
    app.use(path, (c, next) => (isLocal(c) ? next() : packed(c, next)))
  app.route('/', healthRoutes(backend))
  // Three routers share this prefix. The two for secrets come first, so that their paths win over
  // a broader pattern in the REST router.
  app.route('/rest/v1', signingSecretRoutes(backend))
  app.route('/rest/v1', pendingSecretRoutes(backend))
  app.route('/rest/v1', restRoutes(backend))
  app.route('/auth/v1', authRoutes(backend))
  app.route('/storage/v1', storageRoutes(backend))
  app.route('/realtime/v1', realtimeRoutes(backend))
  app.route('/functions/v1', functionRoutes(backend))
  app.route('/', outboxRoutes(backend))
  app.route('/', publicApiRoutes(backend))
  // Registered last, so each router above gets its chance at a path before the site files do.
  app.route(
    '/',
    siteFileRoutes(backend, async (address) => whiteLabelOf(await brandingAt(backend, address))),
  )
  return app
}
