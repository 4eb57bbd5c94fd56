/*
 * Turns a store's trading facts into a credit-style score with an explanation. Four weighted
 * dimensions hold measures, each of which derives a value from the facts or declines for lack of
 * data. `scoreHealth` has `rate` place each value between a poor and a good bound, averages the
 * ratings within a dimension, then weighs the dimensions that have any. The same ratings supply
 * the factors and tips, so text and score can't disagree. Nothing here reads the database or keeps
 * state.
 */
import { SCORE_MIN, SCORE_SPAN, scoreBandKey } from '../../../src/services/business-health/score-bands.ts'

/** The last 90 days of trade (`app.trading_facts`), and the stock as it is now. */
export interface HealthFacts {
  /** Since the first sale. */
  tradingDays: number
  sales: number
  /** Of the last 30 days, and of the 30 before them. */
  recentRevenue: number
  /**
   * At zero there is nothing to compare with, and the revenue measure is left out.
   */
  earlierRevenue: number
  /**
   * Must be counted over the same weeks as `WEEKS_IN_WINDOW`, which caps its divisor.
   */
  activeWeeks: number
  customers: number
  repeatCustomers: number
  /** Net of tax, of the in-store sales whose cost is known. */
  costedRevenue: number
  /**
   * Must cover the same sales as `costedRevenue`, since the margin is the difference of the two.
   */
  cost: number
  returns: number
  orders: number
  cancelledOrders: number
  shippedOrders: number
  /**
   * An average, ignored below five shipped orders.
   */
  daysToShip: number
  reviews: number
  /**
   * Out of five, ignored below three reviews.
   */
  rating: number
  items: number
  itemsInStock: number
}

/**
 * One row of a dimension: how to derive a value, how to grade it and what to tell the merchant.
 */
interface Measure {
  label: string
  /** Null while there is too little data. */
  value(facts: HealthFacts): number | null
  /**
   * Appended directly to the rounded value, so a unit that needs a space brings its own.
   */
  unit: string
  /** The values that score 0 and 100; those between score in proportion. */
  range: [poor: number, good: number]
  /**
   * Shown as a tip when the rating is good.
   */
  helping: string
  /**
   * Shown for any rating that isn't good, whether middling or bad.
   */
  improve: string
}

/**
 * Thirteen weeks are 91 days, enough to hold the 90-day window.
 */
const WEEKS_IN_WINDOW = 13
const GOOD_FROM = 70
const BAD_BELOW = 35

/**
 * Null when the whole is under `leastWhole`, which keeps tiny samples from swinging the score and,
 * with the default of 1, rules out division by zero. The result may be negative or exceed 100;
 * `rate` caps the score.
 */
const percent = (part: number, whole: number, leastWhole = 1) =>
  whole >= leastWhole ? (part / whole) * 100 : null

/**
 * The weights add up to 100, but the formula doesn't depend on it: it divides by the total of the
 * dimensions that count.
 */
const DIMENSIONS: { key: string; label: string; weight: number; measures: Measure[] }[] = [
  {
    key: 'commercial',
    label: 'Commercial performance',
    weight: 35,
    measures: [
      {
        label: 'Sales in the last 90 days',
        value: (f) => f.sales,
        unit: '',
        range: [0, 90],
        helping: 'You make sales at a healthy pace.',
        improve: 'Sales are few. A promotion or another sales channel can bring more.',
      },
      {
        label: 'Revenue of the last 30 days against the 30 before',
        // Before day 60 the earlier 30 days would be partly empty and flatter the store. A fall
        // from 100 to 90 is -10%, which scores 30 / 55, about 55.
        value: (f) =>
          f.tradingDays >= 60 ? percent(f.recentRevenue - f.earlierRevenue, f.earlierRevenue) : null,
        unit: '%',
        range: [-40, 15],
        helping: 'Revenue is holding up against the month before.',
        improve: 'Revenue is down on the month before. See which products have slowed.',
      },
      {
        label: 'Gross margin in store',
        value: (f) => percent(f.costedRevenue - f.cost, f.costedRevenue),
        unit: '%',
        range: [0, 40],
        helping: 'Your prices leave a sound margin over cost.',
        improve: 'Margins are thin. Review prices, discounts and cost prices.',
      },
    ],
  },
  {
    key: 'operational',
    label: 'Operational trust',
    weight: 30,
    measures: [
      {
        label: 'Sales that led to a return',
        // A lower value is better, so the range runs downwards: 2 returns on 25 sales are 8%, and
        // (8 - 15) / (2 - 15) gives about 54.
        value: (f) => percent(f.returns, f.sales, 10),
        unit: '%',
        range: [15, 2],
        helping: 'Few purchases are returned.',
        improve: 'Returns are frequent. Look at the reasons that customers give.',
      },
      {
        label: 'Online orders cancelled',
        value: (f) => percent(f.cancelledOrders, f.orders, 5),
        unit: '%',
        range: [20, 2],
        helping: 'Online orders are rarely cancelled.',
        improve: 'Many online orders are cancelled. Keep stock and delivery times accurate.',
      },
      {
        label: 'Average days to ship an order',
        value: (f) => (f.shippedOrders >= 5 ? f.daysToShip : null),
        unit: '',
        range: [7, 1],
        helping: 'Orders ship quickly.',
        improve: 'Orders are slow to ship. Aim for the next day.',
      },
    ],
  },
  {
    key: 'customer',
    label: 'Customer & demand',
    weight: 20,
    measures: [
      {
        label: 'Customers who bought more than once',
        value: (f) => percent(f.repeatCustomers, f.customers, 5),
        unit: '%',
        range: [0, 40],
        helping: 'A healthy share of customers comes back.',
        improve: 'Few customers buy twice. Follow up after a first purchase.',
      },
      {
        label: 'Average review',
        value: (f) => (f.reviews >= 3 ? f.rating : null),
        unit: ' of 5',
        range: [2.5, 4.7],
        helping: 'Customers rate your products well.',
        improve: 'Reviews are mixed. Start with the lowest-rated products.',
      },
    ],
  },
  {
    key: 'stability',
    label: 'Stability & standing',
    weight: 15,
    measures: [
      {
        label: 'Days since the first sale',
        // Has a value for every store, so this dimension always counts and the total weight in
        // `scoreHealth` can't be zero.
        value: (f) => f.tradingDays,
        unit: '',
        range: [0, 365],
        helping: 'You have a long trading history.',
        improve: 'Your trading history is still short. It counts for more with every month.',
      },
      {
        label: 'Recent weeks with a sale',
        // A young store is measured against its own weeks: on day 24 that is floor(24 / 7) + 1 =
        // 4, so 3 active weeks are 75%. The least of 4 leaves the measure out until day 21, and
        // from day 84 the divisor stays at 13.
        value: (f) => percent(f.activeWeeks, Math.min(Math.floor(f.tradingDays / 7) + 1, WEEKS_IN_WINDOW), 4),
        unit: '%',
        range: [25, 100],
        helping: 'You trade steadily from week to week.',
        improve: 'Some weeks pass without a sale. Steady trade lifts the score.',
      },
      {
        label: 'Active items in stock',
        value: (f) => percent(f.itemsInStock, f.items),
        unit: '%',
        range: [50, 95],
        helping: 'Your catalog is well stocked.',
        improve: 'Many items are out of stock. Restock them or take them off sale.',
      },
    ],
  },
]

