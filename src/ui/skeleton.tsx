import type { CSSProperties } from 'react'
import { cn } from '@/ui/cn'

/** A pulsing block in the place and size of what is still loading. */
export function Skeleton({ className, style }: { className?: string; style?: CSSProperties }) {
  return (
    <div
      aria-hidden="true"
      style={style}
      className={cn('h-4 animate-pulse rounded-md bg-ink/8', className)}
    />
  )
}
