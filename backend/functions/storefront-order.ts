import * as z from 'zod'
import { type EdgeFunction, HttpError, parseBody } from '../server/edge-function.ts'
import { orderOfToken } from '../server/storefront/order-link.ts'

const schema = z.strictObject({ token: z.string().max(1000) })

/** Shows an order to the holder of its mailed link, who can change nothing by it. */
const storefrontOrder: EdgeFunction = async (call) => {
  const orderId = await orderOfToken(call.backend, parseBody(call, schema).token)
  const [order] = await call.backend.database.query<{ shown: object }>(
    'select app.order_behind_link($1) as shown where app.order_behind_link($1) is not null',
    [orderId],
  )
  if (!order) throw new HttpError('invalid_token', 'This link is not valid.', 404)
  return order.shown
}

export default storefrontOrder
