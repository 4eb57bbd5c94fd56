/** The product list's state. It lives in the URL, so that Back from a product finds the list as it was left. */
export interface ListAddress {
  search: string
  /**
   * One `category` parameter for each name, so a name may contain commas.
   */
  categories: string[]
  brands: string[]
  /** As typed; empty for none. */
  minPrice: string
  maxPrice: string
  /**
   * On unless the URL says `stock=any`.
   */
  inStockOnly: boolean
  sort: string
  page: number
  nearby: boolean
  deliveryOnly: boolean
}

/**
 * Pages count from 1. A missing parameter becomes 0 through `Number(null)`, and like `abc`, `2.5`,
 * `-1` or `1000000` it gives page 1.
 */
export function readPage(params: URLSearchParams): number {
  const page = Number(params.get('page'))
  return Number.isInteger(page) && page > 0 && page < 1e6 ? page : 1
}

/** Somebody may have edited the URL. */
const readPrice = (text: string | null) => (text && Number(text) >= 0 ? text : '')

/**
 * Fills in a default for whatever is absent or unusable, so callers get a complete list from any
 * URL. Empty category and brand names are dropped.
 */
export function readListAddress(params: URLSearchParams): ListAddress {
  return {
    search: params.get('search') ?? '',
    categories: params.getAll('category').filter(Boolean),
    brands: params.getAll('brand').filter(Boolean),
    minPrice: readPrice(params.get('min')),
    maxPrice: readPrice(params.get('max')),
    inStockOnly: params.get('stock') !== 'any',
    sort: params.get('sort') ?? 'popular',
    page: readPage(params),
    nearby: params.get('location') === 'true',
    deliveryOnly: params.get('delivery') === 'true',
  }
}

/**
 * Writes only what differs from the defaults, so a plain list has an empty query. The defaults
 * here must match those of `readListAddress`: if only one side changed `popular`, a left-out sort
 * would be read back as another one.
 */
export function writeListAddress(list: ListAddress): URLSearchParams {
  const params = new URLSearchParams()
  if (list.search) params.set('search', list.search)
  for (const category of list.categories) params.append('category', category)
  for (const brand of list.brands) params.append('brand', brand)
  if (list.minPrice) params.set('min', list.minPrice)
  if (list.maxPrice) params.set('max', list.maxPrice)
  if (!list.inStockOnly) params.set('stock', 'any')
  if (list.sort !== 'popular') params.set('sort', list.sort)
  if (list.page > 1) params.set('page', String(list.page))
  if (list.nearby) params.set('location', 'true')
  if (list.deliveryOnly) params.set('delivery', 'true')
  return params
}
