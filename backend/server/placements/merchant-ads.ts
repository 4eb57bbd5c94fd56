/*
 * Gives merchants their side of advertising: browsing slots, creating campaigns, booking a window,
 * cancelling before payment and reading bookings with figures. Calls that take a store id from the
 * body have it checked against the caller before they act on it. Booking runs in two stages, first
 * a transaction that holds the place and then the opening of a payment, and cancelling lets the
 * payment check decide how the booking ends.
 */
import * as z from 'zod'
import { HttpError, parseBody, storeOfCaller } from '../edge-function.ts'
import { requirePlatformStripeKey } from '../payments/platform-stripe.ts'
import { type Actions, amount, id, name, requireMerchant, requireRow, saveRecord } from './actions.ts'
import { ADVERTISING, checkPayment, openPayment } from './ad-payments.ts'
import { availabilityOf, bookingRequest, context, day, holdPlace } from './hold-place.ts'

/**
 * Calls that only read pass both rights; those that change something pass manage_advertising
 * alone.
 */
const READ = ['view_advertising', 'manage_advertising']

const campaignRequest = z.object({
  id: id.optional(),
  name,
  creative: z
    .object({
      headline: z.string().trim().max(200).optional(),
      image_url: z
        .url({ protocol: /^https?$/, error: 'The image needs a web address.' })
        .max(2000)
        .optional(),
    })
    .default({}),
  promoted_product_ids: z.array(id).max(500).nullish(),
  total_budget: amount.nullish(),
})

/**
 * The comparison works on text because day gives both values the same ISO form. Two times on one
 * day both become its midnight, so such a window is refused.
 */
const windowRequest = z
  .object({ slot_id: id, context, starts_at: day, ends_at: day })
  .refine(({ starts_at, ends_at }) => starts_at < ends_at, 'The window must end after it starts.')

const HAS_RUN = ['active', 'ended']

/** The storefront shows no ads, so there are no views or clicks to count. */
const statsOf = ({ spent }: { spent: number | null }) => ({
  impressions: 0,
  billable_impressions: 0,
  clicks: 0,
  ctr: 0,
  spent: spent ?? 0,
})

