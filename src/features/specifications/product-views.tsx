/*
 * Renders inventory rows in two layouts, a responsive list and a grid of cards, which take the
 * same props. Both build the line under the name with variantOf, get the picture through pictureOf
 * or the shared columns, and hand the whole row to onOpenSpecifications when its button is
 * pressed. Neither holds state, so the parent decides which products show and what opening one
 * does.
 */
import type { InventoryItem } from '@/services/products/product-records'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { pictureOf } from './catalogue'

interface ProductViewProps {
  products: InventoryItem[]
  onOpenSpecifications: (product: InventoryItem) => void
}

/**
 * has_variants guards the name, so a product without variants shows just its SKU even if
 * variant_name is filled. The filter drops false, null and empty parts before joining: "Large"
 * with SKU A1 gives "Large · SKU: A1".
 */
const variantOf = (row: InventoryItem) =>
  [row.has_variants && row.variant_name, `SKU: ${row.sku}`].filter(Boolean).join(' · ')
const getProductCategoryName = (row: InventoryItem) => row.category_name ?? 'N/A'

/**
 * The product and stock columns are hidden on mobile, while SpecProductList passes the same name,
 * variant line and stock as primary, secondary and trailing. Change both places together.
 */
const COLUMNS: DataListColumn<InventoryItem>[] = [
  {
    key: 'product',
    header: 'Product',
    mobile: 'hidden',
    cell: (row) => (
      <div className="flex items-center gap-3">
        <ProductPicture url={pictureOf(row)} />
        <div className="min-w-0">
          <p title={row.name} className="truncate font-medium text-ink">
            {row.name}
          </p>
          <p className="truncate text-ink-faint text-xs">{variantOf(row)}</p>
        </div>
      </div>
    ),
  },
  {
    key: 'category',
    header: 'Category',
    cell: (row) => <span title={getProductCategoryName(row)}>{getProductCategoryName(row)}</span>,
  },
  { key: 'stock', header: 'Stock', mobile: 'hidden', numeric: true, cell: (row) => row.stock },
]

export function SpecProductList({ products, onOpenSpecifications }: ProductViewProps) {
  return (
    <ResponsiveDataList
      label="Products"
      items={products}
      columns={COLUMNS}
      rowKey={(row) => row.variant_id}
      primary={(row) => row.name}
      secondary={variantOf}
      trailing={(row) => `${row.stock} in stock`}
      actionsHeader="Actions"
      actions={(row) => (
        <Button size="sm" onClick={() => onOpenSpecifications(row)}>
          Manage Specifications
        </Button>
      )}
    />
  )
}

/**
 * Where the list shows N/A, a card leaves out the badge when there is no category name.
 */
export function SpecProductGrid({ products, onOpenSpecifications }: ProductViewProps) {
  return (
    <ul aria-label="Products" className="grid gap-4 sm:grid-cols-2 xl:grid-cols-3">
      {products.map((row) => (
        <li
          key={row.variant_id}
          className="flex min-w-0 flex-col justify-between gap-3 rounded-xl border border-line bg-surface p-4"
        >
          <div className="flex items-start gap-3">
            <div className="flex min-w-0 flex-1 flex-col items-start gap-1 text-ink-soft text-sm">
              <p title={row.name} className="max-w-full truncate font-medium text-ink">
                {row.name}
              </p>
              <p className="max-w-full truncate">{variantOf(row)}</p>
              <p className="tabular-nums">Stock: {row.stock}</p>
              {row.category_name && <Badge>{row.category_name}</Badge>}
            </div>
            <ProductPicture url={pictureOf(row)} className="w-16" />
          </div>
          <Button onClick={() => onOpenSpecifications(row)}>Manage Specifications</Button>
        </li>
      ))}
    </ul>
  )
}
