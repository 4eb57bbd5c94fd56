/*
 * Looks up one merchant ingestion source by its id within the given store. An id that belongs to
 * another store is answered with the same 404 as one that was deleted.
 */
import type { Database } from '../../../src/foundation/backend/database.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'

export type Source = Database['public']['Tables']['merchant_ingestion_sources']['Row']

export const DEFAULT_CATEGORY = 'General'

export async function requireSource({ database }: Backend, storeId: string, id: string): Promise<Source> {
  const [source] = await database.query<Source>(
    'select * from merchant_ingestion_sources where store_id = $1 and id = $2',
    [storeId, id],
  )
  if (!source) throw new HttpError('not_found', 'This source does not exist any more.', 404)
  return source
}
