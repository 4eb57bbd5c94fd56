/*
 * Works out where a user can work outside a store, from two flags on the user object and one
 * lookup of active agency memberships. The query wraps that list, cached per user id.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { developerPortalPath } from '@/foundation/deployment/developer-portal'
import type { AuthUser } from '@/foundation/users/auth-user'

interface Console {
  name: string
  path: string
}

async function listConsoles({ id, is_super_admin, is_developer }: AuthUser): Promise<Console[]> {
  // One row is enough: what counts is whether there is an active membership, not which agency it
  // is for.
  const membership = unwrap(
    await backendClient
      .from('agency_members')
      .select('agency_id')
      .match({ user_id: id, status: 'active' })
      .limit(1),
  )
  return [
    ...(is_super_admin ? [{ name: 'operator console', path: '/super' }] : []),
    ...(membership.length > 0 ? [{ name: 'agency console', path: '/agency' }] : []),
    ...(is_developer ? [{ name: 'developer portal', path: developerPortalPath('apps') }] : []),
  ]
}

/** Where else than in a store someone works. */
export const consolesQuery = (user: AuthUser) =>
  queryOptions({ queryKey: ['consoles', user.id], queryFn: () => listConsoles(user) })
