/*
 * Marks supplier applications and invites as hidden from a store's owner.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  b2b_supplier_applications: { hiddenFromOwner: true },
  b2b_supplier_invites: { hiddenFromOwner: true },
} satisfies TableAccess
