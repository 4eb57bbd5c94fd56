/*
 * Turns a customer segment and an average purchase into concrete marketing offers. The table holds
 * a strategy for each segment, with money written as factors; `getSegmentStrategy` picks an entry,
 * or a general one for an unknown name, and multiplies those factors by the average. The same
 * types therefore describe two stages: in the tables `suggestedAmount` and `minimumPurchase` are
 * factors, in the result they are rounded amounts of money. Texts, day counts and percentages pass
 * through unchanged. Nothing is fetched or stored, so the result depends on the two arguments
 * alone.
 */
import { isRfmSegment, type RfmSegment } from '@/services/customers/rfm-segments'

/**
 * A new offer with money in it needs its own line in the return of `getSegmentStrategy`; otherwise
 * the rest pattern there lets it through with its factors unscaled.
 */
export interface SegmentOffers {
  /**
   * Has no minimum purchase, so it is scaled apart from the other three, by its amount.
   */
  giftCard: {
    /**
     * A factor in the tables and whole money in the result: 0.075 with an average of 200 gives 15.
     */
    suggestedAmount: number
    /**
     * Plain text, not used in the calculation. In the tables the factor is the middle of the range
     * named here, as 0.075 is for 5-10%, so change the two together.
     */
    calculationBasis: string
    /**
     * Counted in days and not scaled. No end date is worked out here; the number goes to the
     * caller as it stands.
     */
    expiryDays: number
    trigger: string
    /**
     * Repeats the strategy's `estimatedROI` in the tables, so an edit to one calls for the same
     * edit to the other.
     */
    expectedROI: string
  }
  /**
   * A `minimumPurchase` of null means that there is no minimum, which is kept apart from 0 and
   * survives the scaling. The condition is text, so the free or cheaper item it promises is not
   * calculated here.
   */
  bogo: { targetProducts: string; condition: string; minimumPurchase: number | null; durationDays: number }
  /**
   * `suggestedDiscount` is a range in words, such as 10-15%, so it can't be calculated with like
   * the `value` of `discount`.
   */
  bundle: { strategy: string; suggestedDiscount: string; minimumPurchase: number | null; focus: string }
  /**
   * `value` is a percentage, 7 for 7%, and does not change with the average purchase. With the
   * type `none` it is 0 and the minimum null, and `reason` tells why there is no discount. Where
   * `reason` names a range, the tables keep the value inside it, as 12 for 10-15%.
   */
  discount: { type: 'none' | 'percentage'; value: number; reason: string; minimumPurchase: number | null }
}

/**
 * Serves both as the shape of a table entry, with factors, and as that of the result, with
 * amounts. The compiler can't tell one from the other, so what `getSegmentStrategy` returns must
 * not be scaled a second time.
 */
export interface SegmentStrategy extends SegmentOffers {
  description: string
  estimatedROI: string
}

