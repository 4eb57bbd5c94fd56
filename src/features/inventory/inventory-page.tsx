/*
 * Shows a store's catalogue with its search, filters, dialogs and editors. The catalogue hook
 * delivers the items, the list state holds filters and page, and from these the visible entries
 * are computed, cut into pages and handed to the grid or the table. Changes flow back through
 * reloadProducts, which editors, dialogs and restored products share. Filters exist in two
 * versions: the toolbar shows the current ones, and the list follows the deferred ones. While the
 * catalogue is partial, whatever needs all of it waits.
 */
import { Download, PackageOpen, Plus, Store, Upload } from 'lucide-react'
import { type MouseEvent, useDeferredValue, useMemo } from 'react'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrentStore } from '@/foundation/store/use-store'
import { formatCount, plural } from '@/foundation/text/plural'
import { useLinkedFilters } from '@/shared/lists/use-linked-filters'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { Notice } from '@/ui/notice'
import { PageSkeleton } from '@/ui/page-skeleton'
import { PaginationFooter } from '@/ui/pagination-footer'
import { TableSkeleton } from '@/ui/table-skeleton'
import { useReadMissing } from '@/ui/use-read-missing'
import { getVisibleProducts, INVENTORY_PAGE_SIZE } from './catalogue'
import { CatalogueToolbar, type CatalogueView, STOCK_CHOICES } from './catalogue-toolbar'
import { DeletedProducts } from './deleted-products'
import { InventoryDialogs, NEED_CATALOGUE } from './inventory-dialogs'
import { InventoryHeader } from './inventory-header'
import { ProductGrid } from './product-grid'
import { ProductTable } from './product-table'
import { useCatalogue } from './use-catalogue'
import { useCatalogueChanges } from './use-catalogue-changes'
import { useInventoryDialog } from './use-inventory-dialog'
import { useProductEditors } from './use-product-editors'
import { useSearchedUnit } from './use-searched-unit'
import { useUnpricedProducts } from './use-unpriced-products'

export default function InventoryPage() {
  // A known store is shown even if loading is still reported. The prompt to select one appears
  // only once loading has ended without a store.
  const { storeId, isLoading } = useCurrentStore()
  if (storeId) return <Inventory storeId={storeId} />
  if (isLoading) return <PageSkeleton statCards={0} body="table" />
  return (
    <EmptyState
      icon={<Store />}
      title="No Store Selected"
      description="Please select a store to manage inventory."
    />
  )
}

const FIRST_VIEW: CatalogueView = {
  search: '',
  category: 'all',
  stock: 'all',
  view: 'list',
  showVariants: true,
  records: 'active',
}

/**
 * Whoever counts in a delivery presses buttons between two scans. If these took the focus from the search, the next code would
 * begin a sale.
 */
function keepScanning(event: MouseEvent): void {
  // Acts only while a search box with text in it has the focus; otherwise a press keeps its normal
  // effect.
  const field = document.activeElement
  if (!(field instanceof HTMLInputElement && field.matches('[role=searchbox]')) || !field.value.trim()) return
  // Beside a word, the text of a row can be marked and copied.
  const pressed = /^(?=.*\d)\S+$/.test(field.value.trim()) ? 'button, li, tr' : 'button'
  // Preventing the default of mousedown keeps the focus where it is, and the click still happens.
  // A search such as "AB-12" has a digit and no space, so it counts as a code and presses on rows
  // are covered too. For "red shirt" or "shirt 42" only buttons are.
  if (event.target instanceof Element && event.target.closest(pressed)) event.preventDefault()
}

