/*
 * Wraps the merchandising backend calls for collections, marketplace promotions and their opt-ins,
 * and offers the reads as TanStack Query options. Each request goes through `callMerchandising`
 * with an action name and a payload, and the reads unwrap the reply to the part that pages use.
 * Updates first fetch the current list straight from the backend, lay the changes over the stored
 * row and send the result. The query keys share two prefixes, so one invalidation after a write
 * can reach a list and the details cached below it.
 */
import { queryOptions } from '@tanstack/react-query'
import type { Row } from '@/foundation/backend/records'
import {
  callMerchandising,
  type MarketplacePromoOptIn,
  type MarketplacePromotion,
} from '@/services/placements/merchandising-client'

/**
 * Leaves out `id` and `created_at`, so a form or caller never has to supply them; where a write
 * needs an id, it travels beside the body.
 */
type Body<Stored> = Omit<Stored, 'id' | 'created_at'>

/**
 * Narrows three columns of the row type to the values handled here. The narrower types must stay
 * assignable to the columns they replace, otherwise the `extends` no longer compiles.
 */
export interface CollectionBody extends Body<Row<'marketplace_collections'>> {
  placement_kind: 'product' | 'merchant' | 'promotion'
  collection_type: 'manual' | 'auto'
  rules: { auto_kind?: 'newest' | 'best_selling'; limit?: number; lookback_days?: number }
}
export type MerchandisingCollection = CollectionBody & { id: string; item_count: number }
type ItemRow = Row<'marketplace_collection_items'>
export type MerchandisingCollectionItem = ItemRow & { merchant_name: string; record_name: string | null }
export type PromotionBody = Body<MarketplacePromotion>

/**
 * TanStack Query matches keys by prefix when it invalidates. Invalidating `COLLECTIONS` therefore
 * also covers `['operator', 'collections', id]`, the members of a single collection, and
 * `PROMOTIONS` covers the rosters in the same way. A new detail query should extend one of these
 * arrays to be refreshed along with its list.
 */
const COLLECTIONS = ['operator', 'collections']
const PROMOTIONS = ['operator', 'marketplace-promotions']
export const COLLECTION_KEYS = [COLLECTIONS]
export const PROMOTION_KEYS = [PROMOTIONS]

/** `id` is the idempotency key, here and for promotions. */
export const createMerchandisingCollection = (id: string, collection: CollectionBody) =>
  callMerchandising('create_collection', { id, collection })
/** A whole collection is sent, so what isn't changed is read again: another operator may have switched it off. */
export async function updateMerchandisingCollection(id: string, changes: Partial<CollectionBody>) {
  // Calls the list function itself and not the query cache, since a cached row could be older than
  // another operator's change.
  const storedCollection = (await listMerchandisingCollections()).find((one) => one.id === id)
  // The order of the spreads matters: `changes` comes last and wins. The merge is shallow, so a
  // changed `rules` replaces the stored object whole: `{ limit: 10 }` over `{ auto_kind: 'newest',
  // limit: 5 }` sends only the limit.
  return callMerchandising('update_collection', { id, collection: { ...storedCollection, ...changes } })
}
export const deleteMerchandisingCollection = (id: string) => callMerchandising('delete_collection', { id })
export const addCollectionItem = (item: Body<ItemRow>) => callMerchandising('add_collection_item', { item })
export const removeCollectionItem = (id: string) => callMerchandising('remove_collection_item', { id })

export const createMarketplacePromotion = (id: string, promo: PromotionBody) =>
  callMerchandising('create_marketplace_promo', { id, promo })
/** As with collections: another operator may have ended it. */
export async function updateMarketplacePromotion(id: string, changes: Partial<PromotionBody>) {
  const storedPromotion = (await listMarketplacePromotions()).find((one) => one.id === id)
  // With `{ value: 25 }` as the changes and a stored status of `ended`, the request carries value
  // 25 and still `ended`. A key that is present with the value undefined would override the stored
  // one, so callers should leave unchanged keys out.
  return callMerchandising('update_marketplace_promo', { id, promo: { ...storedPromotion, ...changes } })
}
export const deleteMarketplacePromotion = (id: string) =>
  callMerchandising('delete_marketplace_promo', { id })

const listMerchandisingCollections = async () =>
  (await callMerchandising<{ collections: MerchandisingCollection[] }>('list_collections')).collections

const listCollectionMembers = (collection_id: string, limit = 24) =>
  callMerchandising<{ items: MerchandisingCollectionItem[]; members: unknown[] }>('list_collection_members', {
    collection_id,
    limit,
  })

const listMarketplacePromotions = async () =>
  (await callMerchandising<{ promos: MarketplacePromotion[] }>('list_marketplace_promos')).promos

const listPromotionOptIns = async (marketplace_promotion_id: string) =>
  (
    await callMerchandising<{ optins: MarketplacePromoOptIn[] }>('list_promo_optins', {
      marketplace_promotion_id,
    })
  ).optins

export const collectionsQuery = queryOptions({
  queryKey: COLLECTIONS,
  staleTime: 0,
  queryFn: listMerchandisingCollections,
})

/**
 * Asks for the default limit of 24 members. The limit isn't part of the key, so a variant with
 * another limit would need a key of its own to avoid sharing this cache entry.
 */
export const collectionMembersQuery = (id: string) =>
  queryOptions({ queryKey: [...COLLECTIONS, id], staleTime: 0, queryFn: () => listCollectionMembers(id) })

/** The merchant's products or promotions whose names hold the text. */
export const collectionChoicesQuery = (
  kind: CollectionBody['placement_kind'],
  merchant_store_id: string,
  search: string,
) =>
  queryOptions({
    queryKey: ['operator', 'collection-choices', kind, merchant_store_id, search],
    enabled: kind !== 'merchant' && merchant_store_id !== '',
    // Runs by itself only once a merchant is chosen and the kind isn't `merchant`. Kind, merchant
    // and search text are all in the key, so each combination is cached apart and an answer to an
    // earlier text can't show up under a later one.
    queryFn: async () => {
      const { records } = await callMerchandising<{ records: { id: string; name: string }[] }>(
        'find_collection_items',
        { kind, merchant_store_id, search },
      )
      return records.map(({ id, name }) => ({ value: id, label: name }))
    },
  })

export const marketplacePromotionsQuery = queryOptions({
  queryKey: PROMOTIONS,
  staleTime: 0,
  queryFn: listMarketplacePromotions,
})

export const rosterQuery = (id: string) =>
  queryOptions({ queryKey: [...PROMOTIONS, id], staleTime: 0, queryFn: () => listPromotionOptIns(id) })

/** The active merchants by name. The merchants list itself needs another capability than this page. */
export const merchantOptionsQuery = queryOptions({
  queryKey: ['operator', 'merchants', 'active-options'],
  // Sets no `staleTime`, unlike the lists above, so the client's default applies here.
  queryFn: async () => {
    const { merchants } = await callMerchandising<{ merchants: { id: string; store_name: string }[] }>(
      'list_merchants',
    )
    return merchants.map(({ id, store_name }) => ({ value: id, label: store_name }))
  },
})
