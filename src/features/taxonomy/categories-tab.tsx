/*
 * Shows the store's categories as a list or grid, and lets the merchant search, filter, switch
 * them on or off and choose their images. The loaded categories pass through `filterCategories`,
 * are joined with the active ones first, cut to one page, and split again for display. Search,
 * status and view live together in the list state. Changes go through `useCategoryActions`, whose
 * pending ids are compared with each entry to mark the busy one.
 */
import { useQuery } from '@tanstack/react-query'
import { LayoutGrid, List, ListChecks, Tags } from 'lucide-react'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { type Category, categoriesQuery } from '@/services/taxonomy/category-service'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ViewSwitch } from '@/ui/view-switch'
import { CategoryCard, CategoryRow } from './category-entry'
import { filterCategories } from './category-filter'
import { CategoryPicker } from './category-picker'
import { RowsSkeleton } from './rows-skeleton'
import { StatusSelect } from './status-select'
import type { Status } from './subcategory-rows'
import { starterTemplatesQuery } from './taxonomy-service'
import { useCategoryActions } from './use-category-actions'

/**
 * 12 fills whole rows at two, three or four columns, the grid's wider layouts, when a page holds a
 * single section.
 */
const PAGE_SIZE = 12

const VIEWS = [
  { value: 'list', label: 'List view', icon: <List /> },
  { value: 'grid', label: 'Grid view', icon: <LayoutGrid /> },
] as const

/**
 * Keyed by the status filter, and shown only while the search is empty.
 */
const EMPTY_TEXT = {
  all: 'No categories available for this store',
  active: 'No active categories found',
  inactive: 'No inactive categories found',
}

const LOAD_ERROR = 'Failed to load categories. Please try again.'

interface Filters {
  search: string
  status: Status
  /**
   * Derived from `VIEWS`, so a view added there is accepted here as well.
   */
  view: (typeof VIEWS)[number]['value']
}

/** The platform's categories: which of them the store sells in, and their images. */
export function CategoriesTab() {
  const query = useQuery(categoriesQuery(useStoreId()))
  const list = useListState<Filters>({
    filters: { search: '', status: 'all', view: 'list' },
    pageSize: PAGE_SIZE,
  })
  const actions = useCategoryActions()
  const [isPicking, setIsPicking] = useState(false)

  const { search, status, view } = list.filters
  // The starter templates matter only to the search, so this query stays disabled until something
  // other than spaces is typed. Until they arrive, the fallback below gives no starters, and only
  // the categories' own names and descriptions can match.
  const { data: templates } = useQuery({
    ...starterTemplatesQuery(useStoreId()),
    enabled: search.trim() !== '',
  })
  const categories = query.data ?? []
  // These are the full filtered lists; the section headings count them, not the entries on the
  // page.
  const { active, inactive } = filterCategories(
    categories,
    search,
    status,
    templates?.getStarterSubcategories ?? (() => []),
  )
  const matches = [...active, ...inactive]
  const page = list.pageOf(matches)
  // A page can straddle both groups, so it is divided again. With 15 active and 5 inactive
  // categories, page 2 holds the last 3 active and all 5 inactive, under headings that read 15 and
  // 5.
  const pageActive = page.filter((category) => category.active)
  const pageInactive = page.filter((category) => !category.active)

  // Both components take the same props, so `section` can draw either.
  const Entry = view === 'list' ? CategoryRow : CategoryCard
  // Draws nothing for an empty list, so no heading stands alone. While an image uploads,
  // `isUploadBlocked` is true for every entry, the uploading one included, so no second image can
  // be chosen from the list.
  const section = (entries: Category[], heading: string | null) =>
    entries.length > 0 && (
      <section className="flex flex-col gap-2">
        {heading && <h2 className="font-medium text-ink-soft text-sm">{heading}</h2>}
        <ul
          className={
            view === 'list'
              ? 'divide-y divide-line-soft rounded-xl border border-line bg-surface'
              : 'grid gap-4 sm:grid-cols-2 lg:grid-cols-3 xl:grid-cols-4'
          }
        >
          {entries.map((category) => (
            <Entry
              key={category.id}
              category={category}
              isSwitching={actions.switchingId === category.id}
              onSwitch={() => actions.switchCategory(category)}
              isUploading={actions.uploadingId === category.id}
              isUploadBlocked={actions.uploadingId !== undefined}
              onChooseImage={() => actions.chooseImage(category.id)}
            />
          ))}
        </ul>
      </section>
    )

  // The inactive heading appears only when active entries stand above it; a page of inactive ones
  // alone carries none.
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-4">
      <p className="max-w-prose text-pretty text-ink-soft">
        Categories come with your store. Switch on the ones you sell, switch off the rest, and give each an
        image. Names are fixed — they link your products, templates and storefront styling — so grouping of
        your own goes in subcategories, which you can create freely.
      </p>
      <ListToolbar
        end={
          <>
            <Button icon={<ListChecks />} onClick={() => setIsPicking(true)}>
              Choose what you sell
            </Button>
            <ViewSwitch
              label="View"
              views={VIEWS}
              value={view}
              onValueChange={(view) => list.setFilters({ view })}
            />
          </>
        }
        list={list}
        label="Search categories"
        filtered={status !== 'all'}
      >
        <StatusSelect
          className="sm:w-auto"
          counted={categories}
          value={status}
          onChange={(status) => list.setFilters({ status })}
        />
      </ListToolbar>

      <QueryState
        query={query}
        loading={<RowsSkeleton label="Loading categories" />}
        errorTitle={LOAD_ERROR}
        errorDescription=""
        isEmpty={matches.length === 0}
        empty={
          <EmptyState
            icon={<Tags />}
            title="No categories found"
            description={search ? 'No categories match your search' : EMPTY_TEXT[status]}
          />
        }
      >
        {() => (
          <>
            {section(pageActive, `Active Categories (${active.length})`)}
            {section(pageInactive, pageActive.length > 0 ? `Inactive Categories (${inactive.length})` : null)}
            <PaginationFooter label="categories" {...list.pagination(matches.length)} />
          </>
        )}
      </QueryState>

      {isPicking && <CategoryPicker onClose={() => setIsPicking(false)} />}
      {actions.dialogs}
    </div>
  )
}
