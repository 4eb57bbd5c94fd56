import { ArrowDown, ArrowUp, ChevronsUpDown } from 'lucide-react'
import { type CSSProperties, type KeyboardEvent, type MouseEvent, type ReactNode, useState } from 'react'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Select } from '@/ui/select'
import { Skeleton } from '@/ui/skeleton'
import { TableCell, TableHeading } from '@/ui/table'
import { useMediaQuery } from '@/ui/use-media-query'
import { VirtualRows } from '@/ui/virtual-rows'

export interface DataListColumn<T> {
  key: string
  header: string
  cell: (row: T) => ReactNode
  /** The cell's text style; grey text without it. */
  className?: string
  headerClassName?: string
  /** Whether cards show the column, as a line with its label. */
  mobile?: 'meta' | 'hidden' | ''
  mobileLabel?: string
  /** Figures, set under each other at the right. */
  numeric?: boolean
  /** The heading asks `onSortChange` for this column's order. */
  sortable?: boolean
}

export interface SortOrder {
  key: string
  direction: 'ascending' | 'descending'
}

export interface ResponsiveDataListProps<T> {
  items: readonly T[]
  columns: readonly DataListColumn<T>[]
  rowKey: (row: T) => string | number
  /** Title of the row's card on narrow screens; `secondary` stands under it, `trailing` at its right. */
  primary: (row: T) => ReactNode
  secondary?: (row: T) => ReactNode
  trailing?: (row: T) => ReactNode
  actions?: (row: T) => ReactNode
  actionsHeader?: string
  onRowClick?: (row: T) => void
  /** Shown in the list's place when there are no items. */
  empty?: ReactNode
  rowClassName?: (row: T) => string
  className?: string
  /** What the list holds, for screen readers. */
  label?: string
  /** The first load: rows of the same shape stand in while there are no items. */
  loading?: boolean
  sort?: SortOrder | null
  onSortChange?: (sort: SortOrder) => void
  /** Keys of the chosen rows; with it every row has a box to choose it. */
  selected?: ReadonlySet<string | number>
  onSelectedChange?: (selected: Set<string | number>) => void
  /** A CSS height, "60dvh": the list scrolls in a box under a head that stays, and draws only the rows in sight. */
  maxHeight?: string
}

// One line, cut off with an ellipsis, but not the focus ring of a control in it.
const CELL = 'max-w-96 overflow-clip text-ellipsis whitespace-nowrap [overflow-clip-margin:4px]'

const INTERACTIVE = 'a, button, input, select, textarea, label, [role="menuitem"]'

/** What a row needs to be opened by pointer and keyboard, without taking what is meant for the controls in it. */
function rowProps<T>(row: T, onRowClick: ((row: T) => void) | undefined) {
  if (!onRowClick) return {}
  return {
    tabIndex: 0,
    onClick: (event: MouseEvent<HTMLElement>) => {
      const target = event.target instanceof Element ? event.target : null
      const control = target?.closest(INTERACTIVE)
      // React also reports clicks in menus and dialogs that the row opened, which stand elsewhere in the page.
      if (!target || !event.currentTarget.contains(target) || control) return
      if (getSelection()?.type === 'Range') return
      onRowClick(row)
    },
    onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
      if (event.target !== event.currentTarget) return
      if (event.key === 'Enter') onRowClick(row)
      const step = event.key === 'ArrowDown' ? 'nextElementSibling' : 'previousElementSibling'
      const next = event.key.startsWith('Arrow') ? event.currentTarget[step] : null
      if (next instanceof HTMLElement && next.tabIndex === 0) {
        event.preventDefault()
        next.focus()
      }
    },
  }
}

const stop = (event: MouseEvent) => event.stopPropagation()

/** A table from 768 px up, cards below. */
export function ResponsiveDataList<T>(props: ResponsiveDataListProps<T>) {
  const wide = useMediaQuery('(min-width: 768px)')
  if (props.items.length === 0 && !props.loading && props.empty !== undefined) return props.empty
  return wide ? <DataTable {...props} /> : <DataCards {...props} />
}

function useSelection<T>({ items, rowKey, selected, onSelectedChange }: ResponsiveDataListProps<T>) {
  if (!selected || !onSelectedChange) return null
  const chosen = items.filter((row) => selected.has(rowKey(row))).length
  const set = (rows: readonly T[], on: boolean) => {
    const next = new Set(selected)
    for (const row of rows) on ? next.add(rowKey(row)) : next.delete(rowKey(row))
    onSelectedChange(next)
  }
  return {
    all: chosen > 0 && chosen === items.length,
    some: chosen > 0 && chosen < items.length,
    has: (row: T) => selected.has(rowKey(row)),
    set,
  }
}

