/*
 * Keeps product specifications with `owner`, whether saved singly, imported or published.
 */
import type { Procedures } from '../audiences.ts'

export default {
  import_product_specifications: 'owner',
  publish_product_specifications: 'owner',
  save_specification_template: 'owner',
  upsert_product_specification: 'owner',
} satisfies Procedures
