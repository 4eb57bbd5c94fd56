/*
 * Drives the sourcing escrow function from a buyer's request to the end of an order and checks,
 * after the answers, where the money lies and who was mailed. The helpers build on one another: a
 * quoted request becomes an accepted order, then one paid without the backend's knowledge, then a
 * held one. One backend, one buyer's shop and one test processor serve the whole file, so mails,
 * settings and rows outlive a test. Tests therefore empty the mailbox before they compare mails,
 * and put changed settings back.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { remindOfWaitingPeople } from '../server/operator/waiting.jobs.ts'
import { checkHolds } from '../server/wholesale/wholesale.jobs.ts'
import { openAgency } from '../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { moveClock, runJobs } from '../testing/jobs.ts'
import { addOperator } from '../testing/operators.ts'
import { type Mood, openPaymentProcessor } from '../testing/payment-processor.ts'
import { openShop, type Shop } from '../testing/shops.ts'

let backend: TestBackend
let shop: Shop
/** The agency's site on which the buyer works. */
let origin: string
let processor: Awaited<ReturnType<typeof openPaymentProcessor>>

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Cafe')
  origin = `http://${(await openAgency(backend)).host}`
  processor = await openPaymentProcessor()
  backend.settings.providerUrls.stripe = processor.url
})
afterAll(() => Promise.all([backend.close(), processor.close()]))

/**
 * Resolves to the function's data, or to the bare error code when it refuses, so a test can
 * compare both with one `toEqual` or `toBe`. Because `fields` is spread last, it would win over
 * the action and the store.
 */
async function act(action: string, fields: object, by = shop) {
  const body = { action, buyer_store_id: by.id, ...fields }
  const { data, error } = await backend.client(by.token).functions.invoke('sourcing-escrow', {
    body,
    headers: { origin },
  })
  return error ? (await error.context.json()).error.code : data
}

async function quotedRequest() {
  // Each call adds another supplier row with the same payout account and address. The quote of 10
  // at 4.5 makes 45 USD, which is the 4500 that the tests look for at the processor.
  const [listing] = await backend.database.query<{ id: string }>(
    `with supplier as (insert into sourcing_suppliers (display_name, verification_tier, stripe_connect_account_id, contact_email)
       values ('Mill', 'verified_documents', 'acct_1', 'sales@mill.test') returning id)
     insert into sourcing_listings (supplier_id, title, currency, unit_price, moq)
     select id, 'Beans', 'USD', 5, 10 from supplier returning id`,
  )
  // The id is chosen here and not by the server, so that the same request can be sent once more
  // under it.
  const request = { id: crypto.randomUUID(), listing_id: listing?.id, quantity: 10 }
  const { rfq_id } = await act('submit_rfq', request)
  const [quote] = await backend.database.query<{ quote_id: string }>(
    `insert into sourcing_quotes (rfq_id, quantity, currency, unit_price, status)
     values ($1, 10, 'USD', 4.5, 'sent') returning id as quote_id`,
    [rfq_id],
  )
  return { request, quote }
}

/**
 * The path without its slash is the session's id: a page at `/cs_1` gives `cs_1`.
 */
const idOfPage = (url: string) => new URL(url).pathname.slice(1)
const rowOf = async ({ escrow_id }: { escrow_id: string }) => {
  const [row] = await backend.database.query<{ status: string; payment_intent_id: string }>(
    'select * from sourcing_escrows where id = $1',
    [escrow_id],
  )
  if (!row) throw new Error('There is no such order')
  return row
}
const paymentOf = async (escrow: { escrow_id: string }) => {
  // The row names its payment only once the backend has learnt of it. The group is the second way
  // to find it, for orders that were cancelled unseen or whose `payment_intent_id` was wiped.
  const payment =
    processor.payments.get((await rowOf(escrow)).payment_intent_id) ??
    [...processor.payments.values()].find(({ group }) => group === `escrow-${escrow.escrow_id}`)
  if (!payment) throw new Error('The order has no payment')
  return payment
}

