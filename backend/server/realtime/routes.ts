/*
 * Accepts broadcasts over HTTP, as a list of messages or as one message whose topic and event
 * stand in the path. Both routes end in `pass`, which identifies the caller, checks the messages
 * one by one and hands them to PostgreSQL's `pg_notify`. Errors thrown on the way are turned into
 * JSON answers by the handler at the end.
 */
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { callerOf, Unauthorized } from '../caller.ts'
import { httpErrorOf } from '../http-error-of.ts'
import { isRecord, readJsonBody } from '../json.ts'
import { logFailure } from '../log.ts'
import { MAX_NOTIFY_BYTES } from './forward-notifications.ts'
import { mayJoin } from './join.ts'

const MAX_MESSAGES = 100

/** Broadcasts over plain requests: clients fall back to them while their socket is still connecting. */
export function realtimeRoutes(backend: Backend): Hono {
  const app = new Hono()

  // Stops at the first refusal, when the messages before it have already been notified: if the
  // second of three lacks a topic, the first has gone out and the third has not.
  async function pass(request: Request, messages: unknown[]): Promise<Response> {
    if (messages.length > MAX_MESSAGES)
      return Response.json({ message: `Send at most ${MAX_MESSAGES} messages at once` }, { status: 413 })
    const caller = await callerOf(request, backend)
    for (const message of messages) {
      const { topic, event, payload } = isRecord(message) ? message : {}
      if (typeof topic !== 'string' || typeof event !== 'string')
        return Response.json({ message: 'A message needs a topic and an event' }, { status: 422 })
      if ((await mayJoin(backend, caller, topic)) === false)
        return Response.json({ message: 'You do not belong to this channel' }, { status: 403 })
      const text = JSON.stringify({ topic, event, payload })
      // Counts bytes of the whole JSON text, since PostgreSQL limits a notification's payload in
      // bytes: an "é" counts as two.
      if (Buffer.byteLength(text) > MAX_NOTIFY_BYTES)
        return Response.json({ message: 'The message is too long' }, { status: 413 })
      await backend.database.query(`select pg_notify('realtime_broadcast', $1)`, [text])
    }
    return new Response(null, { status: 202 })
  }

  app.post('/api/broadcast', async (c) => {
    const { messages } = await readJsonBody(c.req.raw)
    // A missing list becomes one invalid message and so gets a 422, whereas an empty list passes
    // with a 202.
    return pass(c.req.raw, Array.isArray(messages) ? messages : [null])
  })
  app.post('/api/broadcast/:topic/events/:event', async (c) =>
    pass(c.req.raw, [{ ...c.req.param(), payload: await readJsonBody(c.req.raw) }]),
  )
  app.onError((error, c) => {
    const refusal = error instanceof Unauthorized ? error : httpErrorOf(error)
    if (refusal) return Response.json({ message: refusal.message }, { status: refusal.status })
    logFailure('broadcast', error)
    return c.json({ message: 'The message could not be passed on' }, 500)
  })
  return app
}
