/*
 * Reads and sends a store's wholesale request through two backend functions, and puts refusals
 * into words. Both calls wait for the store context to be set before they run, and both pass the
 * answer through unwrap.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import type { VendorType } from '@/shared/options/vendor-types'

export type WholesaleConversionRequest =
  Database['public']['Functions']['b2b_my_conversion_request']['Returns'][number]

/**
 * The backend function returns a list: its first row is the request, and an empty list becomes
 * null.
 */
export async function getMyWholesaleConversionRequest(
  storeId: string,
): Promise<WholesaleConversionRequest | null> {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('b2b_my_conversion_request', { p_store_id: storeId }))[0] ?? null
}

export const wholesaleRequestQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'wholesale-request'],
    queryFn: () => getMyWholesaleConversionRequest(storeId),
    refetchOnMount: 'always',
  })

export async function requestWholesaleConversion(
  storeId: string,
  { vendorType, rationale }: { vendorType: VendorType; rationale: string | null },
) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('b2b_request_conversion', {
      p_store_id: storeId,
      p_vendor_type: vendorType,
      p_rationale: rationale,
    }),
  )
}

/**
 * The keys are codes searched for inside an error message, not whole messages.
 */
const REFUSALS = {
  request_already_open: 'You already have a request waiting on us.',
  already_wholesale: 'This store already sells wholesale.',
  manage_settings: 'You need permission to manage settings to ask for this.',
}

/**
 * The first code found wins: a message containing already_wholesale gives "This store already
 * sells wholesale.", and one with no known code is returned unchanged.
 */
export const explainWholesaleRefusal = ({ message }: Error): string =>
  Object.entries(REFUSALS).find(([code]) => message.includes(code))?.[1] ?? message
