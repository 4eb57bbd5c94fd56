/*
 * Runs the operator's services against a test backend and checks what sellers, buyers and
 * operators are paid, shown and mailed. One database and one operator serve the whole run, so what
 * one test leaves behind is there for the next. openSeller makes a shop with one product, buyFrom
 * places orders through the checkout, and asUser acts as somebody else for one piece of work.
 * Mails and reminders come out of jobs, so a test calls runJobs before it reads backend.mails.
 * Unless a test sets a commission of its own, amounts follow from the base rate of 7.5 percent.
 */
import { createHash, randomUUID } from 'node:crypto'
import { QueryClient } from '@tanstack/react-query'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import {
  remindOfLateOrders,
  remindOfOrdersToShip,
  remindOfStrandedOrders,
} from '../../../backend/server/operator/fulfillment.jobs.ts'
import { remindOfWaitingPeople } from '../../../backend/server/operator/waiting.jobs.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { runJobs } from '../../../backend/testing/jobs.ts'
import { returnUnit } from '../../../backend/testing/online-returns.ts'
import { addOperator } from '../../../backend/testing/operators.ts'
import { addEmployee, openShop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
/**
 * The token of the operator who acts by default. asUser returns to it when its work is done.
 */
let operator: string
/**
 * Only the type is imported here. The module itself is loaded in beforeAll, once the test app is
 * open.
 */
let payouts: typeof import('./payouts-service')

const sql = (text: string, ...values: unknown[]) => backend.database.query(text, values)
/**
 * Takes the first column of the first row, so the query should select a single column. Without a
 * row the result is undefined, whatever the type says; callers that pass an id on rely on a row
 * being there.
 */
const value = async <Value = string>(text: string, ...values: unknown[]) =>
  Object.values((await sql(text, ...values))[0] ?? {})[0] as Value
/**
 * The actions in the order they were noted, which lets a test prove that a repeated call left one
 * entry. Without entries json_agg gives null, not an empty list.
 */
const auditOf = (id: string) =>
  value<string[]>(
    'select json_agg(action order by created_at) from super_admin_audit where target_id = $1',
    id,
  )

beforeAll(async () => {
  backend = await openTestApp()
  payouts = await import('./payouts-service')
  operator = (await addOperator(backend, ['money_movement', 'merchant_admin', 'platform_config'])).token
  // The acting user has to be set before the super admin context is requested, since that request
  // already goes out as the operator.
  actAs(backend, operator)
  await (await import('@/foundation/backend/backend-client')).setSuperAdminContext()
  // This commission names neither merchant nor category, so it is what remains when no other rule
  // applies: 200 sold costs 15, 400 costs 30, 1000 costs 75.
  await backend.database.script(`update deployment_config set mode = 'marketplace';
    insert into marketplace_commissions (name, commission_type, commission_value) values ('Base', 'percentage', 7.5)`)
})
// Takes up the orders that earlier tests left open. Without it a total such as the 185 expected
// for one sale of 200 would include other sellers' sales, and the first row of a cycle could
// belong to somebody else.
beforeEach(() => payouts.runPayoutCycle())
afterAll(() => backend.close())

/**
 * Switches the acting user of the one shared backend, so two calls must not overlap. The work gets
 * a client for the same token, and may just as well call a service that uses the app's own client.
 */
async function asUser<Result>(
  token: string,
  work: (client: ReturnType<TestBackend['client']>) => PromiseLike<Result>,
) {
  actAs(backend, token)
  try {
    // The await matters: without it the finally block would hand the session back to the operator
    // while the work is still under way.
    return await work(backend.client(token))
  } finally {
    actAs(backend, operator)
  }
}

/**
 * Makes a seller whose product can be bought at once: the store is active and approved in the
 * marketplace, trades in KES, and has nine units of a single variant. The helpers in the result
 * are bound to this shop.
 */
async function openSeller(price: number) {
  const shop = await openShop(backend, 'Duka')
  await sql(
    `update stores set currency = 'KES', marketplace_status = 'active', listing_status = 'approved' where id = $1`,
    shop.id,
  )
  const variant = await value(
    `with product as (insert into products (store_id, name, is_online_enabled) values ($1, 'Kikoi', true) returning id)
     insert into product_variants (store_id, product_id, sku, price, is_default) select $1, id, 'K', $2, true from product
     returning id`,
    shop.id,
    price,
  )
  // The tracking row may already exist for a new variant, so the stock is set either way. A
  // missing row would otherwise be needed, and a second one would clash.
  await sql(
    `insert into inventory_tracking (store_id, variant_id, stock) values ($1, $2, 9)
     on conflict (variant_id) do update set stock = 9`,
    shop.id,
    variant,
  )
  const p_store_id = shop.id
  return {
    ...shop,
    variant,
    stock: () => value('select stock::int from inventory_tracking where variant_id = $1', variant),
    // Maps account codes to balances and leaves out those at zero. An account that evens out
    // therefore disappears, and toEqual proves that nothing else was booked. A shop without any
    // balance gives an empty object.
    books: () =>
      value<object>(
        `select coalesce(jsonb_object_agg(account_code, balance), '{}') from chart_of_accounts
         where store_id = $1 and balance <> 0`,
        shop.id,
      ),
    // Passing another token asks for this shop's earnings as a stranger. The result is returned
    // with its error and doesn't throw, so that a test can look at the error code.
    earnings: (token = shop.token) =>
      asUser(token, (client) => client.rpc('get_marketplace_earnings', { p_store_id })),
    // Changes an order as its seller. Here throwOnError turns a refusal into a rejection, which
    // the tests catch with rejects.toThrow; without it a refused change would pass unnoticed.
    change: (p_order_id: string, p_changes: Record<string, string>) =>
      asUser(shop.token, (client) =>
        client.rpc('update_online_order', { p_store_id, p_order_id, p_changes }).throwOnError(),
      ),
  }
}

/** Returns the id of each seller's order. */
async function buyFrom(sellers: { variant: string }[], isPaid = true) {
  // One unit of each variant. Pickup needs no address, which keeps the request short.
  const request = {
    items: sellers.map(({ variant }) => ({ variant_id: variant, quantity: 1 })),
    contact: { fullName: 'Wanjiru', email: 'wanjiru@buyer.test' },
    fulfillment_method: 'pickup',
    payment_method: 'card',
  }
  // Names the checkout in both calls, so the payment below reaches the checkout that was just
  // placed.
  const key = randomUUID()
  const placed = await value<{ amount_minor: number; orders: { id: string }[] }>(
    'select app.place_checkout($1::text::uuid, $2::text::jsonb, null, $1)',
    key,
    JSON.stringify(request),
  )
  // Pays exactly the amount that the checkout asked for. With isPaid false the orders exist, and
  // hold their stock, but stay unpaid.
  if (isPaid) await sql(`select app.apply_checkout_payment($1, $2, 'KES')`, key, placed.amount_minor)
  // Tests take the ids by position, in the order of the sellers passed in. Two variants of the
  // same shop end up in one order, so there the first id is the one to use.
  return placed.orders.map(({ id }) => id)
}

/** What the seller was mailed, without word of single orders. */
async function mailsOnMoney({ ownerId }: { ownerId: string }) {
  const email = await value('select email from users where id = $1', ownerId)
  // The caret belongs to the first alternative alone: subjects that begin with a new order are
  // dropped, and so are those that mention a dispute anywhere.
  return backend.mails.filter(({ to, subject }) => to === email && !/^New order|dispute/.test(subject))
}

test('a seller corrects the phone number of a buyer, but not where the marketplace writes to', async () => {
  const seller = await openSeller(400)
  const [order = ''] = await buyFrom([seller])
  // The address is the one given at the checkout. Sending it along unchanged with a new phone
  // number is accepted; only a different address is refused.
  const given = { customer_phone: '0712 000 111', customer_email: 'wanjiru@buyer.test' }
  await seller.change(order, given)
  await expect(seller.change(order, { customer_email: 'seller@duka.test' })).rejects.toThrow(
    'at the checkout',
  )
  // Read after the refused change, so this also shows that the refusal left both values as they
  // were.
  expect(await value('select to_jsonb(o) from online_orders o where id = $1', order)).toMatchObject(given)
})

test('two cycles with an adjustment between them pay each split once, and books and earnings agree', async () => {
  const [kept, refunding] = [await openSeller(999.99), await openSeller(400)]
  const [, refunded = ''] = await buyFrom([kept, refunding])
  // Refunded before any cycle has run, so this sale never enters a payout: the cycles below give a
  // row for the other seller alone.
  await refunding.change(refunded, { payment_status: 'refunded' })
  // Two cycles at the same time must not pay a sale twice. Their rows are joined, because either
  // of them may be the one that finds it. Commission on 999.99 is 74.99925, rounded to 75, which
  // leaves 924.99.
  const together = await Promise.all([payouts.runPayoutCycle(), payouts.runPayoutCycle()])
  const first = together.flatMap(({ rows }) => rows)
  expect(first).toMatchObject([
    {
      merchant_store_id: kept.id,
      currency: 'KES',
      gross_sales: 999.99,
      commission_deducted: 75,
      net_payout: 924.99,
    },
  ])

  // A second sale of 999.99, for the second cycle. With the clawback of 25 that cycle comes to
  // 999.99 - 75 - 25 = 899.99.
  await buyFrom([kept])
  const clawback = {
    id: randomUUID(),
    merchant_store_id: kept.id,
    net_payout: -25,
    reason: 'Late',
    currency: 'KES',
  }
  await expect(payouts.createPayoutAdjustment({ ...clawback, currency: 'USD' })).rejects.toThrow(
    'paid in KES',
  )
  // Sent twice with the same id, as after a lost response. The second call succeeds but adds
  // nothing: the cycle below takes off 25 once, and the audit holds one entry.
  await payouts.createPayoutAdjustment({ ...clawback, seen: 0 })
  await payouts.createPayoutAdjustment({ ...clawback, seen: 0 })
  // A colleague's attempt has an id of its own, so it can't be told as a repetition by that. It is
  // refused because it claims to have seen no adjustment although there is one by now.
  const colleagues = { ...clawback, id: randomUUID(), reason: 'Was late', seen: 0 }
  await expect(payouts.createPayoutAdjustment(colleagues)).rejects.toThrow('Somebody else has recorded')
  const { rows: second } = await payouts.runPayoutCycle()
  // The new period starts where the first ended, without a gap or an overlap. The lines name each
  // part of the sum, the clawback under its reason.
  expect(second).toMatchObject([
    {
      net_payout: 899.99,
      period_start: first[0]?.period_end,
      lines: [
        { label: 'Sales', amount: 999.99 },
        { label: 'Commission', amount: -75 },
        { label: 'Late', amount: -25 },
      ],
    },
  ])
  // Each period lists the one order that falls into it. If the bounds overlapped, an order would
  // show up in both.
  for (const { period_start, period_end } of [...first, ...second]) {
    expect(await payouts.listPayoutOrderSplits(kept.id, period_start, period_end)).toMatchObject([
      { net_amount: 924.99, currency: 'KES', order_number: expect.stringMatching(/^MKT/) },
    ])
  }

  // Earnings span both cycles: 1999.98 sold, less 150 commission and 25 adjustment, is 1824.98.
  // Nothing has been marked paid yet, so the balance equals the net.
  expect((await kept.earnings()).data).toMatchObject({
    gmv: 1999.98,
    commission_paid: 150,
    adjustments: -25,
    net_payout: 1824.98,
    balance: 1824.98,
    currency: 'KES',
    next_payout_date: first[0]?.period_end,
  })
  // 1105 carries the same 1824.98 as the balance above. Once the payouts are marked paid, the
  // whole sum has moved to 1002 and the other accounts are unchanged.
  expect(await kept.books()).toEqual({ 1105: 1824.98, 4001: 1999.98, 6010: 25, 6017: 150 })
  expect((await refunding.earnings()).data).toMatchObject({ gmv: 0, net_payout: 0, latest_payout: null })
  expect(await refunding.books()).toEqual({ 4001: 400, 4004: 400 })

  const [{ id = '' } = {}] = second
  // The second payout is marked twice, under the same reference and by the same operator. That
  // passes as a repetition, and the audit below still holds a single entry.
  for (const payout of [...first, ...second, { id }]) await payouts.markPayoutPaid(payout.id, 'TR-1')
  // Another reference would mean a second transfer, so it is refused and not taken for a
  // repetition.
  await expect(payouts.markPayoutPaid(id, 'TR-2')).rejects.toThrow('already marked paid')
  // The same reference from another operator isn't a repetition either: two people may each have
  // sent the money, so the second is told.
  const { token: colleague } = await addOperator(backend, ['money_movement'])
  await asUser(colleague, () =>
    expect(payouts.markPayoutPaid(id, 'TR-1')).rejects.toThrow('If you sent the money too'),
  )
  // An adjustment is kept as a payout with an id of its own. The cycle has made it part of the
  // second payout, so it can't be paid by itself any more.
  await expect(payouts.markPayoutPaid(clawback.id, 'TR-2')).rejects.toThrow('part of a later one')
  expect(await kept.books()).toEqual({ 1002: 1824.98, 4001: 1999.98, 6010: 25, 6017: 150 })
  expect(await auditOf(clawback.id)).toEqual(['CREATE_PAYOUT_ADJUSTMENT'])
  expect(await auditOf(id)).toEqual(['MARK_PAYOUT_PAID'])
  // Neither another seller nor a cashier of the same shop may read the earnings. 42501 is
  // PostgreSQL's code for insufficient privilege.
  for (const stranger of [refunding.token, await addEmployee(backend, kept, 'cashier')]) {
    expect((await kept.earnings(stranger)).error?.code).toBe('42501')
  }
})

test('earnings cover the month of the seller’s own time zone', async () => {
  const seller = await openSeller(200)
  await buyFrom([seller])
  // Fourteen hours ahead of UTC.
  await sql(`update stores set timezone = 'Pacific/Kiritimati' where id = $1`, seller.id)
  const earned = []
  // The split is dated to the very start of the month in the store's time zone, which counts, and
  // then one second earlier, which belongs to the month before. Counting by UTC would get at least
  // one of the two wrong.
  for (const before of ['0 seconds', '1 second']) {
    await sql(
      `update marketplace_order_splits set created_at = date_trunc('month', now(), 'Pacific/Kiritimati') - $2::text::interval
       where merchant_store_id = $1`,
      seller.id,
      before,
    )
    earned.push((await seller.earnings()).data?.gmv)
  }
  expect(earned).toEqual([200, 0])
})

// Both sales were made in KES. The change of currency leaves them as they are, so earnings and the
// payout remain in KES: of 400 sold 200 is refunded, and 200 less 15 commission is 185.
test('a seller who has changed their currency since is still paid, and reads, what is due from before', async () => {
  const seller = await openSeller(200)
  const [refunded = ''] = await buyFrom([seller])
  await buyFrom([seller])
  await sql(`update stores set currency = 'USD' where id = $1`, seller.id)
  // Refunded only after the currency has changed, so the refund too has to be booked in the
  // currency of the sale.
  await seller.change(refunded, { payment_status: 'refunded' })
  expect((await seller.earnings()).data).toMatchObject({ currency: 'KES', gmv: 200, balance: 185 })
  const [payout] = (await payouts.runPayoutCycle()).rows
  expect(payout).toMatchObject({ currency: 'KES', net_payout: 185 })
  await payouts.markPayoutPaid(payout?.id ?? '', 'TR-1')
  expect(await seller.books()).toEqual({ 1002: 185, 4001: 400, 4004: 200, 6017: 15 })
})

test('an order cancelled after its payout comes off the next one, once', async () => {
  const seller = await openSeller(200)
  const [order = ''] = await buyFrom([seller])
  expect((await payouts.runPayoutCycle()).total_net).toBe(185)
  await seller.change(order, { order_status: 'cancelled' })
  // The earnings drop the sale at once, without waiting for the cycle that takes it off a payout.
  expect((await seller.earnings()).data?.gmv).toBe(0)
  // The first payout isn't transferred yet, so both come out even.
  expect((await payouts.runPayoutCycle()).rows).toMatchObject([{ net_payout: 0, status: 'settled' }])
  // Cancelling has already taken the sale back. Marking the same order as refunded must not do so
  // again, so the next cycle finds nothing to settle and makes no payout.
  await seller.change(order, { payment_status: 'refunded' })
  expect((await payouts.runPayoutCycle()).count).toBe(0)
})

test('three cycles with a late refund, a penalty and a bounced transfer pay the seller what is due', async () => {
  const { adjudicateDispute } = await import('../disputes/disputes-service')
  // The seller gets a second product at 400, so that one order can be refunded in full while the
  // other, at 1000, goes into a dispute.
  const [seller, small] = [await openSeller(1000), { variant: '' }]
  small.variant = await value(
    `with product as (insert into products (store_id, name, is_online_enabled) values ($1, 'Leso', true) returning id)
     insert into product_variants (store_id, product_id, sku, price, is_default) select $1, id, 'L', 400, true from product
     returning id`,
    seller.id,
  )
  await sql(
    'insert into inventory_tracking (store_id, variant_id, stock) values ($1, $2, 9)',
    seller.id,
    small.variant,
  )
  const balance = async () => (await seller.earnings()).data?.balance
  const [late = ''] = await buyFrom([small])
  const [damaged = ''] = await buyFrom([seller])
  // Both sales are in the first payout: 1400 less 105 commission is 1295. Marking it paid brings
  // the balance to 0.
  const [first] = (await payouts.runPayoutCycle()).rows
  await payouts.markPayoutPaid(first?.id ?? '', 'TR-1')
  expect([first?.net_payout, await balance()]).toEqual([1295, 0])

  await seller.change(late, { payment_status: 'refunded' })
  const dispute = `insert into marketplace_disputes (order_id, reason) values ($1, 'damaged') returning id`
  await adjudicateDispute(await value(dispute, damaged), 'penalty', 300)
  // The refund takes back 400 but returns its commission of 30, and the penalty takes 300: -400 +
  // 30 - 300 = -670. The payout is negative, as the seller has already received the first one.
  const [second] = (await payouts.runPayoutCycle()).rows
  expect([second?.net_payout, await balance()]).toEqual([-670, -670])

  // The transfer bounces, and is noted twice with the same effect as once. The seller is now due
  // 1295 - 670 = 625.
  for (const _ of ['', 'repeated']) await payouts.markPayoutFailed(first?.id ?? '', 'TR-1', 'Account closed')
  await expect(payouts.markPayoutPaid(first?.id ?? '', 'TR-1')).rejects.toThrow('has failed')
  expect([(await seller.books()) as object, await balance()]).toMatchObject([{ 1105: 625 }, 625])

  // One more sale at 400 brings 370 after commission. The third payout gathers up everything that
  // is open: 370 + 1295 - 670 = 995.
  await buyFrom([small])
  // The first statement asks for a bank account, as there was none. From here on there is one, so
  // the later statement can say that the total will be transferred.
  await sql(
    `insert into invoice_payment_settings
       (store_id, method_name, method_type, instructions, account_details, display_order, qr_code_data)
     values ($1, 'Bank', 'bank_transfer', '', '{"account_number": "1"}', 0, '')`,
    seller.id,
  )
  const [third] = (await payouts.runPayoutCycle()).rows
  expect(third).toMatchObject({ gross_sales: 400, commission_deducted: 30, net_payout: 995 })
  expect(third?.lines.map(({ amount }) => amount)).toEqual([400, -30, 1295, -670])
  // Still refused after the third cycle: the failed payout is now contained in the third, and
  // paying both would send 1295 twice.
  await expect(payouts.markPayoutPaid(first?.id ?? '', 'TR-1')).rejects.toThrow('has failed')
  await payouts.markPayoutPaid(third?.id ?? '', 'TR-2')

  // Sales of 1800, less 400 refunded, 300 penalty and 105 commission, leave the 995 that was
  // transferred. The earnings below start from 1400 because the refunded sale is already off.
  expect(await seller.books()).toEqual({ 1002: 995, 4001: 1800, 4004: 400, 6010: 300, 6017: 105 })
  expect((await seller.earnings()).data).toMatchObject({
    gmv: 1400,
    commission_paid: 105,
    adjustments: -300,
    net_payout: 995,
    balance: 0,
    latest_payout: { status: 'paid', payout_reference: 'TR-2', lines: third?.lines },
  })
  await runJobs(backend)
  const mails = await mailsOnMoney(seller)
  // The mails come in the order of the events, and the transfer that failed twice is reported
  // once.
  expect(mails.map(({ subject }) => subject)).toEqual([
    'Payout statement for Duka: KES 1,295.00',
    'KES 1,295.00 is on its way to Duka',
    'Duka owes the marketplace KES 670.00',
    'The payout of KES 1,295.00 to Duka has failed',
    'Payout statement for Duka: KES 995.00',
    'KES 995.00 is on its way to Duka',
  ])
  expect(mails[0]?.text).toContain('Please add your bank account')
  expect(mails[3]?.text).toContain(encodeURIComponent('&section=payment-instructions'))
  expect(mails[4]?.text).toContain('will transfer the total to you')
  // Finds the three lines in this order and allows others between them. The amounts named come to
  // -700; the commission of 30 that is returned makes up the difference to -670.
  expect(mails[2]?.text).toMatch(
    /Refunds and cancellations: -KES 400\.00\n(.+\n)*Penalty on order \S+: -KES 300\.00\n(.+\n)*Total: -KES 670\.00\n/,
  )
})

test('a seller whose repayment bounced reads that they still owe it', async () => {
  const seller = await openSeller(200)
  // A negative adjustment stands for money the seller owes. Marking it paid means here that the
  // seller has sent it, and the amount passed along has to be negative too.
  const owed = { merchant_store_id: seller.id, net_payout: -40, reason: 'Refund', currency: 'KES' }
  const { id } = await payouts.createPayoutAdjustment({ id: randomUUID(), ...owed })
  await payouts.markPayoutPaid(id, 'TR-1', -40)
  await payouts.markPayoutFailed(id, 'TR-1', 'Cheque came back')
  await runJobs(backend)
  const mail = (await mailsOnMoney(seller)).at(-1)
  // When that money comes back, the mail must not promise a new transfer to the seller. It repeats
  // the reason and says that the debt remains.
  expect(mail?.subject).toBe('Duka owes the marketplace KES 40.00')
  expect(mail?.text).toContain('Cheque came back. You still owe this. It comes off your next payout.')
})

test('a window that still shows a bounced transfer leaves the one that replaced it paid', async () => {
  const seller = await openSeller(500)
  await buyFrom([seller])
  const shown = async () => (await seller.earnings()).data?.latest_payout
  const [payout] = (await payouts.runPayoutCycle()).rows
  const id = payout?.id ?? ''
  await payouts.markPayoutPaid(id, 'TR-1')
  await payouts.markPayoutFailed(id, 'TR-1', 'Account closed')
  expect(await shown()).toMatchObject({ status: 'failed', failure_reason: 'Account closed' })
  // After a failure the same payout can be paid under a new reference, which also clears the
  // reason of the failure.
  await payouts.markPayoutPaid(id, 'TR-2')
  expect(await shown()).toMatchObject({ status: 'paid', failure_reason: null })
  // An outdated window still sends TR-1. The reference no longer matches the one that is paid, so
  // the call is refused, and the payout stays paid.
  await expect(payouts.markPayoutFailed(id, 'TR-1', 'Account closed')).rejects.toThrow(
    'TR-2 has taken its place',
  )
  expect(await value('select status from marketplace_payouts where id = $1', id)).toBe('paid')
})

// Covers an operator who transfers payouts from a list loaded before the last cycle. The second
// payout already contains the first, so sending the first alone pays 1850 where 925 is due, and
// sending both pays 2775. The order in which they are noted makes no difference to the sum.
test.each([
  { sent: [1], received: 1850 },
  { sent: [2, 1], received: 2775 },
  { sent: [1, 2], received: 2775 },
])(
  'the seller owes what was transferred beyond a cycle that ran meanwhile: payouts $sent',
  async ({ sent, received }) => {
    const seller = await openSeller(1000)
    await buyFrom([seller])
    const [refunded = ''] = await buyFrom([seller])
    const [first] = (await payouts.runPayoutCycle()).rows
    await seller.change(refunded, { payment_status: 'refunded' })
    const [second] = (await payouts.runPayoutCycle()).rows
    // Two sales bring 1850. The refund of one takes off 925, so the second payout, which takes in
    // the first, comes to 925.
    expect([first?.net_payout, second?.net_payout]).toEqual([1850, 925])
    for (const one of sent) {
      const { id = '', net_payout } = (one === 1 ? first : second) ?? {}
      // The net is what the operator saw when sending. Noting the same transfer twice counts once.
      for (const _ of ['', 'repeated']) await payouts.markPayoutPaid(id, `TR-${one}`, net_payout)
    }
    // What was due is 925; anything received beyond that is owed. With 1850 received the balance
    // is -925, with 2775 it is -1850, and 1105 in the books agrees.
    expect((await seller.earnings()).data?.balance).toBe(925 - received)
    expect(await seller.books()).toMatchObject({ 1002: received, 1105: 925 - received })

    for (const _ of [1, 2, 3]) await buyFrom([seller])
    const [third] = (await payouts.runPayoutCycle()).rows
    // Three more sales make four that count, 3700 in all, less what the seller already has: 1850
    // or 925.
    expect(third?.net_payout).toBe(4 * 925 - received)
    // Looks at the payouts of the whole database, not just this seller's: the lines of a payout
    // have to add up to its net, also after a payout was sent beyond what was due.
    const unbalanced = await sql(
      `select from marketplace_payouts
       where net_payout <> (select sum((line ->> 'amount')::numeric) from jsonb_array_elements(lines) line)`,
    )
    expect(unbalanced).toEqual([])
  },
)

test('a seller whose store is closed hears what is open, and can answer where the money goes', async () => {
  const { suspendMerchant } = await import('../merchants/merchants-service')
  const [leaving, owing] = [await openSeller(1000), await openSeller(1000)]
  const [, refunded = ''] = await buyFrom([leaving, owing])
  // Both sellers get 925 for a sale of 1000. Using the id in the reference keeps the two transfers
  // apart, and the failure below names the same one.
  for (const { id, net_payout } of (await payouts.runPayoutCycle()).rows) {
    await payouts.markPayoutPaid(id, `TR-${id}`)
    expect(net_payout).toBe(925)
  }
  await owing.change(refunded, { payment_status: 'refunded' })
  for (const { id } of [leaving, owing]) await suspendMerchant(id, 'Leaves')
  // At this point the seller has a single payout, so the query needs no further condition. It must
  // run before the next cycle, which may add another.
  const id = await value('select id from marketplace_payouts where merchant_store_id = $1', leaving.id)
  await payouts.markPayoutFailed(id, `TR-${id}`, 'Account closed')
  await runJobs(backend)
  // Told on closing, before any cycle has turned the refund into a negative payout. The amount is
  // the 925 that was transferred for the sale, not its price of 1000.
  expect((await mailsOnMoney(owing)).at(-1)?.text).toContain('You still owe us KES 925.00.')
  await payouts.runPayoutCycle()
  await runJobs(backend)
  // A closed store has no next payout to take the debt from, so the mail asks for the money and
  // needs an address that replies can go to.
  expect((await mailsOnMoney(owing)).at(-1)).toMatchObject({
    replyTo: expect.any(String),
    text: expect.stringContaining('reply to this mail to pay it'),
  })
  const bounced = (await mailsOnMoney(leaving)).at(-1)
  expect(bounced).toMatchObject({
    replyTo: expect.any(String),
    text: expect.stringContaining('reply to this mail'),
  })
  // The page with the earnings would be of no use to somebody whose store is closed, so the mail
  // offers a reply in its place.
  expect(bounced?.text).not.toContain('/settings/earnings')
})

// Cancelling a paid order and marking it as refunded both leave money to send back to the buyer,
// and both have to reach the same list.
test.each<Record<string, string>>([{ payment_status: 'refunded' }, { order_status: 'cancelled' }])(
  'the operator finds the refund of an order changed to %o, and the seller reads that it was sent',
  async (change) => {
    const seller = await openSeller(800)
    const [order = ''] = await buyFrom([seller])
    await seller.change(order, change)
    // The list covers the whole marketplace, and other tests leave refunds in it. The price of 800
    // picks out the one made here.
    const toSend = async () => (await payouts.listRefundsToSend()).filter(({ amount }) => amount === 800)
    const [refund] = await toSend()
    expect(refund).toMatchObject({ amount: 800, store_name: 'Duka' })
    const id = refund?.id ?? ''
    await payouts.markMarketplaceRefundSent(id)
    // A repeated click by the same operator is accepted and leaves one audit entry. A colleague,
    // however, may have sent the money as well, so they get an error that warns of paying twice.
    await payouts.markMarketplaceRefundSent(id)
    expect(await toSend()).toEqual([])
    const colleague = await addOperator(backend, ['money_movement'])
    await sql(`update users set name = 'Cy' where id = $1`, colleague.id)
    await expect(asUser(colleague.token, () => payouts.markMarketplaceRefundSent(id))).rejects.toThrow(
      /already noted .* twice/,
    )
    expect(await auditOf(id)).toEqual(['MARK_REFUND_SENT'])
    // Read without a filter as the seller. The one row shows that the refunds of other stores,
    // which are in the table too, stay hidden.
    const seen = await asUser(seller.token, (client) => client.from('refunds').select('sent_at, sent_by'))
    expect(seen.data).toEqual([{ sent_at: expect.any(String), sent_by: expect.any(String) }])
  },
)

test('a cancelled order leaves the books with the earnings, and its refund is not booked again', async () => {
  const seller = await openSeller(200)
  await sql(
    `insert into tax_settings (store_id, default_tax_rate, prices_include_tax) values ($1, 16, false)
     on conflict (store_id) do update set default_tax_rate = 16, prices_include_tax = false`,
    seller.id,
  )
  const [order = ''] = await buyFrom([seller])
  // Tax of 16 percent comes on top of the price: 200 + 32 - 15 commission makes 217 in 1105.
  expect(await seller.books()).toEqual({ 1105: 217, 2101: 32, 4001: 200, 6017: 15 })
  // The order is first cancelled and then marked as refunded. After either step the books have to
  // be the same; a second booking would raise 4004 to 400.
  for (const [column, status] of Object.entries({ order_status: 'cancelled', payment_status: 'refunded' })) {
    await seller.change(order, { [column]: status })
    expect(await seller.books()).toEqual({ 4001: 200, 4004: 200 })
    expect((await seller.earnings()).data).toMatchObject({ net_payout: 0 })
  }
})

// The seller has already made good the return with store credit or other goods. The later change
// of the order must therefore not take the sale off their payout as well, so 185 is still due for
// the 200.
test.each([
  ['store credit', 'cancelled', { 2300: 200, 4001: 200 }],
  ['an exchange', 'cancelled', { 4001: 400 }],
  ['an exchange', 'refunded', { 4001: 400 }],
])('what the seller gave back as %s is still paid out when the order is %s', async (given, status, books) => {
  const seller = await openSeller(200)
  await sql(`update stores set settings = '{"returns_enabled": true}' where id = $1`, seller.id)
  const [order = ''] = await buyFrom([seller])
  const source_item_id = await value('select id from online_order_items where order_id = $1', order)
  await asUser(seller.token, async (client) => {
    // The steps build on one another: the return has to exist and be approved before it can be
    // processed, either as an exchange for another unit or as store credit.
    const { data: p_return_id } = await client
      .rpc('create_return', {
        p_store_id: seller.id,
        p_channel: 'online',
        p_online_order_id: order,
        p_return_type: 'exchange',
        p_reason_code: 'other',
        p_items: [{ source_item_id, quantity: 1 }],
      })
      .throwOnError()
    const request = { p_store_id: seller.id, p_return_id }
    const p_replacements = [{ variant_id: seller.variant, quantity: 1 }]
    await client.rpc('approve_return', request).throwOnError()
    if (given === 'an exchange')
      await client.rpc('process_exchange', { ...request, p_replacements }).throwOnError()
    else await client.rpc('process_return', { ...request, p_process_type: 'store_credit' }).throwOnError()
  })
  // The two words belong to different columns: an order is cancelled through order_status, but
  // refunded through payment_status.
  await seller.change(order, { [status === 'cancelled' ? 'order_status' : 'payment_status']: status })
  expect((await payouts.runPayoutCycle()).total_net).toBe(185)
  // The first three amounts are common to all cases, 400 together. The rest of the expectation,
  // 200 and 200 or a single 400, comes to the same sum.
  expect(await seller.books()).toEqual({ 1105: 185, 4004: 200, 6017: 15, ...books })
})

test('the operator ships the paid orders that it fulfils, and the shopper is told who brings them', async () => {
  const {
    countWaitingOrders,
    listFulfillmentQueue,
    operatorFulfillTransition: move,
  } = await import('../fulfillment/fulfillment-service')
  const [ours, theirs] = [await openSeller(100), await openSeller(100)]
  await sql(`update stores set fulfillment_mode = 'operator' where id = $1`, ours.id)
  // The first purchase gives two orders, one for each seller, so shipped and foreign share a
  // checkout. The last order is placed without payment.
  const [shipped = '', foreign = '', cancelled = '', unpaid = ''] = [
    ...(await buyFrom([ours, theirs])),
    ...(await buyFrom([ours])),
    ...(await buyFrom([ours], false)),
  ]
  // Neither the unpaid order nor that of the seller who ships for themselves is in the queue, and
  // trying to ship them anyway is refused.
  expect(await listFulfillmentQueue('confirmed')).toMatchObject([
    { order_id: shipped, is_pickup: true },
    { order_id: cancelled },
  ])
  expect(await countWaitingOrders()).toEqual({ confirmed: 2 })
  for (const id of [foreign, unpaid]) await expect(move(id, 'ship')).rejects.toThrow('does not fulfil')

  // The seller can't mark as shipped what the marketplace ships, even though the order is from
  // their own store.
  await expect(ours.change(shipped, { order_status: 'shipped' })).rejects.toThrow(
    'The marketplace ships this order',
  )
  await move(shipped, 'ship', { trackingNumber: 'KE-7781', carrier: 'Boda Express' })
  await expect(move(shipped, 'cancel')).rejects.toThrow('Cannot cancel an order that is shipped.')
  await move(shipped, 'deliver')
  // A refund blocks shipping, but the order still has to leave the queue, so cancelling it remains
  // possible.
  await ours.change(cancelled, { payment_status: 'refunded' })
  await expect(move(cancelled, 'ship')).rejects.toThrow('This order was refunded.')
  await move(cancelled, 'cancel')
  // Three of the nine units were ordered. The cancelled one has come back; the shipped one is
  // gone, and the unpaid order still holds its own.
  expect(await ours.stock()).toBe(7)
  await runJobs(backend)
  expect(backend.mails.filter(({ text }) => text?.includes('KE-7781'))).toMatchObject([
    {
      to: 'wanjiru@buyer.test',
      text: expect.stringContaining('Carrier: Boda Express\nTracking number: KE-7781'),
    },
  ])
  const shopper = await openShop(backend, 'Shopper')
  // The order was placed without an account. Giving its checkout a shopper afterwards lets
  // somebody read it as their own and see the tracking number.
  await sql(
    `with profile as (
       insert into marketplace_customers (user_id, full_name, email) values ($1, 'Wanjiru', 'wanjiru@buyer.test')
       returning id)
     update app.shop_checkouts set shopper_id = (select id from profile)
     where id = (select checkout_id from app.checkout_orders where order_id = $2)`,
    shopper.ownerId,
    shipped,
  )
  const { data: seen } = await asUser(shopper.token, (client) => client.rpc('get_shopper_orders', {}))
  expect(seen?.find(({ id }) => id === shipped)).toMatchObject({
    tracking_number: 'KE-7781',
    carrier: 'Boda Express',
  })
  // The refused attempt to cancel left no entry, only the two moves that took effect.
  expect(await auditOf(shipped)).toEqual(['OPERATOR_FULFILL_SHIP', 'OPERATOR_FULFILL_DELIVER'])
})

test('operators are reminded once a day of the orders that nobody has accepted for them', async () => {
  const { operatorFulfillTransition: move } = await import('../fulfillment/fulfillment-service')
  const seller = await openSeller(100)
  await sql(`update stores set fulfillment_mode = 'operator' where id = $1`, seller.id)
  // Three orders for three cases: one gets accepted, one is left to grow old, and one stays new.
  // Only the second should be counted.
  const orders = [...(await buyFrom([seller])), ...(await buyFrom([seller])), ...(await buyFrom([seller]))]
  const [accepted = '', forgotten = ''] = orders
  await move(accepted, 'accept')
  // Added here, so that this address has received nothing before and each reminder it gets belongs
  // to this test.
  const colleague = await addOperator(backend, ['money_movement'])
  const remind = async () => {
    await remindOfOrdersToShip.enqueue(backend.database, {})
    await runJobs(backend)
    return backend.mails.filter(({ to }) => to === colleague.email).map(({ subject }) => subject)
  }
  // Nothing is old enough yet. Past 25 hours the accepted order still isn't counted, since
  // somebody has taken it on.
  expect(await remind()).toEqual([])
  await sql(
    `update online_orders set created_at = now() - interval '25 hours' where id::text in ($1, $2)`,
    accepted,
    forgotten,
  )
  // The second round runs on the same day and must add no mail: the list is still one long.
  for (const _ of ['first', 'second'])
    expect(await remind()).toEqual(['Orders that wait for you to ship them: 1'])
})

test('operators are reminded once a day of people who wait for a decision, an answer or a refund', async () => {
  const seller = await openSeller(100)
  const [order = ''] = await buyFrom([seller])
  // Cancelling a paid order makes a refund that is to be sent. It is new at first, so the first
  // round doesn't mention it.
  await seller.change(order, { order_status: 'cancelled' })
  // A piece of SQL, not a date: it is put into the statements as text and works out the time in
  // the database.
  const yesterday = `now() - interval '25 hours'`
  await sql(
    `insert into merchant_listing_reviews (merchant_store_id, status, submitted_at) values ($1, 'pending', ${yesterday})`,
    seller.id,
  )
  await backend.database.script(`
    insert into merchant_applications (applicant_name, applicant_email, business_name, created_at)
      values ('Ada', 'ada@pots.test', 'Pots', ${yesterday});
    insert into agency_applications (business_name, created_at) values ('Studio', ${yesterday});
    insert into agency_b2b_conversion_requests (store_id, vendor_type, requested_at)
      values ('${seller.id}', 'wholesaler', ${yesterday});
    insert into contact_submissions (name, email, message, created_at) values ('Vi', 'vi@visitor.test', 'Hello', ${yesterday})`)
  const colleague = await addOperator(backend)
  const remind = async () => {
    await remindOfWaitingPeople.enqueue(backend.database, {})
    await runJobs(backend)
    return backend.mails.filter(({ to }) => to === colleague.email).map(({ subject }) => subject)
  }
  const reminders = [
    'Sellers who wait for you to admit them: 1',
    'Sellers who wait for you to review their products: 1',
    'Agencies that wait for you to admit them: 1',
    'Stores that wait for you to let them sell wholesale: 1',
    'Messages that wait for your answer: 1',
  ]
  expect(await remind()).toEqual(reminders)
  // Now the refund is old enough. The round adds this one line, and the five from before aren't
  // sent again on the same day.
  await sql(`update refunds set created_at = ${yesterday} where online_order_id = $1`, order)
  expect(await remind()).toEqual([...reminders, 'Refunds that wait for you to send them: 1'])
})

test('operators are reminded of what shoppers have paid for in a closed store, until they ship it themselves', async () => {
  const { suspendMerchant } = await import('../merchants/merchants-service')
  const seller = await openSeller(100)
  await buyFrom([seller])
  await sql(
    `update online_orders set created_at = now() - interval '25 hours' where store_id = $1`,
    seller.id,
  )
  const remind = async () => {
    // A fresh operator for each round, so the filter on the address below shows the mails of that
    // round alone.
    const colleague = await addOperator(backend, ['merchant_admin'])
    // Clears the note that the reminder was sent, which would hold back the next round on the same
    // day.
    await sql(`delete from auth.attempts where what = 'stranded orders'`)
    await remindOfStrandedOrders.enqueue(backend.database, {})
    await runJobs(backend)
    return backend.mails.filter(({ to }) => to === colleague.email).map(({ subject }) => subject)
  }
  // The order is old but its store is open, so the seller can still ship it. Closing the store is
  // what strands it, and handing the shipping to the operator resolves that.
  expect(await remind()).toEqual([])
  await suspendMerchant(seller.id, 'Fraud')
  expect(await remind()).toEqual(['Paid orders of closed stores that nobody ships: 1'])
  await sql(`update stores set fulfillment_mode = 'operator' where id = $1`, seller.id)
  expect(await remind()).toEqual([])
})

/**
 * Writes the wished time into the checkout that the order came from, found through the group they
 * share. An order with such a time isn't late before it, however old it is.
 */
const chooseTimeInTwoDays = (order: string) =>
  sql(
    `update app.shop_checkouts c set request = request || jsonb_build_object('scheduled_for', now() + interval '2 days')
     from online_orders o where o.id = $1 and c.group_id = o.marketplace_order_group_id`,
    order,
  )

test('sellers are reminded once a day of paid orders that were not shipped in time, and operators after a week', async () => {
  const seller = await openSeller(100)
  await sql(`update stores set store_name = 'Late Duka' where id = $1`, seller.id)
  // These three are aged below. Only the first should count as late: the second has been shipped,
  // and the third is wanted at a time that is still to come. The two orders after them are new,
  // and one of those is also unpaid.
  const [late = '', shipped = '', wanted = ''] = [
    ...(await buyFrom([seller])),
    ...(await buyFrom([seller])),
    ...(await buyFrom([seller])),
  ]
  await buyFrom([seller])
  await buyFrom([seller], false)
  await seller.change(shipped, { order_status: 'shipped' })
  await chooseTimeInTwoDays(wanted)
  const age = (days: number) =>
    sql(
      `update online_orders set created_at = now() - $4 * interval '1 day' where id::text in ($1, $2, $3)`,
      late,
      shipped,
      wanted,
      days,
    )
  const number = await value('select order_number from online_orders where id = $1', late)
  await sql(`delete from auth.attempts where what = 'late orders'`)
  // The name of the store sets these mails to operators apart from those about late orders of
  // other sellers.
  const told = () => backend.mails.filter(({ text }) => text?.includes('Stores: Late Duka.'))
  // The check at the top of the loop covers the time before the first round and after it: at four
  // days operators haven't been told yet. After nine days they have.
  for (const days of [4, 9]) {
    expect(told()).toEqual([])
    await age(days)
    await remindOfLateOrders.enqueue(backend.database, {})
    await runJobs(backend)
  }
  // One mail although two rounds have run, as both fall on the same day. It names the late order
  // alone.
  expect(
    backend.mails.filter(({ subject }) => subject === 'Paid orders of Late Duka that wait for you: 1'),
  ).toMatchObject([{ text: expect.stringContaining(`not marked as shipped: ${number}.`) }])
  expect(told().length).toBeGreaterThan(0)
  // As many addresses as mails: no operator was told twice.
  expect(new Set(told().map(({ to }) => to)).size).toBe(told().length)
})

// For an order of 1000. A refund of 200 leaves 800, less 60 commission, 740. A penalty of 200
// leaves the sale and its commission alone: 1000 - 75 - 200 = 725. Releasing the money ignores the
// amount and gives 925.
test.each([
  ['refund', 740, { 1105: 740, 4001: 1000, 4004: 200, 6017: 60 }, {}],
  ['penalty', 725, { 1105: 725, 4001: 1000, 6010: 200, 6017: 75 }, { 1105: -200, 6010: 200 }],
  ['release_to_seller', 925, { 1105: 925, 4001: 1000, 6017: 75 }, {}],
] as const)('an order dispute decided by %s pays out %d', async (remedy, net, books, afterRefund) => {
  const { adjudicateDispute, setDisputeStatus } = await import('../disputes/disputes-service')
  const seller = await openSeller(1000)
  const [order = ''] = await buyFrom([seller])
  const id = await value(
    `insert into marketplace_disputes (order_id, reason) values ($1, 'damaged') returning id`,
    order,
  )
  await setDisputeStatus(id, 'under_review')
  // One cent above the total is refused. Neither this nor the attempt with store credit decides
  // the dispute, so the real decision below still goes through.
  await expect(adjudicateDispute(id, 'refund', 1000.01)).rejects.toThrow('at most the total')
  await expect(adjudicateDispute(id, 'store_credit', 200)).rejects.toThrow(
    'No online checkout takes store credit',
  )
  await adjudicateDispute(id, remedy, 200)
  // A decision is final: neither repeating it nor reopening the dispute works, which keeps the
  // remedy from being booked twice.
  await expect(adjudicateDispute(id, remedy, 200)).rejects.toThrow('This dispute is closed.')
  await expect(setDisputeStatus(id, 'awaiting_buyer')).rejects.toThrow('This dispute is closed.')
  expect((await payouts.runPayoutCycle()).total_net).toBe(net)
  expect(await seller.books()).toEqual(books)

  // The rest of the order is refunded after the decision. 4004 ends at 1000, not 1200, so the 200
  // given back before isn't counted again. A penalty outlasts the refund: the seller still owes
  // those 200.
  await seller.change(order, { payment_status: 'refunded' })
  expect(await seller.books()).toEqual({ 4001: 1000, 4004: 1000, ...afterRefund })
})

test('both sides are mailed when a dispute needs their answer, and what was decided', async () => {
  const { adjudicateDispute, setDisputeStatus } = await import('../disputes/disputes-service')
  const seller = await openSeller(1000)
  await sql(`update stores set store_name = 'Clay House' where id = $1`, seller.id)
  const [order = ''] = await buyFrom([seller])
  const id = await value(
    `insert into marketplace_disputes (order_id, reason) values ($1, 'Came broken') returning id`,
    order,
  )
  await setDisputeStatus(id, 'awaiting_seller')
  // Each status is set twice, as by a double click. The second time must not mail anybody again.
  await setDisputeStatus(id, 'awaiting_seller')
  await setDisputeStatus(id, 'awaiting_buyer')
  await setDisputeStatus(id, 'awaiting_buyer')
  // Gives the buyer's mail an address for replies. It is removed again right after the jobs have
  // run, because a later test compares the whole branding and would find one key too many.
  await sql(`update deployment_config set branding = branding || '{"support_email": "help@market.test"}'`)
  await runJobs(backend)
  await sql(`update deployment_config set branding = branding - 'support_email'`)
  const questions = backend.mails.filter(({ subject }) => subject.endsWith('needs your reply'))
  // The buyer's question has this subject; the seller's is found below by the name of the store in
  // its subject.
  expect(questions).toMatchObject([{ to: 'wanjiru@buyer.test', replyTo: 'help@market.test' }])

  await adjudicateDispute(id, 'penalty', 200)
  await runJobs(backend)
  const mails = backend.mails.filter(({ subject }) => subject.includes('Clay House'))
  // One mail with the question and one with the decision. They are compared without regard to
  // their order.
  expect(mails).toHaveLength(2)
  expect(mails).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ text: expect.stringContaining('Came broken'), replyTo: expect.any(String) }),
      expect.objectContaining({ text: expect.stringMatching(/a penalty of .*200/) }),
    ]),
  )
  const toBuyer = backend.mails.filter(({ text }) => text?.includes('the dispute over it'))
  // The s flag lets the dot match line breaks, as the two phrases stand on different lines. A
  // penalty goes to the marketplace, so the buyer is told that nothing comes back to them.
  expect(toBuyer.at(-1)).toMatchObject({
    to: 'wanjiru@buyer.test',
    text: expect.stringMatching(/Clay House.*You get no money back/s),
  })
})

