import { useVirtualizer } from '@tanstack/react-virtual'
import { Fragment, type ReactNode, useEffect, useState } from 'react'
import { flushSync } from 'react-dom'

export interface VirtualRowsProps<T> {
  items: readonly T[]
  /** The scrolling box around the rows, kept in a state: a ref would be filled too late for the first render. */
  scroller: Element | null
  /** The usual height of a row in pixels, the gap after it included. Rows are measured once they are rendered. */
  rowHeight: number
  /** Pixels from the top of the scroll container to the first row, where other content precedes the rows. */
  offset?: number
  /** The row's outer element takes `ref` and `data-index`, unless every row has exactly the usual height. */
  children: (
    item: T,
    index: number,
    measure: { ref: (row: Element | null) => void; 'data-index': number },
  ) => ReactNode
  /** A spacer for the rows out of view; in a table a row of its own. */
  spacer: (height: number) => ReactNode
}

function useIsPrinting(): boolean {
  const [isPrinting, setIsPrinting] = useState(false)
  useEffect(() => {
    // The sheets are laid out as soon as the event has been handled.
    const follow = ({ type }: Event) => flushSync(() => setIsPrinting(type === 'beforeprint'))
    addEventListener('beforeprint', follow)
    addEventListener('afterprint', follow)
    return () => {
      removeEventListener('beforeprint', follow)
      removeEventListener('afterprint', follow)
    }
  }, [])
  return isPrinting
}

/** Renders only the visible rows, so that ten thousand scroll like ten, and all of them on paper. */
export function VirtualRows<T>({
  items,
  scroller,
  rowHeight,
  offset = 0,
  children,
  spacer,
}: VirtualRowsProps<T>) {
  const isPrinting = useIsPrinting()
  const virtualizer = useVirtualizer({
    count: items.length,
    getScrollElement: () => scroller,
    estimateSize: () => rowHeight,
    overscan: isPrinting ? items.length : 8,
    scrollMargin: offset,
  })
  const rows = virtualizer.getVirtualItems()
  const above = (rows[0]?.start ?? offset) - offset
  const below = virtualizer.getTotalSize() - ((rows.at(-1)?.end ?? offset) - offset)
  return (
    <>
      {above > 0 && spacer(above)}
      {rows.map(({ index, key }) => {
        const item = items[index]
        if (item === undefined) return null
        return (
          <Fragment key={key}>
            {children(item, index, { ref: virtualizer.measureElement, 'data-index': index })}
          </Fragment>
        )
      })}
      {below > 0 && spacer(below)}
    </>
  )
}
