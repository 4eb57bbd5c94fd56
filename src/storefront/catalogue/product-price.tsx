/*
 * Shows the price that is charged and, on a sale, the higher one struck through beside it, with a
 * hidden "was" for screen readers, to whom the line through it may say nothing.
 */
import { cn } from '@/ui/cn'
import { formatKes } from '../frame/format-kes'
import { isOnSale, type MarketplaceProductViewRow } from './product-row'

export function ProductPrice({
  product,
  className,
}: {
  product: MarketplaceProductViewRow
  className?: string
}) {
  // Equal prices are no sale, so a single price is shown.
  const onSale = isOnSale(product)
  return (
    <p className={cn('flex flex-wrap items-baseline gap-x-2 tabular-nums', className)}>
      <span className={cn('font-semibold', onSale && 'text-danger-ink')}>
        {formatKes(product.final_price)}
      </span>
      {onSale && (
        <s className="text-[0.85em] text-ink-faint">
          <span className="sr-only">was </span>
          {formatKes(product.online_price)}
        </s>
      )}
    </p>
  )
}
