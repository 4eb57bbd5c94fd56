import type { ReactNode } from 'react'

export type ChartRow = Readonly<Record<string, string | number | null>>

export interface ChartSeries {
  /** The field of each row that holds the series' figure. */
  key: string
  label: string
  /** Its name in the legend, where that differs. */
  legend?: string
  /** Any CSS colour; without one the theme's series colours follow each other. */
  colour?: string
  /** For a line that is computed rather than measured. */
  dashed?: boolean
}

/** Finer points of the drawing. */
export interface ChartLook {
  dots?: boolean
  /** The amounts are counts: no fractions on their axis, which ends at the largest. */
  wholeNumbers?: boolean
  /** Every name is shown, at a slant. */
  slantedNames?: boolean
  dashedGrid?: boolean
  legendOnTop?: boolean
  /** A donut carries the sum of its slices in its middle. */
  total?: boolean
}

export interface ChartProps {
  title: string
  description?: ReactNode
  /** At the right of the title: the period, a link to the report. */
  actions?: ReactNode
  kind?: 'line' | 'area' | 'bar' | 'horizontal-bar' | 'donut'
  rows: readonly ChartRow[]
  /** The field that names each row: the day, the product. */
  category: string
  /** A donut shows the first one. */
  series: readonly ChartSeries[]
  /** The field that holds each row's own colour, for slices and bars. */
  colourKey?: string
  format?: (value: number) => string
  /** Shorter or longer forms of the axes' ticks and of the tooltip's heading. */
  labels?: {
    category?: (name: string) => string
    value?: (value: number) => string
    heading?: (name: string) => string
  }
  /** Curves the lines. */
  smooth?: boolean
  stacked?: boolean
  /** Pixels. */
  height?: number
  loading?: boolean
  /** Said when there is nothing to draw. */
  empty?: ReactNode
  emptyHint?: ReactNode
  /** Takes the drawing's place when its figures could not be loaded. */
  failure?: ReactNode
  look?: ChartLook
  /** Slices and bars, and their names in the legend or on the axis, lead to what they count. */
  links?: {
    open: (row: ChartRow) => void
    wrap: (row: ChartRow, name: ReactNode) => ReactNode
  }
  className?: string
}
