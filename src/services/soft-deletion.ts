import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { refreshCachesAfterSoftDelete } from '@/foundation/backend/edge-caches'
import { PRODUCTION_PARTITIONED_TABLES } from '@/foundation/backend/production'
import { DAY_MS } from '@/foundation/locale/durations'
import { serverNow } from '@/foundation/runtime/server-clock'
import { RESTORE_WINDOW_DAYS } from '@/ui/restore-window'

type Tables = Database['public']['Tables']
type Table = keyof Tables

/** The tables whose rows can be listed after their deletion. */
export type SoftDeletableTable = {
  [Name in Table]: Tables[Name]['Row'] extends { store_id: string; deleted_at: string | null } ? Name : never
}[Table]

/** A rejection is returned, not thrown: the caller words it for its own records. */
export interface SoftDeleteResult {
  ok: boolean
  reason?: string
  /** The unique key on which another row blocks a restore. */
  taken?: string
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

/**
 * The store's deleted rows that can still be restored, the latest first: whole, or the columns asked for, in the caller's
 * words for them. Older ones stay in their tables, where past sales and the books refer to them.
 */
export async function listDeletedRows<Name extends SoftDeletableTable, Listed = Tables[Name]['Row']>(
  table: Name,
  storeId: string,
  columns = '*',
): Promise<Listed[]> {
  await setStoreContext(storeId)
  const oldest = new Date(serverNow() - RESTORE_WINDOW_DAYS * DAY_MS)
  const deletedRows = backendClient
    .from(table)
    .select(columns)
    .match({
      store_id: storeId,
      ...(PRODUCTION_PARTITIONED_TABLES.has(table) && { environment: 'production' }),
    })
    .filter('deleted_at', 'gt', oldest.toISOString())
    .order('deleted_at', { ascending: false })
    .limit(DEFAULT_QUERY_CAP)
  const { data, error } = await deletedRows.overrideTypes<Listed[], { merge: false }>()
  if (error) throw new Error(error.message || 'Could not load deleted records')
  return data ?? []
}
