/*
 * Lists products across stores, with stock counters above and search, store and status filters.
 * The filters live in one list state that feeds the paged query, while the counters follow the
 * chosen store alone, so searching does not change them. A product's stock is turned into one of
 * three levels, which supplies both the badge and the colour of the stock figure. Small screens
 * get the same facts through the list's primary, secondary and trailing slots instead of columns.
 */
import { useQuery } from '@tanstack/react-query'
import { Package, PackagePlus, PackageX, TriangleAlert } from 'lucide-react'
import type { Row } from '@/foundation/backend/records'
import { formatAmount } from '@/foundation/money/format-amount'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { ProductPicture } from '@/shared/products/product-picture'
import { StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { PagedRows } from '../filters/paged-rows'
import { StoreFilterSelect } from '../filters/store-filter-select'
import { CounterRow } from '../statistics/counter-row'
import { formatFigure } from '../statistics/format-figure'
import { productStatsQuery } from '../statistics/statistics-service'
import { CROSS_STORE_PAGE_SIZE, LOW_STOCK, type ProductFilters, productsQuery } from './cross-store-service'
import { storeLabel } from './store-label'

type Product = Row<'operator_products'>

/**
 * The values are what the status filter puts into the list state, and 'all' is the one the page
 * starts with. The const assertion keeps them as literal types.
 */
const STATUSES = [
  { value: 'all', label: 'All statuses' },
  { value: 'active', label: 'Active' },
  { value: 'inactive', label: 'Inactive' },
  { value: 'out_of_stock', label: 'Out of stock' },
  { value: 'low_stock', label: 'Low stock' },
] as const

/**
 * The long label goes into the table's status column and the short one into the trailing slot. The
 * tone colours the badge and the ink the stock figure; ample stock has no ink, so its figure keeps
 * the surrounding colour.
 */
const LEVELS = {
  out: { label: 'Out of stock', short: 'Out', tone: 'danger', ink: 'text-danger-ink' },
  low: { label: 'Low stock', short: 'Low', tone: 'warning', ink: 'text-warning-ink' },
  ample: { label: 'Active', short: 'Active', tone: 'success', ink: undefined },
} as const

/**
 * A missing stock counts as 0, and the test for 0 comes first, so an empty product is never merely
 * low. The product's own threshold wins over LOW_STOCK and is inclusive: with a threshold of 10,
 * stock 10 is low and 11 is ample. A threshold of 0 is respected too, since ?? replaces only null
 * or undefined; stock 1 is then ample.
 */
function levelOf(product: Product) {
  const stock = product.stock ?? 0
  if (stock <= 0) return LEVELS.out
  return stock <= (product.threshold ?? LOW_STOCK) ? LEVELS.low : LEVELS.ample
}

/**
 * Being inactive outranks the stock level: an inactive product with 0 in stock reads Inactive, not
 * Out of stock. A null is_active counts as inactive as well.
 */
function statusBadge(product: Product, text: 'label' | 'short') {
  if (!product.is_active) return <StatusBadge>Inactive</StatusBadge>
  const level = levelOf(product)
  return <StatusBadge tone={level.tone}>{level[text]}</StatusBadge>
}

/**
 * Serves as both the table's first cell and the primary slot of the list. The min-w-0 lets the
 * text column shrink beside the picture instead of forcing the row wider.
 */
const pictureAndName = (product: Product) => (
  <span className="flex items-center gap-3">
    <ProductPicture url={product.primary_media_url} />
    <span className="min-w-0">
      <span className="block font-medium text-ink">{product.name}</span>
      {product.brand && <span className="block font-normal text-ink-soft text-xs">{product.brand}</span>}
    </span>
  </span>
)

export default function OperatorProductsPage() {
  const list = useListState<ProductFilters>({
    filters: { search: '', storeId: 'all', status: 'all' },
    pageSize: CROSS_STORE_PAGE_SIZE,
  })
  const { filters, setFilters } = list
  // Product, store, SKU and status are hidden on mobile because the slots passed to the list below
  // already show them there.
  const columns: DataListColumn<Product>[] = [
    {
      key: 'product',
      header: 'Product',
      mobile: 'hidden',
      className: 'whitespace-normal',
      cell: pictureAndName,
    },
    {
      key: 'store',
      header: 'Store',
      mobile: 'hidden',
      className: 'whitespace-normal text-ink-soft',
      cell: storeLabel,
    },
    {
      key: 'category',
      header: 'Category',
      mobile: 'hidden',
      tablet: 'hidden',
      className: 'whitespace-normal text-ink-soft',
      cell: (product) => product.category_name || '—',
    },
    {
      key: 'sku',
      header: 'SKU',
      mobile: 'hidden',
      className: 'whitespace-normal text-ink-soft',
      // The category moves under the SKU on tablets, where its own column is hidden.
      cell: (product) => (
        <>
          {product.sku || '—'}
          <p className={ON_TABLETS}>{product.category_name}</p>
        </>
      ),
    },
    {
      key: 'price',
      header: 'Price',
      numeric: true,
      // Compared with null rather than tested for truthiness, so a price of 0 is shown as an
      // amount and not as a dash.
      cell: ({ selling_price, currency }) =>
        selling_price === null ? '—' : formatAmount(selling_price, currency),
    },
    {
      key: 'stock',
      header: 'Stock',
      numeric: true,
      // The colour comes from the stock alone, so an inactive product with nothing left still has
      // its figure in the danger colour.
      cell: (product) => <span className={levelOf(product).ink}>{formatFigure(product.stock)}</span>,
    },
    { key: 'status', header: 'Status', mobile: 'hidden', cell: (product) => statusBadge(product, 'label') },
  ]

  // The two queries are hooks called inside the markup. That works because this return is reached
  // on every render; an early return or a condition around them would break the order of hooks.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Products"
        description="Inventory across every merchant"
        actions={
          <StoreFilterSelect value={filters.storeId} onChange={(storeId) => setFilters({ storeId })} />
        }
      />
      <CounterRow
        query={useQuery(productStatsQuery(filters.storeId))}
        counters={(stats) => [
          { title: 'Total products', value: stats.total_products, icon: Package },
          {
            title: 'Out of stock',
            value: stats.out_of_stock,
            icon: PackageX,
            tone: stats.out_of_stock ? 'danger' : 'default',
          },
          {
            title: 'Low stock',
            value: stats.low_stock,
            icon: TriangleAlert,
            tone: stats.low_stock ? 'warning' : 'default',
            hint: '≤ 5 units remaining',
          },
          {
            title: 'Added this month',
            value: stats.added_this_month,
            icon: PackagePlus,
            hint: 'Created since the 1st',
          },
        ]}
      />
      <ListToolbar
        list={list}
        label="Search products"
        placeholder="Search by name, SKU, or brand"
        filters={[{ name: 'status', label: 'Status', options: STATUSES }]}
      />
      <PagedRows
        query={usePagedQuery(list, productsQuery)}
        list={list}
        label="products"
        empty={
          <EmptyState
            icon={<Package />}
            title="No products found"
            description="Try adjusting your filters."
          />
        }
      >
        {(products) => (
          <ResponsiveDataList
            label="Products"
            items={products}
            columns={columns}
            rowKey={(product) => product.id}
            primary={pictureAndName}
            secondary={(product) => [storeLabel(product), product.sku].filter(Boolean).join(' · ')}
            trailing={(product) => statusBadge(product, 'short')}
          />
        )}
      </PagedRows>
    </div>
  )
}
