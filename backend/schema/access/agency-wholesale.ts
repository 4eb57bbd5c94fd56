/*
 * Marks the notices to agency applicants as hidden from the owner.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  agency_applicant_notices: { hiddenFromOwner: true },
} satisfies TableAccess
