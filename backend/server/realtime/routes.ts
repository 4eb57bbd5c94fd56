import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { callerOf, Unauthorized } from '../caller.ts'
import { mayJoin } from './attach.ts'

/** What NOTIFY carries at most. */
const MAX_BYTES = 7900

/** Broadcasts over plain requests: clients fall back to them while their socket is still connecting. */
export function realtimeRoutes(backend: Backend): Hono {
  const app = new Hono()

  async function pass(request: Request, messages: unknown[]): Promise<Response> {
    const caller = await callerOf(request, backend.keys)
    for (const message of messages) {
      const { topic, event, payload } = (message ?? {}) as Record<string, unknown>
      if (typeof topic !== 'string' || typeof event !== 'string')
        return Response.json({ message: 'A message needs a topic and an event' }, { status: 422 })
      if ((await mayJoin(backend, caller, topic)) === false)
        return Response.json({ message: 'You do not belong to this channel' }, { status: 403 })
      const text = JSON.stringify({ topic, event, payload })
      if (Buffer.byteLength(text) > MAX_BYTES)
        return Response.json({ message: 'The message is too long' }, { status: 413 })
      await backend.database.query(`select pg_notify('realtime_broadcast', $1)`, [text])
    }
    return new Response(null, { status: 202 })
  }

  app.post('/api/broadcast', async (c) => {
    const { messages } = await c.req.json<{ messages?: unknown }>().catch(() => ({ messages: null }))
    return pass(c.req.raw, Array.isArray(messages) ? messages : [null])
  })
  app.post('/api/broadcast/:topic/events/:event', async (c) =>
    pass(c.req.raw, [{ ...c.req.param(), payload: await c.req.json().catch(() => null) }]),
  )
  app.onError((error, c) => {
    if (error instanceof Unauthorized) return c.json({ message: error.message }, 401)
    console.error('A broadcast failed:', error)
    return c.json({ message: 'The message could not be passed on' }, 500)
  })
  return app
}
