import * as z from 'zod'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { NotConnected } from '../oauth/connection.ts'
import { findShopifySource } from './source.ts'
import { syncStock } from './stock.ts'

/** A variant that is being sold is left out, since waiting for it could deadlock: its sale makes it due anyway. */
const markStock = (change: string, condition: string) =>
  `update app.shopify_stock set ${change} where variant_id in (
     select variant_id from app.shopify_stock where source_id = $1 and ${condition} for no key update skip locked)`

export const stockJob = defineJob({
  name: 'shopify.stock',
  payload: z.object({ storeId: z.string() }),
  async run({ storeId }, { backend }) {
    const source = await findShopifySource(backend, storeId)
    if (!source?.is_enabled) return
    await backend.database.query(markStock('is_due = true, is_stale = false', 'is_stale'), [source.id])
    try {
      return (await syncStock(backend, source)) && new Continuation()
    } catch (error) {
      if (error instanceof NotConnected) return
      throw error
    }
  },
})

/** Catches up on webhooks that never came and on writes that failed. */
export const stockSweep = defineSchedule({
  name: 'shopify.sweep',
  every: 'hour',
  async run({ backend: { database } }) {
    const sources = await database.query<{ id: string; store_id: string }>(
      `select id, store_id from merchant_ingestion_sources where source_type = 'shopify_pull' and is_enabled`,
    )
    for (const { id, store_id } of sources) {
      await database.query(markStock('is_stale = true', 'not is_stale'), [id])
      await database.query('select app.enqueue_shopify_stock($1)', [store_id])
    }
  },
})
