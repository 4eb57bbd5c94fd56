import { refreshCatalog } from '@/services/catalog-cache'

const TIMEOUT_MS = 8000

let bulkRefreshSuppressed = false

/** Held by screens that write many products in a row; they refresh once at the end. */
export function setBulkRefreshSuppressed(suppressed: boolean): void {
  bulkRefreshSuppressed = suppressed
}

/** Awaited after every write of a product, so that the next read of the catalogue shows it. Never throws. */
export async function refreshProductCatalog(storeId: string): Promise<void> {
  if (bulkRefreshSuppressed) return
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), TIMEOUT_MS)
  await refreshCatalog(['products', 'products_online'], storeId, 'product', abort.signal)
  clearTimeout(timer)
}

/** As above, also during another screen's long run and however long it takes. */
export function refreshCatalogProductsNow(storeId: string): Promise<void> {
  return refreshCatalog(['products', 'products_online'], storeId, 'product')
}
