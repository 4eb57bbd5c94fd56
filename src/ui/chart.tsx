import { lazy, Suspense } from 'react'
import { Card } from '@/ui/card'
import type { ChartProps } from '@/ui/chart-types'
import { EmptyState } from '@/ui/empty-state'
import { seriesColour } from '@/ui/series-colours'
import { Skeleton } from '@/ui/skeleton'

const ChartPlot = lazy(() => import('@/ui/chart-plot'))

const plain = (value: number) => value.toLocaleString()

/** A chart with its title and legend. The drawing part is loaded when the first chart is shown. */
export function Chart({
  title,
  description,
  actions,
  kind = 'bar',
  rows,
  category,
  series,
  colourKey,
  format = plain,
  labels,
  smooth,
  stacked = false,
  height = 240,
  loading = false,
  empty = 'Nothing to show for this period',
  className,
}: ChartProps) {
  const isEmpty = rows.every((row) => series.every((one) => !row[one.key]))
  const legend =
    kind === 'donut'
      ? rows.map((row, index) => ({
          label: String(row[category]),
          colour: colourKey ? String(row[colourKey]) : seriesColour(index),
        }))
      : series.map((one, index) => ({ label: one.label, colour: one.colour ?? seriesColour(index) }))
  return (
    <Card title={title} description={description} actions={actions} className={className}>
      {loading ? (
        <div role="status" aria-label="Loading">
          <Skeleton style={{ height }} />
        </div>
      ) : isEmpty ? (
        <div className="grid place-items-center" style={{ height }}>
          <EmptyState title={empty} className="py-0" />
        </div>
      ) : (
        <figure aria-label={title}>
          <div style={{ height }}>
            <Suspense fallback={<Skeleton style={{ height }} />}>
              <ChartPlot
                {...{ title, kind, rows, category, series, colourKey, format, stacked, height }}
                labels={labels}
                smooth={smooth}
              />
            </Suspense>
          </div>
          {legend.length > 1 && (
            <ul aria-hidden="true" className="mt-3 flex flex-wrap gap-x-4 gap-y-1 text-ink-soft text-xs">
              {legend.map((entry) => (
                <li key={entry.label} className="flex items-center gap-1.5">
                  <span className="size-2 rounded-full" style={{ background: entry.colour }} />
                  {entry.label}
                </li>
              ))}
            </ul>
          )}
          <FiguresForReaders {...{ title, rows, category, series, format }} />
        </figure>
      )}
    </Card>
  )
}

type FiguresProps = Required<Pick<ChartProps, 'title' | 'rows' | 'category' | 'series' | 'format'>>

/** The same figures as a table: a picture says nothing to a screen reader. */
function FiguresForReaders({ title, rows, category, series, format }: FiguresProps) {
  return (
    <div className="sr-only">
      <table>
        <caption>{title}</caption>
        <thead>
          <tr>
            <th scope="col">{category}</th>
            {series.map((one) => (
              <th key={one.key} scope="col">
                {one.label}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr key={String(row[category])}>
              <th scope="row">{row[category]}</th>
              {series.map((one) => (
                <td key={one.key}>{row[one.key] === null ? '' : format(Number(row[one.key]))}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
