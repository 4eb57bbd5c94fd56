/*
 * Shows the store's products with their online and featured state, and lets the user filter,
 * select, change and edit them. Two queries feed the page: counts for the notices, filter labels
 * and featured limit, and a paged query for the visible rows. The list state drives the paged
 * query, while the actions hook holds the selection and does the writes for single rows and for
 * bulk buttons. The editor opens on one row and hands its saved product back to that hook, so that
 * the selection follows the save.
 */
import { useQuery } from '@tanstack/react-query'
import { LayoutGrid, List, Package } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { FirstReviewNotice } from '@/shared/marketplace/first-review-notice'
import { useRejectedProducts } from '@/shared/marketplace/use-rejected-products'
import { FirstProductLink } from '@/shared/products/first-product-link'
import { Button, buttonStyles } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { Notice } from '@/ui/notice'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchableSelect } from '@/ui/searchable-select'
import { SelectionBar } from '@/ui/selection-bar'
import { TableSkeleton } from '@/ui/table-skeleton'
import { ViewSwitch } from '@/ui/view-switch'
import { useWebsiteProductActions } from './use-website-product-actions'
import { WebsiteDetailsEditor } from './website-details-editor'
import type { WebsiteProductRow } from './website-product-rows'
import { WebsiteProductGrid, WebsiteProductList } from './website-product-views'
import { type WebsiteFilters, websiteCountsQuery, websiteProductsQuery } from './website-products-service'

const VIEWS = [
  { value: 'grid', label: 'Grid', icon: <LayoutGrid /> },
  { value: 'list', label: 'List', icon: <List /> },
] as const

/**
 * Options of the `stock` filter, whose starting value is `all`. The website options are built
 * during rendering instead, because their labels carry live counts.
 */
const STOCK_LEVELS = [
  { value: 'all', label: 'All Stock Levels' },
  { value: 'in_stock', label: 'In Stock' },
  { value: 'low_stock', label: 'Low Stock' },
  { value: 'out_of_stock', label: 'Out of Stock' },
]

/**
 * Spread into both the outer and the inner `QueryState`, so the counts and the rows show the same
 * skeleton and the same error title.
 */
const LOAD_STATES = {
  loading: <TableSkeleton rows={8} />,
  errorTitle: 'Failed to load products. Please try again.',
}

/**
 * Words the total of the filtered list. Twelve rows read as a count of products without a website
 * filter, as "12 online" with `enabled`, and as "12 offline" with the remaining value, `disabled`.
 */
function countText(count: number, website: string): string {
  if (website === 'all') return formatCount(count, 'product')
  return `${count} ${website === 'enabled' ? 'online' : 'offline'}`
}

