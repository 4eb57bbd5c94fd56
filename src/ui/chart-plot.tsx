/*
 * Draws one chart with Recharts. In each row `category` is the key of its name, and each series
 * gives the key of a figure. A donut returns early and plots the first series only; the other
 * kinds share one frame of axes, grid and tooltip, with the series drawn last. A single row,
 * except in horizontal bars, is treated apart, because one point makes no line. Clicks and linked
 * names look up the original row and pass it to `links`.
 */
import { useId } from 'react'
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
  ReferenceArea,
  ReferenceLine,
  ResponsiveContainer,
  Text,
  Tooltip,
  type TooltipContentProps,
  XAxis,
  type XAxisTickContentProps,
  YAxis,
  type YAxisTickContentProps,
} from 'recharts'
import type { ChartProps } from '@/ui/chart-types'
import { POPUP } from '@/ui/popup-styles'
import { seriesColour } from '@/ui/series-colours'

/**
 * The first group has to be passed in full; the second may be left out, and the component then
 * copes with the gap or uses a default.
 */
type PlotProps = Required<
  Pick<
    ChartProps,
    'title' | 'kind' | 'rows' | 'category' | 'series' | 'format' | 'stacked' | 'height' | 'look'
  >
> &
  Pick<ChartProps, 'colourKey' | 'labels' | 'smooth' | 'links'>

const TICK = { fill: 'var(--mv-ink-faint)', fontSize: 12 }
/** A line begins and ends at the edges, where half of its first and last name would not fit. */
const ROOM_FOR_ENDS = { left: 16, right: 16 }
/**
 * `interval: 0` shows each name however many rows there are, and the height makes room for the
 * slant.
 */
