import type { SortOrder } from '@/ui/responsive-data-list'

/** What a service needs to read one page of a list: it ends in `.range(from, to)` and `unwrapPage`. */
export interface PageRequest<Filters> {
  filters: Filters
  sort: SortOrder | null
  /** Row offsets, counted from 0; `to` is included. */
  from: number
  to: number
}
