/*
 * Translates between the till's cart and offers and the backend's totals calculation.
 * `buildTotalsInput` shapes the request, in which offers travel as ids, and `toCheckoutTotals`
 * turns the answer into `CheckoutTotals`, joining those ids to the full offer objects again. Both
 * therefore need the same `ChosenOffers`. No sums are done here and no state is kept: each amount
 * comes from the answer.
 */
import type { Json } from '@/foundation/backend/database'
import type { CartItem } from '@/services/checkout/cart'
import type { GiftCardAutomationRule } from '@/services/checkout/offers'
import type { Campaign } from '@/services/marketing/campaigns-service'
import type { GiftCard } from '@/services/marketing/gift-cards-service'
import { toPromotionCart } from '@/services/marketing/promotion-rules'
import type { Promotion } from '@/services/marketing/promotions-service'

/** The sale's totals, as computed by the backend. */
export interface CheckoutTotals {
  subtotal: number
  subtotalBeforeTax: number
  tax: number
  /** In percent; null where the goods have different rates. */
  taxRate: number | null
  pricesIncludeTax: boolean
  promotionDiscount: number
  campaignDiscount: number
  automationDiscount: number
  /** The part of the gift card's balance that is used. */
  giftCardDiscount: number
  beforeGift: number
  /** The amount to pay. */
  total: number
  /** Null until the backend has judged a chosen card. */
  giftCardValid: boolean | null
  /**
   * Null whenever the answer gives no reason.
   */
  giftCardReason: string | null
  /**
   * Pairs each discount with the whole offer, so that a reader has its name as well as the id that
   * the sale's payment details keep.
   */
  promotionDiscounts: { promotion: Promotion; discount: number }[]
  campaignDiscounts: { campaign: Campaign; discount: number }[]
  /** Lines whose price has changed since they were put into the cart, by variant. */
  newPrices: Record<string, number>
}

/**
 * `taxRate` is 0 here because null would mean goods with different rates, and `giftCardValid` is
 * null because no card has been judged. It is one shared object, so its lists and `newPrices` must
 * not be changed in place.
 */
export const EMPTY_CHECKOUT_TOTALS: CheckoutTotals = {
  subtotal: 0,
  subtotalBeforeTax: 0,
  tax: 0,
  taxRate: 0,
  pricesIncludeTax: false,
  promotionDiscount: 0,
  campaignDiscount: 0,
  automationDiscount: 0,
  giftCardDiscount: 0,
  beforeGift: 0,
  total: 0,
  giftCardValid: null,
  giftCardReason: null,
  promotionDiscounts: [],
  campaignDiscounts: [],
  newPrices: {},
}

/** The cashier's selection of offers. */
export interface ChosenOffers {
  appliedPromotions: Promotion[]
  appliedCampaigns: Campaign[]
  automationRule: GiftCardAutomationRule | null
  giftCard: GiftCard | null
}

/** A tax that the automatic tax service worked out. */
export interface AutomaticTax {
  tax_amount: number
  /**
   * Passed on as it came, both to the backend's calculation and to the sale's payment details.
   */
  breakdown: Json | null
  tax_source: 'automatic'
}

/** The name of a tax with its rate, if it has one. */
export const taxLabel = (name: string, rate: number | null) => (rate === null ? name : `${name} (${rate}%)`)

/**
 * The cart goes in twice: as plain lines in `items`, and in the form that `toPromotionCart` makes
 * for the promotion rules. A missing automation rule, or a reward that isn't numeric, is sent as a
 * reward of 0.
 */
export function buildTotalsInput(
  checkoutKey: string,
  cart: CartItem[],
  offers: ChosenOffers,
  storeCountry: string | null,
  automaticTax: AutomaticTax | null,
) {
  // Without an automatic tax, the spread at the end adds neither tax key, so the backend can tell
  // "no quote" from a quote of 0, which is sent as 0.
  return {
    checkout_key: checkoutKey,
    items: cart.map((line) => ({
      id: line.id,
      variant_id: line.variant_id,
      category_id: line.category_id,
      price: line.price,
      quantity: line.quantity,
    })),
    promotion_ids: offers.appliedPromotions.map(({ id }) => id),
    campaign_ids: offers.appliedCampaigns.map(({ id }) => id),
    channel: 'pos',
    automation_rule_id: offers.automationRule?.id ?? null,
    automation_reward: Number(offers.automationRule?.reward) || 0,
    gift_card_id: offers.giftCard?.id ?? null,
    gift_card_code: offers.giftCard?.code ?? null,
    cart: toPromotionCart(cart),
    verified_country_name: storeCountry,
    ...(automaticTax && {
      avalara_tax_amount: automaticTax.tax_amount,
      avalara_tax_breakdown: automaticTax.breakdown,
    }),
  }
}

/** The backend's response, whose amounts may be numbers or numeric strings. */
export interface TotalsAnswer {
  /**
   * The types say number, but strings occur too, so read the amounts through `amount` before
   * calculating with them.
   */
  subtotal: number
  subtotal_before_tax: number
  tax: number
  tax_rate: number | null
  prices_include_tax: boolean
  promotion_discount: number
  campaign_discount: number
  automation_discount: number
  gift_card_discount: number
  before_gift: number
  total: number
  gift_card_valid: boolean | null
  gift_card_reason: string | null
  promotion_discounts: { promotion_id: string; discount: number }[]
  campaign_discounts: { campaign_id: string; discount: number }[]
  new_prices: Record<string, number>
}

/**
 * "12.50" becomes 12.5; undefined, null and text that isn't a number become 0.
 */
const amount = (value: unknown) => Number(value) || 0

/**
 * A discount whose offer isn't among `offers` is dropped from the list: with only promotion A
 * chosen, discounts for A and B leave one entry. The summed `promotionDiscount` and
 * `campaignDiscount` are read separately and stay as the backend gave them.
 */
export function toCheckoutTotals(
  answer: Partial<TotalsAnswer>,
  offers: Pick<ChosenOffers, 'appliedPromotions' | 'appliedCampaigns'>,
): CheckoutTotals {
  // `taxRate` is tested for null first, since `amount` would turn null into 0 and lose the meaning
  // of mixed rates. A rate that is absent altogether does become 0.
  return {
    subtotal: amount(answer.subtotal),
    subtotalBeforeTax: amount(answer.subtotal_before_tax),
    tax: amount(answer.tax),
    taxRate: answer.tax_rate === null ? null : amount(answer.tax_rate),
    pricesIncludeTax: Boolean(answer.prices_include_tax),
    promotionDiscount: amount(answer.promotion_discount),
    campaignDiscount: amount(answer.campaign_discount),
    automationDiscount: amount(answer.automation_discount),
    giftCardDiscount: amount(answer.gift_card_discount),
    beforeGift: amount(answer.before_gift),
    total: amount(answer.total),
    giftCardValid: answer.gift_card_valid ?? null,
    giftCardReason: answer.gift_card_reason ?? null,
    promotionDiscounts: (answer.promotion_discounts ?? []).flatMap(({ promotion_id, discount }) =>
      offers.appliedPromotions
        .filter(({ id }) => id === promotion_id)
        .map((promotion) => ({ promotion, discount: amount(discount) })),
    ),
    campaignDiscounts: (answer.campaign_discounts ?? []).flatMap(({ campaign_id, discount }) =>
      offers.appliedCampaigns
        .filter(({ id }) => id === campaign_id)
        .map((campaign) => ({ campaign, discount: amount(discount) })),
    ),
    newPrices: answer.new_prices ?? {},
  }
}
