/*
 * Finds, lists, adds, changes and removes the people of a store. A person has an account in
 * `users` and can have a membership in `user_stores` for each store, with its own role and
 * permissions. Lists come from memberships, or from the account's home store where there are none.
 * Changes and removals try the account first and turn to the membership when the backend does not
 * let the store touch the account. Several functions work on the globally open store, so that
 * context must be set before they are called.
 */
import {
  backendClient,
  DEFAULT_QUERY_CAP,
  escapeOrTerm,
  getGlobalStoreContext,
  setStoreContext,
} from '@/foundation/backend/backend-client'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import type { NewRow, Row, RowChanges, Store } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { looksLikeEmail } from '@/foundation/text/email'
import type { StoreMembership } from '@/foundation/users/auth-user'

type User = Row<'users'>
type WorkplaceStore = Pick<Store, 'id' | 'store_name' | 'store_code' | 'business_type' | 'is_active'>

type Person = Pick<
  User,
  | 'id'
  | 'name'
  | 'email'
  | 'status'
  | 'avatar'
  | 'last_active'
  | 'last_login_at'
  | 'created_at'
  | 'updated_at'
  | 'vendor_id'
  | 'is_vendor'
>

/** Someone who works in a store, with the role and permissions that they hold there. */
export interface StoreUser extends Person {
  role: string | null
  permissions: string[]
  /**
   * Holds the one store that was asked about, or nothing; other workplaces are not listed.
   */
  stores: (Omit<StoreMembership, 'store'> & { store: WorkplaceStore })[]
}

export async function getUsers(): Promise<User[]> {
  return unwrap(await backendClient.from('users').select('*').order('name').limit(DEFAULT_QUERY_CAP))
}

/** A colleague's name, or their address where they gave none. */
export async function readUserName(userId: string): Promise<string | null> {
  const user = unwrap(await backendClient.from('users').select('name, email').eq('id', userId).maybeSingle())
  // An unknown id gives null, and an empty name falls through to the address.
  return user && (user.name || user.email)
}

export async function searchUsers(term: string): Promise<User[]> {
  // The term becomes part of a filter string, so its special characters are escaped before the
  // wildcards go round it.
  const pattern = `%${escapeOrTerm(term)}%`
  return unwrap(
    await backendClient
      .from('users')
      .select('*')
      .or(['name', 'email', 'role'].map((column) => `${column}.ilike.${pattern}`).join(','))
      .order('name')
      .limit(DEFAULT_QUERY_CAP),
  )
}

const PERSON_COLUMNS =
  'id, name, email, status, avatar, last_active, last_login_at, created_at, updated_at, vendor_id, is_vendor'
const STORE_COLUMNS = 'id, store_name, store_code, business_type, is_active'
/**
 * `home` is an alias for the store that users_store_id_fkey points to. The const assertion keeps
 * the exact text as the type, from which the client can work out the shape of a row.
 */
const HOME_USER =
  `${PERSON_COLUMNS}, role, permissions, home:stores!users_store_id_fkey(${STORE_COLUMNS})` as const

type HomeUser = Person & Pick<User, 'role' | 'permissions'> & { home: WorkplaceStore | null }

/**
 * Gives both sources of people, memberships and home stores, the same shape.
 */
function atWork(
  person: Person,
  role: string | null,
  permissions: string[],
  store: WorkplaceStore | null,
  isActive: boolean,
): StoreUser {
  const now = new Date().toISOString()
  // A stand-alone membership built from the store and the person: its id is the store's, and its
  // dates are the person's or else the current time.
  const membership = store && {
    id: store.id,
    store_id: store.id,
    user_id: person.id,
    role: role ?? '',
    permissions,
    is_active: isActive,
    created_at: person.created_at ?? now,
    updated_at: person.updated_at ?? now,
    store,
  }
  return { ...person, role, permissions, stores: membership ? [membership] : [] }
}

/**
 * Takes `home` out of the person, so that the store appears in `stores` alone.
 */
const atHome = ({ home, role, permissions, ...person }: HomeUser) =>
  atWork(person, role, permissions ?? [], home, person.status === 'active')

/** A store's people from before memberships: those at home there, and the owner. */
async function getHomeUsers(storeId: string): Promise<StoreUser[]> {
  const users: HomeUser[] = unwrap(
    await backendClient.from('users').select(HOME_USER).eq('store_id', storeId).eq('status', 'active'),
  )
  const { owner_id: ownerId } = unwrap(
    await backendClient.from('stores').select('owner_id').eq('id', storeId).single(),
  )
  // The owner can be missing above, with another home store or an account that is not active, and
  // is then fetched without those conditions.
  if (ownerId && !users.some(({ id }) => id === ownerId)) {
    const owner = await backendClient.from('users').select(HOME_USER).eq('id', ownerId).maybeSingle()
    // An owner who cannot be read is left out, and the rest are still listed.
    if (owner.data) users.push(owner.data)
  }
  return users.map(atHome)
}

