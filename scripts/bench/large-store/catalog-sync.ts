import { insertInBulk } from '../../insert-in-bulk.ts'

/** A year of import runs, and 20,000 synced stock changes. */
export default insertInBulk([
  `insert into merchant_ingestion_logs (store_id, status, trigger, format, rows_total, rows_skipped, created_at)
   select $1, 'success', 'scheduled', 'csv', 20000, 20000, now() - n * interval '3 hours' from generate_series(1, 2900) n`,
  `insert into inventory_sync_log (store_id, variant_id, direction, origin, delta, resulting_stock, created_at)
   select $1, (select id from product_variants where store_id = $1 limit 1), 'outbound', 'mv_sale', -1, 5,
     now() - n * interval '20 minutes'
   from generate_series(1, 20000) n`,
])
