/*
 * Draws website products in two layouts, a grid of picture cards and a table-like list, from the
 * same props. Both build their rows from the small controls at the top, which receive the whole
 * props object plus one row and pick what they need. No state is held here: selection and
 * rejections come in as sets, and a click goes up through a callback with its row, so its effect
 * shows once the parent passes new props. Without mayChange the controls are left out and the
 * badges remain.
 */
import { Eye, EyeOff, Pencil, Star } from 'lucide-react'
import { useCurrency } from '@/foundation/money/use-currency'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge, StatusBadge } from '@/ui/badge'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import type { WebsiteProductRow } from './website-product-rows'

type RowAction = (row: WebsiteProductRow) => void

interface ViewProps {
  products: WebsiteProductRow[]
  mayChange: boolean
  /**
   * Looked up by `row.id`, while `rejected` below is looked up by `row.productId`, so the two sets
   * don't hold the same kind of id.
   */
  selectedProducts: ReadonlySet<string>
  onSelect: RowAction
  onEdit: RowAction
  onToggleWebsite: RowAction
  onToggleFeatured: RowAction
  /** What the marketplace doesn't sell. */
  rejected: ReadonlySet<string>
}

/**
 * Lets a layout spread its own props into a control and add just the row.
 */
type ControlProps = ViewProps & { row: WebsiteProductRow }

/**
 * The new checked value is ignored and only the row is reported, so the parent has to toggle it.
 * The box follows the set, not the click.
 */
const SelectBox = ({ row, selectedProducts, onSelect }: ControlProps) => (
  <Checkbox
    aria-label={`Select ${row.displayName}`}
    checked={selectedProducts.has(row.id)}
    onCheckedChange={() => onSelect(row)}
  />
)

/**
 * The website flag alone isn't enough: an inactive product counts as not shown even while
 * websiteEnabled is true. The badge and the dimmed pictures and names go by this one test.
 */
const isShown = ({ websiteEnabled, isInactive }: WebsiteProductRow) => websiteEnabled && !isInactive

function OnlineBadge({ row, rejected }: Pick<ControlProps, 'row' | 'rejected'>) {
  // Rejection counts only for a product that would otherwise be shown; one that is switched off
  // reads Offline even if its id is in the set. Below, websiteEnabled with isInactive gives
  // Inactive, and without websiteEnabled it is Offline whatever isInactive says.
  if (isShown(row) && rejected.has(row.productId)) return <StatusBadge tone="danger">Rejected</StatusBadge>
  return (
    <StatusBadge tone={isShown(row) ? 'success' : 'neutral'}>
      {isShown(row) ? 'Online' : row.websiteEnabled ? 'Inactive' : 'Offline'}
    </StatusBadge>
  )
}

/**
 * Disabled only when both flags are false: a product off the website can't be newly featured, but
 * one that is still featured there can have the star taken away.
 */
const FeaturedButton = ({ row, onToggleFeatured }: ControlProps) => (
  <IconButton
    label="Toggle Featured"
    aria-pressed={row.featured}
    disabled={!row.websiteEnabled && !row.featured}
    icon={<Star className={cn(row.featured && 'fill-warning text-warning')} />}
    onClick={() => onToggleFeatured(row)}
  />
)

const EditButton = ({ row, onEdit }: ControlProps) => (
  <IconButton label="Edit Website Settings" icon={<Pencil />} onClick={() => onEdit(row)} />
)

/**
 * The checkbox and badges lie over the picture. The badges push themselves to the right with
 * ml-auto, so they stay there when a viewer without mayChange gets no checkbox.
 */
