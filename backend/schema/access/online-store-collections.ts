/*
 * Lists both collection tables with empty entries, so neither names a right.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  product_collection_items: {},
  product_collections: {},
} satisfies TableAccess
