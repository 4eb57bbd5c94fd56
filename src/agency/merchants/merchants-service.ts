/*
 * Reads and changes an agency's merchants through the backend. The reads are query options whose
 * keys all begin with `clientsKey`, so invalidating that one key refreshes the list, the counts
 * and every open detail together. The writes don't touch the cache; the components that call them
 * do the invalidating.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import { callAgencyManage, sendAgencyInvitation } from '@/services/agencies/agency-service'

export type AgencyClient = Database['public']['Tables']['agency_clients']['Row']
/**
 * Rows of the list view, a different shape from the `AgencyClient` table row that
 * `upsertAgencyClient` returns.
 */
export type ListedClient = Database['public']['Views']['agency_client_list']['Row']
export type AgencyClientDetail = NonNullable<
  Database['public']['Functions']['agency_client_detail']['Returns']
>

/** The prefix of everything that is read about an agency's clients. */
export const clientsKey = (agencyId: string) => ['agency', agencyId, 'clients']

async function listAgencyClients(agencyId: string): Promise<ListedClient[]> {
  // Newest clients come first, so the cap drops the oldest ones when an agency has more than
  // `DEFAULT_QUERY_CAP`.
  return unwrap(
    await backendClient
      .from('agency_client_list')
      .select('*')
      .eq('agency_id', agencyId)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

/**
 * Uses the bare prefix as its key. Any further query about clients needs something after the
 * prefix, as 'counts' and 'detail' do, or it would share this cache entry.
 */
export const agencyClientsQuery = (agencyId: string) =>
  queryOptions({ queryKey: clientsKey(agencyId), queryFn: () => listAgencyClients(agencyId) })

export const clientCountsQuery = (agencyId: string) =>
  queryOptions({
    queryKey: [...clientsKey(agencyId), 'counts'],
    queryFn: async () => unwrap(await backendClient.rpc('agency_client_counts', { p_agency_id: agencyId })),
  })

/**
 * Null is an ordinary result here, so a missing merchant doesn't put the query in its error state.
 * Other errors still go through `unwrap`.
 */
async function getAgencyClientDetail(agencyId: string, clientId: string): Promise<AgencyClientDetail | null> {
  const response = await backendClient.rpc('agency_client_detail', {
    p_agency_id: agencyId,
    p_client_id: clientId,
  })
  // No access, and an address that holds no id, both read as no such merchant.
  return ['42501', '22P02'].includes(response.error?.code ?? '') ? null : unwrap(response)
}

export const clientDetailQuery = (agencyId: string, clientId: string) =>
  queryOptions({
    queryKey: [...clientsKey(agencyId), 'detail', clientId],
    queryFn: () => getAgencyClientDetail(agencyId, clientId),
  })

/**
 * Two forms of the same call: the name and email of a client, or a new status for one known by its
 * id.
 */
type ClientFields = { name: string; contact_email: string } | { client_id: string; status: string }

export async function upsertAgencyClient(
  fields: { agency_id: string } & ClientFields,
): Promise<AgencyClient> {
  return (await callAgencyManage<{ client: AgencyClient }>('upsert_client', fields)).client
}

/**
 * The client is saved first because the invitation needs its id. If sending then fails, the client
 * stays saved. A blank name is replaced by the email, so the client is always listed under
 * something.
 */
export async function inviteMerchant(agencyId: string, { name, email }: { name: string; email: string }) {
  const client = await upsertAgencyClient({ agency_id: agencyId, name: name || email, contact_email: email })
  return sendAgencyInvitation({ agency_id: agencyId, email, kind: 'client', client_id: client.id })
}

export async function requestClientWholesaleConversion(request: {
  storeId: string
  vendorType: string
  rationale: string | null
}) {
  return unwrap(
    await backendClient.rpc('agency_request_b2b_conversion', {
      p_store_id: request.storeId,
      p_vendor_type: request.vendorType,
      p_rationale: request.rationale,
    }),
  )
}

/**
 * The result is dropped, but `unwrap` still has to see the response, since the client reports a
 * failed call in it and doesn't throw.
 */
export async function withdrawClientWholesaleConversion(requestId: string): Promise<void> {
  unwrap(await backendClient.rpc('agency_withdraw_b2b_conversion', { p_request_id: requestId }))
}
