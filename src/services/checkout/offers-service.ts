/*
 * Works out which offers a cart and customer qualify for at the till. Promotions and campaigns are
 * first narrowed by local checks such as their hours, then each remaining one is confirmed by a
 * call of its own through `keep`. Reward rules and the customer's gift cards are fetched at the
 * same time. The results are joined only when all of it has finished.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { isNetworkError } from '@/foundation/backend/backend-errors'
import { unwrap } from '@/foundation/backend/unwrap'
import { type CartItem, cartSubtotal } from '@/services/checkout/cart'
import {
  type EligibleOffers,
  estimateCampaignDiscount,
  type GiftCardAutomationRule,
  giftsWorth,
  isWithinOfferHours,
  lacksGifts,
} from '@/services/checkout/offers'
import {
  type Campaign,
  getActiveCampaignsForChannel,
  trackCampaignReach,
  validateCampaignBudget,
} from '@/services/marketing/campaigns-service'
import { getActiveGiftCardsForCustomer } from '@/services/marketing/gift-cards-service'
import { toPromotionCart } from '@/services/marketing/promotion-rules'
import {
  computePromotionDiscount,
  getActivePromotionsForSubtotal,
} from '@/services/marketing/promotions-service'

/** The rewards that a purchase of this amount earns, the highest threshold first. */
export async function getEligibleAutomationRules(
  subtotal: number,
  storeId: string,
): Promise<GiftCardAutomationRule[]> {
  await setStoreContext(storeId)
  const rules = backendClient
    .from('gift_card_automation_rules')
    .select('*')
    .eq('status', 'active')
    .lte('threshold', subtotal)
  // Sorted before the cap applies, so if there are too many rules it is the lowest thresholds that
  // are cut.
  return unwrap(
    await (storeId ? rules.eq('store_id', storeId) : rules)
      .order('threshold', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

async function keep<Offer>(offers: Offer[], holds: (offer: Offer) => Promise<boolean>): Promise<Offer[]> {
  // The checks run at once, but their answers keep the order of the offers, which the filter by
  // index below relies on.
  const answers = await Promise.all(
    offers.map((offer) =>
      holds(offer).catch((error: unknown) => {
        // The customer would pay the full price because the connection was gone for a moment.
        if (isNetworkError(error)) throw error
        // Any other failure costs only this offer; the rest are still judged.
        return false
      }),
    ),
  )
  return offers.filter((_, index) => answers[index])
}

/** Finds what the cart and the customer ("walkin" or an id) qualify for, and counts the campaigns found as offered. */
export async function detectEligibleOffers(
  storeId: string,
  cart: CartItem[],
  customerId: string,
): Promise<EligibleOffers> {
  const subtotal = cartSubtotal(cart)
  const promotionCart = toPromotionCart(cart)
  const savings = new Map<string, number>()
  const shortCampaigns: Campaign[] = []
  // The callbacks fill `savings` and `shortCampaigns` as they go, so neither is complete until
  // this has resolved.
  const [promotions, campaigns, automationRules, giftCards] = await Promise.all([
    getActivePromotionsForSubtotal(subtotal, storeId).then((candidates) =>
      keep(
        candidates.filter((promotion) => isWithinOfferHours(promotion) && !lacksGifts(cart, promotion)),
        async (promotion) => {
          const { id } = promotion
          const { eligible, discount } = await computePromotionDiscount(id, storeId, promotionCart)
          // Gifts count at their price in the cart: no discount and two free units at 4.00 save
          // 8.00.
          savings.set(id, discount + giftsWorth(cart, promotion))
          return eligible
        },
      ),
    ),
    getActiveCampaignsForChannel(storeId, 'pos').then((candidates) =>
      keep(
        candidates.filter((campaign) => isWithinOfferHours(campaign)),
        async (campaign) => {
          const discount = estimateCampaignDiscount(campaign, subtotal)
          const { valid, budgetRemaining } = await validateCampaignBudget(campaign.id, discount, storeId)
          // Kept apart from `valid`: with a discount of 20, a remaining budget of 5 is listed as
          // short, but 0 or 20 is not.
          if (budgetRemaining > 0 && budgetRemaining < discount) shortCampaigns.push(campaign)
          return valid
        },
      ),
    ),
    getEligibleAutomationRules(subtotal, storeId),
    customerId && customerId !== 'walkin' ? getActiveGiftCardsForCustomer(customerId, storeId) : [],
  ])
  if (campaigns.length) {
    await trackCampaignReach(
      campaigns.map(({ id }) => id),
      storeId,
    )
  }
  // `saving` is what `resolveOfferConflicts` compares first, falling back on the promotion's
  // written `value` only where it is absent.
  const valued = promotions.map((promotion) => ({ ...promotion, saving: savings.get(promotion.id) }))
  return { giftCards, promotions: valued, campaigns, shortCampaigns, automationRules }
}
