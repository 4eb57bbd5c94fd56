/*
 * Picks one line from each of the store's first 5,000 sales by id into a temporary table, then
 * derives the returns, their items and the store credits from it. The return ids are made in that
 * table, so that items and credits can name their return without a lookup. The table is dropped on
 * commit, so the statements must run in this order within one transaction.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

/**
 * Without sales the temporary table would be empty, and no return would be written.
 */
export const after = ['sales']

/** 5,000 processed returns of one unit each; those with a customer were settled as store credit. */
export default insertInBulk([
  `create temporary table brought on commit drop as
   select gen_random_uuid() as id, row_number() over (order by s.created_at) as n, s.id as sale_id, s.customer_id,
     s.created_at as at, l.id as line_id, l.inventory_id, l.price
   from (select * from sales where store_id = $1 order by id limit 5000) s,
     lateral (select * from sale_items where sale_id = s.id limit 1) l`,
  `insert into returns (id, store_id, original_sale_id, customer_id, return_number, channel, return_type, reason_code,
     status, total_return_amount, refund_amount, return_date, processed_at, created_at)
   select id, $1, sale_id, customer_id, 'RET-' || lpad(n::text, 5, '0'), 'pos',
     case when customer_id is null then 'partial_refund' else 'store_credit' end, 'damaged', 'processed',
     price, price, at, at, at
   from brought`,
  `insert into return_items (return_id, source_item_id, inventory_id, product_name, quantity_returned, unit_price,
     return_amount, condition, item_status)
   select id, line_id, inventory_id, 'Product', 1, price, price, 'damaged', 'approved' from brought`,
  'update sale_items set quantity_returned = 1 where id in (select line_id from brought)',
  `insert into store_credits (store_id, customer_id, amount, balance, source_type, source_return_id, created_at)
   select $1, customer_id, price, price, 'return_offer', id, at from brought where customer_id is not null`,
])
