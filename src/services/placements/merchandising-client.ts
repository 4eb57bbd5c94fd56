/*
 * Sends merchandising actions to one edge function and rethrows failures as plain errors with
 * readable text. The promotion types narrow text columns to known values for the compiler only.
 */
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { Row } from '@/foundation/backend/records'

export interface MarketplacePromotion extends Row<'marketplace_promotions'> {
  promo_type: 'percentage' | 'fixed' | 'bogo' | 'bundle'
  funding_model: 'operator' | 'opt_in'
  status: 'draft' | 'scheduled' | 'active' | 'ended'
  scope: 'all' | 'category' | 'merchant_set'
}

export type MarketplacePromoOptIn = Row<'marketplace_promotion_optins'> & { merchant_name?: string }

/** A failure is thrown with a message that is fit to show. */
export async function callMerchandising<Answer>(action: string, params: object = {}): Promise<Answer> {
  try {
    // The `await` matters: without it a rejected call would leave the function before `catch`
    // could reword it.
    return await invokeEdgeFunction<Answer>(
      'marketplace-merchandising',
      { action, ...params },
      { skipLog: true },
    )
  } catch (error) {
    // The original error stays reachable as `cause`.
    throw new Error(getEdgeErrorMessage(error, `Merchandising action "${action}" failed.`), { cause: error })
  }
}