export const merchantAdActions: Actions = {
  /** Operators also get what is switched off. */
  async list_slots(call) {
    // The query runs as the caller and returns a row without columns if they are an operator. That
    // row is still an object, so its presence alone is the answer.
    const [operator] = await call.asCaller((inside) =>
      inside.query(`select where app.is_operator('catalog_admin')`),
    )
    if (!operator) await requireMerchant(call, READ)
    const { database } = call.backend
    // As $1, true lets all rows through both filters. With false, a rate card also needs an active
    // slot that still offers its pricing model.
    const all = [Boolean(operator)]
    return {
      slots: await database.query(
        'select * from ad_slots where $1 or is_active order by created_at, id',
        all,
      ),
      rate_cards: await database.query(
        `select r.* from ad_rate_cards r join ad_slots s on s.id = r.slot_id
         where $1 or (s.is_active and r.is_active and r.pricing_model = any (s.pricing_models))
         order by r.created_at, r.id`,
        all,
      ),
    }
  },

  async check_availability(call) {
    await requireMerchant(call, READ)
    const period = parseBody(call, windowRequest)
    return availabilityOf(
      call.backend.database,
      period.slot_id,
      period.context,
      period.starts_at,
      period.ends_at,
    )
  },

  async create_campaign(call) {
    const store_id = await storeOfCaller(call, call.body.merchant_store_id, 'manage_advertising')
    const campaign = parseBody(call, campaignRequest)
    const { database } = call.backend
    // Looks for a picked id that has no undeleted product in this store. One foreign id among ten
    // is enough to refuse the campaign, and an empty or missing list gives no rows and passes.
    const [foreign] = await database.query(
      `select from unnest($2::uuid[]) picked
       where not exists (select from products where id = picked and store_id = $1 and deleted_at is null)`,
      [store_id, campaign.promoted_product_ids ?? []],
    )
    if (foreign) throw new HttpError('invalid_product', 'A campaign can only promote your own products.')
    // store_id comes from the check above and not from the parsed campaign.
    return { campaign: await saveRecord(database, 'ad_campaigns', { ...campaign, store_id }) }
  },

  async my_campaigns(call) {
    const storeId = await storeOfCaller(call, call.body.merchant_store_id, ...READ)
    const campaigns = await call.backend.database.query(
      'select * from ad_campaigns where store_id = $1 order by created_at desc limit 10000',
      [storeId],
    )
    return { campaigns }
  },

  async book(call) {
    const { backend } = call
    // The result isn't needed, since bookingRequest requires the same merchant_store_id, and
    // holdPlace in turn requires the campaign to belong to that store.
    await storeOfCaller(call, call.body.merchant_store_id, 'manage_advertising')
    const request = parseBody(call, bookingRequest)
    // Runs before the hold, so a failure here leaves no place taken.
    requirePlatformStripeKey(backend, ADVERTISING)
    // The transaction ends before the payment is opened, so the slot isn't locked during that
    // call. If openPayment then fails, the hold remains, and sending the same request again finds
    // it while it is still pending.
    const hold = await backend.database.transaction((inside) => holdPlace(inside, request))
    if (!('booking' in hold)) {
      // Sent with status 200: a failing status carries no more than a code and a message.
      const { next_free_window } = hold
      return {
        error: { code: 'slot_unavailable', message: 'This window is fully booked.', next_free_window },
      }
    }
    const { booking } = hold
    return { booking, amount: booking.amount, client_secret: await openPayment(backend, booking) }
  },

  /** Frees the place of a booking whose merchant left the card form, unless the card was charged meanwhile. */
  async cancel_unpaid(call) {
    const storeId = await storeOfCaller(call, call.body.merchant_store_id, 'manage_advertising')
    const { booking_id } = parseBody(call, z.object({ booking_id: id }))
    const { database } = call.backend
    // Ends the hold at once instead of setting a status. The conditions leave bookings of other
    // stores, and those no longer pending, untouched.
    const [unpaidBooking] = await database.query(
      `update ad_bookings set hold_expires_at = app.now()
       where id = $1 and merchant_store_id = $2 and status = 'pending_payment' returning id`,
      [booking_id, storeId],
    )
    // Settling the booking is left to checkPayment, because a charge may have gone through in the
    // meantime.
    if (unpaidBooking) await checkPayment(call.backend, booking_id)
    // Read again because checkPayment may have changed the status. A booking of another store
    // gives no row and counts as not found.
    const bookings = await database.query(
      'select status from ad_bookings where id = $1 and merchant_store_id = $2',
      [booking_id, storeId],
    )
    return { booking: requireRow(bookings, 'Booking') }
  },

  /** With their figures, so that a page of many bookings needs one request. */
  async my_bookings(call) {
    const storeId = await storeOfCaller(call, call.body.merchant_store_id, ...READ)
    const bookings = await call.backend.database.query<{ status: string; spent: number | null }>(
      `select b.*, jsonb_build_object('name', s.name) as slot from ad_bookings b join ad_slots s on s.id = b.slot_id
       where b.merchant_store_id = $1 order by b.created_at desc limit 10000`,
      [storeId],
    )
    // Null stats mark a booking that hasn't run, as opposed to one that ran and has zeros.
    return {
      bookings: bookings.map((booking) => ({
        ...booking,
        stats: HAS_RUN.includes(booking.status) ? statsOf(booking) : null,
      })),
    }
  },

  // The body names only the booking, so its store is read first and the caller's right to that
  // store is checked before any figure is returned. Unlike my_bookings, this gives figures for
  // bookings of any status.
  async booking_stats(call) {
    const { booking_id } = parseBody(call, z.object({ booking_id: id }))
    const rows = await call.backend.database.query<{ merchant_store_id: string; spent: number | null }>(
      'select merchant_store_id, spent from ad_bookings where id = $1',
      [booking_id],
    )
    const booking = requireRow(rows, 'Booking')
    await storeOfCaller(call, booking.merchant_store_id, ...READ)
    return { stats: statsOf(booking) }
  },
}
