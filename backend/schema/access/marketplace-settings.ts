/*
 * Opens deployment_config to strangers anywhere and to a cashier's select.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  deployment_config: { strangers: 'anywhere', cashier: ['select'] },
} satisfies TableAccess
