import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { CartItem } from '@/services/checkout/cart'
import { buildPosSalePayload, type PosPaymentDetails } from '@/services/checkout/sale-payload'

const NO_ACTOR = { createdBy: null, processedByName: null, userStoreRole: null }

/** Reserves the sale's share of its gift card and campaign budgets; throws when one no longer covers it. */
export async function holdOffers(
  storeId: string,
  cart: CartItem[],
  details: PosPaymentDetails,
): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('hold_checkout_offers', {
      p_store_id: storeId,
      p_payload: buildPosSalePayload(cart, details.method, details, null, NO_ACTOR),
    }),
    'Error holding the offers of a checkout:',
  )
}

/** Never rejects: a hold that could not be released expires. */
export async function releaseOffers(storeId: string, checkoutKey: string): Promise<void> {
  const { error } = await backendClient.rpc('release_checkout_holds', {
    p_store_id: storeId,
    p_checkout_key: checkoutKey,
  })
  if (error) console.error('Error releasing the offers of a checkout:', error)
}
