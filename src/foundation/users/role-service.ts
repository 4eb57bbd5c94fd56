import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { mergedSelection } from '@/foundation/backend/merged-selection'
import type { NewRow, Role, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

/** A store's own roles and those offered to every store; without a store the latter alone. */
export async function getRoles(storeId?: string | null): Promise<Role[]> {
  await setStoreContext(storeId)
  const roles = backendClient.from('roles').select('*')
  const offeredRoles = storeId
    ? roles.or(`store_id.eq.${storeId},store_id.is.null`)
    : roles.is('store_id', null)
  return unwrap(await offeredRoles.order('id').limit(DEFAULT_QUERY_CAP))
}

/** How the roles of all stores that the person works in are called, and those offered to every store. */
export async function getRoleLabels(): Promise<Pick<Role, 'store_id' | 'name' | 'label'>[]> {
  const roles = backendClient.from('roles').select('store_id, name, label')
  return unwrap(await roles.setHeader('x-store-context', '').limit(DEFAULT_QUERY_CAP))
}

export async function createRole(row: NewRow<'roles'>): Promise<Role> {
  return unwrap(await backendClient.from('roles').insert(row).select().single())
}

export async function updateRole(id: string, changes: RowChanges<'roles'>): Promise<Role> {
  return unwrap(await backendClient.from('roles').update(changes).eq('id', id).select().single())
}

/** Adds and takes away what differs between the lists, so that a change made in another window since stays. */
export async function changeRolePermissions(id: string, before: string[], after: string[]): Promise<Role> {
  const { permissions } = unwrap(
    await backendClient.from('roles').select('permissions').eq('id', id).single(),
  )
  return updateRole(id, { permissions: mergedSelection(permissions ?? [], before, after) })
}

export async function deleteRole(id: string): Promise<true> {
  const data = unwrap(await backendClient.from('roles').delete().eq('id', id).select('id'))
  if (data.length === 0) throw new Error('Failed to delete role')
  return true
}
