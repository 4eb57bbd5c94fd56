/*
 * Generates the sales and their lines in two temporary tables and then copies them into the real
 * ones. Each total is summed from the sale's own lines, so the two agree. Sales lie 315 seconds
 * apart, which spreads them over about 365 days, and 1 + n % 3 lines per sale make 200,000 lines.
 * Both tables vanish on commit, so one transaction must hold all the statements.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

/**
 * Lines take variants and prices from the inventory, and even-numbered sales take a customer: sale
 * 2 gets the third id.
 */
export const after = ['customers', 'inventory']

/** 100,000 sales. They count as posted, so that no page begins to post them. */
export default insertInBulk([
  `create temporary table sold on commit drop as
   select gen_random_uuid() as id, n, now() - n * interval '315 seconds' as at, 1 + n % 3 as lines from generate_series(1, 100000) n`,
  `create temporary table sold_lines on commit drop as
   with goods as (select array_agg(id order by sku) as ids, array_agg(price order by sku) as prices from product_variants where store_id = $1)
   select s.id as sale_id, s.at, ids[which] as variant_id, prices[which] as price, 1 + (n + line) % 2 as quantity
   from sold s, generate_series(1, s.lines) line, goods, lateral (select 1 + (n::bigint * 7919 + line * 104729) % cardinality(ids) as which) one`,
  `insert into sale_items (store_id, sale_id, inventory_id, quantity, price, subtotal, created_at)
   select $1, sale_id, variant_id, quantity, price, price * quantity, at from sold_lines`,
  `insert into sales (id, store_id, customer_id, created_by, total, subtotal_before_tax, tax_amount, payment_method, payment_provider, accounting_status, created_at)
   select s.id, $1, case when n % 2 = 0 then buyers.ids[1 + n % 5000] end, o.owner_id, l.total, l.total, 0,
     (array['cash', 'mpesa_c2b', 'paystack'])[1 + n % 3], 'manual', 'complete', s.at
   from sold s join (select sale_id, sum(price * quantity) as total from sold_lines group by 1) l on l.sale_id = s.id
   cross join (select array_agg(id) as ids from customers where store_id = $1) buyers
   cross join (select owner_id from stores where id = $1) o`,
])
