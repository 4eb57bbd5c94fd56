/**
 * Supplies a made-up business's health score and the conversions around it. Each dimension has a
 * sub-score from 0 to 100 and a weight; their weighted average is mapped onto the scale from 300
 * to 850. A second conversion turns a score back into a percentage for placing it along a track.
 */
export const HEALTH_SCALE_LOW = 300
export const HEALTH_SCALE_HIGH = 850
const SPAN = HEALTH_SCALE_HIGH - HEALTH_SCALE_LOW

/** `weight` is in percent of the overall score, `sub` from 0 to 100. */
export const EXAMPLE_HEALTH_DIMENSIONS = [
  {
    key: 'commercial',
    label: 'Commercial performance',
    weight: 35,
    sub: 82,
    what: 'Whether the business sells, and makes money doing it.',
    helping: 'Revenue after refunds is up on the last quarter, and order value is holding.',
    improve: 'Cost prices are missing on part of the catalog.',
  },
  {
    key: 'operational',
    label: 'Operational trust',
    weight: 30,
    sub: 74,
    what: 'How smoothly it runs: returns, fulfillment, cancellations and shipping times.',
    helping: 'Returns are open to shoppers, and rarely needed.',
    improve: 'Orders are slow to ship, and few payment methods are live.',
  },
  {
    key: 'customer',
    label: 'Customer & demand',
    weight: 20,
    sub: 72,
    what: 'Whether repeat, converting demand stands behind the revenue.',
    helping: 'A healthy share of customers comes back for a second order.',
    improve: 'Too many shoppers stop at the cart.',
  },
  {
    key: 'stability',
    label: 'Stability & standing',
    weight: 15,
    sub: 79,
    what: 'Whether the business is likely to still be there next year.',
    helping: 'A steady trading history, with a live catalog that is in stock.',
    improve: 'Some listings have been out of stock long enough to look inactive.',
  },
]

export type HealthDimension = (typeof EXAMPLE_HEALTH_DIMENSIONS)[number]

/**
 * Linear: 0 gives 300, 100 gives 850, and 50 gives 575. Input outside 0 to 100 is not clamped.
 */
export const subScoreToHealthScore = (sub: number) => Math.round(HEALTH_SCALE_LOW + (sub * SPAN) / 100)

/**
 * Not rounded, so a score of 724 gives about 77.09.
 */
export const healthScoreToTrackPercent = (score: number) => ((score - HEALTH_SCALE_LOW) / SPAN) * 100

/**
 * Dividing by 100 is right only while the weights add up to 100, as 35, 30, 20 and 15 do. The sum
 * is 7715, the average 77.15, and the score 724.
 */
export const EXAMPLE_HEALTH_SCORE = subScoreToHealthScore(
  EXAMPLE_HEALTH_DIMENSIONS.reduce((sum, { sub, weight }) => sum + sub * weight, 0) / 100,
)
