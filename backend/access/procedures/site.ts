/*
 * Accepts messages and applications from `anyone`; `operator` sets their priority.
 */
import type { Procedures } from '../audiences.ts'

export default {
  contact_set_priority: 'operator',
  submit_agency_application: 'anyone',
  submit_contact_message: 'anyone',
} satisfies Procedures
