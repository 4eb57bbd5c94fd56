/*
 * Marks three agency onboarding tables as hidden from owners, the triggers also with agencies set.
 */
import type { TableAccess } from '../../testing/table-access.ts'

export default {
  agency_onboarding_steps: { hiddenFromOwner: true },
  agency_onboarding_triggers: { agencies: true, hiddenFromOwner: true },
  agency_onboarding_workflows: { hiddenFromOwner: true },
} satisfies TableAccess
