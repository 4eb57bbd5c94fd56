/*
 * Takes wholesale orders through the wholesale services while keeping its own account of what each
 * order owes, has paid and has shipped. An order is quoted, accepted and confirmed into an
 * invoice, then shipped line by line and paid in parts, until it is settled, cut short or voided.
 * New orders and voids move the billed and owed tallies together, while payments and refunds move
 * only what is owed. Most steps pick a random order that fits their condition and yield false when
 * there is none.
 */
import { roundToCents } from '@/foundation/money/money'
import { newId } from '@/foundation/runtime/new-id'
import { createBuyerAccount } from '@/services/wholesale/buyers-service'
import {
  acceptWholesaleQuote,
  confirmWholesalePurchaseOrder,
  createWholesaleQuote,
  listWholesaleInvoices,
  recordWholesaleFulfilment,
  recordWholesaleInvoicePayment,
  recordWholesaleInvoiceRefund,
  voidWholesaleInvoice,
} from '@/services/wholesale/orders-service'
import {
  amountBetween,
  asItems,
  type Business,
  type Line,
  type Month,
  movePayment,
  moveStock,
  pickAny,
  pickLines,
  withRetries,
} from './month.ts'

/**
 * Lines move from toShip to shipped, and balance is what is still owed, tax included. The amounts
 * in paid are kept per method because a refund can't exceed what came in that way.
 */
interface Order {
  orderId: string
  invoiceId: string
  tax: number
  balance: number
  day: number
  paid: { cash: number; bank: number }
  toShip: Line[]
  shipped: Line[]
}

/**
 * Rounded per unit before multiplying: a price of 3.33 gives 2.33, so three cost 6.99. The quote
 * uses the same unit price, which keeps worthOf in step with it.
 */
const tradePrice = ({ article }: Line) => roundToCents(article.price * 0.7)
const worthOf = (lines: Line[]) =>
  roundToCents(lines.reduce((sum, line) => sum + line.quantity * tradePrice(line), 0))

