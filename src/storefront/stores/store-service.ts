/*
 * Reads stores from the backend for the directory, the cards and the store pages. Lists and single
 * stores alike go through `getAllStores`, which sends the filters to one backend function; cities
 * and business types come from a second one. The queries at the end wrap these reads under cache
 * keys for React Query. A single store that isn't found comes back as null, while a failed call is
 * left to `unwrap`.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { catalogueQuery, marketplaceProductService } from '../catalogue/product-service'

/**
 * Stands in for the limit when a caller gives none. It has to equal the number of stores that the
 * backend then returns, or `hasMore` goes wrong.
 */
const STORES_PER_PAGE = 24

type StoreDirectoryFilters = {
  id?: string
  code?: string
  query?: string
  city?: string
  businessType?: string
  /** A category's name or id. */
  category?: string
  hasProducts?: boolean
  /** With a position, only stores within the radius, nearest first. */
  userLatitude?: number
  userLongitude?: number
  radiusMeters?: number
  sortBy?: 'name_asc' | 'name_desc' | 'newest'
  limit?: number
  offset?: number
}

/**
 * Derived from what the backend function returns, so a change there reaches each component that
 * takes a store.
 */
export type DirectoryStore = Awaited<ReturnType<typeof getAllStores>>['stores'][number]

async function getAllStores(filters: StoreDirectoryFilters = {}) {
  const answer = await backendClient.rpc('storefront_stores', { p_filters: filters })
  const page = unwrap(answer, 'Error in getAllStores:')
  // With a total of 50, offset 24 and no limit, 50 > 48 says that there is more; at offset 48, 50
  // > 72 says that there isn't.
  return { ...page, hasMore: page.total > (filters.offset ?? 0) + (filters.limit ?? STORES_PER_PAGE) }
}

const listStores = async (filters: StoreDirectoryFilters) => (await getAllStores(filters)).stores
const findStore = async (filters: StoreDirectoryFilters) => (await listStores(filters))[0] ?? null
const readDirectory = async () => unwrap(await backendClient.rpc('storefront_directory'))
const getStoreByCode = (code: string) => findStore({ code })
/**
 * The code is what follows the last hyphen: `green-shop-ab12` gives `ab12`. Without a hyphen
 * `lastIndexOf` gives -1, so the slice starts at 0 and keeps the whole text.
 */
const getStoreBySlug = (slug: string) => getStoreByCode(slug.slice(slug.lastIndexOf('-') + 1))

/** Reads the stores that are on sale. */
export const marketplaceStoreService = {
  getAllStores,
  getStoreByCode,
  getStoreBySlug,
  // The `query` argument is spread last and wins over one in the filters.
  searchStores: (query: string, filters: StoreDirectoryFilters = {}) => getAllStores({ ...filters, query }),
  getFeaturedStores: (limit = 12) => listStores({ hasProducts: true, sortBy: 'newest', limit }),
  getVerifiedStores: (limit?: number, offset = 0) => listStores({ limit, offset }),
  getStoresByCity: (city: string, limit?: number, offset = 0) => listStores({ city, limit, offset }),
  getNearbyStores: (city: string, limit = 10) => listStores({ city, limit }),
  getStoresByBusinessType: (businessType: string, limit?: number, offset = 0) =>
    listStores({ businessType, limit, offset }),
  getStoresByCategory: (category: string, limit?: number, offset = 0) =>
    listStores({ category, limit, offset }),
  getAvailableCities: async () => (await readDirectory()).cities,
  getAvailableBusinessTypes: async () => (await readDirectory()).business_types,

  async getStoreById(id: string) {
    const store = await findStore({ id })
    // An unknown id ends here, before the two further reads. Those run side by side, and if either
    // fails the whole call fails.
    if (!store) return null
    const [featured, categories] = await Promise.all([
      marketplaceProductService.getProductsByStore(id, { featured: true, inStockOnly: true, limit: 8 }),
      marketplaceProductService.getAvailableCategories({ storeId: id }),
    ])
    return {
      ...store,
      featured_products: featured.products,
      categories: categories.map(({ category_name }) => category_name),
      payment_methods: ['Cash', 'Card', 'M-Pesa'],
    }
  },

  async getMarketplaceStats() {
    const [{ cities, ...directory }, catalogue] = await Promise.all([
      readDirectory(),
      marketplaceProductService.getMarketplaceStats(),
    ])
    // The list of cities is replaced by its length; the directory's other figures pass through
    // unchanged.
    return { ...directory, cities_count: cities.length, total_products: catalogue.totalProducts }
  },

  async getStoreContact(id: string) {
    const store = await findStore({ id })
    if (!store) return null
    const { store_name, email, phone, website, full_address, city, business_hours } = store
    return { store_name, email, phone, website, address: full_address, city, business_hours }
  },
}

/**
 * Links carry the code in lower case, and the store page hands it to the lookup just as it stands
 * in the address.
 */
export const storePath = (code: string) => `/store/${code.toLowerCase()}`

/**
 * The filters are part of the key, so each combination is cached on its own.
 */
export const storesQuery = (filters: StoreDirectoryFilters) =>
  catalogueQuery(['stores', filters], () => getAllStores(filters))
export const featuredStoresQuery = catalogueQuery(['featured-stores'], () =>
  marketplaceStoreService.getFeaturedStores(4),
)
export const citiesQuery = catalogueQuery(['cities'], marketplaceStoreService.getAvailableCities)
/**
 * The whole text is tried as a code first, so a code that itself has a hyphen is still found. Only
 * then is `green-shop-ab12` read as a slug, at the cost of a second request. The fallback is null
 * because React Query doesn't accept undefined as data.
 */
export const storeQuery = (codeOrSlug: string) =>
  catalogueQuery(
    ['store', codeOrSlug],
    async () =>
      (await getStoreByCode(codeOrSlug)) ?? (codeOrSlug.includes('-') ? getStoreBySlug(codeOrSlug) : null),
  )
