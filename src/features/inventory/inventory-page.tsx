import { Download, Layers, PackageOpen, Plus, Sparkles, SquarePen, Store, Tag, Upload } from 'lucide-react'
import { useDeferredValue, useEffect, useMemo, useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { AddProductChooser } from '@/features/inventory/add-product-chooser'
import { AiCatalogEnhancerModal } from '@/features/inventory/assist/ai-catalog-enhancer-modal'
import { AiToolsMenu, countPictures } from '@/features/inventory/assist/ai-tools-menu'
import { getVisibleProducts, INVENTORY_PAGE_SIZE } from '@/features/inventory/catalogue'
import { CatalogueToolbar, type CatalogueView } from '@/features/inventory/catalogue-toolbar'
import { DeletedProducts } from '@/features/inventory/deleted-products'
import { InventoryExportModal } from '@/features/inventory/export/inventory-export-modal'
import { FixOnlinePricingModal } from '@/features/inventory/fix-online-pricing-modal'
import { InventoryImportModal } from '@/features/inventory/import/inventory-import-modal'
import { ProductGrid } from '@/features/inventory/product-grid'
import { ProductTable } from '@/features/inventory/product-table'
import { useCatalogue } from '@/features/inventory/use-catalogue'
import { useCatalogueChanges } from '@/features/inventory/use-catalogue-changes'
import { useProductEditors } from '@/features/inventory/use-product-editors'
import { useUnpricedProducts } from '@/features/inventory/use-unpriced-products'
import { PERMISSIONS } from '@/foundation/permissions'
import { usePermissions } from '@/foundation/use-permissions'
import { useCurrentStore } from '@/foundation/use-store'
import { Badge } from '@/ui/badge'
import { Button, buttonStyles } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { pageCount, pageRows } from '@/ui/pagination'
import { PaginationFooter } from '@/ui/pagination-footer'
import { toast } from '@/ui/toast'

export default function InventoryPage() {
  const { hasStore, isLoading } = useCurrentStore()
  if (hasStore) return <Inventory />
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

function Inventory() {
  const { storeId } = useCurrentStore()
  const { hasPermission } = usePermissions()
  const canManage = hasPermission(PERMISSIONS.MANAGE_INVENTORY)
  const catalogue = useCatalogue()
  const { items, categories, reload } = catalogue
  const changes = useCatalogueChanges(catalogue)
  const editors = useProductEditors(categories, () => void reload())

  const [shown, setShown] = useState(FIRST_VIEW)
  const [page, setPage] = useState(1)
  const change = (changed: Partial<CatalogueView>) => {
    setShown((now) => ({ ...now, ...changed }))
    setPage(1)
  }
  // Typing goes first; the list follows as soon as there is time for it.
  const settled = useDeferredValue(shown)
  const visible = useMemo(() => getVisibleProducts(items, settled, settled.showVariants), [items, settled])
  const currentPage = Math.min(page, pageCount(visible.length, INVENTORY_PAGE_SIZE))

  const [params, setParams] = useSearchParams()
  const [dialog, setDialog] = useState<
    'choice' | 'import' | 'export' | 'ai-tools' | 'enhancer' | 'pricing' | null
  >(null)
  const asksForNew = canManage && params.get('new') === 'product'
  const asksForPricing = canManage && params.get('fix') === 'pricing'
  useEffect(() => {
    if (asksForPricing) setDialog('pricing')
  }, [asksForPricing])
  useEffect(() => {
    if (!asksForNew) return
    setDialog('choice')
    setParams(
      (now) => {
        now.delete('new')
        return now
      },
      { replace: true },
    )
  }, [asksForNew, setParams])
  const pictures = useMemo(() => countPictures(items), [items])
  const unpriced = useUnpricedProducts(asksForPricing).data?.length ?? 0

  if (catalogue.isLoading) return <PageSkeleton statCards={0} body="table" />

  const list = () => {
    if (shown.records === 'deleted') {
      return <DeletedProducts search={settled.search} onRestored={() => void reload()} />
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
    if (visible.length === 0) return <NoProducts isFiltered={items.length > 0} />
    const List = settled.view === 'grid' ? ProductGrid : ProductTable
    return (
      <List
        products={pageRows(visible, currentPage, INVENTORY_PAGE_SIZE)}
        {...(canManage && {
          onEdit: editors.edit,
          onDelete: changes.handleDeleteProduct,
          onAddVariants: editors.addVariants,
          onStockAdjustment: changes.handleStockAdjustment,
        })}
        footer={
          <PaginationFooter
            label="products"
            currentPage={currentPage}
            totalItems={visible.length}
            itemsPerPage={INVENTORY_PAGE_SIZE}
            onPageChange={setPage}
          />
        }
      />
    )
  }

  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Inventory Management"
        description={
          settled.showVariants
            ? `${visible.length} variants shown`
            : `${visible.length} products (${items.length} total variants)`
        }
        actions={
          canManage && (
            <>
              {asksForPricing && unpriced > 0 && (
                <Button
                  icon={<Tag />}
                  title={`${unpriced} online ${unpriced === 1 ? 'product has' : 'products have'} a $0 or negative price and ${unpriced === 1 ? 'is' : 'are'} blocked from selling online`}
                  onClick={() => setDialog('pricing')}
                >
                  <ShortLabel long="Fix online pricing" short="Fix pricing" />
                  <Badge tone="warning">{unpriced}</Badge>
                </Button>
              )}
              <Button
                icon={<Sparkles />}
                title="AI tools for your catalog — enhance copy, clean up images, or generate missing product images"
                onClick={() => setDialog('ai-tools')}
              >
                <ShortLabel long="Enhance with AI" short="AI" />
              </Button>
              <Link
                to="/inventory/bulk-edit"
                title="Edit many products at once in a spreadsheet"
                className={buttonStyles()}
              >
                <SquarePen aria-hidden="true" />
                <ShortLabel long="Bulk Edit" short="Bulk" />
              </Link>
              <Button icon={<Layers />} onClick={editors.addWithVariants}>
                <ShortLabel long="Add with Variants" short="+ Variants" />
              </Button>
              <Button variant="primary" icon={<Plus />} onClick={editors.addSimple}>
                Quick Add
              </Button>
            </>
          )
        }
      />
      <CatalogueToolbar
        shown={shown}
        onChange={change}
        categories={categories}
        withDeleted={canManage}
        end={
          <>
            {canManage && (
              <Button icon={<Upload />} onClick={() => setDialog('import')}>
                Import
              </Button>
            )}
            <Button icon={<Download />} onClick={() => setDialog('export')}>
              Export
            </Button>
          </>
        }
      />
      {list()}
      {editors.editors}
      {changes.dialog}
      {dialog === 'choice' && (
        <AddProductChooser
          onClose={() => setDialog(null)}
          onSimple={editors.addSimple}
          onWithVariants={editors.addWithVariants}
        />
      )}
      {storeId && (
        <>
          <InventoryImportModal
            isOpen={dialog === 'import'}
            storeId={storeId}
            categories={categories}
            onClose={() => setDialog(null)}
            onImportComplete={(count) => {
              toast({ title: 'Import Successful', description: `${count} products imported successfully` })
              void reload()
            }}
          />
          <AiCatalogEnhancerModal
            isOpen={dialog === 'enhancer'}
            storeId={storeId}
            products={items}
            categories={categories}
            onClose={() => setDialog(null)}
            onComplete={() => void reload()}
            onEditProduct={(productId) => {
              const item = items.find(({ product_id }) => product_id === productId)
              if (!item) return
              setDialog(null)
              editors.editItem(item)
            }}
          />
        </>
      )}
      {dialog === 'ai-tools' && (
        <AiToolsMenu
          missingImageCount={pictures.without}
          hasImagedProducts={pictures.withPicture > 0}
          withPictures={false}
          onClose={() => setDialog(null)}
          onPick={(tool) => setDialog(tool === 'enhance' ? 'enhancer' : null)}
        />
      )}
      {dialog === 'export' && storeId && (
        <InventoryExportModal
          storeId={storeId}
          products={items}
          categories={categories}
          onClose={() => setDialog(null)}
        />
      )}
      {dialog === 'pricing' && storeId && (
        <FixOnlinePricingModal
          storeId={storeId}
          onClose={() => setDialog(null)}
          onComplete={() => void reload()}
        />
      )}
    </div>
  )
}

function NoProducts({ isFiltered }: { isFiltered: boolean }) {
  return (
    <EmptyState
      icon={<PackageOpen />}
      title="No products found"
      description={
        isFiltered
          ? 'No products match your current filters. Try adjusting your search criteria or add a new product.'
          : 'Get started by adding your first product.'
      }
    />
  )
}

/** The long text, unless the screen is too narrow for it. */
function ShortLabel({ long, short }: { long: string; short: string }) {
  return (
    <>
      <span className="sm:hidden">{short}</span>
      <span className="max-sm:hidden">{long}</span>
    </>
  )
}
