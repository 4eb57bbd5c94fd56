/*
 * Reads the queue of wholesale conversion requests and records decisions on them through database
 * procedures. Queries are cached per status under a common prefix, which the dialog invalidates
 * after a decision.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import { unwrap } from '@/foundation/backend/unwrap'

/**
 * One row of the procedure's result, taken from the generated database types so that it follows
 * the procedure's signature.
 */
export type ConversionQueueEntry =
  Database['public']['Functions']['brellix_b2b_conversion_queue']['Returns'][number]

export async function listB2bConversionQueue(status: string) {
  // The tab value `all` is not a status, so it is sent as null; `pending` goes through as it is.
  const p_status = status === 'all' ? null : status
  return unwrap(await backendClient.rpc('brellix_b2b_conversion_queue', { p_status }))
}

export const conversionQueueQuery = (status: string) =>
  queryOptions({
    queryKey: ['operator', 'conversions', status],
    queryFn: () => listB2bConversionQueue(status),
  })

/** The procedure also switches the store, writes the audit log, and notifies the store or its agency. */
export async function reviewB2bConversion(
  { request_id, store_id }: ConversionQueueEntry,
  decision: 'approved' | 'rejected',
  notes: string,
): Promise<void> {
  unwrap(
    await backendClient.rpc('brellix_review_b2b_conversion', {
      p_request_id: request_id,
      p_decision: decision,
      p_notes: notes || null,
    }),
  )
  // Runs once `unwrap` has returned, so an error thrown there skips it. The refresh is not
  // awaited, and the review resolves without waiting for it.
  if (decision === 'approved') void refreshStoreInfoCache(store_id)
}

export async function requestConversionClarification(
  { request_id }: ConversionQueueEntry,
  reason: string,
): Promise<void> {
  unwrap(
    await backendClient.rpc('brellix_request_conversion_clarification', {
      p_request_id: request_id,
      p_reason: reason,
    }),
  )
}
