/*
 * Gives a store's owner the status of the payout account or a link to set it up. The caller's
 * right to the store is checked first, and both actions then work on that store id alone.
 */
import * as z from 'zod'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { payoutOnboardingUrl, refreshPayoutAccount } from '../server/payments/payout-account.ts'
import { returnAddress } from '../server/sites.ts'

const bodySchema = z.object({ action: z.enum(['status', 'onboarding_link']) })

const connectOnboarding: EdgeFunction = async (call) => {
  const { backend, body } = call
  // Only the owner may decide where a store's payouts go.
  const storeId = await storeOfCaller(call, body.store_id, 'all')
  if (parseBody(call, bodySchema).action === 'status') return refreshPayoutAccount(backend, storeId)
  // Addresses from the body go through `returnAddress`, and only its result is passed on.
  const back = await returnAddress(backend, body.return_url)
  const refreshAddress = await returnAddress(backend, body.refresh_url)
  return { onboarding_url: await payoutOnboardingUrl(backend, storeId, back.url, refreshAddress.url) }
}

export default connectOnboarding
