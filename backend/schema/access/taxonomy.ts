/*
 * Opens both category tables to strangers in-store and to a cashier's select.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  categories: { strangers: 'in-store', cashier: ['select'] },
  subcategories: { strangers: 'in-store', cashier: ['select'] },
} satisfies TableAccess
