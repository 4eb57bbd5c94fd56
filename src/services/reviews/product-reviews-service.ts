/*
 * Reads, moderates and deletes a store's product reviews, and wraps the reads as cached queries.
 * The methods wait for the store context before they touch the database, and those on the reviews
 * table also match the store. Lists for the whole store and single reviews get their product's
 * name and image from a second lookup; the list for one product goes without, since its product is
 * already known.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP } from '@/foundation/backend/backend-client'
import { inStore } from '@/foundation/backend/production'
import type { Row } from '@/foundation/backend/records'
import { requireStoreContext } from '@/foundation/backend/require-store-context'
import { unwrap } from '@/foundation/backend/unwrap'

export type ProductReview = Row<'product_reviews'>
export type ReviewStatus = ProductReview['status']
export type ListedReview = ProductReview & {
  product: { id: string; name: string; image: string | null } | null
}

export interface ReviewListOptions {
  status?: ReviewStatus | 'all'
  productId?: string
  rating?: number
  /** "newest" (the default), "oldest", "highest" or "lowest". */
  sort?: string
  limit?: number
}

const reviews = () => backendClient.from('product_reviews')

/** As many ids as fit into a request's address. */
const IDS_PER_REQUEST = 100

/**
 * Reviews without a product id are left out of the lookup, and each id is asked for once. 250 ids
 * make three requests, of 100, 100 and 50, one after the other; no ids make none.
 */
async function attachProducts(storeId: string, rows: ProductReview[]): Promise<ListedReview[]> {
  const ids = [...new Set(rows.flatMap(({ product_id }) => product_id ?? []))]
  const products = new Map<string | null, ListedReview['product']>()
  for (let from = 0; from < ids.length; from += IDS_PER_REQUEST) {
    const { data, error } = await backendClient
      .from('inventory_view')
      .select('product_id, name, primary_media_url, image')
      .eq('store_id', storeId)
      .in('product_id', ids.slice(from, from + IDS_PER_REQUEST))
    // A failed batch does not fail the list: its reviews are returned with `product` null, as are
    // those whose product is not found.
    if (error) console.warn('Failed to fetch product details for reviews:', error)
    for (const { product_id, name, primary_media_url, image } of data ?? []) {
      products.set(product_id, { id: product_id, name, image: primary_media_url || image || null })
    }
  }
  return rows.map((review) => ({ ...review, product: products.get(review.product_id) ?? null }))
}

/**
 * The filters are called for their effect on `query`, as the builder changes itself and returns
 * itself. Empty values and 'all' add no filter, and neither does a rating of 0.
 */
async function readReviews(storeId: string, { status, productId, rating, sort, limit }: ReviewListOptions) {
  await requireStoreContext(storeId)
  const query = reviews().select('*').match(inStore(storeId))
  if (status && status !== 'all') query.eq('status', status)
  if (productId) query.eq('product_id', productId)
  if (rating) query.eq('rating', rating)
  // Must come before the order by date, since the first order given ranks highest. Reviews of
  // equal rating then follow newest first.
  if (sort === 'highest' || sort === 'lowest') query.order('rating', { ascending: sort === 'lowest' })
  return unwrap(
    await query.order('created_at', { ascending: sort === 'oldest' }).limit(limit ?? DEFAULT_QUERY_CAP),
  )
}

function requireProductId(productId: string): void {
  if (!productId) throw new Error('Product ID is required')
}

export const ProductReviewsService = {
  list: async (storeId: string, options: ReviewListOptions = {}) =>
    attachProducts(storeId, await readReviews(storeId, options)),

  async getStats(storeId: string) {
    await requireStoreContext(storeId)
    return unwrap(await backendClient.rpc('get_review_stats', { p_store_id: storeId }).single())
  },

  // An unknown id gives an empty list and so null, where `.single()` would give an error.
  async getById(storeId: string, id: string): Promise<ListedReview | null> {
    await requireStoreContext(storeId)
    const rows = unwrap(
      await reviews()
        .select('*')
        .match({ id, ...inStore(storeId) }),
    )
    return (await attachProducts(storeId, rows))[0] ?? null
  },

  async moderate(storeId: string, id: string, status: ReviewStatus, reason?: string) {
    await requireStoreContext(storeId)
    // A reason is kept only with a rejection. Any other status writes null, which clears the
    // reason of an earlier rejection.
    const changes = { status, rejection_reason: (status === 'rejected' && reason) || null }
    // `.single()` turns an id that matches no review of this store into an error instead of a
    // silent success.
    return unwrap(
      await reviews()
        .update(changes)
        .match({ id, ...inStore(storeId) })
        .select()
        .single(),
    )
  },

  async delete(storeId: string, id: string): Promise<void> {
    await requireStoreContext(storeId)
    unwrap(
      await reviews()
        .delete()
        .match({ id, ...inStore(storeId) }),
    )
  },

  // An empty id is refused here, because `readReviews` would drop the filter and return the
  // reviews of the whole store. No status is passed, so reviews of every status are included.
  async listForProduct(storeId: string, productId: string) {
    requireProductId(productId)
    return readReviews(storeId, { productId })
  },

  // A product without a summary row gives null, not an error.
  async getProductSummary(storeId: string, productId: string) {
    await requireStoreContext(storeId)
    requireProductId(productId)
    return unwrap(
      await backendClient
        .from('product_reviews_summary')
        .select('*')
        .match({ product_id: productId, ...inStore(storeId) })
        .maybeSingle(),
    )
  },
}

/**
 * The three keys start with the store's id and 'reviews', so invalidating that prefix after a
 * change reaches the lists, the stats and the product's reviews together.
 */
export const reviewsQuery = (storeId: string, options: ReviewListOptions) =>
  queryOptions({
    queryKey: [storeId, 'reviews', 'list', options],
    queryFn: () => ProductReviewsService.list(storeId, options),
  })

export const reviewStatsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'reviews', 'stats'],
    queryFn: () => ProductReviewsService.getStats(storeId),
  })

export const productReviewsQuery = (storeId: string, productId: string) =>
  queryOptions({
    queryKey: [storeId, 'reviews', 'product', productId],
    // Rows and summary are cached as one entry, and if either request fails the query fails.
    queryFn: async () => {
      const [rows, summary] = await Promise.all([
        ProductReviewsService.listForProduct(storeId, productId),
        ProductReviewsService.getProductSummary(storeId, productId),
      ])
      return { rows, summary }
    },
  })
