/*
 * Grants a cashier select on notification preferences and logs, without writes.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  merchant_notification_prefs: { cashier: ['select'] },
  transactional_notification_logs: { cashier: ['select'] },
} satisfies TableAccess
