/*
 * Turns a chart spec into a Recharts drawing. `AssistantChart` picks one of three plots by `kind`
 * and puts it in a container that follows the available width. The plots take their axes, tooltip,
 * legend and colours from shared helpers, so a change there reaches all the plots that use them.
 * `expanded` allows larger text, longer labels and more detail, and turning `animate` off draws
 * the final shape at once.
 */
import {
  Bar,
  BarChart,
  CartesianGrid,
  Legend,
  Line,
  LineChart,
  Pie,
  PieChart,
  ResponsiveContainer,
  Tooltip,
  XAxis,
  YAxis,
} from 'recharts'
import type { AssistantChartSpec } from '@/services/assistant/assistant-conversations'
import { formatChartDay, formatChartValue, truncateLabel } from './chart-format'

// Plain colours, not theme tokens: the drawing is also serialised into a picture, away from any style sheet.
const ASSISTANT_CHART_PALETTE = [
  '#3B82F6',
  '#10B981',
  '#F59E0B',
  '#EF4444',
  '#8B5CF6',
  '#06B6D4',
  '#EC4899',
  '#84CC16',
]
const TEXT_COLOUR = '#6B7280'
const GRID = { strokeDasharray: '3 3', stroke: '#F3F4F6' }

/**
 * Starts again after the last colour: with eight in the palette, index 8 gets the first one.
 */
const colourOf = (index: number) => ASSISTANT_CHART_PALETTE[index % ASSISTANT_CHART_PALETTE.length]

interface PlotProps {
  chart: AssistantChartSpec
  expanded: boolean
  animate: boolean
}

const assistantChartTooltipProps = (
  { xKey, valueFormat, currency }: AssistantChartSpec,
  expanded: boolean,
) => ({
  cursor: { fill: 'rgba(59,130,246,0.06)' },
  contentStyle: {
    background: '#fff',
    border: '1px solid #E5E7EB',
    borderRadius: 8,
    boxShadow: '0 2px 8px rgba(0,0,0,0.08)',
    fontSize: expanded ? 13 : 12,
  },
  // The series' own colours can't be read as text.
  itemStyle: { color: '#374151' },
  // Only a key of exactly 'day' is treated as a date. Other labels are shown as text, and a
  // missing one as nothing.
  labelFormatter: (label: unknown) => (xKey === 'day' ? formatChartDay(label) : String(label ?? '')),
  // The last argument turns shortening off, so a point that the axis marks as 12k shows its full
  // number here.
  formatter: (value: unknown) => formatChartValue(value, valueFormat, currency, false),
})

/**
 * The default length is infinite, which leaves names uncut. A null `itemSorter` keeps entries in
 * the order of the series or sectors instead of sorting them.
 */
const legendProps = (expanded: boolean, longest = Number.POSITIVE_INFINITY) => ({
  iconType: 'circle' as const,
  iconSize: 7,
  itemSorter: null,
  formatter: (name: unknown) => (
    <span style={{ color: TEXT_COLOUR, fontSize: expanded ? 12 : 10 }}>{truncateLabel(name, longest)}</span>
  ),
})

/**
 * Describes the axes by role and not as x and y, because horizontal bars put the values on the x
 * axis and the categories on the y axis.
 */
function axesOf({ xKey, valueFormat, currency }: AssistantChartSpec, expanded: boolean) {
  const look = { tick: { fill: TEXT_COLOUR, fontSize: expanded ? 12 : 10 }, axisLine: false, tickLine: false }
  return {
    categories: {
      ...look,
      type: 'category' as const,
      dataKey: xKey,
      tickFormatter: (label: unknown) =>
        xKey === 'day' ? formatChartDay(label) : truncateLabel(label, expanded ? 28 : 12),
    },
    values: {
      ...look,
      type: 'number' as const,
      tickFormatter: (value: unknown) => formatChartValue(value, valueFormat, currency),
    },
  }
}

