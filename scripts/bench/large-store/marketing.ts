import { insertInBulk } from '../../insert-in-bulk.ts'

/** Ten years of weekly campaigns and promotions, of which the newest still run. */
export default insertInBulk([
  `insert into campaigns (store_id, name, start_date, end_date, budget, budget_spent, reach, conversions, revenue)
   select $1, 'Campaign ' || n, current_date - n * 7, current_date - n * 7 + 13, 50000, n * 90, n * 11, n, n * 1800
   from generate_series(1, 520) n`,
  `insert into promotions (store_id, name, type, value, min_purchase, status, start_date, end_date, usage_count)
   select $1, 'Promotion ' || n, 'discount', '10%', 5000, 'active', current_date - n * 7, current_date - n * 7 + 13, n
   from generate_series(1, 520) n`,
])
