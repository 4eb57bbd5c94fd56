import * as z from 'zod'
import { EXTENSION_TRIGGER_EVENTS } from '../../../src/services/integrations/extension-catalogue.ts'
import { defineConsumer } from '../events/store-events.ts'
import { Continuation, defineJob, WEEK_OF_ATTEMPTS } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { sendCustomerText } from '../messages/customer-text.ts'
import { findExtensions, recordRun, runExtension } from './run-extension.ts'

/** In ten minutes. More than this for one record is an automation that answers its own change. */
const RUNS_PER_RECORD = 20
/** Ends the loops that make a new record each time. */
const RUNS_A_DAY = 20_000
const PRUNE_BATCH = 2000
/** For about a day: after 1, 4 and 16 minutes, then each hour. */
const REPEATS = 24

const HISTORY = `
select exists (select from extension_runs where extension_id = $2 and event_id = $3
    and (status = 'ok' or $5 <> 'remote')) as is_repeat,
  (select count(distinct event_id)::int from extension_runs where store_id = $1 and extension_id = $2 and subject = $4
     and event_id <> $3 and created_at > app.now() - interval '10 minutes') as for_record,
  app.is_open($1) as is_open,
  case when $6::int = 0 then auth.attempt('extension:' || $2::uuid, ${RUNS_A_DAY}, interval '1 day') > 0 else false end as is_runaway`

/**
 * Code that failed is not run again: it may have done half of its work. An extension's own server gets an event again that
 * it missed during an outage, and knows it by its id.
 */
export const runAutomation = defineJob({
  name: 'extensions.run',
  payload: z.object({
    extensionId: z.string(),
    event: z.object({
      id: z.string(),
      type: z.string(),
      created_at: z.string(),
      data: z.record(z.string(), z.unknown()),
    }),
    failures: z.number().default(0),
  }),
  async run({ extensionId, event, failures }, { backend, storeId }) {
    const [extension] = storeId
      ? await findExtensions(backend, storeId, 'e.enabled and e.id = $2', extensionId)
      : []
    if (!extension) return undefined
    const { data } = event
    const record = data.sale_id ?? data.id ?? data.variant_id ?? data.cart_id ?? event.id
    const subject = `${event.type}:${record}`
    const [history] = await backend.database.query<{
      is_repeat: boolean
      for_record: number
      is_open: boolean
      is_runaway: boolean
    }>(HISTORY, [storeId, extensionId, event.id, subject, extension.execution, failures])
    if (!history || history.is_repeat) return undefined
    const skip = (reason: string) =>
      recordRun(
        backend,
        extensionId,
        { ...event, environment: 'production' },
        { status: 'skipped', log: [`Not run: ${reason}`] },
      )
    if (!history.is_open) await skip('the store was suspended.')
    else if (history.is_runaway) {
      const reason = `It ran more than ${RUNS_A_DAY} times in a day, and may be triggering itself`
      await backend.database.query('select app.pause_extension($1, $2)', [extensionId, reason])
    } else if (history.for_record >= RUNS_PER_RECORD)
      await skip(`it has just run ${RUNS_PER_RECORD} times for this record, and may be triggering itself.`)
    else {
      const { willRepeat } = await runExtension(backend, extension, event, {
        subject,
        mayRepeat: failures < REPEATS,
      })
      const payload = { extensionId, event, failures: failures + 1 }
      if (willRepeat) return new Continuation({ payload, afterSeconds: 60 * Math.min(60, 4 ** failures) })
    }
    return undefined
  },
})

export const dispatch = defineConsumer({
  name: 'extensions.dispatch',
  async run({ store_id: storeId, payload, ...event }, { backend }) {
    if (!EXTENSION_TRIGGER_EVENTS.includes(event.type)) return
    await backend.database.transaction(async (inside) => {
      const wanting = await inside.query<{ id: string }>(
        `select distinct extension_id as id from app.extension_triggers where store_id = $1 and type in ($2, '*')`,
        [storeId, event.type],
      )
      for (const { id } of wanting) {
        const automationRun = { extensionId: id, event: { ...event, data: payload } }
        await runAutomation.enqueue(inside, automationRun, { storeId, key: `${id}:${event.id}` })
      }
    })
  },
})

/** Enqueued by a recipe's notify step. */
export const sendRecipeText = defineJob({
  name: 'extensions.text',
  attempts: WEEK_OF_ATTEMPTS,
  payload: z.object({ to: z.string(), text: z.array(z.string()) }),
  run: async ({ to, text }, context) =>
    context.storeId && sendCustomerText(context.backend, context.storeId, to, text.join('\n'), context),
})

export const pruneRuns = defineSchedule({
  name: 'extensions.prune-runs',
  every: 'day',
  async run({ backend }) {
    const prunedRuns = await backend.database.query(
      `delete from extension_runs where id in (
         select id from extension_runs where created_at < app.now() - interval '30 days' limit ${PRUNE_BATCH}) returning 1`,
    )
    return prunedRuns.length === PRUNE_BATCH ? new Continuation() : undefined
  },
})
