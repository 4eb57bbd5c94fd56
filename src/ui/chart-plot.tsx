import {
  Area,
  AreaChart,
  Bar,
  BarChart,
  CartesianGrid,
  Cell,
  Line,
  LineChart,
  Pie,
  PieChart,
  ResponsiveContainer,
  Tooltip,
  type TooltipContentProps,
  XAxis,
  YAxis,
} from 'recharts'
import type { ChartProps } from '@/ui/chart-types'
import { POPUP } from '@/ui/popup-styles'
import { seriesColour } from '@/ui/series-colours'

type PlotProps = Required<
  Pick<
    ChartProps,
    'title' | 'kind' | 'rows' | 'category' | 'series' | 'format' | 'stacked' | 'height' | 'look'
  >
> &
  Pick<ChartProps, 'colourKey' | 'labels' | 'smooth'>

const TICK = { fill: 'var(--mv-ink-faint)', fontSize: 12 }
/** A line begins and ends at the edges, where half of its first and last name would not fit. */
const ROOM_FOR_ENDS = { left: 16, right: 16 }
const SLANTED = { interval: 0, angle: -40, textAnchor: 'end', height: 92 } as const
const compact = new Intl.NumberFormat(undefined, { notation: 'compact', maximumFractionDigits: 2 })

export default function ChartPlot({
  title,
  kind,
  rows,
  category,
  series,
  colourKey,
  format,
  labels = {},
  smooth = false,
  stacked,
  height,
  look,
}: PlotProps) {
  const data = rows.map((row) => ({ ...row }))
  const tooltip = (
    <Tooltip
      isAnimationActive={false}
      cursor={{ fill: 'var(--mv-line-soft)', stroke: 'var(--mv-line-strong)' }}
      content={(props) => (
        <Reading
          {...props}
          label={
            props.label === undefined ? undefined : (labels.heading?.(String(props.label)) ?? props.label)
          }
          format={format}
        />
      )}
    />
  )
  const colour = (index: number) => series[index]?.colour ?? seriesColour(index)
  const cells = rows.map((row, index) => (
    <Cell key={String(row[category])} fill={colourKey ? String(row[colourKey]) : seriesColour(index)} />
  ))

  if (kind === 'donut') {
    const [first] = series
    if (!first) return null
    return (
      <ResponsiveContainer width="100%" height={height}>
        <PieChart aria-label={title}>
          <Pie
            data={data}
            dataKey={first.key}
            nameKey={category}
            innerRadius={55}
            outerRadius={85}
            paddingAngle={rows.length > 1 ? 2 : 0}
            stroke="none"
            rootTabIndex={-1}
            isAnimationActive={false}
          >
            {cells}
          </Pie>
          {tooltip}
        </PieChart>
      </ResponsiveContainer>
    )
  }

  const lying = kind === 'horizontal-bar'
  const names = {
    dataKey: category,
    tickFormatter: labels.category,
    tick: TICK,
    tickLine: false,
    axisLine: false,
  }
  const amounts = {
    tick: TICK,
    tickLine: false,
    axisLine: false,
    tickFormatter: (value: number) => labels.value?.(value) ?? compact.format(value),
    ...(look.wholeNumbers && { allowDecimals: false, domain: [0, 'dataMax'] as const }),
  }
  const curve = smooth ? 'monotone' : 'linear'
  // A single point makes no line.
  const dot = (look.dots || rows.length === 1) && {
    r: rows.length === 1 ? 5 : rows.length > 45 ? 1.5 : 3,
    strokeWidth: 0,
    fillOpacity: 1,
  }
  const frame = { data, 'aria-label': title, margin: { top: 8, right: 8, bottom: 0, left: 0 } }
  const grid = (
    <CartesianGrid
      vertical={lying}
      horizontal={!lying}
      stroke="var(--mv-line-soft)"
      strokeDasharray={look.dashedGrid ? '3 3' : undefined}
    />
  )
  const stackId = stacked ? 'all' : undefined
  const Frame = kind === 'line' ? LineChart : kind === 'area' ? AreaChart : BarChart
  return (
    <ResponsiveContainer width="100%" height={height}>
      <Frame {...frame} layout={lying ? 'vertical' : 'horizontal'}>
        {grid}
        {lying ? (
          <XAxis type="number" {...amounts} />
        ) : (
          <XAxis
            {...names}
            interval="equidistantPreserveStart"
            minTickGap={16}
            padding={kind === 'bar' ? undefined : ROOM_FOR_ENDS}
            {...(look.slantedNames && SLANTED)}
          />
        )}
        {lying ? (
          <YAxis type="category" width={120} {...names} interval={0} />
        ) : (
          <YAxis width={labels.value ? 'auto' : 44} {...amounts} />
        )}
        {tooltip}
        {series.map((one, index) => {
          const shared = { dataKey: one.key, name: one.label, isAnimationActive: false, fill: colour(index) }
          if (kind === 'line') {
            return (
              <Line
                key={one.key}
                {...shared}
                stroke={colour(index)}
                strokeWidth={2}
                strokeDasharray={one.dashed ? '5 5' : undefined}
                dot={dot}
                type={curve}
              />
            )
          }
          if (kind === 'area') {
            return (
              <Area
                key={one.key}
                {...shared}
                stroke={colour(index)}
                strokeWidth={2}
                fillOpacity={0.12}
                stackId={stackId}
                dot={dot}
                type={curve}
              />
            )
          }
          return (
            <Bar key={one.key} {...shared} stackId={stackId} maxBarSize={32} radius={stacked ? 0 : 3}>
              {colourKey && cells}
            </Bar>
          )
        })}
      </Frame>
    </ResponsiveContainer>
  )
}

/** What stands under the pointer, in words. */
function Reading({
  active,
  label,
  payload,
  format,
}: TooltipContentProps & { format: (value: number) => string }) {
  if (!active || payload.length === 0) return null
  return (
    <div className={`${POPUP} px-3 py-2 text-xs`}>
      {label !== undefined && <p className="mb-1 text-ink-faint">{label}</p>}
      {payload.map((entry) => (
        <p key={String(entry.dataKey ?? entry.name)} className="flex items-center gap-2">
          <span className="size-2 rounded-full" style={{ background: entry.payload?.fill ?? entry.color }} />
          <span className="text-ink-soft">{entry.name}</span>
          <span className="ml-auto pl-3 font-medium tabular-nums">{format(Number(entry.value))}</span>
        </p>
      ))}
    </div>
  )
}
