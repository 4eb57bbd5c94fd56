import { useListState } from '@/shared/lists/use-list-state'
import { SearchField } from '@/ui/search-field'
import { Select, type SelectChoice } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'

export const useListFilters = (pageSize = 15) =>
  useListState({ filters: { search: '', status: 'all' }, pageSize })

interface ListFiltersProps {
  list: ReturnType<typeof useListFilters>
  placeholder: string
  statuses?: SelectChoice[]
  count?: string
}

export function ListFilters({ list, placeholder, statuses, count }: ListFiltersProps) {
  return (
    <Toolbar end={count && <p className="text-ink-faint text-sm tabular-nums">{count}</p>}>
      <SearchField
        label="Search"
        placeholder={placeholder}
        value={list.filters.search}
        onValueChange={(search) => list.setFilters({ search })}
      />
      {statuses && (
        <Select
          aria-label="Status"
          className="sm:w-auto"
          options={statuses}
          value={list.filters.status}
          onValueChange={(status) => list.setFilters({ status })}
        />
      )}
    </Toolbar>
  )
}
