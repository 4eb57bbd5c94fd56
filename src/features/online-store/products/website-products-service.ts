import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { isUnanswered } from '@/foundation/backend/backend-errors'
import { writeInBatches } from '@/foundation/backend/in-batches'
import type { PageRequest } from '@/foundation/backend/page-request'
import { unwrap } from '@/foundation/backend/unwrap'
import { OnlineProductService } from '@/services/products/online-products'
import { refreshCatalogProductsNow } from '@/services/products/product-catalog'
import { mergedTags } from '@/services/products/product-service'
import { inSizeOrder } from '@/services/products/size-order'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { type RowState, toWebsiteProductRow, type WebsiteProductRow } from './website-product-rows'

export type WebsiteFilters = Record<'search' | 'category' | 'website' | 'stock', string>

/** The queries that a change of a product's online settings outdates. */
export const WEBSITE_PRODUCT_KEYS = [['website-products'], ['product-collections'], ['products']]

/** Small enough that no other request waits long behind one. */
const BATCH_SIZE = 100

export const websiteProductsQuery = (storeId: string, { filters, from, to }: PageRequest<WebsiteFilters>) =>
  queryOptions({
    queryKey: [storeId, 'website-products', filters, from],
    staleTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      const { rows, total } = unwrap(
        await backendClient.rpc('list_website_products', {
          p_store_id: storeId,
          p_filters: filters,
          p_offset: from,
          p_limit: to - from + 1,
        }),
      )
      return { rows: inSizeOrder(rows).map(toWebsiteProductRow), total }
    },
  })

export const websiteCountsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'website-products', 'counts'],
    staleTime: 0,
    queryFn: async () => {
      await setStoreContext(storeId)
      return unwrap(await backendClient.rpc('count_website_products', { p_store_id: storeId }))
    },
  })

export async function getMatchingRows(storeId: string, filters: WebsiteFilters): Promise<RowState[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('list_website_product_states', { p_store_id: storeId, p_filters: filters }),
  )
}

/** The sizes of a product with their own prices; none if all cost the same. */
export async function getDifferentPrices(storeId: string, productId: string) {
  await setStoreContext(storeId)
  const sizes = unwrap(
    await backendClient
      .from('inventory_view')
      .select('product_id, variant_id, variant_name, sku, price')
      .eq('store_id', storeId)
      .eq('product_id', productId),
  )
  return sizes.some(({ price }) => price !== sizes[0]?.price) ? inSizeOrder(sizes) : []
}

async function getOwnDetails(storeId: string, productId: string) {
  await setStoreContext(storeId)
  const products = backendClient.from('products').select('online_price, online_description, seo_description')
  return unwrap(await products.match({ id: productId, store_id: storeId }).maybeSingle())
}

export interface ProductChange {
  productId: string
  fields: Parameters<typeof OnlineProductService.update>[2]
  /** With new tags, texts or a new price: those that the form opened with. */
  seen?: Pick<WebsiteProductRow, 'tags' | 'onlinePrice' | 'webDescription' | 'seoDescription'>
}

export async function updateWebsiteProduct(storeId: string, { productId, fields, seen }: ProductChange) {
  const { tags, online_price, online_sale_price, online_description, seo_description, ...rest } = fields
  const shown = {
    online_price: seen?.onlinePrice,
    online_description: seen?.webDescription,
    seo_description: seen?.seoDescription,
  }
  const readAgain = async () => {
    const stored = await getOwnDetails(storeId, productId)
    return {
      online_price: stored?.online_price ?? 0,
      // Without its own, the form shows the product's description, which a text typed here doesn't replace.
      online_description: stored?.online_description || shown.online_description,
      seo_description: stored?.seo_description || shown.seo_description,
    }
  }
  const edits = await mergedEdits({ online_price, online_description, seo_description }, shown, readAgain)
  const keepsTheirPrice = online_price !== shown.online_price && !('online_price' in edits)
  const changes = {
    ...rest,
    ...(tags && { tags: await mergedTags(storeId, productId, seen?.tags ?? [], tags) }),
    ...edits,
    // The sale ends also where the base price is typed back, which changes no online price.
    ...(!keepsTheirPrice && { online_sale_price }),
  }
  const product = await OnlineProductService.update(productId, storeId, changes)
  // Row-level security skips the row without an error.
  if (!product) throw new Error('This product no longer exists, or your role may not change it.')
  return product
}

export interface BulkChange {
  rows: RowState[]
  online?: boolean
  featured?: boolean
}

/** Counts the rows that changed and those that didn't; a failure doesn't stop the rest. */
export async function updateWebsiteProducts(storeId: string, { rows, online, featured }: BulkChange) {
  const ids = [...new Set(rows.map((row) => row.productId))]
  const changedIds = new Set<string>()
  await writeInBatches(
    ids,
    (start) => ids.slice(start, start + BATCH_SIZE),
    async (p_product_ids) => {
      await setStoreContext(storeId)
      const change = { p_store_id: storeId, p_product_ids, p_online: online, p_featured: featured }
      for (const id of unwrap(await backendClient.rpc('set_website_products', change))) changedIds.add(id)
    },
    (error) => {
      // They may have been changed all the same.
      if (isUnanswered(error)) throw error
    },
  )
  if (changedIds.size > 0) await refreshCatalogProductsNow(storeId)
  const updatedCount = rows.filter((row) => changedIds.has(row.productId)).length
  return { updated: updatedCount, failed: rows.length - updatedCount }
}
