/*
 * Reads products, facets, reviews and figures through the backend's `storefront_` functions, and
 * wraps the reads as queries for components. Lists go through `getAllProducts` with one filter
 * object; single products and lists of ids go through `readListings`. Reads by product id or slug
 * for one product also pass `withOwnHold`, which corrects the stock for this browser's own pending
 * checkout. The query makers at the end share a key prefix and a stale time, so one prefix reaches
 * all their cached answers.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { inSizeOrder } from '@/services/products/size-order'
import { getCurrentOffers } from '../account/guest-list'
import { pendingCheckoutKey } from '../checkout/checkout-key'
import type { MarketplaceProductViewRow } from './product-row'

/**
 * The product list counts its offsets in this and sends no `limit`, so it has to equal the number
 * of rows that the backend returns by default.
 */
export const PRODUCTS_PER_PAGE = 24
/** The backend takes this many ids in one request. */
const IDS_PER_REQUEST = 100

export type MarketplaceProductFilters = {
  query?: string
  /** Category names, each standing for every store's category of that name, or ids. */
  categories?: string[]
  subcategory?: string
  storeId?: string
  exceptProductId?: string
  minPrice?: number
  maxPrice?: number
  tags?: string[]
  inStockOnly?: boolean
  featured?: boolean
  /** Each product by one of its sizes. */
  eachOnce?: boolean
  brands?: string[]
  condition?: string
  userLatitude?: number
  userLongitude?: number
  radiusMeters?: number
  deliveryOnly?: boolean
  /** price_asc, price_desc, newest, arrival, name_asc, name_desc or distance; anything else is "popular". */
  sortBy?: string
  limit?: number
  offset?: number
}

async function getAllProducts(filters: MarketplaceProductFilters = {}) {
  const page = unwrap(
    await backendClient.rpc('storefront_products', { p_filters: filters }),
    'Error fetching products:',
  )
  // Of 50 products, offset 24 without a limit leaves more, as 50 > 48; offset 48 doesn't, as 50 <
  // 72. A `limit` of 0 counts as a full page here.
  return { ...page, hasMore: page.total > (filters.offset ?? 0) + (filters.limit || PRODUCTS_PER_PAGE) }
}

const firstProducts = async (filters: MarketplaceProductFilters) => (await getAllProducts(filters)).products

/**
 * Each caller passes exactly one of the three keys.
 */
async function readListings(by: { p_product_ids?: string[]; p_variant_ids?: string[]; p_slug?: string }) {
  return unwrap(await backendClient.rpc('storefront_listings', by), 'Error fetching product:')
}

/**
 * The requests run one after another, so the batches keep the order of the ids: 250 ids make
 * requests of 100, 100 and 50. An empty list makes no request, and a batch that throws fails the
 * whole read.
 */
async function readInBatches(key: 'p_product_ids' | 'p_variant_ids', ids: string[]) {
  const rows: MarketplaceProductViewRow[] = []
  for (let from = 0; from < ids.length; from += IDS_PER_REQUEST)
    rows.push(...(await readListings({ [key]: ids.slice(from, from + IDS_PER_REQUEST) })))
  return rows
}

async function readFacet(p_facet: 'category' | 'brand', p_filters: MarketplaceProductFilters) {
  return unwrap(await backendClient.rpc('storefront_facet', { p_facet, p_filters }), 'Error fetching facets:')
}

/** What this browser's unfinished checkout holds isn't out of stock for whoever looks at it there. */
async function withOwnHold(rows: MarketplaceProductViewRow[]) {
  const soldOut = rows.filter((row) => !row.in_stock)
  // The second read is made only if a row is sold out and a checkout is pending. Otherwise the
  // rows go back as they came.
  if (soldOut.length === 0 || !pendingCheckoutKey()) return rows
  const offers = await getCurrentOffers(
    soldOut.map(({ product_id, variant_id }) => ({ productId: product_id, variantId: variant_id })),
  )
  return rows.map((row) => {
    // Only the two stock fields come from the offer, and they go into a copy; the price stays as
    // listed. An entry without an offer is passed over, and its row stays sold out.
    const own = offers.find((offer) => offer?.variant_id === row.variant_id)
    return own ? { ...row, in_stock: own.in_stock, available_stock: own.available_stock } : row
  })
}

