import { Skeleton } from '@/ui/skeleton'

const ROWS = ['a', 'b', 'c', 'd', 'e', 'f']

/** Stands in for a heading and six rows. */
export function RowsSkeleton({ label }: { label: string }) {
  return (
    <div role="status" aria-label={label} className="flex flex-col gap-2">
      <Skeleton className="w-40" />
      {ROWS.map((row) => (
        <Skeleton key={row} className="h-14 rounded-xl" />
      ))}
    </div>
  )
}
