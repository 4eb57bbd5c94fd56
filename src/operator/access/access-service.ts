/*
 * Reads and writes the two access flags on users and the role assignments of super admins. Reading
 * joins both user lists with the assignments into one record keyed by flag, which accessQuery
 * caches. Granting looks the user up by email and then shares setAccess with revoking, so both
 * meet the same check for refused writes.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { type OperatorRole, PLATFORM_OWNER } from './operator-roles'

// The backend audits every write of this module itself.

/** The flag on a user that opens the console or the developer portal. */
export type AccessFlag = 'is_super_admin' | 'is_developer'

/**
 * Mutations invalidate this prefix, which also matches the longer key of accessQuery.
 */
export const ACCESS_KEY = ['operator', 'access']

/**
 * Newest accounts come first, so when the cap cuts the list it is the oldest accounts that drop
 * out.
 */
async function listUsersWith(flag: AccessFlag) {
  return unwrap(
    await backendClient
      .from('users')
      .select('id, name, email, last_login_at, created_at')
      .eq(flag, true)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP),
  )
}

/**
 * Derived from the selected columns: changing the select changes this type and what the lists can
 * show.
 */
export type AccessHolder = Awaited<ReturnType<typeof listUsersWith>>[number] & { assignment?: OperatorRole }

/**
 * The three reads run together, and one failure rejects the whole result.
 */
export async function listAccess(): Promise<Record<AccessFlag, AccessHolder[]>> {
  const [admins, developers, assignments] = await Promise.all([
    listUsersWith('is_super_admin'),
    listUsersWith('is_developer'),
    backendClient.rpc('list_operator_admins').then((response) => unwrap(response)),
  ])
  // Takes user_id out as the key and keeps the rest as the role. An admin missing from the map
  // counts as PLATFORM_OWNER.
  const roles = new Map(assignments.map(({ user_id, ...role }) => [user_id, role]))
  return {
    is_super_admin: admins.map((user) => ({ ...user, assignment: roles.get(user.id) ?? PLATFORM_OWNER })),
    is_developer: developers,
  }
}

export const accessQuery = queryOptions({
  queryKey: [...ACCESS_KEY, 'holders'],
  queryFn: listAccess,
  staleTime: 0,
})

/**
 * maybeSingle gives null when no row matches, which grantAccess reports as unknown.
 */
async function findUserByEmail(email: string) {
  return unwrap(
    await backendClient
      .from('users')
      .select('id, name, email, is_super_admin, is_developer')
      .eq('email', email)
      .maybeSingle(),
  )
}

export async function setAccess(userId: string, flag: AccessFlag, granted: boolean): Promise<void> {
  const change = flag === 'is_super_admin' ? { is_super_admin: granted } : { is_developer: granted }
  const changedUsers = unwrap(await backendClient.from('users').update(change).eq('id', userId).select('id'))
  // A row-level security policy refuses by matching no row.
  if (changedUsers.length === 0) throw new Error('You may not change this person’s access.')
}

export async function grantAccess(email: string, flag: AccessFlag): Promise<'granted' | 'unknown' | 'held'> {
  // Addresses are stored in lower case.
  const user = await findUserByEmail(email.toLowerCase())
  if (!user) return 'unknown'
  if (user[flag]) return 'held'
  await setAccess(user.id, flag, true)
  return 'granted'
}

export async function setOperatorRole(userId: string, { role, capabilities }: OperatorRole): Promise<void> {
  if (role === 'platform_owner' && capabilities.includes('all')) {
    unwrap(await backendClient.rpc('super_admin_role_clear', { p_user_id: userId }))
    return
  }
  // An empty selection is sent as null, not as an empty array.
  const p_capabilities = capabilities.length > 0 ? capabilities : null
  unwrap(await backendClient.rpc('super_admin_role_set', { p_user_id: userId, p_role: role, p_capabilities }))
}
