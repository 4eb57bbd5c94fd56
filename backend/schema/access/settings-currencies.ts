/*
 * Opens store_currencies to strangers anywhere and to a cashier's select.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  store_currencies: { strangers: 'anywhere', cashier: ['select'] },
} satisfies TableAccess
