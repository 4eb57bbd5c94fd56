/*
 * Shows the store's subcategories as a tree, grid or list, with filters, paging and dialogs around
 * them. One query supplies categories and subcategories; the rows are filtered, built into a tree
 * and, for the flat views, flattened again. Filters and page live in one list state, which the
 * deleted view shares. Rows do not get callbacks as props: the commands to toggle, edit, remove or
 * change an image reach them through a context, so the views must be rendered inside its provider.
 */
import { useQuery } from '@tanstack/react-query'
import { FolderTree, LayoutGrid, LayoutTemplate, List, ListTree, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import type { FiledSubcategory } from '@/services/taxonomy/subcategory-service'
import { buildSubcategoryTree } from '@/services/taxonomy/subcategory-tree'
import { type DeletedFilter, DeletedFilterSelect } from '@/shared/deleted/recently-deleted'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { pageRows } from '@/ui/pagination'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { SearchableSelect } from '@/ui/searchable-select'
import { Toolbar } from '@/ui/toolbar'
import { useMediaQuery } from '@/ui/use-media-query'
import { ViewSwitch } from '@/ui/view-switch'
import { DeletedSubcategories } from './deleted-subcategories'
import { RowsSkeleton } from './rows-skeleton'
import { StatusSelect } from './status-select'
import { AddSubcategoryDialog, EditSubcategoryDialog } from './subcategory-dialog'
import { SubcategoryCommandsContext } from './subcategory-entry'
import { SubcategoryGrid, SubcategoryList } from './subcategory-flat-views'
import { filterSubcategories, flatten, type SubcategoryFilter } from './subcategory-rows'
import { SubcategoryTreeView } from './subcategory-tree-view'
import { type Taxonomy, taxonomyQuery } from './taxonomy-service'
import { useStarterTemplates } from './use-starter-templates'
import { useSubcategoryActions } from './use-subcategory-actions'

/**
 * Counts top-level entries in the tree view, but single rows in the grid and list.
 */
const PAGE_SIZE = 15
/**
 * Stands for "no category filter" inside the select only; the filters themselves hold an empty
 * string for it, so the value is translated in both directions.
 */
const ALL = 'all'

const VIEWS = [
  { value: 'tree', label: 'Tree view', icon: <ListTree /> },
  { value: 'grid', label: 'Grid view', icon: <LayoutGrid /> },
  { value: 'list', label: 'List view', icon: <List /> },
] as const

/**
 * Adds what only this tab needs to the shared row filter: whether active or deleted records are
 * shown, and in which view.
 */
interface Filters extends SubcategoryFilter {
  record: DeletedFilter
  view: (typeof VIEWS)[number]['value']
}

const INITIAL_FILTERS: Filters = { categoryId: '', search: '', status: 'all', record: 'active', view: 'tree' }
/**
 * Kept outside the component so that its arrays stay the same between renders. A fresh empty array
 * each time would make the memoised tree below be rebuilt on every render while loading.
 */
const NO_TAXONOMY: Taxonomy = { categories: [], subcategories: [] }

/**
 * Names only the first filter that applies, with search before category before status. A search
 * within a category with status "inactive" therefore gives the search text, and the invitation to
 * add one appears only when none of the three is set.
 */
function emptyText({ search, categoryId, status }: Filters): string {
  if (search) return 'No subcategories match your search'
  if (categoryId) return 'No subcategories found for this category'
  if (status !== 'all') return `No ${status} subcategories found`
  return 'No subcategories available — add one to get started.'
}

/** The merchant's own tree under the platform's categories. */
export function SubcategoriesTab() {
  const query = useQuery(taxonomyQuery(useStoreId()))
  const taxonomy = query.data ?? NO_TAXONOMY
  const { categories, subcategories } = taxonomy
  // The deleted view receives this same object, so changing between active and deleted records
  // keeps the search and category.
  const list = useListState({ filters: INITIAL_FILTERS, pageSize: PAGE_SIZE })
  const { categoryId, search, status, view, record } = list.filters
  const actions = useSubcategoryActions(taxonomy)
  // The callback lets the template flow change the category filter of this tab.
  const starters = useStarterTemplates(taxonomy, categoryId, (id) => list.setFilters({ categoryId: id }))
  // Holds the folded ids rather than the open ones, so a subcategory that has just been added
  // starts out open.
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(new Set())
  const [isAdding, setIsAdding] = useState(false)
  // Doubles as the open state of the edit dialog: null means closed. The dialog is mounted afresh
  // for each edit.
  const [editedSubcategory, setEditedSubcategory] = useState<FiledSubcategory | null>(null)
  // Either condition is enough: a wide tablet operated by touch also gets the compact rows.
  const isCompact = useMediaQuery('(max-width: 639px), (pointer: coarse)')

  // Filtering comes first, so the tree and everything derived from it, including the page counts
  // and the empty state, see only matching rows.
  const roots = useMemo(
    () => buildSubcategoryTree(filterSubcategories(subcategories, { categoryId, search, status })),
    [subcategories, categoryId, search, status],
  )
  // The tree is cut by its roots, so a parent and its children stay on one page, and a page may
  // show far more than 15 rows.
  const pageRoots = useMemo(() => pageRows(roots, list.page, PAGE_SIZE), [roots, list.page])
  // Taken from the tree instead of the raw rows, so the flat views cover the same filtered entries
  // as the tree view.
  const flat = useMemo(() => flatten(roots), [roots])

  const fold = (id: string) =>
    setCollapsed((now) => {
      const next = new Set(now)
      // Deleting returns false when the id was not in the set, which means the entry was open and
      // now has to be folded. One call thus both tests and unfolds.
      if (!next.delete(id)) next.add(id)
      return next
    })

  // Deleted records have their own list, so the status filter is hidden and the chosen view has no
  // effect while they are shown.
  const isDeleted = record === 'deleted'
  // The footer needs a total that fits the view. With 20 roots and 40 nested entries, the tree has
  // 20 items on 2 pages, whereas the grid and list have 60 on 4. The dialogs sit outside the query
  // state, so they stay mounted when the list turns empty or reloads.
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <p className="max-w-prose text-pretty text-ink-soft">
          Nest subcategories under a parent and toggle availability. Shoppers don’t see an inactive one, but
          still find its products: to stop their sale, take them offline under E-commerce.
        </p>
        <div className="flex items-center gap-2 max-sm:w-full">
          <ViewSwitch
            label="View"
            views={VIEWS}
            value={view}
            onValueChange={(next) => list.setFilters({ view: next })}
            className="max-sm:mr-auto"
          />
          <Button
            title="Load subcategory templates"
            aria-label="Templates"
            icon={<LayoutTemplate />}
            disabled={!query.data}
            onClick={starters.start}
          >
            <span className="max-lg:hidden">Templates</span>
          </Button>
          <Button
            variant="primary"
            aria-label="Add Subcategory"
            icon={<Plus />}
            disabled={!query.data}
            onClick={() => setIsAdding(true)}
          >
            <span className="max-lg:hidden">Add Subcategory</span>
            <span className="lg:hidden">Add</span>
          </Button>
        </div>
      </div>
      <Toolbar>
        <SearchField
          label="Search subcategories"
          placeholder="Search subcategories..."
          value={search}
          onValueChange={(next) => list.setFilters({ search: next })}
        />
        <SearchableSelect
          aria-label="Filter by category"
          className="sm:w-56"
          options={[
            { value: ALL, label: 'All Categories' },
            ...categories.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={categoryId || ALL}
          onChange={(next) => list.setFilters({ categoryId: next === ALL ? '' : next })}
          searchPlaceholder="Search categories…"
        />
        {!isDeleted && (
          <StatusSelect
            className="w-auto max-sm:flex-1"
            counted={subcategories}
            value={status}
            onChange={(next) => list.setFilters({ status: next })}
          />
        )}
        <DeletedFilterSelect
          value={record}
          onChange={(next) => list.setFilters({ record: next })}
          disabled={query.isLoading}
        />
      </Toolbar>

      {isDeleted ? (
        <DeletedSubcategories list={list} />
      ) : (
        <QueryState
          query={query}
          loading={<RowsSkeleton label="Loading subcategories" />}
          errorTitle="Failed to load subcategories. Please try again."
          errorDescription=""
          isEmpty={roots.length === 0}
          empty={
            <EmptyState
              icon={<FolderTree />}
              title="No subcategories found"
              description={emptyText(list.filters)}
              action={
                subcategories.length === 0 && (
                  <Button onClick={starters.start}>Start from ready-made lists</Button>
                )
              }
            />
          }
        >
          {() => (
            <SubcategoryCommandsContext value={{ ...actions, isCompact, edit: setEditedSubcategory }}>
              {view === 'tree' && (
                <SubcategoryTreeView roots={pageRoots} collapsed={collapsed} onFold={fold} />
              )}
              {view === 'grid' && <SubcategoryGrid rows={list.pageOf(flat)} />}
              {view === 'list' && <SubcategoryList rows={list.pageOf(flat)} />}
              <PaginationFooter
                label="subcategories"
                {...list.pagination(view === 'tree' ? roots.length : flat.length)}
              />
            </SubcategoryCommandsContext>
          )}
        </QueryState>
      )}

      {isAdding && (
        <AddSubcategoryDialog
          taxonomy={taxonomy}
          categoryId={categoryId}
          onClose={() => setIsAdding(false)}
        />
      )}
      {editedSubcategory && (
        <EditSubcategoryDialog
          taxonomy={taxonomy}
          subcategory={editedSubcategory}
          onClose={() => setEditedSubcategory(null)}
        />
      )}
      {starters.dialog}
      {actions.dialogs}
    </div>
  )
}
