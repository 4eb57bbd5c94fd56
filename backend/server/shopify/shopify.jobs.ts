import * as z from 'zod'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { NotConnected } from '../oauth/connection.ts'
import { findShopifySource } from './source.ts'
import { syncStock } from './stock.ts'

export const stockJob = defineJob({
  name: 'shopify.stock',
  payload: z.object({ storeId: z.string() }),
  async run({ storeId }, { backend }) {
    const source = await findShopifySource(backend, storeId)
    if (!source?.is_enabled) return
    await backend.database.query(
      'update app.shopify_stock set is_due = true, is_stale = false where source_id = $1 and is_stale',
      [source.id],
    )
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
      await database.query('update app.shopify_stock set is_stale = true where source_id = $1', [id])
      await database.query('select app.enqueue_shopify_stock($1)', [store_id])
    }
  },
})
