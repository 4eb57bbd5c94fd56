/*
 * Draws grey placeholder cards while a section loads, announced to screen readers as a status.
 */
import { Skeleton } from '@/ui/skeleton'

/**
 * The label is heard, not seen: it becomes the name of the status region. With cards at 0 only the
 * heading bar remains.
 */
export function SectionSkeleton({ cards, label = 'Loading' }: { cards: number; label?: string }) {
  return (
    <div role="status" aria-label={label} className="flex flex-col gap-4">
      <Skeleton className="h-6 w-56" />
      {Array.from({ length: cards }, (_, card) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the cards are all alike.
        <div key={card} className="flex flex-col gap-3 rounded-xl border border-line bg-surface p-5">
          <Skeleton className="w-1/4" />
          <div className="grid gap-4 md:grid-cols-2">
            <Skeleton className="h-9" />
            <Skeleton className="h-9" />
          </div>
        </div>
      ))}
    </div>
  )
}
