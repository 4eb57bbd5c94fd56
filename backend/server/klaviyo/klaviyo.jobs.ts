/*
 * Decides when records go to Klaviyo and leaves the sending to forward and syncSubscribers. Store
 * events are translated into a type and a record id, other types come through a job of their own,
 * and two schedules look for subscribers who are due and for abandoned checkouts. Payloads carry
 * ids instead of data, so a job that runs late still reads the current record.
 */
import * as z from 'zod'
import { HttpError } from '../edge-function.ts'
import { defineConsumer } from '../events/store-events.ts'
import { Continuation, defineJob, WEEK_OF_ATTEMPTS } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { connectionOf } from './client.ts'
import { forward } from './forward.ts'
import { EVENT_TYPES, type EventType } from './records.ts'
import { syncSubscribers } from './subscribers.ts'

/**
 * Asks for an own key, so that an inherited name such as "toString" doesn't pass for a type.
 */
const isEventType = (type: unknown): type is EventType => Object.hasOwn(EVENT_TYPES, String(type))

export const forwardEvent = defineConsumer({
  name: 'klaviyo.forward',
  async run({ type, store_id, payload }, context) {
    // This comes first because a till sale is known by its channel, whatever the event's type, and
    // has its id in sale_id.
    if (payload.channel === 'pos') return forward(context, store_id, 'pos.sale', String(payload.sale_id))
    if (type === 'cart.abandoned') {
      // A cart has no id of its own and goes by that of its newest line.
      const [line] = await context.backend.database.query<{ id: string }>(
        'select id from shopping_carts where store_id = $1 and session_id = $2 order by updated_at desc, id limit 1',
        [store_id, String(payload.session_id)],
      )
      // A cart that was emptied in the meantime has no line, and nothing is sent.
      return line && forward(context, store_id, type, line.id)
    }
    const ours = type === 'order.created' ? 'order.placed' : type
    // An event type without an entry in EVENT_TYPES ends here as false, without an error.
    return isEventType(ours) && forward(context, store_id, ours, String(payload.id))
  },
})

/** For what is no store event: refunds, wishlist additions and abandoned checkouts. */
export const sendJob = defineJob({
  name: 'klaviyo.send',
  attempts: WEEK_OF_ATTEMPTS,
  payload: z.object({ storeId: z.string(), type: z.custom<EventType>(isEventType), recordId: z.string() }),
  run: ({ storeId, type, recordId }, context) => forward(context, storeId, type, recordId),
})

export const subscribersJob = defineJob({
  name: 'klaviyo.subscribers',
  payload: z.object({ storeId: z.string() }),
  async run({ storeId }, { backend }) {
    try {
      // A truthy answer asks for another pass a second later. A falsy one ends the job.
      return (await syncSubscribers(connectionOf(backend, storeId))) && new Continuation({ afterSeconds: 1 })
    } catch (error) {
      // The activity list shows the failure, and a later sweep tries again.
      if (error instanceof HttpError) return null
      throw error
    }
  },
})

export const subscribersSweep = defineSchedule({
  name: 'klaviyo.sweep-subscribers',
  every: 'minute',
  // The grouping gives one job for a store, however many of its subscribers are due.
  run: ({ backend }) =>
    backend.database.query(
      `select app.enqueue($1, jsonb_build_object('storeId', store_id), key => store_id::text, store => store_id)
       from app.klaviyo_due_subscribers group by store_id`,
      [subscribersJob.name],
    ),
})

export const abandonedSweep = defineSchedule({
  name: 'klaviyo.sweep-abandoned',
  every: 'hour',
  async run({ backend: { database } }) {
    await database.query(
      // Nobody is to be reminded of goods that a suspended store can't sell.
      `select app.queue_abandoned_for_klaviyo(store_id)
       from integration_settings join stores s on s.id = store_id and s.is_active where klaviyo_enabled`,
    )
    // PostgreSQL's delete takes no limit, so the rows are picked by ctid first. One run removes at
    // most 10000, and a larger backlog is left to the following hours.
    await database.query(`delete from app.klaviyo_activity where ctid = any (array(
      select ctid from app.klaviyo_activity where updated_at < app.now() - interval '30 days' limit 10000))`)
  },
})
