/*
 * Reads products for the content editors from the inventory view and adds each one's link in the
 * store. getProducts looks up known ids and gives one entry per product, while searchProducts
 * gives every matching variant. Both set the store context before querying, and both reach the UI
 * through a query that runs them via withLinks.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { searchFilter } from '@/foundation/backend/search-filter'
import { unwrap } from '@/foundation/backend/unwrap'
import { getCmsSettings } from './content-service'
import { buildProductUrl, productLinkSlug } from './product-links'

/** One variant, under its product's id and name. */
export interface PickerProduct {
  /**
   * The product's id, not the variant's, so several entries of one search can share it.
   */
  id: string
  product_name: string
  sku: string
  price: number
  image_url: string | null
  stock: number
}

/**
 * Must list the same columns as the CatalogueRow type below, which productOf relies on.
 */
const COLUMNS = 'product_id, name, sku, selling_price, image, stock'
type CatalogueRow = Pick<
  Row<'inventory_view'>,
  'product_id' | 'name' | 'sku' | 'selling_price' | 'image' | 'stock'
>

const productOf = (row: CatalogueRow): PickerProduct => ({
  id: row.product_id,
  product_name: row.name,
  sku: row.sku,
  price: row.selling_price,
  image_url: row.image,
  stock: row.stock,
})

/** The products that the catalogue still holds, each as its default variant. */
export async function getProducts(storeId: string, ids: string[]): Promise<PickerProduct[]> {
  if (ids.length === 0) return []
  await setStoreContext(storeId)
  const rows = backendClient
    .from('inventory_view')
    .select(COLUMNS)
    .eq('store_id', storeId)
    .in('product_id', ids)
  // Ascending order puts false before true, so a product's default variant comes last. The Map
  // keeps the last row for each id: of B2 and the default A1, A1 remains. Without a default, the
  // highest sku wins.
  const variants = unwrap(await rows.order('is_default').order('sku'), 'Failed to fetch products:')
  return [...new Map(variants.map((row) => [row.product_id, productOf(row)])).values()]
}

async function withLinks(storeId: string, reading: Promise<PickerProduct[]>) {
  // The product read was already started by the caller, so it runs alongside the settings read.
  const [settings, products] = await Promise.all([getCmsSettings(storeId), reading])
  return products.map((product) => ({
    ...product,
    url: buildProductUrl(settings, productLinkSlug(product.product_name, product.id)),
  }))
}
export type LinkedProduct = Awaited<ReturnType<typeof withLinks>>[number]

/**
 * The ids are part of the key in their given order, so the same ids in another order are cached
 * apart. With no ids the query stays idle.
 */
export const linkedProductsQuery = (storeId: string, ids: string[]) =>
  queryOptions({
    queryKey: [storeId, 'cms', 'products', ids],
    staleTime: 0,
    enabled: ids.length > 0,
    queryFn: () => withLinks(storeId, getProducts(storeId, ids)),
  })

/**
 * Unlike getProducts, it leaves out inactive variants. At most 50 rows come back, counted in
 * variants, not products.
 */
async function searchProducts(storeId: string, search: string): Promise<PickerProduct[]> {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('inventory_view')
    .select(COLUMNS)
    .match({ store_id: storeId, is_active: true })
    .or(searchFilter(['name', 'sku'], search))
    .order('name')
    .limit(50)
  return unwrap(await rows, 'Failed to fetch products:').map(productOf)
}

export const pickerProductsQuery = (storeId: string, search: string) =>
  queryOptions({
    queryKey: [storeId, 'cms', 'product-search', search],
    staleTime: 0,
    queryFn: () => withLinks(storeId, searchProducts(storeId, search)),
  })