function Inventory({ storeId }: { storeId: string }) {
  // Decides about the header's actions, the import, the row actions and the view of deleted
  // products. Without it, searching and exporting remain.
  const canManage = usePermissions().hasPermission(PERMISSIONS.MANAGE_INVENTORY)
  const catalogue = useCatalogue()
  const { items, categories, isPartial, reloadProducts } = catalogue
  const changes = useCatalogueChanges(catalogue)
  const editors = useProductEditors(categories, reloadProducts)
  const { dialog, setDialog, asksForPricing } = useInventoryDialog(canManage)
  // An editor that is still opening is cancelled first, so that it doesn't appear together with
  // the dialog. Closing comes through here too, with null.
  const openDialog = (next: typeof dialog) => {
    editors.cancelOpening()
    setDialog(next)
  }
  const unpriced = useUnpricedProducts(asksForPricing).data?.length ?? 0

  const list = useListState({ filters: FIRST_VIEW, pageSize: INVENTORY_PAGE_SIZE, isKept: storeId })
  // The toolbar gets this version, so typing shows at once. The list uses settledView below, which
  // may lag behind by a render.
  const shownView = list.filters
  useLinkedFilters(list, {
    search: 'any',
    stock: STOCK_CHOICES,
    category: categories.map(({ id }) => ({ value: id })),
  })
  // Deferred, so that filtering doesn't block typing.
  const settledView = useDeferredValue(shownView)
  const found = useMemo(
    () => getVisibleProducts(items, settledView, settledView.showVariants),
    [items, settledView],
  )
  // True when a complete, non-empty catalogue has no match for the filters. A partial catalogue
  // doesn't count, since the product may be among those yet to load.
  const isMissing = settledView.records === 'active' && !isPartial && items.length > 0 && found.length === 0
  useReadMissing(isMissing, catalogue.retry)
  const unitOf = useSearchedUnit(settledView.search, isMissing)
  // When the search leads to a variant by way of unitOf, that variant is shown in place of the
  // empty result. The search text is cleared for this pass, as it matched nothing in the catalogue
  // and would filter the variant out again. The other filters still apply: if the variant is in
  // another category than the chosen one, the list stays empty.
  const visible = useMemo(() => {
    if (!unitOf) return found
    const variant = items.filter(({ variant_id }) => variant_id === unitOf)
    return getVisibleProducts(variant, { ...settledView, search: '' }, settledView.showVariants)
  }, [found, items, settledView, unitOf])

  // Has to stay below the hooks, because React needs the same hooks in the same order on each
  // render.
  if (catalogue.isLoading) return <PageSkeleton statCards={0} body="table" />

  const content = () => {
    // Tested before the catalogue's failure, so deleted products can be seen even when the
    // catalogue couldn't be loaded.
    if (shownView.records === 'deleted') {
      return <DeletedProducts search={settledView.search} onRestored={reloadProducts} />
    }
    if (catalogue.isFailed) {
      return (
        <FailedState
          title="Failed to load data. Please try again."
          onRetry={catalogue.retry}
          retrying={catalogue.isFetching}
        />
      )
    }
    // Only the whole catalogue can be searched.
    if (isPartial && (list.isFiltered || list.page > 1)) return <TableSkeleton rows={10} />
    // Covers two cases: with items present the filters are to blame and can be cleared, while an
    // empty catalogue offers adding or importing. Users who can't manage the inventory get the
    // text without buttons.
    if (visible.length === 0) {
      return (
        <EmptyState
          icon={<PackageOpen />}
          title="No products found"
          description={
            items.length > 0
              ? 'No products match your current filters. Try adjusting your search criteria or add a new product.'
              : 'Get started by adding your first product.'
          }
          action={
            canManage &&
            (items.length > 0 ? (
              <Button onClick={list.resetFilters}>Clear filters</Button>
            ) : (
              <>
                <Button variant="primary" icon={<Plus />} onClick={editors.addSimple}>
                  Add product
                </Button>
                <Button icon={<Upload />} onClick={() => openDialog('import')}>
                  Import
                </Button>
              </>
            ))
          }
        />
      )
    }
    // The layout comes from the deferred view as well, so it changes together with the entries it
    // draws.
    const List = settledView.view === 'grid' ? ProductGrid : ProductTable
    return (
      <List
        products={list.pageOf(visible)}
        {...(canManage && {
          onEdit: editors.edit,
          onDelete: changes.handleDeleteProduct,
          onAddVariants: editors.addVariants,
          onStockAdjustment: changes.handleStockAdjustment,
          adjustingId: changes.adjustingId,
        })}
        footer={isPartial ? null : <PaginationFooter label="products" {...list.pagination(visible.length)} />}
      />
    )
  }

  // With variants shown, 12 entries read "12 variants shown". Otherwise entries are products and
  // items are variants, as in "5 products (12 total variants)".
  const figures = settledView.showVariants
    ? `${formatCount(visible.length, 'variant')} shown`
    : `${formatCount(visible.length, 'product')} (${items.length} total ${plural(items.length, 'variant')})`
  // A dialog that needs the whole catalogue stays chosen while the catalogue is partial and
  // appears once loading is complete. The dialogs receive plain items, so the entries are
  // unwrapped for them.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only sees where its buttons are pressed
    <div className="flex flex-col gap-4" onMouseDown={keepScanning}>
      <InventoryHeader
        description={isPartial ? 'Loading products…' : items.length > 0 && !catalogue.isFailed && figures}
        canManage={canManage}
        unpriced={asksForPricing ? unpriced : 0}
        onOpen={openDialog}
        onAddSimple={editors.addSimple}
        onAddWithVariants={editors.addWithVariants}
      />
      <CatalogueToolbar
        shown={shownView}
        onChange={list.setFilters}
        categories={categories}
        withDeleted={canManage}
        isEmpty={items.length === 0 && !isPartial && !catalogue.isFailed && shownView.records === 'active'}
        end={
          <>
            {canManage && (
              <Button icon={<Upload />} onClick={() => openDialog('import')}>
                <span className="max-sm:sr-only">Import</span>
              </Button>
            )}
            <Button icon={<Download />} disabled={catalogue.isFailed} onClick={() => openDialog('export')}>
              <span className="max-sm:sr-only">Export</span>
            </Button>
          </>
        }
      />
      {catalogue.isOutdated && shownView.records === 'active' && (
        <Notice
          tone="warning"
          title="Failed to load data. Please try again."
          action={
            <Button size="sm" busy={catalogue.isFetching} onClick={catalogue.retry}>
              Try again
            </Button>
          }
        >
          The stock and prices below may be out of date.
        </Notice>
      )}
      {content()}
      {editors.editors}
      {changes.dialog}
      {dialog && !(isPartial && NEED_CATALOGUE.has(dialog)) && (
        <InventoryDialogs
          open={dialog}
          onOpen={openDialog}
          {...{ storeId, items, categories, editors }}
          visible={visible.map(({ item }) => item)}
          onChanged={reloadProducts}
        />
      )}
    </div>
  )
}
