import { PostgrestError } from '@supabase/postgrest-js'
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Store } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import type { AuthUser } from '@/foundation/users/auth-user'

export const MASTER_STORE_ID = '00000000-0000-0000-0000-000000000001'

export function isMasterStore(id: string): boolean {
  return id === MASTER_STORE_ID
}

/** Why an operator closed the store. Only its owner learns it. */
export const closureReasonQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'closure-reason'],
    queryFn: async () =>
      unwrap(
        await backendClient.rpc('store_closure_reason', { p_store_id: storeId }),
        'Error reading why a store is closed:',
      ),
  })

type StoreSeeker = Pick<AuthUser, 'id'> & Partial<Pick<AuthUser, 'email' | 'vendor_id' | 'store_id'>>

const USER_TTL_MS = 5000
const STORES_TTL_MS = 30_000

let lastUser: { user: StoreSeeker | null; at: number } | null = null
let lastStores: { key: string; stores: Store[]; at: number } | null = null

/** Another person may sign in on the same till within seconds. */
export function forgetUserStores(): void {
  lastUser = null
  lastStores = null
}

async function signedInUser(): Promise<StoreSeeker | null> {
  if (lastUser && Date.now() - lastUser.at < USER_TTL_MS) return lastUser.user
  const { data, error } = await backendClient.auth.getUser()
  const user = error ? null : data.user
  lastUser = { user, at: Date.now() }
  return user
}

const readOwnedStores = (userId: string) =>
  backendClient
    .from('stores')
    .select('*')
    .eq('owner_id', userId)
    .order('created_at', { ascending: false })
    .limit(DEFAULT_QUERY_CAP)

/** Read from the user's row: they may have been removed from the home store that this browser remembers. */
async function readHomeStore(userId: string) {
  const answer = await backendClient
    .from('users')
    .select('home:stores!users_store_id_fkey(*)')
    .eq('id', userId)
  return answer.error ? answer : { data: answer.data.flatMap(({ home }) => home ?? []), error: null }
}

async function readStores(user: StoreSeeker): Promise<Store[]> {
  const memberships = await backendClient
    .from('user_stores')
    .select('store_id, role, is_primary, is_active, stores(*)')
    .eq('user_id', user.id)
    .eq('is_active', true)
  if (memberships.data?.length) {
    return memberships.data.flatMap(({ stores }) => (stores?.is_active ? [stores] : []))
  }
  if (!user.vendor_id && !user.store_id) {
    // A failed read doesn't mean that the user has no stores.
    if (memberships.error) throw new PostgrestError(memberships.error)
    return []
  }

  const { data, error } = await (user.vendor_id ? readOwnedStores(user.id) : readHomeStore(user.id))
  if (error) {
    console.error('Error fetching user stores:', error)
    throw new PostgrestError(error)
  }
  return data
}

/** The stores that a person works in; without a person, those of whoever is signed in. */
export async function getCurrentUserStores(user?: StoreSeeker): Promise<Store[]> {
  if (user && lastStores?.key === (user.email || user.id) && Date.now() - lastStores.at < STORES_TTL_MS) {
    return lastStores.stores
  }
  const seeker = user ?? (await signedInUser())
  if (!seeker) return []
  const stores = (await readStores(seeker)).filter(({ id }) => !isMasterStore(id))
  lastStores = { key: seeker.email || seeker.id, stores, at: Date.now() }
  return stores
}

export interface StoreBranding {
  logoUrl: string | null
  themeColor: string | null
  logoNote: string | null
}

/** A store's logo for a placement and its theme colour; what can't be read counts as missing. */
export async function getStoreBranding(storeId: string, placement = 'primary'): Promise<StoreBranding> {
  await setStoreContext(storeId)
  const [logo, settings] = await Promise.all([
    backendClient.rpc('resolve_store_logo', { p_store_id: storeId, p_placement: placement }),
    backendClient.from('store_settings').select('theme_color').eq('store_id', storeId).maybeSingle(),
  ])
  return {
    logoUrl: logo.data?.url ?? null,
    themeColor: settings.data?.theme_color ?? null,
    logoNote: logo.data?.usage_note ?? null,
  }
}
