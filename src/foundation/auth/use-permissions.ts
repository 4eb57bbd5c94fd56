import { createContext, use, useEffect, useMemo, useState } from 'react'
import { readPermissionCache, writePermissionCache } from '@/foundation/auth/permission-cache'
import { useAuth } from '@/foundation/auth/use-auth'
import { ACTIONS } from '@/foundation/backend/database'
import { appQueryClient } from '@/foundation/backend/query-client'
import type { Role } from '@/foundation/backend/records'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { AuthUser } from '@/foundation/users/auth-user'
import { getRoles } from '@/foundation/users/role-service'

type RoleData = Pick<Role, 'name' | 'label' | 'permissions'> & Partial<Role>

interface Granted {
  permissions: string[]
  roleData: RoleData | null
}

const EVERYTHING: Granted = {
  permissions: ['all'],
  roleData: { name: 'owner', label: 'Owner', permissions: ['all'] },
}

export type Action = keyof typeof ACTIONS

/** The permission that the page at a path asks for; the router knows it. */
export const PagePermissionContext = createContext<(to: string) => string | undefined>(() => undefined)

/** A till stays open all day; a check makes a request only when the cached permissions have expired. */
const LOOK_AGAIN_MS = 30_000

const ownOf = (user: AuthUser): Granted => ({ permissions: user.permissions ?? [], roleData: null })

async function readGranted(user: AuthUser, storeId: string, roleName: string | null): Promise<Granted> {
  const cached = readPermissionCache(storeId, user.id, roleName)
  if (cached?.length) return { permissions: cached, roleData: null }
  // Every part of a page looks at once when the person's record or store has changed.
  const roles = await appQueryClient.fetchQuery({
    queryKey: [storeId, 'roles', user],
    queryFn: () => getRoles(storeId),
    staleTime: 0,
  })
  const role = roles.find(({ name }) => name === roleName)
  if (!role) return ownOf(user)
  const permissions = role.permissions ?? []
  writePermissionCache(storeId, user.id, role.name, permissions)
  return { permissions, roleData: role }
}

/** What the signed-in person may do in the open store. */
export function usePermissions() {
  const { user, getUserRoleInStore } = useAuth()
  const { store, storeId } = useCurrentStore()
  const ownerId = store?.owner_id ?? null
  const permissionOf = use(PagePermissionContext)

  const roleName = useMemo(() => {
    if (!user || !storeId) return null
    if (ownerId === user.id) return 'owner'
    return getUserRoleInStore(storeId) ?? (user.store_id === storeId ? user.role : null)
  }, [user, storeId, ownerId, getUserRoleInStore])

  // The result is scoped to its user and store, and ignored after a switch. While a new role is read, the last one's
  // stays, or a till would lose its sale.
  const subject = user && storeId ? `${user.id} ${storeId}` : null
  const [loadedGrant, setLoadedGrant] = useState<(Granted & { subject: string }) | null>(() => {
    const cached = user && storeId ? readPermissionCache(storeId, user.id, roleName) : null
    return cached && subject ? { subject, permissions: cached, roleData: null } : null
  })

  useEffect(() => {
    if (!user || !storeId || !subject || roleName === 'owner') return
    let current = true
    const look = async () => {
      const granted = await readGranted(user, storeId, roleName).catch(() => null)
      if (!current) return
      setLoadedGrant((before) => {
        const stands =
          before?.subject === subject && (!granted || `${granted.permissions}` === `${before.permissions}`)
        return stands ? before : { subject, ...(granted ?? ownOf(user)) }
      })
    }
    void look()
    const timer = setInterval(look, LOOK_AGAIN_MS)
    return () => {
      current = false
      clearInterval(timer)
    }
  }, [user, storeId, subject, roleName])

  return useMemo(() => {
    const grant = roleName === 'owner' ? EVERYTHING : loadedGrant?.subject === subject ? loadedGrant : null
    const permissions = grant?.permissions ?? []
    const hasPermission = (permission: string) =>
      user !== null && (permissions.includes('all') || permissions.includes(permission))
    const mayDo = (action: Action) => {
      const { permissions, page } = ACTIONS[action]
      return permissions.some(hasPermission) && (page === null || hasPermission(page))
    }
    return {
      permissions,
      /** Whether a control for this action is rendered; the backend reads the same list. */
      mayDo,
      /** Whether a link to this page is rendered. */
      mayOpen(to: string) {
        const permission = permissionOf(to)
        return permission === undefined || hasPermission(permission)
      },
      roleData: grant?.roleData ?? null,
      loading: subject !== null && grant === null,
      hasPermission,
      hasAnyPermission: (...permissions: string[]) => permissions.some(hasPermission),
      hasAllPermissions: (...permissions: string[]) => permissions.every(hasPermission),
    }
  }, [user, subject, roleName, loadedGrant, permissionOf])
}
