import { Hono } from 'hono'
import type { Backend } from './backend.ts'

/** Tells a load balancer whether this process can serve requests. */
export function healthRoutes({ database }: Backend): Hono {
  return new Hono().get('/health', async (c) => {
    c.header('cache-control', 'no-store')
    const isReady = await database.query('select 1').then(
      () => true,
      () => false,
    )
    return isReady ? c.json({ status: 'ok' }) : c.json({ status: 'unavailable' }, 503)
  })
}
