/*
 * Reads merchants for operators and changes their standing, vendor type and fulfilment mode. The
 * list and the single lookup share one backend procedure, and their query keys start with the
 * first entry of `MERCHANT_KEYS`, so invalidating that entry reaches both. Suspending, rejecting,
 * banning and reactivating go through `enforce`, which runs the procedure first and refreshes the
 * marketplace cache after it. Vendor type and fulfilment mode are written straight to the `stores`
 * table instead.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { refreshDeploymentCatalogCache, refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import type { PageRequest } from '@/foundation/backend/page-request'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import type { VendorType } from '@/shared/options/vendor-types'
import { pageArguments, type StoreScopeFilters } from '../filters/store-scope'
import type { MerchantStatus } from './merchant-status'

export type Merchant = Row<'operator_merchants'>
export type FulfillmentMode = 'merchant' | 'operator'

export interface MerchantListFilters extends Omit<StoreScopeFilters, 'storeId'> {
  search?: string
  /** Applies to wholesale stores only. */
  vendorType?: VendorType | ''
  status?: MerchantStatus | 'all'
}

/** What a change to a merchant outdates. */
export const MERCHANT_KEYS = [
  ['operator', 'merchants'],
  ['operator', 'stats'],
  ['operator', 'audit'],
]

const AGGREGATE_TIMEOUT_MS = 8000

export async function listMerchants(request: PageRequest<MerchantListFilters>) {
  const { search, storeType, vendorType, status } = request.filters
  const page = pageArguments(request)
  // Has to run before the call below spreads `page`. For retail the vendor type is dropped:
  // `retail` with `supplier` still lists retail stores that have no vendor type.
  if (storeType === 'wholesale' && vendorType) page.p_match.vendor_type = vendorType
  return unwrap(
    await backendClient.rpc('operator_list_merchants', { ...page, p_search: search, p_status: status }),
  )
}

export const merchantsQuery = (request: PageRequest<MerchantListFilters>) =>
  queryOptions({ queryKey: ['operator', 'merchants', request], queryFn: () => listMerchants(request) })

async function getMerchant(id: string): Promise<Merchant | null> {
  const { rows } = unwrap(
    await backendClient.rpc('operator_list_merchants', { p_match: { id }, p_from: 0, p_to: 0 }),
  )
  // The range 0 to 0 asks for a single row. An unknown id gives null, because React Query treats
  // undefined as a failed query.
  return rows[0] ?? null
}

/**
 * The third key part is a string here and an object in `merchantsQuery`, so the two never share a
 * cache entry.
 */
export const merchantQuery = (storeId: string) =>
  queryOptions({ queryKey: ['operator', 'merchants', storeId], queryFn: () => getMerchant(storeId) })

/** What a store leaves open if it is closed now. */
export const openBusinessQuery = (storeId: string) =>
  queryOptions({
    queryKey: ['operator', 'merchants', storeId, 'open-business'],
    queryFn: async () => unwrap(await backendClient.rpc('merchant_open_business', { p_store_id: storeId })),
    staleTime: 0,
  })

/** Never throws: a slow or failing cache doesn't undo an operator's decision. */
export async function bustMarketplaceAggregate(): Promise<void> {
  try {
    await refreshDeploymentCatalogCache({ signal: AbortSignal.timeout(AGGREGATE_TIMEOUT_MS) })
  } catch (error) {
    console.warn('bustMarketplaceAggregate failed (non-fatal):', getErrorMessage(error, 'Unknown error'))
  }
}

/** The procedure also writes the audit entry and mails the merchant. */
async function enforce(storeId: string, action: string, reason: string, otpCode?: string): Promise<void> {
  // A refusal throws here, so the cache is refreshed only after a change that went through.
  unwrap(
    await backendClient.rpc('merchant_enforcement_set', {
      p_store_id: storeId,
      p_action: action,
      p_reason: reason,
      p_otp_code: otpCode,
    }),
  )
  // Awaited, so the caller's promise settles only once the refresh has succeeded or been given up.
  await bustMarketplaceAggregate()
}

export const suspendMerchant = (storeId: string, reason: string) => enforce(storeId, 'suspend', reason)
export const rejectMerchant = (storeId: string, reason: string) => enforce(storeId, 'reject', reason)
export const reactivateMerchant = (storeId: string) => enforce(storeId, 'reactivate', 'Reactivated')

/** The code comes from `useStepUpPrompt` with the scope "merchant_ban". */
export const banMerchant = (storeId: string, reason: string, otpCode: string) =>
  enforce(storeId, 'ban', reason, otpCode)

export async function setStoreVendorType(storeId: string, vendor_type: VendorType): Promise<void> {
  // `single()` makes an update that matches no row an error; without it, an unknown or hidden
  // store would look like a success.
  unwrap(await backendClient.from('stores').update({ vendor_type }).eq('id', storeId).select('id').single())
  // Not awaited: the vendor type is already saved, and the caller need not wait for the cache.
  void refreshStoreInfoCache(storeId)
}

export async function setStoreFulfillmentMode(
  storeId: string,
  fulfillment_mode: FulfillmentMode,
): Promise<void> {
  unwrap(
    await backendClient.from('stores').update({ fulfillment_mode }).eq('id', storeId).select('id').single(),
  )
}
