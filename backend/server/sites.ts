import type { Backend } from './backend.ts'
import { isLoopback, type Settings } from './settings.ts'

/** A host that serves this deployment: its own, or that of an agency which runs it under its own name. */
export interface Site {
  origin: string
  name: string
  agencyId: string | null
  /** The colour of an agency's buttons, as it wrote it. */
  accent: string | null
}

const PRODUCT_NAME = 'Merovant'

const isThisMachine = ({ hostname }: URL) => isLoopback(hostname) || hostname.endsWith('.localhost')

/** The back office, the storefront or the public site; before it is published, any name of this machine. */
function isOwnOrigin({ publicUrl, storefrontUrl, client }: Settings, url: URL): boolean {
  const own = new URL(publicUrl)
  if (url.origin === storefrontUrl || url.origin === client.siteOrigin) return true
  return isThisMachine(own) && isThisMachine(url) && url.protocol === own.protocol && url.port === own.port
}

/** The site that a URL sent by a client belongs to; the deployment's own for an unknown host. */
export async function siteOf(backend: Backend, address: unknown): Promise<Site> {
  const own = new URL(backend.settings.publicUrl)
  const given = typeof address === 'string' && URL.canParse(address) ? new URL(address) : own
  const [agency] = await backend.database.query<{ id: string; name: string; accent: string | null }>(
    `select a.id, coalesce(nullif(a.brand ->> 'brand_name', ''), a.name) as name,
       (select v.overrides #>> '{palette,600}' from agency_appearance_versions v
        where v.agency_id = a.id and v.state = 'live' order by v.version desc limit 1) as accent
     from agency_domains d join agencies a on a.id = d.agency_id where d.host = $1 and d.status = 'active' and a.status = 'active'`,
    [given.hostname],
  )
  if (agency) {
    const { id, name, accent } = agency
    // Scheme and port are ours: something else may listen on another port of that host.
    own.hostname = given.hostname
    return { origin: own.origin, name, agencyId: id, accent }
  }
  const [config] = await backend.database.query<{ name: string | null }>(
    `select coalesce(nullif(trim(branding ->> 'marketplace_name'), ''), branding ->> 'name') as name
     from deployment_config where id = 1`,
  )
  return {
    origin: isOwnOrigin(backend.settings, given) ? given.origin : own.origin,
    name: config?.name || PRODUCT_NAME,
    agencyId: null,
    accent: null,
  }
}

/** A URL on one of the deployment's sites, for links that carry a session: never a third party's. */
export async function returnAddress(backend: Backend, wanted: unknown): Promise<{ site: Site; url: URL }> {
  const site = await siteOf(backend, wanted)
  const url = new URL(site.origin)
  if (typeof wanted === 'string' && URL.canParse(wanted, site.origin)) {
    const { pathname, search } = new URL(wanted, site.origin)
    url.pathname = pathname
    url.search = search
  }
  return { site, url }
}
