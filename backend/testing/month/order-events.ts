import { randomUUID } from 'node:crypto'
import { setStoreContext } from '@/foundation/backend/backend-client'
import { runPostingTick } from '@/services/accounting/posting-queue'
import type { MultiStoreOrderRequest } from '@/storefront/orders/checkout-types'
import type { Random } from '../../demo/random.ts'
import type { VerifiedTransaction } from '../../server/payments/paystack.ts'
import { placeCheckout } from '../../server/storefront/checkout.ts'
import { refundPayment, settleOpenPayments } from '../../server/storefront/checkout-payments.ts'
import { actAs } from '../app-client.ts'
import type { TestBackend } from '../backend.ts'
import { returnUnit } from '../online-returns.ts'
import { addOperator } from '../operators.ts'
import { openShop, type Shop } from '../shops.ts'
import { openStandIn } from '../stand-in.ts'

/**
 * What each stall starts with: 100 units at a cost of 400, so goods worth 40000. No event changes
 * the price, but the cost moves with `reprice`, so the current one is read from the stall.
 */
export const ARTICLE = { price: 1000, cost: 400, stock: 100 }

export interface Stall extends Shop {
  product: string
  variant: string
  /**
   * The cost price now in force. `reprice` overwrites it, and the stock on hand is expected to be
   * valued at it.
   */
  cost: number
}

/** An order as it is known outside, where only the shopper can tell what they have paid. */
export interface Order {
  id: string
  stall: Stall
  units: number
  /**
   * Missing on orders that the store entered itself, for which the events about checkouts do
   * nothing. Orders of one cart hold the very same object, and `hear` finds them by that identity.
   */
  checkout?: { id: string; key: string; request: MultiStoreOrderRequest }
  /** Under these the checkout can be paid, each time for all of its orders. */
  references: string[]
  /** Whether the store itself took money for it. */
  isPaidToStore: boolean
}

/** What the backend says of an order. */
export interface OrderState {
  id: string
  order_status: string
  payment_status: string
  total: number
  stock_taken: boolean
  /**
   * Splits the checks in two: a grouped order's money reaches the store through payouts, while any
   * other counts towards the store's own cash or bank.
   */
  is_grouped: boolean
  is_cash: boolean
  is_posted: boolean
  /** What goes back to the shopper, sent or not: in all, and from the platform's account. */
  refunded: number
  refunded_by_platform: number
  /**
   * Store credit from processed returns. It is kept out of `refunded`, as no money leaves for it.
   */
  credited: number
  units_back: number
  /** How many payments of its checkout have arrived, by what became of them. */
  payments: { open?: number; applied?: number; refund_due?: number; refunded?: number }
}

/** An order that nobody has paid can be marked as refunded too. */
export const countsAsPaid = ({ payment_status, refunded, credited }: OrderState) =>
  payment_status === 'refunded'
    ? refunded + credited > 0
    : ['paid', 'partially_refunded'].includes(payment_status)

/** Stands in for the payment processor, which knows what has been paid under each reference. */
export async function openProcessor(backend: TestBackend) {
  // By reference, with amounts in hundredths as the processor counts them. A reference that isn't
  // in here has not been paid, and asking for it gets a 400.
  const paid = new Map<string, Partial<VerifiedTransaction>>()
  const standIn = await openStandIn({
    'GET /transaction/verify/:reference': (_, { reference = '' }) => {
      const payment = paid.get(reference)
      return payment
        ? { data: { reference, status: 'success', ...payment } }
        : Response.json({ message: 'Transaction reference not found' }, { status: 400 })
    },
    'POST /refund': () => ({ data: {} }),
  })
  backend.settings.providerUrls.paystack = standIn.url
  backend.settings.platformPaystackPublicKey = 'pk_test_1'
  backend.settings.platformPaystackSecretKey = 'sk_test_1'
  const operator = backend.client((await addOperator(backend, ['money_movement'])).token)
  return { paid, operator, close: standIn.close }
}

