/*
 * Shows the store's products so that their specifications can be edited, and opens the dialogs for
 * templates, import and export. The outer component settles which store is current; the inner one
 * loads products and categories, filters them and shows one page at a time as a list or grid.
 * Search, category and view share one list state, which also drives the toolbar and the
 * pagination. Picking a product opens the editor on top of the list.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, LayoutGrid, LayoutTemplate, List, Package, Store, Upload } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useCurrentStore } from '@/foundation/store/use-store'
import { plural } from '@/foundation/text/plural'
import type { InventoryItem } from '@/services/products/product-records'
import { categoriesQuery } from '@/services/taxonomy/category-service'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { useListState } from '@/shared/lists/use-list-state'
import { FirstProductLink } from '@/shared/products/first-product-link'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ViewSwitch } from '@/ui/view-switch'
import { ALL_CATEGORIES, type CatalogueFilters, filterCatalogue, useCatalogueRows } from './catalogue'
import { CategoryFilter } from './category-filter'
import { SpecificationEditor } from './editor/specification-editor'
import { SpecExportDialog } from './files/spec-export-dialog'
import { SpecImportDialog } from './files/spec-import-dialog'
import { SpecProductGrid, SpecProductList } from './product-views'
import { SpecTemplateManager } from './templates/spec-template-manager'

const VIEWS = [
  { value: 'list', label: 'List', icon: <List /> },
  { value: 'grid', label: 'Grid', icon: <LayoutGrid /> },
] as const

/**
 * A known store id wins even while the store is still loading, so the skeleton shows only when
 * there is no id yet. The split into two components lets the inner one call its hooks with a store
 * id that is surely there.
 */
export default function ProductSpecificationsPage() {
  const { storeId, isLoading } = useCurrentStore()
  if (storeId) return <ProductSpecifications storeId={storeId} />
  if (isLoading) return <PageSkeleton statCards={0} body="table" />
  return (
    <EmptyState
      icon={<Store />}
      title="No Store Selected"
      description="Please select a store to manage product specifications."
    />
  )
}

function ProductSpecifications({ storeId }: { storeId: string }) {
  const catalogue = useCatalogueRows()
  const categories = useQuery(categoriesQuery(storeId))
  // The view sits among the filters though it hides no products. Whatever resets the filters
  // therefore has to name the ones it means.
  const list = useListState<CatalogueFilters & { view: 'list' | 'grid' }>({
    filters: { search: '', category: ALL_CATEGORIES, view: 'list' },
    pageSize: 20,
  })
  // One value for three dialogs means that no two of them are open together. Each is mounted only
  // while it is chosen, so it starts with fresh state every time it opens.
  const [dialog, setDialog] = useState<'import' | 'export' | 'templates' | null>(null)
  const [editedProduct, setEditedProduct] = useState<InventoryItem | null>(null)
  const { filters } = list
  // Has to stand above the early return below, since hooks must run in the same order on every
  // render; the empty list covers renders before the data is there.
  const matches = useMemo(() => filterCatalogue(catalogue.data ?? [], filters), [catalogue.data, filters])

  if (catalogue.isPending || categories.isPending) return <PageSkeleton statCards={0} body="table" />
  // Goes by missing data and not by an error flag, so a failed refetch that still has earlier data
  // leaves the list on screen. Both queries are needed: products without categories count as
  // failed too.
  const hasFailed = !catalogue.data || !categories.data
  // The capital letter matters: JSX would take a lower-case name for an HTML element.
  const Products = filters.view === 'list' ? SpecProductList : SpecProductGrid
  const close = () => setDialog(null)

  // The toolbar is hidden only when the catalogue has loaded and is empty, so it stays in place
  // above the failure message. Both the heading's count and the pagination go by the matches, not
  // the whole catalogue: 45 products with 12 matches read as 12. A retry refetches both queries,
  // whichever of them failed.
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-4">
      <PageHeader
        title="Product Specifications"
        description={
          !hasFailed && `${matches.length} ${plural(matches.length, 'product')} available for specifications`
        }
        actions={
          <>
            <Button icon={<Upload />} onClick={() => setDialog('import')}>
              Import
            </Button>
            <Button icon={<Download />} onClick={() => setDialog('export')}>
              Export
            </Button>
            <Button variant="primary" icon={<LayoutTemplate />} onClick={() => setDialog('templates')}>
              <span>
                <span className="max-sm:hidden">Manage </span>Templates
              </span>
            </Button>
          </>
        }
      />
      {catalogue.data?.length !== 0 && (
        <ListToolbar
          end={
            <ViewSwitch
              label="View"
              views={VIEWS}
              value={filters.view}
              onValueChange={(view) => list.setFilters({ view })}
            />
          }
          list={list}
          label="Search products"
          placeholder="Search products by name or SKU..."
          filtered={filters.category !== ALL_CATEGORIES}
        >
          <CategoryFilter
            categories={categories.data ?? []}
            value={filters.category}
            onChange={(category) => list.setFilters({ category })}
          />
        </ListToolbar>
      )}

      {hasFailed ? (
        <FailedState
          title="Failed to load data. Please try again."
          onRetry={() => void Promise.all([catalogue.refetch(), categories.refetch()])}
          retrying={catalogue.isFetching || categories.isFetching}
        />
      ) : matches.length === 0 ? (
        <ListEmptyState
          list={{
            isFiltered: catalogue.data.length > 0,
            // Leaves the view out, so clearing a search that found nothing keeps the user's list
            // or grid. This is for a catalogue that has products, where no matches can only come
            // from the filters.
            resetFilters: () => list.setFilters({ search: '', category: ALL_CATEGORIES }),
          }}
          label="products"
          icon={<Package />}
          title="No products found"
          description="Add products to your inventory, then describe them here."
          action={<FirstProductLink />}
        />
      ) : (
        <>
          <Products products={list.pageOf(matches)} onOpenSpecifications={setEditedProduct} />
          <PaginationFooter label="products" {...list.pagination(matches.length)} />
        </>
      )}

      {editedProduct && (
        <SpecificationEditor product={editedProduct} onClose={() => setEditedProduct(null)} />
      )}
      {dialog === 'templates' && <SpecTemplateManager categories={categories.data ?? []} onClose={close} />}
      {dialog === 'import' && <SpecImportDialog onClose={close} />}
      {dialog === 'export' && <SpecExportDialog onClose={close} />}
    </div>
  )
}
