/*
 * Stands in for a page that is still loading: a header row, then stat cards, two chart panels and
 * a table, as far as the props ask for them. It holds no state, so whoever renders it decides when
 * it gives way to the real page. The whole is one status region named "Loading".
 */
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'
import { TableSkeleton } from '@/ui/table-skeleton'

export interface PageSkeletonProps {
  /**
   * 0 leaves out the grid itself, so no empty gap remains. Wide screens have four columns, which
   * the default fills in one row.
   */
  statCards?: number
  /**
   * With 'both' the charts stand above the table; 'none' leaves the header and the cards.
   */
  body?: 'table' | 'charts' | 'both' | 'none'
  /**
   * The header row has a fixed height, so leaving this out doesn't move what is below.
   */
  showHeaderAction?: boolean
  className?: string
}

/** The placeholder of a whole page while it loads. */
export function PageSkeleton({
  statCards = 4,
  body = 'table',
  showHeaderAction = true,
  className,
}: PageSkeletonProps) {
  return (
    <div role="status" aria-label="Loading" className={cn('flex flex-col gap-5', className)}>
      <div className="flex h-9 items-center justify-between gap-4">
        <Skeleton className="h-6 w-48" />
        {showHeaderAction && <Skeleton className="h-9 w-32 rounded-lg" />}
      </div>
      {statCards > 0 && (
        <div className="grid grid-cols-1 gap-3 min-[475px]:grid-cols-2 lg:grid-cols-4">
          {Array.from({ length: statCards }, (_, card) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the cards are all alike.
            <div key={card} className="flex flex-col gap-3 rounded-xl border border-line bg-surface p-4">
              <Skeleton className="h-3 w-1/2" />
              <Skeleton className="h-6 w-2/3" />
              <Skeleton className="h-3 w-1/3" />
            </div>
          ))}
        </div>
      )}
      {(body === 'charts' || body === 'both') && (
        <div className="grid gap-3 lg:grid-cols-2">
          {['left', 'right'].map((side) => (
            <div key={side} className="flex flex-col gap-4 rounded-xl border border-line bg-surface p-5">
              <Skeleton className="w-1/3" />
              <Skeleton className="h-[14rem]" />
            </div>
          ))}
        </div>
      )}
      {(body === 'table' || body === 'both') && <TableSkeleton />}
    </div>
  )
}
