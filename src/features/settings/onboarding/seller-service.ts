/*
 * Reads the state of a store's payout account in two ways, from the columns kept on its row and
 * from the edge function that serves onboarding, and asks that function for an onboarding link.
 * Both reads have the same shape, so a screen can swap one for the other. Each request waits until
 * the store context has been set.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'

export interface PayoutAccountStatus {
  account_id: string | null
  status: string | null
  charges_enabled: boolean | null
  payouts_enabled: boolean | null
}

const CONNECT = 'marketplace-connect-onboarding'
const NOT_STARTED = 'Could not start onboarding. Please try again.'

async function getStoredPayoutAccountStatus(storeId: string): Promise<PayoutAccountStatus> {
  await setStoreContext(storeId)
  // The aliases turn the column names into the field names of PayoutAccountStatus.
  return unwrap(
    await backendClient
      .from('stores')
      .select(
        'account_id:stripe_connect_account_id, status:stripe_connect_status, charges_enabled:stripe_connect_charges_enabled, payouts_enabled:stripe_connect_payouts_enabled',
      )
      .eq('id', storeId)
      .single(),
  )
}

export const storedPayoutAccountQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'payout-account', 'stored'],
    queryFn: () => getStoredPayoutAccountStatus(storeId),
  })

async function getPayoutAccountStatus(storeId: string) {
  await setStoreContext(storeId)
  return invokeEdgeFunction<PayoutAccountStatus>(
    CONNECT,
    { action: 'status', store_id: storeId },
    { skipLog: true },
  )
}

/** Asks the provider, which is slow and may fail: the stored status is shown meanwhile. */
export const livePayoutAccountQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'payout-account', 'live'],
    // With retry off, the first failure shows at once, without React Query's usual repeats.
    queryFn: () => getPayoutAccountStatus(storeId),
    retry: false,
  })

export async function createPayoutOnboardingLink(storeId: string, returnUrl: string): Promise<string> {
  await setStoreContext(storeId)
  const body = { action: 'onboarding_link', store_id: storeId, return_url: returnUrl, refresh_url: returnUrl }
  const { onboarding_url } = await invokeEdgeFunction<{ onboarding_url?: string }>(CONNECT, body).catch(
    (cause) => {
      throw new Error(getEdgeErrorMessage(cause, NOT_STARTED), { cause })
    },
  )
  // An answer without a link counts as a failure, too, so callers get a non-empty address or an
  // exception.
  if (!onboarding_url) throw new Error(NOT_STARTED)
  return onboarding_url
}