test.each([
  ['release_to_seller', 'refunded already', 'for you, but the order has been refunded'],
  ['penalty', 'The seller pays us a penalty. Your order has been refunded', 'you pay a penalty'],
  ['refund', 'You get KES 1,000 back', 'the buyer gets KES 1,000.00 back'],
] as const)(
  'a dispute decided by %s tells the buyer once what comes back',
  async (remedy, toBuyer, toSeller) => {
    const { adjudicateDispute } = await import('../disputes/disputes-service')
    const seller = await openSeller(1000)
    const [order = ''] = await buyFrom([seller])
    // An address for this case alone, so that the mails to this buyer can be counted.
    const email = `${randomUUID()}@buyer.test`
    await sql('update online_orders set customer_email = $2 where id = $1', order, email)
    const dispute = `insert into marketplace_disputes (order_id, reason) values ($1, 'late') returning id`
    const id = await value(dispute, order)
    // In the first two cases the order is cancelled beforehand, so the buyer's money comes back
    // through that and not through the decision. In the third the decision itself brings the
    // refund.
    if (remedy !== 'refund') await seller.change(order, { order_status: 'cancelled' })
    await adjudicateDispute(id, remedy, 1000)
    await runJobs(backend)
    const mails = backend.mails.filter(({ to }) => to === email)
    // Both the cancellation and the decision could mention the money. Whatever the way, exactly
    // one mail may state the amount, or the buyer would expect it twice.
    expect(
      mails.filter(({ text }) => text?.includes('KES 1,000 back') || text?.includes('Refund: ')),
    ).toHaveLength(1)
    expect(mails.at(-1)?.text).toContain(toBuyer)
    const owner = await value('select email from users where id = $1', seller.ownerId)
    const decision = backend.mails.find(({ to, text }) => to === owner && text?.includes('Decision: '))
    expect(decision?.text).toContain(toSeller)
  },
)

