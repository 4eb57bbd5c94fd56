/*
 * Draws one page of products, each row ending in the controls that put it in the cart. ProductRows
 * looks up how many units of a variant are held and passes that number with the callbacks to
 * RowAction, which shows nothing, an Add button or a stepper. Neither keeps state: a press goes
 * out through onAdd or onUpdateQuantity, and the new count has to come back through the held map.
 * The marked row gets a tint and, except on touch devices, is scrolled into view.
 */
import { Minus, Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { fullName, variantLabel } from '@/services/checkout/cart'
import type { TillProduct } from '@/services/products/till-products'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { TableHeading } from '@/ui/table'
import { isTouch } from './focus'

/** For the cashier who has one in hand. */
const WHY_NONE_IN_STOCK =
  'It may not be counted in yet, or an online order has taken it, also while that is being paid.'

/** Enter takes the marked row, so it is in sight. A finger chooses where the list stands. */
const reveal = (row: HTMLElement | null) => void (isTouch() || row?.scrollIntoView({ block: 'nearest' }))

/**
 * What a row's controls need. Both callbacks are optional: without onAdd there are no controls at
 * all, and without onUpdateQuantity just the minus button is missing.
 */
interface ActionProps {
  row: TillProduct
  /**
   * Units of this variant that are held already; zero selects the Add button instead of the
   * stepper.
   */
  held: number
  /**
   * Stands for one more unit, from the Add button as well as from the plus button.
   */
  onAdd?: (row: TillProduct) => void
  /**
   * Receives the new total, not a difference: with 3 held, the minus button sends 2, and with 1
   * held it sends 0.
   */
  onUpdateQuantity?: (variantId: string, quantity: number) => void
}

/**
 * Chooses the controls from held and stock. With a stock of 5, a held count of 0 gives Add, 2
 * gives a stepper with both buttons active, and 5 gives one that shows "Max" and can only go down.
 */
function RowAction({ row, held, onAdd, onUpdateQuantity }: ActionProps) {
  if (!onAdd) return null
  // Also true when more is held than there is stock, say 3 held of 2, so that the plus button
  // stays disabled then too.
  const isMost = held >= row.stock
  // Add checks the stock for itself, because the "Max" mark and its title belong to the stepper
  // alone.
  if (held === 0) {
    return (
      <Button
        data-deliberate
        aria-label={`Add to Cart: ${fullName(row)}`}
        disabled={row.stock === 0}
        onClick={() => onAdd(row)}
      >
        {/* Short also on phones: a longer one would lie over the "−" that comes next, and a second press take the goods off again. */}
        Add
      </Button>
    )
  }
  // The minus button is never disabled, so a quantity above the stock can still be reduced.
  return (
    <span className="inline-flex items-center">
      {onUpdateQuantity && (
        <IconButton
          variant="secondary"
          data-deliberate
          label={`One less: ${fullName(row)}`}
          title="Decrease quantity"
          icon={<Minus />}
          onClick={() => onUpdateQuantity(row.variant_id, Math.max(0, held - 1))}
        />
      )}
      <span className="min-w-8 text-center font-medium text-ink tabular-nums">
        {held}
        {isMost && <span className="block text-ink-soft text-xs leading-3">Max</span>}
      </span>
      <IconButton
        variant="secondary"
        label={`One more: ${fullName(row)}`}
        title={isMost ? `Maximum stock available: ${row.stock}` : 'Increase quantity'}
        icon={<Plus />}
        disabled={isMost}
        onClick={() => onAdd(row)}
      />
    </span>
  )
}

/**
 * The row and its count are left out of the inherited props because ProductRows works them out for
 * each row. The remaining callbacks are collected in "action" and reach RowAction unchanged, so a
 * callback added to ActionProps needs no further wiring here.
 */
export interface ProductRowsProps extends Omit<ActionProps, 'row' | 'held'> {
  /**
   * The marked index counts from zero within this list, not within the whole catalogue. Each
   * variant_id must occur once, as it is the React key.
   */
  rows: readonly TillProduct[]
  /**
   * Keyed by variant_id. A variant that is not in the map counts as 0, so the map needs no entries
   * for products outside the cart.
   */
  held: ReadonlyMap<string, number>
  /** The row that Enter in the search would add. */
  marked: number | null
  /**
   * Takes the place of the whole table, headings included, when there are no rows.
   */
  empty: ReactNode
}

/** A page of the catalogue: a table where there is room for one, and cards with the same content where there isn't. */
export function ProductRows({ rows, held, marked, empty, ...action }: ProductRowsProps) {
  // Has to stay above the early return: React needs the same hooks in each render, also when a
  // search leaves no rows.
  const { formatPrice } = useCurrency()
  if (!rows.length) return empty
  return (
    <table aria-label="Products" className="block w-full text-left text-sm @2xl:table">
      <thead className="hidden @2xl:table-header-group">
        <tr>
          <TableHeading className="w-14 pr-0">Image</TableHeading>
          <TableHeading>Product</TableHeading>
          <TableHeading className="hidden @4xl:table-cell">SKU</TableHeading>
          <TableHeading numeric>Price</TableHeading>
          <TableHeading>Stock</TableHeading>
          <TableHeading className="text-right">Action</TableHeading>
        </tr>
      </thead>
      <tbody className="block @2xl:table-row-group">
        {rows.map((row, at) => (
          <tr
            key={row.variant_id}
            ref={at === marked ? reveal : undefined}
            className={cn(
              'grid grid-cols-[auto_minmax(0,1fr)_auto] items-center gap-x-3 border-line-soft border-b px-3 py-2 @md:grid-cols-[auto_minmax(0,1fr)_auto_auto] @2xl:table-row',
              '@2xl:[&>td]:border-line-soft @2xl:[&>td]:border-b @2xl:[&>td]:px-3 @2xl:[&>td]:py-1.5',
              at === marked && 'bg-brand-50',
            )}
          >
            <td className="row-span-3 @md:row-span-2 @2xl:pr-0!">
              <ProductPicture url={row.image || row.variant_image} />
            </td>
            <td className="min-w-0 @2xl:w-full @2xl:max-w-0">
              {/* What tells two rows apart is never cut: sizes often end a product's name. */}
              <span className="wrap-anywhere block font-medium text-ink">{row.name}</span>
              <span className="block break-words text-ink-soft text-xs">
                {[variantLabel(row), row.category_name].filter(Boolean).join(' · ')}
              </span>
              <span className="hidden truncate text-ink-faint text-xs @2xl:block @4xl:hidden">{row.sku}</span>
            </td>
            <td className="col-start-2 row-start-2 truncate text-ink-soft text-xs @2xl:hidden @4xl:table-cell @4xl:max-w-56 @4xl:text-sm">
              <span className="@4xl:hidden">SKU: </span>
              {row.sku}
            </td>
            <td className="col-start-2 row-start-3 whitespace-nowrap font-medium text-ink tabular-nums @md:col-start-3 @md:row-start-1 @md:text-right">
              {formatPrice(row.price)}
            </td>
            <td
              className="col-start-3 row-start-3 justify-self-end whitespace-nowrap @md:row-start-2"
              title={row.stock ? undefined : WHY_NONE_IN_STOCK}
            >
              <Badge tone={(row.stock || 0) <= (row.threshold || 0) ? 'danger' : 'success'}>
                {`${row.stock} in stock`}
              </Badge>
              {row.is_inactive && <Badge className="ml-1">Inactive</Badge>}
            </td>
            <td className="col-start-3 row-span-2 row-start-1 min-w-28 whitespace-nowrap text-right @md:col-start-4">
              <RowAction row={row} held={held.get(row.variant_id) ?? 0} {...action} />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
