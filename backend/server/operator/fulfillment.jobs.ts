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
