import { settings } from '@/foundation/runtime/settings'

const DEVELOPER_PORTAL_HOST_PREFIX = 'developers.'

/** On such a host the whole client is the portal; elsewhere the portal is under `/developers`. */
export const isDeveloperPortalHost = () =>
  typeof window !== 'undefined' && window.location.hostname.startsWith(DEVELOPER_PORTAL_HOST_PREFIX)

export const getDeveloperPortalBase = () => (isDeveloperPortalHost() ? '' : '/developers')

export function developerPortalPath(path: string): string {
  const rest = path.replace(/^\/+/, '')
  return rest ? `${getDeveloperPortalBase()}/${rest}` : getDeveloperPortalBase() || '/'
}

/** The main site, for the portal's own host; elsewhere null, since "/" is the way home there. */
export function getPortalHomeUrl(): string | null {
  if (!isDeveloperPortalHost()) return null
  // Without the setting, the site's origin is the page's own.
  return settings.siteOrigin.replace(`//${DEVELOPER_PORTAL_HOST_PREFIX}`, '//')
}
