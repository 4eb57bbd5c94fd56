import { insertInBulk } from '../../insert-in-bulk.ts'

/** A channel that is not connected, a year of its runs, and the fields that channels ask of products. */
export default insertInBulk([
  `insert into sales_channels (store_id, provider, target_currency) values ($1, 'meta', 'USD')`,
  `insert into channel_sync_logs (store_id, provider, status, trigger, created_at)
   select $1, 'meta', 'success', 'schedule', now() - n * interval '6 hours' from generate_series(1, 1460) n`,
  `update products set brand = coalesce(brand, 'House'), description = coalesce(description, name),
     image = coalesce(image, '/placeholder-product.png')
   where store_id = $1`,
])
