import { z } from 'zod'
import { defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { recordReturn, recordSale } from './record-tax.ts'

/** About two days, to outlast an outage or a licence key that has to be renewed. */
const ATTEMPTS = 55

/** Enqueued by `app.record_sale_tax`. */
export const recordSaleJob = defineJob({
  name: 'avalara.record-sale',
  attempts: ATTEMPTS,
  payload: z.object({ saleId: z.string() }),
  run: async ({ saleId }, { backend, storeId }) => storeId && recordSale(backend, storeId, saleId),
})

export const recordReturnJob = defineJob({
  name: 'avalara.record-return',
  attempts: ATTEMPTS,
  payload: z.object({ returnId: z.string() }),
  run: async ({ returnId }, { backend, storeId }) => storeId && recordReturn(backend, storeId, returnId),
})

export const pruneQuotes = defineSchedule({
  name: 'avalara.prune-quotes',
  every: 'day',
  run: ({ backend }) =>
    backend.database.query(`delete from app.tax_quotes where quoted_at < app.now() - interval '7 days'`),
})