const getProductVariants = async (productId: string) =>
  withOwnHold(await readListings({ p_product_ids: [productId] }))

/** A bare product id stands for its default variant. */
const getProductById = async (productId: string) => (await getProductVariants(productId))[0] ?? null

async function relatedTo({ product_id, category_name }: MarketplaceProductViewRow, limit: number) {
  // Without a category there is nothing to relate by, so no request is made. `eachOnce` below
  // keeps the sizes of one product from taking up the few places.
  if (!category_name) return []
  return firstProducts({
    categories: [category_name],
    exceptProductId: product_id,
    inStockOnly: true,
    eachOnce: true,
    limit,
  })
}

/** Reads what is on sale, at the prices that this shopper would be charged. */
export const marketplaceProductService = {
  getAllProducts,
  getProductById,
  getProductVariants,
  // No row becomes null, since a query function may not return undefined.
  getProductBySlug: async (slug: string) =>
    (await withOwnHold(await readListings({ p_slug: slug })))[0] ?? null,
  // The stock is left as listed here and in the two batch reads below: they don't go through
  // `withOwnHold`.
  getProductByVariantId: async (id: string) => (await readListings({ p_variant_ids: [id] }))[0] ?? null,
  getProductsByIds: (productIds: string[]) => readInBatches('p_product_ids', productIds),
  getProductsByVariantIds: (variantIds: string[]) => readInBatches('p_variant_ids', variantIds),
  getFeaturedProducts: (limit = 12) => firstProducts({ featured: true, inStockOnly: true, limit }),
  getNewArrivals: (limit = 12) => firstProducts({ inStockOnly: true, sortBy: 'arrival', limit }),
  getProductsByCategory: (category: string, limit?: number, offset?: number) =>
    getAllProducts({ categories: [category], inStockOnly: true, limit, offset }),
  // `storeId` stands after the options, so one among them can't replace it. `searchProducts` does
  // the same with `query`.
  getProductsByStore: (storeId: string, options: MarketplaceProductFilters = {}) =>
    getAllProducts({ ...options, storeId }),
  searchProducts: (query: string, options: MarketplaceProductFilters = {}) =>
    getAllProducts({ ...options, query }),
  getProductsByTag: (tag: string, limit?: number, offset?: number) =>
    getAllProducts({ tags: [tag], inStockOnly: true, limit, offset }),

  // An id alone doesn't tell the category, so the product is read first. If there is none, the
  // list is empty.
  async getRelatedProducts(productId: string, limit = 6) {
    const product = await getProductById(productId)
    return product ? relatedTo(product, limit) : []
  },

  // Of the filters only the store and the stock are passed on; others are ignored.
  async getAvailableCategories({ storeId, inStockOnly }: MarketplaceProductFilters = {}) {
    const facets = await readFacet('category', { storeId, inStockOnly })
    return facets.map(({ name, ...rest }) => ({ category_name: name, ...rest }))
  },

  // A chosen brand or price isn't passed on, so choosing one brand doesn't take the others off the
  // list. Categories do narrow it.
  async getAvailableBrands({ storeId, categories, inStockOnly }: MarketplaceProductFilters = {}) {
    const facets = await readFacet('brand', { storeId, categories, inStockOnly })
    return facets.map(({ name, product_count }) => ({ brand: name, product_count }))
  },

  async getPriceRange({ storeId, categories, inStockOnly }: MarketplaceProductFilters = {}) {
    // The first product of each price order gives one end of the range: prices of 300, 450 and 900
    // give 300 and 900. The minimum of 0.01 keeps products priced at 0 from becoming the lower
    // end. Where nothing matches, both ends are 0.
    const firstPrice = async (sortBy: string) =>
      (await firstProducts({ storeId, categories, inStockOnly, minPrice: 0.01, sortBy, limit: 1 }))[0]
        ?.final_price ?? 0
    const [min, max] = await Promise.all([firstPrice('price_asc'), firstPrice('price_desc')])
    return { min, max }
  },

  getMarketplaceStats: async () => unwrap(await backendClient.rpc('storefront_stats')),

  // Answers in one shape and doesn't reject when the read fails: that too is a refusal, which only
  // its message tells from a missing product. The stock is that of the default variant, not the
  // sum of all sizes.
  async checkAvailability(productId: string, quantity = 1) {
    const refusal = (message: string, stock = 0) => ({ available: false, stock, message })
    try {
      const product = await getProductById(productId)
      if (!product) return refusal('Product not found')
      if (!product.in_stock) return refusal('Product is out of stock')
      const stock = product.available_stock
      // Asking for 5 when 3 are left is refused with a `stock` of 3, so the caller can tell how
      // many would do.
      if (stock < quantity) return refusal(`Only ${stock} items available`, stock)
      return { available: true, stock, message: 'Product is available' }
    } catch {
      return refusal('Error checking availability')
    }
  },
}

