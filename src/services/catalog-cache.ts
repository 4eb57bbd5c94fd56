import { setStoreContext } from '@/foundation/backend/backend-client'
import { type CatalogResource, requestCatalogCache } from '@/foundation/backend/edge-caches'
import type { Row } from '@/foundation/backend/records'

interface CatalogRows {
  categories: Row<'categories'>
  subcategories: Row<'subcategories'>
  products: Row<'inventory_view'>
}

/** A store's rows of one resource from the catalogue cache: the fast way for screens that only list them. */
export async function readCatalog<Resource extends keyof CatalogRows>(
  resource: Resource,
  storeId: string,
): Promise<CatalogRows[Resource][]> {
  await setStoreContext(storeId)
  const response = await requestCatalogCache({ storeId, resource, mode: 'get' })
  if (!response.ok) {
    const reason = await response.text()
    console.error(`Error fetching ${resource} via catalog-cache:`, reason)
    throw new Error(reason)
  }
  const answer: { data?: CatalogRows[Resource][] | null } = await response.json()
  return answer.data ?? []
}

/** Has the cache read resources again after a write. Never throws: the write itself has succeeded. */
export async function refreshCatalog(
  resources: CatalogResource[],
  storeId: string,
  kind: 'category' | 'subcategory' | 'product',
  signal?: AbortSignal,
): Promise<void> {
  try {
    await setStoreContext(storeId)
    await Promise.all(
      resources.map((resource) => requestCatalogCache({ storeId, resource, mode: 'refresh' }, { signal })),
    )
  } catch (error) {
    console.error(`Error refreshing ${kind} catalog cache:`, error)
  }
}
