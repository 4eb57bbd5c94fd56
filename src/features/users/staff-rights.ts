import type { Role } from '@/foundation/backend/records'
import { getRoleHierarchyLevel, getRoleLevelFromRole } from '@/foundation/users/role-levels'
import type { StoreUser } from '@/foundation/users/user-service'

const isOwnerOrAdmin = (role: string | null) => role === 'owner' || role === 'admin'

/** What the page shows. `ownPermissions` count where the store lacks the actor's role. */
export function staffRights(
  actorRole: string | null,
  roles: Pick<Role, 'name' | 'permissions'>[],
  ownPermissions: string[],
) {
  const leads = isOwnerOrAdmin(actorRole)
  const role = roles.find(({ name }) => name === actorRole)
  const permissions = role ? (role.permissions ?? []) : ownPermissions
  const has = (permission: string) =>
    roles.length === 0
      ? leads
      : actorRole === 'owner' || permissions.includes('all') || permissions.includes(permission)
  return {
    users: has('manage_users') || has('view_users'),
    roles: leads || has('manage_roles'),
    activity: leads || has('view_activity_log'),
    invites: has('manage_users'),
    /** API keys, connected apps and webhooks, which outlast the access of whoever made them. */
    connections: ['manage_api_keys', 'manage_integrations', 'manage_settings'].some(has),
  }
}

/** What somebody who leaves, or gets the role `next`, leaves behind. */
export const keptConnections = (
  { role, permissions }: Pick<StoreUser, 'role' | 'permissions'>,
  roles: Pick<Role, 'name' | 'permissions'>[],
  next?: string | null,
) =>
  staffRights(role, roles, permissions).connections && !(next && staffRights(next, roles, []).connections)
    ? 'API keys that they know, apps that they connected and webhooks that they added keep working: end these under Integrations → API Keys and Settings → Webhooks.'
    : ''

/** The roles that the actor may give, when adding and when editing. A platform operator has no role in the store. */
export function assignableRoles<R extends Pick<Role, 'name' | 'hierarchy_level' | 'permissions'>>(
  roles: R[],
  actorRole: string | null,
): R[] {
  const actor = roles.find(({ name }) => name === actorRole)
  const actorLevel = getRoleLevelFromRole(actor ?? actorRole ?? 'owner')
  const manager = roles.find(({ name }) => name === 'manager')
  // Below administrators nobody hands out a role of the store's own that may do more than a manager or they themselves.
  const grantable = new Set([...(manager?.permissions ?? []), ...(actor?.permissions ?? [])])
  const isGrantable = ({ hierarchy_level, permissions }: R) =>
    actorLevel >= getRoleHierarchyLevel('admin') ||
    hierarchy_level !== null ||
    (permissions ?? []).every((one) => grantable.has(one))
  return roles.filter(
    (role) => role.name !== 'owner' && getRoleLevelFromRole(role) < actorLevel && isGrantable(role),
  )
}

export function canModifyRole(name: string, actorRole: string | null): boolean {
  if (name === 'owner') return false
  return name === 'admin' ? actorRole === 'owner' : isOwnerOrAdmin(actorRole)
}

export const CORE_SYSTEM_ROLES = ['owner', 'admin', 'manager', 'developer', 'marketing', 'cashier', 'staff']
