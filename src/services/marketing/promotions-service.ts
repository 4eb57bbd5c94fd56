/*
 * Reads and writes a store's promotions, and has the backend work out what one takes off a cart.
 * Every exported function sets the store context before its query, so callers need no preparation
 * of their own. The reads share one base query that leaves out soft-deleted rows, and add their
 * own filters, order and limit to it. Creating and updating also start a refresh of the store info
 * cache, which they don't wait for.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { refreshStoreInfoCache } from '@/foundation/backend/edge-caches'
import { filterProduction } from '@/foundation/backend/production'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import type { PromotionCartLine } from '@/services/marketing/promotion-rules'
import { softDeleteRow } from '@/services/soft-deletion'
import { offerDay } from './offer-day'

export type Promotion = Row<'promotions'>
export type BundleProductEntry = NonNullable<Promotion['bundle_products']>[number]
export type BogoProductEntry = NonNullable<Promotion['bogo_required_products']>[number]

export interface PromotionDiscountResult {
  eligible: boolean
  discount: number
  reason: string
  type: string
}

/**
 * Returns a query that is not sent yet: it runs when a caller awaits it, after adding its own
 * conditions.
 */
const livePromotions = (storeId: string) =>
  filterProduction(backendClient.from('promotions').select('*').eq('store_id', storeId)).is(
    'deleted_at',
    null,
  )

export async function listPromotions(storeId: string): Promise<Promotion[]> {
  await setStoreContext(storeId)
  return unwrap(
    await livePromotions(storeId).order('start_date', { ascending: false }).limit(DEFAULT_QUERY_CAP),
  )
}

/** The promotion that a cashier asks for by its exact name; of several, the newest active one decides. */
export async function findActivePromotionByName(name: string, storeId: string): Promise<Promotion | null> {
  await setStoreContext(storeId)
  const data = unwrap(
    await livePromotions(storeId).eq('name', name).order('created_at', { ascending: false }).limit(20),
  )
  // Rows come newest first, so `find` stops at the newest active one. Only the twenty newest rows
  // of that name are looked at.
  const promotion = data.find(({ status }) => status === 'active')
  const today = offerDay()
  // Both end days count, so an offer that starts and ends today is current. One without a start or
  // an end date never is. When the newest active row is outside its dates the answer is null, even
  // if an older active one runs today.
  const isCurrent =
    promotion?.start_date &&
    promotion.end_date &&
    promotion.start_date <= today &&
    today <= promotion.end_date
  return promotion && isCurrent ? promotion : null
}

/**
 * The promotions that a cart of this subtotal may get today, the highest threshold first. The minimum
 * of a BOGO follows the prices of its products, so the backend judges that.
 */
export async function getActivePromotionsForSubtotal(
  subtotal: number,
  storeId: string,
): Promise<Promotion[]> {
  await setStoreContext(storeId)
  const today = offerDay()
  // With a subtotal of 50, thresholds of 50 and 20 come back in that order and one of 80 stays
  // out, unless it is a BOGO, which passes at any minimum.
  return unwrap(
    await livePromotions(storeId)
      .eq('status', 'active')
      .lte('start_date', today)
      .gte('end_date', today)
      .or(`min_purchase.lte.${subtotal},type.eq.bogo`)
      .order('min_purchase', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

/** Pass the same `id` when retrying, and the promotion is created once. */
export async function createPromotion(
  fields: Omit<NewRow<'promotions'>, 'store_id'>,
  storeId: string,
): Promise<Promotion> {
  await setStoreContext(storeId)
  // An upsert overwrites the row whose `id` already exists, so a retry with changed fields changes
  // the promotion. `store_id` stands after the spread, so nothing in `fields` can replace it.
  const data = unwrap(
    await backendClient
      .from('promotions')
      .upsert({ ...fields, store_id: storeId })
      .select('*')
      .single(),
  )
  void refreshStoreInfoCache(storeId)
  return data
}

export async function updatePromotion(
  promotionId: string,
  patch: RowChanges<'promotions'>,
  storeId: string,
): Promise<Promotion> {
  await setStoreContext(storeId)
  // `single` wants exactly one row, so an id that is deleted or belongs to another store ends in
  // an error instead of an update that silently changes nothing.
  const { data, error } = await filterProduction(
    backendClient.from('promotions').update(patch).eq('id', promotionId).eq('store_id', storeId),
  )
    .is('deleted_at', null)
    .select('*')
    .single()
  if (error) {
    console.error('Promotion update error:', error)
    throw new Error(`Failed to update promotion: ${getErrorMessage(error, '')}`, { cause: error })
  }
  void refreshStoreInfoCache(storeId)
  return data
}

export async function deletePromotion(promotionId: string, storeId: string): Promise<true> {
  await setStoreContext(storeId)
  const { ok } = await softDeleteRow('promotions', promotionId, storeId)
  if (!ok) throw new Error('This promotion could not be deleted — it may already have been removed.')
  return true
}

/** Asks the backend whether the promotion applies to the cart, and what it takes off. */
export async function computePromotionDiscount(
  promotionId: string,
  storeId: string,
  cart: PromotionCartLine[],
): Promise<PromotionDiscountResult> {
  await setStoreContext(storeId)
  const data = unwrap(
    await backendClient.rpc('compute_promotion_discount', {
      p_promotion_id: promotionId,
      p_store_id: storeId,
      p_cart: cart.map((line) => ({ ...line })),
    }),
  )
  // A null answer reads as "not eligible" with nothing taken off, so callers can use the fields
  // without a null check.
  return data ?? { eligible: false, discount: 0, reason: 'No result', type: '' }
}
