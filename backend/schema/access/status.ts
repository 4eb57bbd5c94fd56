/*
 * Marks status checks, incidents and system error logs as hidden from the owner.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  api_status_checks: { hiddenFromOwner: true },
  status_incidents: { hiddenFromOwner: true },
  system_error_logs: { hiddenFromOwner: true },
} satisfies TableAccess
