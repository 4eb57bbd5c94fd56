/*
 * Gathers the agency calls: edge functions for changes and invitations, database RPCs for lists,
 * readiness and going live. Edge calls pass through one wrapper that adds the action and rewrites
 * errors, whereas RPC responses go through `unwrap`. The reads are exposed as query options keyed
 * under `['agency', agencyId]`, so invalidating that prefix reaches both. Nothing here invalidates
 * them after a change, which leaves that to the caller. Going live may take two calls, the second
 * with a mailed code.
 */
import { queryOptions } from '@tanstack/react-query'
import type { Agency } from '@/foundation/auth/user-agencies'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { settings } from '@/foundation/runtime/settings'

type Schema = Database['public']

export type AgencyBrand = NonNullable<Agency['brand']>
export type AgencyInvitation = Schema['Functions']['list_agency_invitations']['Returns'][number]
export type AgencyRole = NonNullable<AgencyInvitation['role']>
export type AgencyReadiness = NonNullable<Schema['Functions']['agency_readiness']['Returns']>

/**
 * With the slug `acme` and an `agencyDomain` of `example.com`, this gives `acme.example.com`,
 * without a scheme.
 */
export const includedAddress = ({ slug }: { slug: string }) => `${slug}.${settings.agencyDomain}`

/** Calls an edge function of the agencies, and fails with the server's own words. */
export async function callAgencyFunction<Answer>(
  name: string,
  action: string,
  fields: object,
  { skipLog = false } = {},
): Promise<Answer> {
  try {
    // The `await` matters: returning the bare promise would let a rejection skip the catch below.
    // `fields` is spread last, so a key named `action` in it would replace the argument.
    return await invokeEdgeFunction<Answer>(name, { action, ...fields }, { skipLog })
  } catch (error) {
    // The fallback text names the call, for example `agency-manage invite failed`, and `cause`
    // keeps the original error for callers that need more than the message.
    throw new Error(getEdgeErrorMessage(error, `${name} ${action} failed`), { cause: error })
  }
}

export const callAgencyManage = <Answer>(action: string, fields: object) =>
  callAgencyFunction<Answer>('agency-manage', action, fields)

export async function updateAgency(fields: { agency_id: string; brand: AgencyBrand }): Promise<Agency> {
  return (await callAgencyManage<{ agency: Agency }>('update_agency', fields)).agency
}

/**
 * The union ties each kind to its own field: a client invitation must carry `client_id`, a member
 * invitation a `role`.
 */
type Invitee = { kind: 'client'; client_id: string } | { kind: 'member'; role: AgencyRole }

export const sendAgencyInvitation = (fields: { agency_id: string; email: string } & Invitee) =>
  callAgencyManage<{ emailed: boolean }>('invite', fields)

async function listAgencyInvitations(agencyId: string, kind: AgencyInvitation['kind']) {
  return unwrap(await backendClient.rpc('list_agency_invitations', { p_agency_id: agencyId, p_kind: kind }))
}

/**
 * `kind` is part of the key, so client and member invitations are cached apart and cannot
 * overwrite each other.
 */
export const agencyInvitationsQuery = (agencyId: string, kind: AgencyInvitation['kind']) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'invitations', kind],
    queryFn: () => listAgencyInvitations(agencyId, kind),
  })

async function getAgencyReadiness(agencyId: string): Promise<AgencyReadiness> {
  const report = unwrap(await backendClient.rpc('agency_readiness', { p_agency_id: agencyId }))
  // An empty report becomes an error, so the query ends in its error state and readers of its data
  // need not handle null.
  if (!report) throw new Error('Could not load go-live readiness')
  return report
}

export const agencyReadinessQuery = (agencyId: string) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'readiness'],
    queryFn: () => getAgencyReadiness(agencyId),
    // Many pages change what it checks.
    staleTime: 0,
  })

type AgencyStepUpScope = 'agency_pricing' | 'agency_integrations' | 'agency_broadcast' | 'agency_go_live'

/** The change needs a mailed code for this scope; ask for it and try once more. */
export class AgencyStepUpRequiredError extends Error {
  override readonly name = 'AgencyStepUpRequiredError'

  constructor(readonly scope: AgencyStepUpScope) {
    super('step_up_required')
  }
}

/**
 * Call it first without a code. If it throws `AgencyStepUpRequiredError`, get the mailed code and
 * call again with `otpCode`.
 */
export async function takeAgencyLive(agencyId: string, otpCode: string | null = null) {
  const response = await backendClient.rpc('agency_go_live', { p_agency_id: agencyId, p_otp_code: otpCode })
  // This test has to come before `unwrap`, so that callers can recognise the step-up case by its
  // class and read the scope from it. It matches on part of the message, so it depends on the
  // backend keeping that wording.
  if (response.error?.message.includes('step_up_required'))
    throw new AgencyStepUpRequiredError('agency_go_live')
  return unwrap(response)
}