async function openStall(backend: TestBackend): Promise<Stall> {
  const shop = await openShop(backend, 'Duka')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // One statement, in which the product's id feeds the variant and the variant's id the stock. The
  // last select reads neither `store` nor `stock`, but Postgres runs writes in a `with` to their
  // end regardless.
  const [article] = await backend.database.query<{ product: string; variant: string }>(
    `with store as (
       update stores set currency = 'KES', marketplace_status = 'active', listing_status = 'approved' where id = $1),
     product as (insert into products (store_id, name, is_online_enabled) values ($1, 'Kikoi', true) returning id),
     variant as (insert into product_variants (store_id, product_id, sku, price, cost_price, is_default)
       select $1, id, 'S', $2, $3, true from product returning id, product_id),
     stock as (insert into inventory_tracking (store_id, variant_id, stock) select $1, id, $4 from variant)
     select product_id as product, id as variant from variant`,
    [shop.id, ARTICLE.price, ARTICLE.cost, ARTICLE.stock],
  )
  // The empty strings only satisfy the type, since a query may give no row; the row's own ids
  // replace them.
  return { ...shop, product: '', variant: '', ...article, cost: ARTICLE.cost }
}

/** Two stores, and all that can happen to their orders. What the backend refuses is logged and changes nothing. */
export async function openEvents(
  backend: TestBackend,
  { paid, operator }: Awaited<ReturnType<typeof openProcessor>>,
  random: Random,
) {
  const stalls = [await openStall(backend), await openStall(backend)]
  const orders: Order[] = []
  const log: string[] = []
  const query = <Row>(sql: string, ...values: unknown[]) => backend.database.query<Row>(sql, values)

  // Reads all asked orders in one query. A refund row tied only to a return is left out of
  // `r.refunded`, because `b` already counts that return by its items. Returns settled as
  // `refunded_with_order` add to neither sum, though their units count as back. `payments` covers
  // just the references that were paid, so one that was issued and never used doesn't show up as
  // open.
  const statesOf = (asked: Order[]) =>
    query<OrderState>(
      `select o.id, order_status, payment_status, total_amount::float8 as total, stock_taken,
         marketplace_order_group_id is not null as is_grouped, accounting_status = 'complete' as is_posted,
         payment_method = 'cash' as is_cash,
         (r.refunded + b.refunded)::float8 as refunded, r.by_platform::float8 as refunded_by_platform,
         b.credited::float8 as credited, b.units::float8 as units_back,
         (select coalesce(jsonb_object_agg(status, n), '{}') from (
           select p.status, count(*) as n from app.checkout_payments p join app.checkout_orders l using (checkout_id)
           where l.order_id = o.id and p.reference = any ($2) group by 1) p) as payments
       from online_orders o, lateral (
         select coalesce(sum(amount) filter (where online_order_id = o.id), 0) as refunded,
           coalesce(sum(amount) filter (where by_platform), 0) as by_platform from refunds
         where online_order_id = o.id or return_id in (select id from returns where online_order_id = o.id)) r, lateral (
         select coalesce(sum(quantity_returned), 0) as units,
           coalesce(sum(return_amount) filter (where refund_method = 'store_credit'), 0) as credited,
           coalesce(sum(return_amount) filter (where refund_method not in ('store_credit', 'refunded_with_order')), 0) as refunded
         from returns back join return_items i on i.return_id = back.id
         where back.online_order_id = o.id and back.status = 'processed') b
       where o.id = any ($1)`,
      asked.map(({ id }) => id),
      [...paid.keys()],
    )

  const isPaid = async (order: Order) => (await statesOf([order])).some(countsAsPaid)
  // True also where nothing was paid at all: it only says that no payment is waiting to be
  // noticed.
  const isHeard = async (order: Order) => !(await statesOf([order])).some(({ payments }) => payments.open)

  /** Of a cart from two stores, none settles its part in another way: the payment for both could not be halved. */
  const isShared = ({ checkout }: Order) => (checkout?.request.items.length ?? 0) > 1

  // Tells a refusal from a breakdown. P0001 and P0002 are raised by database functions and 42501
  // is a missing privilege, so these are logged and answer false. Any other error, also one
  // without a code, throws and ends the run.
  async function attempt(request: PromiseLike<{ error: { code?: string; message: string } | null }>) {
    const { error } = await request
    if (error && !['P0001', 'P0002', '42501'].includes(error.code ?? '')) throw new Error(error.message)
    if (error) log.push(`  refused: ${error.message}`)
    return !error
  }

  // Takes the changes first and gives back an event, so it can stand in `events` as it is or be
  // called at once with an order.
  const change =
    (p_changes: Record<string, string>) =>
    ({ id, stall }: Order) =>
      attempt(
        backend
          .client(stall.token)
          .rpc('update_online_order', { p_store_id: stall.id, p_order_id: id, p_changes }),
      )

  async function orderCart() {
    // Drawn anew for each cart and valid for the whole deployment, so one run can mix orders
    // placed in either mode.
    await query('update deployment_config set mode = $1', random.pick(['standard', 'marketplace']))
    const sellers = random.chance(0.3) ? stalls : [random.pick(stalls)]
    const units = random.between(1, 2)
    const request: MultiStoreOrderRequest = {
      items: sellers.map(({ variant }) => ({ variant_id: variant, quantity: units })),
      contact: {
        fullName: 'Wanjiru',
        email: 'wanjiru@buyer.test',
        phone: '0712 345 678',
        address: '',
        city: '',
        postalCode: '',
        country: 'Kenya',
      },
      fulfillment_method: 'pickup',
      delivery_location: null,
      payment_method: 'card',
    }
    // Kept with the checkout, because `tryAgain` has to send the same key with the same request to
    // count as a repeat of this cart.
    const key = randomUUID()
    const placed = await placeCheckout(backend, key, request, null, key)
    const [{ id: checkoutId = '' } = {}] = await query<{ id: string }>(
      'select id from app.shop_checkouts where request_key = $1',
      key,
    )
    const checkout = { id: checkoutId, key, request }
    // One array for all orders of the cart. A reference that `tryAgain` adds through one order is
    // thereby payable through the others too.
    const references = [placed.reference]
    // Matches by position, so the answer has to list its orders as the cart lists its items.
    for (const [index, stall] of sellers.entries()) {
      const id = placed.orders[index]?.id ?? ''
      orders.push({ id, stall, units, checkout, references, isPaidToStore: false })
    }
  }

  /** One from elsewhere, which the store enters itself. */
  async function enterOrder() {
    const [stall, quantity] = [random.pick(stalls), random.between(1, 2)]
    // The id is made here, so the item and the record below can use it without reading the order
    // back. Two units make a total of 2000.
    const [id, total_amount] = [randomUUID(), quantity * ARTICLE.price]
    const staff = backend.client(stall.token)
    const payment_method = random.pick(['cash', 'stripe'])
    // The order goes in before its item, which refers to it. An error in either write throws, as
    // nothing here may be refused.
    await staff
      .from('online_orders')
      .insert({
        id,
        store_id: stall.id,
        order_number: id,
        total_amount,
        subtotal: total_amount,
        payment_method,
      })
      .throwOnError()
    await staff
      .from('online_order_items')
      .insert({
        store_id: stall.id,
        order_id: id,
        variant_id: stall.variant,
        product_name: 'Kikoi',
        quantity,
        unit_price: ARTICLE.price,
        total_price: total_amount,
      })
      .throwOnError()
    // With no checkout and no references, this order can't be paid by the shopper, only marked as
    // paid by the store.
    orders.push({ id, stall, units: quantity, references: [], isPaidToStore: false })
  }

  async function pay({ references }: Order) {
    // The first reference still unpaid. Once `tryAgain` has added another, the same order can be
    // paid a second time; with none left, nothing happens.
    const reference = references.find((issued) => !paid.has(issued))
    if (!reference) return
    // The time comes from the database's clock, so that it compares with the times the database
    // itself has written. An amount of 2000 becomes 200000.
    const [payment] = await query<{ amount: number; now: string }>(
      `select (amount * 100)::float8 as amount, clock_timestamp() as now
       from app.checkout_payments p join app.shop_checkouts c on c.id = p.checkout_id where reference = $1`,
      reference,
    )
    if (!payment) throw new Error('the reference is not known')
    paid.set(reference, {
      amount: payment.amount,
      currency: 'KES',
      paidAt: new Date(payment.now).toISOString(),
    })
  }

  /** Also a second payment: the shopper tries again where the first seems to have failed. */
  async function tryAgain({ checkout, references }: Order) {
    if (!checkout) return
    const { id, key, request } = checkout
    // A refusal is logged and leaves `placed` undefined, which ends the event below.
    const placed = await placeCheckout(backend, key, request, null, key).catch((error) => {
      log.push(`  refused: ${error.message}`)
    })
    if (!placed || placed.is_paid) return
    // If the answer names an order known here, the new reference joins that cart. Other orders are
    // not recorded in `orders`, so goods they held would upset the stock check; their checkout is
    // released, and the one known here is spared by its id.
    if (orders.some((order) => order.id === placed.orders[0]?.id)) references.push(placed.reference)
    // New orders, as the former ones can't be paid any more.
    else
      await query(
        'select app.release_checkout(id) from app.shop_checkouts where request_key = $1 and id <> $2',
        key,
        id,
      )
  }

  /** The check for payments. One for unpaid orders that still have their goods must be kept. */
  async function hear({ checkout }: Order) {
    if (!checkout) return
    // Read before the payments are settled, since settling changes these very states.
    const awaiting = await statesOf(orders.filter((order) => order.checkout === checkout))
    const isAwaited = awaiting.every(
      (state) => ['pending', 'failed'].includes(state.payment_status) && state.stock_taken,
    )
    const outcomes = (await settleOpenPayments(backend, checkout.id)).filter((status) => status !== 'open')
    if (outcomes[0]) log.push(`  ${outcomes}`)
    // Only the first outcome is judged. A later one may be a second payment for the same cart, and
    // that one rightly goes back.
    if (isAwaited && outcomes[0] === 'refund_due') throw new Error('a payment that was expected goes back')
  }

  // Doesn't ask the processor first, so a payment may still be unheard when the goods are
  // released. The plain expiry event calls `hear` beforehand.
  const expire = async ({ checkout }: Order) => {
    if (checkout) await query('select app.release_checkout($1)', checkout.id)
  }

  /** The shopper has told the store of their payment, or else the store takes the money itself. */
  async function markPaid(order: Order) {
    const payment_method = random.pick(['', 'bank', 'cash'])
    // The mark stands for the shopper's own payment if one is still open and the method isn't
    // cash. In any other case the store has taken money itself, which a shared cart rules out.
    const isForPayment = payment_method !== 'cash' && !(await isHeard(order))
    if (!isForPayment && isShared(order)) return
    // Has to be read before the change, after which the order would look paid either way.
    const wasPaid = await isPaid(order)
    // An empty method is left out of the changes, so the order keeps the one it has.
    const move = change({ payment_status: 'paid', ...(payment_method && { payment_method }) })
    // Marking an unpaid order with cash sets this, while `bank` with an open payment doesn't.
    // Marking a paid order again brings in no further money, nor does a refused change.
    if ((await move(order)) && !isForPayment && !wasPaid) order.isPaidToStore = true
  }

  async function markUnpaid(order: Order) {
    if (await change({ payment_status: 'pending' })(order)) order.isPaidToStore = false
  }

  async function refund(order: Order) {
    // An unpaid order may be marked as refunded too, unless it shares its cart.
    if (!isShared(order) || (await isPaid(order))) await change({ payment_status: 'refunded' })(order)
  }

  // Whole hundreds from 100 to 1500, so a part can be more than the 1000 that an order of one unit
  // costs.
  const partOfPrice = () => random.between(1, 15) * 100

  const refundPart = ({ id, stall }: Order) =>
    attempt(
      backend.client(stall.token).rpc('refund_order_in_part', {
        p_store_id: stall.id,
        p_order_id: id,
        p_refund_id: randomUUID(),
        p_amount: partOfPrice(),
      }),
    )

  // returnUnit throws when it fails, so the error is put into the shape that `attempt` reads.
  const takeBack = (order: Order) =>
    attempt(
      returnUnit(backend, order.stall, order.id, random.pick(['refund', 'store_credit'])).catch((error) => ({
        error,
      })),
    )

  async function dispute({ id }: Order) {
    const p_dispute_id = randomUUID()
    await query(
      `insert into marketplace_disputes (id, order_id, reason) values ($1, $2, 'damaged')`,
      p_dispute_id,
      id,
    )
    const remedy = { p_remedy: 'refund', p_amount: partOfPrice() }
    await attempt(operator.rpc('marketplace_dispute_resolve', { p_dispute_id, ...remedy }))
  }

  /** The operator and the stores send what each is asked to, or a store hasn't sent some of it after all. */
  async function sendRefunds(p_is_sent = true) {
    // With true it finds what is not sent yet, with false what was. Taking back leaves out the
    // platform's refunds, as only the stores do that.
    const known = await query<{ id: string; store_id: string; by_platform: boolean; is_cash: boolean }>(
      `select id, store_id, by_platform, provider = 'cash' as is_cash from refunds
       where (sent_at is null) = $2 and store_id = any ($1) and (not by_platform or $2) order by created_at, amount`,
      stalls.map(({ id }) => id),
      p_is_sent,
    )
    for (const { id, store_id, by_platform, is_cash } of known) {
      const staff = backend.client(stalls.find((stall) => stall.id === store_id)?.token)
      // About half of the cash refunds go by transfer instead. The checks then expect that money
      // to be missing from the bank and not from the till.
      const p_by_transfer = p_is_sent && is_cash && random.chance(0.5)
      if (by_platform) await operator.rpc('marketplace_refund_mark_sent', { p_refund_id: id }).throwOnError()
      else
        await staff
          .rpc('mark_refund_sent', { p_store_id: store_id, p_refund_id: id, p_is_sent, p_by_transfer })
          .throwOnError()
    }
    // What follows sends back whole payments that no order could use, and has no counterpart when
    // refunds are taken back.
    if (!p_is_sent) return
    const unused = await query<{ reference: string }>(
      `select reference from app.checkout_payments where status = 'refund_due'`,
    )
    for (const { reference } of unused) await refundPayment(backend, reference)
  }

  async function payOut() {
    for (const { id } of await query<{ id: string }>('select id from app.run_payout_cycle(null, now())'))
      await query('select app.mark_payout_paid($1, $2)', id, id)
  }

  async function reprice({ stall }: Order) {
    // Recorded before the write. Should the write fail, it throws, so the run ends and the two
    // can't drift apart unnoticed.
    stall.cost = random.between(1, 9) * 100
    await backend
      .client(stall.token)
      .rpc('update_product_with_variants', {
        p_store_id: stall.id,
        p_product: { id: stall.product },
        p_variants: [{ id: stall.variant, cost_price: stall.cost }],
      })
      .throwOnError()
  }

  async function writeBooks() {
    // The tick takes no store as an argument and works from the session and context set just
    // before. The stores must therefore take turns, each signed in before its context is set.
    for (const { id, token } of stalls) {
      actAs(backend, token)
      await setStoreContext(id)
      await runPostingTick()
    }
  }

  // The names go into the log. Moving an order on is wrapped in a function so that its status is
  // drawn each time, not once for the whole run. Refunds, payouts and the books ignore the order
  // they are given and act for both stores.
  const events: Record<string, (order: Order) => Promise<unknown>> = {
    'the shopper pays, and nobody hears of it': pay,
    'the shopper pays': (order) => pay(order).then(() => hear(order)),
    'the shopper tries again': tryAgain,
    'the check looks for payments': hear,
    'the checkout expires': (order) => hear(order).then(() => expire(order)),
    'the checkout expires while the processor is down': expire,
    'the store marks it as paid': markPaid,
    'the store marks it as unpaid': markUnpaid,
    'the store moves it on': (order) =>
      change({ order_status: random.pick(['confirmed', 'shipped', 'delivered']) })(order),
    'the store cancels it': change({ order_status: 'cancelled' }),
    'the store refunds it': refund,
    'the store refunds a part': refundPart,
    'a unit comes back': takeBack,
    'a dispute ends in a refund': dispute,
    'all refunds are sent': () => sendRefunds(),
    'no refund was sent by the stores after all': () => sendRefunds(false),
    'the sellers are paid out': payOut,
    'its goods get another cost price': reprice,
    'the books are written': writeBooks,
  }

  /** Mostly to the first order, as it takes several events in a row to lose money. */
  async function happen() {
    // The first event is always a cart. Below three orders another comes one time in ten, and
    // since a cart can bring two, there may be four in the end.
    if (orders.length === 0 || (orders.length < 3 && random.chance(0.1))) {
      log.push('an order is placed')
      return orders.length && random.chance(0.5) ? enterOrder() : orderCart()
    }
    const [name, event] = random.pick(Object.entries(events))
    // The first order is also among those picked otherwise: of three orders it gets 0.6 + 0.4 / 3,
    // or about 73% of the events.
    const order = random.chance(0.6) && orders[0] ? orders[0] : random.pick(orders)
    // Logged before it runs, so that an event that throws is still named in the log.
    log.push(`order ${orders.indexOf(order)}: ${name}`)
    await event(order)
  }

  async function settle() {
    log.push('all payments are heard of, and the books are written')
    for (const order of orders) await hear(order)
    await writeBooks()
  }

  return { stalls, orders, log, statesOf, happen, settle }
}

export type Events = Awaited<ReturnType<typeof openEvents>>
