import { roundToCents } from '@/foundation/money/money'
import { createBuyerAccount } from '@/services/wholesale/buyers-service'
import {
  acceptWholesaleQuote,
  confirmWholesalePurchaseOrder,
  createWholesaleQuote,
  recordWholesaleFulfilment,
  recordWholesaleInvoicePayment,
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

interface Order {
  orderId: string
  invoiceId: string
  balance: number
  day: number
  toShip: Line[]
}

export async function openWholesale(month: Month): Promise<Business> {
  const { random, storeId, tally } = month
  const orders: Order[] = []
  const account = await createBuyerAccount(storeId, {
    customer_id: random.pick(month.customerIds),
    payment_terms: 'net15',
    credit_limit: 50_000,
  })

  async function takeOrder() {
    // The account is on hold until its overdue invoices are paid.
    for (const order of orders)
      if (order.balance > 0 && order.day < month.day - 15) await payInvoice(order, order.balance)
    const toShip = pickLines(month, 10)
    const line_items = toShip.map(({ article, quantity }) => ({
      variant_id: article.variantId,
      quantity,
      unit_price: roundToCents(article.price * 0.7),
    }))
    const tax_amount = amountBetween(month, 0, 20)
    const quote = await createWholesaleQuote(storeId, {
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
    const balance = roundToCents(
      line_items.reduce((sum, line) => sum + line.quantity * line.unit_price, tax_amount),
    )
    orders.push({ orderId, invoiceId, balance, day: month.day, toShip })
    tally.billed += balance
    tally.owed += balance
    return true
  }

  const onOrder = (fits: (order: Order) => boolean, act: (order: Order) => Promise<void>) => async () => {
    const order = pickAny(month, orders.filter(fits))
    if (!order) return false
    await act(order)
    return true
  }

  const canShip = ({ toShip: [line] }: Order) => line !== undefined && line.article.stock > line.quantity + 12

  async function ship({ orderId, toShip }: Order) {
    const lines = toShip.splice(0, 1)
    const shipment = { orderId, lines: asItems(lines), key: crypto.randomUUID() }
    await withRetries(month, () => recordWholesaleFulfilment(storeId, shipment))
    moveStock(lines, -1)
  }

  const collect = (order: Order) =>
    payInvoice(order, random.chance(0.4) ? order.balance : roundToCents(order.balance / 2))

  async function payInvoice(order: Order, amount: number) {
    const payment = {
      invoiceId: order.invoiceId,
      amount,
      method: random.pick(['cash', 'bank']),
      reference: crypto.randomUUID(),
    }
    await withRetries(month, () => recordWholesaleInvoicePayment(storeId, payment))
    order.balance = roundToCents(order.balance - amount)
    tally.owed -= amount
    movePayment(month, payment.method, amount)
  }

  async function voidInvoice(order: Order) {
    await withRetries(month, () => voidWholesaleInvoice(storeId, order.invoiceId))
    tally.billed -= order.balance
    tally.owed -= order.balance
    Object.assign(order, { balance: 0, toShip: [] })
  }

  async function takeOrderAndVoid() {
    await takeOrder()
    for (const order of orders.slice(-1)) await voidInvoice(order)
    return true
  }

  return {
    steps: {
      'a wholesale order': [5, takeOrder],
      'a wholesale shipment': [6, onOrder(canShip, ship)],
      'a wholesale payment': [5, onOrder(({ balance }) => balance > 0, collect)],
      'a wholesale invoice is issued in error': [1, takeOrderAndVoid],
    },
  }
}
