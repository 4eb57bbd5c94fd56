import { PostgrestError } from '@supabase/postgrest-js'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, Role, RowChanges } from '@/foundation/backend/records'

/** A store's own roles and those offered to every store; without a store the latter alone. */
export async function getRoles(storeId?: string | null): Promise<Role[]> {
  await setStoreContext(storeId)
  const roles = backendClient.from('roles').select('*')
  const offered = storeId ? roles.or(`store_id.eq.${storeId},store_id.is.null`) : roles.is('store_id', null)
  const { data, error } = await offered.order('id').limit(DEFAULT_QUERY_CAP)
  if (error) throw new PostgrestError(error)
  return data
}

export async function createRole(row: NewRow<'roles'>): Promise<Role> {
  const { data, error } = await backendClient.from('roles').insert(row).select().single()
  if (error) throw new PostgrestError(error)
  return data
}

export async function updateRole(id: string, changes: RowChanges<'roles'>): Promise<Role> {
  const { data, error } = await backendClient.from('roles').update(changes).eq('id', id).select().single()
  if (error) throw new PostgrestError(error)
  return data
}

export async function deleteRole(id: string): Promise<true> {
  const { data, error } = await backendClient.from('roles').delete().eq('id', id).select('id')
  if (error) throw new PostgrestError(error)
  if (data.length === 0) throw new Error('Failed to delete role')
  return true
}
