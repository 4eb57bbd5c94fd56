/*
 * Defines the cached reads behind the gift card screens: the list, the summary figures and the
 * analytics. Each key begins with the store id and `gift-cards`, so that prefix reaches all three
 * at once, and stores never share an entry. The list and the figures also carry the deleted flag
 * in their keys, which keeps the two views apart in the cache.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { getGiftCardAnalytics } from '@/services/marketing/gift-card-analytics'
import { type GiftCard, getGiftCards, type ListedGiftCard } from '@/services/marketing/gift-cards-service'
import { listDeletedRows } from '@/services/soft-deletion'

/** Deleted cards come without their customer and store. */
export type ShownGiftCard = GiftCard & Partial<Pick<ListedGiftCard, 'customers' | 'stores'>>

// All are always stale, since the till spends cards.

export const giftCardsQuery = (storeId: string, deleted: boolean) =>
  queryOptions({
    queryKey: [storeId, 'gift-cards', 'list', { deleted }],
    queryFn: (): Promise<ShownGiftCard[]> =>
      deleted ? listDeletedRows('gift_cards', storeId) : getGiftCards(storeId),
    staleTime: 0,
  })

export const giftCardFiguresQuery = (storeId: string, deleted: boolean) =>
  queryOptions({
    queryKey: [storeId, 'gift-cards', 'figures', { deleted }],
    queryFn: async () => {
      // Awaited first, so the call below starts only after the store context is set. If this
      // rejects, the query fails without making that call.
      await setStoreContext(storeId)
      return unwrap(await backendClient.rpc('gift_card_figures', { p_store_id: storeId, p_deleted: deleted }))
    },
    staleTime: 0,
  })

export const giftCardAnalyticsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'gift-cards', 'analytics'],
    queryFn: async () => {
      // The two reads run in turn, and a failure in either fails the whole query.
      const figures = await getGiftCardAnalytics(storeId)
      return {
        ...figures,
        rules: unwrap(await backendClient.rpc('gift_card_rule_performance', { p_store_id: storeId })),
      }
    },
    staleTime: 0,
  })
