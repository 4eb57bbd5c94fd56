/*
 * Gives wholesale list pages one shared filter state, a search text and a status, and the toolbar
 * that edits it. A page creates the state with the hook and hands it to the component.
 */
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { useListState } from '@/shared/lists/use-list-state'
import type { SelectChoice } from '@/ui/select'

export const useListFilters = (pageSize = 15) =>
  useListState({ filters: { search: '', status: 'all' }, pageSize })

interface ListFiltersProps {
  list: ReturnType<typeof useListFilters>
  placeholder: string
  /**
   * Without choices the toolbar gets no status filter.
   */
  statuses?: SelectChoice[]
  count?: string
}

export function ListFilters({ list, placeholder, statuses, count }: ListFiltersProps) {
  return (
    <ListToolbar
      list={list}
      label="Search"
      placeholder={placeholder}
      filters={statuses && [{ name: 'status', label: 'Status', options: statuses }]}
      end={count && <p className="text-ink-faint text-sm tabular-nums">{count}</p>}
    />
  )
}
