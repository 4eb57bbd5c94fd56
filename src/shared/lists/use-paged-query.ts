import { keepPreviousData, type QueryKey, type UseQueryOptions, useQuery } from '@tanstack/react-query'
import type { PageRequest } from '@/foundation/backend/page-request'
import type { ListState } from '@/shared/lists/use-list-state'
import { useDebouncedValue } from '@/ui/use-debounced-value'

/** Reads the current page of a list that the server filters and pages. The old rows stay until the new ones arrive. */
export function usePagedQuery<Filters extends object, Data extends { rows: unknown[] }, Key extends QueryKey>(
  list: ListState<Filters>,
  optionsFor: (request: PageRequest<Filters>) => UseQueryOptions<Data, Error, Data, Key>,
) {
  const { filters, sort, page, pageSize } = list
  const search = useDebouncedValue('search' in filters ? filters.search : undefined)
  const from = (page - 1) * pageSize
  const query = useQuery({
    ...optionsFor({
      filters: search === undefined ? filters : { ...filters, search },
      sort,
      from,
      to: from + pageSize - 1,
    }),
    placeholderData: keepPreviousData,
  })
  // The page's last row was deleted.
  if (page > 1 && !query.isFetching && !query.isPlaceholderData && query.data?.rows.length === 0) {
    list.setPage(page - 1)
  }
  return query
}
