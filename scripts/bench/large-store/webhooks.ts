/*
 * Turns up to 20,000 of the store's sales into payment events, each with a successful first
 * delivery. The join on store_id pairs events with all the store's endpoints, so a second endpoint
 * would double the deliveries.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

/**
 * Events are copied from sales and would be missing without them.
 */
export const after = ['sales']

/** A deleted endpoint, so that nothing is posted, and its 20,000 delivered events. */
export default insertInBulk([
  `insert into webhook_endpoints (store_id, url, events, deleted_at)
   values ($1, 'https://example.com/webhooks', '{*}', now())`,
  `insert into webhook_events (store_id, type, payload, created_at)
   select $1, 'payment.succeeded', jsonb_build_object('sale_id', id, 'amount', total), created_at
   from sales where store_id = $1 limit 20000`,
  `insert into webhook_deliveries (store_id, event_id, endpoint_id, attempt_number, status_code, success, attempted_at)
   select $1, e.id, p.id, 1, 200, true, e.created_at
   from webhook_events e join webhook_endpoints p using (store_id) where store_id = $1`,
])
