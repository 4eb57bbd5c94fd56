import type { ListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { EmptyState, type EmptyStateProps } from '@/ui/empty-state'

interface ListEmptyStateProps extends EmptyStateProps {
  list: Pick<ListState<object>, 'isFiltered' | 'resetFilters'>
  /** What the list holds, such as "posts". */
  label: string
}

/** An empty list says what it is for and offers the first step; one that is only filtered offers to show all again. */
export function ListEmptyState({ list, label, title, description, action, ...rest }: ListEmptyStateProps) {
  return (
    <EmptyState
      {...rest}
      title={title}
      description={list.isFiltered ? `No ${label} match the search and filters.` : description}
      action={list.isFiltered ? <Button onClick={list.resetFilters}>Clear filters</Button> : action}
    />
  )
}
