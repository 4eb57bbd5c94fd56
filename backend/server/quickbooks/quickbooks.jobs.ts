/*
 * Moves journal entries to QuickBooks in the background. requeueJournal starts a job that pages
 * through a store's journal and queues entries for the connected company; quickBooksSweep looks
 * every minute for stores with due entries and enqueues syncJob, which sends them batch by batch.
 * Both jobs look the company up afresh on each run and end quietly when there is none, so a
 * disconnected store needs no cleanup of its jobs.
 */
import * as z from 'zod'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { Continuation, defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { findCompany } from './client.ts'
import { syncBatch } from './sync.ts'

const FIRST_ID = '00000000-0000-0000-0000-000000000000'

export const requeueJob = defineJob({
  name: 'quickbooks.requeue',
  payload: z.object({ storeId: z.string(), after: z.string() }),
  async run({ storeId, after }, { backend }) {
    const company = await findCompany(backend, storeId)
    if (!company) return
    const [batch] = await backend.database.query<{ last: string | null }>(
      'select app.requeue_for_quickbooks($1, $2, $3) as last',
      [storeId, company.realmId, after],
    )
    // The id returned becomes the next starting point, and a null one ends the paging.
    return batch?.last && new Continuation({ payload: { storeId, after: batch.last } })
  },
})

/** Queues every entry of the journal that the company doesn't have yet. */
export const requeueJournal = (inside: Queries, storeId: string) =>
  requeueJob.enqueue(inside, { storeId, after: FIRST_ID }, { key: storeId, storeId })

export const syncJob = defineJob({
  name: 'quickbooks.sync',
  payload: z.object({ storeId: z.string() }),
  async run({ storeId }, { backend }) {
    const company = await findCompany(backend, storeId)
    if (!company) return
    try {
      const { sent, skipped, failed } = await syncBatch(company)
      // With 40 postable entries the runs send 25, then 15, and a third that settles nothing ends
      // the chain.
      return sent + skipped + failed > 0 && new Continuation()
    } catch (error) {
      // The entry holds the reason and the time of its retry.
      if (error instanceof HttpError) return null
      throw error
    }
  },
})

/**
 * Entries queued for a company the store was connected to earlier don't wake it, as the realm must
 * match.
 */
export const quickBooksSweep = defineSchedule({
  name: 'quickbooks.sweep',
  every: 'minute',
  run: ({ backend }) =>
    backend.database.query(
      `select app.enqueue($1, jsonb_build_object('storeId', s.store_id), key => s.store_id::text, store => s.store_id)
       from integration_settings s where s.quickbooks_enabled and exists (
         select from app.quickbooks_entries q where q.store_id = s.store_id and q.realm_id = s.quickbooks_realm_id
           and q.status = 'pending' and q.due_at <= app.now())`,
      [syncJob.name],
    ),
})
