import type { SortOrder } from '@/ui/responsive-data-list'

/** A request for one page of a list, read with `.range(from, to)` and `unwrapPage`. */
export interface PageRequest<Filters> {
  filters: Filters
  sort: SortOrder | null
  /** Row offsets, counted from 0; `to` is included. */
  from: number
  to: number
}
