/*
 * Lays out pairs of label and value as a description list in two columns, where `contents` lets
 * both cells of a pair join the outer grid.
 */
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

export interface Detail {
  /**
   * Doubles as the row's React key, so no two items of a list may share it.
   */
  label: string
  value: ReactNode
}

/** Facts of one record, each with its name. */
export function DetailList({ items, className }: { items: readonly Detail[]; className?: string }) {
  return (
    <dl className={cn('grid grid-cols-[auto_1fr] gap-x-6 gap-y-2 text-sm', className)}>
      {items.map((item) => (
        <div key={item.label} className="contents">
          <dt className="text-ink-faint">{item.label}</dt>
          <dd className="min-w-0 break-words text-ink">{item.value}</dd>
        </div>
      ))}
    </dl>
  )
}
