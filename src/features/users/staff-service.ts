/*
 * Defines what the staff screens read and how a person is added to a store. The list queries come
 * from one factory that puts the store id first in the key and hands the same id to the loader, so
 * stores never share a cached list. Adding a person first sets the store context, then looks up
 * the address, and either creates an active user or sends an invitation.
 */
import { queryOptions } from '@tanstack/react-query'
import { setStoreContext } from '@/foundation/backend/backend-client'
import type { Role } from '@/foundation/backend/records'
import { serverNow } from '@/foundation/runtime/server-clock'
import { getAuditLog } from '@/foundation/users/audit-log-service'
import { createUserInvitation, getEmployeeInvitationsByStore } from '@/foundation/users/invitation-service'
import { getRoleLevelFromRole } from '@/foundation/users/role-levels'
import { getRoles } from '@/foundation/users/role-service'
import { checkUserExists, createUser, getUsersByStore } from '@/foundation/users/user-service'
import { storeDefaults } from '@/services/provisioning/store-provisioning-service'

// People join and act from other devices, so every visit loads afresh.
const staffQuery =
  <Data>(name: string, load: (storeId: string) => Promise<Data>) =>
  (storeId: string) =>
    queryOptions({ queryKey: [storeId, 'staff', name], queryFn: () => load(storeId), staleTime: 0 })

export const usersQuery = staffQuery('users', getUsersByStore)
/**
 * Highest level first, and equal levels by name: for levels 2 and 4 the difference is 2, which
 * puts the 4 in front.
 */
export const rolesQuery = staffQuery('roles', async (storeId) =>
  (await getRoles(storeId)).sort(
    (a, b) => getRoleLevelFromRole(b) - getRoleLevelFromRole(a) || a.name.localeCompare(b.name),
  ),
)
export const activityQuery = staffQuery('activity', getAuditLog)
export const invitationsQuery = staffQuery('invitations', getEmployeeInvitationsByStore)

/**
 * The lookup itself gets just the address; the store id only keeps the cache entries of different
 * stores apart.
 */
export const accountQuery = (storeId: string, email: string) =>
  queryOptions({ queryKey: [storeId, 'account', email], queryFn: () => checkUserExists(email), staleTime: 0 })

/** The roles that every store starts with. */
export const standardRolesQuery = queryOptions({
  queryKey: ['standard-roles'],
  // No store id in the key, as the answer is the same for each store, and it never goes stale by
  // age.
  queryFn: async () => (await storeDefaults()).roles,
  staleTime: Number.POSITIVE_INFINITY,
})

export type StandardRoles = Awaited<ReturnType<typeof storeDefaults>>['roles']

export type Invitation = Awaited<ReturnType<typeof getEmployeeInvitationsByStore>>[number]

export interface UserValues {
  name: string
  email: string
  role: string
  avatar: string | null
}

export type RoleValues = Pick<Role, 'name' | 'label' | 'description' | 'permissions'>

/** Someone with an account joins at once; anyone else is invited. */
export async function addUser(storeId: string, values: UserValues, roles: Role[]) {
  // Must finish before the calls below, which rely on the store that is set here.
  await setStoreContext(storeId)
  if ((await checkUserExists(values.email)).exists) {
    // The role's permissions are written into the new user; a role name that isn't in the list
    // gives none.
    await createUser({
      ...values,
      status: 'active',
      permissions: roles.find(({ name }) => name === values.role)?.permissions ?? [],
      last_active: new Date(serverNow()).toISOString(),
      store_id: storeId,
    })
    return 'joined'
  }
  const { emailed } = await createUserInvitation(storeId, values)
  // 'not-emailed' still means that the invitation exists, so callers must not offer to create it
  // again.
  return emailed ? 'invited' : 'not-emailed'
}
