/*
 * Gives up to 5,000 variants one specification each, then has the database derive values from
 * them. The inner joins leave out a variant whose product's category has no template, and distinct
 * on keeps one template where several match.
 */
import { insertInBulk } from '../../insert-in-bulk.ts'

export const after = ['inventory']

/** 5,000 published sheets, each under its category's template. */
export default insertInBulk([
  `insert into product_specifications (store_id, variant_id, template_id, specification_data, status)
   select distinct on (v.id) $1::uuid, v.id, t.id, jsonb_build_object('brand', p.brand, 'material', 'Steel'), 'published'
   from product_variants v join products p on p.id = v.product_id
   join specification_templates t on t.category_id = p.category_id
   where v.store_id = $1 limit 5000`,
  `select app.derive_specification_values(array(select id from product_specifications where store_id = $1), null)`,
])
