/*
 * Lets agencies handle supplier applications, while `kyb_requirements_for` asks no more than a
 * signed-in caller.
 */
import type { Procedures } from '../audiences.ts'

export default {
  agency_forward_supplier_application: 'agency',
  agency_reject_supplier_application: 'agency',
  agency_set_applicant_notification_mode: 'agency',
  agency_update_applicant_notice: 'agency',
  kyb_requirements_for: 'signedIn',
} satisfies Procedures