/** The buyer has paid, and closed the browser before it led back. */
async function paidUnseen() {
  backend.settings.platformStripeKey = 'sk_test_platform'
  const escrow = await act('accept_quote', { ...(await quotedRequest()).quote })
  // The processor marks the page as paid, but nothing is asked of the backend afterwards, so its
  // row still waits for the payment.
  processor.pay(idOfPage((await act('pay', escrow)).checkout_url))
  return escrow
}

async function heldEscrow() {
  const escrow = await paidUnseen()
  // Asking to pay again makes the backend look at the open session. It finds the payment and
  // answers `held` instead of handing out a page.
  expect(await act('pay', escrow)).toEqual({ status: 'held' })
  return escrow
}

/** An order that was paid by a hold on the buyer's card, in the supplier's favour. */
async function cardHold() {
  const escrow = await act('accept_quote', { ...(await quotedRequest()).quote })
  const hold = processor.hold(4500, 'acct_1')
  // The hold is written into the row by hand. Its 4500 must equal the order's 45 USD, or the sums
  // checked later would not add up.
  await backend.database.query(
    `update sourcing_escrows set status = 'held', payment_intent_id = $2 where id = $1`,
    [escrow.escrow_id, hold.id],
  )
  return { escrow, hold }
}

async function follow() {
  // The clock has to move first, since the jobs run at whatever time it then shows.
  await moveClock(backend, '1 hour')
  await runJobs(backend, { schedules: [checkHolds] })
}

/** Whom the mails since the last call went to, by subject. */
async function mailed() {
  await runJobs(backend)
  return backend.mails.splice(0).map(({ to, subject }) => `${to.replace(/-.*@/, '@')}: ${subject}`)
}

async function decideAs(operator: { token: string }, dispute_id: string, remedy: string, amount?: number) {
  // The shop's id is kept and its token replaced, so the call is made in the operator's name.
  return act('adjudicate', { dispute_id, remedy, amount }, { ...shop, token: operator.token })
}

test('a request ends in one order, which is paid on the processor’s page', async () => {
  const { request, quote } = await quotedRequest()
  // The listing asks for at least 10. The next line sends the full quantity under the same id,
  // which is answered as before and adds no second request.
  expect(await act('submit_rfq', { ...request, quantity: 9 })).toBe('below_moq')
  expect(await act('submit_rfq', request)).toEqual({ rfq_id: request.id })
  const escrow = await act('accept_quote', { ...quote })
  // Once a quote is accepted the request is closed, whereas accepting that quote again returns the
  // same order. A repeated click can thus not create two.
  expect(await act('submit_rfq', request)).toBe('already_sent')
  expect(await act('accept_quote', { ...quote })).toEqual(escrow)

  backend.settings.platformStripeKey = null
  expect(await act('pay', escrow)).toBe('no_processor')
  backend.settings.platformStripeKey = 'sk_test_platform'
  const unpaid = await act('pay', escrow)
  expect(unpaid).toEqual({ status: 'pending_payment', checkout_url: expect.stringContaining('pay.example') })
  // A second attempt must lead to the same page. Two different pages could both be paid. Approving
  // is refused because no money is held yet.
  expect([await act('pay', escrow), await act('approve', escrow)]).toEqual([unpaid, 'wrong_status'])
  const sessionRequest = processor.requests.findLast(({ path }) => path === '/v1/checkout/sessions')
  expect(sessionRequest?.form.success_url).toBe(
    `${origin}/procurement?sourcing=orders&paid=${escrow.escrow_id}`,
  )

  const suspend = (tier: string) =>
    backend.database.query('update sourcing_suppliers set verification_tier = $1', [tier])
  // The update has no `where`, so it strikes every supplier in the database and has to be undone
  // before the test goes on.
  await suspend('suspended')
  expect(await act('pay', escrow)).toBe('no_payout_account')
  await suspend('verified_documents')

  // The buyer pays, and closes the browser before it leads back.
  processor.pay(idOfPage(unpaid.checkout_url))
  await mailed()
  await follow()
  expect(await rowOf(escrow)).toMatchObject({ status: 'held' })
  expect(await mailed()).toEqual([
    'sales@mill.test: Paid into escrow: Beans',
    'cafe@example.test: Paid into escrow: Beans',
  ])
})