export async function openWholesale(month: Month): Promise<Business> {
  const { random, storeId, tally } = month
  const orders: Order[] = []
  const account = await createBuyerAccount(storeId, {
    customer_id: random.pick(month.customerIds),
    payment_terms: 'net15',
    credit_limit: 50_000,
  })

  // An order of day 3 is paid off here from day 19 on, since 3 < 19 - 15.
  async function takeOrder() {
    // The account is on hold until its overdue invoices are paid.
    for (const order of orders)
      if (order.balance > 0 && order.day < month.day - 15) await payInvoice(order, order.balance)
    const toShip = pickLines(month, 10)
    const line_items = toShip.map((line) => ({
      variant_id: line.article.variantId,
      quantity: line.quantity,
      unit_price: tradePrice(line),
    }))
    const tax_amount = amountBetween(month, 0.01, 20)
    const quote = await createWholesaleQuote(storeId, {
      id: newId(),
      buyer_account_id: account.id,
      line_items,
      tax_amount,
    })
    const { purchase_order_id: orderId } = await withRetries(month, () =>
      acceptWholesaleQuote(storeId, quote.id),
    )
    const { invoice_id: invoiceId } = await withRetries(month, () =>
      confirmWholesalePurchaseOrder(storeId, orderId),
    )
    const balance = roundToCents(worthOf(toShip) + tax_amount)
    orders.push({
      orderId,
      invoiceId,
      tax: tax_amount,
      balance,
      day: month.day,
      paid: { cash: 0, bank: 0 },
      toShip,
      shipped: [],
    })
    tally.billed += balance
    tally.owed += balance
    return true
  }

  // The filter runs when the step is called, not when it is built, so it sees the orders as they
  // are then.
  const onOrder = (fits: (order: Order) => boolean, act: (order: Order) => Promise<void>) => async () => {
    const order = pickAny(month, orders.filter(fits))
    if (!order) return false
    await act(order)
    return true
  }

  // Looks at the first line only, as that is the one ship takes. A line of 10 needs a stock of at
  // least 23.
  const canShip = ({ toShip: [line] }: Order) => line !== undefined && line.article.stock > line.quantity + 12

  async function ship({ orderId, toShip, shipped }: Order) {
    const lines = toShip.splice(0, 1)
    shipped.push(...lines)
    // The key is made outside withRetries, so repeated attempts carry the same one. The payment
    // references below work likewise.
    const shipment = { orderId, lines: asItems(lines), key: crypto.randomUUID() }
    await withRetries(month, () => recordWholesaleFulfilment(storeId, shipment))
    moveStock(lines, -1)
  }

  const collect = (order: Order) =>
    payInvoice(order, random.chance(0.4) ? order.balance : roundToCents(order.balance / 2))

  async function payInvoice(order: Order, amount: number) {
    const method = random.pick(['cash', 'bank'] as const)
    const payment = {
      invoiceId: order.invoiceId,
      amount,
      method,
      reference: crypto.randomUUID(),
    }
    await withRetries(month, () => recordWholesaleInvoicePayment(storeId, payment))
    order.balance = roundToCents(order.balance - amount)
    tally.owed -= amount
    order.paid[method] = roundToCents(order.paid[method] + amount)
    movePayment(month, method, amount)
  }

  // Gives back cash first, then bank: 30 due with 20 paid in cash and 15 by bank returns 20 and
  // 10. A due of zero or less does nothing. The balance rises by what is returned.
  async function refund(order: Order, due: number) {
    for (const method of ['cash', 'bank'] as const) {
      const amount = Math.min(due, order.paid[method])
      if (amount <= 0) continue
      const payment = { invoiceId: order.invoiceId, amount, method, reference: crypto.randomUUID() }
      await withRetries(month, () => recordWholesaleInvoiceRefund(storeId, payment))
      movePayment(month, method, -amount)
      order.paid[method] = roundToCents(order.paid[method] - amount)
      order.balance = roundToCents(order.balance + amount)
      tally.owed += amount
      due = roundToCents(due - amount)
    }
  }

  /** The rest never ships: what was paid for it is given back, and what has shipped stays billed. */
  async function endUndelivered(order: Order) {
    // With 100 of goods, 60 of it shipped, 10 tax and 80 paid, the balance is 30. Kept are 60 and
    // 6 tax, so the remainder is 44, of which 14 is refunded. The balance rises to 44 and ends at
    // 0.
    const goods = worthOf([...order.shipped, ...order.toShip])
    const keptAmount = worthOf(order.shipped)
    const keptTax = roundToCents((order.tax * keptAmount) / goods)
    const remainder = roundToCents(goods + order.tax - keptAmount - keptTax)
    await refund(order, roundToCents(remainder - order.balance))
    await withRetries(month, () => voidWholesaleInvoice(storeId, { id: order.invoiceId }))
    tally.billed -= remainder
    tally.owed -= remainder
    // What has shipped is looked up as another open invoice of the same order, and later payments
    // go to that one. If nothing has shipped, the balance ends at 0 with both lists empty, so no
    // step picks the order again.
    const open = (await listWholesaleInvoices(storeId)).find(
      (invoice) => invoice.status !== 'void' && invoice.order?.id === order.orderId,
    )
    Object.assign(order, {
      invoiceId: open?.id,
      balance: roundToCents(order.balance - remainder),
      tax: keptTax,
      toShip: [],
    })
  }

  // Takes only the open balance off the tallies, so nothing may remain paid on the order: it is
  // either brand new or refunded just before.
  async function voidInvoice(order: Order) {
    await withRetries(month, () => voidWholesaleInvoice(storeId, { id: order.invoiceId }))
    tally.billed -= order.balance
    tally.owed -= order.balance
    Object.assign(order, { balance: 0, toShip: [] })
  }

  async function takeBackShipped(order: Order) {
    await refund(order, order.paid.cash + order.paid.bank)
    await voidInvoice(order)
    // Emptying shipped keeps the same goods from being taken back twice.
    moveStock(order.shipped.splice(0), 1)
  }

  async function takeOrderAndVoid() {
    await takeOrder()
    // The last entry is the order that takeOrder has just pushed.
    for (const order of orders.slice(-1)) await voidInvoice(order)
    return true
  }

  return {
    steps: {
      'a wholesale order': [5, takeOrder],
      'a wholesale shipment': [6, onOrder(canShip, ship)],
      'a wholesale payment': [5, onOrder(({ balance }) => balance > 0, collect)],
      'a wholesale invoice is issued in error': [1, takeOrderAndVoid],
      'a wholesale order can’t be delivered in full': [
        2,
        onOrder(({ toShip }) => toShip.length > 0, endUndelivered),
      ],
      'a buyer sends wholesale goods back': [
        1,
        onOrder(({ toShip, shipped }) => toShip.length === 0 && shipped.length > 0, takeBackShipped),
      ],
    },
  }
}