export async function getUsersByStore(storeId: string): Promise<StoreUser[]> {
  await setStoreContext(storeId)
  const { data } = await backendClient
    .from('user_stores')
    .select(
      `role, permissions, is_active,
       user:users!user_stores_user_id_fkey(${PERSON_COLUMNS}),
       store:stores!user_stores_store_id_fkey(${STORE_COLUMNS})`,
    )
    .eq('store_id', storeId)
  // Without any membership rows the store is read the older way, through its people's home store.
  if (!data?.length) return getHomeUsers(storeId)
  // A deactivated membership stays listed, so that it can be activated again.
  return data.flatMap(({ user, store, role, permissions, is_active }) =>
    user
      ? [
          atWork(
            is_active ? user : { ...user, status: 'inactive' },
            role,
            permissions ?? [],
            store,
            is_active,
          ),
        ]
      : [],
  )
}

export interface KnownUser {
  exists: boolean
  user?: Pick<User, 'id' | 'email'>
}

/** Finds an account by its address, where the caller may add people to the open store. Visitors learn nothing. */
export async function checkUserExists(email: string): Promise<KnownUser> {
  // The checks go from cheap to costly: an empty or malformed address ends here without asking for
  // the session.
  const session = email && looksLikeEmail(email) && (await backendClient.auth.getSession()).data.session
  if (!session) return { exists: false }
  try {
    const user = await findAccount(getGlobalStoreContext(), email)
    return user ? { exists: true, user } : { exists: false }
  } catch (error) {
    // A failed lookup gives the same answer as an unknown address, so `exists: false` is no proof
    // that the account is missing.
    console.error('Error checking user existence:', error)
    return { exists: false }
  }
}

async function findAccount(storeId: string | null | undefined, email: string): Promise<KnownUser['user']> {
  const address = email.trim().toLowerCase()
  // With a store, a database function does the search and gets the store's id; without one, the
  // table is read directly, within what the caller may see.
  const response = storeId
    ? await backendClient.rpc('find_account', { p_store_id: storeId, p_email: address })
    : await backendClient.from('users').select('id, email').eq('email', address)
  // Undefined when nothing matched, which callers take as no account.
  return unwrap(response)[0]
}

/** Messages for the two rejections that users can act on. */
function userError(
  error: unknown,
  fallback: string,
  texts: { takenEmail?: string; taken?: string; related?: string },
): Error {
  const { code, message } = normalizeBackendError(error)
  // The constraint's name in the message tells a taken address from any other duplicate.
  const takenText = message.includes('users_email_key') ? texts.takenEmail : texts.taken
  // 23505 is PostgreSQL's code for a unique violation and 23503 for a foreign key violation. Any
  // other code finds no text here, and the error's own message is used, then the fallback.
  const text = { '23505': takenText, '23503': texts.related }[code ?? '']
  return new Error(text || message || fallback)
}

async function addMembership(membership: NewRow<'user_stores'>): Promise<void> {
  const { error } = await backendClient.from('user_stores').insert(membership)
  if (!error) return
  // The unique violation means that this person already has a place in the store.
  if (error.code === '23505') throw new Error('This user is already associated with this store')
  throw new Error(error.message || 'Failed to create user')
}

/** Adds a user to a store; an existing account gets another membership. */
export async function createUser(row: NewRow<'users'>): Promise<KnownUser['user'] & object> {
  const { store_id: storeId, permissions } = row
  // Role and permissions go into the membership whether the account is found or new.
  const place = { role: row.role ?? '', permissions: permissions ?? [] }
  await setStoreContext(storeId)
  // This comes before the insert, so that a known person gets a further place instead of an error
  // about a taken address.
  const account = await findAccount(storeId, row.email)
  if (account) {
    // findAccount also works without a store, so an account can turn up with no store to add it
    // to.
    if (!storeId) throw new Error('Store ID is required when adding existing user to a new store')
    await addMembership({
      ...place,
      user_id: account.id,
      store_id: storeId,
      is_primary: false,
      is_active: true,
    })
    return account
  }

  const { data, error } = await backendClient.from('users').insert(row).select().single()
  if (error) {
    // Reached, for example, when the address is taken by an account that findAccount did not
    // return.
    throw userError(error, 'Failed to create user', {
      takenEmail: 'A user with this email already exists',
      taken: 'This user already exists in the system',
    })
  }
  if (!storeId) return data
  try {
    // The membership starts out matching the account: someone entered as inactive gets an inactive
    // place.
    const isActive = data.status === 'active'
    await addMembership({
      ...place,
      user_id: data.id,
      store_id: storeId,
      is_primary: true,
      is_active: isActive,
    })
  } catch (failure) {
    // An account without a store would only block the next attempt.
    await backendClient.from('users').delete().eq('id', data.id)
    // The caller gets the reason why the membership failed, not the outcome of the cleanup.
    throw failure
  }
  return data
}

