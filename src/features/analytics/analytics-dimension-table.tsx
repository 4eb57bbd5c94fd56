/*
 * Shows one analytics breakdown, such as sources or devices, as a titled card with a name column
 * and one figure column. The caller supplies the rows in display order and the function that turns
 * a row into its figure, so the table neither sorts nor formats. Paging happens in memory over the
 * rows already passed in.
 */
import type { ReactNode } from 'react'
import { CompactPagination } from '@/shared/lists/compact-pagination'
import { useListState } from '@/shared/lists/use-list-state'
import { Card } from '@/ui/card'
import { Table, TableCell, TableHeading } from '@/ui/table'
import type { AnalyticsDimensionRow } from './analytics-summary'

/**
 * Also the threshold for the pager: 8 rows fit on one page and get no footer, while a ninth brings
 * it in.
 */
const ANALYTICS_TABLE_PAGE_SIZE = 8

interface AnalyticsDimensionTableProps {
  title: string
  rows: AnalyticsDimensionRow[]
  valueLabel: string
  /**
   * Returns the finished cell text, so rounding, units and currency are up to the caller.
   */
  value: (row: AnalyticsDimensionRow) => string
  /**
   * Receives the row's key and not its label, because a label can be empty; the name cell then
   * falls back to the key too.
   */
  icon?: (key: string) => ReactNode
}

export function AnalyticsDimensionTable({
  title,
  rows,
  valueLabel,
  value,
  icon,
}: AnalyticsDimensionTableProps) {
  // Each table has its own list state, so turning a page in one card leaves the others where they
  // are.
  const list = useListState({ filters: {}, pageSize: ANALYTICS_TABLE_PAGE_SIZE })
  const footer = rows.length > ANALYTICS_TABLE_PAGE_SIZE && (
    <CompactPagination label={title} {...list.pagination(rows.length)} />
  )
  return (
    <Card title={title} footer={footer}>
      {rows.length === 0 ? (
        <p className="py-6 text-center text-ink-soft text-sm">No data for this period yet.</p>
      ) : (
        <Table aria-label={title}>
          <thead>
            <tr>
              <TableHeading>Name</TableHeading>
              <TableHeading numeric>{valueLabel}</TableHeading>
            </tr>
          </thead>
          <tbody>
            {list.pageOf(rows).map((row) => (
              <tr key={row.key}>
                <TableCell className="w-1/2 max-w-0">
                  <span className="flex items-center gap-2 [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-ink-faint">
                    {icon?.(row.key)}
                    <span className="truncate">{row.label || row.key}</span>
                  </span>
                </TableCell>
                <TableCell numeric>{value(row)}</TableCell>
              </tr>
            ))}
          </tbody>
        </Table>
      )}
    </Card>
  )
}
