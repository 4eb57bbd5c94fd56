import { defineSchedule } from '../jobs/schedule.ts'
import { checkStatus } from './monitor.ts'

/** Checks every fifth minute; the half minute of slack keeps a late start from costing a sixth. */
export const monitorStatus = defineSchedule({
  name: 'status.monitor',
  every: 'minute',
  run: async ({ backend: { database } }) => {
    const recentChecks = await database.query(
      `select from api_status_checks where checked_at > app.now() - interval '270 seconds' limit 1`,
    )
    if (!recentChecks.length) await checkStatus(database)
  },
})
