/*
 * Builds the Hono app that maps the connect protocol's HTTP calls to the functions that do the
 * work. Handlers pass on the backend with the raw request, query or parsed body and answer in
 * JSON; they catch nothing, so a thrown error goes to Hono's error handling.
 */
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { readJsonBody } from '../json.ts'
import { approve, describeRequest } from './authorize.ts'
import { listConnections, revoke } from './connections.ts'
import { exchangeCode } from './token.ts'

/** The connect protocol, under /v1/connect. */
export function connectRoutes(backend: Backend): Hono {
  const app = new Hono()
  // Registered ahead of the routes because Hono runs middleware only for handlers added after it;
  // the answer of `/token` carries a secret key that no cache may keep.
  app.use(async (c, next) => {
    c.header('cache-control', 'no-store')
    await next()
  })
  app.get('/authorize', async (c) => c.json(await describeRequest(backend, c.req.query())))
  app.post('/authorize', async (c) =>
    c.json(await approve(backend, c.req.raw, await readJsonBody(c.req.raw))),
  )
  app.post('/token', async (c) => c.json(await exchangeCode(backend, await readJsonBody(c.req.raw))))
  app.get('/sessions', async (c) =>
    c.json(await listConnections(backend, c.req.raw, c.req.query('store_id'))),
  )
  app.post('/revoke', async (c) => c.json(await revoke(backend, c.req.raw, await readJsonBody(c.req.raw))))
  return app
}
