import type { ReactNode } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { appQueryClient } from '@/foundation/backend/query-client'
import { ExtrasFailure } from '@/shared/lists/extras-failure'
import { FailedState } from '@/ui/failed-state'
import { PageHeader } from '@/ui/page-header'
import { TableSkeleton } from '@/ui/table-skeleton'
import { type ReadAgain, useReadMissing } from '@/ui/use-read-missing'

export interface QueryStateProps<Data> {
  query: { data: Data | undefined; error: unknown; isFetching: boolean; refetch: ReadAgain }
  /** A skeleton in the shape of the content; a table's by default. */
  loading?: ReactNode
  errorTitle?: string
  /** For a whole page, whose own heading is among the children: a failed load shows this one. */
  pageTitle?: string
  /** Replaces the error's own message; '' shows the title alone. */
  errorDescription?: string
  /** Rendered instead of the children when `isEmpty`. */
  empty?: ReactNode
  /** By default: the data, or its `rows`, is an empty array. Pass it when the list is filtered in memory. */
  isEmpty?: boolean
  /** For figures and other extras around a page's content: their failure is one line, and silent while the content's is shown. */
  isExtra?: boolean
  children: (data: Data) => ReactNode
}

/** How many rows the query has read, where they are its data or the `rows` of it. */
function countRows(data: unknown): number | undefined {
  const rows = typeof data === 'object' && data !== null && 'rows' in data ? data.rows : data
  return Array.isArray(rows) ? rows.length : undefined
}

/** The four states of a query: loading, failed (with a retry), empty, loaded. A failed refetch keeps the data. */
export function QueryState<Data>({
  query: { data, error, isFetching, refetch },
  loading = <TableSkeleton />,
  errorTitle,
  pageTitle,
  errorDescription,
  empty,
  isEmpty = countRows(data) === 0,
  isExtra = false,
  children,
}: QueryStateProps<Data>) {
  useReadMissing(isEmpty && Boolean(countRows(data)), refetch)
  if (data !== undefined) return isEmpty && empty !== undefined ? empty : children(data)
  if (!error) return loading
  const retry = () => {
    void refetch()
    // What else has failed on the page reports nothing of its own.
    void appQueryClient.refetchQueries(
      { type: 'active', predicate: ({ state }) => state.status === 'error' },
      { cancelRefetch: false },
    )
  }
  if (isExtra) {
    return (
      <ExtrasFailure onRetry={retry} retrying={isFetching}>
        {errorTitle}
      </ExtrasFailure>
    )
  }
  return (
    <>
      {pageTitle && <PageHeader title={pageTitle} />}
      <FailedState
        title={errorTitle}
        error={errorDescription ?? getErrorMessage(error, '')}
        onRetry={retry}
        retrying={isFetching}
      />
    </>
  )
}
