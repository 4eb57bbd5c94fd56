/*
 * Fills rules whose product ranges overlap by half: the first covers products 1 to 100, the second
 * 51 to 150. Ordering by id keeps these windows stable. The ten rules of priority 2 get the
 * segment condition. Cart lines share a session in threes, except the first two.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

export const after = ['inventory']

/** 50 pricing rules of 100 products each, every fifth for a segment, and 5,000 cart lines. */
export default insertInBulk([
  `insert into pricing_rules (store_id, name, rule_type, discount_value, priority, applies_to, target_ids)
   select $1, 'Rule ' || n, 'percentage', 1 + n % 20, 1 + n % 5, 'product',
     array(select id from products where store_id = $1 order by id offset n * 50 limit 100)
   from generate_series(0, 49) n`,
  `insert into pricing_rule_conditions (store_id, rule_id, condition_type, value)
   select $1, id, 'customer_segment', 'Champions' from pricing_rules where store_id = $1 and priority = 2`,
  `insert into shopping_carts (store_id, product_id, session_id, quantity, unit_price, total_price, updated_at)
   select $1, product_id, 'session_' || n / 3, 1, price, price, now() - n * interval '1 minute'
   from (select *, row_number() over () as n from product_variants where store_id = $1 limit 5000) v`,
])
