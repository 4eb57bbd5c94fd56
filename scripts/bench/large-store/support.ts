import { insertInBulk } from '../../insert-in-bulk.ts'

/** 500 support requests and 2,000 deleted customers. */
export default insertInBulk([
  `insert into support_tickets (store_id, subject) select $1, 'Request ' || n from generate_series(1, 500) n`,
  `insert into customers (store_id, name, deleted_at)
   select $1, 'Former customer ' || n, now() - n * interval '1 hour' from generate_series(1, 2000) n`,
])
