import { afterAll, describe, expect, it } from 'vitest'
import { signatureOf } from '../server/payments/signature.ts'
import { advanceAdBookings } from '../server/placements/ads.jobs.ts'
import { openTestBackend } from '../testing/backend.ts'
import { openCardPayments } from '../testing/card-payments.ts'
import { moveClock, runJobs } from '../testing/jobs.ts'
import { addOperator } from '../testing/operators.ts'
import { postAs } from '../testing/post-as.ts'
import { addEmployee, openShop } from '../testing/shops.ts'

const backend = await openTestBackend()
const stripe = await openCardPayments()
afterAll(() => Promise.all([backend.close(), stripe.close()]))
Object.assign(backend.settings, { platformStripeKey: 'sk_test', adsWebhookSecret: 'whsec' })
// Points the backend's Stripe calls at the local payment server, whose `pay`, `failNext` and
// `refunds` the tests then use.
backend.settings.providerUrls.stripe = stripe.url
await backend.database.query(`update deployment_config set mode = 'marketplace'`)
const operator = await addOperator(backend, ['catalog_admin'])

/**
 * Gives back the body alone, without the status, so a refusal shows up as `error` in the answer.
 */
const ask = async (token: string, action: string, params = {}) =>
  (await postAs(backend, token, 'functions/v1/marketplace-ads', { action, ...params })).body

/**
 * From nine in the morning UTC, a pass of some minutes stays within the same date, while '1 day'
 * lands nine hours after the next midnight, when a booking for that day has begun.
 */
let now = await moveClock(backend, { to: '09:00', zone: 'UTC' })
/**
 * A UTC date counted from the moved clock. It shifts with each pass: what was day(2) is day(1)
 * after '1 day'.
 */
const day = (ahead: number) => new Date(now.getTime() + ahead * 86_400_000).toISOString().slice(0, 10)

/**
 * Moves the clock first, so that the job sees the new time, and stores it in `now` for later calls
 * of day(). `mayFail` is set in the passes during which Stripe is made to fail.
 */
async function pass(time: string, mayFail = false) {
  now = await moveClock(backend, time)
  await runJobs(backend, { schedules: [advanceAdBookings], mayFail })
}

/**
 * Opens a slot with one place at 10 dollars a day, unless told otherwise: `changes` and `rate` are
 * spread last and so replace the defaults. The rate card needs the id that the first call returns.
 * Most sums below follow from this rate: seven days make 70.
 */
async function openSlot(changes = {}, rate = {}): Promise<string> {
  const { slot } = await ask(operator.token, 'upsert_slot', {
    slot: {
      ...{ slot_key: crypto.randomUUID(), name: 'Hero', channel: 'homepage', placement_kind: 'product' },
      ...{ capacity: 1, context_scope: 'global', pricing_models: ['cpd'], contention_strategy: 'first_come' },
      ...{ disclosure_label: 'Sponsored', is_active: true, ...changes },
    },
  })
  await ask(operator.token, 'upsert_rate_card', {
    rate_card: {
      ...{ slot_id: slot.id, tier: 'default', pricing_model: 'cpd', unit_rate: 10, currency: 'USD' },
      ...{ min_window_days: 1, max_window_days: 30, is_active: true, ...rate },
    },
  })
  return slot.id
}

/**
 * Opens a shop with one campaign. A budget of null sets no cap, which only the test of refusals
 * changes.
 */
async function openMerchant(total_budget: number | null = null) {
  const shop = await openShop(backend, 'Seller')
  const own = { merchant_store_id: shop.id }
  const { campaign } = await ask(shop.token, 'create_campaign', { ...own, name: 'Spring', total_budget })
  return {
    ...shop,
    campaignId: campaign.id,
    // Books seven days from tomorrow, midnight to midnight. The dates are worked out at the time
    // of the call, so the same merchant can book again after a pass and still get a window that
    // lies ahead.
    book: (slot_id: string, changes = {}) =>
      ask(shop.token, 'book', {
        ...{ ...own, campaign_id: campaign.id, slot_id, pricing_model: 'cpd' },
        ...{ starts_at: `${day(1)}T00:00:00.000Z`, ends_at: `${day(8)}T00:00:00.000Z`, ...changes },
      }),
    bookings: async () => (await ask(shop.token, 'my_bookings', own)).bookings,
  }
}

