import { type AuthError, isAuthRetryableFetchError, type Session } from '@supabase/auth-js'
import { forgetLinkSession, type LinkSession, readLinkSession } from '@/foundation/auth/link-session'
import { backendClient, storeContextFetch } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { Store } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { removeLocal, writeLocal } from '@/foundation/runtime/local-storage'
import { settings } from '@/foundation/runtime/settings'
import { forgetOpenStore } from '@/foundation/store/open-store'
import { forgetUserStores, generateStoreCode } from '@/foundation/store/store-service'
import type { AuthUser, StoreMembership } from '@/foundation/users/auth-user'
import { validatePassword } from '@/foundation/users/password-rules'

export interface LoginResult {
  user: AuthUser | null
  defaultStore: Store | null
  availableStores: Store[]
  session: Session | null
  /** Set exactly when `user` is not. */
  error: string | null
}

export interface Credentials {
  email: string
  password: string
}

export interface RegistrationData extends Credentials {
  name: string
  /** "owner" opens a new business. */
  role: string
  store_name?: string
  store_code?: string
  business_type?: string
  b2b_enabled?: boolean
  vendor_type?: string
  business_address?: string
  business_phone?: string
  business_description?: string
  business_country?: string
  business_currency?: string
  business_email?: string
  agency_id?: string | null
  store_id?: string
  /** The address was confirmed by a mailed code, so the account exists. */
  preVerified?: boolean
}

export interface PasswordResult {
  success: boolean
  error?: string
}

export const DEACTIVATED = 'This account has been deactivated. Ask your manager.'

const PERMISSIONS_BY_ROLE: Record<string, string[]> = {
  owner: [
    'all',
    'all_stores',
    'manage_stores',
    'manage_users',
    'manage_roles',
    'view_analytics',
    'manage_inventory',
    'process_sales',
    'manage_customers',
    'view_reports',
    'manage_settings',
  ],
  admin: [
    'manage_users',
    'view_analytics',
    'manage_inventory',
    'process_sales',
    'manage_customers',
    'view_reports',
    'manage_settings',
  ],
  manager: ['view_analytics', 'manage_inventory', 'process_sales', 'manage_customers', 'view_reports'],
  cashier: ['process_sales', 'view_customers', 'view_inventory'],
}

export function getDefaultPermissionsForRole(role: string): string[] {
  return PERMISSIONS_BY_ROLE[role] ?? ['process_sales', 'view_inventory']
}

const failedLogin = (error: unknown, fallback: string): LoginResult => ({
  user: null,
  defaultStore: null,
  availableStores: [],
  session: null,
  error: getErrorMessage(error, fallback),
})

async function readMemberships(profile: Omit<AuthUser, 'stores'>): Promise<StoreMembership[]> {
  const now = new Date().toISOString()
  const data = unwrap(
    await backendClient
      .from('user_stores')
      .select('*, store:stores(*)')
      .eq('user_id', profile.id)
      .eq('is_active', true),
  )
  const memberships = data.flatMap(({ store, ...row }) =>
    store
      ? [{ ...row, permissions: row.permissions ?? [], updated_at: row.updated_at ?? row.created_at, store }]
      : [],
  )
  if (memberships.length > 0 || !profile.store_id) return memberships

  const home = await backendClient
    .from('stores')
    .select('*')
    .eq('id', profile.store_id)
    .eq('is_active', true)
    .maybeSingle()
  if (!home.data) return []
  return [
    {
      id: profile.store_id,
      store_id: profile.store_id,
      user_id: profile.id,
      role: profile.role ?? '',
      permissions: profile.permissions ?? [],
      is_active: profile.status === 'active',
      created_at: profile.created_at ?? now,
      updated_at: profile.updated_at ?? now,
      store: home.data,
    },
  ]
}

/** A user as the backend knows them now, with their stores and roles. */
export async function readUser(id: string): Promise<AuthUser> {
  const profile = unwrap(await backendClient.from('users').select('*').eq('id', id).single())
  return { ...profile, stores: await readMemberships(profile) }
}

const SIGN_OUT_TIMEOUT_MS = 5000

/** On this device only: the same account may be at work on a till. A new password ends the others. */
async function endSession(before?: () => Promise<void>): Promise<void> {
  const atBackend = async () => {
    await before?.()
    const { data } = await backendClient.auth.getSession()
    if (data.session) await backendClient.auth.admin.signOut(data.session.access_token, 'local')
  }
  const timeout = new Promise((resolve) => setTimeout(resolve, SIGN_OUT_TIMEOUT_MS))
  await Promise.race([atBackend().catch(() => undefined), timeout])
  await backendClient.forgetSession()
}

/** A user who is rate-limited or offline must not be told that the right password is wrong. */
function signInRefusal(error: AuthError | null): string {
  if (error?.status === 429) return error.message
  return isAuthRetryableFetchError(error)
    ? 'The server cannot be reached. Check your connection and try again.'
    : 'Invalid email or password'
}