const SLANTED = {
  interval: 0,
  angle: -45,
  textAnchor: 'end',
  height: 104,
  tick: { ...TICK, fontSize: 11 },
} as const
/** The first slanted name reaches out to the left of the plot. */
const ROOM_FOR_SLANT = 72
/** What the axis would cut off goes on a second line. */
const ROW_NAME = { ...TICK, fill: 'var(--mv-ink-soft)', fontSize: 11.5, width: 112, maxLines: 2 }
const FIGURE = { fill: 'var(--mv-ink)', fontSize: 14, fontWeight: 600, offset: 10 }
/**
 * Shortens amounts on the axis: in English 1,250,000 becomes 1.25M.
 */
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
  links,
}: PlotProps) {
  // Makes the gradient ids below unique on the page; with equal ids, a second chart would be
  // filled with the first one's colours.
  const id = useId()
  // Recharts gets shallow copies in the same order, so an index it reports also fits `rows`.
  const data = rows.map((row) => ({ ...row }))
  // A missing label stays undefined, so that `Reading` leaves out the heading instead of printing
  // the word "undefined".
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
  // A series' own colour wins over the one for its position.
  const colour = (index: number) => series[index]?.colour ?? seriesColour(index)
  // One cell for each row, coloured by the row's own `colourKey` value or else by position. Donuts
  // always use them, bars only when `colourKey` is set. The name serves as React key, so names
  // should differ.
  const cells = rows.map((row, index) => (
    <Cell key={String(row[category])} fill={colourKey ? String(row[colourKey]) : seriesColour(index)} />
  ))

  if (kind === 'donut') {
    const [first] = series
    if (!first) return null
    // Going from 90 to -270 degrees draws the slices clockwise from the top in one full turn. The
    // gap between slices is dropped for a single row, or its ring would not close. The total in
    // the middle adds up the first series: rows of 30 and 12 show 42.
    return (
      <ResponsiveContainer width="100%" height={height}>
        <PieChart aria-label={title}>
          <Pie
            data={data}
            dataKey={first.key}
            nameKey={category}
            innerRadius={55}
            outerRadius={85}
            startAngle={90}
            endAngle={-270}
            cornerRadius={3}
            paddingAngle={rows.length > 1 ? 2 : 0}
            stroke="none"
            rootTabIndex={-1}
            className={links && 'cursor-pointer'}
            onClick={(_, index) => {
              const row = rows[index]
              if (row) links?.open(row)
            }}
            isAnimationActive={false}
          >
            {cells}
          </Pie>
          {look.total && (
            <g textAnchor="middle">
              <text x="50%" y="50%" dy={2} className="fill-ink font-semibold text-xl tabular-nums">
                {format(rows.reduce((sum, row) => sum + Number(row[first.key]), 0))}
              </text>
              <text x="50%" y="50%" dy={19} {...TICK}>
                {first.label}
              </text>
            </g>
          )}
          {tooltip}
        </PieChart>
      </ResponsiveContainer>
    )
  }

  // Lying bars swap the axes: names go on the Y axis and amounts on the X axis.
  const lying = kind === 'horizontal-bar'
  // `nameTick` takes the place of the axis's own tick, so it has to apply the fitting style
  // itself.
  const style = lying ? ROW_NAME : look.slantedNames ? SLANTED.tick : TICK
  // As an object, the axis would leave out `maxLines`.
  const nameTick = (tick: XAxisTickContentProps | YAxisTickContentProps) => {
    const name = String(tick.payload.value)
    // The search uses the stored name, before `labels.category` rewrites it for display. If two
    // rows share a name, both get the first one's link.
    const row = rows.find((one) => String(one[category]) === name)
    const text = (
      <Text {...tick} {...style}>
        {labels.category?.(name) ?? name}
      </Text>
    )
    return row && links ? links.wrap(row, text) : text
  }
  // Spread into the axis before its special props, so that a slanted or linked tick can replace
  // the plain one.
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
    // The caller's format comes first; without one, 12500 shows as 12.5K in English.
    tickFormatter: (value: number) => labels.value?.(value) ?? compact.format(value),
    ...(look.wholeNumbers && { allowDecimals: false }),
  }
  const curve = smooth ? 'monotone' : 'linear'
  // A single row has no shape to read, so its figures are written out and a line becomes a level.
  const isSingle = rows.length === 1 && !lying
  // Lines and areas get a figure only with a single series, since the points of several would
  // share one x position and their figures could collide. Bars stand side by side, so one row with
  // two series shows two figures. In the other cases this is false and no label is drawn.
  const figure = isSingle &&
    !stacked &&
    (kind === 'bar' || series.length === 1) && {
      ...FIGURE,
      position: 'top' as const,
      // Non-breaking spaces, or the figure would wrap to the width of its bar.
      formatter: (value: unknown) => format(Number(value)).replaceAll(' ', '\u00a0'),
    }
  // A single row always gets a dot, or a line chart would have no mark at its value. Dots shrink
  // in long series: 45 rows have a radius of 2.5, 46 rows 1.5.
  const dot = (look.dots || isSingle) && {
    r: isSingle ? 5 : rows.length > 45 ? 1.5 : 2.5,
    strokeWidth: 0,
    fillOpacity: 1,
  }
  // The larger top margin keeps a figure above the highest mark from being cut off.
  const frame = { data, 'aria-label': title, margin: { top: figure ? 26 : 8, right: 8, bottom: 0, left: 0 } }
  // Points to the gradient defined under `defs` for the same index; the two ids must be built
  // alike.
  const fade = (index: number) => `url(#${id}-${index})`
  // Grid lines cross the axis of amounts, so they stand upright when the bars lie.
  const grid = (
    <CartesianGrid
      vertical={lying}
      horizontal={!lying}
      stroke="var(--mv-line-soft)"
      strokeDasharray={look.dashedGrid ? '3 3' : undefined}
    />
  )
  // A lone bar has a fixed width instead of a maximum, and at least 2 pixels of length so that a
  // tiny value can still be seen.
  const barWidth = isSingle ? { barSize: 88, minPointSize: 2 } : { maxBarSize: lying ? 18 : 32 }
  // Series with the same id are piled on each other; undefined leaves each on its own baseline.
  const stackId = stacked ? 'all' : undefined
  const Frame = kind === 'line' ? LineChart : kind === 'area' ? AreaChart : BarChart
  // Recharts calls the layout `vertical` when the categories run down the Y axis, hence the
  // seeming reversal for lying bars. On the name axis the order of props matters: with more than 7
  // rows names are thinned out evenly, but the later `SLANTED` spread sets the interval back to 0
  // and shows them all, and the linked tick comes last to win over both.
  return (
    <ResponsiveContainer width="100%" height={height}>
      <Frame {...frame} layout={lying ? 'vertical' : 'horizontal'} barGap={isSingle ? 24 : 4}>
        <defs>
          {series.map((one, index) => (
            <linearGradient key={one.key} id={`${id}-${index}`} x1="0" y1="0" x2="0" y2="1">
              <stop offset="0" stopColor={colour(index)} stopOpacity={0.24} />
              <stop offset="1" stopColor={colour(index)} stopOpacity={0.02} />
            </linearGradient>
          ))}
        </defs>
        {grid}
        {isSingle &&
          kind !== 'bar' &&
          series.map((one, index) => (
            <Level
              key={one.key}
              value={Number(rows[0]?.[one.key])}
              stroke={colour(index)}
              fill={fade(index)}
            />
          ))}
        {lying ? (
          <XAxis type="number" {...amounts} />
        ) : (
          <XAxis
            {...names}
            interval={rows.length > 7 ? 'equidistantPreserveStart' : 'preserveStartEnd'}
            minTickGap={16}
            padding={kind === 'bar' || isSingle ? undefined : ROOM_FOR_ENDS}
            {...(look.slantedNames && SLANTED)}
            {...(links && { tick: nameTick })}
          />
        )}
        {lying ? (
          <YAxis
            type="category"
            width={120}
            {...names}
            tick={nameTick}
            tickSize={0}
            tickMargin={6}
            interval={0}
          />
        ) : (
          <YAxis width={labels.value ? 'auto' : look.slantedNames ? ROOM_FOR_SLANT : 44} {...amounts} />
        )}
        {tooltip}
        {series.map((one, index) => {
          // `label` is false unless there is a figure to write. The kinds below may override these
          // props, as the area does with its fill.
          const shared = {
            dataKey: one.key,
            name: one.label,
            isAnimationActive: false,
            fill: colour(index),
            label: figure,
          }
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
          // The area replaces the solid fill with the fading one, so its dots are given the solid
          // colour again.
          if (kind === 'area') {
            return (
              <Area
                key={one.key}
                {...shared}
                stroke={colour(index)}
                strokeWidth={2}
                fill={fade(index)}
                fillOpacity={1}
                stackId={stackId}
                dot={dot && { ...dot, fill: colour(index) }}
                type={curve}
              />
            )
          }
          // Only the end away from the axis is rounded: the right for lying bars, the top for
          // standing ones. Stacked bars stay square so that their parts meet without notches.
          return (
            <Bar
              key={one.key}
              {...shared}
              stackId={stackId}
              {...barWidth}
              className={links && 'cursor-pointer'}
              onClick={(_, row) => {
                // The second argument is the bar's position in the data, which finds the original
                // row.
                const clicked = rows[row]
                if (clicked) links?.open(clicked)
              }}
              radius={stacked ? 0 : lying ? [0, 4, 4, 0] : [4, 4, 0, 0]}
            >
              {colourKey && cells}
            </Bar>
          )
        })}
      </Frame>
    </ResponsiveContainer>
  )
}

/**
 * Stands in for the line or area of a single row: a band from zero to the value with a line on
 * top, across the whole plot because no x limits are set.
 */
function Level({ value, stroke, fill }: { value: number; stroke: string; fill: string }) {
  return (
    <>
      <ReferenceArea y1={0} y2={value} fill={fill} fillOpacity={1} />
      <ReferenceLine y={value} stroke={stroke} strokeWidth={2} />
    </>
  )
}

/** The tooltip for what is under the pointer. */
function Reading({
  active,
  label,
  payload,
  format,
}: TooltipContentProps & { format: (value: number) => string }) {
  // Draws no box when nothing is under the pointer. In the rows below, a fill carried by the
  // entry's payload goes before the entry's own colour, so the mark can match a single slice.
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
