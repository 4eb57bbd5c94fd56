const PORTAL = 'developers.'

/** The main site, for the developer portal's own host; elsewhere null, since "/" is the way home there. */
export function getPortalHomeUrl(): string | null {
  const { protocol, host } = window.location
  return host.startsWith(PORTAL) ? `${protocol}//${host.slice(PORTAL.length)}/` : null
}