/** Signs in and loads the user and their stores. Never throws. */
export async function loginWithPassword({ email, password }: Credentials): Promise<LoginResult> {
  if (!email || !password) return failedLogin(null, 'Email and password are required')
  const { data, error } = await backendClient.auth.signInWithPassword({ email, password })
  if (error || !data.user) return failedLogin(null, signInRefusal(error))
  try {
    const profile = await backendClient.from('users').select('*').eq('id', data.user.id).single()
    if (profile.error) throw new Error('User profile not found')
    // The backend returns no data to such a user, so the store would look broken.
    if (profile.data.status !== 'active') throw new Error(DEACTIVATED)

    const signedInAt = data.user.last_sign_in_at ?? new Date().toISOString()
    await backendClient
      .from('users')
      .update({ last_login_at: signedInAt, last_active: signedInAt })
      .eq('id', data.user.id)

    const stores = await readMemberships(profile.data)
    const first = stores.find(({ role }) => role === 'owner') ?? stores[0]
    return {
      user: { ...profile.data, stores },
      defaultStore: first?.store ?? null,
      availableStores: stores.map(({ store }) => store),
      session: data.session,
      error: null,
    }
  } catch (failure) {
    // A later step failed: don't leave a partial session.
    await endSession()
    return failedLogin(failure, 'Login failed')
  }
}

/** Signs in to the owner's account; a new one was opened when its address was confirmed. */
async function enterAccount({ email, password, preVerified }: RegistrationData): Promise<string> {
  const { data: present } = await backendClient.auth.getSession()
  if (!password && present.session?.user.email === email.toLowerCase()) return present.session.user.id
  const { data, error } = await backendClient.auth.signInWithPassword({ email, password })
  if (data.user && !error) return data.user.id
  throw new Error(
    preVerified
      ? error?.message || 'Could not sign in after verification'
      : 'That email already has an account. Please enter your existing password to add another store.',
  )
}

async function provisionStore(storeId: string, ownerId: string, data: RegistrationData): Promise<void> {
  try {
    const { error } = await backendClient.rpc('provision_store_defaults', {
      p_store_id: storeId,
      p_owner_id: ownerId,
      p_business_type: data.business_type || 'retail',
      p_country: data.business_country || null,
    })
    if (error) console.error('Store provisioning RPC failed (non-fatal):', error)
    else await backendClient.from('stores').update({ setup_complete: true }).eq('id', storeId)
  } catch (error) {
    console.error('Store provisioning failed (non-fatal):', error)
  }
}

/** Registration asks for no zone, and a store without one would show its sales in New York's time. */
async function adoptTimeZone(storeId: string): Promise<void> {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  const { error } = await backendClient.from('stores').update({ timezone: timeZone }).eq('id', storeId)
  if (error) console.error("Setting the store's time zone failed (non-fatal):", error)
}

async function openStore(userId: string, data: RegistrationData): Promise<string> {
  const storeName = data.store_name ?? ''
  const { data: store, error } = await backendClient.rpc('create_owner_store', {
    p_user_id: userId,
    p_name: data.name,
    p_email: data.email,
    p_permissions: getDefaultPermissionsForRole('owner'),
    p_store_name: storeName,
    p_store_code: data.store_code || (await generateStoreCode(storeName)),
    p_business_type: data.business_type || 'retail',
    p_b2b_enabled: data.b2b_enabled === true,
    p_vendor_type: data.b2b_enabled === true ? data.vendor_type || 'wholesaler' : null,
    p_full_address: data.business_address || null,
    p_phone: data.business_phone || null,
    p_description: data.business_description || null,
    p_avatar: null,
    p_country: data.business_country || null,
    p_currency: data.business_currency || null,
    p_store_email: data.business_email || null,
    p_agency_id: data.agency_id || null,
  })
  if (error || !store) throw new Error(error?.message || 'Failed to create store')
  await adoptTimeZone(store.id)
  forgetUserStores()
  await provisionStore(store.id, userId, data)
  return store.id
}

const signedInId = async () => (await backendClient.auth.getSession()).data.session?.user.id

async function resultOf(user: AuthUser, storeId: string): Promise<LoginResult> {
  const availableStores = user.stores.map(({ store }) => store)
  const { session } = (await backendClient.auth.getSession()).data
  const defaultStore = availableStores.find(({ id }) => id === storeId) ?? null
  return { user, defaultStore, availableStores, session, error: null }
}

/**
 * Opens a business for the owner of an account; the new store becomes the default. Whoever is signed in needs no password.
 * Never throws.
 */
