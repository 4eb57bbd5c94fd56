import { shopName } from '../../src/foundation/deployment/shop-name.ts'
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
  const ownUrl = new URL(publicUrl)
  if (url.origin === storefrontUrl || url.origin === client.siteOrigin) return true
  return (
    isThisMachine(ownUrl) &&
    isThisMachine(url) &&
    url.protocol === ownUrl.protocol &&
    url.port === ownUrl.port
  )
}

/** The site that a URL sent by a client belongs to; the deployment's own for an unknown host. */
export async function siteOf(backend: Backend, address: unknown): Promise<Site> {
  const ownUrl = new URL(backend.settings.publicUrl)
  const requestedUrl = typeof address === 'string' && URL.canParse(address) ? new URL(address) : ownUrl
  const [agency] = await backend.database.query<{ id: string; name: string; accent: string | null }>(
    `select a.id, coalesce(nullif(a.brand ->> 'brand_name', ''), a.name) as name,
       (select v.overrides #>> '{palette,600}' from agency_appearance_versions v
        where v.agency_id = a.id and v.state = 'live' order by v.version desc limit 1) as accent
     from agency_domains d join agencies a on a.id = d.agency_id where d.host = $1 and d.status = 'active' and a.status = 'active'`,
    [requestedUrl.hostname],
  )
  if (agency) {
    const { id, name, accent } = agency
    // Scheme and port are ours: something else may listen on another port of that host.
    ownUrl.hostname = requestedUrl.hostname
    return { origin: ownUrl.origin, name, agencyId: id, accent }
  }
  const [config] = await backend.database.query<{ marketplace: string | null; name: string | null }>(
    `select nullif(trim(branding ->> 'marketplace_name'), '') as marketplace, branding ->> 'name' as name
     from deployment_config where id = 1`,
  )
  const { origin } = isOwnOrigin(backend.settings, requestedUrl) ? requestedUrl : ownUrl
  return {
    origin,
    // Shoppers know the storefront, and not who runs it.
    name: new URL(origin).hostname.startsWith('shop.')
      ? shopName(config?.marketplace)
      : config?.marketplace || config?.name || PRODUCT_NAME,
    agencyId: null,
    accent: null,
  }
}

/**
 * Whether somebody has joined this agency or one of its stores of their own accord. Being listed as staff doesn't count:
 * any store can add any account.
 */
async function hasJoined(backend: Backend, email: string, agencyId: string): Promise<boolean> {
  const memberships = await backend.database.query(
    `select from users u where u.email = $1 and (
       exists (select from agency_members where agency_id = $2 and user_id = u.id and status = 'active')
       or exists (select from stores where agency_id = $2 and owner_id = u.id)
       or exists (select from stores s join user_stores m on m.store_id = s.id and m.user_id = u.id and m.is_active
         where s.agency_id = $2 and (
           exists (select from auth.accounts where id = u.id and opened_by = s.id)
           or exists (select from user_invitations where store_id = s.id and email = u.email and status = 'accepted'))))`,
    [email, agencyId],
  )
  return memberships.length > 0
}

/**
 * The site for a mailed link that opens this person's account. Whoever runs an agency's host can read what is sent there,
 * so only the agency's own people are sent to it.
 */
export async function siteOfAccount(
  backend: Backend,
  email: string,
  requestedAddress: unknown,
): Promise<Site> {
  const site = await siteOf(backend, requestedAddress)
  const isTrusted = !site.agencyId || (await hasJoined(backend, email, site.agencyId))
  return isTrusted ? site : siteOf(backend, null)
}

/**
 * The site for an invitation, whose link sets the password of an account that has none or an unconfirmed address. It
 * stays on an agency's host unless there is something to lose: such an account, or work at stores of others.
 */
export async function siteOfInvitation(
  backend: Backend,
  email: string,
  requestedAddress: unknown,
): Promise<Site> {
  const site = await siteOf(backend, requestedAddress)
  if (!site.agencyId) return site
  const atRisk = await backend.database.query(
    `select from users u left join auth.accounts a on a.id = u.id
     where u.email = $1 and a.confirmed_at is null and (a.id is not null or exists (
       select from app.workplaces(u.id) w join stores s on s.id = w.store_id where s.agency_id is distinct from $2))`,
    [email, site.agencyId],
  )
  return atRisk.length ? siteOfAccount(backend, email, requestedAddress) : site
}

/** The path and query of a URL that a client sent, on the site that was found for it. */
function pageOn(site: Site, requestedPage: unknown): URL {
  const url = new URL(site.origin)
  if (typeof requestedPage === 'string' && URL.canParse(requestedPage, site.origin)) {
    const { pathname, search } = new URL(requestedPage, site.origin)
    url.pathname = pathname
    url.search = search
  }
  return url
}

/** A URL on one of the deployment's sites: never a third party's. */
export async function returnAddress(
  backend: Backend,
  requestedAddress: unknown,
): Promise<{ site: Site; url: URL }> {
  const site = await siteOf(backend, requestedAddress)
  return { site, url: pageOn(site, requestedAddress) }
}

/** The same for a link that carries a session of this person. */
export async function sessionAddress(
  backend: Backend,
  email: string,
  requestedAddress: unknown,
): Promise<{ site: Site; url: URL }> {
  const site = await siteOfAccount(backend, email, requestedAddress)
  return { site, url: pageOn(site, requestedAddress) }
}
