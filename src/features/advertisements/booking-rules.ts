/*
 * Holds the rules for booking and reporting ads, apart from the components that show them. Before
 * booking, quoteBooking derives price, duration and completeness from the form, and
 * describeAvailability words the server's answer. Afterwards, bookingRunState, unspentText and
 * performanceTotals describe what became of the bookings. Nothing is stored between calls, but
 * results that depend on the present time read the server clock.
 */
import { DAY_MS } from '@/foundation/locale/durations'
import { formatAmount } from '@/foundation/money/format-amount'
import { serverNow } from '@/foundation/runtime/server-clock'
import { formatCount, plural } from '@/foundation/text/plural'
import type { AdRateCard, AdSlot } from '@/services/placements/ad-vocabulary'
import type { AdWindow } from '@/services/placements/ads-client'
import type { AdSlotAvailability, MeasuredBooking } from './ads-service'

export const AD_PRICING_MODEL_LABELS: Record<string, string> = {
  cpd: 'Per day',
  cpm: 'Per 1,000 views',
  cpc: 'Per click',
}

export const AD_PRICING_MODEL_EXPLANATIONS: Record<string, string> = {
  cpd: 'You pay a fixed price for each day the placement runs.',
  cpm: 'You set a budget; you’re charged for every 1,000 times shoppers see your ad until it runs out.',
  cpc: 'You set a budget; you’re charged each time a shopper clicks your ad until it runs out.',
}

/**
 * An unknown model is shown by its raw name.
 */
export const pricingModelLabel = (model: string) => AD_PRICING_MODEL_LABELS[model] ?? model

/** In UTC, as booking windows are. */
export function isoDateInDays(days = 0): string {
  const date = new Date(serverNow())
  // A day beyond the end of the month rolls over, so 31 January plus 1 gives 1 February.
  date.setDate(date.getDate() + days)
  return date.toISOString().slice(0, 10)
}

/**
 * The end day isn't counted: 2 March to 9 March is 7 days. Reversed dates are raised to 0. An
 * empty date parses to NaN, which Math.max passes on, and the final fallback turns it into 0.
 */
export const daysBetween = (start: string, end: string) =>
  Math.max(0, Math.round((Date.parse(end) - Date.parse(start)) / DAY_MS)) || 0

/**
 * Both ends belong to the window: at the exact start or end time it still counts as running.
 */
export function bookingRunState({ starts_at, ends_at }: AdWindow) {
  if (Date.parse(starts_at) > serverNow()) return 'upcoming'
  return Date.parse(ends_at) < serverNow() ? 'ended' : 'running'
}

export interface PlacementBookingForm extends AdWindow {
  campaign_id: string
  tier: string
  pricing_model: string
  context_value: string
  budget: number | null
  bid_amount: number | null
}

/** What follows from the booking form's values. `rates` are the slot's active rate cards. */
export function quoteBooking(slot: AdSlot, rates: AdRateCard[], form: PlacementBookingForm) {
  const ofModel = rates.filter((card) => card.pricing_model === form.pricing_model)
  // Falls back to the model's first card when it lacks the form's tier, and is undefined when the
  // model has no cards.
  const rate = ofModel.find((card) => card.tier === form.tier) ?? ofModel[0]
  const days = daysBetween(form.starts_at, form.ends_at)
  const isAuction = slot.contention_strategy === 'auction'
  const isPerDay = form.pricing_model === 'cpd'
  const money = (amount: number) => formatAmount(amount, rate?.currency)

  // Gives the two halves of the cost line. With a budget, the budget itself is the price, so no
  // rate is looked up; per-day pricing multiplies a daily price by the days.
  const costLine = (): [label: string, amount: string] => {
    if (!isPerDay) {
      const label = isAuction
        ? 'You’re charged your budget only if your bid wins.'
        : 'Prepaid budget — charged now, spent as your ad runs.'
      return [label, form.budget === null ? '—' : money(form.budget)]
    }
    if (!rate) return ['No rate for this selection.', '—']
    // In an auction it is the bid that is charged for each day.
    const price = (isAuction && form.bid_amount) || rate.unit_rate
    // A bid of null or 0 falls back to the card's rate, so an auction shows a price before a bid
    // is entered. At 12.35 a day, 7 days come to 86.45.
    return [`${money(price)} × ${formatCount(days, 'day')}`, money(price * days)]
  }

  // Tiers are listed once each, in the order of the cards, for the chosen model alone. A budget or
  // bid of 0 is as incomplete as none, because both are tested for truthiness.
  return {
    rate,
    days,
    isAuction,
    isPerDay,
    tiers: [...new Set(ofModel.map((card) => card.tier))],
    cost: costLine(),
    isComplete: Boolean(
      rate && days > 0 && form.campaign_id && (isPerDay || form.budget) && (!isAuction || form.bid_amount),
    ),
  }
}

/**
 * Having no answer is told apart from a full window. For a full one the wording depends on whether
 * a bid can still win it.
 */
export function describeAvailability(answer: AdSlotAvailability | undefined, isAuction: boolean): string {
  if (!answer) return 'Pick a window to see availability.'
  const { available, remaining, capacity } = answer
  if (available)
    return `Available — ${remaining} of ${capacity} ${plural(capacity, 'spot')} free for this window.`
  return isAuction
    ? 'This window is in demand — place a competitive bid to win it.'
    : 'This window is fully booked.'
}

/** What becomes of the money that a booking hasn't used. The card processor may take a refund only on a later try. */
export function unspentText(booking: MeasuredBooking): string {
  // The order of the checks sets the priority: an outbid booking reports no charge even if it has
  // a budget, and a refund hides the budget left.
  const { status, budget, spent, refund_amount, refunded_at, currency } = booking
  if (status === 'outbid') return 'Nothing charged'
  if (refund_amount > 0) {
    return `${formatAmount(refund_amount, currency)} ${refunded_at ? 'refunded' : 'to be refunded'}`
  }
  // A budget of 50 with 12 spent leaves 38. Spending beyond the budget shows 0 and not a negative
  // sum, and a booking without a budget gets an empty text.
  return budget === null ? '' : `${formatAmount(Math.max(0, budget - (spent ?? 0)), currency)} left`
}

/**
 * Spend is summed for each currency, since nothing converts them. What has no budget to spend is paid whole before it
 * runs.
 */
export function performanceTotals(bookings: MeasuredBooking[]) {
  // A Map keeps insertion order, so currencies appear in the order in which the bookings first
  // mention them.
  const spentAmounts = new Map<string, number>()
  let views = 0
  let clicks = 0
  for (const { stats, currency, ...booking } of bookings) {
    views += stats?.impressions ?? 0
    clicks += stats?.clicks ?? 0
    // With a budget, the measured spend comes first and the booking's own figure stands in when
    // there are no stats. A sum that is still null adds 0 below.
    const spent = booking.budget === null ? booking.amount_paid : (stats?.spent ?? booking.spent)
    spentAmounts.set(currency, (spentAmounts.get(currency) ?? 0) + (spent ?? 0))
  }
  // The click rate is worked out from the summed counts, not averaged over bookings: 5 clicks on
  // 200 views give 2.5. Zero views would divide by zero, so they give 0. Without bookings the
  // joined text is empty and a formatted zero takes its place.
  return {
    views,
    clicks,
    clickRate: views > 0 ? (clicks / views) * 100 : 0,
    spent:
      [...spentAmounts].map(([currency, sum]) => formatAmount(sum, currency)).join(' + ') || formatAmount(0),
  }
}
