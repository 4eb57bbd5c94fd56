import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'

/** The skeleton of a card with a form in it. */
export function FormSkeleton({ fields = 5, className }: { fields?: number; className?: string }) {
  return (
    <div
      role="status"
      aria-label="Loading"
      className={cn('flex flex-col gap-5 rounded-xl border border-line bg-surface p-5', className)}
    >
      <Skeleton className="h-5 w-1/3" />
      {Array.from({ length: fields }, (_, field) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the fields are all alike.
        <div key={field} className="flex flex-col gap-2">
          <Skeleton className="h-3 w-24" />
          <Skeleton className="h-9 w-full rounded-lg" />
        </div>
      ))}
    </div>
  )
}