test('the buyer alone may approve a held order, also one paid by a card hold', async () => {
  const escrow = await heldEscrow()
  expect(await act('approve', escrow, await openShop(backend, 'Other'))).toBe('not_found')
  const older = await cardHold()
  // Both kinds of payment must end alike. Approving twice gives the same answer, and the
  // supplier's 4500, not 9000, shows that the money moved once.
  for (const one of [escrow, older.escrow]) {
    await mailed()
    const released = { status: 'released' }
    expect([await act('approve', one), await act('approve', one)]).toEqual([released, released])
    expect(processor.whereIs(await paymentOf(one))).toEqual({ supplier: 4500, buyer: 0, platform: 0 })
    expect(await mailed()).toEqual([
      'sales@mill.test: Payment released: Beans',
      'cafe@example.test: Payment released: Beans',
    ])
  }
})

test('the buyer cancels an order until its supplier has heard of the payment, and later asks to', async () => {
  // The supplier has not been mailed about this payment, so cancelling returns all of it at once
  // without a dispute.
  const unheard = await paidUnseen()
  expect(await act('cancel', unheard)).toEqual({ status: 'cancelled' })
  expect(processor.whereIs(await paymentOf(unheard))).toEqual({ supplier: 0, buyer: 4500, platform: 0 })

  const operator = await addOperator(backend, ['money_movement'])
  const escrow = await heldEscrow()
  await mailed()
  const cancellation = await act('cancel', escrow)
  expect(cancellation).toEqual({ status: 'disputed', dispute_id: expect.any(String) })
  // Asking again returns the dispute that is already open. Until an operator decides, the 4500
  // stay with the platform.
  expect(await act('cancel', escrow)).toEqual(cancellation)
  expect(processor.whereIs(await paymentOf(escrow))).toEqual({ supplier: 0, buyer: 0, platform: 4500 })
  expect(await mailed()).toEqual(
    expect.arrayContaining([
      'sales@mill.test: Cancellation requested: Beans',
      'cafe@example.test: Cancellation requested: Beans',
      'operator@example.test: Cancellation requested: Beans',
    ]),
  )
  expect(await decideAs(operator, cancellation.dispute_id, 'refund')).toEqual({ status: 'refunded' })
  expect(processor.whereIs(await paymentOf(escrow))).toEqual({ supplier: 0, buyer: 4500, platform: 0 })
})

test('a supplier is paid in the currency in which the platform has received the payment', async () => {
  const escrow = await heldEscrow()
  // The platform received 4001 in euros for a price of 4500 in dollars. The transfer has to name
  // what was received, as that is the balance it draws on.
  Object.assign(await paymentOf(escrow), { settled: { amount: 4001, currency: 'eur' } })
  expect(await act('approve', escrow)).toEqual({ status: 'released' })
  expect(processor.transfers.at(-1)).toMatchObject({ amount: '4001', currency: 'eur', destination: 'acct_1' })
})

test('an order whose card hold has lapsed is to be paid again, and both sides are told', async () => {
  const { escrow, hold } = await cardHold()
  // This first round leaves the order held while the hold stands, which shows that the change
  // further down comes from the lapse and not from the passing of time.
  await follow()
  expect(await rowOf(escrow)).toMatchObject({ status: 'held' })
  await mailed()
  hold.status = 'canceled'
  await follow()
  expect(await rowOf(escrow)).toMatchObject({ status: 'pending_payment' })
  expect(await mailed()).toHaveLength(2)
  expect(await act('pay', escrow)).toHaveProperty('checkout_url')
})

