import { afterAll, beforeAll, expect, test } from 'vitest'
import { checkHolds } from '../server/wholesale/wholesale.jobs.ts'
import { openAgency } from '../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { moveClock, runJobs } from '../testing/jobs.ts'
import { addOperator } from '../testing/operators.ts'
import { openShop, type Shop } from '../testing/shops.ts'
import { openStandIn } from '../testing/stand-in.ts'

let backend: TestBackend
let shop: Shop
/** The agency's site on which the buyer works. */
let origin: string
let stripe: Awaited<ReturnType<typeof openStandIn>>
/** The state of the one payment that the stand-in knows; null until the buyer has paid. */
let hold: string | null

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Cafe')
  origin = `http://${(await openAgency(backend)).host}`
  const session = () => ({
    id: 'cs_1',
    url: 'https://pay.example/cs_1',
    status: hold ? 'complete' : 'open',
    payment_intent: hold && 'pi_1',
  })
  const intent = (status = hold) => {
    hold = status
    return { id: 'pi_1', status }
  }
  stripe = await openStandIn({
    'POST /v1/checkout/sessions': session,
    'GET /v1/checkout/sessions/cs_1': session,
    'GET /v1/payment_intents/pi_1': () => intent(),
    'POST /v1/payment_intents/pi_1/capture': () => intent('succeeded'),
    'POST /v1/payment_intents/pi_1/cancel': () => intent('canceled'),
  })
  backend.settings.providerUrls.stripe = stripe.url
})
afterAll(() => Promise.all([backend.close(), stripe.close()]))

async function act(action: string, fields: object, by = shop) {
  const body = { action, buyer_store_id: by.id, ...fields }
  const { data, error } = await backend.client(by.token).functions.invoke('sourcing-escrow', {
    body,
    headers: { origin },
  })
  return error ? (await error.context.json()).error.code : data
}

async function heldEscrow() {
  hold = null
  const [listing] = await backend.database.query<{ id: string }>(
    `with supplier as (insert into sourcing_suppliers (display_name, verification_tier, stripe_connect_account_id, contact_email)
       values ('Mill', 'verified_documents', 'acct_1', 'sales@mill.test') returning id)
     insert into sourcing_listings (supplier_id, title, currency, unit_price, moq)
     select id, 'Beans', 'USD', 5, 10 from supplier returning id`,
  )
  expect(await act('submit_rfq', { listing_id: listing?.id, quantity: 9 })).toBe('below_moq')
  const request = { id: crypto.randomUUID(), listing_id: listing?.id, quantity: 10 }
  const { rfq_id } = await act('submit_rfq', request)
  expect(await act('submit_rfq', request)).toEqual({ rfq_id })
  const [quote] = await backend.database.query<{ id: string }>(
    `insert into sourcing_quotes (rfq_id, quantity, currency, unit_price, status) values ($1, 10, 'USD', 4.5, 'sent') returning id`,
    [rfq_id],
  )
  const escrow = await act('accept_quote', { quote_id: quote?.id })
  expect(await act('submit_rfq', request)).toBe('already_sent')
  expect(await act('accept_quote', { quote_id: quote?.id })).toEqual(escrow)

  backend.settings.platformStripeKey = null
  expect(await act('pay', escrow)).toBe('no_processor')
  backend.settings.platformStripeKey = 'sk_test_platform'
  const unpaid = { status: 'pending_payment', checkout_url: 'https://pay.example/cs_1' }
  expect([await act('pay', escrow), await act('pay', escrow), await act('approve', escrow)]).toEqual([
    unpaid,
    unpaid,
    'wrong_status',
  ])
  const asked = stripe.requests.findLast(({ path }) => path === '/v1/checkout/sessions')
  expect(asked?.form.success_url).toBe(`${origin}/procurement?sourcing=orders&paid=${escrow.escrow_id}`)
  hold = 'requires_capture'
  expect(await act('pay', escrow)).toEqual({ status: 'held' })
  return escrow
}

test.each([
  ['approve', 'released', 'succeeded', 'Paid into escrow: Beans'],
  ['cancel', 'cancelled', 'canceled', 'Cancelled: Beans'],
])('the buyer alone may %s a held escrow', async (action, status, outcome, lastMail) => {
  const escrow = await heldEscrow()
  expect(await act(action, escrow, await openShop(backend, 'Other'))).toBe('not_found')
  expect(await act(action, escrow)).toEqual({ status })
  expect(hold).toBe(outcome)
  await runJobs(backend)
  expect(backend.mails.at(-1)).toMatchObject({ to: 'sales@mill.test', subject: lastMail })
})

test('an order whose hold has lapsed is to be paid again, and both sides are told', async () => {
  const escrow = await heldEscrow()
  const status = async () => {
    await moveClock(backend, '1 hour')
    await runJobs(backend, { schedules: [checkHolds] })
    const [row] = await backend.database.query<{ status: string }>(
      'select status from sourcing_escrows where id = $1',
      [escrow.escrow_id],
    )
    return row?.status
  }
  expect(await status()).toBe('held')
  expect(backend.mails.slice(-2).map(({ to, subject }) => [to, subject])).toEqual([
    ['sales@mill.test', 'Request for a quote: Beans'],
    ['sales@mill.test', 'Paid into escrow: Beans'],
  ])
  backend.mails.length = 0
  hold = 'canceled'
  expect(await status()).toBe('pending_payment')
  const recipients = backend.mails.map(({ to }) => to).sort()
  expect(recipients).toEqual([expect.stringMatching(/^cafe-/), 'sales@mill.test'])
  expect(await act('pay', escrow)).toMatchObject({ checkout_url: 'https://pay.example/cs_1' })

  // The buyer pays, and closes the browser before it leads back.
  hold = 'requires_capture'
  expect(await status()).toBe('held')
})

test('a disputed escrow stays held until an operator decides, once', async () => {
  const escrow = await heldEscrow()
  const { dispute_id } = await act('dispute', { ...escrow, reason: 'damaged' })
  expect(await act('cancel', escrow)).toBe('wrong_status')
  await act('adjudicate', { dispute_id, remedy: 'refund' })
  expect(hold).toBe('requires_capture')
  const operator = await addOperator(backend, ['money_movement'])
  const decide = (remedy: string, amount?: number) =>
    act('adjudicate', { dispute_id, remedy, amount }, { ...shop, token: operator.token })
  expect(await decide('refund', 45.01)).toBe('invalid_amount')
  expect(await decide('penalty', 5)).toBe('invalid_remedy')
  backend.settings.platformStripeKey = null
  expect(await decide('release_to_seller')).toBe('no_processor')
  backend.settings.platformStripeKey = 'sk_test_platform'

  const amounts = [20, 30]
  const outcomes = await Promise.all(amounts.map((amount) => decide('refund', amount)))
  const applied = amounts.filter((_, index) => outcomes[index].status === 'partially_refunded')
  expect(applied).toHaveLength(1)
  expect(await decide('release_to_seller')).toBe('not_found')
  expect(
    await backend.database.query(
      `select d.status, d.resolution_amount::int as amount, a.actor_user_id from marketplace_disputes d
       join super_admin_audit a on a.target_id = d.id::text where d.id = $1`,
      [dispute_id],
    ),
  ).toEqual([{ status: 'resolved', amount: applied[0], actor_user_id: operator.id }])
})
