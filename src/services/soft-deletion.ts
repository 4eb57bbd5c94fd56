import { backendClient, setStoreContext } from '@/foundation/backend-client'
import type { Database } from '@/foundation/database'
import { refreshCachesAfterSoftDelete } from '@/foundation/edge-caches'

type Table = keyof Database['public']['Tables']

/** A refusal is an answer, not an error: the caller knows what to say of its own records. */
export interface SoftDeleteResult {
  ok: boolean
  reason?: string
}

async function change(
  procedure: 'soft_delete_row' | 'restore_row',
  failure: string,
  table: Table,
  id: string,
  storeId: string,
): Promise<SoftDeleteResult> {
  await setStoreContext(storeId)
  const { data, error } = await backendClient.rpc(procedure, {
    p_table: table,
    p_store_id: storeId,
    p_id: id,
  })
  if (error) throw new Error(error.message || failure)
  if (data?.ok) await refreshCachesAfterSoftDelete(table, storeId)
  return data ?? { ok: false, reason: 'no_response' }
}

export function softDeleteRow(table: Table, id: string, storeId: string): Promise<SoftDeleteResult> {
  return change('soft_delete_row', 'Could not delete this record', table, id, storeId)
}

export function restoreRow(table: Table, id: string, storeId: string): Promise<SoftDeleteResult> {
  return change('restore_row', 'Could not restore this record', table, id, storeId)
}
