/*
 * Opens a store for the owner of an account and answers in the same form as a login. The account
 * is entered first, since creating the store needs the user's id. The new store then gets its time
 * zone and default data, and the user is read only after that, so that the result reflects the
 * finished store. A refusal or failure along the way comes back as a failed login with a message.
 */
import {
  type Credentials,
  endSession,
  failedLogin,
  type LoginResult,
  loginWithPassword,
  readUser,
} from '@/foundation/auth/auth-service'
import { backendClient } from '@/foundation/backend/backend-client'
import { generateStoreCode } from '@/foundation/store/store-code-service'
import { forgetUserStores } from '@/foundation/store/store-service'
import type { AuthUser } from '@/foundation/users/auth-user'

export interface RegistrationData extends Credentials {
  name: string
  /** "owner" opens a new business. */
  role: string
  store_name?: string
  /**
   * When it is empty, a code is generated from the store's name.
   */
  store_code?: string
  business_type?: string
  b2b_enabled?: boolean
  /**
   * Sent only if `b2b_enabled` is true, and then "wholesaler" stands in for an empty value.
   */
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

/**
 * A role without an entry gets the two basic permissions: "cashier" yields its three, an unlisted
 * "driver" yields `process_sales` and `view_inventory`.
 */
export function getDefaultPermissionsForRole(role: string): string[] {
  return PERMISSIONS_BY_ROLE[role] ?? ['process_sales', 'view_inventory']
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

/**
 * Fills the new store with defaults. The store exists by now, so problems are logged and
 * registration goes on. `setup_complete` is set only when the call reported no error.
 */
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
  // The zone comes from the device on which the owner registers.
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions()
  const { error } = await backendClient.from('stores').update({ timezone: timeZone }).eq('id', storeId)
  if (error) console.error("Setting the store's time zone failed (non-fatal):", error)
}

/**
 * Creates the store and returns its id. Optional texts go through `||`, so an empty form field
 * counts as missing and is sent as null or as its default.
 */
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
  // Only a refused creation ends the registration here. Errors that the steps below get back from
  // the backend are logged, because the store is already there.
  if (error || !store) throw new Error(error?.message || 'Failed to create store')
  await adoptTimeZone(store.id)
  forgetUserStores()
  await provisionStore(store.id, userId, data)
  return store.id
}

const signedInId = async () => (await backendClient.auth.getSession()).data.session?.user.id

/**
 * Builds the result around the new store: it becomes the default if it is among the user's stores,
 * else the default is null.
 */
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

  // Remembered so that a failure can tell whether this attempt changed who is signed in.
  const before = await signedInId()
  let storeId: string
  try {
    const userId = await enterAccount(data)
    storeId = await openStore(userId, data)
    // `loginWithPassword` refuses an empty password, so here the present session is kept and the
    // user is read directly. The `await` inside the `try` lets a failed read end in the `catch`.
    if (!data.password) return resultOf(await readUser(userId), storeId)
  } catch (failure) {
    // Ends only a session that this attempt started. If nobody was signed in and creating the
    // store fails after the sign-in, the ids differ and the session ends; an owner who was signed
    // in before stays so.
    if ((await signedInId()) !== before) await endSession()
    return failedLogin(failure, 'Registration failed')
  }
  const result = await loginWithPassword(data)
  // A login picks the first store with the role of owner as the default, which may be an older
  // one, so the result is rebuilt around the new store. A failed login is returned as it is.
  return result.user ? resultOf(result.user, storeId) : result
}
