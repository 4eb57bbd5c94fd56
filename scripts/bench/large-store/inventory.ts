import { insertInBulk } from '../../insert-in-bulk.ts'

/** 20,000 products, each with one variant and its stock. */
export default insertInBulk([
  `insert into products (store_id, category_id, name, brand, description, created_at)
   select $1, shelves.ids[1 + n % cardinality(shelves.ids)], (array['Blue', 'Red', 'Small', 'Large', 'Plain', 'Fine'])[1 + n % 6] || ' '
     || (array['Basket', 'Bowl', 'Brush', 'Cup', 'Jar', 'Lamp', 'Mat', 'Pan', 'Plate', 'Tin', 'Tray'])[1 + n % 11] || ' ' || n,
     'Maker ' || n % 200, repeat('Made to be used every day. ', 1 + n % 5), now() - n * interval '30 minutes'
   from generate_series(1, 20000) n, (select array_agg(id order by name) as ids from categories where store_id = $1) shelves`,
  `insert into product_variants (store_id, product_id, sku, name, price, cost_price, is_default, barcode)
   select $1, id, 'L-' || n, 'Default', 50 + n % 977 * 5, 30 + n % 977 * 3, true, (6000000000000 + n)::text
   from (select id, row_number() over (order by created_at) as n from products where store_id = $1) p`,
  `insert into inventory_tracking (store_id, variant_id, stock, threshold)
   select $1, id, abs(hashtext(sku)::bigint) % 200, 5 from product_variants where store_id = $1`,
])
