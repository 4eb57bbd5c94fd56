/*
 * Wraps the backend functions that list, register, switch and re-key an agency's Connect apps.
 * Reading goes through a query with one key per agency, which callers invalidate after a change;
 * the writes are plain async functions meant to be run by mutations.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'

type Functions = Database['public']['Functions']

export type AgencyConnectClient = Functions['agency_connect_clients_list']['Returns'][number]
/**
 * Taken from the create function, but the list also passes on a rotated secret as this type, so
 * both results have to fit it.
 */
export type IssuedConnectSecret = Functions['agency_connect_client_create']['Returns']

export interface AgencyConnectClientInput {
  name: string
  description: string | null
  logoUrl: string | null
  redirectUris: string[]
  allowedScopes: string[]
}

const listAgencyConnectClients = async (agencyId: string) =>
  unwrap(await backendClient.rpc('agency_connect_clients_list', { p_agency_id: agencyId }))

export const agencyConnectClientsQuery = (agencyId: string) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'connect-clients'],
    // The listing function is not exported, so readers elsewhere share this query and its key.
    queryFn: () => listAgencyConnectClients(agencyId),
  })

/** Sent again with the same `id`, it registers no second app, but returns a new secret. */
export async function createAgencyConnectClient(
  agencyId: string,
  input: AgencyConnectClientInput & { id: string },
) {
  // The caller makes the id and has to keep it for a retry; a fresh id would stand for another
  // app.
  return unwrap(
    await backendClient.rpc('agency_connect_client_create', {
      p_agency_id: agencyId,
      p_name: input.name,
      p_redirect_uris: input.redirectUris,
      p_allowed_scopes: input.allowedScopes,
      p_description: input.description,
      p_logo_url: input.logoUrl,
      p_new_id: input.id,
    }),
  )
}

/**
 * Takes the wanted state rather than flipping the current one, so repeating a call asks for the
 * same result.
 */
export async function setAgencyConnectClientActive(
  agencyId: string,
  clientId: string,
  active: boolean,
): Promise<void> {
  // The result has no use here, but it still goes through unwrap like that of the other calls.
  unwrap(
    await backendClient.rpc('agency_connect_client_set_active', {
      p_agency_id: agencyId,
      p_client_id: clientId,
      p_active: active,
    }),
  )
}

/** The previous secret stops working. */
export const rotateAgencyConnectClientSecret = async (agencyId: string, clientId: string) =>
  unwrap(
    await backendClient.rpc('agency_connect_client_rotate_secret', {
      p_agency_id: agencyId,
      p_client_id: clientId,
    }),
  )
