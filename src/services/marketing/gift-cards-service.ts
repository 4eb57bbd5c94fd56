import { PostgrestError } from '@supabase/postgrest-js'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import { filterProduction } from '@/foundation/backend/production'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { utcToday } from '@/foundation/locale/dates'

export type GiftCard = Row<'gift_cards'>
export type GiftCardUsageRestrictions = NonNullable<GiftCard['usage_restrictions']>

const liveCards = (storeId: string) =>
  filterProduction(backendClient.from('gift_cards').select('*').eq('store_id', storeId)).is(
    'deleted_at',
    null,
  )

/** The store's cards with their customer and store, the newest first. */
export async function getGiftCards(storeId: string) {
  await setStoreContext(storeId)
  const { data, error } = await filterProduction(
    backendClient
      .from('gift_cards')
      .select('*, customers(id, name, email, phone), stores(id, store_name, logo_url)')
      .eq('store_id', storeId),
  )
    .is('deleted_at', null)
    .order('created_at', { ascending: false })
    .limit(DEFAULT_QUERY_CAP)
  if (error) throw new PostgrestError(error)
  return data
}

export type ListedGiftCard = Awaited<ReturnType<typeof getGiftCards>>[number]

export async function getGiftCardById(giftCardId: string, storeId: string): Promise<GiftCard | null> {
  await setStoreContext(storeId)
  const { data, error } = await liveCards(storeId).eq('id', giftCardId).maybeSingle()
  if (error) throw new PostgrestError(error)
  return data
}

/** The card with exactly this code, if the till can take it now. */
export async function getRedeemableGiftCardByCode(code: string, storeId: string): Promise<GiftCard | null> {
  await setStoreContext(storeId)
  const { data: card, error } = await liveCards(storeId).eq('code', code).maybeSingle()
  if (error) throw new PostgrestError(error)
  const isUsable =
    card?.status === 'active' && card.balance > 0 && (!card.expiry_date || card.expiry_date >= utcToday())
  return isUsable ? card : null
}

/** The cards to offer a customer, the largest balance first. */
export async function getActiveGiftCardsForCustomer(
  customerId: string,
  storeId: string,
): Promise<GiftCard[]> {
  await setStoreContext(storeId)
  const { data, error } = await liveCards(storeId)
    .eq('customer_id', customerId)
    .eq('status', 'active')
    .gt('balance', 0)
    .gte('expiry_date', utcToday())
    .order('balance', { ascending: false })
    .limit(DEFAULT_QUERY_CAP)
  if (error) throw new PostgrestError(error)
  return data
}

export async function createGiftCard(row: NewRow<'gift_cards'>): Promise<GiftCard> {
  await setStoreContext(row.store_id)
  const { data, error } = await backendClient.from('gift_cards').insert(row).select('*').single()
  if (error) throw new PostgrestError(error)
  void refreshStoreInfoCache(data.store_id)
  return data
}

export async function updateGiftCard(
  giftCardId: string,
  patch: RowChanges<'gift_cards'>,
  storeId: string,
): Promise<GiftCard> {
  await setStoreContext(storeId)
  const { data, error } = await filterProduction(
    backendClient.from('gift_cards').update(patch).eq('id', giftCardId).eq('store_id', storeId),
  )
    .select('*')
    .single()
  if (error) throw new PostgrestError(error)
  return data
}
