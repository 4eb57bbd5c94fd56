/*
 * Defines one select field with three choices for where a product is kept.
 */
import { asUser, type Demo } from '../demo-context.ts'

/** An optional field on the first store's products. */
export default async function seedCustomFields(demo: Demo): Promise<void> {
  // Runs as the store's owner, through the same function call a signed-in user would make.
  await asUser(demo, demo.people.owner, demo.stores.first, (inside) =>
    inside.query(
      `select custom_field_definition_set($1, 'products', 'shelf', 'Shelf', 'select',
         '["Counter", "Front wall", "Stockroom"]', null, false, null, null, 'Where staff find it in the shop',
         null, null, null, false, true)`,
      [demo.stores.first],
    ),
  )
}
