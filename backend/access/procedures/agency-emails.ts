/*
 * Opens the edits of agency onboarding workflows and their steps to the `agency` audience.
 */
import type { Procedures } from '../audiences.ts'

export default {
  delete_agency_onboarding_step: 'agency',
  delete_agency_onboarding_workflow: 'agency',
  reorder_agency_onboarding_steps: 'agency',
  upsert_agency_onboarding_step: 'agency',
  upsert_agency_onboarding_workflow: 'agency',
} satisfies Procedures