test('other systems hear of each refund that disputes over an order bring', async () => {
  const { adjudicateDispute } = await import('../disputes/disputes-service')
  const seller = await openSeller(1000)
  await sql(
    `insert into webhook_endpoints (store_id, url, events) values ($1, 'https://10.0.0.1', '{order.refunded}')`,
    seller.id,
  )
  const [order = ''] = await buyFrom([seller])
  // Three disputes over the same order, one after another. Together they reach its total of 1000
  // exactly, which is still allowed, and every one has to cause an event of its own.
  for (const amount of [200, 300, 500]) {
    const dispute = `insert into marketplace_disputes (order_id, reason) values ($1, 'damaged') returning id`
    await adjudicateDispute(await value(dispute, order), 'refund', amount)
  }
  await runJobs(backend)
  const events = `select count(*)::int from webhook_events where store_id = $1 and type = 'order.refunded'`
  expect(await value(events, seller.id)).toBe(3)
})

test('a return cannot give back again what a dispute has refunded', async () => {
  const { adjudicateDispute } = await import('../disputes/disputes-service')
  const seller = await openSeller(1000)
  const [order = ''] = await buyFrom([seller])
  await seller.change(order, { order_status: 'delivered' })
  const id = await value(
    `insert into marketplace_disputes (order_id, reason) values ($1, 'damaged') returning id`,
    order,
  )
  // Of the 1000 paid, 800 is left after this. Returning the unit would give back its full price of
  // 1000, so the return is refused.
  await adjudicateDispute(id, 'refund', 200)
  const { error } = await returnUnit(backend, seller, order)
  expect(error?.message).toContain('exceeds what is left')
})

