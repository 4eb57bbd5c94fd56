/*
 * Turns a merchant's request into a priced ad booking that holds its place for a short time. Locks
 * come first, then the choice of a rate and the price, then a search for the same booking still
 * unpaid, and only then the limits and the insert. A broken rule throws, whereas a full window is
 * returned as an availability with the next free window, if there is one. The current time is read
 * from the database.
 */
import * as z from 'zod'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { stripeUnits } from '../payments/money.ts'
import { amount, id, requireRow, saveRecord } from './actions.ts'
import type { Booking } from './ad-payments.ts'

const DAY_MS = 86_400_000
const HOLD_MINUTES = 15
/** Keeps one merchant from blocking the slots without paying. */
const MOST_UNPAID = 5

/** Windows are whole days in UTC. */
export const day = z
  .union([z.iso.date(), z.iso.datetime()])
  .transform((text) => `${text.slice(0, 10)}T00:00:00.000Z`)

/**
 * Text is trimmed and lowercased before it is compared or stored, so " Shoes " becomes "shoes",
 * and blank text becomes null.
 */
export const context = z
  .string()
  .trim()
  .toLowerCase()
  .max(200)
  .nullish()
  .transform((text) => text || null)

/**
 * The tier and pricing model are free text here because holdPlace matches them against the slot's
 * rate cards. A reversed window isn't refused here either: it gives a negative number of days,
 * which priceOf finds below the minimum.
 */
export const bookingRequest = z.object({
  campaign_id: id,
  slot_id: id,
  merchant_store_id: id,
  context_value: context,
  tier: z.string().default('default'),
  pricing_model: z.string(),
  starts_at: day,
  ends_at: day,
  bid_amount: amount.nullish(),
  budget: amount.nullish(),
})
type BookingRequest = z.output<typeof bookingRequest>

interface Offer {
  context_scope: string
  contention_strategy: string
  auction_type: string | null
  tier: string
  unit_rate: number
  currency: string
  min_window_days: number
  max_window_days: number
  floor_price: number | null
}

interface Availability {
  available: boolean
  next_free_window: { starts_at: string; ends_at: string } | null
}

/**
 * The never return type lets TypeScript narrow values after a call, so that offer, for example,
 * counts as defined once its check has passed.
 */
function refuse(message: string): never {
  throw new HttpError('invalid_booking', message)
}

/**
 * The window is the slot id, the context, the start and the end, in the order of the SQL
 * parameters.
 */
export async function availabilityOf(database: Queries, ...window: [string, string | null, string, string]) {
  const rows = await database.query<{ answer: Availability }>(
    'select app.ad_availability($1, $2, $3::text::timestamptz, $4::text::timestamptz) as answer',
    window,
  )
  return requireRow(rows, 'Placement').answer
}

/** A bid takes the place of the rate: it is the price offered for a day, a thousand views or a click. */
function priceOf(request: BookingRequest, offer: Offer) {
  // Both ends are midnight UTC, so this is a whole number and the end day isn't counted: 1 May to
  // 8 May is 7 days.
  const days = (Date.parse(request.ends_at) - Date.parse(request.starts_at)) / DAY_MS
  if (days < offer.min_window_days || days > offer.max_window_days) {
    refuse(`This placement is booked for ${offer.min_window_days} to ${offer.max_window_days} days.`)
  }
  // Amounts keep two decimals at most, even where a currency has 1000 units: 1.234 becomes 1.23.
  // With 1 unit they become whole numbers.
  const units = Math.min(stripeUnits(offer.currency), 100)
  const roundAmount = (value: number) => Math.round(value * units) / units
  // Outside an auction a bid in the request is ignored and stays null. In an auction a missing
  // bid, or one that rounds to nothing, becomes 0 and is refused.
  const bid = offer.contention_strategy === 'auction' ? roundAmount(request.bid_amount ?? 0) : null
  if (bid === 0) refuse('Enter a bid.')
  if (bid !== null && bid < (offer.floor_price ?? 0)) {
    refuse(`The lowest bid accepted is ${offer.floor_price} ${offer.currency}.`)
  }
  const rate = bid ?? offer.unit_rate
  // Under cpd the price is the rate times the days, so 12.50 for 7 days is 87.50. Under the other
  // models the merchant pays the budget itself, whatever the length of the window, and it must
  // cover at least one unit of the rate.
  const budget = request.pricing_model === 'cpd' ? null : roundAmount(request.budget ?? 0)
  if (budget !== null && (budget === 0 || budget < rate)) {
    refuse(`Enter a budget that covers the ${bid ? 'bid' : 'rate'} of ${rate} ${offer.currency}.`)
  }
  const charge = budget ?? roundAmount(rate * days)
  if (charge === 0) refuse('This placement has no price yet.')
  // An auction without a type is treated as second price. Its reserve is the floor price, or the
  // card's rate where no floor is set.
  const isSecondPrice = bid !== null && offer.auction_type !== 'first_price'
  return {
    tier: offer.tier,
    currency: offer.currency,
    unit_rate: rate,
    bid_amount: bid,
    floor_price: bid === null ? null : offer.floor_price,
    reserve_price: isSecondPrice ? (offer.floor_price ?? offer.unit_rate) : null,
    budget,
    amount: charge,
  }
}

