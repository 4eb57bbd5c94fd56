/*
 * Puts a toolbar, loading and error states, a count and page controls around rows that were loaded
 * together. The rows are searched first and paged afterwards, so the count and the pages follow
 * the matches. Having no rows at all and having no match for the search are shown as different
 * empty states.
 */
import { Inbox, SearchX } from 'lucide-react'
import type { ReactNode } from 'react'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState, type QueryStateProps } from '@/shared/lists/query-state'
import type { ListState } from '@/shared/lists/use-list-state'
import { EmptyState, type EmptyStateProps } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'

interface ReviewListProps<Row, Status extends string> {
  noun: 'applications' | 'invitations'
  query: QueryStateProps<Row[]>['query']
  list: ListState<{ search: string; status: Status }>
  statuses: readonly { value: Status; label: string }[]
  placeholder: string
  /**
   * The texts of a row that the search looks through; nullable columns can be passed as they are.
   */
  searched: (row: Row) => (string | null)[]
  empty: EmptyStateProps
  /**
   * Gets the rows of the current page, not all matches.
   */
  children: (rows: Row[]) => ReactNode
}

/** Rows of one status, which are searched and paged in memory. */
export function ReviewList<Row, Status extends string>(props: ReviewListProps<Row, Status>) {
  const { noun, query, list, statuses, placeholder, searched, empty, children } = props
  const { search } = list.filters
  // There is no data before the first load or after a failed one, hence the empty fallback.
  const matchingRows = (query.data ?? []).filter((row) => matchesSearch(searched(row), search))
  // The toolbar goes away only when nothing was loaded and no filter is set; under a filter it
  // must stay, or the filter could not be undone. While loading, the length is undefined, so it
  // shows.
  return (
    <>
      {(query.data?.length !== 0 || list.isFiltered) && (
        <ListToolbar
          list={list}
          label={`Search ${noun}`}
          placeholder={placeholder}
          filters={[{ name: 'status', label: 'Status', options: statuses }]}
        />
      )}
      <QueryState
        query={query}
        errorTitle={`Failed to load ${noun}`}
        empty={<EmptyState icon={<Inbox />} {...empty} />}
      >
        {(all) =>
          matchingRows.length === 0 ? (
            <EmptyState
              icon={<SearchX />}
              title={`No matching ${noun}`}
              description={`No ${noun} match your search.`}
            />
          ) : (
            <div ref={list.topRef} className="flex scroll-mt-20 flex-col gap-3">
              <p className="text-ink-soft text-sm tabular-nums">{`Showing ${matchingRows.length} of ${all.length} ${noun}`}</p>
              {children(list.pageOf(matchingRows))}
              <PaginationFooter {...list.pagination(matchingRows.length)} label={noun} />
            </div>
          )
        }
      </QueryState>
    </>
  )
}
