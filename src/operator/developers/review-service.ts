/*
 * Holds the backend calls behind the developer review screens. Two query factories read
 * applications and clients in pages, newest first, and the other functions change data through
 * backend procedures. Both factories build their keys on REVIEW_KEY, so a change that invalidates
 * this prefix reaches the two lists at once. Responses go through unwrap or unwrapPage before a
 * caller sees them.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { mergedSelection } from '@/foundation/backend/merged-selection'
import type { PageRequest } from '@/foundation/backend/page-request'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { CLIENT_COLUMNS, type ConnectClient } from '@/services/connect/records'

/**
 * Must stay the leading part of both query keys below. Query matching goes by prefix, so a list
 * keyed differently would keep showing old rows after a change.
 */
export const REVIEW_KEY = ['operator', 'developer-apps']
export const REVIEW_PAGE_SIZE = 25

/**
 * Builds the request in steps: the status condition is optional, while order and range apply in
 * either case. The range bounds are inclusive, so a first page of 25 rows is 0 to 24.
 */
async function listConnectApplications({ filters: { status }, from, to }: PageRequest<{ status: string }>) {
  // The exact count covers all matching rows, not just the requested range; the pagination footer
  // needs that total.
  const all = backendClient.from('mv_connect_applications').select('*', { count: 'exact' })
  const matching = status ? all.filter('status', 'eq', status) : all
  // The second order on id settles rows with the same created_at. Without it their order could
  // differ between requests, and a row could appear on two pages or on none.
  return unwrapPage(await matching.order('created_at', { ascending: false }).order('id').range(from, to))
}

/** An empty status is every status. */
export const applicationsQuery = (request: PageRequest<{ status: string }>) =>
  queryOptions({
    queryKey: [...REVIEW_KEY, 'applications', request],
    // The request is part of the key, so each page and status is cached separately. With a
    // staleTime of zero, cached rows count as stale at once and are fetched again when the list is
    // mounted.
    queryFn: () => listConnectApplications(request),
    staleTime: 0,
  })

async function listConnectClients({ from, to }: PageRequest<object>) {
  const all = backendClient.from('mv_connect_clients').select(CLIENT_COLUMNS, { count: 'exact' })
  // client_id breaks ties here, as id does for applications, and keeps page borders stable.
  return unwrapPage(await all.order('created_at', { ascending: false }).order('client_id').range(from, to))
}

export const clientsQuery = (request: PageRequest<object>) =>
  queryOptions({
    queryKey: [...REVIEW_KEY, 'clients', request],
    queryFn: () => listConnectClients(request),
    staleTime: 0,
  })

export interface Approval {
  /**
   * Sent as p_client_id, so this text is proposed as the client's identifier and is not merely a
   * label.
   */
  clientIdSlug: string
  allowedScopes: string[]
}

/** The new secret is for the developer, who finds it in the portal. */
export async function approveConnectApplication(
  applicationId: string,
  { clientIdSlug, allowedScopes }: Approval,
): Promise<void> {
  // The result is unwrapped although nothing is returned: no other code here looks at the
  // response, so an error in it would otherwise pass as success.
  unwrap(
    await backendClient.rpc('dev_application_approve', {
      p_application_id: applicationId,
      p_client_id: clientIdSlug,
      p_scopes: allowedScopes,
    }),
  )
}

export async function rejectConnectApplication(applicationId: string, reason: string): Promise<void> {
  unwrap(
    await backendClient.rpc('dev_application_reject', { p_application_id: applicationId, p_reason: reason }),
  )
}

/**
 * Absent and empty differ in meaning. An undefined description becomes null in the call and leaves
 * the stored one alone, while an empty string passes through ?? unchanged and clears it.
 */
export interface ClientChanges {
  name?: string
  description?: string
  logoUrl?: string
  website?: string
  country?: string
  /**
   * An empty array is truthy, so removing every line still goes through the merge; only an absent
   * list is sent as null.
   */
  redirectUris?: string[]
  allowedScopes?: string[]
  webhookUrl?: string
}

/**
 * A field that is left out stays as it is; an empty text clears it. `seen` is the client as the form loaded it: addresses
 * and scopes that others have added or removed since stay so.
 */
export async function updateConnectClient(seen: ConnectClient, changes: ClientChanges): Promise<void> {
  const client = backendClient.from('mv_connect_clients').select('redirect_uris, allowed_scopes')
  // Reads the lists as they are stored now, because the copy in seen may be old. single() demands
  // exactly one row, so an unknown client_id ends here, before the update is sent.
  const stored = unwrap(await client.eq('client_id', seen.client_id).single())
  const { redirectUris, allowedScopes } = changes
  // Each edited list is merged from three versions: stored now, seen by the form, and typed by the
  // operator. Comparing the last two shows what the operator changed; the first carries what
  // others did meanwhile. Plain text fields have no such merge, and the last save wins.
  unwrap(
    await backendClient.rpc('dev_client_update', {
      p_client_id: seen.client_id,
      p_name: changes.name ?? null,
      p_description: changes.description ?? null,
      p_logo_url: changes.logoUrl ?? null,
      p_website: changes.website ?? null,
      p_country: changes.country ?? null,
      p_redirect_uris: redirectUris
        ? mergedSelection(stored.redirect_uris, seen.redirect_uris, redirectUris)
        : null,
      p_allowed_scopes: allowedScopes
        ? mergedSelection(stored.allowed_scopes, seen.allowed_scopes, allowedScopes)
        : null,
      p_webhook_url: changes.webhookUrl ?? null,
    }),
  )
}

/**
 * Takes the state to reach, so repeating a call with the same arguments asks for the same result.
 */
export async function setConnectClientActive(clientId: string, active: boolean): Promise<void> {
  unwrap(await backendClient.rpc('dev_client_set_active', { p_client_id: clientId, p_active: active }))
}
