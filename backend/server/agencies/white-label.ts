import type { Backend } from '../backend.ts'
import { isReservedHost } from './hosts.ts'

/** The name that stands in for the platform's at this address; null anywhere but on an agency's host. */
export async function whiteLabelAt(backend: Backend, address: string): Promise<string | null> {
  const { hostname } = new URL(address)
  if (isReservedHost(backend.settings, hostname)) return null
  const [agency] = await backend.database.query<{ name: string | null }>(
    `select branding ->> 'brand_name' as name from resolve_branding($1) branding
     where branding ->> 'hide_mv_credit' <> 'false'`,
    [hostname],
  )
  return agency?.name ?? null
}
