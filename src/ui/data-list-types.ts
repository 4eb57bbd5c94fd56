import type { ReactNode } from 'react'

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
  /** Left out where the table has no room for what matters more, as on a tablet. */
  tablet?: 'hidden'
  /** Names that may be long: they take a second line where the other columns need the room. */
  wraps?: boolean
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
  /** Title of the row's card on narrow screens; `secondary` goes under it, `trailing` at its right. */
  primary: (row: T) => ReactNode
  secondary?: (row: T) => ReactNode
  trailing?: (row: T) => ReactNode
  /** A picture across the top of the row's card. */
  cover?: (row: T) => ReactNode
  actions?: (row: T) => ReactNode
  actionsHeader?: string
  onRowClick?: (row: T) => void
  /** Shown in the list's place when there are no items. */
  empty?: ReactNode
  rowClassName?: (row: T) => string
  className?: string
  /** What the list holds, for screen readers. */
  label?: string
  /** The first load: skeleton rows are shown while there are no items. */
  loading?: boolean
  sort?: SortOrder | null
  onSortChange?: (sort: SortOrder) => void
  /** Keys of the chosen rows; with it every row has a box to choose it. */
  selected?: ReadonlySet<string | number>
  onSelectedChange?: (selected: Set<string | number>) => void
  /** A CSS height, "60dvh": the list scrolls under a sticky header and renders only the visible rows. */
  maxHeight?: string
}
