/*
 * Puts the handlers of the public API together into one Hono app. Whole groups are mounted under a
 * prefix, while single handlers get the backend and the raw request. What a handler throws ends in
 * the error handler at the bottom, unless its group has one of its own.
 */
import { Hono } from 'hono'
import { buildAdCampaign } from '../ads/campaign-builder.ts'
import { apiSpecification } from '../agencies/api-specification.ts'
import { buildAppearance } from '../agencies/build-appearance.ts'
import { ask } from '../assistant/ask.ts'
import { taxRoutes } from '../avalara/routes.ts'
import type { Backend } from '../backend.ts'
import { connectRoutes } from '../connect/routes.ts'
import { HttpError } from '../edge-function.ts'
import { buildExtension } from '../extensions/builder.ts'
import { feedRoutes } from '../feeds/routes.ts'
import { httpErrorOf } from '../http-error-of.ts'
import { logFailure } from '../log.ts'
import { generate } from './assistant.ts'
import { catalogCacheRoutes } from './catalog-cache.ts'

/** The platform's public API under /v1/ and the caches in front of the tables. */
export function publicApiRoutes(backend: Backend): Hono {
  const app = new Hono()
  // This group brings its own error handler, which stays in force when mounted, so its refusals
  // remain plain text while the others become JSON.
  app.route('/catalog-cache', catalogCacheRoutes(backend))

  // What these hold is read from the tables whenever it is asked for, so it is never old.
  app.post('/v1/store/info/cache/refresh', (c) => c.json({}))
  app.post('/internal/refresh-rules', (c) => c.json({}))

  app.post('/v1/assistant/build-appearance', (c) => buildAppearance(backend, c.req.raw))
  app.post('/v1/assistant/build-ad-campaign', (c) => buildAdCampaign(backend, c.req.raw))
  app.post('/v1/assistant/build-extension', (c) => buildExtension(backend, c.req.raw))
  app.route('/v1', feedRoutes(backend))
  app.route('/v1/tax', taxRoutes(backend))
  app.route('/v1/connect', connectRoutes(backend))
  app.post('/v1/assistant/generate', (c) => generate(backend, c.req.raw))
  app.post('/v1/assistant/ask', (c) => ask(backend, c.req.raw))
  // `app.routes` is read when the request comes, so it holds every route registered here, the
  // mounted ones included.
  app.get('/v1/openapi.json', async (c) => c.json(await apiSpecification(backend, c.req.url, app.routes)))

  app.onError((error, c) => {
    const refusal = httpErrorOf(error)
    // Refusals are expected and not logged. Anything else is logged with its path, and the caller
    // sees only the general message with status 500.
    if (!refusal) logFailure(c.req.path, error)
    const { code, message, status } =
      refusal ?? new HttpError('unexpected_failure', 'Something went wrong. Please try again.', 500)
    return Response.json({ error: { code, message } }, { status })
  })
  return app
}