test.each([
  ['dispute', 'return'],
  ['return', 'dispute'],
])('a %s and then a %s give back no more sales tax than the order had', async (...steps) => {
  const { adjudicateDispute } = await import('../disputes/disputes-service')
  const seller = await openSeller(1000)
  await sql(`select app.provision_store($1, 'retail')`, seller.id)
  await sql('update tax_settings set default_tax_rate = 16 where store_id = $1', seller.id)
  // The fee is needed for the sum to work out. Without it, the refund of 400 would leave less than
  // the price of the unit, and the return after it would be refused.
  await sql('update stores set small_order_threshold = 5000, small_order_fee = 500 where id = $1', seller.id)
  const [order = ''] = await buyFrom([seller])
  expect(await seller.books()).toMatchObject({ 2101: expect.any(Number) })
  // Runs the two steps in the order given by the case. Each gives back a share of the tax, and the
  // later one has to allow for what the earlier one took.
  for (const step of steps) {
    if (step === 'return') expect((await returnUnit(backend, seller, order)).error).toBeNull()
    else {
      const id = `insert into marketplace_disputes (order_id, reason) values ($1, 'late') returning id`
      await adjudicateDispute(await value(id, order), 'refund', 400)
    }
  }
  // Accounts at zero are left out of the books, so a missing 2101 means that the tax has been
  // given back exactly, neither too little nor too much.
  expect(await seller.books()).not.toHaveProperty('2101')
})

