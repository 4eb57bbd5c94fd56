/*
 * Lays records out as cards in one scrolling box, with a sort picker above them. Each item goes
 * through `renderCard`, which puts the titles on top, the lines from `renderLines` under them and
 * the buttons at the foot. The sort order and the chosen keys belong to the caller: the controls
 * only report a change and wait for new props. What is kept here is the scrolling element, which
 * the tab stop hook and `VirtualRows` work with.
 */
import { ArrowDown, ArrowUp } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { nextOrder, rowProps, stop, useSelection } from '@/ui/data-list-rows'
import type { ResponsiveDataListProps } from '@/ui/data-list-types'
import { IconButton } from '@/ui/icon-button'
import { RowTitleId } from '@/ui/row-title'
import { Select } from '@/ui/select'
import { Skeleton } from '@/ui/skeleton'
import { useNeedsTabStop } from '@/ui/use-needs-tab-stop'
import { VirtualRows } from '@/ui/virtual-rows'

/** What a table's cell shows where a record has nothing to say: a card leaves the line out. */
const NOTHING = new Set<ReactNode>([null, undefined, false, '', '-', '–', '—', 'N/A'])

/** A `ResponsiveDataList` on narrow screens. */
export function DataCards<T>(props: ResponsiveDataListProps<T>) {
  const { items, columns, rowKey, primary, secondary, trailing, actions, onRowClick, rowClassName } = props
  const { label, loading = false, sort, onSortChange, maxHeight, className } = props
  // State and not a ref: the element is null in the first render, and setting it renders again, so
  // that those who need it receive it.
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const needsTabStop = useNeedsTabStop(scroller)
  // Null unless the caller passes both `selected` and `onSelectedChange`; the cards then have no
  // box.
  const selection = useSelection(props)
  // Followed by the row's index it forms the id of a card's title, which describes the checkbox
  // and is handed to the actions. The prefix keeps two lists on a page apart.
  const listId = useId()
  // Only 'hidden' takes a column off the cards; 'meta', an empty value and no value keep it.
  const meta = columns.filter((column) => column.mobile !== 'hidden')
  // Stays empty without `onSortChange`, and with it the sort picker is left out.
  const sortable = onSortChange ? columns.filter((column) => column.sortable) : []

  const renderLines = (row: T) => {
    // Each cell is rendered once and its result kept, for the test as well as for the drawing.
    const lines = meta.map((column) => ({ column, content: column.cell(row) }))
    // The set compares whole values: a '-' drops the line, but a 0 stays, and so does an element,
    // even one that draws nothing.
    const filledLines = lines.filter(({ content }) => !NOTHING.has(content))
    // An empty `dl` would still take up its bottom padding.
    if (filledLines.length === 0) return null
    return (
      <dl className="flex flex-col gap-1.5 px-4 pb-3">
        {filledLines.map(({ column, content }) => (
          <div key={column.key} className="flex items-baseline justify-between gap-4">
            <dt className="shrink-0 text-ink-faint">{column.mobileLabel ?? column.header}</dt>
            <dd
              className={cn(
                'wrap-anywhere min-w-0 text-right tabular-nums',
                column.className ?? 'text-ink-soft',
              )}
            >
              {content}
            </dd>
          </div>
        ))}
      </dl>
    )
  }
  // `measure` holds the attributes that `VirtualRows` hands over, and is absent in the plain list.
  // The gap between cards is padding of the `li`, so it is part of the element's own height, which
  // a margin would not be. Clicks on the checkbox are passed over by `rowProps`, which ignores
  // controls and labels; the actions need `stop` because the space between buttons is no control.
  const renderCard = (row: T, index: number, measure?: object) => (
    <li key={rowKey(row)} {...measure} className="pb-2">
      <div
        {...rowProps(row, onRowClick)}
        className={cn(
          'rounded-xl border border-line bg-surface text-sm',
          onRowClick && 'focus-ring cursor-pointer active:bg-canvas',
          selection?.has(row) && 'bg-brand-50/60',
          rowClassName?.(row),
        )}
      >
        {props.cover?.(row)}
        <div className="flex flex-wrap items-start gap-x-3 gap-y-2 px-4 pt-3 pb-3">
          {selection && (
            <Checkbox
              aria-label="Choose this entry"
              aria-describedby={`${listId}${index}`}
              className="pointer-coarse:-my-3 pointer-coarse:-ml-3"
              checked={selection.has(row)}
              onCheckedChange={(on) => selection.set([row], on)}
            />
          )}
          <div className="min-w-36 flex-1">
            <div id={`${listId}${index}`} className="wrap-anywhere font-medium text-ink">
              {primary(row)}
            </div>
            {secondary && <div className="wrap-anywhere line-clamp-2 text-ink-soft">{secondary(row)}</div>}
          </div>
          {trailing && <div className="ml-auto shrink-0 text-right tabular-nums">{trailing(row)}</div>}
        </div>
        {renderLines(row)}
        {actions && (
          // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks on the buttons from the card.
          // biome-ignore lint/a11y/useKeyWithClickEvents: the card takes no keys from the controls in it.
          <div
            onClick={stop}
            className="flex cursor-default flex-wrap items-center justify-end gap-1 border-line-soft border-t px-2 py-1.5 empty:hidden"
          >
            <RowTitleId value={`${listId}${index}`}>{actions(row)}</RowTitleId>
          </div>
        )}
      </div>
    </li>
  )
  // The picker appears from two items on. Choosing another column keeps the present direction,
  // while the button beside it flips it: ascending by name becomes descending by name.
  // Placeholders show only while there are no items, so a reload leaves the old cards in place.
  // With `maxHeight` the cards go through `VirtualRows`, whose spacer has to be an `li` because it
  // sits in the `ul`.
  return (
    <div
      ref={setScroller}
      tabIndex={needsTabStop ? 0 : undefined}
      className={cn('focus-ring min-w-0 overflow-y-auto', className)}
      style={{ maxHeight }}
    >
      {sortable.length > 0 && items.length > 1 && (
        <div className="flex items-center gap-2 pb-2">
          <Select
            aria-label="Sort by"
            placeholder="Sort by…"
            value={sort?.key ?? ''}
            options={sortable.map((column) => ({ value: column.key, label: column.header }))}
            onValueChange={(key) => onSortChange?.({ key, direction: sort?.direction ?? 'ascending' })}
          />
          {sort && (
            <IconButton
              variant="secondary"
              label={sort.direction === 'ascending' ? 'Ascending: turn round' : 'Descending: turn round'}
              icon={sort.direction === 'ascending' ? <ArrowUp /> : <ArrowDown />}
              onClick={() => onSortChange?.(nextOrder(sort.key, sort))}
            />
          )}
        </div>
      )}
      <ul aria-label={label} aria-busy={loading || undefined}>
        {loading && items.length === 0 ? (
          Array.from({ length: 4 }, (_, card) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the cards are all alike.
            <li key={card} className="mb-2 flex flex-col gap-3 rounded-xl border border-line bg-surface p-4">
              <Skeleton className="w-1/2" />
              <Skeleton className="h-3 w-3/4" />
            </li>
          ))
        ) : maxHeight ? (
          <VirtualRows
            items={items}
            scroller={scroller}
            rowHeight={120}
            spacer={(gap) => <li aria-hidden="true" {...gap} />}
          >
            {renderCard}
          </VirtualRows>
        ) : (
          items.map((row, index) => renderCard(row, index))
        )}
      </ul>
    </div>
  )
}
