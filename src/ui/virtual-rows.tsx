import { useVirtualizer } from '@tanstack/react-virtual'
import { type CSSProperties, Fragment, type ReactNode } from 'react'
import { useIsPrinting } from './use-is-printing'

/** The window stands still while the browser lays out its sheets, for some seconds with this many rows of fields. */
const PRINTED_AROUND_VIEW = 250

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
  /** Stands for the rows that aren't rendered; in a table a row of its own, whose cell takes the gap's properties. */
  spacer: (gap: { style: CSSProperties; className: string; children: ReactNode }) => ReactNode
}

/** Renders only the visible rows, so that ten thousand scroll like ten; on paper also hundreds around them. */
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
    overscan: isPrinting ? PRINTED_AROUND_VIEW : 8,
    scrollMargin: offset,
  })
  const rows = virtualizer.getVirtualItems()
  const above = (rows[0]?.start ?? offset) - offset
  const below = virtualizer.getTotalSize() - ((rows.at(-1)?.end ?? offset) - offset)
  // On the screen it keeps its height also while printing, or the list would lose its place.
  const gap = (height: number, count: number) =>
    spacer({
      style: { height, padding: 0 },
      className: 'print:h-auto!',
      children: isPrinting && `Not printed: ${count.toLocaleString()} more`,
    })
  return (
    <>
      {above > 0 && gap(above, rows[0]?.index ?? 0)}
      {rows.map(({ index, key }) => {
        const item = items[index]
        if (item === undefined) return null
        return (
          <Fragment key={key}>
            {children(item, index, { ref: virtualizer.measureElement, 'data-index': index })}
          </Fragment>
        )
      })}
      {below > 0 && gap(below, items.length - 1 - (rows.at(-1)?.index ?? -1))}
    </>
  )
}