/**
 * For display only; scores are compared and averaged unrounded.
 */
const toOneDecimal = (value: number) => Math.round(value * 10) / 10

/**
 * Answers with a list of one rating, or an empty one without a value, so that `flatMap` drops
 * measures that don't apply.
 */
function rate(measure: Measure, facts: HealthFacts) {
  const value = measure.value(facts)
  if (value === null) return []
  const [poor, good] = measure.range
  // Works for ranges in either direction, since both differences change sign together. The bounds
  // of a range must differ.
  const score = Math.min(Math.max((value - poor) / (good - poor), 0), 1) * 100
  const kind = score >= GOOD_FROM ? 'good' : score < BAD_BELOW ? 'bad' : 'improve'
  return [{ measure, score, kind, text: `${measure.label}: ${toOneDecimal(value)}${measure.unit}` }]
}

/**
 * Both conditions of a level must hold: 400 days with 40 sales is 'established'. Sales are those
 * of the window, so a store can fall back a level.
 */
function confidenceOf({ tradingDays, sales }: HealthFacts) {
  if (tradingDays >= 365 && sales >= 90) return 'mature'
  return tradingDays >= 60 && sales >= 30 ? 'established' : 'establishing'
}

/** The README of this folder explains the formula. */
export function scoreHealth(facts: HealthFacts) {
  const ratedDimensions = DIMENSIONS.map(({ measures, ...dimension }) => {
    const ratings = measures.flatMap((measure) => rate(measure, facts))
    // Without ratings the sum stays 0 and nothing is divided; `applicable` tells that apart from a
    // real score of 0.
    const mean = ratings.reduce((sum, { score }) => sum + score / ratings.length, 0)
    return { ...dimension, ratings, mean, applicable: ratings.length > 0 }
  })
  const countedDimensions = ratedDimensions.filter(({ applicable }) => applicable)
  const totalWeight = countedDimensions.reduce((sum, { weight }) => sum + weight, 0)
  // Leaving out a dimension shares its weight in proportion: with only 35 and 15 left, they count
  // for 70% and 30%.
  const overall = countedDimensions.reduce((sum, { mean, weight }) => sum + mean * weight, 0) / totalWeight
  const score = Math.round(SCORE_MIN + (overall / 100) * SCORE_SPAN)
  // `flatMap` makes a new list, so sorting it leaves the factors in their declared order. Helping
  // tips run from the best rating down; the others are reversed to put the worst first.
  const bestFirst = ratedDimensions.flatMap(({ ratings }) => ratings).sort((a, b) => b.score - a.score)
  return {
    score,
    band: scoreBandKey(score),
    details: {
      confidence: confidenceOf(facts),
      dimensions: ratedDimensions.map(({ key, label, weight, applicable, mean, ratings }) => ({
        key,
        label,
        weight: applicable ? Math.round((weight / totalWeight) * 100) : 0,
        score: applicable ? toOneDecimal(mean) : null,
        applicable,
        factors: ratings.map(({ kind, text }) => ({ kind, text })),
      })),
      tips: {
        helping: bestFirst.filter(({ kind }) => kind === 'good').map(({ measure }) => measure.helping),
        improve: bestFirst
          .filter(({ kind }) => kind !== 'good')
          .map(({ measure }) => measure.improve)
          .reverse(),
      },
    },
  }
}