const UPDATE_TEXTS = {
  takenEmail: 'This email is already in use by another user',
  taken: 'A user with these details already exists',
  related: 'Cannot update user: related data is missing or invalid',
}

/** Updates a user's membership in the open store; returns whether it exists. */
async function changePlace(userId: string, changes: RowChanges<'user_stores'>): Promise<boolean> {
  const storeId = getGlobalStoreContext()
  // Without an open store there is no membership to change, which counts as not found.
  if (!storeId) return false
  const { data, error } = await backendClient
    .from('user_stores')
    .update(changes)
    .eq('user_id', userId)
    .eq('store_id', storeId)
    .select('id')
  if (error) throw userError(error, 'Failed to update user', UPDATE_TEXTS)
  // An update that matches no row is no error, so the returned rows tell whether the membership
  // exists.
  return data.length > 0
}

async function roleHere(userId: string): Promise<string | undefined> {
  const { data } = await backendClient
    .from('user_stores')
    .select('role')
    .eq('user_id', userId)
    .eq('store_id', getGlobalStoreContext() ?? '')
    .maybeSingle()
  // Undefined when the person has no membership in the open store; updateUser then treats the role
  // as the account's.
  return data?.role
}

/** Updates a user. The role is that in the open store; so is the status, if the store may not change the account. */
export async function updateUser(userId: string, changes: RowChanges<'users'>): Promise<User> {
  const { role, permissions, ...ownChanges } = changes
  // The lookup is needed only when a role is to change and a store is open.
  const present = role && getGlobalStoreContext() ? await roleHere(userId) : undefined
  // For a member, role and permissions are kept away from the account: { name: 'Cas', role:
  // 'manager' } sends the name alone. For anyone else the changes go to the account whole.
  const ofAccount = present ? ownChanges : changes
  const users = backendClient.from('users')
  // When a member's role is all that changes, nothing is left for the account, and the row is read
  // instead of updated.
  const { data, error } = await (Object.keys(ofAccount).length > 0
    ? users.update(ofAccount).eq('id', userId).select()
    : users.select().eq('id', userId)
  ).single()

  const { status } = ownChanges
  // 42501 is PostgreSQL's code for insufficient privilege. The fallback needs status to be the
  // sole change; with others beside it, the error is thrown, so that none is dropped in silence.
  if (error?.code === '42501' && status && Object.keys(changes).length === 1) {
    const user = await backendClient.from('users').select('*').eq('id', userId).single()
    // Without a membership to change, the original refusal is thrown below.
    if (user.data && (await changePlace(userId, { is_active: status === 'active' }))) {
      // The caller sees the status in this store, though the account keeps its own.
      return { ...user.data, status }
    }
  }
  if (error) throw userError(error, 'Failed to update user', UPDATE_TEXTS)
  // An activated account would still be listed as inactive while its membership is off, so that is
  // switched on too.
  if (status === 'active') await changePlace(userId, { is_active: true })
  // Nothing is left to do without a role, without a membership, or when the role is already held.
  if (!role || !present || present === role) return data
  await changePlace(userId, { role, permissions })
  // The account's row carries its own role, so the one in this store is put in its place.
  return { ...data, role }
}

/** Removes a user from the store; their account remains. */
export async function deleteUser(userId: string): Promise<true> {
  // The account itself is tried first. The ids of deleted rows are asked for, because a delete
  // that matches nothing raises no error.
  const account = await backendClient.from('users').delete().eq('id', userId).select('id')
  if (account.data?.length) return true
  const storeId = getGlobalStoreContext()
  // The membership is tried when no account row was deleted or permission was lacking. Another
  // error, such as data that still refers to the person, skips this and is reported below.
  if (storeId && (!account.error || account.error.code === '42501')) {
    const place = await backendClient
      .from('user_stores')
      .delete()
      .eq('user_id', userId)
      .eq('store_id', storeId)
      .select('id')
    if (place.data?.length) return true
  }
  // Also reached without any error, when neither an account nor a membership was deleted.
  throw userError(account.error, 'Failed to delete user', {
    related: 'Cannot delete user: they have associated data (sales, activities, etc.)',
  })
}
