import { defineSchedule } from '../jobs/schedule.ts'
import { tellMerchantDaily, tellOperatorsDaily } from './tell-operators.ts'

/** New orders are mailed to their sellers, who leave the shipping of these to the platform. */
export const remindOfOrdersToShip = defineSchedule({
  name: 'operator.orders-to-ship',
  every: 'hour',
  run: async ({ backend }) => {
    const [forgotten] = await backend.database.query<{ orders: number }>(
      `select count(*)::integer as orders from app.operator_fulfilled_orders
       where order_status in ('pending', 'confirmed') and not is_refunded and created_at < app.now() - interval '1 day'`,
    )
    if (!forgotten?.orders) return
    await tellOperatorsDaily(backend, 'money_movement', 'orders to ship', {
      subject: `Orders that wait for you to ship them: ${forgotten.orders}`,
      text: [
        'Their sellers leave the shipping to the platform, and nobody has accepted these orders for more than a day.',
      ],
      button: { label: 'Open fulfillment', url: '/super/fulfillment' },
    })
  },
})

/** What shoppers have paid the marketplace for, and `s`, the store, has not sent. */
const UNSENT_ORDERS = `o.environment = 'production' and o.marketplace_order_group_id is not null
  and s.fulfillment_mode is distinct from 'operator' and app.is_paid(o.payment_status, o.paid_at)
  and o.order_status in ('pending', 'confirmed', 'processing')`

/** Nobody works in a closed store, and its shoppers have paid the marketplace. */
export const remindOfStrandedOrders = defineSchedule({
  name: 'operator.stranded-orders',
  every: 'hour',
  run: async ({ backend }) => {
    const [stranded] = await backend.database.query<{ orders: number; stores: string }>(
      `select count(*)::integer as orders, string_agg(distinct s.store_name, ', ') as stores
       from stores s join online_orders o on o.store_id = s.id
       where not s.is_active and ${UNSENT_ORDERS} and o.created_at < app.now() - interval '1 day'`,
    )
    if (!stranded?.orders) return
    await tellOperatorsDaily(backend, 'merchant_admin', 'stranded orders', {
      subject: `Paid orders of closed stores that nobody ships: ${stranded.orders}`,
      text: [
        `Stores: ${stranded.stores}.`,
        'To ship or cancel these orders yourself, choose “Operator-fulfilled” on the merchant’s page.',
      ],
      button: { label: 'Open merchants', url: '/super/merchants' },
    })
  },
})

/**
 * A seller may have missed the order's own mail. Shoppers read of 2 to 5 business days, and what they want later isn't late
 * before that time. Operators hear of it after a week, when a payout would cover goods that nobody has sent.
 */
export const remindOfLateOrders = defineSchedule({
  name: 'operator.late-orders',
  every: 'hour',
  run: async ({ backend }) => {
    const sellers = await backend.database.query<{
      id: string
      store_name: string
      orders: number
      numbers: string
      is_long_late: boolean
    }>(
      `select s.id, s.store_name, count(*)::integer as orders, string_agg(o.order_number, ', ' order by o.created_at) as numbers,
         min(o.created_at) < app.now() - interval '8 days' as is_long_late
       from stores s join online_orders o on o.store_id = s.id
       where s.is_active and ${UNSENT_ORDERS} and o.created_at < app.now() - interval '3 days' and not app.is_for_later(o)
       group by s.id order by min(o.created_at)`,
    )
    if (!sellers.length) return
    for (const { id, store_name, orders, numbers } of sellers)
      await tellMerchantDaily(backend, id, 'late orders', {
        subject: `Paid orders of ${store_name} that wait for you: ${orders}`,
        text: [
          `Your customers paid for these orders more than three days ago, and they are not marked as shipped: ${numbers}.`,
          'If you have sent them, or they are ready for pickup, mark them as shipped. If you can’t deliver them, cancel and refund them.',
        ],
        button: { label: 'Open your orders', url: '/orders' },
      })
    const stores = sellers.filter(({ is_long_late }) => is_long_late).map(({ store_name }) => store_name)
    if (!stores.length) return
    await tellOperatorsDaily(backend, 'merchant_admin', 'late orders', {
      subject: `Stores with paid orders that they have not shipped for over a week: ${stores.length}`,
      text: [
        `Stores: ${stores.join(', ')}.`,
        'We remind these sellers once a day. To ship or cancel a store’s orders yourself, choose “Operator-fulfilled” on the merchant’s page.',
      ],
      button: { label: 'Open merchants', url: '/super/merchants' },
    })
  },
})
