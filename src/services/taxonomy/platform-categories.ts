/*
 * Lists the active categories of the master store by name. The request names that store in its own
 * context header, so the context of the open store is neither needed nor changed.
 */
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { MASTER_STORE_ID } from '@/foundation/store/store-service'

/** The platform's own categories, whichever store is open. */
export async function listActiveCategories(): Promise<{ id: string; name: string }[]> {
  const response = await backendClient
    .from('categories')
    .select('id, name')
    .eq('store_id', MASTER_STORE_ID)
    .eq('active', true)
    .order('name')
    .limit(DEFAULT_QUERY_CAP)
    .setHeader('x-store-context', MASTER_STORE_ID)
  return unwrap(response, 'Error fetching categories:')
}
