/*
 * Draws the search field and the selects above a list and writes each change straight back to the
 * list's filters. It keeps no values of its own: the controls show what `list.filters` holds and
 * report through `set`. Controls that are more than a choice come as `children`, after the
 * selects, and have to reach the filters themselves.
 */
import type { ReactNode } from 'react'
import type { ListState } from '@/shared/lists/use-list-state'
import { SearchField } from '@/ui/search-field'
import { Select, type SelectChoice } from '@/ui/select'
import { Toolbar, type ToolbarProps } from '@/ui/toolbar'

export interface ListFilter<Filters> {
  /**
   * The key in `list.filters` that this select reads and writes. It is the React key too, so no
   * two filters of a toolbar may share it.
   */
  name: keyof Filters & string
  label: string
  options: readonly SelectChoice[]
}

interface ListToolbarProps<Filters extends { search: string }>
  extends Pick<ToolbarProps, 'end' | 'filtered' | 'className'> {
  list: Pick<ListState<Filters>, 'filters' | 'setFilters' | 'isNarrowed'>
  /** Such as "Search posts". */
  label: string
  placeholder?: string
  /** For a long placeholder. */
  isWide?: boolean
  filters?: readonly ListFilter<Filters>[]
  /** Filters that are more than a choice. */
  children?: ReactNode
}

/** The search and the choices that narrow a list of `useListState`. */
export function ListToolbar<Filters extends { search: string }>({
  list,
  label,
  placeholder,
  isWide,
  filters = [],
  children,
  ...bar
}: ListToolbarProps<Filters>) {
  // Passes on the whole set, not just the change: from { search: 'a', status: 'all' }, choosing
  // 'due' makes { search: 'a', status: 'due' }.
  const set = (name: string, value: string) => list.setFilters({ ...list.filters, [name]: value })
  return (
    <Toolbar filtered={list.isNarrowed} {...bar}>
      <SearchField
        label={label}
        placeholder={placeholder ?? `${label}...`}
        className={isWide ? 'sm:w-96 sm:max-w-none' : undefined}
        value={list.filters.search}
        onValueChange={(search) => set('search', search)}
      />
      {filters.map(({ name, label, options }) => (
        <Select
          key={name}
          aria-label={label}
          className="sm:w-auto"
          options={options}
          value={String(list.filters[name])}
          onValueChange={(value) => set(name, value)}
        />
      ))}
      {children}
    </Toolbar>
  )
}
