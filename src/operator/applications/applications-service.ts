/*
 * Lists merchant applications and carries out the operator's decision on them. Rows are read from
 * the table and joined with the applicant's closed stores, while approving and rejecting are
 * single backend calls whose errors are thrown by `unwrap`.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { deriveStoreCode } from '@/foundation/store/store-code'
import { bustMarketplaceAggregate, type FulfillmentMode } from '../merchants/merchants-service'
import { type ClosedStore, withClosedStores } from './closed-stores'

export type MerchantApplication = Row<'merchant_applications'> & { closed_stores: ClosedStore[] }

/**
 * An empty status means no filter. Sorting comes before the cap, so the oldest applications are
 * the ones left out when there are too many.
 */
export async function listMerchantApplications(status: MerchantApplication['status'] | '') {
  const rows = backendClient.from('merchant_applications').select('*')
  const filtered = status ? rows.eq('status', status) : rows
  return withClosedStores(
    unwrap(await filtered.order('created_at', { ascending: false }).limit(DEFAULT_QUERY_CAP)),
  )
}

/**
 * The status is part of the key, so each filter is cached by itself, and the first two parts are
 * enough to invalidate them all.
 */
export const merchantApplicationsQuery = (status: MerchantApplication['status'] | '') =>
  queryOptions({
    queryKey: ['operator', 'applications', status],
    queryFn: () => listMerchantApplications(status),
  })

/** One transaction opens and provisions the store, audits the approval and mails the applicant. */
export async function approveMerchantApplication(
  { id, business_name }: Pick<MerchantApplication, 'id' | 'business_name'>,
  fulfillmentMode: FulfillmentMode,
) {
  const openedStore = unwrap(
    await backendClient.rpc('provision_merchant_from_application', {
      p_application_id: id,
      p_store_code: deriveStoreCode(business_name),
      p_fulfillment_mode: fulfillmentMode,
    }),
  )
  // Reached only when the approval went through, since `unwrap` throws otherwise.
  await bustMarketplaceAggregate()
  return openedStore
}

export async function rejectMerchantApplication(id: string, reason: string): Promise<void> {
  unwrap(await backendClient.rpc('reject_merchant_application', { p_application_id: id, p_reason: reason }))
}
