/*
 * Holds the queries and actions for the operator's agency pages. The overview is read from a
 * database function, while applications and invitations go through the agency-billing function
 * with an action name. Both query keys begin with operator and agencies, so invalidating that
 * prefix refreshes the two together.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import type { AgencyApplication } from '@/services/agencies/agency-application-service'
import { callAgencyFunction } from '@/services/agencies/agency-service'

/**
 * Takes one element of the array the database function returns, so the row type follows the
 * generated database types.
 */
export type AgencyOverviewRow =
  Database['public']['Functions']['brellix_agencies_overview']['Returns'][number]

export type FiledApplication = AgencyApplication & { id: string; status: string; created_at: string }

export const agenciesOverviewQuery = queryOptions({
  queryKey: ['operator', 'agencies', 'overview'],
  queryFn: async () => unwrap(await backendClient.rpc('brellix_agencies_overview')),
})

/**
 * Fields default to an empty object for actions that need no input, such as listing.
 */
const callBilling = <Answer>(action: string, fields = {}) =>
  callAgencyFunction<Answer>('agency-billing', action, fields)

async function listAgencyApplications(): Promise<FiledApplication[]> {
  // An answer without a list counts as no applications, so callers get an array.
  return (await callBilling<{ applications?: FiledApplication[] }>('list_applications')).applications ?? []
}

export const agencyApplicationsQuery = queryOptions({
  queryKey: ['operator', 'agencies', 'applications'],
  queryFn: listAgencyApplications,
})

/**
 * The emailed flag is separate from success: an approval can go through without the invitation
 * being sent.
 */
export const approveAgencyApplication = (decision: { application_id: string; slug: string }) =>
  callBilling<{ emailed: boolean }>('approve_application', decision)

export const rejectAgencyApplication = (decision: { application_id: string; reason?: string }) =>
  callBilling('reject_application', decision)

/** For an agency that nobody has joined yet. The new link voids the last one. */
export const inviteAgencyOwner = (fields: { agency_id: string; email: string }) =>
  callBilling<{ emailed: boolean }>('invite_owner', fields)
