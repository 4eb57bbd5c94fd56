/*
 * Gives an agency its clients, members and invitations, but leaves going live to `operator`.
 * `describe_agency_invitation` is for `anyone`, so it can be called without an account, and
 * `agency_session_required` for any signed-in caller.
 */
import type { Procedures } from '../audiences.ts'

export default {
  agency_client_counts: 'agency',
  agency_client_detail: 'agency',
  agency_go_live: 'operator',
  agency_member_capabilities_set: 'agency',
  agency_member_remove: 'agency',
  agency_member_set: 'agency',
  agency_readiness: 'agency',
  agency_request_b2b_conversion: 'agency',
  agency_session_required: 'signedIn',
  agency_withdraw_b2b_conversion: 'agency',
  describe_agency_invitation: 'anyone',
  list_agency_invitations: 'agency',
  list_agency_members: 'agency',
  resend_agency_invitation: 'agency',
  revoke_agency_invitation: 'agency',
} satisfies Procedures
