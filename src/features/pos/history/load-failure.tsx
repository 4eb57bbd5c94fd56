import type { UseQueryResult } from '@tanstack/react-query'
import { FailedState } from '@/ui/failed-state'

/** Replaces a view when one of its queries has failed: partial data would look complete. */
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