/** Amounts and minimums are multiples of the average purchase here. */
const STRATEGIES: Record<RfmSegment, SegmentStrategy> = {
  Champions: {
    description:
      'Your best customers - buy recently, frequently, and spend the most. Focus on rewards and exclusive perks.',
    estimatedROI: '3-5x',
    giftCard: {
      suggestedAmount: 0.075,
      calculationBasis: '5-10% of average purchase value',
      expiryDays: 90,
      trigger: 'After every 5th purchase or milestone',
      expectedROI: '3-5x',
    },
    bogo: {
      targetProducts: 'Premium items they frequently buy',
      condition: 'Buy 1 premium item, get 50% off second',
      minimumPurchase: 1.2,
      durationDays: 30,
    },
    bundle: {
      strategy: 'Cross-sell complementary products',
      suggestedDiscount: '10-15%',
      minimumPurchase: 1,
      focus: 'Increase basket size',
    },
    discount: {
      type: 'none',
      value: 0,
      reason: 'Champions already buy willingly. Use rewards instead of discounts.',
      minimumPurchase: null,
    },
  },
  'Loyal Customers': {
    description: 'Consistent high-value customers. Maintain relationship with appreciation rewards.',
    estimatedROI: '4-6x',
    giftCard: {
      suggestedAmount: 0.05,
      calculationBasis: '3-7% of average purchase value',
      expiryDays: 60,
      trigger: 'Birthday, anniversary, or after 10 purchases',
      expectedROI: '4-6x',
    },
    bogo: {
      targetProducts: 'Their most purchased category',
      condition: 'Buy 2, get 3rd free',
      minimumPurchase: 1.5,
      durationDays: 30,
    },
    bundle: {
      strategy: 'Upsell premium versions of what they buy',
      suggestedDiscount: '12-18%',
      minimumPurchase: 1.2,
      focus: 'Increase basket size',
    },
    discount: {
      type: 'percentage',
      value: 7,
      reason: 'Small appreciation discounts on special occasions only',
      minimumPurchase: 1,
    },
  },
  'Potential Loyalists': {
    description: 'Recent frequent buyers with moderate spend. Have potential to become loyal customers.',
    estimatedROI: '2-4x',
    giftCard: {
      suggestedAmount: 0.08,
      calculationBasis: '6-10% of average purchase value',
      expiryDays: 45,
      trigger: 'After 3rd purchase within 90 days',
      expectedROI: '2-4x',
    },
    bogo: {
      targetProducts: "Mid-tier products they've purchased",
      condition: 'Buy 1, get 1 at 30% off',
      minimumPurchase: 1.2,
      durationDays: 30,
    },
    bundle: {
      strategy: 'Introduce them to product variety',
      suggestedDiscount: '15-20%',
      minimumPurchase: 1.2,
      focus: 'Breadth over depth',
    },
    discount: {
      type: 'percentage',
      value: 12,
      reason: '10-15% on next purchase to encourage frequency',
      minimumPurchase: 1,
    },
  },
  'Recent Customers': {
    description: 'Just made first or second purchase. Critical conversion window to build habit.',
    estimatedROI: '1.5-3x',
    giftCard: {
      suggestedAmount: 0.05,
      calculationBasis: '4-6% of average purchase value',
      expiryDays: 30,
      trigger: '7 days after first purchase',
      expectedROI: '1.5-3x',
    },
    bogo: {
      targetProducts: 'Entry-level or best-sellers',
      condition: 'Buy 1, get 1 at 50% off on specific items',
      minimumPurchase: 0.7,
      durationDays: 21,
    },
    bundle: {
      strategy: 'Starter packs or discovery bundles',
      suggestedDiscount: '20-25%',
      minimumPurchase: 0.7,
      focus: 'Product education and habit building',
    },
    discount: {
      type: 'percentage',
      value: 17,
      reason: '15-20% "second purchase" discount within 14 days',
      minimumPurchase: 0.7,
    },
  },
  Promising: {
    description: 'Recent buyers with low frequency but good recency. Build purchase frequency.',
    estimatedROI: '2-3x',
    giftCard: {
      suggestedAmount: 0.065,
      calculationBasis: '5-8% of their last purchase',
      expiryDays: 30,
      trigger: '14 days after most recent purchase',
      expectedROI: '2-3x',
    },
    bogo: {
      targetProducts: 'Items similar to last purchase',
      condition: 'Buy 1, get 1 at 40% off',
      minimumPurchase: 0.8,
      durationDays: 30,
    },
    bundle: {
      strategy: '"Complete the set" bundles',
      suggestedDiscount: '18-22%',
      minimumPurchase: 1,
      focus: 'Frequency building',
    },
    discount: {
      type: 'percentage',
      value: 15,
      reason: '12-18% "come back soon" discount',
      minimumPurchase: 0.7,
    },
  },
  'Need Attention': {
    description: 'Below average on all dimensions. Slipping away and need re-engagement.',
    estimatedROI: '1.5-2.5x',
    giftCard: {
      suggestedAmount: 0.1,
      calculationBasis: '8-12% of average purchase value',
      expiryDays: 45,
      trigger: '30 days since last purchase',
      expectedROI: '1.5-2.5x',
    },
    bogo: {
      targetProducts: 'Best-sellers or new arrivals',
      condition: 'Buy 1, get 1 free (aggressive)',
      minimumPurchase: 1,
      durationDays: 45,
    },
    bundle: {
      strategy: 'Value-focused bundles',
      suggestedDiscount: '25-30%',
      minimumPurchase: 1,
      focus: 'Win them back with value',
    },
    discount: {
      type: 'percentage',
      value: 22,
      reason: '20-25% "we miss you" discount',
      minimumPurchase: 0.8,
    },
  },
  'About to Sleep': {
    description: "Haven't purchased recently but were decent customers. Critical intervention needed.",
    estimatedROI: '2-4x',
    giftCard: {
      suggestedAmount: 0.1,
      calculationBasis: '8-12% of average historical purchase',
      expiryDays: 60,
      trigger: '45-60 days since last purchase',
      expectedROI: '2-4x',
    },
    bogo: {
      targetProducts: 'Their historically favorite items',
      condition: 'Buy 1, get 1 free on select items',
      minimumPurchase: 0.7,
      durationDays: 45,
    },
    bundle: {
      strategy: '"Remember us?" bundles with their favorites',
      suggestedDiscount: '25-30%',
      minimumPurchase: 0.8,
      focus: 'Nostalgia + value',
    },
    discount: { type: 'percentage', value: 25, reason: '20-30% "comeback special"', minimumPurchase: 0.6 },
  },
  'At Risk': {
    description:
      "Were high-value customers but haven't purchased recently. CRITICAL SEGMENT - high stakes, high reward.",
    estimatedROI: '3-7x',
    giftCard: {
      suggestedAmount: 0.125,
      calculationBasis: '10-15% of historical average (generous)',
      expiryDays: 90,
      trigger: '60 days since last purchase',
      expectedROI: '3-7x',
    },
    bogo: {
      targetProducts: 'Premium items they used to buy',
      condition: 'Buy 1, get 1 free + exclusive perks',
      minimumPurchase: null,
      durationDays: 60,
    },
    bundle: {
      strategy: '"We value you" luxury bundles',
      suggestedDiscount: '30-35%',
      minimumPurchase: null,
      focus: 'Relationship restoration',
    },
    discount: {
      type: 'percentage',
      value: 30,
      reason: '25-35% personalized "we want you back" offer',
      minimumPurchase: null,
    },
  },
  'Cannot Lose Them': {
    description:
      'EMERGENCY - Previously your best customers, now on the verge of leaving. Maximum effort required.',
    estimatedROI: '2-10x',
    giftCard: {
      suggestedAmount: 0.175,
      calculationBasis: '15-20% of historical average (very generous)',
      expiryDays: 120,
      trigger: '90+ days since last purchase',
      expectedROI: '2-10x',
    },
    bogo: {
      targetProducts: 'All their past favorites',
      condition: 'Buy 1, get 2 free (extreme)',
      minimumPurchase: null,
      durationDays: 90,
    },
    bundle: {
      strategy: '"Exclusive VIP bundle just for you"',
      suggestedDiscount: '35-40%',
      minimumPurchase: null,
      focus: 'Whatever it takes - save high-CLV customer',
    },
    discount: {
      type: 'percentage',
      value: 35,
      reason: '30-40% + personal outreach from store owner/manager',
      minimumPurchase: null,
    },
  },
  Hibernating: {
    description: 'Spent money before but long inactive. Last chance reactivation attempt.',
    estimatedROI: '1-2x',
    giftCard: {
      suggestedAmount: 0.15,
      calculationBasis: '12-18% of average purchase value',
      expiryDays: 60,
      trigger: '120+ days since last purchase',
      expectedROI: '1-2x',
    },
    bogo: {
      targetProducts: 'New arrivals or trending items',
      condition: 'Buy 1, get 1 at 50% off',
      minimumPurchase: 0.7,
      durationDays: 60,
    },
    bundle: {
      strategy: '"What\'s new" discovery bundles',
      suggestedDiscount: '30-35%',
      minimumPurchase: 0.8,
      focus: 'Reintroduction to store',
    },
    discount: {
      type: 'percentage',
      value: 27,
      reason: '25-30% + "see what\'s new" messaging',
      minimumPurchase: 0.7,
    },
  },
  Lost: {
    description: 'Minimal engagement, minimal value. Low priority - consider cost/benefit of outreach.',
    estimatedROI: '0.5-1.5x',
    giftCard: {
      suggestedAmount: 0.07,
      calculationBasis: '5-9% of average purchase value (minimal investment)',
      expiryDays: 90,
      trigger: '180+ days since last purchase',
      expectedROI: '0.5-1.5x',
    },
    bogo: {
      targetProducts: 'Loss-leaders or clearance items',
      condition: 'Buy 1, get 1 free',
      minimumPurchase: null,
      durationDays: 90,
    },
    bundle: {
      strategy: 'Clearance bundles',
      suggestedDiscount: '35-40%',
      minimumPurchase: null,
      focus: 'Inventory clearance',
    },
    discount: {
      type: 'percentage',
      value: 35,
      reason: '30-40% or consider excluding from campaigns (cost savings)',
      minimumPurchase: null,
    },
  },
}

