/*
 * Hands the same props to one of two renderings, unless `empty` takes the place of both.
 */
import { DataCards } from '@/ui/data-cards'
import type { ResponsiveDataListProps } from '@/ui/data-list-types'
import { DataTable } from '@/ui/data-table'
import { useIsPrinting } from '@/ui/use-is-printing'
import { useMediaQuery } from '@/ui/use-media-query'

export type { DataListColumn, SortOrder } from '@/ui/data-list-types'

/** A table from 768 px up and on paper, cards below. */
export function ResponsiveDataList<T>(props: ResponsiveDataListProps<T>) {
  const isPrinting = useIsPrinting()
  const wide = useMediaQuery('(min-width: 768px)') || isPrinting
  // While loading, or without `empty`, a list of no items still goes to the table or the cards.
  // This return has to stay below the hooks.
  if (props.items.length === 0 && !props.loading && props.empty !== undefined) return props.empty
  return wide ? <DataTable {...props} /> : <DataCards {...props} />
}
