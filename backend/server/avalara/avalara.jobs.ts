/*
 * Defines the background work around Avalara tax: recording sales and returns, with a long run of
 * attempts, and clearing out old quotes once a day.
 */
import { z } from 'zod'
import { defineJob, WEEK_OF_ATTEMPTS } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { recordReturn, recordSale } from './record-tax.ts'

/** Enqueued by `app.record_sale_tax`. */
export const recordSaleJob = defineJob({
  name: 'avalara.record-sale',
  attempts: WEEK_OF_ATTEMPTS,
  payload: z.object({ saleId: z.string() }),
  // A job without a store ends here with nothing recorded.
  run: async ({ saleId }, { backend, storeId }) => storeId && recordSale(backend, storeId, saleId),
})

export const recordReturnJob = defineJob({
  name: 'avalara.record-return',
  attempts: WEEK_OF_ATTEMPTS,
  payload: z.object({ returnId: z.string() }),
  run: async ({ returnId }, { backend, storeId }) => storeId && recordReturn(backend, storeId, returnId),
})

export const pruneQuotes = defineSchedule({
  name: 'avalara.prune-quotes',
  every: 'day',
  // Age counts from the last time a quote was given, as `quoteTax` renews `quoted_at` when the
  // same quote comes up again.
  run: ({ backend }) =>
    backend.database.query(`delete from app.tax_quotes where quoted_at < app.now() - interval '7 days'`),
})
