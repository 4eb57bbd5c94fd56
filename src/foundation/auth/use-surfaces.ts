/*
 * Combines the signed-in user's store memberships and flags with the agencies query into an
 * ordered list of links, rebuilt on each render. Without a user the query stays disabled and the
 * list is empty.
 */
import { useQuery } from '@tanstack/react-query'
import { useAuth } from '@/foundation/auth/use-auth'
import { agencyDisplayName, userAgenciesQuery } from '@/foundation/auth/user-agencies'
import { developerPortalPath, getPortalHomeUrl } from '@/foundation/deployment/developer-portal'

export interface Surface {
  kind: 'stores' | 'agency' | 'operator' | 'developers'
  name: string
  to: string
}

/** The parts of the platform that the signed-in person belongs to. An agency shows once it has been read. */
export function useSurfaces(): Surface[] {
  const { user } = useAuth()
  const { data: agencies = [] } = useQuery({ ...userAgenciesQuery, enabled: user !== null })
  if (!user) return []
  // With no portal home URL the prefix is empty, leaving paths such as "/agency" on the current
  // site.
  const site = getPortalHomeUrl() ?? ''
  const surfaces: Surface[] = []
  if (user.stores.some(({ is_active, store }) => is_active && store.is_active))
    surfaces.push({ kind: 'stores', name: 'Back office', to: `${site}/dashboard-redirect` })
  // The agencies come oldest first, so a member of several gets a link named after the oldest.
  if (agencies[0])
    surfaces.push({ kind: 'agency', name: agencyDisplayName(agencies[0]), to: `${site}/agency` })
  if (user.is_super_admin) surfaces.push({ kind: 'operator', name: 'Operator console', to: `${site}/super` })
  if (user.is_developer)
    surfaces.push({ kind: 'developers', name: 'Developer portal', to: developerPortalPath('apps') })
  return surfaces
}
