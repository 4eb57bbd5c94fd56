/*
 * Marks the super_admin_audit table as hidden from a store's owner.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  super_admin_audit: { hiddenFromOwner: true },
} satisfies TableAccess
