import { useQuery } from '@tanstack/react-query'
import { LayoutGrid, List, ListChecks, Tags } from 'lucide-react'
import { useRef, useState } from 'react'
import { requestCatalogCache } from '@/foundation/backend/edge-caches'
import { useCurrentStore } from '@/foundation/store/use-store'
import { uploadAsChosen } from '@/services/media/uploads'
import {
  type Category,
  getCategoryActiveSubcategoryCount,
  setCategoryActiveCascade,
  toggleCategoryActive,
  updateCategory,
} from '@/services/taxonomy/category-service'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { pageRows } from '@/ui/pagination'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { toast } from '@/ui/toast'
import { Toolbar } from '@/ui/toolbar'
import { useFileChooser } from '@/ui/use-file-chooser'
import { ViewSwitch } from '@/ui/view-switch'
import { CategoryCard, CategoryRow } from './category-entry'
import { filterCategories } from './category-filter'
import { CategoryPicker } from './category-picker'
import { reasonOf, tellFailure } from './failures'
import { RowsSkeleton } from './rows-skeleton'
import { StatusSelect } from './status-select'
import { type Status, subcategoryNoun } from './subcategory-rows'
import { TaxonomyNoticeDialog } from './taxonomy-notice-dialog'
import { useCategories } from './use-categories'

const PAGE_SIZE = 12

const VIEWS = [
  { value: 'list', label: 'List view', icon: <List /> },
  { value: 'grid', label: 'Grid view', icon: <LayoutGrid /> },
] as const

const EMPTY_TEXT = {
  all: 'No categories available for this store',
  active: 'No active categories found',
  inactive: 'No inactive categories found',
}

const refreshCategoryCache = (storeId: string) =>
  requestCatalogCache({ storeId, resource: 'categories', mode: 'refresh' }).catch((error) =>
    console.warn('Failed to refresh category cache:', error),
  )

