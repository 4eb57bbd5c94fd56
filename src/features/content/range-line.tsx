/*
 * Prints which rows of a paged list are showing, such as "Showing 1-15 of 40 posts", and nothing
 * for an empty list.
 */
import type { ListState } from '@/shared/lists/use-list-state'

interface RangeLineProps {
  list: Pick<ListState<object>, 'rangeOf'>
  total: number
  label: string
}

export function RangeLine({ list, total, label }: RangeLineProps) {
  const { first, last } = list.rangeOf(total)
  if (total === 0) return null
  return (
    <p className="text-ink-soft text-sm tabular-nums">{`Showing ${first}-${last} of ${total} ${label}`}</p>
  )
}
