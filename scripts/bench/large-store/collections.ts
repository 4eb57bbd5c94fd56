/*
 * Spreads products over collections by the remainder of their row number. Product 3,507 goes to
 * collection-7 at position 35; remainders 0 and 31 to 99 match no collection, so 6,000 products
 * are placed.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

export const after = ['inventory']

/** 30 collections of 200 products each. */
export default insertInBulk([
  `insert into product_collections (store_id, name, slug)
   select $1, 'Collection ' || n, 'collection-' || n from generate_series(1, 30) n`,
  `insert into product_collection_items (store_id, collection_id, product_id, sort_order)
   select $1, c.id, p.id, p.n / 100
   from (select id, row_number() over () as n from products where store_id = $1) p
   join product_collections c on c.store_id = $1 and c.slug = 'collection-' || p.n % 100`,
])
