import { setStoreContext } from '@/foundation/backend/backend-client'
import { type CatalogResource, requestCatalogCache } from '@/foundation/backend/edge-caches'
import type { Row } from '@/foundation/backend/records'

interface CatalogRows {
  categories: Row<'categories'>
  subcategories: Row<'subcategories'>
  products: Row<'inventory_view'>
}

interface Batch {
  length: number
  /** Each column's values, or the one value that all rows have, or the name of a column that it equals. */
  columns: Record<string, unknown[] | string>
}

function rowsOf<Item>({ length, columns }: Batch): Item[] {
  // Copies of one object share its shape; filled from empty, rows this wide would become slow hash tables.
  const rows = Array.from({ length }, (): Record<string, unknown> => ({ ...columns }))
  for (const [name, column] of Object.entries(columns)) {
    const values = (typeof column === 'string' ? columns[column] : column) ?? []
    rows.forEach((row, at) => {
      row[name] = values[values.length === 1 ? 0 : at]
    })
  }
  return rows as Item[]
}

/**
 * A store's rows of one resource from the catalogue cache: the fast way for screens that only list them. Products come
 * faster still with only the columns that a screen needs.
 */
export async function readCatalog<
  Resource extends keyof CatalogRows,
  Column extends keyof CatalogRows[Resource] & string = keyof CatalogRows[Resource] & string,
>(
  resource: Resource,
  storeId: string,
  columns?: Resource extends 'products' ? readonly Column[] : undefined,
): Promise<Pick<CatalogRows[Resource], Column>[]> {
  await setStoreContext(storeId)
  const layout = resource === 'products' ? 'columns' : undefined
  const response = await requestCatalogCache({ storeId, resource, mode: 'get', layout, columns })
  if (!response.ok) {
    const reason = await response.text()
    console.error(`Error fetching ${resource} via catalog-cache:`, reason)
    throw new Error(reason)
  }
  type Item = Pick<CatalogRows[Resource], Column>
  const answer: { data?: Item[] | null; batches?: Batch[] } = await response.json()
  return answer.batches?.flatMap(rowsOf<Item>) ?? answer.data ?? []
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
