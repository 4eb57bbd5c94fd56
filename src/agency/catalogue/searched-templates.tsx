/*
 * Filters templates by a search text, cuts the matches to one page and lists them with a status
 * badge. The search and page live in the `list` state of the caller; this component only reads
 * them and reports new search text back.
 */
import { SearchX } from 'lucide-react'
import type { ListState } from '@/shared/lists/use-list-state'
import type { ResponsiveDataListProps } from '@/ui/data-list-types'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { statusBadge } from './template-parts'

export type TemplateList = ListState<{ search: string }>

interface SearchedTemplatesProps<Row> extends Omit<ResponsiveDataListProps<Row>, 'rowKey'> {
  list: TemplateList
  /** What is listed, in the plural. */
  label: string
  /**
   * Gives the texts of a row to search in; null is allowed for those it lacks.
   */
  textsOf: (row: Row) => (string | null)[]
  note?: string
}

/** A searched and paged list of templates, each with its status. */
export function SearchedTemplates<Row extends { id: string; is_enabled: boolean }>({
  list,
  label,
  textsOf,
  note,
  items,
  columns,
  ...rest
}: SearchedTemplatesProps<Row>) {
  const { search } = list.filters
  // Filtering comes before paging, and the footer gets the number of matches, not of items. With
  // 14 matches and pages of 12, the first page reads "Showing 12 of 14".
  const matches = items.filter((row) => matchesSearch(textsOf(row), search))
  const shownTemplates = list.pageOf(matches)
  // `rest` is spread first, so the props set after it win over the caller's. An empty `items`
  // means nothing exists yet; otherwise an empty list is blamed on the search.
  return (
    <div ref={list.topRef} className="flex flex-col gap-3">
      <SearchField
        label={`Search ${label}…`}
        value={search}
        onValueChange={(text) => list.setFilters({ search: text })}
      />
      <p className="text-ink-soft text-sm">
        {note} Showing {shownTemplates.length} of {matches.length}
      </p>
      <ResponsiveDataList
        {...rest}
        label={label}
        items={shownTemplates}
        rowKey={({ id }) => id}
        columns={[...columns, { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge }]}
        trailing={statusBadge}
        actionsHeader="Actions"
        empty={
          <EmptyState
            icon={<SearchX />}
            title={items.length ? `No ${label} match your search.` : `No ${label} yet`}
          />
        }
      />
      <PaginationFooter {...list.pagination(matches.length)} label={label} />
    </div>
  )
}