/**
 * Sends the webhook as Stripe does, with an HMAC over the time and the exact body text. The event
 * names the intent but says nothing of an amount. Another `secret` gives a forged signature, and
 * the whole response is returned so that its status can be checked.
 */
function report(intentId: string, secret = 'whsec') {
  const body = JSON.stringify({ type: 'payment_intent.succeeded', data: { object: { id: intentId } } })
  const sentAt = Math.floor(Date.now() / 1000)
  const headers = { 'stripe-signature': `t=${sentAt},v1=${signatureOf(`${sentAt}.${body}`, secret)}` }
  return backend.fetch('http://merovant.test/functions/v1/webhooks-stripe-ads', {
    method: 'POST',
    headers,
    body,
  })
}

const refundsOf = (id: string) =>
  stripe.refunds.filter((one) => one.payment_intent === id).map((one) => one.amount)

/**
 * Undefined when the summary has no row for the slot, which differs from a slot whose revenue came
 * back to 0. The tests below rely on both.
 */
async function revenueOf(slotId: string) {
  const { bookings } = await ask(operator.token, 'revenue_summary')
  return bookings.by_slot.find((one: { slot_id: string }) => one.slot_id === slotId)?.revenue
}

describe('booking', () => {
  it('gives the last place to one of two merchants, and tells the other the next window', async () => {
    const slot = await openSlot()
    const merchants = [await openMerchant(), await openMerchant()]
    // Both book at once, so this also covers two requests racing for a single place.
    const answers = await Promise.all(merchants.map((merchant) => merchant.book(slot)))
    expect(answers.filter((answer) => answer.client_secret)).toHaveLength(1)
    const { code, next_free_window } = answers.find((answer) => answer.error).error
    expect(code).toBe('slot_unavailable')
    // The window offered is as long as the one asked for and begins where the taken one ends: days
    // 8 to 15 after days 1 to 8.
    expect([next_free_window.starts_at, next_free_window.ends_at].map((time) => new Date(time))).toEqual(
      [day(8), day(15)].map((date) => new Date(date)),
    )
  })

  it('counts what runs side by side, in each context', async () => {
    const slot = await openSlot({ capacity: 2, context_scope: 'search_term' })
    const merchant = await openMerchant()
    // The three bookings cover days 1 to 4 and 4 to 8 for tea, and 6 to 8 with no context. Case
    // and outer blanks don't make another context.
    await merchant.book(slot, { context_value: 'Tea', ends_at: day(4) })
    await merchant.book(slot, { context_value: 'tea ', starts_at: day(4) })
    await merchant.book(slot, { starts_at: day(6) })
    const used = async (context: string | null, end: number) =>
      (
        await ask(merchant.token, 'check_availability', {
          slot_id: slot,
          context,
          starts_at: day(1),
          ends_at: day(end),
        })
      ).used
    // Up to day 6 only one tea booking runs at a time, as the first ends when the second starts
    // and the third hasn't begun. Up to day 8 the second tea booking and the one without context
    // overlap, which makes 2. For mugs only the latter counts, since it takes a place in each
    // context. Asking without a context gives the highest use, 2.
    expect([await used('tea', 6), await used('TEA', 8), await used('mugs', 8), await used(null, 8)]).toEqual([
      1, 2, 1, 2,
    ])
  })

  it('is paid, runs and ends, once though the webhook comes twice, and costs nothing for days without a view', async () => {
    const [slot, merchant] = [await openSlot(), await openMerchant()]
    // The price and status that the merchant sends are ignored: seven days at 10 make 70.
    const checkout = await merchant.book(slot, { amount: 1, unit_rate: 1, status: 'active' })
    expect(checkout.amount).toBe(70)
    // Asking again for the same booking returns the open checkout, although the merchant's own
    // hold already fills the slot.
    expect((await merchant.book(slot)).client_secret).toBe(checkout.client_secret)

    // The part before '_secret' is the intent's id. It is reported here before anybody has paid,
    // and the booking must stay pending, so a well signed event alone doesn't count as payment.
    await report(checkout.client_secret.split('_secret')[0])
    const intent = stripe.pay(checkout.client_secret)
    expect((await report(intent, 'forged')).status).toBe(401)
    expect(await merchant.bookings()).toMatchObject([
      { status: 'pending_payment', amount_paid: null, stats: null },
    ])

    // Stripe may deliver an event more than once, even at the same moment; 70 must be booked once.
    await Promise.all([report(intent), report(intent)])
    expect(await merchant.bookings()).toMatchObject([{ status: 'active', amount_paid: 70 }])
    await pass('2 days')
    expect((await ask(operator.token, 'revenue_summary')).bookings.active).toBe(1)
    await pass('6 days')
    // A late repeat, after the booking has ended, must not bring it back to life.
    await report(intent)
    // The filter says 'completed' where the booking's own status reads 'ended'.
    const completed = await ask(operator.token, 'list_bookings', { slot_id: slot, status: 'completed' })
    expect(completed.bookings).toMatchObject([{ status: 'ended', merchant: { store_name: 'Seller' } }])
    const { stats } = await ask(merchant.token, 'booking_stats', { booking_id: checkout.booking.id })
    expect(stats).toMatchObject({ impressions: 0, clicks: 0, spent: 0 })
    // Nobody saw it on any day.
    expect([refundsOf(intent), await revenueOf(slot)]).toEqual([[7000], 0])
    expect(await merchant.bookings()).toMatchObject([{ stats }])
  })

  it('frees the place when the merchant cancels instead of paying, but not when the card was charged', async () => {
    const [slot, merchant, rival] = [await openSlot(), await openMerchant(), await openMerchant()]
    // Cancels as `merchant` by default. With the rival's id and token, the booking exists but
    // isn't the rival's, and the answer is the same as for an unknown one.
    const cancel = (booking_id: string, { id, token } = merchant) =>
      ask(token, 'cancel_unpaid', { merchant_store_id: id, booking_id })
    const leftBooking = await merchant.book(slot)
    expect((await cancel(leftBooking.booking.id, rival)).error.code).toBe('not_found')
    expect((await rival.book(slot)).error.code).toBe('slot_unavailable')
    expect((await cancel(leftBooking.booking.id)).booking.status).toBe('cancelled')
    // Cancelling closes the payment at Stripe too; otherwise the merchant could still pay for a
    // place that is free again.
    expect(() => stripe.pay(leftBooking.client_secret)).toThrow()

    const paidBooking = await merchant.book(slot, { ends_at: day(5) })
    stripe.pay(paidBooking.client_secret)
    // The card was charged but no webhook came. The cancellation notices the charge and makes the
    // booking active instead, and a second try changes nothing.
    expect((await cancel(paidBooking.booking.id)).booking.status).toBe('active')
    expect((await cancel(paidBooking.booking.id)).booking.status).toBe('active')
  })

  it('gives a budget back that no shopper has spent, once', async () => {
    const slot = await openSlot({ pricing_models: ['cpc'] }, { pricing_model: 'cpc', unit_rate: 0.5 })
    const merchant = await openMerchant()
    const { client_secret } = await merchant.book(slot, { pricing_model: 'cpc', budget: 50 })
    const intent = stripe.pay(client_secret)
    await report(intent)
    await pass('2 days')
    // While the booking runs, the budget of 50 counts as revenue and stays with the platform.
    expect([refundsOf(intent), await revenueOf(slot)]).toEqual([[], 50])
    await pass('7 days')
    // One more run after the refund, to show that it isn't paid out again.
    await pass('1 minute')
    expect(refundsOf(intent)).toEqual([5000])
    expect(await merchant.bookings()).toMatchObject([{ status: 'ended', amount_paid: 0, spent: 0 }])
    expect(await revenueOf(slot)).toBe(0)
  })

  it('frees an unpaid hold, and keeps one whose payment was never reported', async () => {
    const slot = await openSlot({ capacity: 2 })
    const [idle, paying] = [await openMerchant(), await openMerchant()]
    const abandoned = await idle.book(slot)
    // Paid, but never reported: the scheduled job has to find the charge by itself.
    stripe.pay((await paying.book(slot)).client_secret)
    await pass('5 minutes')
    expect(await idle.bookings()).toMatchObject([{ status: 'pending_payment' }])
    // Sixteen minutes after booking in all. The hold survived the first five and is gone now,
    // together with its payment at Stripe.
    await pass('11 minutes')
    expect(await idle.bookings()).toMatchObject([{ status: 'cancelled' }])
    expect(() => stripe.pay(abandoned.client_secret)).toThrow()
    expect(await paying.bookings()).toMatchObject([{ status: 'active' }])
    expect((await idle.book(slot)).amount).toBe(70)
    await pass('16 minutes')
  })

  it('refunds a seller suspended before the payment cleared, also after an outage', async () => {
    const [slot, merchant] = [await openSlot(), await openMerchant()]
    const intent = stripe.pay((await merchant.book(slot)).client_secret)
    // Suspended between the charge and its report, so the money arrives for a seller who may no
    // longer advertise.
    await backend.database.query(`update stores set marketplace_status = 'suspended' where id = $1`, [
      merchant.id,
    ])
    await report(intent)
    // The next call to Stripe fails, so the refund doesn't go through in this pass. It must stay
    // due and be made once in a later one.
    stripe.failNext('down')
    await pass('1 minute', true)
    expect(refundsOf(intent)).toEqual([])
    await pass('1 hour')
    expect(refundsOf(intent)).toEqual([7000])
    expect(await merchant.bookings()).toMatchObject([{ status: 'rejected', amount_paid: 0 }])
    // The booking was turned down and never ran, so the slot has no row in the summary at all, not
    // even one with 0.
    expect(await revenueOf(slot)).toBeUndefined()
  })

  it('holds nothing when it refuses', async () => {
    const [slot, merchant, other] = [await openSlot(), await openMerchant(100), await openMerchant()]
    const auction = await openSlot({ contention_strategy: 'auction' }, { floor_price: 5 })
    // Each case breaks one rule. Days 1 to 40 are 39 days, over the 30 allowed. Days 1 to 12 cost
    // 110, over the campaign's cap of 100, while the usual 70 would fit. The slot has no rate for
    // clicks, and a bid of 4 lies under the floor of 5.
    const cases = [
      [slot, { starts_at: day(-1) }, /past/],
      [slot, { ends_at: day(40) }, /1 to 30 days/],
      [slot, { ends_at: day(12) }, /budget cap/],
      [slot, { pricing_model: 'cpc', budget: 5 }, /no rate/],
      [slot, { campaign_id: other.campaignId }, /not found/],
      [slot, { merchant_store_id: other.id, campaign_id: other.campaignId }, /may not/],
      [auction, { bid_amount: 4 }, /lowest bid/],
    ] as const
    for (const [id, changes, message] of cases)
      expect((await merchant.book(id, changes)).error.message).toMatch(message)
    // A failure at Stripe must leave no booking behind either, as it would hold the place with
    // nothing to pay.
    stripe.failNext('down')
    expect((await merchant.book(slot)).error).toBeDefined()
    backend.settings.platformStripeKey = null
    expect((await merchant.book(slot)).error.message).toContain('needs a payment processor')
    // Put back because the later tests share these settings.
    backend.settings.platformStripeKey = 'sk_test'
    expect([...(await merchant.bookings()), ...(await other.bookings())]).toEqual([])
  })
})

