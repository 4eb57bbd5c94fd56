import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/

/** By their ids; a record that is gone, or has no name, isn't among them. */
export async function getRecordNames(ids: (string | null)[]): Promise<Map<string, string>> {
  const p_ids = [...new Set(ids.filter((id) => id !== null))].filter((id) => UUID.test(id))
  if (p_ids.length === 0) return new Map()
  const rows = unwrap(await backendClient.rpc('operator_record_names', { p_ids }))
  return new Map(rows.flatMap(({ id, name }) => (id && name ? [[id, name] as const] : [])))
}
