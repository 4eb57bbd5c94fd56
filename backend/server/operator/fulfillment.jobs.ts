import { defineSchedule } from '../jobs/schedule.ts'
import { tellOperatorsDaily } from './tell-operators.ts'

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

/** Nobody works in a closed store, and its shoppers have paid the marketplace. */
export const remindOfStrandedOrders = defineSchedule({
  name: 'operator.stranded-orders',
  every: 'hour',
  run: async ({ backend }) => {
    const [stranded] = await backend.database.query<{ orders: number; stores: string }>(
      `select count(*)::integer as orders, string_agg(distinct s.store_name, ', ') as stores
       from stores s join online_orders o on o.store_id = s.id
       where not s.is_active and s.fulfillment_mode is distinct from 'operator'
         and o.environment = 'production' and o.marketplace_order_group_id is not null
         and app.is_paid(o.payment_status, o.paid_at) and o.order_status in ('pending', 'confirmed', 'processing')
         and o.created_at < app.now() - interval '1 day'`,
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