/** Above the products of a search that lack some of its words. */
export const NO_FULL_MATCH = 'Nothing matches all of your words. These come closest.'

/** Every catalogue and directory query's key starts with this. */
export const CATALOGUE_KEY = 'shop-catalogue'

/** Prices and stock move, so a catalogue answer is reused only briefly. */
export const catalogueQuery = <Data>(key: unknown[], queryFn: () => Promise<Data>) =>
  queryOptions({ queryKey: [CATALOGUE_KEY, ...key], queryFn, staleTime: 15_000 })

const service = marketplaceProductService

/**
 * Keys are compared by content, so equal filters in a new object find the same cached answer.
 */
export const productsQuery = (filters: MarketplaceProductFilters) =>
  catalogueQuery(['products', filters], () => getAllProducts(filters))
/**
 * `ProductLink` writes its row into the cache under this key, so the key and the type of the
 * answer have to suit both.
 */
export const productQuery = (slug: string) =>
  catalogueQuery(['product', slug], () => service.getProductBySlug(slug))
/**
 * Sorted before it is cached, so every reader of this query gets the same order.
 */
export const variantsQuery = (productId: string) =>
  catalogueQuery(['variants', productId], async () => inSizeOrder(await getProductVariants(productId)))
/**
 * Starts from a row that is at hand, which saves the read that `getRelatedProducts` makes to find
 * the category.
 */
export const relatedProductsQuery = (product: MarketplaceProductViewRow) =>
  catalogueQuery(['related', product.product_id], () => relatedTo(product, 4))
export const reviewsQuery = (productId: string) =>
  catalogueQuery(['reviews', productId], async () =>
    unwrap(await backendClient.rpc('storefront_reviews', { p_product_id: productId })),
  )
export const specificationsQuery = (variantId: string) =>
  catalogueQuery(['specifications', variantId], async () =>
    unwrap(await backendClient.rpc('storefront_specifications', { p_variant_id: variantId })),
  )
/**
 * Nothing varies in this query or the next, so they are plain values and not functions.
 */
export const featuredProductsQuery = catalogueQuery(['featured'], () => service.getFeaturedProducts(8))
export const newArrivalsQuery = catalogueQuery(['arrivals'], () => service.getNewArrivals(8))
export const categoriesQuery = (inStockOnly: boolean) =>
  catalogueQuery(['categories', inStockOnly], () => service.getAvailableCategories({ inStockOnly }))
export const brandsQuery = (filters: MarketplaceProductFilters) =>
  catalogueQuery(['brands', filters], () => service.getAvailableBrands(filters))
/**
 * The method can be passed bare because it uses neither `this` nor an argument.
 */
export const catalogueStatsQuery = catalogueQuery(['stats'], service.getMarketplaceStats)
