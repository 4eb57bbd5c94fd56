import { defineSchedule } from '../jobs/schedule.ts'
import { shareScripts } from './shared-scripts.ts'

/** A process may run for longer than scripts are kept. */
export const pruneClientScripts = defineSchedule({
  name: 'client.prune-scripts',
  every: 'day',
  run: async ({ backend }) => {
    await shareScripts(backend)
    await backend.database.query(
      `delete from app.client_scripts where in_use_at < app.now() - interval '30 days'`,
    )
  },
})