test('a dispute is opened only over money that is still held, and one over money that has left can be closed', async () => {
  const operator = await addOperator(backend, ['money_movement'])
  const captured = await cardHold()
  // The hold was captured outside the backend, so the money has left. The dispute is refused, and
  // on the way the row is corrected to `released`.
  Object.assign(captured.hold, { status: 'succeeded', received: 4500 })
  expect(await act('dispute', { ...captured.escrow, reason: 'damaged' })).toBe('wrong_status')
  expect(await rowOf(captured.escrow)).toMatchObject({ status: 'released' })

  const { escrow, hold } = await cardHold()
  const { dispute_id } = await act('dispute', { ...escrow, reason: 'damaged' })
  Object.assign(hold, { status: 'succeeded', received: 4500 })
  // An earlier refund of everything, which failed, had claimed the dispute.
  await backend.database.query(`update marketplace_disputes set resolution = 'refund' where id = $1`, [
    dispute_id,
  ])
  // Of the 45 that were captured 20 go back, which leaves 2500 with the supplier and 2000 with the
  // buyer.
  expect(await decideAs(operator, dispute_id, 'refund', 20)).toEqual({ status: 'partially_refunded' })
  expect(processor.whereIs(hold)).toEqual({ supplier: 2500, buyer: 2000, platform: 0 })

  // A refund of 15 whose answer was lost: the rest was captured.
  const divided = await cardHold()
  const second = await act('dispute', { ...divided.escrow, reason: 'damaged' })
  // 3000 of 4500 were captured, so 1500 went back. Releasing everything contradicts that, while a
  // refund of 15 matches it and is accepted as done.
  Object.assign(divided.hold, { status: 'succeeded', received: 3000 })
  expect(await decideAs(operator, second.dispute_id, 'release_to_seller')).toBe('already_refunded')
  expect(await decideAs(operator, second.dispute_id, 'refund', 15)).toEqual({ status: 'partially_refunded' })
})

test('an order whose payment a restored backup lacks is neither paid again nor cancelled without its money', async () => {
  const orders = [await heldEscrow(), await heldEscrow(), await heldEscrow()] as const
  const [paidAgain, cancelled, unseen] = orders
  // This is the state before the payment: no session, no payment, not held. The processor still
  // has all three payments, and the lines below reach one each by paying, by cancelling and by the
  // hourly check alone.
  await backend.database.query(
    `update sourcing_escrows set status = 'pending_payment', checkout_session_id = null, payment_opened_at = null,
       payment_intent_id = null
     where id = any ($1)`,
    [orders.map(({ escrow_id }) => escrow_id)],
  )
  expect(await act('pay', paidAgain)).toEqual({ status: 'held' })
  expect(await act('approve', paidAgain)).toEqual({ status: 'released' })
  expect(processor.whereIs(await paymentOf(paidAgain))).toEqual({ supplier: 4500, buyer: 0, platform: 0 })
  expect(await act('cancel', cancelled)).toEqual({ status: 'cancelled' })
  expect(processor.whereIs(await paymentOf(cancelled))).toEqual({ supplier: 0, buyer: 4500, platform: 0 })
  await follow()
  expect(await rowOf(unseen)).toMatchObject({ status: 'held' })
})

test('what a supplier has got since a backup that was restored is not refunded in part as well', async () => {
  const operator = await addOperator(backend, ['money_movement'])
  const escrow = await heldEscrow()
  expect(await act('approve', escrow)).toEqual({ status: 'released' })
  // The row claims that the money is held, although the transfer to the supplier has been made. A
  // partial refund on top would pay 12.34 that the platform no longer holds for this order.
  await backend.database.query(
    `update sourcing_escrows set status = 'held', decision = null, decided_at = null where id = $1`,
    [escrow.escrow_id],
  )
  const { dispute_id } = await act('dispute', { ...escrow, reason: 'damaged' })
  expect(await decideAs(operator, dispute_id, 'refund', 12.34)).toBe('already_released')
  expect(processor.whereIs(await paymentOf(escrow))).toEqual({ supplier: 4500, buyer: 0, platform: 0 })
})

