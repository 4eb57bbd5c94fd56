/*
 * Holds the backend calls for an agency's look: reading, approving and reverting go through
 * database functions, while generating goes to the platform API. None of the writes returns the
 * new state, so callers have to invalidate the query to see it.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { AppearanceOverrides } from '@/foundation/deployment/branding'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'

async function getAgencyAppearance(agencyId: string) {
  return unwrap(await backendClient.rpc('agency_appearance_get', { p_agency_id: agencyId }))
}

/**
 * Follows the database function's result, so a changed schema type reaches the components by
 * itself.
 */
export type AgencyAppearance = Awaited<ReturnType<typeof getAgencyAppearance>>

/**
 * The agency's id is part of the key, so two agencies never share a cached look.
 */
export const agencyAppearanceQuery = (agencyId: string) =>
  queryOptions({ queryKey: ['agency', agencyId, 'appearance'], queryFn: () => getAgencyAppearance(agencyId) })

export async function approveAgencyAppearance(agencyId: string, otpCode: string) {
  unwrap(await backendClient.rpc('agency_appearance_approve', { p_agency_id: agencyId, p_otp_code: otpCode }))
}

/** Without a version, merchants get the standard look. */
export async function revertAgencyAppearance(agencyId: string, version: number | null, otpCode: string) {
  unwrap(
    await backendClient.rpc('agency_appearance_revert', {
      p_agency_id: agencyId,
      p_version: version,
      p_otp_code: otpCode,
    }),
  )
}

/** The backend stores the new look as the agency's draft. */
export async function buildAgencyAppearance(
  agencyId: string,
  description: string,
  previous?: AppearanceOverrides,
) {
  const token = (await backendClient.auth.getSession()).data.session?.access_token
  // Stops before the request, which carries the token in its header.
  if (!token) throw new Error('Sign in again to generate a look.')
  const response = await fetchFromServer(`${settings.platformApiUrl}/v1/assistant/build-appearance`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', 'x-auth-token': token },
    body: JSON.stringify({ agency_id: agencyId, description, previous }),
  })
  if (response.ok) return
  // An error body that is not JSON becomes null, which leads to the general message below.
  const answer = await response.json().catch(() => null)
  throw new Error(answer?.error?.message || 'The look could not be generated.')
}
