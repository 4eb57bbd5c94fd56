/*
 * Shows a list that is already loaded as a table in a card, one page at a time. `useListState`
 * keeps the current page, cuts the rows for it and supplies the props of the pagination below.
 * Until there are items, a skeleton or the caller's failure message stands in the card instead.
 */
import type { ReactNode } from 'react'
import { CompactPagination } from '@/shared/lists/compact-pagination'
import { useListState } from '@/shared/lists/use-list-state'
import { Card } from '@/ui/card'
import { Skeleton } from '@/ui/skeleton'
import { Table, TableCell, TableHeading } from '@/ui/table'

interface PaginatedListProps<Item> {
  title: string
  description?: ReactNode
  /** Undefined while loading. */
  items: readonly Item[] | undefined
  /** The first column names the item; the others are figures. */
  columns: readonly string[]
  /**
   * Must return its cells in the order of `columns`: the position gives a cell its key and its
   * alignment as a figure.
   */
  renderItem: (item: Item) => ReactNode[]
  pageSize?: number
  /** Takes the table's place when its rows could not be loaded. */
  failure?: ReactNode
}

/** A titled table of figures, paged in memory. */
export function PaginatedList<Item>({
  title,
  description,
  items,
  columns,
  renderItem,
  pageSize = 10,
  failure,
}: PaginatedListProps<Item>) {
  // Called before the early return, because React needs the same hooks on every render.
  const list = useListState({ filters: {}, pageSize })
  // A failure wins even when items are present. An empty array is not loading: it gets the table
  // with its "No items" row.
  if (failure || !items) {
    return <Card title={title}>{failure || <ListSkeleton />}</Card>
  }
  // The list can shrink while a later page is open: someone on page 3 goes back to page 1 when
  // only one page is left, instead of seeing no rows.
  if (list.page > list.rangeOf(items.length).pages) list.setPage(1)
  return (
    <Card flush title={title} description={description}>
      <Table aria-label={title}>
        <thead>
          <tr>
            {columns.map((column, index) => (
              <TableHeading key={column} numeric={index > 0}>
                {column}
              </TableHeading>
            ))}
          </tr>
        </thead>
        <tbody>
          {list.pageOf(items).map((item, row) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the rows hold no state.
            <tr key={row}>
              {renderItem(item).map((cell, index) => (
                <TableCell
                  key={columns[index]}
                  numeric={index > 0}
                  className={index > 0 ? 'whitespace-nowrap' : 'w-full min-w-32 max-w-0'}
                >
                  {cell}
                </TableCell>
              ))}
            </tr>
          ))}
          {items.length === 0 && (
            <tr>
              <TableCell colSpan={columns.length} className="py-10 text-center text-ink-soft">
                No items to show.
              </TableCell>
            </tr>
          )}
        </tbody>
      </Table>
      <CompactPagination
        label={title}
        className="gap-1 border-line-soft border-t py-2 pr-3 pl-5"
        {...list.pagination(items.length)}
      />
    </Card>
  )
}

function ListSkeleton() {
  // The label and the status role tell screen readers about the loading, which the grey bars show
  // only to the eye.
  return (
    <div role="status" aria-label="Loading" className="flex flex-col gap-5 py-2">
      {[1, 2, 3, 4, 5].map((row) => (
        <div key={row} className="flex gap-6">
          <Skeleton className="flex-1" />
          <Skeleton className="w-12" />
          <Skeleton className="w-12" />
        </div>
      ))}
    </div>
  )
}
