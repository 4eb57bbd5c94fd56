/*
 * Marks the agency workflow defaults as hidden from the owner.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  agency_workflow_defaults: { hiddenFromOwner: true },
} satisfies TableAccess