/**
 * A campaign without a total budget has no cap: the comparison gives null, which doesn't refuse.
 * With a cap of 500 and 450 already booked, a charge of 50 passes and one of 60 is refused. What
 * was paid counts before the booked amount, and cancelled bookings don't count. The unpaid limit
 * covers the whole store, not just this campaign.
 */
async function requireRoomInCampaign(inside: Queries, request: BookingRequest, charge: number) {
  const rows = await inside.query<{ is_over_cap: boolean | null; unpaid: number }>(
    `select c.total_budget < $3::text::numeric + (
         select coalesce(sum(coalesce(b.amount_paid, b.amount)), 0) from ad_bookings b
         where b.merchant_store_id = c.store_id and b.campaign_id = c.id and b.status <> 'cancelled') as is_over_cap,
       (select count(*) from ad_bookings where merchant_store_id = c.store_id and status = 'pending_payment') as unpaid
     from ad_campaigns c where c.id = $1 and c.store_id = $2`,
    [request.campaign_id, request.merchant_store_id, String(charge)],
  )
  const campaign = requireRow(rows, 'Campaign')
  if (campaign.is_over_cap) refuse('This booking would exceed the campaign’s budget cap.')
  if (campaign.unpaid >= MOST_UNPAID) {
    refuse(`Too many of your bookings await payment. An unpaid one lapses after ${HOLD_MINUTES} minutes.`)
  }
}

/** Prices a booking and holds its place until it is paid. Call it in a transaction: the locks keep the capacity. */
export async function holdPlace(
  inside: Queries,
  request: BookingRequest,
): Promise<{ booking: Booking } | Availability> {
  const { campaign_id, slot_id, merchant_store_id, pricing_model, starts_at, ends_at } = request
  // A second booking of the same slot waits here until the first transaction ends, and then sees
  // its hold. The campaign is locked next, which does the same for the budget cap. Keep this order
  // of locks: taking them the other way round elsewhere could deadlock.
  await inside.query('select from ad_slots where id = $1 for update', [slot_id])
  const campaigns = await inside.query<{ may: boolean; now: string }>(
    `select app.may_advertise(store_id) as may, app.now() from ad_campaigns
     where id = $1 and store_id = $2 for update`,
    [campaign_id, merchant_store_id],
  )
  const campaign = requireRow(campaigns, 'Campaign')
  if (!campaign.may) refuse('Only active sellers of the marketplace can book a placement.')
  const now = Date.parse(campaign.now)
  // Today is still allowed although its midnight has passed. At 15:00 UTC on 3 May, a window from
  // 3 May is accepted and one from 2 May is refused.
  if (Date.parse(starts_at) + DAY_MS <= now) refuse('The window can’t start in the past.')

  // A tier without a rate under this model gets the model's first, as the booking form shows it.
  const [offer] = await inside.query<Offer>(
    `select s.context_scope, s.contention_strategy, s.auction_type, r.*
     from ad_slots s join ad_rate_cards r on r.slot_id = s.id and r.is_active
     where s.id = $1 and s.is_active and r.pricing_model = $2 and r.pricing_model = any (s.pricing_models)
     order by r.tier = $3 desc, r.created_at, r.id limit 1`,
    [slot_id, pricing_model, request.tier],
  )
  if (!offer) refuse('This placement has no rate for that selection.')
  const terms = {
    ...{ campaign_id, slot_id, merchant_store_id, pricing_model, ...priceOf(request, offer) },
    context_value: offer.context_scope === 'global' ? null : request.context_value,
  }

  // A repeated request gets its existing hold back instead of a second one. All terms must match,
  // so a changed rate leads to a new booking. The times are compared as timestamps because their
  // text in JSON may differ. This comes before the limits, or a retry would count its own booking
  // against the cap and the unpaid limit.
  const [earlierBooking] = await inside.query<Booking>(
    `select * from ad_bookings b
     where slot_id = $1 and status = 'pending_payment' and to_jsonb(b) @> $2::text::jsonb
       and starts_at = $3::text::timestamptz and ends_at = $4::text::timestamptz`,
    [slot_id, JSON.stringify(terms), starts_at, ends_at],
  )
  if (earlierBooking) return { booking: earlierBooking }

  await requireRoomInCampaign(inside, request, terms.amount)
  // Only a booking at a fixed rate needs a free place now; a bid is saved without asking for
  // availability.
  if (terms.bid_amount === null) {
    const availability = await availabilityOf(inside, slot_id, terms.context_value, starts_at, ends_at)
    if (!availability.available) return availability
  }
  const savedBooking = await saveRecord(inside, 'ad_bookings', {
    ...terms,
    starts_at,
    ends_at,
    status: 'pending_payment',
    hold_expires_at: new Date(now + HOLD_MINUTES * 60_000),
  })
  // The computed terms overwrite the columns read back, so the caller charges exactly the amount
  // priced above.
  return {
    booking: {
      ...savedBooking,
      ...terms,
      id: String(savedBooking.id),
      refund_amount: 0,
      payment_intent_id: null,
    },
  }
}
