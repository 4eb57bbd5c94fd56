import type { UseQueryResult } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { FailedState } from '@/ui/failed-state'

/** One of the dashboard's queries as a card needs it. With neither data nor error, it is loading. */
export interface LoadState<Data> {
  data?: Data
  error?: string
  /** The error with its retry button. */
  failure?: ReactNode
}

/** A failed refetch drops the cached figures: they would pass for current ones. */
export function toLoadState<Data>(query: UseQueryResult<Data>, error: string): LoadState<Data> {
  if (!query.isError) return { data: query.data }
  return {
    error,
    failure: (
      <FailedState
        title={error}
        className="py-4"
        retrying={query.isFetching}
        onRetry={() => void query.refetch()}
      />
    ),
  }
}