test('a disputed order stays held until an operator decides, once', async () => {
  const escrow = await heldEscrow()
  const operator = await addOperator(backend, ['money_movement'])
  await mailed()
  const { dispute_id } = await act('dispute', { ...escrow, reason: 'damaged' })
  expect(await mailed()).toEqual(
    expect.arrayContaining([
      'sales@mill.test: Problem reported: Beans',
      'cafe@example.test: Problem reported: Beans',
      'operator@example.test: Problem reported: Beans',
    ]),
  )
  const ask = (p_status: string) =>
    backend
      .client(operator.token)
      .rpc('marketplace_dispute_set_status', { p_dispute_id: dispute_id, p_status })
  await ask('awaiting_buyer')
  // The jobs are run directly because `mailed` would drop the mail's text, which is what is
  // checked here.
  await runJobs(backend)
  // Its reader may have another store open.
  expect(backend.mails.splice(0)[0]?.text).toContain(`/dashboard-redirect?store=${shop.id}&redirect=`)
  await ask('awaiting_seller')
  expect(await mailed()).toEqual(['sales@mill.test: Your reply is needed: Beans'])
  expect(await act('cancel', escrow)).toBe('wrong_status')
  // Here the buyer tries to decide their own dispute. The answer is ignored, and only the
  // unchanged status counts.
  await act('adjudicate', { dispute_id, remedy: 'refund' })
  expect(await rowOf(escrow)).toMatchObject({ status: 'disputed' })
  const decide = (remedy: string, amount?: number) => decideAs(operator, dispute_id, remedy, amount)
  // The order holds 45, so 45.01 is too much, and 0.001 is less than a cent. `penalty` passes the
  // function's schema but is no remedy for an escrow.
  expect(await Promise.all([decide('refund', 45.01), decide('refund', 0.001), decide('penalty', 5)])).toEqual(
    ['invalid_amount', 'invalid_amount', 'invalid_remedy'],
  )
  backend.settings.platformStripeKey = null
  expect(await decide('release_to_seller')).toBe('no_processor')
  backend.settings.platformStripeKey = 'sk_test_platform'

  // Refused before anything has moved, a decision can be taken back.
  processor.behave('refused')
  expect(await decide('release_to_seller')).toBe('refused')
  processor.behave('well')

  const amounts = [20, 30]
  const outcomes = await Promise.all(amounts.map((amount) => decide('refund', amount)))
  // The decision that loses the race resolves to an error code. A string has no `status`, so it is
  // filtered out, and exactly one amount must remain.
  const applied = amounts.filter((_, index) => outcomes[index].status === 'partially_refunded')
  expect(applied).toHaveLength(1)
  expect(await decide('release_to_seller')).toBe('wrong_status')
  // The join yields one row per audit entry. A single row shows that neither the refused decision
  // nor the one that lost left an entry of its own.
  expect(
    await backend.database.query(
      `select d.status, d.resolution_amount::int as amount, a.actor_user_id from marketplace_disputes d
       join super_admin_audit a on a.target_id = d.id::text and a.action = 'DISPUTE_ADJUDICATE' where d.id = $1`,
      [dispute_id],
    ),
  ).toEqual([{ status: 'resolved', amount: applied[0], actor_user_id: operator.id }])
})

/** The same numbers each time, from 0 up to 1. */
function randomFrom(seed: number) {
  let state = seed
  return () => {
    // The seed must not be 0, or the state would stay 0. The product stays below 2^53 and is
    // therefore exact: 49 × 48271 = 2365279, which gives about 0.0011 as the first number.
    state = (state * 48271) % 2147483647
    return state / 2147483647
  }
}

