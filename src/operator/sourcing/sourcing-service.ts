/*
 * Reads sourcing suppliers by verification tier and sends an operator's decision about one of
 * them. Each tier has its own query key under a common prefix, so the tabs are cached apart yet
 * can be invalidated together.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type SourcingSupplier = Row<'sourcing_suppliers'>
export type VerificationTier = SourcingSupplier['verification_tier']
export type SupplierDecision = 'approve' | 'reject' | 'suspend' | 'reinstate'

async function listSourcingSuppliers(tier: VerificationTier | 'all') {
  const all = backendClient.from('sourcing_suppliers').select().eq('environment', 'production')
  const matching = tier === 'all' ? all : all.eq('verification_tier', tier)
  // With newest first, a list longer than the cap loses its oldest suppliers.
  return unwrap(await matching.order('created_at', { ascending: false }).limit(DEFAULT_QUERY_CAP))
}

export const sourcingSuppliersQuery = (tier: VerificationTier | 'all') =>
  queryOptions({
    queryKey: ['operator', 'sourcing-suppliers', tier],
    queryFn: () => listSourcingSuppliers(tier),
  })

/**
 * Omitted or empty notes are both sent as null.
 */
export async function reviewSourcingSupplier(id: string, decision: SupplierDecision, notes?: string) {
  return unwrap(
    await backendClient.rpc('sourcing_review_supplier', {
      p_supplier_id: id,
      p_decision: decision,
      p_notes: notes || null,
    }),
  )
}
