import { insertInBulk } from '../../insert-in-bulk.ts'

export const after = ['customers']

/** 12,000 open invoices of one line. Unpaid invoices with lines are not in the books, so the ledger stays true. */
export default insertInBulk([
  `insert into collections (store_id, customer_id, amount, reference_number, issue_date, due_date, description)
   select $1, buyers.ids[1 + n % 5000], 50 + n % 900, 'INV-' || lpad(n::text, 5, '0'), current_date - n / 33,
     current_date - n / 33 + 30, 'Delivery ' || n
   from generate_series(1, 12000) n, (select array_agg(id) as ids from customers where store_id = $1) buyers`,
  `insert into collection_items (collection_id, store_id, is_product, description, quantity, unit_price)
   select id, store_id, false, description, 1, amount from collections where store_id = $1`,
])
