import type { Backend } from '../backend.ts'
import type { Settings } from '../settings.ts'

/** The domain under which agencies get their addresses, as the client works it out too. */
export function agencySuffix({ client, publicUrl }: Settings): string {
  const site = new URL(client.siteOrigin ?? publicUrl).hostname
  return (client.agencyDomain ?? site.replace(/^www\./, '')).toLowerCase()
}

export const includedHost = (settings: Settings, slug: string) => `${slug}.${agencySuffix(settings)}`

/** Whether the host belongs to another surface. The client tells the storefront and the portal by their first label. */
export function isReservedHost(settings: Settings, host: string): boolean {
  const { publicUrl, storefrontUrl, client } = settings
  const { siteOrigin, backendUrl, platformApiUrl, docsUrl, statusPageUrl } = client
  const ownAddresses = [
    publicUrl,
    storefrontUrl,
    siteOrigin,
    backendUrl,
    platformApiUrl,
    docsUrl,
    statusPageUrl,
  ]
  return (
    /^(shop|developers)\./.test(host) ||
    host === includedHost(settings, 'www') ||
    host === settings.agencyDomainTarget ||
    ownAddresses.some((address) => address && new URL(address).hostname === host)
  )
}

/** Moves the included addresses when the suffix setting has changed since the last start. */
export async function followAgencySuffix({ database, settings }: Backend): Promise<void> {
  await database.query(
    `update agency_domains d set host = a.slug || '.' || $1 from agencies a
     where a.id = d.agency_id and d.kind = 'subdomain'
       and not exists (select from agency_domains where host = a.slug || '.' || $1 and (status = 'active' or agency_id = a.id))`,
    [agencySuffix(settings)],
  )
}
