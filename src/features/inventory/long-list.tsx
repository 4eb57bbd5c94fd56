import { type ReactNode, useState } from 'react'
import { cn } from '@/ui/cn'
import { VirtualRows } from '@/ui/virtual-rows'

export interface LongListProps<T> {
  items: readonly T[]
  label: string
  /** The usual height of an entry in pixels. */
  rowHeight: number
  children: (item: T) => ReactNode
  className?: string
}

/** A virtualized list of entries with controls, in its own scroll container. */
export function LongList<T>({ items, label, rowHeight, children, className }: LongListProps<T>) {
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  return (
    <div ref={setScroller} className={cn('min-h-0 flex-1 overflow-y-auto', className)}>
      <ul aria-label={label}>
        <VirtualRows
          items={items}
          scroller={scroller}
          rowHeight={rowHeight}
          spacer={(gap) => <li aria-hidden="true" {...gap} />}
        >
          {(item, _, measure) => <li {...measure}>{children(item)}</li>}
        </VirtualRows>
      </ul>
    </div>
  )
}