test('whatever the processor answers and whoever decides at once, each order’s money ends with one side', async () => {
  // The sequence of numbers is fixed, but which of several simultaneous calls draws which number
  // still depends on timing.
  const random = randomFrom(49)
  const pick = <One>(all: readonly One[]) => all[Math.floor(random() * all.length)] as One
  const operators = [await addOperator(backend, ['money_movement']), await addOperator(backend)]
  const orders: { escrow_id: string }[] = []
  for (let count = 0; count < 30; count++) {
    // Of the 30 orders this makes 6 card holds, 4 payments that nobody has seen and 20 held
    // orders.
    if (count % 5 === 4) orders.push((await cardHold()).escrow)
    else orders.push(await (count % 6 ? heldEscrow() : paidUnseen()))
  }
  await mailed()

  const timeout = backend.settings.outboundTimeoutMs
  // With a short timeout, the answers that come late or never do not hold the test up for long.
  backend.settings.outboundTimeoutMs = 100
  processor.behave(() => pick<Mood>(['well', 'late', 'twice', 'never', 'refused']))
  const remedies: [string, number?][] = [['refund'], ['refund', 12.34], ['release_to_seller']]
  const decideDispute = async ({ escrow_id }: { escrow_id: string }) => {
    const [dispute] = await backend.database.query<{ id: string }>(
      'select id from marketplace_disputes where sourcing_escrow_id = $1',
      [escrow_id],
    )
    // Both operators decide at the same moment, each with a remedy of its own, so their verdicts
    // may contradict each other.
    if (dispute) await Promise.all(operators.map((one) => decideAs(one, dispute.id, ...pick(remedies))))
  }
  for (const [index, order] of orders.entries()) {
    // Opening a dispute takes longer than the others, and would seldom come first.
    const actions = index % 2 ? ['dispute'] : ['approve', 'cancel', 'dispute', 'pay']
    const windows = [pick(actions), pick(actions), pick(actions)]
    await Promise.all(windows.map((action) => act(action, { ...order, reason: 'damaged' })))
    await decideDispute(order)
  }
  await runJobs(backend, { mayFail: true })

  processor.behave('well')
  backend.settings.outboundTimeoutMs = timeout
  await follow()
  // What was refused is decided again.
  for (const order of orders) {
    // The answers are ignored, since many orders have ended by now and refuse. This round is for
    // those left over while the processor misbehaved.
    await act('approve', order)
    await decideDispute(order)
  }

  const mails = await mailed()
  const ends: Record<string, number> = {}
  for (const order of orders) {
    const { status } = await rowOf(order)
    ends[status] = (ends[status] ?? 0) + 1
    // A refund of 12.34 leaves 4500 − 1234 = 3266. A status that is no end gives `undefined` here
    // and then `NaN`, so an order that is still open fails the comparison.
    const shares = { released: 4500, partially_refunded: 3266, refunded: 0, cancelled: 0 }[status]
    expect(processor.whereIs(await paymentOf(order)), status).toEqual({
      supplier: shares,
      buyer: 4500 - (shares ?? Number.NaN),
      platform: 0,
    })
  }
  const told = (who: string, subject: string) =>
    mails.filter((mail) => mail === `${who}: ${subject}: Beans`).length
  const disputes = await backend.database.query<{ status: string }>(
    'select status from marketplace_disputes where sourcing_escrow_id = any ($1)',
    [orders.map(({ escrow_id }) => escrow_id)],
  )
  expect(new Set(disputes.map(({ status }) => status))).toEqual(new Set(['resolved']))
  const outcomes = {
    released: 'Payment released',
    partially_refunded: 'Payment divided',
    refunded: 'Payment refunded',
    cancelled: 'Cancelled',
  }
  for (const [status, subject] of Object.entries(outcomes))
    for (const who of ['sales@mill.test', 'cafe@example.test'])
      expect(told(who, subject)).toBe(ends[status] ?? 0)
  const toldOfDisputes = (who: string) => told(who, 'Problem reported') + told(who, 'Cancellation requested')
  for (const who of ['sales@mill.test', 'cafe@example.test'])
    expect(toldOfDisputes(who)).toBe(disputes.length)
  // Two operators are told of each dispute. Those added by earlier tests may be mailed as well,
  // hence a lower bound and not an exact number.
  expect(toldOfDisputes('operator@example.test')).toBeGreaterThanOrEqual(2 * disputes.length)
}, 240_000)