function Donut({ chart, expanded, animate }: PlotProps) {
  // A donut shows one series, so any after the first are ignored.
  const key = chart.series[0]?.key ?? 'value'
  // Each row becomes a sector with its own colour. A value that is not a number counts as 0.
  const sectors = chart.rows.map((row, index) => ({
    name: String(row[chart.xKey]),
    value: Number(row[key]) || 0,
    fill: colourOf(index),
  }))
  const total = sectors.reduce((sum, { value }) => sum + value, 0)
  // A value of 30 in a total of 120 gives 25%. Shares are rounded one by one, so three equal
  // sectors read 33% each and add up to 99.
  const label = ({ name, value = 0 }: { name?: string; value?: number }) =>
    `${truncateLabel(name, 18)} ${total ? Math.round((value * 100) / total) : 0}%`
  // The chart library draws no sectors for a total of zero, and so none of their labels either.
  const drawnSectors = total === 0 && expanded ? sectors.map((sector) => ({ ...sector, value: 1 })) : sectors
  return (
    <PieChart>
      <Pie
        data={drawnSectors}
        dataKey="value"
        innerRadius={expanded ? '48%' : '46%'}
        outerRadius={expanded ? '76%' : '74%'}
        paddingAngle={2}
        stroke="none"
        fontSize={12}
        label={expanded && label}
        labelLine={false}
        isAnimationActive={animate}
      />
      {total !== 0 && <Tooltip {...assistantChartTooltipProps(chart, expanded)} />}
      <Legend
        {...legendProps(expanded, expanded ? 34 : 18)}
        verticalAlign="bottom"
        height={expanded ? 32 : 28}
      />
    </PieChart>
  )
}

/**
 * The 'vertical' layout makes the bars run sideways, so the value axis goes along the bottom. The
 * rounded corners are at the right, the far end of a positive bar.
 */
function HorizontalBars({ chart, expanded, animate }: PlotProps) {
  const { categories, values } = axesOf(chart, expanded)
  return (
    <BarChart
      data={chart.rows}
      layout="vertical"
      barCategoryGap={expanded ? '22%' : '18%'}
      margin={{ top: 4, right: expanded ? 16 : 8, left: 0, bottom: 0 }}
    >
      <CartesianGrid {...GRID} horizontal={false} />
      <XAxis {...values} />
      <YAxis {...categories} width={expanded ? 150 : 74} />
      <Tooltip {...assistantChartTooltipProps(chart, expanded)} />
      {chart.series.map(({ key, label }, index) => (
        <Bar
          key={key}
          dataKey={key}
          name={label}
          fill={colourOf(index)}
          radius={[0, 4, 4, 0]}
          isAnimationActive={animate}
        />
      ))}
    </BarChart>
  )
}

/** Lines, stacked bars and grouped bars. */
function Upright({ chart, expanded, animate }: PlotProps) {
  const { kind, rows, series } = chart
  const { categories, values } = axesOf(chart, expanded)
  // A kind other than 'line' is drawn as bars, grouped unless it is 'stackedBar'.
  const Frame = kind === 'line' ? LineChart : BarChart
  const isStacked = kind === 'stackedBar'
  // Dots appear only while there is room: a compact line of 14 rows has them, and one of 15 gets
  // `false` and none.
  const dot = rows.length <= (expanded ? 40 : 14) && { r: expanded ? 3 : 2 }
  return (
    <Frame data={rows} margin={{ top: 4, right: 8, left: 0, bottom: 0 }}>
      <CartesianGrid {...GRID} vertical={false} />
      <XAxis {...categories} minTickGap={(expanded ? 12 : 24) + (kind === 'line' ? 4 : 0)} />
      <YAxis {...values} width={expanded ? 60 : 44} />
      <Tooltip {...assistantChartTooltipProps(chart, expanded)} />
      {(series.length > 1 || expanded) && (
        <Legend {...legendProps(expanded)} verticalAlign="top" height={24} />
      )}
      {series.map(({ key, label }, index) => {
        // `key` is left out of the shared props because React expects it to be passed directly and
        // not in a spread.
        const mark = { dataKey: key, name: label, isAnimationActive: animate }
        // Bars with the same `stackId` pile up, and without one they stand side by side. In a
        // stack only the last series is rounded, as it lies on top: of three, the first two stay
        // square so that they meet flush.
        return kind === 'line' ? (
          <Line
            key={key}
            {...mark}
            type="monotone"
            stroke={colourOf(index)}
            strokeWidth={2}
            dot={dot}
            activeDot={{ r: 4 }}
          />
        ) : (
          <Bar
            key={key}
            {...mark}
            fill={colourOf(index)}
            stackId={isStacked ? 'all' : undefined}
            radius={isStacked && index < series.length - 1 ? 0 : [4, 4, 0, 0]}
          />
        )
      })}
    </Frame>
  )
}

interface AssistantChartProps extends Omit<PlotProps, 'animate'> {
  height: number
  animate?: boolean
}

export default function AssistantChart({ chart, height, expanded, animate = true }: AssistantChartProps) {
  // Kinds without a plot of their own fall through to `Upright`, which tells them apart itself.
  const Plot = chart.kind === 'donut' ? Donut : chart.kind === 'horizontalBar' ? HorizontalBars : Upright
  return (
    <ResponsiveContainer width="100%" height={height}>
      <Plot chart={chart} expanded={expanded} animate={animate} />
    </ResponsiveContainer>
  )
}
