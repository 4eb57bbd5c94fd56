import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'

export type CatalogResource =
  | 'categories'
  | 'subcategories'
  | 'products'
  | 'products_online'
  | 'specifications'
  | 'currencies'
  | 'default_currency'

export interface CatalogCacheRequest {
  storeId?: string
  resource: CatalogResource
  /** "get" answers {data: rows}; "refresh" rebuilds the resource from the backend. */
  mode: 'get' | 'refresh'
  /** Lets "get" answer {batches} instead, which hold the rows by column and are much smaller. */
  layout?: 'columns'
  /** The columns that {batches} are to hold, instead of all. */
  columns?: readonly string[]
}

interface Abortable {
  signal?: AbortSignal
}

const TOKEN_LOOKS = 6
const TOKEN_PAUSE_MS = 150
const SOFT_DELETE_TIMEOUT_MS = 8000

/** The catalogue resources that a table feeds. */
export const CATALOG_RESOURCES_BY_TABLE: Record<string, CatalogResource[]> = {
  products: ['products', 'products_online'],
  product_variants: ['products', 'products_online'],
  subcategories: ['subcategories'],
  specification_templates: ['specifications'],
}

/** The tables whose rows the store-information cache holds. */
export const STORE_INFO_REFRESH_TABLES = new Set([
  'promotions',
  'gift_cards',
  'product_collections',
  'cms_posts',
  'cms_lookbooks',
  'pricing_rules',
])

/** A page that has just opened finds its session a moment later. */
async function accessToken(): Promise<string | undefined> {
  for (let look = 0; ; look++) {
    const { data } = await backendClient.auth.getSession()
    if (data.session || look === TOKEN_LOOKS) return data.session?.access_token
    await new Promise((resolve) => setTimeout(resolve, TOKEN_PAUSE_MS))
  }
}

const post = (url: string, body: object, headers: Record<string, string> = {}, signal?: AbortSignal) =>
  fetchFromServer(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...headers },
    body: JSON.stringify(body),
    signal,
  })

/** Reads or refreshes one resource of a store's catalogue; the response is passed through, failures included. */
export async function requestCatalogCache(
  body: CatalogCacheRequest,
  { signal }: Abortable = {},
): Promise<Response> {
  const token = await accessToken()
  if (!token) throw new Error('catalog-cache requires an active merchant session')
  const headers = { 'x-auth-token': token, ...(body.storeId && { 'x-store-id': body.storeId }) }
  return post(settings.catalogCacheUrl, body, headers, signal)
}

/** Refreshes the marketplace's combined catalogue. */
export async function refreshDeploymentCatalogCache({ signal }: Abortable = {}): Promise<Response> {
  const token = await accessToken()
  if (!token) throw new Error('catalog-cache requires an active session')
  const url = `${settings.catalogCacheUrl}?scope=deployment`
  return post(url, { scope: 'deployment' }, { 'x-auth-token': token }, signal)
}

/** Called after a write to what the cache holds. Never throws: the write itself has succeeded. */
export async function refreshStoreInfoCache(storeId: string): Promise<void> {
  try {
    await setStoreContext(storeId)
    await post(`${settings.storeInfoCacheUrl}/v1/store/info/cache/refresh`, { storeId })
  } catch (error) {
    console.error('Error refreshing store-info cache:', error)
  }
}

export async function refreshSpecificationsCache(storeId: string): Promise<void> {
  try {
    await setStoreContext(storeId)
    await requestCatalogCache({ storeId, resource: 'specifications', mode: 'refresh' })
  } catch (error) {
    console.error('Error refreshing specifications cache:', error)
  }
}

/** Called after every change of a store's pricing rules. Never throws. */
export async function refreshPricingCache(storeId: string): Promise<void> {
  try {
    await setStoreContext(storeId)
    await post(`${settings.pricingCacheUrl}/internal/refresh-rules`, { store_id: storeId })
  } catch (error) {
    console.error('Error refreshing pricing cache:', error)
  }
}

/** Refreshes the caches that hold a deleted or restored row. Never throws. */
export async function refreshCachesAfterSoftDelete(table: string, storeId: string): Promise<void> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), SOFT_DELETE_TIMEOUT_MS)
  const catalogue = (CATALOG_RESOURCES_BY_TABLE[table] ?? []).map((resource) =>
    requestCatalogCache({ storeId, resource, mode: 'refresh' }, { signal: abort.signal }),
  )
  const storeInfo = STORE_INFO_REFRESH_TABLES.has(table) ? [refreshStoreInfoCache(storeId)] : []
  await Promise.allSettled([...catalogue, ...storeInfo])
  clearTimeout(timer)
}
