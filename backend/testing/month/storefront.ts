/*
 * Plays the online shop: guests order, pay or walk away, and the shop sends out, cancels or
 * refunds their orders. A small HTTP server stands in for the payment processor and answers from a
 * map that `order` fills when a shopper pays. Paid orders become purchases of the month, from
 * which the other steps, and those of other businesses, pick. Each step first makes its change
 * through the app's services and then makes the same change in the purchase, the stock and the
 * tally, so that the expected sums stay independent.
 */
import { expect, onTestFinished } from 'vitest'
import { roundToCents } from '@/foundation/money/money'
import { OnlineOrdersService, type OrderChanges } from '@/services/online-orders/online-orders-service'
import type { MultiStoreOrderRequest } from '@/storefront/orders/checkout-types'
import { marketplaceOrderService } from '@/storefront/orders/marketplace-order-service'
import type { VerifiedTransaction } from '../../server/payments/paystack.ts'
import { actAs } from '../app-client.ts'
import { openStandIn } from '../stand-in.ts'
import {
  addPurchase,
  amountBetween,
  asItems,
  type Business,
  type Month,
  moveStock,
  openPurchases,
  type Purchase,
  payBack,
  pickAny,
  pickLines,
  priceOf,
  query,
  withRetries,
} from './month.ts'

/**
 * Shoppers have their goods sent to latitude -1.29, about 1.1 km away and so inside the tier of
 * 5000 metres set up below.
 */
const STORE_LOCATION = { latitude: -1.28, longitude: 36.82 }
const DELIVERY_FEE = 4.99
/**
 * The fee falls on goods worth less than the threshold. Exactly 25 is free of it.
 */
const SMALL_ORDER = { threshold: 25, fee: 1.5 }

/** Stands in for the payment processor until the test ends. Answers what has been paid, by reference. */
async function openProcessor({ backend }: Month) {
  // Amounts are in minor units, as the order gives them.
  const paid = new Map<string, number>()
  const standIn = await openStandIn({
    'GET /transaction/verify/:reference': (_, { reference = '' }) => {
      const amount = paid.get(reference)
      // An unpaid reference is answered as unknown, which is how an abandoned checkout looks.
      if (!amount) return Response.json({ message: 'Transaction reference not found' }, { status: 400 })
      return {
        data: {
          reference,
          status: 'success',
          amount,
          currency: 'KES',
        } satisfies Partial<VerifiedTransaction>,
      }
    },
  })
  // Registers with the running test, so the storefront must be opened inside one.
  onTestFinished(() => standIn.close())
  backend.settings.providerUrls.paystack = standIn.url
  backend.settings.platformPaystackPublicKey = 'pk_test_1'
  backend.settings.platformPaystackSecretKey = 'sk_test_1'
  return paid
}

