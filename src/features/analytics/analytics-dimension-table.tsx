import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Card } from '@/ui/card'
import { IconButton } from '@/ui/icon-button'
import { pageCount, pageRange, pageRows } from '@/ui/pagination'
import { Table, TableCell, TableHeading } from '@/ui/table'
import type { AnalyticsDimensionRow } from './analytics-summary'

const ANALYTICS_TABLE_PAGE_SIZE = 8

interface AnalyticsDimensionTableProps {
  title: string
  rows: AnalyticsDimensionRow[]
  valueLabel: string
  value: (row: AnalyticsDimensionRow) => string
  icon?: (key: string) => ReactNode
}

export function AnalyticsDimensionTable({
  title,
  rows,
  valueLabel,
  value,
  icon,
}: AnalyticsDimensionTableProps) {
  const [chosenPage, setPage] = useState(1)
  const pages = pageCount(rows.length, ANALYTICS_TABLE_PAGE_SIZE)
  const page = Math.min(chosenPage, pages)
  const { first, last } = pageRange(page, rows.length, ANALYTICS_TABLE_PAGE_SIZE)
  const footer = pages > 1 && (
    <div className="flex w-full items-center gap-2 text-ink-soft text-sm tabular-nums">
      <p className="mr-auto">{`Showing ${first}–${last} of ${rows.length}`}</p>
      <IconButton
        label="Previous page"
        icon={<ChevronLeft />}
        size="sm"
        disabled={page === 1}
        onClick={() => setPage(page - 1)}
      />
      {`${page} / ${pages}`}
      <IconButton
        label="Next page"
        icon={<ChevronRight />}
        size="sm"
        disabled={page === pages}
        onClick={() => setPage(page + 1)}
      />
    </div>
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
            {pageRows(rows, page, ANALYTICS_TABLE_PAGE_SIZE).map((row) => (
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
