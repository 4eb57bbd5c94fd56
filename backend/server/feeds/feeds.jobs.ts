import * as z from 'zod'
import { asSender, currentSender } from '../database/sender.ts'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { IS_IDLE, runSource } from './run-source.ts'

/** A source that was out of reach is asked again before its next turn, which may be a day away; none of these waits reaches it. */
const RETRY_MINUTES = [10, 60, 120]

export const importJob = defineJob({
  name: 'feeds.import',
  payload: z.object({ sourceId: z.string(), failures: z.int().default(0) }),
  async run({ sourceId, failures }, { backend, storeId }) {
    // A store may have any number of feeds.
    const result = await asSender({ ...currentSender(), writesAs: `feeds of ${storeId}` }, () =>
      runSource(backend, sourceId, 'scheduled'),
    )
    const minutes = RETRY_MINUTES[failures]
    if (result?.status !== 'failed' || !minutes) return undefined
    return new Continuation({ afterSeconds: minutes * 60, payload: { sourceId, failures: failures + 1 } })
  },
})

export const feedSweep = defineSchedule({
  name: 'feeds.sweep',
  every: 'hour',
  // The margin keeps a run that ended just after the hour from slipping by an hour each time.
  run: ({ backend }) =>
    backend.database.query(
      `select app.enqueue($1, jsonb_build_object('sourceId', s.id), key => s.id::text, store => s.store_id)
       from merchant_ingestion_sources s join stores on stores.id = s.store_id and stores.is_active
       where is_enabled and source_type <> 'push' and ${IS_IDLE} and (last_sync_at is null or last_sync_status = 'in_progress'
         or last_sync_at not between app.now() - make_interval(hours => coalesce(sync_frequency_hours, 24), mins => -10)
           and app.now() + interval '1 hour')`,
      [importJob.name],
    ),
})

export const salePriceSweep = defineSchedule({
  name: 'feeds.sale-prices',
  every: 'minute',
  async run({ backend: { database } }) {
    for (;;) {
      const [turned] = await database.query<{ due: number }>('select app.turn_sale_prices() as due')
      if (!turned?.due) return
    }
  },
})
