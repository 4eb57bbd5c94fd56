import * as z from 'zod'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'

/** Lists a store anew whose listings are too many for the transaction that changed them. */
export const refreshListings = defineJob({
  name: 'listings.refresh',
  payload: z.object({ storeId: z.string(), changesWords: z.boolean(), after: z.string().nullish() }),
  async run({ storeId, changesWords, after }, { backend }) {
    const [batch] = await backend.database.query<{ last: string | null }>(
      'select app.list_batch($1, $2, $3) as last',
      [storeId, after ?? null, changesWords],
    )
    return batch?.last
      ? new Continuation({ payload: { storeId, changesWords, after: batch.last } })
      : undefined
  },
})

/** Pricing rules begin and end by the clock. */
export const repriceListings = defineSchedule({
  name: 'listings.reprice',
  every: 'minute',
  run: async ({ backend }) => void (await backend.database.query('select app.reprice_listings()')),
})

export const sumListingCounts = defineSchedule({
  name: 'listings.count',
  every: 'hour',
  run: async ({ backend }) => void (await backend.database.query('select app.sum_listing_counts()')),
})
