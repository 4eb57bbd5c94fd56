import { FolderTree, LayoutGrid, LayoutTemplate, List, ListTree, Plus } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { FiledSubcategory } from '@/services/taxonomy/subcategory-service'
import { buildSubcategoryTree, getSubcategoryDescendantIds } from '@/services/taxonomy/subcategory-tree'
import { type DeletedFilter, DeletedFilterSelect } from '@/shared/deleted/recently-deleted'
import { SubcategoryFormModal, type SubcategoryValues } from '@/shared/taxonomy/subcategory-form-modal'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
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
import { SubcategoryCommandsContext } from './subcategory-entry'
import { SubcategoryGrid, SubcategoryList } from './subcategory-flat-views'
import { filterSubcategories, flatten, type Status } from './subcategory-rows'
import { SubcategoryTreeView } from './subcategory-tree-view'
import { useStarterTemplates } from './use-starter-templates'
import { useSubcategories } from './use-subcategories'
import { useSubcategoryChanges } from './use-subcategory-changes'

const PAGE_SIZE = 15
const ALL = 'all'

const VIEWS = [
  { value: 'tree', label: 'Tree view', icon: <ListTree /> },
  { value: 'grid', label: 'Grid view', icon: <LayoutGrid /> },
  { value: 'list', label: 'List view', icon: <List /> },
] as const

const INITIAL = {
  categoryId: '',
  search: '',
  status: 'all' as Status,
  record: 'active' as DeletedFilter,
  view: 'tree' as (typeof VIEWS)[number]['value'],
  page: 1,
}

function emptyText({ search, categoryId, status }: typeof INITIAL): string {
  if (search) return 'No subcategories match your search'
  if (categoryId) return 'No subcategories found for this category'
  if (status !== 'all') return `No ${status} subcategories found`
  return 'No subcategories available — add one to get started.'
}

/** The merchant's own tree under the platform's categories. */
export function SubcategoriesTab() {
  const { storeId } = useCurrentStore()
  const taxonomy = useSubcategories(storeId)
  const { categories, subcategories, data, isLoading, isError, isFetching, refetch } = taxonomy
  const changes = useSubcategoryChanges(storeId, taxonomy)
  const [shown, setShown] = useState(INITIAL)
  const show = (next: Partial<typeof shown>) => setShown((now) => ({ ...now, page: 1, ...next }))
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(new Set())
  const [form, setForm] = useState<{ edited: FiledSubcategory | null } | null>(null)
  const starters = useStarterTemplates(storeId, taxonomy, shown.categoryId, (categoryId) =>
    show({ categoryId }),
  )
  const isCompact = useMediaQuery('(max-width: 639px), (pointer: coarse)')

  const { categoryId, search, status, view, record, page } = shown
  const roots = useMemo(
    () => buildSubcategoryTree(filterSubcategories(subcategories, { categoryId, search, status })),
    [subcategories, categoryId, search, status],
  )
  const pageRoots = useMemo(() => pageRows(roots, page, PAGE_SIZE), [roots, page])
  const flat = useMemo(() => flatten(roots), [roots])

  const fold = (id: string) =>
    setCollapsed((now) => {
      const next = new Set(now)
      if (!next.delete(id)) next.add(id)
      return next
    })
  const submit = async (values: SubcategoryValues) => {
    await (form?.edited ? changes.update(form.edited, values) : changes.create(values))
    setForm(null)
  }

  const isDeleted = record === 'deleted'
  const top = useRef<HTMLDivElement>(null)
  const turnTo = (next: number) => {
    show({ page: next })
    top.current?.scrollIntoView()
  }
  return (
    <div ref={top} className="flex scroll-mt-4 flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <p className="text-ink-soft">Nest subcategories under a parent and toggle availability.</p>
        <div className="flex items-center gap-2 max-sm:w-full">
          <ViewSwitch
            label="View"
            views={VIEWS}
            value={view}
            onValueChange={(next) => show({ view: next })}
            className="max-sm:mr-auto"
          />
          <Button
            title="Load subcategory templates"
            aria-label="Templates"
            icon={<LayoutTemplate />}
            disabled={!data}
            onClick={starters.start}
          >
            <span className="max-lg:hidden">Templates</span>
          </Button>
          <Button
            variant="primary"
            aria-label="Add Subcategory"
            icon={<Plus />}
            disabled={!data}
            onClick={() => setForm({ edited: null })}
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
          onValueChange={(next) => show({ search: next })}
        />
        <SearchableSelect
          aria-label="Filter by category"
          className="sm:w-56"
          options={[
            { value: ALL, label: 'All Categories' },
            ...categories.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          value={categoryId || ALL}
          onChange={(next) => show({ categoryId: next === ALL ? '' : next })}
          searchPlaceholder="Search categories…"
        />
        {!isDeleted && (
          <StatusSelect
            className="w-auto max-sm:flex-1"
            counted={subcategories}
            value={status}
            onChange={(next) => show({ status: next })}
          />
        )}
        <DeletedFilterSelect
          value={record}
          onChange={(next) => show({ record: next })}
          disabled={isLoading}
        />
      </Toolbar>

      {isDeleted ? (
        <DeletedSubcategories
          storeId={storeId}
          taxonomy={taxonomy}
          filter={{ categoryId, search }}
          page={page}
          pageSize={PAGE_SIZE}
          onPageChange={turnTo}
        />
      ) : isLoading ? (
        <RowsSkeleton label="Loading subcategories" />
      ) : isError && !data ? (
        <FailedState
          title="Failed to load subcategories. Please try again."
          onRetry={() => void refetch()}
          retrying={isFetching}
        />
      ) : roots.length === 0 ? (
        <EmptyState
          icon={<FolderTree />}
          title="No subcategories found"
          description={emptyText(shown)}
          action={
            data &&
            subcategories.length === 0 && (
              <Button onClick={starters.start}>Start from ready-made lists</Button>
            )
          }
        />
      ) : (
        <SubcategoryCommandsContext value={{ ...changes, isCompact, edit: (edited) => setForm({ edited }) }}>
          {view === 'tree' && <SubcategoryTreeView roots={pageRoots} collapsed={collapsed} onFold={fold} />}
          {view === 'grid' && <SubcategoryGrid rows={pageRows(flat, page, PAGE_SIZE)} />}
          {view === 'list' && <SubcategoryList rows={pageRows(flat, page, PAGE_SIZE)} />}
          <PaginationFooter
            label="subcategories"
            currentPage={page}
            totalItems={view === 'tree' ? roots.length : flat.length}
            itemsPerPage={PAGE_SIZE}
            onPageChange={turnTo}
          />
        </SubcategoryCommandsContext>
      )}

      <SubcategoryFormModal
        isOpen={form !== null}
        onClose={() => setForm(null)}
        onSubmit={submit}
        categories={categories}
        subcategories={subcategories}
        selectedCategory={form?.edited ? undefined : categoryId}
        {...(form?.edited && {
          initialData: form.edited,
          excludeParentIds: getSubcategoryDescendantIds(form.edited.id, subcategories),
        })}
      />
      {starters.dialog}
      {changes.dialogs}
    </div>
  )
}
