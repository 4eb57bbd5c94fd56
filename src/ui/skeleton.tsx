import { cn } from '@/ui/cn'

/** A pulsing block in the place and size of what is still loading. */
export function Skeleton({ className }: { className?: string }) {
  return <div aria-hidden="true" className={cn('h-4 animate-pulse rounded-md bg-ink/8', className)} />
}
