/*
 * Wraps the backend functions for agency members and their invitations. Each call passes its
 * response through unwrap, and the writing functions discard the result, so callers learn about
 * changes by invalidating the query and reading again.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import type { AgencyRole } from '@/services/agencies/agency-service'

/**
 * Derived from the database function's declared return type, so the row shape follows the
 * generated types and isn't maintained by hand.
 */
export type AgencyMember = Database['public']['Functions']['list_agency_members']['Returns'][number]

export async function listAgencyMembers(agencyId: string): Promise<AgencyMember[]> {
  return unwrap(await backendClient.rpc('list_agency_members', { p_agency_id: agencyId }))
}

/**
 * The agency's id is part of the key, so lists of different agencies are cached apart. Components
 * take the key from here for invalidation instead of spelling it out.
 */
export const agencyMembersQuery = (agencyId: string) =>
  queryOptions({ queryKey: ['agency', agencyId, 'members'], queryFn: () => listAgencyMembers(agencyId) })

/**
 * Sends the status "active" along with the role, so this call writes more than the role alone.
 */
export async function setAgencyMemberRole(agencyId: string, userId: string, role: AgencyRole): Promise<void> {
  unwrap(
    await backendClient.rpc('agency_member_set', {
      p_agency_id: agencyId,
      p_user_id: userId,
      p_role: role,
      p_status: 'active',
    }),
  )
}

/** An empty list stands for the role's default. */
export async function setAgencyMemberCapabilities(
  agencyId: string,
  userId: string,
  capabilities: string[],
): Promise<void> {
  // An empty list is turned into null before it is sent; a list such as merchants and support goes
  // out unchanged.
  unwrap(
    await backendClient.rpc('agency_member_capabilities_set', {
      p_agency_id: agencyId,
      p_user_id: userId,
      p_capabilities: capabilities.length ? capabilities : null,
    }),
  )
}

export async function removeAgencyMember(agencyId: string, userId: string): Promise<void> {
  unwrap(await backendClient.rpc('agency_member_remove', { p_agency_id: agencyId, p_user_id: userId }))
}

export async function resendAgencyInvitation(inviteId: string): Promise<void> {
  unwrap(await backendClient.rpc('resend_agency_invitation', { p_invite_id: inviteId }))
}

export async function revokeAgencyInvitation(inviteId: string): Promise<void> {
  unwrap(await backendClient.rpc('revoke_agency_invitation', { p_invite_id: inviteId }))
}
