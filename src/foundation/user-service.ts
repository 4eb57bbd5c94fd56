import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend-client'
import type { Role } from '@/foundation/records'

/** A store's own roles and those offered to every store; without a store the latter alone. */
export async function getRoles(storeId?: string | null): Promise<Role[]> {
  await setStoreContext(storeId)
  const roles = backendClient.from('roles').select('*')
  const offered = storeId ? roles.or(`store_id.eq.${storeId},store_id.is.null`) : roles.is('store_id', null)
  const { data, error } = await offered.order('id').limit(DEFAULT_QUERY_CAP)
  if (error) throw error
  return data
}
