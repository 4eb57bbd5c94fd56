/*
 * Ranks roles by number and decides whether one person may edit or delete another. canManageUser
 * looks up both roles in the list it is given, then compares the levels from getRoleLevelFromRole,
 * which falls back on the built-in names. A refusal carries its reason.
 */
import type { Role } from '@/foundation/backend/records'

/** Role ranks: a higher level manages a lower one. */
export const ROLE_LEVELS: Record<string, number> = { owner: 5, admin: 4, manager: 3, cashier: 2, staff: 1 }

export function getRoleHierarchyLevel(roleName: string): number {
  return ROLE_LEVELS[roleName.toLowerCase()] ?? 0
}

type RankedRole = Pick<Role, 'name' | 'hierarchy_level' | 'permissions'>

/** A store's own role has no level: one that manages people ranks as a manager. */
export function getRoleLevelFromRole(role: string | RankedRole): number {
  if (typeof role === 'string') return getRoleHierarchyLevel(role)
  const managesPeople = role.permissions?.some((one) => one === 'manage_users' || one === 'all')
  // A stored 0 counts as a level, because ?? passes over null and undefined alone. Without a
  // stored level a known name wins: staff stays 1 even with manage_users, while an unknown name
  // with that permission gets 3.
  return role.hierarchy_level ?? (getRoleHierarchyLevel(role.name) || (managesPeople ? 3 : 0))
}

interface Person {
  id: string
  role: string | null
}

export interface ManagementRight {
  canEdit: boolean
  canDelete: boolean
  /** Why not. */
  reason?: string
}

export function canManageUser(
  actor: Person,
  target: Person,
  storeOwnerId: string | null,
  roles: (RankedRole & Pick<Role, 'label' | 'can_manage_subordinates'>)[],
): ManagementRight {
  const refuse = (reason: string) => ({ canEdit: false, canDelete: false, reason })
  if (target.id === storeOwnerId) return refuse('Store owner is protected and cannot be modified')
  // Names must match exactly here, including case, unlike in getRoleHierarchyLevel.
  const actorRole = roles.find(({ name }) => name === actor.role)
  const targetRole = roles.find(({ name }) => name === target.role)
  if (!actorRole || !targetRole) return refuse('Role information not found')
  if (!actorRole.can_manage_subordinates) {
    return refuse('Your role does not have permission to manage users')
  }
  // Equal levels refuse as well, so one owner cannot manage another: 5 <= 5.
  if (getRoleLevelFromRole(actorRole) <= getRoleLevelFromRole(targetRole)) {
    return refuse(`Cannot manage users at the same or higher level (${targetRole.label})`)
  }
  return { canEdit: true, canDelete: true }
}