/**
 * Used for a name that isn't a segment, so that a caller still gets offers to show. Its money is
 * in factors too: an average of 200 gives a gift card of 12, minimums of 200 for `bogo` and
 * `bundle`, and 140 for the discount.
 */
const GENERAL: SegmentStrategy = {
  description: 'General recommendations',
  estimatedROI: '1-3x',
  giftCard: {
    suggestedAmount: 0.06,
    calculationBasis: '5-7% of average purchase value',
    expiryDays: 60,
    trigger: 'Based on purchase behavior',
    expectedROI: '1-3x',
  },
  bogo: {
    targetProducts: 'Popular items',
    condition: 'Buy 1, get 1 at 30% off',
    minimumPurchase: 1,
    durationDays: 30,
  },
  bundle: {
    strategy: 'General value bundles',
    suggestedDiscount: '15-20%',
    minimumPurchase: 1,
    focus: 'Drive engagement',
  },
  discount: { type: 'percentage', value: 15, reason: 'General engagement discount', minimumPurchase: 0.7 },
}

/**
 * Amounts are rounded to whole units of whatever currency `averagePurchase` is in. For Champions
 * with an average of 100, the gift card is 7.5 and rounds to 8, `bogo` asks for at least 120 and
 * `bundle` for 100, and the discount keeps its null. A small average can round an amount away: 5
 * gives 0.375 and so a gift card of 0. An average of 0 makes the amounts 0, and NaN comes out as
 * NaN.
 */
