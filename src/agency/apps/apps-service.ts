/*
 * Reads and saves an agency's apps through database functions and reveals a signing secret through
 * an agency function. Reads go through agencyExtensionsQuery, whose key other code can reuse to
 * refresh the list after a save. The secret's call passes skipLog, unlike the others here, as its
 * answer holds the secret itself.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import { callAgencyFunction } from '@/services/agencies/agency-service'
import type { appValuesOf } from './app-values'

/**
 * Taken from the generated return type of the database function, so a changed column there
 * surfaces as a type error in the pages that use it.
 */
export type AgencyExtension = Database['public']['Functions']['list_agency_extensions']['Returns'][number]

async function listAgencyExtensions(agencyId: string): Promise<AgencyExtension[]> {
  return unwrap(await backendClient.rpc('list_agency_extensions', { p_agency_id: agencyId }))
}

/**
 * The agency's id is part of the key, so two agencies never share a cached list.
 */
export const agencyExtensionsQuery = (agencyId: string) =>
  queryOptions({ queryKey: ['agency', agencyId, 'apps'], queryFn: () => listAgencyExtensions(agencyId) })

/** Changes the app with the `id`, or creates one with the `newId`, once however often it is sent. */
export async function saveAgencyExtension(
  agencyId: string,
  values: ReturnType<typeof appValuesOf>,
  { id, newId }: { id?: string; newId: string },
  otpCode: string,
) {
  // A missing id is sent as an explicit null, which marks a new app. Both ids go along in either
  // case, so a caller that retries a creation must pass the same newId again, not a fresh one.
  return unwrap(
    await backendClient.rpc('agency_extension_upsert', {
      p_agency_id: agencyId,
      p_values: values,
      p_extension_id: id ?? null,
      p_new_id: newId,
      p_otp_code: otpCode,
    }),
  )
}

/** Uses the mailed link up. */
export const revealAppSecret = (token: string) =>
  callAgencyFunction<{ name: string; secret: string }>(
    'agency-app-secret',
    'reveal',
    { token },
    { skipLog: true },
  )
