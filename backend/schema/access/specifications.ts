import type { TableAccess } from '../../testing/table-access.ts'

export default {
  specification_fields: { cashier: ['select'] },
  specification_templates: { cashier: ['select'] },
} satisfies TableAccess