// One order holds two units at 1000 with commissions of 5 and 20 percent, 50 and 200. Refunding
// the dress takes its 200 away and leaves 50. Store credit leaves all 250, since the seller keeps
// that sale; refunding the order then takes off the 50 of the other unit.
test.each([
  { way: 'refund', after: { first: 50, second: 0 } },
  { way: 'store_credit', after: { first: 250, second: 200 } },
] as const)(
  'goods that come back take along the commission of their own category: $way',
  async ({ way, after }) => {
    const seller = await openSeller(1000)
    await sql(`select app.provision_store($1, 'retail')`, seller.id)
    const dress = await value(
      `with product as (insert into products (store_id, name, is_online_enabled) values ($1, 'Dress', true) returning id)
       insert into product_variants (store_id, product_id, sku, price, is_default) select $1, id, 'D', 1000, true from product
       returning id`,
      seller.id,
    )
    await sql(
      `insert into inventory_tracking (store_id, variant_id, stock) values ($1, $2, 9)
       on conflict (variant_id) do update set stock = 9`,
      seller.id,
      dress,
    )
    // Gives each product a category of its own with a rule for just that category. The id of the
    // variant doubles as the category's name, so the names differ.
    for (const [variant, rate] of [
      [seller.variant, 5],
      [dress, 20],
    ] as const)
      await sql(
        `with category as (insert into categories (store_id, name) values ($1, $2) returning id),
           rule as (insert into marketplace_commissions (merchant_store_id, category_id, name, commission_type, commission_value, priority)
             select $1, id, 'Own rate', 'percentage', $3, 1 from category)
         update products set category_id = (select id from category)
         where id = (select product_id from product_variants where id = $2::text::uuid)`,
        seller.id,
        variant,
        rate,
      )
    const [order = ''] = await buyFrom([seller, { variant: dress }])
    expect(await seller.books()).toMatchObject({ 1105: 1750, 6017: 250 })

    expect((await returnUnit(backend, seller, order, way, dress)).error).toBeNull()
    expect(await seller.books()).toMatchObject({ 6017: after.first })
    // The dress has already been dealt with by its return. Refunding the whole order may therefore
    // touch only the commission of the unit that is left.
    await seller.change(order, { payment_status: 'refunded' })
    // A balance of zero isn't in the books, so its absence is read as 0.
    expect(Object(await seller.books())[6017] ?? 0).toBe(after.second)
  },
)

