/*
 * Holds a table's place while it loads: one short bar, then `rows` full-width ones. The bars are
 * hidden from screen readers, so the wrapper's status role and label speak for them.
 */
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'

export function TableSkeleton({ rows = 6, className }: { rows?: number; className?: string }) {
  return (
    <div
      role="status"
      aria-label="Loading"
      className={cn('rounded-xl border border-line bg-surface p-5', className)}
    >
      <Skeleton className="mb-5 w-1/4" />
      <div className="flex flex-col gap-3">
        {Array.from({ length: rows }, (_, row) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the bars are all alike.
          <Skeleton key={row} className="h-7 w-full" />
        ))}
      </div>
    </div>
  )
}
