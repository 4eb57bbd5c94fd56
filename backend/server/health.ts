import { Hono } from 'hono'
import type { Backend } from './backend.ts'

const leaving = new WeakSet<Backend>()

/** From now on load balancers send their requests to other processes, as soon as they have asked. */
export const leaveService = (backend: Backend) => leaving.add(backend)

/** Tells a load balancer whether this process can serve requests. */
export function healthRoutes(backend: Backend): Hono {
  return new Hono().get('/health', async (c) => {
    c.header('cache-control', 'no-store')
    const isReady =
      !leaving.has(backend) &&
      (await backend.database.query('select 1').then(
        () => true,
        () => false,
      ))
    return isReady ? c.json({ status: 'ok' }) : c.json({ status: 'unavailable' }, 503)
  })
}
