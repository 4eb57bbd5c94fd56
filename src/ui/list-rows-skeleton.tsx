import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'

/** The skeleton of a list of rows inside a panel. */
export function ListRowsSkeleton({ rows = 6, className }: { rows?: number; className?: string }) {
  return (
    <div role="status" aria-label="Loading" className={cn('flex flex-col gap-3', className)}>
      <Skeleton className="w-1/4 bg-ink/12" />
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the bars are all alike.
        <Skeleton key={row} className="h-10 w-full" />
      ))}
    </div>
  )
}
