/*
 * Reads an agency's domains directly from their table, but sends each change as an action to the
 * `agency-domains` function. Callers invalidate the query's key after a change to see its effect.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import { callAgencyFunction } from '@/services/agencies/agency-service'

export type AgencyDomain = Database['public']['Tables']['agency_domains']['Row']

/**
 * Oldest first, so a newly added domain appears at the end and existing cards keep their places.
 * The cap bounds the number of rows, and anything beyond it would be left out.
 */
async function listAgencyDomains(agencyId: string): Promise<AgencyDomain[]> {
  return unwrap(
    await backendClient
      .from('agency_domains')
      .select('*')
      .eq('agency_id', agencyId)
      .order('created_at')
      .limit(DEFAULT_QUERY_CAP),
  )
}

export const agencyDomainsQuery = (agencyId: string) =>
  queryOptions({ queryKey: ['agency', agencyId, 'domains'], queryFn: () => listAgencyDomains(agencyId) })

/**
 * One place for the function name and the `skipLog` option, so that adding, refreshing and
 * removing can't differ in them.
 */
const callAgencyDomains = (action: string, params: object) =>
  callAgencyFunction('agency-domains', action, params, { skipLog: true })

export const addAgencyDomain = (agencyId: string, host: string) =>
  callAgencyDomains('add', { agency_id: agencyId, host })

/**
 * Refreshing and removing name the row by its id, whereas adding has only the host to go by.
 */
export const refreshAgencyDomain = (agencyId: string, domainId: string) =>
  callAgencyDomains('refresh', { agency_id: agencyId, domain_id: domainId })

export const removeAgencyDomain = (agencyId: string, domainId: string) =>
  callAgencyDomains('remove', { agency_id: agencyId, domain_id: domainId })
