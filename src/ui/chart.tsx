/*
 * Draws a card whose body is one of four things: the failure, a skeleton, an empty message, or a
 * figure with plot, legend and hidden table. The plot comes from a lazy import under `Suspense`,
 * while the legend and the table are built here from the same rows and series. The caller's props
 * decide everything, and no state is kept between renders.
 */
import { ChartColumn } from 'lucide-react'
import { Suspense } from 'react'
import { Card } from '@/ui/card'
import type { ChartProps } from '@/ui/chart-types'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { lazyPart } from '@/ui/lazy-part'
import { seriesColour } from '@/ui/series-colours'
import { Skeleton } from '@/ui/skeleton'

/**
 * Made once, outside the component: a lazy component created during a render would be a new type
 * each time, and React would mount the plot afresh.
 */
const ChartPlot = lazyPart(() => import('@/ui/chart-plot'))

/**
 * Groups digits by the reader's locale and keeps at most three decimals: in English 1234.5678
 * becomes 1,234.568.
 */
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
  emptyHint,
  failure,
  look = {},
  links,
  className,
}: ChartProps) {
  // A null, a missing field and a 0 all count as nothing, so rows of { sold: 0 } and { sold: null
  // } give the empty message, and a single 3 brings the plot. With no rows or no series `every` is
  // true as well.
  const isEmpty = rows.every((row) => series.every((one) => !row[one.key]))
  // A donut gets one entry per row, with the first series' figure as its amount; other kinds get
  // one per series. Only donut entries carry a `row`, so only they are wrapped in links. This runs
  // before the empty check below, which is why `series[0]` may be missing here.
  const legend =
    kind === 'donut'
      ? rows.map((row, index) => ({
          label: String(row[category]),
          amount: format(Number(row[series[0]?.key ?? ''])),
          colour: colourKey ? String(row[colourKey]) : seriesColour(index),
          row,
        }))
      : series.map((one, index) => ({
          label: one.legend ?? one.label,
          amount: '',
          colour: one.colour ?? seriesColour(index),
          row: undefined,
        }))
  // The order matters: a failure wins over loading, and loading over empty, or a chart still
  // waiting for its rows would say that there is nothing to show. The bodies share `height`, with
  // the legend added to it. One series needs no legend, but a donut has one even for a single
  // slice. Labels are the keys of the legend, so they have to differ.
  return (
    <Card title={title} description={description} actions={actions} className={className}>
      {failure ? (
        <div className="grid place-items-center" style={{ height }}>
          {failure}
        </div>
      ) : loading ? (
        <div role="status" aria-label="Loading">
          <ChartSkeleton height={height} />
        </div>
      ) : isEmpty ? (
        <div className="grid place-items-center" style={{ height }}>
          <EmptyState icon={<ChartColumn />} title={empty} description={emptyHint} className="py-0" />
        </div>
      ) : (
        <figure aria-label={title} className="relative flex flex-col gap-3">
          <div style={{ height }}>
            <Suspense fallback={<ChartSkeleton height={height} />}>
              <ChartPlot
                {...{ title, kind, rows, category, series, colourKey, format, stacked, height, look, links }}
                labels={labels}
                smooth={smooth}
              />
            </Suspense>
          </div>
          {(legend.length > 1 || kind === 'donut') && (
            <ul
              aria-hidden={!links}
              className={cn(
                'flex flex-wrap gap-x-4 gap-y-1 text-ink-soft text-xs',
                look.legendOnTop && 'order-first',
                kind === 'donut' && 'justify-center',
              )}
            >
              {legend.map((entry) => (
                <li key={entry.label} className="flex items-center gap-1.5">
                  <span className="size-2 rounded-full" style={{ background: entry.colour }} />
                  {links && entry.row ? links.wrap(entry.row, entry.label) : entry.label}
                  {entry.amount && <span className="font-medium text-ink tabular-nums">{entry.amount}</span>}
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

/**
 * Heights in percent that also serve as React keys, so no value may appear twice.
 */
const PLACEHOLDER_BARS = [40, 65, 50, 80, 60, 90, 70]

/**
 * Stands in both while the figures load and while the plot's code does, so the picture stays the
 * same from one wait to the next.
 */
function ChartSkeleton({ height }: { height: number }) {
  return (
    <div className="flex" style={{ height }}>
      {PLACEHOLDER_BARS.map((percent) => (
        <div key={percent} className="flex flex-1 flex-col items-center gap-2">
          <div className="flex w-full flex-1 items-end justify-center border-line border-b">
            <Skeleton className="w-3/5 rounded-b-none" style={{ height: `${percent}%` }} />
          </div>
          <Skeleton className="h-2.5 w-1/2" />
        </div>
      ))}
    </div>
  )
}

/**
 * `Required` makes `format` certain here: `Chart` has already filled in its default.
 */
type FiguresProps = Required<Pick<ChartProps, 'title' | 'rows' | 'category' | 'series' | 'format'>>

/** The same figures as a table: a picture says nothing to a screen reader. */
function FiguresForReaders({ title, rows, category, series, format }: FiguresProps) {
  // A null leaves its cell empty, while a 0 is written out as a figure. Rows are keyed by their
  // category, so two rows should not share a name.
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
