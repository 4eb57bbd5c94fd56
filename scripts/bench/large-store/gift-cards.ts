/*
 * Gives cards balances from 0 to 1,000 in steps of 250: the seventh holds 500. The row number is
 * cast to integer because Postgres can't subtract a bigint from a date.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

export const after = ['customers']

/** A gift card for 2,000 of the customers. */
export default insertInBulk([
  `insert into gift_cards (store_id, code, value, balance, customer_id, issued_to, issued_date, expiry_date)
   select $1, 'LONG-' || n, 1000, n % 5 * 250, id, name, current_date - n % 365, current_date + n % 365
   from (select id, name, (row_number() over ())::integer as n from customers where store_id = $1 limit 2000) holders`,
])