test('a payment that nobody saw is found once the processor answers again, days later', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const escrow = await paidUnseen()
  backend.settings.providerUrls.stripe = 'http://127.0.0.1:9'
  // With the twelve hourly rounds the payment is 82 hours old before the processor can be reached
  // again, and the rounds in between are allowed to fail.
  await moveClock(backend, '70 hours')
  for (let hour = 0; hour < 12; hour++) {
    await moveClock(backend, '1 hour')
    await runJobs(backend, { schedules: [checkHolds], mayFail: true })
  }
  backend.settings.providerUrls.stripe = processor.url
  await follow()
  expect(await rowOf(escrow)).toMatchObject({ status: 'held' })
})

test('a payment that the buyer’s bank has taken back goes to no supplier, until the bank returns it', async () => {
  const [won, lost] = [await heldEscrow(), await heldEscrow()]
  for (const escrow of [won, lost]) {
    // While the bank examines the payment, approving must not pay the supplier. Afterwards a won
    // case is released, and a lost one counts as refunded, which the next check writes into the
    // row.
    Object.assign(await paymentOf(escrow), { chargeback: 'under_review' })
    expect(await act('approve', escrow)).toBe('contested')
    expect(processor.whereIs(await paymentOf(escrow))).toMatchObject({ supplier: 0 })
  }
  Object.assign(await paymentOf(won), { chargeback: 'won' })
  Object.assign(await paymentOf(lost), { chargeback: 'lost' })
  expect(await act('approve', won)).toEqual({ status: 'released' })
  expect(await act('approve', lost)).toBe('already_refunded')
  await follow()
  expect(await rowOf(lost)).toMatchObject({ status: 'refunded' })
})

test('an operator decides over an order whose buyer says nothing, a month after the delivery time', async () => {
  const operator = await addOperator(backend, ['money_movement'])
  const escrow = await heldEscrow()
  await backend.database.query(
    'update sourcing_quotes set lead_time_days = 21 where id = (select quote_id from sourcing_escrows where id = $1)',
    [escrow.escrow_id],
  )
  // The delivery time of 21 days and a month make 51 days. After 50 days and an hour the order is
  // still held, and a day and an hour later it is disputed.
  for (const [wait, status] of Object.entries({ '50 days': 'held', '1 day': 'disputed' })) {
    await mailed()
    await moveClock(backend, wait)
    await follow()
    expect(await rowOf(escrow)).toMatchObject({ status })
  }
  expect(await mailed()).toContain('sales@mill.test: Not approved yet: Beans')
  const [dispute] = await backend.database.query<{ id: string }>(
    'select id from marketplace_disputes where sourcing_escrow_id = $1',
    [escrow.escrow_id],
  )
  await moveClock(backend, '2 days')
  await remindOfWaitingPeople.enqueue(backend.database, {})
  expect(await mailed()).toContainEqual(
    expect.stringMatching(/^operator@.*: Disputes that wait for your decision: \d/),
  )
  await decideAs(operator, String(dispute?.id), 'release_to_seller')
  expect(processor.whereIs(await paymentOf(escrow))).toEqual({ supplier: 4500, buyer: 0, platform: 0 })
})