describe('an auction', () => {
  // Bids are by the day, for seven days: the winner pays its own 20 × 7 = 140 at first price, and
  // the loser's 15 × 7 = 105 at second price.
  it.each([
    { auction_type: 'first_price', kept: 140 },
    { auction_type: 'second_price', kept: 105 },
  ])('charges the winner alone at $auction_type, once it has won', async ({ auction_type, kept }) => {
    const slot = await openSlot({ contention_strategy: 'auction', auction_type })
    const [low, high] = [await openMerchant(), await openMerchant()]
    // A bid keeps a card on file and takes no money. The loser is therefore never charged and has
    // nothing to get back.
    const lowCard = stripe.keepCard((await low.book(slot, { bid_amount: 15 })).client_secret)
    const highCard = stripe.keepCard((await high.book(slot, { bid_amount: 20 })).client_secret)
    await report(highCard)
    expect(await high.bookings()).toMatchObject([{ status: 'bid_placed' }])
    // The low bid's card was never reported, so it's the job that places this bid.
    await pass('1 minute')
    expect(await low.bookings()).toMatchObject([{ status: 'bid_placed', amount_paid: null }])
    await pass('1 day')
    await pass('1 minute')
    expect(await low.bookings()).toMatchObject([{ status: 'outbid', amount_paid: 0, refund_amount: 0 }])
    expect(await high.bookings()).toMatchObject([{ status: 'active', amount_paid: kept }])
    expect([stripe.chargedTo(lowCard), stripe.chargedTo(highCard)]).toEqual([[], [kept * 100]])
    expect(await revenueOf(slot)).toBe(kept)
  })

  it.each([
    { auction_type: 'first_price', kept: 400 },
    // The price of the bid that lost to this one the day before.
    { auction_type: 'second_price', kept: 60 },
  ])(
    'at $auction_type is won by who pays more a day, not by who starts earlier',
    async ({ auction_type, kept }) => {
      const slot = await openSlot({ contention_strategy: 'auction', auction_type })
      const [early, rich] = [await openMerchant(), await openMerchant()]
      stripe.keepCard((await early.book(slot, { bid_amount: 30, ends_at: day(31) })).client_secret)
      // Two days at 200 make 400, less than the 900 of thirty days at 30. The shorter bid still
      // wins, since bids are compared by the day. At second price it pays 30 × 2 = 60.
      const window = { starts_at: day(2), ends_at: day(4) }
      stripe.keepCard((await rich.book(slot, { bid_amount: 200, ...window })).client_secret)
      await pass('1 minute')
      await pass('1 day')
      // The early bid would start today. It is already lost to the richer one, which overlaps it
      // but starts, and is charged, only tomorrow.
      expect(await early.bookings()).toMatchObject([{ status: 'outbid' }])
      expect(await rich.bookings()).toMatchObject([{ status: 'bid_placed' }])
      await pass('1 day')
      expect(await rich.bookings()).toMatchObject([{ status: 'active', amount_paid: kept }])
    },
  )

  it('goes to the next bid when the winner’s card is declined', async () => {
    const slot = await openSlot({ contention_strategy: 'auction', auction_type: 'first_price' })
    const [next, broke] = [await openMerchant(), await openMerchant()]
    stripe.keepCard((await next.book(slot, { bid_amount: 15 })).client_secret)
    // The second argument makes the card fail when it is charged, not when it is kept, so the bid
    // is placed and wins.
    stripe.keepCard((await broke.book(slot, { bid_amount: 20 })).client_secret, true)
    await pass('1 minute')
    await pass('1 day')
    // The next bid isn't charged in the run in which the winner fails, but in the one after, at
    // its own 15 × 7 = 105.
    expect(await next.bookings()).toMatchObject([{ status: 'bid_placed' }])
    expect(await broke.bookings()).toMatchObject([{ status: 'rejected', amount_paid: 0, refund_amount: 0 }])
    await pass('1 minute')
    expect(await next.bookings()).toMatchObject([{ status: 'active', amount_paid: 105 }])
    expect(backend.mails.at(-1)?.subject).toBe('The winning bid of Seller could not be charged')
  })

  it('isn’t held up by a winner who owes too little for a card', async () => {
    const slot = await openSlot({ contention_strategy: 'auction', capacity: 2 })
    const [cheap, later] = [await openMerchant(), await openMerchant()]
    // Seven days at 0.05 make 0.35 dollars, below the least that Stripe charges. That winner is
    // rejected, and the job must go on to the other booking.
    stripe.keepCard((await cheap.book(slot, { bid_amount: 0.05 })).client_secret)
    stripe.keepCard((await later.book(slot, { bid_amount: 20, starts_at: day(2) })).client_secret)
    await pass('1 minute')
    for (const wait of ['1 day', '1 day', '1 minute']) await pass(wait)
    expect(await cheap.bookings()).toMatchObject([{ status: 'rejected', amount_paid: 0 }])
    // Days 2 to 8 are six days at the slot's rate of 10. The bid was 20, but no other bid sets a
    // higher price.
    expect(await later.bookings()).toMatchObject([{ status: 'active', amount_paid: 60 }])
  })

  it('does not charge a winner again whose charge a restored backup lacks', async () => {
    const id = await openSlot({ contention_strategy: 'auction', auction_type: 'first_price' })
    const merchant = await openMerchant()
    const card = stripe.keepCard((await merchant.book(id, { bid_amount: 15 })).client_secret)
    await pass('1 minute')
    // The booking as a backup would hold it: bid placed, not yet charged.
    const [backup] = await merchant.bookings()
    await pass('1 day')
    expect(await merchant.bookings()).toMatchObject([{ status: 'active', amount_paid: 105 }])

    // Puts the row back to that state, while the charge still exists at Stripe.
    await backend.database.query(
      `update ad_bookings set status = $2, amount = $3, amount_paid = null, payment_intent_id = null where id = $1`,
      [backup.id, backup.status, backup.amount],
    )
    // Without the remembered idempotency keys, a repeated request would be charged as a new one.
    // The job has to find the earlier charge instead, so the card shows 10500 once.
    stripe.forgetKeys()
    await pass('1 day')
    expect([stripe.chargedTo(card), await merchant.bookings()]).toMatchObject([
      [10500],
      [{ status: 'active', amount_paid: 105 }],
    ])
  })

  it('refunds a winner whose slot was closed before the answer to its charge arrived', async () => {
    const id = await openSlot({ contention_strategy: 'auction', auction_type: 'first_price' })
    const merchant = await openMerchant()
    const card = stripe.keepCard((await merchant.book(id, { bid_amount: 15 })).client_secret)
    await pass('1 minute')
    // Stripe takes the money but the answer is lost: the card is charged 105 while the booking has
    // no amount paid.
    stripe.loseAnswers(true)
    await pass('1 day', true)
    stripe.loseAnswers(false)
    expect([stripe.chargedTo(card), await merchant.bookings()]).toMatchObject([
      [10500],
      [{ status: 'active', amount_paid: null }],
    ])
    // Closed in the database directly, and the bookings are ended by hand, before a pass can learn
    // what became of the charge.
    await backend.database.query('update ad_slots set is_active = false where id = $1', [id])
    await backend.database.query('select app.end_stopped_ads()')
    await pass('1 minute')
    // The booking now names the charge that it lacked before, which is what the refund is made
    // against.
    const [{ payment_intent_id, ...booking }] = await merchant.bookings()
    expect(booking).toMatchObject({ status: 'ended', amount_paid: 0, refund_amount: 105 })
    expect(refundsOf(payment_intent_id)).toEqual([10500])
  })

  it('refunds a bid that was paid when it was placed, as bids once were', async () => {
    const slot = await openSlot({ contention_strategy: 'auction', auction_type: 'first_price' })
    const [paid, high] = [await openMerchant(), await openMerchant()]
    const { booking } = await paid.book(slot, { bid_amount: 15 })
    // Borrows a real charge from a booking in another slot. Eleven days at 10 make 110, which
    // covers the 105 to be refunded.
    const intent = stripe.pay(
      (await paid.book(await openSlot(), { bid_amount: null, ends_at: day(12) })).client_secret,
    )
    // Turns the bid into a paid one and removes the booking that the charge came from. The intent
    // is moved over in a second statement, since the parts of a single one run in no fixed order.
    await backend.database.query(
      `with other as (delete from ad_bookings where payment_intent_id = $2)
       update ad_bookings set card_setup_id = null, amount_paid = amount, status = 'bid_placed' where id = $1`,
      [booking.id, intent],
    )
    await backend.database.query('update ad_bookings set payment_intent_id = $2 where id = $1', [
      booking.id,
      intent,
    ])
    stripe.keepCard((await high.book(slot, { bid_amount: 20 })).client_secret)
    await pass('1 minute')
    await pass('1 day')
    await pass('1 minute')
    expect(await paid.bookings()).toMatchObject([{ status: 'outbid', refund_amount: 105 }])
  })

  // The loser bids 1 a day in another tier or pricing model, so its bid can't be compared and
  // would give a price of only 7. The winner pays the floor, 18 × 7 = 126, or without a floor its
  // own rate, 10 × 7 = 70.
  it.each([
    { loser: { tier: 'gold', pricing_model: 'cpd' }, floor_price: 18, kept: 126 },
    { loser: { tier: 'default', pricing_model: 'cpc' }, floor_price: null, kept: 70 },
  ])('a second price is not undercut by a bid at $loser', async ({ loser, floor_price, kept }) => {
    const slot_id = await openSlot(
      { contention_strategy: 'auction', auction_type: 'second_price', pricing_models: ['cpd', 'cpc'] },
      { floor_price },
    )
    const terms = { unit_rate: 1, currency: 'USD', min_window_days: 1, max_window_days: 30, is_active: true }
    // Gives the loser's terms a rate card of their own, without which the bid would be refused for
    // having no rate.
    await ask(operator.token, 'upsert_rate_card', { rate_card: { slot_id, ...loser, ...terms } })
    const [low, high] = [await openMerchant(), await openMerchant()]
    stripe.keepCard((await low.book(slot_id, { ...loser, bid_amount: 1, budget: 5 })).client_secret)
    stripe.keepCard((await high.book(slot_id, { bid_amount: 20 })).client_secret)
    await pass('1 minute')
    await pass('1 day')
    expect(await high.bookings()).toMatchObject([{ status: 'active', amount_paid: kept }])
  })
})

