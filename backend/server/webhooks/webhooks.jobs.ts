import { z } from 'zod'
import { scopesForEvent } from '../connect/webhook-events.ts'
import { defineConsumer } from '../events/store-events.ts'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule, defineStoreSchedule } from '../jobs/schedule.ts'
import { deliver, FAILURES_OF_OUTAGE } from './deliver.ts'
import { subscribersOf } from './endpoints.ts'

const DAY = 1440
/** About a week, as for the mails of orders. */
const RETRY_MINUTES = [1, 5, 30, 120, 360, 720, DAY, DAY, DAY, DAY, DAY, DAY]
/** The embedded database answers nobody else during a batch. */
const PRUNE_BATCH = 1000
const BATCH = 200
const NO_ID = '00000000-0000-0000-0000-000000000000'

/** A receiver's failure is not the job's, so retries are continuations and stay out of the error log. */
export const deliverJob = defineJob({
  name: 'webhooks.deliver',
  payload: z.object({
    eventId: z.string(),
    endpointId: z.string(),
    failures: z.number().default(0),
    /** One attempt beside the event's own tries. */
    isProbe: z.boolean().default(false),
  }),
  run: async ({ eventId, endpointId, failures, isProbe }, { backend }) => {
    const { database } = backend
    const [event] = await database.query<{ type: string }>('select type from webhook_events where id = $1', [
      eventId,
    ])
    if (!event) return undefined
    const owedDeliveries = await database.query(
      `select from webhook_endpoints p where p.id = $2 and p.enabled and not app.withholds_events(p.id, $3) and not exists (
         select from webhook_deliveries d
         where d.store_id = p.store_id and d.event_id = $1 and d.endpoint_id = p.id and d.success)`,
      [eventId, endpointId, scopesForEvent(event.type)],
    )
    const attempt = owedDeliveries.length > 0 && (await deliver(backend, eventId, endpointId))
    if (!attempt || attempt.success || isProbe) return undefined

    const minutes = RETRY_MINUTES[failures]
    if (minutes) {
      const payload = { eventId, endpointId, failures: failures + 1 }
      return new Continuation({ payload, afterSeconds: minutes * 60 })
    }
    // By time and not by count alone: a busy store would run up any count in a short outage.
    await database.query(
      `with disabled as (
         update webhook_endpoints set enabled = false, disabled_at = app.now(),
           disabled_reason = format('Disabled after %s failed deliveries in a row.', consecutive_failures)
         where id = $2 and enabled and deleted_at is null and consecutive_failures > $3
           and coalesce(last_success_at, '-infinity') < (select created_at from webhook_events where id = $1)
         returning id)
       select app.tell_of_disabled_endpoint(id) from disabled`,
      [eventId, endpointId, RETRY_MINUTES.length],
    )
    return undefined
  },
})

/**
 * After an outage the next try may be a day away, and a quiet store sends nothing else that shows that the receiver is back.
 * The event is any of those that wait, as one may be refused for what it says.
 */
export const probeEndpoints = defineSchedule({
  name: 'webhooks.probe-endpoints',
  every: 'hour',
  run: ({ backend }) =>
    backend.database.transaction(async (inside) => {
      const waitingEvents = await inside.query<{ eventId: string; endpointId: string; storeId: string }>(
        `select distinct on (p.id) j.payload ->> 'eventId' as "eventId", p.id as "endpointId", p.store_id as "storeId"
         from app.jobs j join webhook_endpoints p on p.id::text = j.payload ->> 'endpointId'
         where j.name = 'webhooks.deliver' and j.lease is null and j.run_at > app.now() + interval '1 hour'
           and p.enabled and p.consecutive_failures > ${FAILURES_OF_OUTAGE}
         order by p.id, random()`,
      )
      for (const { eventId, endpointId, storeId } of waitingEvents)
        await deliverJob.enqueue(
          inside,
          { eventId, endpointId, failures: 0, isProbe: true },
          { key: `probe ${endpointId}`, storeId },
        )
    }),
})

/** Enqueued when an endpoint that had been disabled for its failures is switched on again. */
export const catchUpJob = defineJob({
  name: 'webhooks.catch-up',
  payload: z.object({ endpointId: z.string(), since: z.string(), afterId: z.string().default(NO_ID) }),
  run: ({ endpointId, since, afterId }, { backend, storeId }) =>
    backend.database.transaction(async (inside) => {
      const missedEvents = await inside.query<{ id: string; at: string }>(
        `select e.id, e.created_at::text as at from webhook_endpoints p join webhook_events e on e.store_id = p.store_id
         where p.id = $1 and p.enabled and e.environment = 'production' and p.events && array['*', e.type]
           and (e.created_at, e.id) > ($2::text::timestamptz, $3::uuid)
           and not exists (select from webhook_deliveries d
             where d.store_id = p.store_id and d.event_id = e.id and d.endpoint_id = p.id and d.success)
         order by e.created_at, e.id limit ${BATCH}`,
        [endpointId, since, afterId],
      )
      for (const { id } of missedEvents)
        await deliverJob.enqueue(inside, { eventId: id, endpointId }, { storeId: storeId ?? undefined })
      const last = missedEvents[BATCH - 1]
      return last && new Continuation({ payload: { endpointId, since: last.at, afterId: last.id } })
    }),
})

export const fanOut = defineConsumer({
  name: 'webhooks.fan-out',
  run: ({ id, store_id: storeId, type, payload, created_at }, { backend }) =>
    backend.database.transaction(async (inside) => {
      const recordedEvents = await inside.query(
        `insert into webhook_events (id, store_id, type, payload, created_at)
         values ($1, $2, $3, $4::text::jsonb, $5::text::timestamptz) on conflict do nothing returning id`,
        [id, storeId, type, JSON.stringify(payload), created_at],
      )
      if (recordedEvents.length === 0) return
      for (const endpointId of await subscribersOf(inside, storeId, type)) {
        await deliverJob.enqueue(inside, { eventId: id, endpointId }, { storeId })
      }
    }),
})

/** An event's deliveries go with it. */
export const pruneEvents = defineStoreSchedule({
  name: 'webhooks.prune-events',
  at: '03:15',
  stores: 'exists (select from webhook_events e where e.store_id = s.id)',
  async run(storeId, { backend }) {
    const prunedDeliveries = await backend.database.query(
      `delete from webhook_events where id in (
         select id from webhook_events where store_id = $1 and created_at < app.now() - interval '30 days'
         order by created_at desc limit ${PRUNE_BATCH}) returning 1`,
      [storeId],
    )
    return prunedDeliveries.length === PRUNE_BATCH ? new Continuation() : undefined
  },
})
