/*
 * Every hour has the database emit up to 200 abandoned carts, and asks to be continued as long as
 * a batch comes back full.
 */
import { Continuation } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'

const BATCH = 200

export const announceAbandonedCarts = defineSchedule({
  name: 'carts.announce-abandoned',
  every: 'hour',
  run: async ({ backend }) => {
    const [batch] = await backend.database.query<{ count: number }>(
      'select app.emit_abandoned_carts($1) as count',
      [BATCH],
    )
    return batch?.count === BATCH ? new Continuation({}) : undefined
  },
})
