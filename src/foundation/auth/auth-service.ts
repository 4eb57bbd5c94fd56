import { type AuthError, isAuthRetryableFetchError, type Session } from '@supabase/auth-js'
import { backendClient } from '@/foundation/backend/backend-client'
import { getErrorMessage, isNetworkError } from '@/foundation/backend/backend-errors'
import type { Store } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { forgetOpenStore } from '@/foundation/store/open-store'
import type { AuthUser, StoreMembership } from '@/foundation/users/auth-user'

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

export const DEACTIVATED = 'This account has been deactivated. Ask your manager.'

export const failedLogin = (error: unknown, fallback: string): LoginResult => ({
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
export async function endSession(before?: () => Promise<void>): Promise<void> {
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
  if (isNetworkError(error)) return 'The server cannot be reached. Check your connection and try again.'
  const isExplained = error?.status === 429 || isAuthRetryableFetchError(error)
  return (isExplained && error?.message) || 'Invalid email or password'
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

/** Ends the session at the backend if it answers in time, and on this device in any case. */
export async function signOutSession(): Promise<void> {
  await endSession(async () => {
    await backendClient.rpc('close_operator_sessions', { p_user_id: null })
  })
  forgetOpenStore()
}
