/*
 * Wraps a server-paged list: the query's state decides whether rows are drawn at all, the list
 * state turns the total into a range and page bar, and the caller draws the rows.
 */
import type { ReactNode } from 'react'
import type { Page } from '@/foundation/backend/unwrap'
import { QueryState, type QueryStateProps } from '@/shared/lists/query-state'
import type { ListState } from '@/shared/lists/use-list-state'
import { PaginationFooter } from '@/ui/pagination-footer'

interface PagedRowsProps<Row> {
  query: QueryStateProps<Page<Row>>['query']
  /**
   * Narrowed to the parts used here, so a list with any set of filters fits.
   */
  list: Pick<ListState<object>, 'rangeOf' | 'pagination' | 'topRef'>
  /** What is listed, in the plural. */
  label: string
  empty: ReactNode
  children: (rows: Row[]) => ReactNode
}

/** One page of a list that the server pages, between its count and its page bar. */
export function PagedRows<Row>({ query, list, label, empty, children }: PagedRowsProps<Row>) {
  return (
    <QueryState query={query} errorTitle={`Failed to load ${label}`} empty={empty}>
      {({ rows, total }) => {
        // The range needs the server's total, so it is worked out only once a page has arrived.
        const { first, last } = list.rangeOf(total)
        return (
          <div ref={list.topRef} aria-busy={query.isFetching} className="scroll-mt-20">
            <p className="mb-2 text-ink-soft text-sm tabular-nums">{`Showing ${first}–${last} of ${total} ${label}`}</p>
            {children(rows)}
            <PaginationFooter {...list.pagination(total)} label={label} />
          </div>
        )
      }}
    </QueryState>
  )
}