/** Which products are sold online, and which are featured. */
export function ProductWebsiteManagement() {
  const storeId = useStoreId()
  // The notice about the currency waits until `isLoading` is false. Without that check, a store
  // that sells in KES could see the warning while its currency is still being read.
  const { currencyCode, isLoading } = useCurrency()
  // Here `all` is the neutral value of the three choices. The category select can hand back an
  // empty value, which is turned into `all` before it reaches these filters.
  const list = useListState<WebsiteFilters>({
    filters: { search: '', category: 'all', website: 'all', stock: 'all' },
    pageSize: 20,
  })
  // Follows the filters and the page in `list`, so a change of either affects only the inner part
  // of the page, not the notices or the toolbar.
  const query = usePagedQuery(list, (request) => websiteProductsQuery(storeId, request))
  // Takes the store but no filters, so these numbers describe the whole store while the list is
  // narrowed. The offline number is derived: with a total of 12 and 5 online, the filter offers
  // "Offline (7)".
  const countsQuery = useQuery(websiteCountsQuery(storeId))
  // The featured count is what the hook measures against the limit. It is 0 until the counts
  // arrive, but the controls that use it are rendered from those same counts.
  const actions = useWebsiteProductActions(countsQuery.data?.featured ?? 0)
  const { mayDo, mayOpen } = usePermissions()
  // Decides whether "Select All" is shown, and is passed on to the view for its rows. The link for
  // fixing prices depends on other permissions, since it leads to Inventory: the user must be able
  // to change products and to open that page.
  const mayChange = mayDo('publish_products')
  // These are product ids, whereas a row's own `id` is that of a variant. Rows must be looked up
  // by `productId`, and a rejected product with three sizes then matches on all three.
  const rejectedIds = new Set(useRejectedProducts().map(({ product_id }) => product_id))
  // Kept apart from the list state, so switching between grid and list leaves the filters, the
  // page and the selection alone.
  const [view, setView] = useState<'grid' | 'list'>('list')
  // Holds the row as it was when editing began, and null while the editor is closed. A later
  // refetch of the list doesn't replace it, so the editor keeps comparing the input with the
  // values it first showed.
  const [editedProduct, setEditedProduct] = useState<WebsiteProductRow | null>(null)

  const { filters, setFilters } = list
  const { selected, runningBulk } = actions
  // Both components take the same props, so one element below serves for either. Switching changes
  // the component type, so React mounts the new view afresh and any state inside the old one is
  // lost.
  const View = view === 'list' ? WebsiteProductList : WebsiteProductGrid
  // Each entry names the field it writes and the value it writes there. A button appears only if
  // some selected row has a different value: with one online and one offline row selected, both
  // "Enable Online" and "Disable Online" are offered, but with two online rows only the latter is.
  // `as const` keeps `field` and `verb` as literal types, which `row[field]` and the comparison
  // with `runningBulk` rely on.
  const bulkButtons = [
    { verb: 'enabled', label: 'Enable Online', field: 'websiteEnabled', to: true },
    { verb: 'disabled', label: 'Disable Online', field: 'websiteEnabled', to: false },
    { verb: 'featured', label: 'Feature', field: 'featured', to: true },
    { verb: 'unfeatured', label: 'Unfeature', field: 'featured', to: false },
  ] as const

  // The outer `QueryState` waits for the counts and the inner one for the rows, so the toolbar and
  // selection bar stay in place when a new filter reloads the rows. The toolbar also stays when a
  // filter is set but the total is 0, since the user needs it to remove the filter.
  return (
    <QueryState query={countsQuery} {...LOAD_STATES}>
      {(counts) => (
        <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-3">
          {counts.unpriced > 0 && (
            <Notice
              tone="warning"
              title={`${formatCount(counts.unpriced, 'online product has', 'online products have')} a $0 or missing price`}
              action={
                mayDo('change_products') &&
                mayOpen('/inventory') && (
                  <Link to="/inventory?fix=pricing" className={buttonStyles({ size: 'sm' })}>
                    Fix pricing in Inventory
                  </Link>
                )
              }
            >
              They won't appear on your storefront, public feed, or sales channels until you set a price
              greater than 0.
            </Notice>
          )}
          {counts.online > 0 && <FirstReviewNotice />}
          {counts.online > 0 && !isLoading && currencyCode !== 'KES' && (
            <Notice tone="warning" title="Shoppers can't order from this store">
              {`The built-in storefront sells in KES only, and this store's currency is ${currencyCode}.`}
            </Notice>
          )}
          <SelectionBar count={selected.length} onClear={actions.clear}>
            {bulkButtons
              .filter(({ field, to }) => selected.some((row) => row[field] !== to))
              .map(({ verb, label, field, to }) => (
                <Button
                  key={verb}
                  size="sm"
                  busy={runningBulk === verb}
                  onClick={() =>
                    field === 'featured' ? actions.bulkSetFeatured(to) : actions.bulkSetOnline(to)
                  }
                >
                  {label}
                </Button>
              ))}
          </SelectionBar>
          {(counts.total > 0 || list.isFiltered) && (
            <ListToolbar
              list={list}
              label="Search products"
              filters={[
                {
                  name: 'website',
                  label: 'Website status',
                  options: [
                    { value: 'all', label: `All Website Status (${counts.total})` },
                    { value: 'enabled', label: `Online (${counts.online})` },
                    { value: 'disabled', label: `Offline (${counts.total - counts.online})` },
                  ],
                },
                { name: 'stock', label: 'Stock level', options: STOCK_LEVELS },
              ]}
            >
              <SearchableSelect
                aria-label="Category"
                className="sm:w-48"
                placeholder="All Categories"
                searchPlaceholder="Search categories…"
                options={[
                  { value: 'all', label: 'All Categories' },
                  ...counts.categories.map((name) => ({ value: name, label: name })),
                ]}
                value={filters.category}
                onChange={(category) => setFilters({ category: category || 'all' })}
              />
            </ListToolbar>
          )}
          <QueryState
            query={query}
            {...LOAD_STATES}
            empty={
              <ListEmptyState
                list={list}
                label="products"
                icon={<Package />}
                title="No products found"
                description="Products that you add in Inventory can be put online here."
                action={<FirstProductLink />}
              />
            }
          >
            {({ rows, total }) => (
              <>
                <div className="flex items-center gap-3 pl-3 text-sm">
                  {mayChange && (
                    <Checkbox
                      label="Select All"
                      className="shrink-0"
                      checked={selected.length === total}
                      onCheckedChange={(all) => (all ? actions.selectAll.mutate(filters) : actions.clear())}
                    />
                  )}
                  <p className="mr-auto text-ink-soft tabular-nums">
                    {`${countText(total, filters.website)} · ${counts.featured} featured`}
                  </p>
                  <ViewSwitch label="View" views={VIEWS} value={view} onValueChange={setView} withLabels />
                </div>
                <View
                  products={rows}
                  mayChange={mayChange}
                  rejected={rejectedIds}
                  selectedProducts={new Set(selected.map((row) => row.id))}
                  onSelect={actions.toggleSelected}
                  onEdit={setEditedProduct}
                  onToggleWebsite={actions.toggleProductOnline}
                  onToggleFeatured={actions.toggleProductFeatured}
                />
                <PaginationFooter label="products" {...list.pagination(total)} />
              </>
            )}
          </QueryState>
          {actions.dialog}
          {editedProduct && (
            <WebsiteDetailsEditor
              product={editedProduct}
              onSave={actions.onSaved}
              onClose={() => setEditedProduct(null)}
            />
          )}
        </div>
      )}
    </QueryState>
  )
}