test('of two rules with one priority the newer is charged, and the list says so', async () => {
  const service = await import('../commissions/commissions-service')
  const { overridingRule } = await import('../commissions/overriding-rule')
  // The same type and priority for both rules, so nothing but their age can decide. The amount of
  // 100 makes the rate readable from the result: 9, not 8.
  const rate = { commission_type: 'percentage', priority: 50 }
  const older = await service.createCommissionRule({
    id: newId(),
    ...rate,
    name: 'Spring',
    commission_value: 8,
  })
  const newer = await service.createCommissionRule({
    id: newId(),
    ...rate,
    name: 'Summer',
    commission_value: 9,
  })
  try {
    expect((await service.resolveCommission(null, null, 100)).commission_amount).toBe(9)
    // The list has to name the rule that the database would really pick: the older one is
    // overridden by the newer, the newer by none.
    expect(overridingRule(older, [older, newer])?.name).toBe('Summer')
    expect(overridingRule(newer, [older, newer])).toBeUndefined()
  } finally {
    // These rules hold for all merchants. Left behind, even by a failed expectation, they would
    // change the commission in the tests that follow.
    for (const { id } of [older, newer]) await service.deleteCommissionRule(id)
  }
})

test('a rule fires while it is active, and each change to it is audited', async () => {
  const service = await import('../commissions/commissions-service')
  // The tier covers amounts up to 500, so 100 costs the flat 12 and leaves 88. The rule's own rate
  // of 0 would show if the tier were ignored.
  const rule = {
    id: newId(),
    name: 'Tiers',
    commission_type: 'percentage',
    commission_value: 0,
    priority: 1,
    tiers: [{ max_amount: 500, commission_type: 'flat', commission_value: 12 }],
  }
  await service.createCommissionRule(rule)
  // Sent again after a lost response.
  const { id } = await service.createCommissionRule(rule)
  expect(await service.resolveCommission(null, null, 100)).toEqual({
    commission_rule_id: id,
    commission_amount: 12,
    net_amount: 88,
  })
  // While it is off, the base rate is back: 7.5 on 100.
  await service.setCommissionRuleActive(id, false)
  expect((await service.resolveCommission(null, null, 100)).commission_amount).toBe(7.5)
  await service.deleteCommissionRule(id)
  // Creating the rule twice with one id left a single entry, and deleting the rule leaves its
  // entries in place.
  expect(await auditOf(id)).toEqual(['CREATE', 'TOGGLE', 'DELETE'].map((verb) => `${verb}_COMMISSION_RULE`))
})