export async function registerAccount(data: RegistrationData): Promise<LoginResult> {
  if (data.role !== 'owner') {
    // Users can't add themselves to a store.
    return failedLogin(
      null,
      data.store_id
        ? 'Staff join a store through an invitation. Ask your manager to send you one.'
        : 'Store association is required for employee registration',
    )
  }
  if (!data.store_name) return failedLogin(null, 'Store name is required for business owner registration')

  const before = await signedInId()
  let storeId: string
  try {
    const userId = await enterAccount(data)
    storeId = await openStore(userId, data)
    if (!data.password) return resultOf(await readUser(userId), storeId)
  } catch (failure) {
    if ((await signedInId()) !== before) await endSession()
    return failedLogin(failure, 'Registration failed')
  }
  const result = await loginWithPassword(data)
  return result.user ? resultOf(result.user, storeId) : result
}

/** Changes the user's password after verifying the current one. Never throws. */
export async function changePassword(
  _userId: string,
  currentPassword: string,
  newPassword: string,
): Promise<PasswordResult> {
  const check = validatePassword(newPassword)
  if (!check.valid) return { success: false, error: check.errors.join(', ') }
  if (newPassword === currentPassword) {
    return { success: false, error: 'New password must be different from current password' }
  }
  const refusal = { success: false, error: 'Failed to change password' }
  try {
    const { data } = await backendClient.auth.getUser()
    if (!data.user?.email) return refusal
    // Signing in through the client would replace its session, and with it a confirmed second factor.
    const proof = await storeContextFetch(`${settings.backendUrl}/auth/v1/token?grant_type=password`, {
      method: 'POST',
      headers: { apikey: settings.anonKey, 'Content-Type': 'application/json' },
      body: JSON.stringify({ email: data.user.email, password: currentPassword }),
    })
    if (!proof.ok) return refusal
    const { error } = await backendClient.auth.updateUser({ password: newPassword })
    return error ? refusal : { success: true }
  } catch {
    return refusal
  }
}

/** Ends the session at the backend if it answers in time, and on this device in any case. */
export async function signOutSession(): Promise<void> {
  await endSession(async () => {
    await backendClient.rpc('close_operator_sessions', { p_user_id: null })
  })
  forgetOpenStore()
}

/** Mails a password reset link; the response doesn't reveal whether the address has an account. */
export async function sendPasswordResetEmail(
  email: string,
  redirect_to = `${window.location.origin}/reset-password`,
): Promise<PasswordResult> {
  try {
    await invokeEdgeFunction('auth-email', { type: 'recovery', email, redirect_to })
    return { success: true }
  } catch {
    return { success: false, error: 'Failed to process request' }
  }
}

/** The address of the signed-in person if they have proved that it is theirs, else null. */
export async function readConfirmedEmail(): Promise<string | null> {
  const { user } = (await backendClient.auth.getUser()).data
  return (user?.email_confirmed_at && user.email) || null
}

/** The session that a reset link opened: the only kind that can set a password without the old one. */
async function openRecovery() {
  const link = readLinkSession()
  if (!link?.isRecovery) return null
  const recovery = await backendClient.openAside(link)
  // The backend checks the token's age; this device's clock may be wrong.
  const { data } = await recovery.getClaims(undefined, { allowExpired: true })
  const methods: unknown[] = data?.claims.amr ?? []
  const isRecovery = methods.some(
    (one) => typeof one === 'object' && one && 'method' in one && one.method === 'recovery',
  )
  return isRecovery ? recovery : null
}

/** The address of the account whose password the opened reset link sets; null without a valid link. */
export async function readRecoveryEmail(): Promise<string | null> {
  const recovery = await openRecovery().catch(() => null)
  return (await recovery?.getSession())?.data.session?.user.email ?? null
}

/** Sets the password of the account that a reset link opened. Never throws. */
export async function resetPassword(newPassword: string): Promise<PasswordResult> {
  const check = validatePassword(newPassword)
  if (!check.valid) return { success: false, error: check.errors.join(', ') }
  const refusal = { success: false, error: 'Failed to reset password' }
  try {
    const recovery = await openRecovery()
    const updateResponse = await recovery?.updateUser({ password: newPassword })
    if (!updateResponse || updateResponse.error) return refusal
    // The account's other sessions have ended too. With no user stored, that isn't taken for an expiry.
    removeLocal('user', 'session')
    await backendClient.forgetSession()
    forgetLinkSession()
    return { success: true }
  } catch {
    return refusal
  }
}

/** Signs this browser in with the session of a mailed link, in place of whoever was. */
export async function signInByLink(link: LinkSession): Promise<void> {
  const { data, error } = await backendClient.auth.setSession(link)
  if (error || !data.user) throw error ?? new Error('Login failed')
  const user = await readUser(data.user.id)
  forgetOpenStore()
  removeLocal('all_stores_data')
  writeLocal('user', JSON.stringify(user))
  writeLocal('session', 'established')
}
