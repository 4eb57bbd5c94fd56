import { defineSchedule } from '../jobs/schedule.ts'

/** Activates scheduled promotions and campaigns on their start date, which is a day in UTC as at the till. */
export const startScheduledOffers = defineSchedule({
  name: 'marketing.start-scheduled',
  every: 'minute',
  run: async ({ backend }) => {
    const due = `status = 'scheduled' and (app.now() at time zone 'UTC')::date between start_date and end_date`
    await backend.database.query(
      `update promotions set status = 'active' where ${due} and deleted_at is null`,
    )
    await backend.database.query(`update campaigns set status = 'active' where ${due}`)
  },
})
