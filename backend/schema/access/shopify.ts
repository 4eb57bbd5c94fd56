/*
 * Lists inventory_sync_log with an empty entry, so it names no right.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  inventory_sync_log: {},
} satisfies TableAccess
