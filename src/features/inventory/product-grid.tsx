/*
 * Renders one page of catalogue entries as a responsive grid of cards, with the footer below. The
 * action callbacks pass from the grid through each card to its buttons, and a missing callback
 * removes its control. Each card derives its stock status once and uses it for both the badge and
 * the stock figure. Controls come in two sets, of which the screen width shows one.
 */
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { type CatalogueEntry, pictureOf, STOCK_STATUS, stockStatusOf } from './catalogue'
import { ProductActionButtons, type ProductActions, ProductName } from './product-entry'

export interface ProductGridProps extends ProductActions {
  /**
   * The entries of the current page, already filtered; the grid neither sorts nor cuts them.
   */
  products: readonly CatalogueEntry[]
  footer?: ReactNode
}

/** The catalogue as cards with images. */
export function ProductGrid({ products, footer, ...actions }: ProductGridProps) {
  // Cards are keyed by variant id, so two entries with the same variant must not appear in one
  // list.
  return (
    <>
      <ul aria-label="Products" className="grid grid-cols-2 gap-3 md:grid-cols-3 xl:grid-cols-4">
        {products.map((entry) => (
          <ProductCard key={entry.item.variant_id} entry={entry} {...actions} />
        ))}
      </ul>
      {footer}
    </>
  )
}

/**
 * Actions travel as one object to the icon buttons and are also unpacked for the text buttons, so
 * both sets call the same callbacks with the same entry.
 */
function ProductCard({ entry, ...actions }: ProductActions & { entry: CatalogueEntry }) {
  const { formatPrice } = useCurrency()
  const { item, variant_count, hasVariants } = entry
  const { onEdit, onDelete, onAddVariants } = actions
  // The status depends on stock and threshold alone. An inactive item replaces it in the badge
  // with a neutral "Inactive", but the stock figure keeps its colour, so an inactive item that is
  // low still shows a red number.
  const status = stockStatusOf(item.stock, item.threshold)
  const isGood = status === 'good'
  // From the md width up, round icon buttons lie over the picture; below it, text buttons close
  // the card. The text buttons sit inside the check for onEdit, so deleting and adding variants
  // appear there only together with editing. Adding variants is offered in both sets only while
  // the product has none. The variant count appears from two upwards, and the threshold only from
  // md.
  return (
    <li className="group/card flex min-w-0 flex-col overflow-hidden rounded-xl border border-line bg-surface text-sm">
      <div className="relative">
        <ProductPicture url={pictureOf(item)} className="w-full rounded-none" />
        <Badge
          tone={item.is_inactive ? 'neutral' : isGood ? 'success' : 'danger'}
          className="absolute top-2 left-2"
        >
          {item.is_inactive ? 'Inactive' : STOCK_STATUS[status].label}
        </Badge>
        <div className="absolute top-2 right-2 hidden gap-1 md:flex">
          <ProductActionButtons
            entry={entry}
            {...actions}
            addVariantsTitle="Add variants to product"
            look={{ variant: 'secondary', className: 'rounded-full' }}
          />
        </div>
      </div>
      <div className="flex flex-1 flex-col gap-1 p-3">
        <ProductName entry={entry} />
        <p className="flex justify-between gap-2 text-ink-faint text-xs">
          <span className="truncate">{`SKU: ${item.sku}`}</span>
          {variant_count > 1 && <span className="shrink-0">{`+${variant_count} variants`}</span>}
        </p>
        <p className="flex flex-wrap items-baseline justify-between gap-x-2 tabular-nums">
          <span className="font-medium text-ink">{formatPrice(item.price)}</span>
          <span className={cn('text-xs', isGood ? 'text-success-ink' : 'text-danger-ink')}>
            {`Stock: ${item.stock}`}
          </span>
        </p>
        <p className="flex justify-between gap-2 text-ink-faint text-xs">
          <span className="truncate" title={item.category_name ?? ''}>
            {item.category_name}
          </span>
          <span className="hidden shrink-0 md:inline">{`Threshold: ${item.threshold}`}</span>
        </p>
        {onEdit && (
          <div className="mt-auto grid grid-cols-2 gap-2 pt-2 md:hidden">
            <Button size="sm" onClick={() => onEdit(entry)}>
              Edit
            </Button>
            {onDelete && (
              <Button size="sm" onClick={() => onDelete(entry)}>
                Delete
              </Button>
            )}
            {onAddVariants && !hasVariants && (
              <Button size="sm" className="col-span-2" onClick={() => onAddVariants(entry)}>
                Add Variants
              </Button>
            )}
          </div>
        )}
      </div>
    </li>
  )
}
