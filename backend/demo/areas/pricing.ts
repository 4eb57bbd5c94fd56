/*
 * Runs four inserts for the first store, each with the store id as its only parameter. The last
 * three find their products by name, so they add nothing when the store lacks them.
 */
import type { Demo } from '../demo-context.ts'

/**
 * Without its having clause, the search rule's aggregate would return one row with a null array
 * when neither name matches. The reservation's times all derive from one moment three days ago,
 * and its expiry and last update fall 30 minutes later. Customers are cross joined with the
 * product, so each customer of the store gets a reservation and a cart.
 */
const STATEMENTS = [
  `insert into pricing_rules (store_id, name, rule_type, discount_value, priority, applies_to, is_active,
     has_time_restrictions, apply_to_days)
   values ($1, 'Weekend sale', 'percentage', 5, 4, 'all', false, true, '{saturday,sunday}')`,
  `insert into search_rules (store_id, query_pattern, action, target_product_ids, note)
   select $1, 'tea', 'pin', array_agg(id), 'Our own range first' from products
   where store_id = $1 and name in ('Swan Kettle', 'Karura Teapot') having count(*) > 0`,
  `insert into stock_reservations (store_id, variant_id, customer_id, quantity, session_id, expires_at, status, created_at, updated_at)
   select $1, v.id, m.id, 2, 'checkout_' || m.id, at + interval '30 minutes', 'expired', at, at + interval '30 minutes'
   from (select now() - interval '3 days' as at) d, marketplace_customers m,
     products p join product_variants v on v.product_id = p.id and v.is_default
   where m.store_id = $1 and p.store_id = $1 and p.name = 'Swan Kettle'`,
  `insert into shopping_carts (store_id, customer_id, product_id, session_id, quantity, unit_price, total_price,
     created_at, updated_at)
   select $1, m.id, v.product_id, 'session_' || m.id, 1, v.price, v.price, now() - interval '2 days', now() - interval '2 days'
   from marketplace_customers m, products p join product_variants v on v.product_id = p.id and v.is_default
   where m.store_id = $1 and p.store_id = $1 and p.name = 'Karura Teapot'`,
]

/** The first store's pricing and search rules, and a cart and a checkout that its shopper left behind. */
export default async function fillPricing({ backend, stores }: Demo): Promise<void> {
  for (const statement of STATEMENTS) await backend.database.query(statement, [stores.first])
}