const nextOrder = (key: string, sort: SortOrder | null | undefined): SortOrder => ({
  key,
  direction: sort?.key === key && sort.direction === 'ascending' ? 'descending' : 'ascending',
})

function DataTable<T>(props: ResponsiveDataListProps<T>) {
  const { items, columns, rowKey, actions, actionsHeader = '', onRowClick, rowClassName, className } = props
  const { label, loading = false, sort, onSortChange, maxHeight } = props
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const selection = useSelection(props)
  const width = columns.length + (actions ? 1 : 0) + (selection ? 1 : 0)

  const renderRow = (row: T, measure?: object) => (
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
            checked={selection.has(row)}
            onCheckedChange={(on) => selection.set([row], on)}
          />
        </TableCell>
      )}
      {columns.map((column) => (
        <TableCell
          key={column.key}
          numeric={column.numeric}
          className={cn(CELL, column.className ?? 'text-ink-soft')}
        >
          {column.cell(row)}
        </TableCell>
      ))}
      {actions && (
        <TableCell className="cursor-default whitespace-nowrap py-1 text-right" onClick={stop}>
          <div className="inline-flex items-center justify-end gap-1">{actions(row)}</div>
        </TableCell>
      )}
    </tr>
  )

  return (
    <div
      ref={setScroller}
      className={cn('relative min-w-0 overflow-auto rounded-xl border border-line bg-surface', className)}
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
                className={column.headerClassName}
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
              <TableHeading className="text-right">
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
              spacer={(height) => (
                <tr>
                  <td colSpan={width} style={{ height, padding: 0 }} />
                </tr>
              )}
            >
              {(row, index, measure) => renderRow(row, { ...measure, 'aria-rowindex': index + 2 })}
            </VirtualRows>
          ) : (
            items.map((row) => renderRow(row))
          )}
        </tbody>
      </table>
    </div>
  )
}

function DataCards<T>(props: ResponsiveDataListProps<T>) {
  const { items, columns, rowKey, primary, secondary, trailing, actions, onRowClick, rowClassName } = props
  const { label, loading = false, sort, onSortChange, maxHeight, className } = props
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const selection = useSelection(props)
  const meta = columns.filter((column) => column.mobile !== 'hidden')
  const sortable = onSortChange ? columns.filter((column) => column.sortable) : []

  const renderCard = (row: T, measure?: object) => (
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
        <div className="flex items-start gap-3 px-4 pt-3 pb-3">
          {selection && (
            <Checkbox
              aria-label="Choose this entry"
              className="-my-3 -ml-3"
              checked={selection.has(row)}
              onCheckedChange={(on) => selection.set([row], on)}
            />
          )}
          <div className="min-w-0 flex-1">
            <div className="truncate font-medium text-ink">{primary(row)}</div>
            {secondary && <div className="truncate text-ink-soft">{secondary(row)}</div>}
          </div>
          {trailing && <div className="shrink-0 text-right tabular-nums">{trailing(row)}</div>}
        </div>
        {meta.length > 0 && (
          <dl className="flex flex-col gap-1.5 px-4 pb-3">
            {meta.map((column) => (
              <div key={column.key} className="flex items-baseline justify-between gap-4">
                <dt className="shrink-0 text-ink-faint">{column.mobileLabel ?? column.header}</dt>
                <dd
                  className={cn(
                    'min-w-0 truncate text-right tabular-nums',
                    column.className ?? 'text-ink-soft',
                  )}
                >
                  {column.cell(row)}
                </dd>
              </div>
            ))}
          </dl>
        )}
        {actions && (
          // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks on the buttons from the card.
          // biome-ignore lint/a11y/useKeyWithClickEvents: the card takes no keys from the controls in it.
          <div
            onClick={stop}
            className="flex cursor-default flex-wrap items-center justify-end gap-1 border-line-soft border-t px-2 py-1.5"
          >
            {actions(row)}
          </div>
        )}
      </div>
    </li>
  )
  const spacer = (height: number): ReactNode => (
    <li aria-hidden="true" style={{ height } satisfies CSSProperties} />
  )

  return (
    <div ref={setScroller} className={cn('min-w-0 overflow-y-auto', className)} style={{ maxHeight }}>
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
          <VirtualRows items={items} scroller={scroller} rowHeight={120} spacer={spacer}>
            {(row, _, measure) => renderCard(row, measure)}
          </VirtualRows>
        ) : (
          items.map((row) => renderCard(row))
        )}
      </ul>
    </div>
  )
}
