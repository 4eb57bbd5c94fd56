import type { Row, Store } from '@/foundation/backend/records'

/** A user's membership in a store. */
export interface StoreMembership {
  id: string
  store_id: string
  user_id: string
  role: string
  permissions: string[]
  is_active: boolean
  created_at: string
  updated_at: string
  store: Store
}

/** The signed-in person with the stores they work in. */
export interface AuthUser extends Row<'users'> {
  stores: StoreMembership[]
}

const allows = (membership: StoreMembership, permission: string) =>
  membership.is_active && (membership.role === 'owner' || membership.permissions.includes(permission))

/** Whether the person may do something in the store named, or in any of theirs when none is. */
export function hasPermission(user: AuthUser, permission: string, storeId?: string): boolean {
  return user.stores.some(
    (membership) => (!storeId || membership.store_id === storeId) && allows(membership, permission),
  )
}

export function isStoreOwner(user: AuthUser, storeId: string): boolean {
  return getUserRoleInStore(user, storeId) === 'owner'
}

export function getUserRoleInStore(user: AuthUser, storeId: string): string | null {
  return user.stores.find(({ store_id, is_active }) => store_id === storeId && is_active)?.role ?? null
}
