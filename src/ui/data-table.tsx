/*
 * Renders records as a table in a scrolling box, with headings that sort and optional cells for
 * choosing a row and for its buttons. Each item goes through `renderRow`, either directly or by
 * way of `VirtualRows` when `maxHeight` is set. Column widths adapt through data attributes on the
 * box: the `group-data-…/list` classes below take effect only while the matching attribute is
 * there. Sort order and chosen keys stay with the caller, and the controls report changes through
 * callbacks.
 */
import { ArrowDown, ArrowUp, ChevronsUpDown } from 'lucide-react'
import { useId, useState } from 'react'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { nextOrder, rowProps, stop, useSelection } from '@/ui/data-list-rows'
import type { ResponsiveDataListProps } from '@/ui/data-list-types'
import { RowTitleId } from '@/ui/row-title'
import { Skeleton } from '@/ui/skeleton'
import { TableCell, TableHeading } from '@/ui/table'
import { useFittedColumns } from '@/ui/use-fitted-columns'
import { useNeedsTabStop } from '@/ui/use-needs-tab-stop'
import { VirtualRows } from '@/ui/virtual-rows'

/**
 * The margin works with `clip` but not with `hidden`, so the two belong together.
 */
const CUT = 'overflow-clip text-ellipsis [overflow-clip-margin:4px]'
/**
 * An ellipsis on the cell does not reach into blocks inside it, so direct `div` and `p` children
 * get their own. The names are spelled out, not put together from `CUT`, because Tailwind only
 * finds classes that stand whole in the source.
 */
const EACH_LINE_CUT =
  '[&>:is(div,p)]:overflow-clip [&>:is(div,p)]:text-ellipsis [&>:is(div,p)]:[overflow-clip-margin:4px]'
// Lines that are cut off with an ellipsis, but not the focus ring of a control in them.
const CELL = `max-w-72 2xl:max-w-96 group-data-sparse/list:max-w-48 whitespace-nowrap ${CUT} ${EACH_LINE_CUT}`

/**
 * Goes on headings and cells alike, so that both keep the same side padding and stay in line.
 */
const CLOSE = 'group-data-close/list:px-2'

/**
 * Has to be on a column's heading and on its cells: hidden in one place only, the columns after it
 * would shift.
 */
const LEFT_OUT = 'group-data-sparse/list:hidden'

// Buttons side by side would hide the last columns. The width keeps icons from being stacked too.
const STACKED =
  'group-data-stacked/list:w-max group-data-stacked/list:max-w-36 group-data-stacked/list:flex-wrap group-data-stacked/list:whitespace-normal'

/**
 * Has to follow `CELL` in `cn`, where the later `whitespace-normal` replaces `whitespace-nowrap`.
 * The maximum width from `CELL` stays in force.
 */
const WRAPS = 'wrap-anywhere min-w-36 whitespace-normal'

/** Where the columns are wider than the window, a row's buttons stay in view and the last figures go under them. */
const ACTIONS =
  'sticky right-0 bg-surface print:hidden before:pointer-events-none before:absolute before:inset-y-0 before:right-full before:w-3 before:bg-linear-to-l before:from-surface'

