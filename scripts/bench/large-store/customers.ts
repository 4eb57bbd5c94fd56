import { insertInBulk } from '../../insert-in-bulk.ts'

/** 5,000 customers. */
export default insertInBulk([
  `insert into customers (store_id, name, email, join_date)
   select $1, 'Customer ' || n, 'customer' || n || '@example.com', now() - n * interval '2 hours' from generate_series(1, 5000) n`,
])
