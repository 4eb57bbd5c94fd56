/*
 * Marks the agency onboarding, notice and workflow default tables and the supplier applications as
 * hidden from a store's owner; only the triggers have agencies set.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  agency_applicant_notices: { hiddenFromOwner: true },
  agency_onboarding_steps: { hiddenFromOwner: true },
  agency_onboarding_triggers: { agencies: true, hiddenFromOwner: true },
  agency_onboarding_workflows: { hiddenFromOwner: true },
  agency_workflow_defaults: { hiddenFromOwner: true },
  b2b_supplier_applications: { hiddenFromOwner: true },
} satisfies TableAccess