/** The platform's categories: which of them the store sells in, and their images. */
export function CategoriesTab() {
  const { storeId } = useCurrentStore()
  const { categories, replace, reload, isLoading, isError, data, isFetching } = useCategories(storeId)
  const [shown, setShown] = useState({
    search: '',
    status: 'all' as Status,
    view: 'list' as 'list' | 'grid',
    page: 1,
  })
  const change = (changes: Partial<typeof shown>) => setShown({ ...shown, page: 1, ...changes })
  const top = useRef<HTMLDivElement>(null)
  const turnTo = (page: number) => {
    change({ page })
    top.current?.scrollIntoView()
  }
  const [switchingId, setSwitchingId] = useState<string | null>(null)
  const [uploadingId, setUploadingId] = useState<string | null>(null)
  const [pending, setPending] = useState<{ id: string; name: string; subCount: number } | null>(null)
  const [isPicking, setIsPicking] = useState(false)

  const { data: starters } = useQuery({
    queryKey: ['starter-subcategories'],
    queryFn: () => import('./starter-subcategories/templates'),
    enabled: shown.search.trim() !== '',
    staleTime: Number.POSITIVE_INFINITY,
  })
  const { active, inactive } = filterCategories(
    categories,
    shown.search,
    shown.status,
    starters?.getStarterSubcategories ?? (() => []),
  )
  const passing = [...active, ...inactive]
  const page = pageRows(passing, shown.page, PAGE_SIZE)
  const pageActive = page.filter((category) => category.active)
  const pageInactive = page.filter((category) => !category.active)

  /** Runs one change of a switch; the others wait. */
  const whileSwitching = async (id: string, failure: string, work: () => Promise<void>) => {
    setSwitchingId(id)
    try {
      await work()
    } catch {
      tellFailure(failure)
    }
    setSwitchingId(null)
  }

  const switchCategory = async ({ id, name, active: isOn }: Category) => {
    if (!storeId || switchingId) return
    let canToggle = true
    if (isOn) {
      canToggle = false
      await whileSwitching(id, 'Could not check subcategories. Please try again.', async () => {
        const subCount = await getCategoryActiveSubcategoryCount(id, storeId)
        if (subCount > 0) setPending({ id, name, subCount })
        else canToggle = true
      })
    }
    if (!canToggle) return
    await whileSwitching(id, 'Failed to update category status. Please try again.', async () => {
      const category = await toggleCategoryActive(id, storeId)
      await replace(category)
      const state = category.active ? 'active' : 'inactive'
      toast({ title: 'Category Updated', description: `${name} is now ${state}` })
    })
  }

  const deactivateAll = async () => {
    if (!storeId || !pending) return
    const { id, name, subCount } = pending
    setPending(null)
    await whileSwitching(id, 'Failed to deactivate category. Please try again.', async () => {
      await setCategoryActiveCascade(id, storeId, false)
      await replace({ id, active: false })
      toast({
        title: 'Category Deactivated',
        description: `${name} and ${subCount} ${subcategoryNoun(subCount)} were deactivated.`,
      })
    })
  }

  const upload = async (file: File, categoryId: string) => {
    if (!storeId) return
    setUploadingId(categoryId)
    try {
      const image = await uploadAsChosen(file, { storeId, categoryId })
      const category = await updateCategory(categoryId, { image }, storeId)
      await refreshCategoryCache(storeId)
      await replace(category)
      toast({ title: 'Image uploaded', description: 'Category image uploaded successfully' })
    } catch (error) {
      tellFailure(reasonOf(error, 'Unable to upload image'), 'Upload failed')
    }
    setUploadingId(null)
  }
  const { choose, chooser } = useFileChooser('image/*', upload)

  const Entry = shown.view === 'list' ? CategoryRow : CategoryCard
  const section = (entries: Category[], heading: string | null) =>
    entries.length > 0 && (
      <section className="flex flex-col gap-2">
        {heading && <h2 className="font-medium text-ink-soft text-sm">{heading}</h2>}
        <ul
          className={
            shown.view === 'list'
              ? 'divide-y divide-line-soft rounded-xl border border-line bg-surface'
              : 'grid gap-4 sm:grid-cols-2 lg:grid-cols-3 xl:grid-cols-4'
          }
        >
          {entries.map((category) => (
            <Entry
              key={category.id}
              category={category}
              isSwitching={switchingId === category.id}
              onSwitch={() => switchCategory(category)}
              isUploading={uploadingId === category.id}
              isUploadBlocked={uploadingId !== null}
              onChooseImage={() => choose(category.id)}
            />
          ))}
        </ul>
      </section>
    )

  return (
    <div ref={top} className="flex scroll-mt-4 flex-col gap-4">
      <p className="max-w-prose text-pretty text-ink-soft">
        Categories come with your store. Switch on the ones you sell, switch off the rest, and give each an
        image. Names are fixed — they link your products, templates and storefront styling — so grouping of
        your own goes in subcategories, which you can create freely.
      </p>
      <Toolbar
        end={
          <>
            <Button icon={<ListChecks />} onClick={() => setIsPicking(true)}>
              Choose what you sell
            </Button>
            <ViewSwitch
              label="View"
              views={VIEWS}
              value={shown.view}
              onValueChange={(view) => change({ view })}
            />
          </>
        }
      >
        <SearchField
          label="Search categories"
          placeholder="Search categories..."
          value={shown.search}
          onValueChange={(search) => change({ search })}
        />
        <StatusSelect
          className="sm:w-auto"
          counted={categories}
          value={shown.status}
          onChange={(status) => change({ status })}
        />
      </Toolbar>
      <CategoryPicker open={isPicking} onClose={() => setIsPicking(false)} onSaved={() => void reload()} />

      {isLoading ? (
        <RowsSkeleton label="Loading categories" />
      ) : isError && !data ? (
        <FailedState
          title="Failed to load categories. Please try again."
          onRetry={reload}
          retrying={isFetching}
        />
      ) : passing.length === 0 ? (
        <EmptyState
          icon={<Tags />}
          title="No categories found"
          description={shown.search ? 'No categories match your search' : EMPTY_TEXT[shown.status]}
        />
      ) : (
        <>
          {section(pageActive, `Active Categories (${active.length})`)}
          {section(pageInactive, pageActive.length > 0 ? `Inactive Categories (${inactive.length})` : null)}
          <PaginationFooter
            label="categories"
            currentPage={shown.page}
            totalItems={passing.length}
            itemsPerPage={PAGE_SIZE}
            onPageChange={turnTo}
          />
        </>
      )}
      {chooser}
      {pending && (
        <TaxonomyNoticeDialog
          open
          title="Deactivate category?"
          message={
            <>
              Deactivating <strong className="font-medium text-ink">{pending.name}</strong> will also
              deactivate its <strong className="font-medium text-ink">{pending.subCount}</strong>
              {` active ${subcategoryNoun(pending.subCount)}. They won't be visible on your storefront until re-activated.`}
            </>
          }
          actions={[
            { label: 'Cancel', onClick: () => setPending(null) },
            { label: 'Deactivate all', variant: 'danger', onClick: deactivateAll },
          ]}
          onClose={() => setPending(null)}
        />
      )}
    </div>
  )
}
