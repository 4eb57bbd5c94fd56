import * as z from 'zod'
import { type EdgeFunction, HttpError, parseBody } from '../server/edge-function.ts'
import { orderOfToken } from '../server/storefront/order-link.ts'

const schema = z.strictObject({
  token: z.string().max(1000),
  returning: z.record(z.string(), z.unknown()).optional(),
})

/** Shows an order to the holder of its mailed link, who can do no more with it than ask the store to take goods back. */
const storefrontOrder: EdgeFunction = async (call) => {
  const { token, returning } = parseBody(call, schema)
  const { database } = call.backend
  const orderId = await orderOfToken(call.backend, token)
  if (orderId && returning)
    await database.query('select app.request_return(o, $2::text::jsonb) from online_orders o where id = $1', [
      orderId,
      JSON.stringify(returning),
    ])
  const [order] = await database.query<{ shown: object }>(
    'select app.order_behind_link($1) as shown where app.order_behind_link($1) is not null',
    [orderId],
  )
  if (!order) throw new HttpError('invalid_token', 'This link is not valid.', 404)
  return order.shown
}

export default storefrontOrder