it('refunds what a suspended seller had booked, tells them, and frees the place', async () => {
  const [slot, merchant, next] = [await openSlot(), await openMerchant(), await openMerchant()]
  const intent = stripe.pay((await merchant.book(slot)).client_secret)
  await report(intent)
  expect((await next.book(slot)).error.code).toBe('slot_unavailable')
  await backend.database.query('update stores set is_active = false where id = $1', [merchant.id])
  await pass('1 minute')
  // The second run must not refund again: the list below holds 7000 once.
  await pass('1 minute')
  expect(refundsOf(intent)).toEqual([7000])
  expect(backend.mails.at(-1)).toMatchObject({
    subject: 'A placement that Seller booked has ended',
    text: expect.stringMatching(/you get .*70\.00 back/),
  })
  expect((await next.book(slot)).client_secret).toBeDefined()
})

it('refunds what was booked in a slot that is closed, and tells the merchants', async () => {
  const slot_id = await openSlot({ name: 'Front window', capacity: 3 })
  const [running, coming, unpaid] = [await openMerchant(), await openMerchant(), await openMerchant()]
  // The first booking starts at midnight today, so it is already running and lasts eight days, for
  // 80. The second starts tomorrow and costs 70.
  const intents = [
    stripe.pay((await running.book(slot_id, { starts_at: day(0) })).client_secret),
    stripe.pay((await coming.book(slot_id)).client_secret),
  ]
  for (const intent of intents) await report(intent)
  // Holds the last place but pays only after the slot is closed.
  const late = (await unpaid.book(slot_id)).client_secret
  const { slots } = await ask(operator.token, 'list_slots')
  const slot = slots.find(({ id }: { id: string }) => id === slot_id)
  // Drops mails from earlier steps, so that the ones below come from the closing alone.
  backend.mails.length = 0
  await ask(operator.token, 'upsert_slot', { slot: { ...slot, is_active: false } })
  await runJobs(backend)
  expect(intents.map(refundsOf)).toEqual([[8000], [7000]])
  expect(await running.bookings()).toMatchObject([{ status: 'ended', amount_paid: 0 }])
  // A booking that had begun reads 'ended', one that had not reads 'cancelled'. Both get
  // everything back.
  expect(await coming.bookings()).toMatchObject([{ status: 'cancelled', amount_paid: 0 }])
  expect(backend.mails.map(({ text }) => /Front window.*(USD [\d.]+)/.exec(text)?.[1]).sort()).toEqual([
    'USD 70.00',
    'USD 80.00',
  ])
  // The payment still goes through, so the job has to turn it down and return the 70.
  stripe.pay(late)
  await pass('1 minute')
  expect(await unpaid.bookings()).toMatchObject([{ status: 'rejected', refund_amount: 70 }])

  const trail = await backend.database.query(
    `select action, payload from super_admin_audit where target_id = $1 order by created_at`,
    [slot_id],
  )
  // The whole slot was sent, but the audit entry lists only the field that changed.
  expect(trail).toEqual([
    { action: 'CREATE_AD_SLOT', payload: expect.objectContaining({ name: 'Front window' }) },
    { action: 'UPDATE_AD_SLOT', payload: { is_active: { from: true, to: false } } },
  ])
})

