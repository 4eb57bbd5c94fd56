/*
 * Turns the raw sums of the get_store_analytics function into the figures an analytics page can
 * show. Counters become totals, rates and averages, sparse day rows become a gapless series, and
 * one mixed list of ranked rows is split into a list for each topic. Missing counters and zero
 * denominators both come out as 0, so an empty period gives a complete summary without NaN. The
 * functions are pure and share no state.
 */
import type { Database } from '@/foundation/backend/database'
import { DAY_MS } from '@/foundation/locale/durations'
import { roundToCents } from '@/foundation/money/money'

type AnalyticsSums = Database['public']['Functions']['get_store_analytics']['Returns']
type AnalyticsDayPoint = AnalyticsSums['days'][number]
export type AnalyticsDimensionRow = AnalyticsSums['ranked'][number]
export type StoreAnalyticsSummary = ReturnType<typeof summarizeAnalytics>

/** YYYY-MM-DD, both included. */
export interface AnalyticsPeriod {
  from: string
  to: string
}

const quotient = (numerator: number, denominator: number) => (denominator ? numerator / denominator : 0)

/**
 * Rounds to four decimals, which leaves one decimal once shown as a percentage: 1 / 3 gives
 * 0.3333, or 33.3%.
 */
export const safeRatio = (numerator: number, denominator: number) =>
  Number(quotient(numerator, denominator).toFixed(4))

/**
 * The part can exceed the whole, since the counters are taken separately: 4 ordering sessions out
 * of 3 would give 1.3333, but are cut to 3 / 3 = 1. A whole of 0 gives 0.
 */
const cappedRatio = (part: number, whole: number) => safeRatio(Math.min(part, whole), whole)

function fillAnalyticsDays(
  rows: AnalyticsDayPoint[],
  firstDay: string,
  periodDays: number,
): AnalyticsDayPoint[] {
  // Indexed by date so that gaps can be filled below. If a day occurred twice, its last row would
  // win.
  const byDay = new Map(rows.map((row) => [row.day, row]))
  // One more entry than periodDays, because both ends count: from 28 February to 2 March 2025 is a
  // distance of 2 and a list of 3.
  return Array.from({ length: periodDays + 1 }, (_, index) => {
    // A date without a time is parsed as UTC and toISOString writes UTC, so the user's time zone
    // cannot shift the day.
    const day = new Date(Date.parse(firstDay) + index * DAY_MS).toISOString().slice(0, 10)
    return byDay.get(day) ?? { day, sessions: 0, pageviews: 0, orders: 0, revenue: 0 }
  })
}

export function summarizeAnalytics({ totals, days, ranked }: AnalyticsSums, { from, to }: AnalyticsPeriod) {
  // Covers both a period without totals and a single counter missing from them.
  const total = (counter: string) => totals?.[counter] ?? 0
  // The ranked list mixes dimensions, and one dimension may be ranked by several counters, so both
  // must match. The rows keep the order in which they arrived.
  const top = (dimension: string, counter = 'sessions') =>
    ranked.filter((row) => row.dimension === dimension && row.rankedBy === counter)

  // The distance between the two dates, thus 0 for a single day. A period whose end lies before
  // its start is also held at 0, which leaves the first day alone in the daily list.
  const periodDays = Math.max(0, Math.round((Date.parse(to) - Date.parse(from)) / DAY_MS))
  const sessions = total('sessions')
  const revenue = total('revenue')
  const viewSessions = total('sessions_with_view')
  const cartSessions = total('sessions_with_cart')
  const checkedOut = total('sessions_with_checkout')
  const orderSessions = total('sessions_with_order')
  // The share of begun sessions that did not end in an order. More orders than begun sessions
  // count as no abandonment: 2 carts and 4 orders give 0, not -1.
  const abandonment = (begun: number) => safeRatio(Math.max(0, begun - orderSessions), begun)

  return {
    periodDays,
    daily: fillAnalyticsDays(days, from, periodDays),
    sessions,
    visitors: total('visitors'),
    newVisitors: total('new_visitors'),
    returningVisitors: total('returning_visitors'),
    pageviews: total('pageviews'),
    orders: total('orders'),
    units: total('units'),
    revenue,
    refunds: total('refunds'),
    netRevenue: roundToCents(revenue - total('refunds')),
    bounceRate: safeRatio(total('bounced_sessions'), sessions),
    conversionRate: cappedRatio(orderSessions, sessions),
    revenuePerVisitor: roundToCents(quotient(revenue, sessions)),
    avgOrderValue: roundToCents(quotient(revenue, total('orders'))),
    pagesPerSession: Number(quotient(total('pageviews'), sessions).toFixed(2)),
    viewToCartRate: safeRatio(cartSessions, viewSessions),
    avgSessionDurationSec: Math.round(
      quotient(total('total_session_ms'), total('sessions_with_duration')) / 1000,
    ),
    funnel: [
      { step: 'Viewed product', sessions: viewSessions, rateFromPrev: cappedRatio(viewSessions, sessions) },
      {
        step: 'Added to cart',
        sessions: cartSessions,
        rateFromPrev: cappedRatio(cartSessions, viewSessions),
      },
      { step: 'Reached checkout', sessions: checkedOut, rateFromPrev: cappedRatio(checkedOut, cartSessions) },
      { step: 'Purchased', sessions: orderSessions, rateFromPrev: cappedRatio(orderSessions, checkedOut) },
    ],
    cartAbandonmentRate: abandonment(cartSessions),
    checkoutAbandonmentRate: abandonment(checkedOut),
    sources: top('source'),
    devices: top('device'),
    countries: top('country'),
    cities: top('city'),
    exitPages: top('exit_page'),
    landingPages: top('landing_page', 'pageviews'),
    // Products that were sold without a recorded view have a row too.
    topProducts: top('product', 'events').filter((row) => row.events > 0),
    revenueBySource: top('source', 'revenue').filter((row) => row.revenue > 0),
    topContent: top('content', 'events').map((row) => ({
      ...row,
      contentType: row.key.split(':')[0] === 'lookbook' ? 'lookbook' : 'post',
    })),
    topPromotions: top('promotion', 'revenue'),
    topPricingRules: top('pricing_rule', 'revenue'),
  }
}
