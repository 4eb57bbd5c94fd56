import * as z from 'zod'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule, defineStoreSchedule } from '../jobs/schedule.ts'
import { recordHealth } from './record-health.ts'

const BATCH_DAYS = 31

/** Recounts a store's online orders, newest days first, back to `daysToCover` days ago or to its first order. */
export const rollUpJob = defineJob({
  name: 'analytics.roll-up',
  payload: z.object({ daysBack: z.number().default(0), daysToCover: z.number().optional() }),
  async run({ daysBack, daysToCover }, { backend, storeId }) {
    const [batch] = await backend.database.query<{ hasOlder: boolean }>(
      'select app.roll_up_orders($1, $2, $3) as "hasOlder"',
      [storeId, daysBack, BATCH_DAYS],
    )
    const coveredDays = daysBack + BATCH_DAYS
    if (!batch?.hasOlder || coveredDays >= (daysToCover ?? Number.POSITIVE_INFINITY)) return
    return new Continuation({ payload: { daysBack: coveredDays, daysToCover } })
  },
})

/** Covers the analytics page's longest preset, 90 days and today. */
export const hourlyRollUp = defineSchedule({
  name: 'analytics.hourly',
  every: 'hour',
  run: ({ backend }) =>
    backend.database.query(
      `select app.enqueue($1, '{"daysToCover": 91}', key => 'recent ' || s.id, store => s.id) from stores s
       where s.is_active and exists (
         select from online_orders o where o.store_id = s.id and o.created_at > app.now() - interval '92 days')`,
      [rollUpJob.name],
    ),
})

/** Picks up late refunds of older orders, and a change of time zone. */
export const nightlyRollUp = defineStoreSchedule({
  name: 'analytics.nightly',
  at: '03:30',
  stores: 'exists (select from online_orders o where o.store_id = s.id)',
  run: (storeId, { backend }) =>
    rollUpJob.enqueue(backend.database, { daysBack: 0 }, { key: `all ${storeId}`, storeId }),
})

export const weeklyHealthScore = defineStoreSchedule({
  name: 'analytics.health-score',
  at: '04:00',
  run: (storeId, { backend }) => recordHealth(backend, storeId, 'scheduled'),
})
