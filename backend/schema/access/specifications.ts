/*
 * Grants a cashier select on product specifications and on the templates, fields and values behind
 * them.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  product_specifications: { cashier: ['select'] },
  specification_field_values: { cashier: ['select'] },
  specification_fields: { cashier: ['select'] },
  specification_templates: { cashier: ['select'] },
} satisfies TableAccess
