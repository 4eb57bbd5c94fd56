import type { Row } from '@/foundation/backend/records'
import { serverNow } from '@/foundation/runtime/server-clock'
import { type CartItem, type FreeItem, fullName } from '@/services/checkout/cart'
import type { Campaign } from '@/services/marketing/campaigns-service'
import type { GiftCard } from '@/services/marketing/gift-cards-service'
import { meetsBogoCondition } from '@/services/marketing/promotion-rules'
import type { Promotion } from '@/services/marketing/promotions-service'

export type GiftCardAutomationRule = Row<'gift_card_automation_rules'>

/** `saving` is what it takes off the current cart; its `value` is that of a single bundle, as it was once worked out. */
type EligiblePromotion = Promotion & { saving?: number }

/** The offers that the current cart and customer qualify for. */
export interface EligibleOffers {
  giftCards: GiftCard[]
  promotions: EligiblePromotion[]
  campaigns: Campaign[]
  /** Those whose budget has too little left for this cart. */
  shortCampaigns: Campaign[]
  automationRules: GiftCardAutomationRule[]
}

export const EMPTY_ELIGIBLE_OFFERS: EligibleOffers = {
  giftCards: [],
  promotions: [],
  campaigns: [],
  shortCampaigns: [],
  automationRules: [],
}

type OfferHours = Pick<
  Promotion,
  'has_time_restrictions' | 'time_zone' | 'start_time' | 'end_time' | 'apply_to_days'
>

/** Whether the offer holds at this hour and weekday, as its own time zone has them. A window never crosses midnight. */
export function isWithinOfferHours(offer: OfferHours, now = new Date(serverNow())): boolean {
  if (!offer.has_time_restrictions) return true
  const there = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat('en-GB', { ...options, timeZone: offer.time_zone || 'UTC' }).format(now)
  const time = there({ hour: '2-digit', minute: '2-digit', second: '2-digit', hourCycle: 'h23' })
  const weekday = there({ weekday: 'long' }).toLowerCase()
  const { start_time: start, end_time: end, apply_to_days: days } = offer
  if (start && end && (time < start || time > end)) return false
  return !days?.length || days.includes(weekday)
}

/** The number in an offer's figure, which people also write as "15%" or "Save $12.50". */
const offerValue = (value: string | null) => Number.parseFloat((value ?? '').replace(/[^\d.]/g, '')) || 0

const savingOf = ({ saving, value }: EligiblePromotion) => saving ?? offerValue(value)
const savedBy = (promotions: EligiblePromotion[]) =>
  promotions.reduce((sum, promotion) => sum + savingOf(promotion), 0)

const productsOf = ({ type, bundle_products, bogo_required_products }: Promotion) =>
  ({ bundle: bundle_products, bogo: bogo_required_products })[type ?? '']?.map(
    ({ productId }) => productId,
  ) ?? []

/** More offers than this take too long to compare, so the first of them stands. */
const COMPARED = 20

/** Those without a common product that save most together. */
function bestTogether([first, ...others]: EligiblePromotion[]): EligiblePromotion[] {
  if (!first) return []
  const claimed = productsOf(first)
  const compatible = others.filter((other) => !productsOf(other).some((id) => claimed.includes(id)))
  const withFirst = [first, ...bestTogether(compatible)]
  if (compatible.length === others.length || others.length > COMPARED) return withFirst
  const without = bestTogether(others)
  return savedBy(without) > savedBy(withFirst) ? without : withFirst
}

/** The promotions that can stand together, the most valuable first: no product counts for two bundles or gifts. */
export function resolveOfferConflicts(promotions: EligiblePromotion[]): EligiblePromotion[] {
  return bestTogether([...promotions].sort((a, b) => savingOf(b) - savingOf(a))).sort(
    (a, b) => offerValue(b.value) - offerValue(a.value),
  )
}

/** What the applied promotions give away of the products in the cart: of several sizes, the cheapest. */
export function buildFreeItems(cart: CartItem[], promotions: Promotion[]): FreeItem[] {
  return promotions
    .filter((promotion) => meetsBogoCondition(cart, promotion))
    .flatMap((promotion) =>
      (promotion.bogo_free_products ?? []).flatMap(({ productId, quantity }) => {
        const [line] = cart.filter(({ id }) => id === productId).sort((a, b) => a.price - b.price)
        if (!line) return []
        const { scannedBarcodes: _, refused: __, ...given } = line
        return {
          ...given,
          id: `free-${line.id}-${promotion.id}`,
          name: `${fullName(line)} (FREE)`,
          price: 0,
          quantity,
          isFreeItem: true as const,
          originalProductId: line.id,
        }
      }),
    )
}

/** What the free products of a promotion would cost. */
export const giftsWorth = (cart: CartItem[], promotion: Promotion) =>
  buildFreeItems(cart, [promotion]).reduce(
    (sum, { variant_id, quantity }) =>
      sum + quantity * (cart.find((line) => line.variant_id === variant_id)?.price ?? 0),
    0,
  )

/** Whether a "buy one, get one" has nothing to give: none of its free products is in the cart. */
export const lacksGifts = (cart: CartItem[], promotion: Promotion): boolean =>
  promotion.type === 'bogo' && buildFreeItems(cart, [promotion]).length === 0

/** The offers that apply, given the ids that the cashier left selected. */
export function applySelectedOffers(
  offers: Pick<EligibleOffers, 'promotions' | 'campaigns'>,
  selectedPromotions: string[],
  selectedCampaigns: string[],
): { appliedPromotions: Promotion[]; appliedCampaigns: Campaign[] } {
  return {
    appliedPromotions: resolveOfferConflicts(
      offers.promotions.filter(({ id }) => selectedPromotions.includes(id)),
    ),
    appliedCampaigns: offers.campaigns.filter(({ id }) => selectedCampaigns.includes(id)),
  }
}

/** A campaign's estimated discount, for the budget check. */
export function estimateCampaignDiscount(
  campaign: Pick<Campaign, 'discount_type' | 'discount_value'>,
  subtotal: number,
): number {
  if (campaign.discount_type === 'fixed_amount') return campaign.discount_value ?? 0
  const percentage = campaign.discount_type === 'percentage' ? campaign.discount_value || 5 : 5
  return (subtotal * percentage) / 100
}
