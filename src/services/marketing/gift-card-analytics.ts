import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

/** Without a store, of every store where the user may see them. */
export async function getGiftCardAnalytics(storeId?: string) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('gift_card_analytics', { p_store_id: storeId || null }),
    'Error fetching gift card analytics:',
  )
}

export type GiftCardAnalytics = Awaited<ReturnType<typeof getGiftCardAnalytics>>
