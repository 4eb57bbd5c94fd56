/*
 * Gives a cashier select, and no writing, on the integration settings.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  integration_settings: { cashier: ['select'] },
} satisfies TableAccess
