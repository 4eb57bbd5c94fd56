/*
 * Lists catalogue entries in one of two layouts: a data list with columns on wide screens, stacked
 * rows on narrow ones. The exported component builds the stock control once and hands it, with the
 * products and the action callbacks, to whichever layout is in use. Both layouts share the title
 * and the status badge, so a change to either shows in both. No stock is kept here: a press on a
 * stock button goes out through a callback, and the number changes when new products come in.
 */
import { Layers, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { ProductPicture } from '@/shared/products/product-picture'
import { StatusBadge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useMediaQuery } from '@/ui/use-media-query'
import { type CatalogueEntry, pictureOf, STOCK_STATUS, stockStatusOf } from './catalogue'
import { ProductActionButtons, type ProductActions, ProductName } from './product-entry'
import { StockControl } from './stock-control'

/**
 * ProductTable gathers what it doesn't name from these props into the actions for the buttons. A
 * prop added here must be named there too, or it is passed on as an action.
 */
export interface ProductTableProps extends ProductActions {
  products: readonly CatalogueEntry[]
  /**
   * Left out, neither layout offers stock buttons, and the wide one drops their column as well.
   */
  onStockAdjustment?: (itemId: string, delta: 1 | -1) => void
  /** The variant whose stock adjustment is pending. */
  adjustingId?: string
  footer?: ReactNode
}

/** The catalogue as rows, each variant with buttons that step its stock. */
export function ProductTable({
  products,
  onStockAdjustment,
  adjustingId,
  footer,
  ...actions
}: ProductTableProps) {
  // Below this the other columns leave no room for the names.
  const wide = useMediaQuery('(min-width: 1200px)')
  // Several variants show their stocks' sum: one more or less of which?
  const stockControl = ({ item, variant_count }: CatalogueEntry) =>
    variant_count === 1 && (
      <StockControl
        item={item}
        busy={adjustingId === item.variant_id}
        onAdjust={(delta) => onStockAdjustment?.(item.variant_id, delta)}
      />
    )

  // The two are different component types, so crossing the width unmounts one layout and mounts
  // the other. State held inside the rows doesn't survive that.
  const List = wide ? WideRows : NarrowRows
  return (
    <>
      <List products={products} actions={actions} stockControl={onStockAdjustment && stockControl} />
      {footer}
    </>
  )
}

interface RowsProps {
  products: readonly CatalogueEntry[]
  actions: ProductActions
  /**
   * Returns false for an entry of several variants, which React renders as nothing, so in the wide
   * layout the cell stays empty while the column remains.
   */
  stockControl?: (entry: CatalogueEntry) => ReactNode
}

function WideRows({ products, actions, stockControl }: RowsProps) {
  const { formatPrice } = useCurrency()
  const columns: DataListColumn<CatalogueEntry>[] = [
    {
      key: 'product',
      header: 'Product',
      className: 'w-2/5 min-w-48 max-w-0',
      cell: (entry) => <ProductTitle entry={entry} />,
    },
    {
      key: 'category',
      header: 'Category',
      className: 'max-w-40 text-ink-soft',
      cell: ({ item }) => <span title={item.category_name ?? ''}>{item.category_name}</span>,
    },
    {
      key: 'stock',
      header: 'Stock',
      numeric: true,
      className: 'text-ink',
      cell: (entry) => <Stock entry={entry} />,
    },
    ...(stockControl ? [{ key: 'adjust', header: 'Stock Ctrl', cell: stockControl }] : []),
    {
      key: 'price',
      header: 'Price',
      numeric: true,
      className: 'text-ink',
      cell: ({ item }) => formatPrice(item.price),
    },
    { key: 'status', header: 'Status', cell: (entry) => <Status entry={entry} /> },
  ]
  // Editing by a click on the row and the action buttons both hang on onEdit: without it this
  // layout passes no buttons, even if other actions were given.
  return (
    <ResponsiveDataList
      label="Products"
      items={products}
      columns={columns}
      rowKey={({ item }) => item.variant_id}
      primary={({ item }) => item.name}
      onRowClick={actions.onEdit}
      actions={actions.onEdit && ((entry) => <ProductActionButtons entry={entry} {...actions} />)}
      actionsHeader="Actions"
    />
  )
}

/**
 * The rows have no click handler of their own here, so the action buttons are the way to edit.
 */
function NarrowRows({ products, actions, stockControl }: RowsProps) {
  const { formatPrice } = useCurrency()
  return (
    <ul aria-label="Products" className="divide-y divide-line-soft rounded-xl border border-line bg-surface">
      {products.map((entry) => (
        <li key={entry.item.variant_id} className="flex flex-col gap-1 px-3 py-2.5 text-sm">
          <div className="flex items-start justify-between gap-2">
            <ProductTitle entry={entry} withCategory />
            <span className="-mt-1 -mr-2 flex shrink-0">
              <ProductActionButtons entry={entry} {...actions} />
            </span>
          </div>
          <div className="flex items-center gap-2">
            <span className="flex flex-wrap items-center gap-x-2 gap-y-0.5">
              <span className="whitespace-nowrap font-medium text-ink tabular-nums">
                {formatPrice(entry.item.price)}
              </span>
              <Status entry={entry} />
            </span>
            <span className="ml-auto whitespace-nowrap text-ink-soft tabular-nums">{`Stock: ${entry.item.stock}`}</span>
            {stockControl?.(entry)}
          </div>
        </li>
      ))}
    </ul>
  )
}

/**
 * The narrow layout has no category column, so the category takes the place of the SKU under the
 * name. The min-w-0 classes let the flex children shrink below their content, without which
 * truncate would have no effect.
 */
function ProductTitle({ entry, withCategory = false }: { entry: CatalogueEntry; withCategory?: boolean }) {
  const { item, variant_count } = entry
  return (
    <span className="flex min-w-0 items-center gap-3">
      <ProductPicture url={pictureOf(item)} />
      <span className="min-w-0">
        <ProductName entry={entry} />
        <span className="flex items-center gap-2 text-ink-faint text-xs">
          {withCategory ? (
            <span className="truncate">{item.category_name}</span>
          ) : (
            <span className="truncate font-mono">{item.sku}</span>
          )}
          {variant_count > 1 && (
            <span className="inline-flex shrink-0 items-center gap-1">
              <Layers aria-hidden="true" className="size-3" />
              {`${variant_count} variants`}
            </span>
          )}
        </span>
      </span>
    </span>
  )
}

/**
 * Adds a warning sign unless the status is 'good': in the danger colour for 'out', in the warning
 * colour for whatever else stockStatusOf returns.
 */
function Stock({ entry: { item } }: { entry: CatalogueEntry }) {
  const status = stockStatusOf(item.stock, item.threshold)
  return (
    <span className="inline-flex items-center gap-1.5">
      {status !== 'good' && (
        <TriangleAlert
          aria-hidden="true"
          className={cn('size-3.5', status === 'out' ? 'text-danger' : 'text-warning')}
        />
      )}
      {item.stock}
    </span>
  )
}

function Status({ entry: { item } }: { entry: CatalogueEntry }) {
  // Comes before the stock is looked at, so an inactive entry with a stock of 0 reads Inactive and
  // not as out of stock.
  if (item.is_inactive) return <StatusBadge>Inactive</StatusBadge>
  const { label, tone } = STOCK_STATUS[stockStatusOf(item.stock, item.threshold)]
  return <StatusBadge tone={tone}>{label}</StatusBadge>
}
