/*
 * Pins down the arithmetic of the analytics summary and the short duration format, mainly at the
 * edges: missing days, inconsistent counters, empty periods and zero durations.
 */
import { expect, test } from 'vitest'
import { formatSessionDuration } from './analytics-formats'
import { safeRatio, summarizeAnalytics } from './analytics-summary'

/**
 * Crosses the end of February in a year without a leap day. The ends lie 2 days apart, yet the
 * summary must list 3 days, as both are included.
 */
const period = { from: '2025-02-28', to: '2025-03-02' }

test('days without a row are zeros, and no rate passes 100% or falls below 0', () => {
  // The counters contradict each other on purpose. With 4 ordering sessions out of 3, conversion
  // is capped at 1; with 2 carts and 4 orders, cart abandonment stops at 0 instead of going
  // negative. Checkout abandonment is (8 - 4) / 8 = 0.5, and 125,400 ms over one session round to
  // 125 seconds.
  const totals = {
    sessions: 3,
    sessions_with_view: 1,
    sessions_with_cart: 2,
    sessions_with_checkout: 8,
    sessions_with_order: 4,
    orders: 3,
    revenue: 100,
    refunds: 0.1,
    total_session_ms: 125_400,
    sessions_with_duration: 1,
  }
  const days = [{ day: '2025-03-01', sessions: 3, pageviews: 0, orders: 3, revenue: 100 }]
  expect(summarizeAnalytics({ totals, days, ranked: [] }, period)).toMatchObject({
    periodDays: 2,
    daily: [{ day: '2025-02-28', orders: 0 }, { orders: 3 }, { day: '2025-03-02', orders: 0 }],
    conversionRate: 1,
    cartAbandonmentRate: 0,
    checkoutAbandonmentRate: 0.5,
    funnel: [{ rateFromPrev: 0.3333 }, { rateFromPrev: 1 }, { rateFromPrev: 1 }, { rateFromPrev: 0.5 }],
    netRevenue: 99.9,
    avgOrderValue: 33.33,
    avgSessionDurationSec: 125,
  })
})

test('a period without rows divides nothing by zero', () => {
  const summary = summarizeAnalytics({ totals: null, days: [], ranked: [] }, period)
  // Looks at the top-level figures; values nested in the funnel or the daily list are not reached
  // by this filter.
  expect(Object.values(summary).filter(Number.isNaN)).toEqual([])
  expect(safeRatio(5, 0)).toBe(0)
})

test('a product that was sold but never seen is not among the most viewed', () => {
  // The dimension and rankedBy must match what topProducts selects. Otherwise both rows would be
  // dropped for that reason, and the zero views would not be tested.
  const row = {
    dimension: 'product',
    rankedBy: 'events',
    label: '',
    sessions: 0,
    pageviews: 0,
    orders: 1,
    revenue: 9,
  }
  const ranked = [
    { ...row, key: 'seen', events: 2 },
    { ...row, key: 'sold', events: 0 },
  ]
  expect(summarizeAnalytics({ totals: null, days: [], ranked }, period).topProducts).toEqual([ranked[0]])
})

test('durations and days are written short', () => {
  expect([0, 45, 60, 125].map(formatSessionDuration)).toEqual(['—', '45s', '1m 0s', '2m 5s'])
})
