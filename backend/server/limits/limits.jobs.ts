import { defineSchedule } from '../jobs/schedule.ts'
import { requestCounterOf } from './request-counter.ts'

/** Saves what was counted after the last request that synced, and keeps two days of counts. */
export const saveRequestCounts = defineSchedule({
  name: 'limits.save-counts',
  every: 'minute',
  run: async ({ backend: { database } }) => {
    await requestCounterOf(database).sync()
    await database.query(`delete from app.request_counts where minute < app.now() - interval '2 days'`)
  },
})
