/*
 * Marks the sourcing_suppliers table as hidden from a store's owner.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  sourcing_suppliers: { hiddenFromOwner: true },
} satisfies TableAccess
