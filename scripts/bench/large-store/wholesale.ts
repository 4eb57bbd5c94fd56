/*
 * Sets up wholesale trade from the store's customers and variants. Buyers go in before the orders,
 * which pick a buyer by 1 + n % 500, so order 1 goes to the second id and order 500 to the first.
 * With fewer than 500 buyers, some of these indexes would yield null. The price list and its items
 * share one statement, because the items need the id that the list's insert returns.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

export const after = ['customers', 'inventory']

/** 500 buyers, 5,000 orders, whose invoices are not in the books, and a wholesale price for every variant. */
export default insertInBulk([
  `insert into b2b_buyer_accounts (store_id, customer_id, payment_terms, credit_limit)
   select $1, id, 'net30', 100000 from customers where store_id = $1 limit 500`,
  `insert into b2b_purchase_orders (store_id, buyer_account_id, po_number, status, payment_terms, total, line_items, created_at)
   select $1, buyers.ids[1 + n % 500], 'PO-' || lpad(n::text, 5, '0'), case n % 2 when 1 then 'issued' else 'confirmed' end, 'net30', 50 + n % 900,
     jsonb_build_array(jsonb_build_object('variant_id', variant.id, 'quantity', 1)), now() - n * interval '1 hour'
   from generate_series(1, 5000) n, (select array_agg(id) as ids from b2b_buyer_accounts where store_id = $1) buyers,
     (select id from product_variants where store_id = $1 limit 1) variant`,
  `with list as (insert into b2b_price_lists (store_id, name, is_default) values ($1, 'Trade', true) returning id)
   insert into b2b_price_list_items (store_id, price_list_id, variant_id, unit_price)
   select $1, list.id, v.id, v.price * 0.8 from list, product_variants v where v.store_id = $1`,
])
