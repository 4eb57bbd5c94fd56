import { defineSchedule } from '../jobs/schedule.ts'

/** An open app renews its session every hour. */
export const pruneSessions = defineSchedule({
  name: 'auth.prune-sessions',
  every: 'day',
  run: ({ backend }) =>
    backend.database.query(`delete from auth.sessions where refreshed_at < app.now() - interval '90 days'`),
})
