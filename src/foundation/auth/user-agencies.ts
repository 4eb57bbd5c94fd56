import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type Agency = Row<'agencies'>

export const agencyDisplayName = ({ brand, name }: Agency) => brand?.brand_name?.trim() || name

/** An agency with the person's own membership. */
export type OwnAgency = Agency & { agency_members: Pick<Row<'agency_members'>, 'role' | 'capabilities'>[] }

/** Oldest first. The inner join leaves out agencies that the caller can read without being a member. */
export async function listUserAgencies(): Promise<OwnAgency[]> {
  return unwrap(
    await backendClient
      .from('agencies')
      .select('*, agency_members!inner(role, capabilities)')
      .eq('agency_members.status', 'active')
      .order('created_at')
      .limit(DEFAULT_QUERY_CAP),
  )
}

/** What `useAgency` reads: a write that changes the agency's row invalidates this key. */
export const userAgenciesQuery = queryOptions({ queryKey: ['agency', 'mine'], queryFn: listUserAgencies })
