/** The part of the product list's state that lives in its URL. */
export interface ListAddress {
  search: string
  categories: string[]
  sort: string
  page: number
  nearby: boolean
}

export function readPage(params: URLSearchParams): number {
  const page = Number(params.get('page'))
  return Number.isInteger(page) && page > 0 && page < 1e6 ? page : 1
}

export function readListAddress(params: URLSearchParams): ListAddress {
  return {
    search: params.get('search') ?? '',
    categories: params.getAll('category').filter(Boolean),
    sort: params.get('sort') ?? 'popular',
    page: readPage(params),
    nearby: params.get('location') === 'true',
  }
}

export function writeListAddress({ search, categories, sort, page, nearby }: ListAddress): URLSearchParams {
  const params = new URLSearchParams()
  if (search) params.set('search', search)
  for (const category of categories) params.append('category', category)
  if (sort !== 'popular') params.set('sort', sort)
  if (page > 1) params.set('page', String(page))
  if (nearby) params.set('location', 'true')
  return params
}
