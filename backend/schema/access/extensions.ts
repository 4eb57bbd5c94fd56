/*
 * Gives a cashier select on the extensions and the provider selection.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  merchant_extensions: { cashier: ['select'] },
  store_provider_selection: { cashier: ['select'] },
} satisfies TableAccess