export function getSegmentStrategy(segment: string, averagePurchase: number): SegmentStrategy {
  // The check comes before the lookup because a plain object also answers to inherited names:
  // `STRATEGIES['constructor']` would be a function, so falling back on a missing value would not
  // catch it. What is left in `texts` is the description and `estimatedROI`, neither of which has
  // a factor to scale.
  const { giftCard, bogo, bundle, discount, ...texts } = isRfmSegment(segment) ? STRATEGIES[segment] : GENERAL
  // Without `toPrecision`, a product that is exactly a half can fall just short of it and round down.
  const scale = (factor: number) => Math.round(Number((factor * averagePurchase).toPrecision(15)))
  // Null has to be tested first, since multiplying it would give 0 and turn no minimum into a
  // minimum of zero. The type parameter keeps the other fields of an offer, so one helper serves
  // all three.
  const withMinimum = <Offer extends { minimumPurchase: number | null }>(offer: Offer) => ({
    ...offer,
    minimumPurchase: offer.minimumPurchase === null ? null : scale(offer.minimumPurchase),
  })
  // Builds new objects for the offers as well, so a caller may change the result without touching
  // the shared tables.
  return {
    ...texts,
    giftCard: { ...giftCard, suggestedAmount: scale(giftCard.suggestedAmount) },
    bogo: withMinimum(bogo),
    bundle: withMinimum(bundle),
    discount: withMinimum(discount),
  }
}
