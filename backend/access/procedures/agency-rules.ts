/*
 * Gives the agency's calls on merchant workflows to the `agency` audience.
 */
import type { Procedures } from '../audiences.ts'

export default {
  agency_merchant_workflows: 'agency',
  agency_set_merchant_workflow: 'agency',
  agency_workflow_default_save: 'agency',
} satisfies Procedures
