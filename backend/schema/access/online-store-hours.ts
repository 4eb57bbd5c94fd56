/*
 * Lists opening hours and closure exceptions with empty entries, granting nothing here.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  store_closure_exceptions: {},
  store_operating_hours: {},
} satisfies TableAccess
