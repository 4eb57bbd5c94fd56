import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import { filterProduction } from '@/foundation/backend/production'
import type { Row } from '@/foundation/backend/records'
import { literally } from '@/foundation/backend/search-filter'
import { unwrap } from '@/foundation/backend/unwrap'
import { offerDay } from './offer-day'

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
  return unwrap(
    await filterProduction(
      backendClient
        .from('gift_cards')
        .select('*, customers(id, name, email, phone), stores(id, store_name, logo_url)')
        .eq('store_id', storeId),
    )
      .is('deleted_at', null)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

export type ListedGiftCard = Awaited<ReturnType<typeof getGiftCards>>[number]

export async function getGiftCardById(giftCardId: string, storeId: string): Promise<GiftCard | null> {
  await setStoreContext(storeId)
  return unwrap(await liveCards(storeId).eq('id', giftCardId).maybeSingle())
}

/** The card with this code, if the till can take it now. Its letters may be typed small, unless another card has them so. */
export async function getRedeemableGiftCardByCode(code: string, storeId: string): Promise<GiftCard | null> {
  await setStoreContext(storeId)
  const found = unwrap(await liveCards(storeId).ilike('code', literally(code)))
  // A typed star stands for any letter in the query, so a row of them would be the code of somebody's card.
  const cards = found.filter((one) => one.code.toLowerCase() === code.toLowerCase())
  const card = cards.find((one) => one.code === code) ?? (cards.length === 1 ? cards[0] : undefined)
  const isUsable =
    card?.status === 'active' && card.balance > 0 && (!card.expiry_date || card.expiry_date >= offerDay())
  return isUsable ? card : null
}

/** The cards to offer a customer: the one that expires first, and of those that never do, as store credit, the fullest. */
export async function getActiveGiftCardsForCustomer(
  customerId: string,
  storeId: string,
): Promise<GiftCard[]> {
  await setStoreContext(storeId)
  return unwrap(
    await liveCards(storeId)
      .eq('customer_id', customerId)
      .eq('status', 'active')
      .gt('balance', 0)
      .or(`expiry_date.is.null,expiry_date.gte.${offerDay()}`)
      .order('expiry_date', { ascending: true, nullsFirst: false })
      .order('balance', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

/** What a merchant chooses of a card. Its balance, date of issue and uses are the backend's. */
export type GiftCardFields = Partial<
  Pick<
    GiftCard,
    | 'code'
    | 'value'
    | 'status'
    | 'type'
    | 'customer_id'
    | 'issued_to'
    | 'expiry_date'
    | 'minimum_purchase_amount'
    | 'maximum_usage_percentage'
    | 'max_redemptions'
    | 'usage_restrictions'
  >
>

/** Whether the balance follows a new value by the difference, stays, or becomes the value. */
export type BalanceUpdateMode = 'topup' | 'keep' | 'replace'

/**
 * Issues a card with its whole value as balance, and posts the liability in the same transaction. Pass the same `id` when
 * retrying, and the card is issued once.
 */
export async function createGiftCard({
  store_id: storeId,
  ...card
}: GiftCardFields & Pick<GiftCard, 'store_id' | 'code' | 'value'> & { id?: string }): Promise<GiftCard> {
  await setStoreContext(storeId)
  const data = unwrap(await backendClient.rpc('issue_gift_card', { p_store_id: storeId, p_card: card }))
  void refreshStoreInfoCache(storeId)
  return data
}

/** The backend works the balance out from the stored one, and posts its change in the same transaction. */
export async function updateGiftCard(
  giftCardId: string,
  { balanceUpdateMode = 'topup', ...changes }: GiftCardFields & { balanceUpdateMode?: BalanceUpdateMode },
  storeId: string,
): Promise<GiftCard> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('update_gift_card', {
      p_store_id: storeId,
      p_gift_card_id: giftCardId,
      p_changes: changes,
      p_balance_mode: balanceUpdateMode,
    }),
  )
}
