/*
 * Publishes a specification sheet, as the store's owner, for each sized variant of the first
 * store's beverages.
 */
import { asUser, type Demo } from '../demo-context.ts'

/** Publishes a specification sheet for each of the first store's drinks. */
export default async function addSpecifications(demo: Demo): Promise<void> {
  const storeId = demo.stores.first
  // The joins decide what gets a sheet: the variant must not be deleted and must have a Size, and
  // its category needs an active template. Two active templates would mean two calls. Kenyan tags
  // are tested before Ethiopian ones, and a null brand is dropped from the sheet.
  await asUser(demo, demo.people.owner, storeId, (inside) =>
    inside.query(
      `select upsert_product_specification($1, v.id, t.id, jsonb_strip_nulls(jsonb_build_object(
         'brand', p.brand, 'net_weight', v.variant_attributes ->> 'Size', 'ingredients', p.name,
         'dietary', '["Vegan", "Halal", "Gluten-Free"]'::jsonb, 'storage', 'Ambient', 'shelf_life', '12 months',
         'country_of_origin', case when p.tags && '{kenya,kenyan estates}' then 'Kenya'
           when p.tags && '{ethiopia}' then 'Ethiopia' else 'See the label' end)), 'published')
       from products p
       join product_variants v on v.product_id = p.id and v.deleted_at is null
       join specification_templates t on t.category_id = p.category_id and t.is_active
       join categories c on c.id = p.category_id and c.name = 'Beverages'
       where p.store_id = $1 and v.variant_attributes ? 'Size'`,
      [storeId],
    ),
  )
}