export async function openStorefront(month: Month): Promise<Business> {
  const { backend, random, storeId, tally } = month
  const paid = await openProcessor(month)
  // The constants go into the store's settings here, and `order` works out its totals from the
  // same ones. A fee changed in one place only would put the expected totals out.
  await query(
    month,
    `update stores set online_store_enabled = true, marketplace_status = 'active', listing_status = 'approved',
       latitude = $2, longitude = $3, small_order_threshold = $4, small_order_fee = $5 where id = $1`,
    STORE_LOCATION.latitude,
    STORE_LOCATION.longitude,
    SMALL_ORDER.threshold,
    SMALL_ORDER.fee,
  )
  await query(
    month,
    `insert into delivery_pricing_tiers (store_id, tier_name, min_distance_meters, max_distance_meters, delivery_fee)
     values ($1, 'Near', 0, 5000, $2)`,
    DELIVERY_FEE,
  )

  /** A guest's order that is paid and reported by the browser, paid and left for the job to find, or never paid. */
  const order = (outcome: 'confirmed' | 'unreported' | 'abandoned') => async () => {
    // A guest has no account. The caller signs the owner in again before its next step.
    actAs(backend, backend.keys.anon)
    const lines = pickLines(month)
    const isDelivered = random.chance(0.5)
    // Few addresses for many orders, so that the same shoppers return.
    const email = `shopper${random.between(1, 6)}@buyer.test`
    // Carries no total, so the sum to pay is the backend's own answer and can differ from the one
    // worked out below if either is wrong.
    const request: MultiStoreOrderRequest = {
      items: asItems(lines),
      contact: {
        fullName: 'Wanjiru',
        email,
        phone: '0712 345 678',
        address: '1 Moi Ave',
        city: 'Nairobi',
        postalCode: '',
        country: 'Kenya',
      },
      fulfillment_method: isDelivered ? 'delivery' : 'pickup',
      delivery_location: isDelivered ? { ...STORE_LOCATION, latitude: -1.29, source: 'gps' } : null,
      payment_method: random.pick(['card', 'mpesa']),
    }
    // One key for the creation, its retries and the confirmation, which ties them to one checkout.
    const key = crypto.randomUUID()
    const order = await withRetries(month, () => marketplaceOrderService.createMultiStoreOrder(key, request))
    // Nothing was paid, so neither the tally nor the purchases hear of the order, yet the step
    // counts as done.
    if (outcome === 'abandoned') return true

    paid.set(order.reference, order.amount_minor)
    if (outcome === 'confirmed')
      await withRetries(month, () => marketplaceOrderService.confirmMarketplacePayment(key, order.reference))
    const goods = lines.reduce((sum, { article, quantity }) => sum + article.price * quantity, 0)
    // One article at 19.99, delivered, adds 4.99 + 1.50 = 6.49. The threshold is held against the
    // goods at shelf price, before tax is put on top.
    const fees = (isDelivered ? DELIVERY_FEE : 0) + (goods < SMALL_ORDER.threshold ? SMALL_ORDER.fee : 0)
    const total = priceOf(month, lines) + fees
    // Commission is taken on the goods alone, without fees, and rounded for each order rather than
    // once for the sum.
    if (month.isMarketplace) tally.commission += roundToCents(goods * month.commissionRate)
    moveStock(lines, -1)
    // Only a shop outside the marketplace has the money in its own bank at once.
    if (!month.isMarketplace) tally.bank += total
    // An order that no browser reported gets the next day as `knownFrom`: one paid on day 12
    // counts from day 13. Before that the shop can't act on it.
    addPurchase(month, {
      id: order.orders[0]?.id ?? '',
      channel: 'online',
      total,
      method: request.payment_method,
      lines,
      hasCustomer: true,
      isAtShelfPrices: true,
      knownFrom: month.day + (outcome === 'unreported' ? 1 : 0),
    })
    return true
  }

  const openOrders = () => openPurchases(month).filter(({ channel }) => channel === 'online')
  const move = (order: Purchase, changes: OrderChanges) =>
    withRetries(month, () => OnlineOrdersService.update(order.id, changes, storeId))

  // Changes no sums, as the goods left the stock when the order was paid.
  async function deliver() {
    const order = pickAny(month, openOrders())
    if (order) await move(order, { order_status: random.pick(['shipped', 'delivered']) })
    return Boolean(order)
  }

  // Pays back what is still left and ends the order. Of a total of 50 with 20 returned, 30 goes
  // out. `returned` must be raised last, or the rest would come to 0.
  function noteRefund(order: Purchase) {
    order.hasEnded = true
    payBack(month, order, order.total - order.returned)
    order.returned = order.total
  }

  // The shopper keeps the goods, so the stock isn't touched, unlike in `cancel`.
  async function refund(order: Purchase | undefined) {
    if (!order) return false
    await move(order, { payment_status: 'refunded' })
    noteRefund(order)
    return true
  }

  async function cancel(order: Purchase | undefined) {
    if (!order) return false
    await move(order, { order_status: 'cancelled' })
    order.wasCancelled = true
    // Returned units have already been taken off the lines. Of 3 ordered and 1 returned, 2 go back
    // on the shelf here.
    moveStock(order.lines, 1)
    // The platform's account took the money, in every deployment mode, and owes it to the shopper at once.
    noteRefund(order)
    return true
  }

  // Built in two forms. The plain one refunds an amount that isn't tied to any goods, the other
  // then tries to set the order back to paid.
  const refundPart = (isMistake: boolean) => async () => {
    const order = pickAny(
      month,
      openOrders().filter(
        ({ total, returned, isPartlyRefunded }) => total - returned > 2 && !(isMistake && isPartlyRefunded),
      ),
    )
    if (!order) return false
    // At most half of what is left, so the order stays open for more: a total of 40 with 10
    // returned gives 0.5 to 15. The filter's minimum of 2 keeps the upper end above the lower.
    const amount = amountBetween(month, 0.5, (order.total - order.returned) / 2)
    const key = crypto.randomUUID()
    await withRetries(month, () => OnlineOrdersService.refundInPart(storeId, order.id, key, amount))
    // The refund can be undone while the order isn't held, and then no sum has changed. For a held
    // order the attempt must be refused, and the refund is booked like any other.
    if (isMistake && !order.isHeld) {
      await move(order, { payment_status: 'paid' })
      return true
    }
    // The marketplace may have sent it already.
    if (isMistake)
      await expect(move(order, { payment_status: 'paid' })).rejects.toThrow('cannot be taken back')
    payBack(month, order, amount)
    order.returned += amount
    order.isPartlyRefunded = true
    return true
  }

  /** As older orders may be that nobody ever paid. */
  async function markUnpaid() {
    // The order never becomes a purchase, so no later step picks it and its 77.7 must not show up
    // in any sum.
    const { id } = await OnlineOrdersService.create({ total_amount: 77.7, subtotal: 77.7 }, storeId)
    await query(
      month,
      `update online_orders set payment_status = 'partially_refunded' where store_id = $1 and id = $2`,
      id,
    )
    return true
  }

  // Takes in orders with returned goods as well as those refunded in part, while the next list
  // holds the latter alone.
  const partlyReturned = () => openOrders().filter(({ returned }) => returned > 0)
  const partlyRefunded = () => openOrders().filter(({ isPartlyRefunded }) => isPartlyRefunded)

  // Those that need an order pick it inside the function, when the step runs. Picked while this
  // table is built, it would be missing, as there are no orders yet.
  return {
    steps: {
      'an online order': [24, order('confirmed')],
      'an online order whose payment no browser reports': [2, order('unreported')],
      'a checkout is abandoned': [3, order('abandoned')],
      'an order is sent out': [6, deliver],
      'an order is cancelled': [2, () => cancel(pickAny(month, openOrders()))],
      'a partly returned order is cancelled': [3, () => cancel(pickAny(month, partlyReturned()))],
      'an order is refunded': [2, () => refund(pickAny(month, openOrders()))],
      'a partly returned order is refunded': [4, () => refund(pickAny(month, partlyReturned()))],
      'part of an order is refunded': [9, refundPart(false)],
      'part of an order is refunded by mistake': [1, refundPart(true)],
      'an unpaid order is marked partially refunded': [1, markUnpaid],
      'a partially refunded order is refunded': [3, () => refund(pickAny(month, partlyRefunded()))],
    },
  }
}