test('reinstating a supplier gives back the tier that it had, and no more', async () => {
  const { reviewSourcingSupplier: review } = await import('../sourcing/sourcing-service')
  const id = await value(`insert into sourcing_suppliers (display_name) values ('Mill') returning id`)
  const tiers = []
  // Suspends the supplier once before and once after the approval, so reinstating has to lead back
  // to different tiers: unverified first, verified_documents later. It must not act as an approval
  // of its own.
  for (const decision of [
    'suspend',
    'reinstate',
    'approve',
    'suspend',
    'reinstate',
    'reject',
    'suspend',
  ] as const) {
    tiers.push((await review(id, decision)).verification_tier)
  }
  expect(tiers.join(' ')).toBe(
    'suspended unverified verified_documents suspended verified_documents unverified suspended',
  )
  // The last decision above was to suspend. Approving is no way around that; the supplier has to
  // be reinstated first.
  await expect(review(id, 'approve')).rejects.toThrow('This supplier is suspended.')
})

test('an operator key is stored as its digest, and revoking reaches no key of a store', async () => {
  const keys = await import('../keys/operator-keys-service')
  const { id, api_key } = await keys.mintOperatorKey({ environment: 'sandbox' })
  expect(api_key).toMatch(/^[a-z]{7}_pk_test_[0-9a-f]{48}$/)
  // The key in clear text is returned when it is made, while the table holds its SHA-256 digest in
  // hex.
  expect(await value('select key_hash from api_keys where id = $1', id)).toBe(
    createHash('sha256').update(api_key).digest('hex'),
  )
  await keys.revokeOperatorKey(id)
  expect(await keys.listOperatorKeys()).toMatchObject([{ id, is_active: false }])
  // Turns the same key into one of a store. Its id is still right, so the refusal can only come
  // from the scope.
  await sql(`update api_keys set scope = 'store' where id = $1`, id)
  await expect(keys.revokeOperatorKey(id)).rejects.toThrow('Key not found')
})

test('saving one branding page keeps the keys of the other', async () => {
  const { updateBranding } = await import('../marketplace-settings/branding-service')
  await updateBranding({ name: 'Ops', marketplace_name: 'Soko' })
  // Two pages save at the same moment. Each sends just its own keys, and neither may overwrite the
  // other's change. An empty text is kept as a value, whereas null removes the key.
  await Promise.all([updateBranding({ storefront_tagline: '' }), updateBranding({ name: null })])
  expect(await value('select branding from deployment_config')).toEqual({
    marketplace_name: 'Soko',
    storefront_tagline: '',
  })
})