export function WebsiteProductGrid(props: ViewProps) {
  const { formatPrice } = useCurrency()
  return (
    <ul className="grid grid-cols-2 gap-3 md:grid-cols-3 lg:grid-cols-4 xl:grid-cols-5">
      {props.products.map((row) => (
        <li
          key={row.id}
          className={cn(
            'relative flex flex-col overflow-hidden rounded-xl border border-line bg-surface text-sm',
            props.selectedProducts.has(row.id) && 'border-brand-600 ring-1 ring-brand-600',
          )}
        >
          <ProductPicture
            url={row.image}
            className={cn('w-full rounded-none', !isShown(row) && 'opacity-50')}
          />
          <div className="absolute inset-x-2 top-2 flex items-start justify-between">
            {props.mayChange && <SelectBox {...props} row={row} />}
            <div className="ml-auto flex flex-col items-end gap-1 *:bg-surface">
              <OnlineBadge {...props} row={row} />
              {row.featured && <Badge tone="warning">Featured</Badge>}
            </div>
          </div>
          <div className="flex flex-col gap-0.5 p-3 pb-1">
            <p title={row.displayName} className="truncate font-medium">
              {row.displayName}
            </p>
            <p className="truncate text-ink-faint text-xs">{`SKU: ${row.sku}`}</p>
            <p className="flex flex-wrap items-baseline justify-between gap-x-2 tabular-nums">
              <span className="font-medium">{formatPrice(row.price)}</span>
              <span className="text-ink-faint text-xs">{`${row.onlineOrders} sold`}</span>
            </p>
          </div>
          {props.mayChange && (
            <div className="mt-auto flex justify-between p-1">
              <EditButton {...props} row={row} />
              <IconButton
                label={row.websiteEnabled ? 'Disable Online' : 'Enable Online'}
                icon={row.websiteEnabled ? <EyeOff /> : <Eye />}
                onClick={() => props.onToggleWebsite(row)}
              />
              <FeaturedButton {...props} row={row} />
            </div>
          )}
        </li>
      ))}
    </ul>
  )
}

/**
 * Shared by the heading and the product rows, so that their columns line up. The six tracks are
 * checkbox, product, price, status, featured and actions; a cell added to one needs its match in
 * the other and a track here. Below md the grid is off, the heading is hidden and the rows wrap.
 */
const COLUMNS = 'items-center gap-x-3 px-3 md:grid md:grid-cols-[auto_1fr_9rem_8rem_4.5rem_3.5rem]'

/**
 * With mayChange the status badge is itself the button that switches the product on or off.
 * Without it, an empty span takes the checkbox's place, or the product would slide into the first,
 * narrow column.
 */
export function WebsiteProductList(props: ViewProps) {
  const { formatPrice } = useCurrency()
  return (
    <div className="overflow-hidden rounded-xl border border-line bg-surface text-sm">
      <div
        aria-hidden="true"
        className={cn(COLUMNS, 'hidden border-line border-b py-2.5 font-medium text-ink-soft text-xs')}
      >
        <span className="w-4" />
        <span>Product</span>
        <span className="text-right">Price</span>
        <span className="pl-4">Online Status</span>
        <span>Featured</span>
        <span>Actions</span>
      </div>
      <ul aria-label="Online products" className="divide-y divide-line-soft">
        {props.products.map((row) => (
          <li
            key={row.id}
            className={cn(
              COLUMNS,
              'flex flex-wrap py-2',
              props.selectedProducts.has(row.id) && 'bg-brand-50/60',
            )}
          >
            {props.mayChange ? <SelectBox {...props} row={row} /> : <span className="w-4" />}
            <div className="flex min-w-0 items-center gap-3 max-md:grow max-md:basis-3/4">
              <ProductPicture url={row.image} className={cn(!isShown(row) && 'opacity-50')} />
              <div className="min-w-0">
                <p
                  title={row.displayName}
                  className={cn('font-medium md:truncate', !isShown(row) && 'text-ink-soft')}
                >
                  {row.displayName}
                </p>
                <p className="truncate text-ink-faint text-xs">{row.sku}</p>
              </div>
            </div>
            <div className="tabular-nums max-md:grow md:text-right">
              <p>{formatPrice(row.price)}</p>
              <p className="text-ink-faint text-xs">{`${row.onlineOrders} sold online`}</p>
            </div>
            {props.mayChange ? (
              <>
                <button
                  type="button"
                  title={row.websiteEnabled ? 'Disable Online' : 'Enable Online'}
                  className="focus-ring tap justify-self-start rounded-full md:ml-4"
                  onClick={() => props.onToggleWebsite(row)}
                >
                  <OnlineBadge {...props} row={row} />
                </button>
                <FeaturedButton {...props} row={row} />
                <EditButton {...props} row={row} />
              </>
            ) : (
              <>
                <span className="md:ml-4">
                  <OnlineBadge {...props} row={row} />
                </span>
                {row.featured && <Badge tone="warning">Featured</Badge>}
              </>
            )}
          </li>
        ))}
      </ul>
    </div>
  )
}
