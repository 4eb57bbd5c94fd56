/** In the order of every table, count and list by segment. */
export const RFM_SEGMENT_NAMES = [
  'Champions',
  'Loyal Customers',
  'Potential Loyalists',
  'Recent Customers',
  'Promising',
  'Need Attention',
  'About to Sleep',
  'At Risk',
  'Cannot Lose Them',
  'Hibernating',
  'Lost',
] as const

/**
 * Derived from the list, so a name added there must also get an entry in each `Record` keyed by
 * this type before the code compiles.
 */
export type RfmSegment = (typeof RFM_SEGMENT_NAMES)[number]

/**
 * Compares exactly, so `lost` in lower case fails, as does a value that is not a string. A name
 * that passes can index the tables keyed by segment.
 */
export const isRfmSegment = (name: unknown): name is RfmSegment =>
  RFM_SEGMENT_NAMES.some((one) => one === name)

const ACTIONS: Record<RfmSegment, string[]> = {
  Champions: [
    'Reward with exclusive perks and early access',
    'Ask for reviews and referrals',
    'Involve in beta testing new products',
  ],
  'Loyal Customers': [
    'Upsell higher value products',
    'Offer loyalty rewards',
    'Keep them engaged with personalized offers',
  ],
  'Potential Loyalists': [
    'Offer membership or loyalty programs',
    'Recommend related products',
    'Engage with targeted campaigns',
  ],
  'Recent Customers': [
    'Provide onboarding support',
    'Encourage second purchase with discounts',
    'Build brand awareness',
  ],
  Promising: ['Create brand awareness', 'Offer free trials or samples', 'Nurture with educational content'],
  'Need Attention': [
    'Reactivate with limited time offers',
    'Share product updates',
    'Conduct feedback surveys',
  ],
  'About to Sleep': [
    'Send win-back campaigns',
    'Offer personalized recommendations',
    'Provide special comeback discounts',
  ],
  'At Risk': [
    'Send personalized reactivation emails',
    'Offer significant discounts',
    'Identify reasons for decline',
  ],
  'Cannot Lose Them': [
    'Win them back with VIP treatment',
    'Provide dedicated support',
    'Offer best deals and exclusive access',
  ],
  Hibernating: ['Recreate brand value', 'Send reminder campaigns', 'Offer deep discounts to reactivate'],
  Lost: ['Revive with surveys', 'Aggressive win-back campaigns', 'Consider excluding from regular campaigns'],
}

/**
 * Takes any string and gives an empty list for an unknown one, so callers need no check. For a
 * known segment it returns the array in `ACTIONS` itself, not a copy: sorting it or pushing to it
 * would change the actions for later callers.
 */
export const getRfmSegmentActions = (segment: string) => (isRfmSegment(segment) ? ACTIONS[segment] : [])