it('lets no slot with rates in two currencies become an auction, where bids are compared', async () => {
  const slot_id = await openSlot()
  const { slots, rate_cards } = await ask(operator.token, 'list_slots')
  // Fits both lists: a rate card is matched by its slot_id, a slot by its own id.
  const ofSlot = (row: { id: string; slot_id?: string }) => (row.slot_id ?? row.id) === slot_id
  // An undefined id is left out of the JSON, so this adds a second card and doesn't change the
  // first.
  const second = { ...rate_cards.find(ofSlot), id: undefined, currency: 'KES' }
  await ask(operator.token, 'upsert_rate_card', { rate_card: second })
  const slot = { ...slots.find(ofSlot), contention_strategy: 'auction' }
  expect((await ask(operator.token, 'upsert_slot', { slot })).error.code).toBe('mixed_currencies')
})

it('keeps each caller to their own', async () => {
  const [merchant, other] = [await openMerchant(), await openMerchant()]
  const { booking } = await merchant.book(await openSlot())
  const hidden = await openSlot({ is_active: false })
  const analyst = await addOperator(backend, ['observability'])
  const own = { merchant_store_id: merchant.id }
  // Covers another merchant, a cashier of the same shop, a merchant asking for an operator's list,
  // and an operator without the right for advertising.
  const refusals = [
    await ask(other.token, 'my_bookings', own),
    await ask(other.token, 'my_campaigns', own),
    await ask(other.token, 'booking_stats', { booking_id: booking.id }),
    await ask(await addEmployee(backend, merchant, 'cashier'), 'create_campaign', { ...own, name: 'Mine' }),
    await ask(merchant.token, 'list_bookings'),
    await ask(analyst.token, 'revenue_summary'),
    await ask(analyst.token, 'list_slots'),
  ]
  for (const refusal of refusals) expect(refusal.error.code).toMatch(/^(forbidden|not_allowed)$/)
  // A closed slot is left out for merchants but still listed for the operator.
  expect(JSON.stringify(await ask(merchant.token, 'list_slots'))).not.toContain(hidden)
  expect(JSON.stringify(await ask(operator.token, 'list_slots'))).toContain(hidden)

  // Switches advertising off for the database that all tests share, so it has to stay the last
  // step.
  await backend.database.query(
    `update deployment_config set feature_overrides = '{"advertising.enabled": false}'`,
  )
  expect((await ask(merchant.token, 'list_slots')).error.code).toBe('not_available')
})
