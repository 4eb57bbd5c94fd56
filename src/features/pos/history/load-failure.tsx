import type { UseQueryResult } from '@tanstack/react-query'
import { FailedState } from '@/ui/failed-state'

/** Stands in for a view of which a read has failed: a part of it would pass for the whole. */
export function LoadFailure({ reads }: { reads: UseQueryResult[] }) {
  return (
    <FailedState
      title="Failed to load transactions. Please try again."
      onRetry={() => {
        for (const read of reads) void read.refetch()
      }}
      retrying={reads.some((read) => read.isFetching)}
    />
  )
}