/** A `ResponsiveDataList` on wide screens. */
export function DataTable<T>(props: ResponsiveDataListProps<T>) {
  const { items, columns, rowKey, actions, actionsHeader = '', onRowClick, rowClassName, className } = props
  const { label, loading = false, sort, onSortChange, maxHeight } = props
  // Kept as state so that the hooks below run again with the element once it is mounted; in the
  // first render it is null.
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const needsTabStop = useNeedsTabStop(scroller)
  useFittedColumns(scroller, items)
  // Null without both selection props, and then neither head nor rows have a box. The box in the
  // head covers the `items` given here: 3 of 10 chosen show it as mixed, and chosen keys that are
  // not among the items are left alone.
  const selection = useSelection(props)
  // Together with the row's index it is the id of the first column's cell, which describes the
  // row's checkbox and is handed to its actions. The first column should therefore be the one that
  // names the row.
  const listId = useId()
  // Counts the cells of a full row, for placeholders and spacers that span it: 5 columns with
  // actions and selection make 7. Any further cell added to the rows has to be counted here too.
  const width = columns.length + (actions ? 1 : 0) + (selection ? 1 : 0)

  // `rowProps` sits on the `tr` because the arrow keys move the focus to the neighbouring element;
  // a spacer row has no tab index, so the focus stops there. The checkbox and action cells stop
  // clicks, or one just beside a control would open the row. Wrapped text gets a `span` of its
  // own, since clamping changes the display type and would break a table cell. The action cell
  // needs opaque colours, also when hovered or selected, as other cells slide under it.
  const renderRow = (row: T, index: number, measure?: object) => (
    <tr
      key={rowKey(row)}
      {...measure}
      {...rowProps(row, onRowClick)}
      aria-selected={selection?.has(row)}
      className={cn(
        'group/row hover:bg-canvas aria-selected:bg-brand-50/60',
        onRowClick && 'focus-ring-inside cursor-pointer',
        rowClassName?.(row),
      )}
    >
      {selection && (
        <TableCell className="w-10 py-0 pr-0" onClick={stop}>
          <Checkbox
            aria-label="Choose this row"
            aria-describedby={`${listId}${index}`}
            checked={selection.has(row)}
            onCheckedChange={(on) => selection.set([row], on)}
          />
        </TableCell>
      )}
      {columns.map((column, position) => (
        <TableCell
          key={column.key}
          id={position === 0 ? `${listId}${index}` : undefined}
          numeric={column.numeric}
          className={cn(
            CELL,
            CLOSE,
            column.wraps && WRAPS,
            column.className ?? 'text-ink-soft',
            column.tablet && LEFT_OUT,
          )}
        >
          {column.wraps ? <span className="line-clamp-2">{column.cell(row)}</span> : column.cell(row)}
        </TableCell>
      ))}
      {actions && (
        <TableCell
          className={cn(
            ACTIONS,
            'cursor-default whitespace-nowrap py-1 text-right group-hover/row:bg-canvas group-aria-selected/row:bg-brand-50',
          )}
          onClick={stop}
        >
          <div className={cn('inline-flex items-center justify-end gap-1', STACKED)}>
            <RowTitleId value={`${listId}${index}`}>{actions(row)}</RowTitleId>
          </div>
        </TableCell>
      )}
    </tr>
  )

  // Only with `maxHeight` can rows be absent from the DOM, so only then are they numbered for
  // screen readers. The header is row 1: 500 items give a count of 501, the first item is row 2
  // and the last is 501. A heading that is not sorted by starts ascending, and further clicks
  // alternate. Placeholder rows show only while there are no items, so a reload keeps the old
  // ones. The spacer is a whole row, because a `tbody` takes nothing else.
  return (
    <div
      ref={setScroller}
      tabIndex={needsTabStop ? 0 : undefined}
      className={cn(
        'group/list focus-ring relative min-w-0 overflow-auto rounded-xl border border-line bg-surface',
        // What gets the focus is scrolled out from under them.
        actions && 'scroll-pr-40',
        className,
      )}
      style={{ maxHeight }}
    >
      <table
        aria-label={label}
        aria-busy={loading || undefined}
        aria-rowcount={maxHeight ? items.length + 1 : undefined}
        className="w-full border-separate border-spacing-0 text-left text-sm"
      >
        <thead className={cn(maxHeight && 'sticky top-0 z-10 bg-surface')}>
          <tr>
            {selection && (
              <TableHeading className="w-10 pr-0">
                <Checkbox
                  aria-label="Choose all rows"
                  checked={selection.all}
                  indeterminate={selection.some}
                  onCheckedChange={(on) => selection.set(items, on)}
                />
              </TableHeading>
            )}
            {columns.map((column) => (
              <TableHeading
                key={column.key}
                numeric={column.numeric}
                aria-sort={sort?.key === column.key ? sort.direction : undefined}
                className={cn(CLOSE, column.headerClassName, column.tablet && LEFT_OUT)}
              >
                {column.sortable && onSortChange ? (
                  <button
                    type="button"
                    onClick={() => onSortChange(nextOrder(column.key, sort))}
                    className={cn(
                      'focus-ring group/sort -mx-1 inline-flex h-7 items-center gap-1 rounded-md px-1 hover:text-ink [&_svg]:size-3',
                      column.numeric && 'flex-row-reverse',
                    )}
                  >
                    {column.header}
                    {sort?.key !== column.key ? (
                      <ChevronsUpDown className="opacity-40 group-hover/sort:opacity-100" />
                    ) : sort.direction === 'ascending' ? (
                      <ArrowUp className="text-ink" />
                    ) : (
                      <ArrowDown className="text-ink" />
                    )}
                  </button>
                ) : (
                  column.header
                )}
              </TableHeading>
            ))}
            {actions && (
              <TableHeading className={cn(ACTIONS, 'text-right')}>
                {actionsHeader || <span className="sr-only">Actions</span>}
              </TableHeading>
            )}
          </tr>
        </thead>
        <tbody>
          {loading && items.length === 0 ? (
            Array.from({ length: 6 }, (_, row) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike.
              <tr key={row}>
                <TableCell colSpan={width}>
                  <Skeleton className="my-0.5" />
                </TableCell>
              </tr>
            ))
          ) : maxHeight ? (
            <VirtualRows
              items={items}
              scroller={scroller}
              rowHeight={41}
              spacer={(gap) => (
                <tr>
                  <td colSpan={width} {...gap} />
                </tr>
              )}
            >
              {(row, index, measure) => renderRow(row, index, { ...measure, 'aria-rowindex': index + 2 })}
            </VirtualRows>
          ) : (
            items.map((row, index) => renderRow(row, index))
          )}
        </tbody>
      </table>
    </div>
  )
}
