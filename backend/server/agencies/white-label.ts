import type { AgencyBranding } from '../../../src/foundation/deployment/branding.ts'
import type { Backend } from '../backend.ts'
import { isReservedHost } from './hosts.ts'

/** The brand of the agency that this address belongs to; null anywhere else. */
export async function brandingAt(backend: Backend, address: string): Promise<AgencyBranding | null> {
  const { hostname } = new URL(address)
  if (isReservedHost(backend.settings, hostname)) return null
  const [agency] = await backend.database.query<{ branding: AgencyBranding }>(
    'select resolve_branding($1) as branding',
    [hostname],
  )
  return agency?.branding.is_agency ? agency.branding : null
}

/** The name that stands in for the platform's, unless the agency shows whose program it is. */
export const whiteLabelOf = (agency: AgencyBranding | null): string | null =>
  (agency?.hide_mv_credit !== false && agency?.brand_name) || null