test('an operator reads what it takes to ship or refund an order, but no order of a store alone', async () => {
  const { marketplaceOrderQuery } = await import('../orders/marketplace-order-service')
  // A new QueryClient for each call, so the answer comes from the database and not from a cache.
  const details = (id: string) => new QueryClient().fetchQuery(marketplaceOrderQuery(id))
  const seller = await openSeller(1000)
  const [order = ''] = await buyFrom([seller])
  await sql(
    `update online_orders set shipping_address = '{"line1": "Kimathi Street 4"}' where id = $1`,
    order,
  )
  expect(await details(order)).toMatchObject({
    ...{ merchant_name: 'Duka', customer_email: 'wanjiru@buyer.test', total_amount: 1000, currency: 'KES' },
    ...{ payment_reference: expect.any(String), shipping_address: { line1: 'Kimathi Street 4' } },
    items: [{ product_name: 'Kikoi', sku: 'K', quantity: 1 }],
  })
  // Inserted directly, without a checkout of the marketplace. The operator gets null for it, not
  // an error, which the view of an order tells apart.
  const own = await value(
    `insert into online_orders (store_id, order_number, total_amount) values ($1, 'OWN-1', 5) returning id`,
    seller.id,
  )
  expect(await details(own)).toBeNull()
})

test('whoever pays a seller reads what a refund since the cycle has left of it', async () => {
  const seller = await openSeller(400)
  const [order = ''] = await buyFrom([seller])
  await buyFrom([seller])
  // Reads what is due at this moment, independent of the payout that the last cycle wrote down.
  // The amounts are kept by currency.
  const due = async () => (await new QueryClient().fetchQuery(payouts.payoutDestinationQuery(seller.id))).due
  const first = (await payouts.runPayoutCycle()).rows.find((row) => row.merchant_store_id === seller.id)
  expect(await due()).toEqual({ KES: first?.net_payout })
  await seller.change(order, { payment_status: 'refunded' })
  // Two equal sales make 800, less 60 commission, 740. With one refunded, half of it is due, 370,
  // and the next cycle arrives at the same sum.
  const left = (first?.net_payout ?? 0) / 2
  expect(await due()).toEqual({ KES: left })
  const second = (await payouts.runPayoutCycle()).rows.find((row) => row.merchant_store_id === seller.id)
  expect(second?.net_payout).toBe(left)
})

test('whoever pays a seller reads which orders shoppers still wait for', async () => {
  const seller = await openSeller(400)
  const [late = '', shipped = '', wanted = ''] = [
    ...(await buyFrom([seller])),
    ...(await buyFrom([seller])),
    ...(await buyFrom([seller])),
  ]
  // A fourth order, which stays new. Three are waiting then, 1200 in all, as the shipped one is
  // out; only the first is late, because the third has a wished time ahead of it.
  await buyFrom([seller])
  await seller.change(shipped, { order_status: 'shipped' })
  await chooseTimeInTwoDays(wanted)
  await sql(`update online_orders set created_at = now() - interval '9 days' where id = any($1)`, [
    late,
    shipped,
    wanted,
  ])
  const waiting = async () =>
    (await new QueryClient().fetchQuery(payouts.payoutDestinationQuery(seller.id))).unshipped
  expect(await waiting()).toMatchObject({ orders: 3, amount: 1200, late: 1 })
  // A cancelled order is no longer waited for, so it leaves the count, the amount and the late
  // ones together.
  await seller.change(late, { order_status: 'cancelled' })
  expect(await waiting()).toMatchObject({ orders: 2, amount: 800, late: 0 })
})

test('whoever pays a suspended seller reads why they were suspended', async () => {
  const { id } = await openSeller(10)
  const { suspendMerchant, reactivateMerchant } = await import('../merchants/merchants-service')
  const standing = () => new QueryClient().fetchQuery(payouts.payoutDestinationQuery(id))
  expect(await standing()).toMatchObject({ is_suspended: false, suspended_for: null })
  await suspendMerchant(id, 'Fraud')
  expect(await standing()).toMatchObject({ is_suspended: true, suspended_for: 'Fraud' })
  // Reactivating also clears the reason, so an old one can't be read as current.
  await reactivateMerchant(id)
  expect(await standing()).toMatchObject({ is_suspended: false, suspended_for: null })
})

test('whoever pays a seller reads that somebody else than the owner has changed the bank account', async () => {
  const seller = await openSeller(100)
  const admin = await addEmployee(backend, seller, 'admin')
  // An admin can edit the payment settings only with this permission; without it the changes below
  // would be refused before they could be noticed.
  await sql(
    `update user_stores set permissions = '["manage_settings"]' where store_id = $1 and role = 'admin'`,
    seller.id,
  )
  const account = {
    id: randomUUID(),
    store_id: seller.id,
    method_name: 'Bank',
    instructions: '',
    display_order: 1,
    qr_code_data: '',
  }
  // Writes the same row each time, because account keeps its id. So a change replaces the bank
  // account and doesn't add a second.
  const change = (token: string, account_number: string) =>
    asUser(token, (client) =>
      client
        .from('invoice_payment_settings')
        .upsert({ ...account, method_type: 'bank_transfer', account_details: { account_number } })
        .throwOnError(),
    )
  // Sorting touches the row without changing where the money goes, so the admin must not be named
  // for it.
  const moveDown = (token: string) =>
    asUser(token, (client) =>
      client
        .rpc('order_invoice_payment_methods', { p_store_id: seller.id, p_ids: [randomUUID(), account.id] })
        .throwOnError(),
    )
  const shown = async () => {
    const { bank_accounts } = await new QueryClient().fetchQuery(payouts.payoutDestinationQuery(seller.id))
    return bank_accounts.map(({ details, changed_by }) => [details.account_number, changed_by])
  }
  await change(seller.token, '1')
  expect(await shown()).toEqual([['1', null]])
  await moveDown(admin)
  expect(await shown()).toEqual([['1', null]])
  await change(admin, '2')
  // The owner saves the row afterwards, but with the number that the admin entered. Saving other
  // fields doesn't make the owner the one who changed the number.
  account.instructions = 'Name your order'
  await change(seller.token, '2')
  expect(await shown()).toEqual([['2', expect.stringMatching(/^admin-/)]])
  await buyFrom([seller])
  const { rows } = await payouts.runPayoutCycle()
  await payouts.markPayoutPaid(rows[0]?.id ?? '', 'TR-9')
  // A transfer noted for a cycle that ran after the change settles the matter, and the warning
  // goes away.
  expect(await shown()).toEqual([['2', null]])

  // After the operator has made the transfer, but before they note it.
  await buyFrom([seller])
  const { rows: nextRows } = await payouts.runPayoutCycle()
  // This time the number changes between the cycle and the note. The transfer may have gone to the
  // old account, so it proves nothing about the new one, and the warning stays.
  await change(admin, '3')
  await payouts.markPayoutPaid(nextRows[0]?.id ?? '', 'TR-10')
  expect(await shown()).toEqual([['3', expect.stringMatching(/^admin-/)]])
})

test('a payout is found by its merchant, on whatever page it is', async () => {
  const [early, late] = [await openSeller(100), await openSeller(100)]
  await sql(`update stores set store_name = 'Early Bird' where id = $1`, early.id)
  for (const seller of [early, late]) {
    await buyFrom([seller])
    await payouts.runPayoutCycle()
  }
  // With from and to equal, a page holds a single row. That makes it easy to put the wanted payout
  // on the second page.
  const list = (search: string, from = 0, status = 'pending') =>
    new QueryClient().fetchQuery(
      payouts.payoutsQuery({ filters: { status, search }, sort: null, from, to: from }),
    )
  const newest = await list('')
  expect(newest.rows).toMatchObject([{ merchant_store_id: late.id, merchant_name: 'Duka' }])
  expect(newest.total).toBeGreaterThan(1)
  expect((await list('', 1)).rows).toMatchObject([{ merchant_name: 'Early Bird' }])
  // Found although it isn't on the first page, and in spite of the different case: the search runs
  // over all payouts, not over the rows already loaded.
  const found = await list('early b')
  expect(found).toMatchObject({ total: 1, rows: [{ merchant_store_id: early.id }] })

  // A bounced payout is due again, and counts on the dashboard.
  await payouts.markPayoutPaid(found.rows[0]?.id ?? '', 'TR-1')
  expect((await list('early b', 0, 'due')).total).toBe(0)
  await payouts.markPayoutFailed(found.rows[0]?.id ?? '', 'TR-1', 'Account closed')
  expect((await list('early b', 0, 'due')).total).toBe(1)
  const { pending_payouts } = await (await import('../statistics/statistics-service')).getPlatformOverview()
  // The dashboard and the list have to agree on what is due. Both count the bounced payout and
  // whatever other tests have left open.
  expect((await list('', 0, 'due')).total).toBe(pending_payouts)
})
