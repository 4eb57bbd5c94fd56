/*
 * Reads and changes a store's part in marketplace promotions through the merchandising backend.
 * The main query loads the promotions and the store's opt-ins side by side and joins them by
 * promotion id, while the two mutation functions take the store id first.
 */
import { queryOptions } from '@tanstack/react-query'
import { setStoreContext } from '@/foundation/backend/backend-client'
import { listPromotions } from '@/services/marketing/promotions-service'
import {
  callMerchandising,
  type MarketplacePromoOptIn,
  type MarketplacePromotion,
} from '@/services/placements/merchandising-client'

export const PROMO_KEYS = [['marketplace-promos']]

type OptInRequest = Pick<
  MarketplacePromoOptIn,
  'marketplace_promotion_id' | 'merchant_promotion_id' | 'cofund_share'
>

const listAvailableMarketplacePromos = async () =>
  (await callMerchandising<{ promos: MarketplacePromotion[] }>('list_available_marketplace_promos')).promos

async function listMyPromoOptIns(storeId: string) {
  // Awaited first, so the store context is set before the opt-ins are requested.
  await setStoreContext(storeId)
  return (
    await callMerchandising<{ optins: MarketplacePromoOptIn[] }>('my_optins', { merchant_store_id: storeId })
  ).optins
}

export async function optInMarketplacePromo(storeId: string, request: OptInRequest): Promise<void> {
  await callMerchandising('optin_marketplace_promo', { ...request, merchant_store_id: storeId })
}

/**
 * The store id is unused here, but it has to stay first because the mutation's caller passes the
 * store before the input.
 */
export async function withdrawPromoOptIn(_storeId: string, id: string): Promise<void> {
  await callMerchandising('withdraw_optin', { id })
}

/** The promotions on offer, each with the store's opt-in unless that was withdrawn. */
export const marketplacePromosQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'marketplace-promos'],
    staleTime: 0,
    queryFn: async () => {
      const [promos, optIns] = await Promise.all([
        listAvailableMarketplacePromos(),
        listMyPromoOptIns(storeId),
      ])
      // Withdrawn rows go first, then the last match wins: a withdrawn row followed by an active
      // one for the same promotion gives the active one, and no match gives undefined.
      const joinedOffers = optIns.filter(({ status }) => status !== 'withdrawn')
      return promos.map((promo) => ({
        promo,
        optIn: joinedOffers.findLast((optIn) => optIn.marketplace_promotion_id === promo.id),
      }))
    },
  })

export const ownPromotionsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'promotions', 'names'],
    staleTime: 0,
    queryFn: async () => (await listPromotions(storeId)).map(({ id, name }) => ({ value: id, label: name })),
  })
