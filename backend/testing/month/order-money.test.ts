/*
 * Plays one random history of orders per seed and compares the backend with the outside record
 * after every event. `check` reads all states at once, then holds each order against its payments
 * and each stall against the sum of its orders. Cash, bank and the worth of goods are compared
 * only after `settle`, when the books have been written. The seeds share one backend and
 * processor, but each opens stalls of its own, so figures are read by store.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { Random } from '../../demo/random.ts'
import { openTestApp } from '../app-client.ts'
import type { Events, Order, OrderState } from './order-events.ts'

const backend = await openTestApp()
/**
 * Imported here because a static import would load the module before openTestApp has run. The type
 * import above is erased and loads nothing.
 */
const { ARTICLE, countsAsPaid, openEvents, openProcessor } = await import('./order-events.ts')
const processor = await openProcessor(backend)
afterAll(() => Promise.all([backend.close(), processor.close()]))

const EVENTS = 20
/**
 * SEEDS=3,7 replays just those two; otherwise the seeds are 0 to 11.
 */
const seeds = process.env.SEEDS?.split(',') ?? Array.from({ length: 12 }, (_, index) => `${index}`)
const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0)

/** What a shopper has paid is kept for their order, or goes back to them, and never both. */
function checkOrder(order: Order, state: OrderState, name: string) {
  const { open = 0, applied = 0, refund_due = 0, refunded = 0 } = state.payments
  const sentBack = refund_due + refunded
  // Everything that was ever paid for this order, whether through its checkout or to the store
  // itself.
  const payments = open + applied + sentBack + Number(order.isPaidToStore)
  expect(sentBack * state.total + state.refunded, `${name}: goes back, of what was paid`).toBeLessThanOrEqual(
    payments * state.total,
  )
  // While a payment is open its fate is undecided, so this waits. Of two payments with one applied
  // and one due back, 2 - 1 = 1 is kept, and the order must count as paid.
  if (!open) expect(payments - sentBack, `${name}: payments kept`).toBe(Number(countsAsPaid(state)))
  const isCancelled = state.order_status === 'cancelled'
  if (isCancelled && applied)
    expect(state.refunded + state.credited, `${name}: given back of a cancelled order`).toBe(state.total)
  // An unpaid order that hasn't been shipped is left out, as an expired checkout may have given up
  // its goods.
  if (isCancelled || countsAsPaid(state) || ['shipped', 'delivered'].includes(state.order_status))
    expect(state.stock_taken, `${name}: has its goods`).toBe(!isCancelled)
}

/** Stock, the platform's debt to the store and the store's books agree with its orders. */
async function checkStall(stall: Order['stall'], orders: (Order & OrderState)[], isSettled: boolean) {
  // Units that are with customers or set aside for them: an order of 2 with 1 back counts as 1,
  // and one without its stock as 0.
  const goods = (counted: typeof orders) =>
    sum(counted.map((order) => (order.stock_taken ? order.units - order.units_back : 0)))
  const heldByPlatform = (isGrouped: boolean) =>
    sum(
      orders
        .filter((order) => order.is_grouped === isGrouped)
        .map(
          ({ payments, total, refunded_by_platform }) =>
            (payments.applied ?? 0) * total - refunded_by_platform,
        ),
    )
  // An order of 2000 with 500 refunded brings in 1500. Grouped orders are left out, since their
  // money arrives as payouts.
  const takings = (isCash: boolean) =>
    sum(
      orders
        .filter((order) => !order.is_grouped && order.is_cash === isCash)
        .map((order) => Number(countsAsPaid(order)) * order.total - order.refunded),
    )
  const [figures] = await backend.database.query<Record<string, number>>(
    `select stock::float8, app.held_for_store($1)::float8 as "owed without payouts",
       coalesce((select sum(amount) from app.due_to_seller($1)), 0)::float8 as "owed in payouts",
       coalesce((select sum(net_payout) from marketplace_payouts
         where merchant_store_id = $1 and status = 'paid'), 0)::float8 as "paid out",
       (select coalesce(sum(amount), 0) from refunds where store_id = $1 and by_transfer)::float8 as "transferred",
       (select jsonb_object_agg(account_code, balance) from chart_of_accounts where store_id = $1) as books
     from inventory_tracking where variant_id = $2`,
    [stall.id, stall.variant],
  )
  const { books, 'paid out': paidOut = 0, transferred = 0, ...present } = Object(figures)
  expect(present).toEqual({
    stock: ARTICLE.stock - goods(orders),
    'owed without payouts': heldByPlatform(false),
    'owed in payouts': heldByPlatform(true) - paidOut,
  })
  expect(books['1105'], 'due from the marketplace').toBe(heldByPlatform(true) - paidOut)
  // The accounts below may lag behind the orders until the posting queue has run.
  if (!isSettled) return
  // A cash order's refund sent by transfer was subtracted in `takings` but never left the till, so
  // it is added back here and taken from the bank instead.
  expect(books['1001'], 'cash').toBe(takings(true) + transferred)
  expect(books['1002'], 'bank').toBe(takings(false) + paidOut - transferred)
  const unsold = ARTICLE.stock - goods(orders.filter((order) => order.is_posted))
  // The account shows only the change since the start. With 3 units gone and a cost of 500 it is
  // 500 * 97 - 40000 = 8500.
  expect(books['1201'], 'change in what the goods are worth').toBeCloseTo(
    stall.cost * unsold - ARTICLE.cost * ARTICLE.stock,
  )
}

async function check({ stalls, orders, statesOf }: Events, isSettled = false) {
  const states = new Map((await statesOf(orders)).map((state) => [state.id, state]))
  const known = orders.map((order, index) => {
    const state = states.get(order.id)
    if (!state) throw new Error(`order ${index} is gone`)
    checkOrder(order, state, `order ${index}`)
    // The stall stays the same object in the copy, which the filter by stall below relies on.
    return { ...order, ...state }
  })
  for (const stall of stalls)
    await checkStall(
      stall,
      known.filter((order) => order.stall === stall),
      isSettled,
    )
}

test.each(seeds)(
  'whatever happens to orders, and in whatever order, all money is accounted for (%s)',
  async (seed) => {
    for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
    const events = await openEvents(backend, processor, new Random(`order money ${seed}`))
    try {
      for (let count = 0; count < EVENTS; count++) {
        await events.happen()
        await check(events)
      }
      await events.settle()
      await check(events, true)
    } catch (error) {
      // Puts the log into the message, so that a failing seed shows the events that led there.
      throw new Error(`${error instanceof Error ? error.message : error}, after:\n${events.log.join('\n')}`, {
        cause: error,
      })
    }
  },
)
