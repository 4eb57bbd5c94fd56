import { BadgeCheck } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import { Link } from 'react-router'
import { Badge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { CHIP, PAGE_TITLE, PAGE_WIDTH, PICTURE_TAG, TEXT_LINK } from '../../frame/shop-styles'
import { storePath } from '../../stores/store-service'
import { ProductImage } from '../product-image'
import { ProductLink } from '../product-link'
import { ProductPrice } from '../product-price'
import { descriptionText, isOnSale, type MarketplaceProductViewRow, variantLabel } from '../product-row'

/** The page around it, and the bar above it. */
export const PRODUCT_PAGE = cn(PAGE_WIDTH, 'pt-2 pb-16 sm:pt-4')
export const PRODUCT_BAR = 'mb-2 h-9 sm:mb-4'

interface Props {
  product: MarketplaceProductViewRow
  /** All of the product's, or undefined while they load. */
  variants: MarketplaceProductViewRow[] | undefined
  /** What stands below the variants. */
  children?: ReactNode
  className?: string
}

/** Brings the chosen variant into view where there are more than the box shows. The page itself stays. */
function showChosen(link: HTMLElement | null) {
  const box = link?.parentElement
  if (!link || !box) return
  box.scrollLeft = link.offsetLeft - (box.clientWidth - link.offsetWidth) / 2
  box.scrollTop = link.offsetTop - (box.clientHeight - link.offsetHeight) / 2
}

/**
 * On phones one row that scrolls, so that what stands below keeps its place as the variants load. Elsewhere many rows
 * scroll, so that the button below stays on the screen.
 */
function Variants({ product, variants }: Props) {
  const row = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (variants) showChosen(row.current?.querySelector<HTMLElement>('[aria-current]') ?? null)
  }, [variants])
  if (variants ? variants.length < 2 : !variantLabel(product)) return null
  return (
    <nav aria-label="Variants">
      <p className="mb-1 font-medium sm:mb-2">Variants</p>
      <div
        ref={row}
        className="relative flex gap-2 max-sm:-mx-4 max-sm:overflow-x-auto max-sm:px-4 max-sm:py-1 max-sm:[scrollbar-width:none] sm:-m-1 sm:max-h-60 sm:flex-wrap sm:overflow-y-auto sm:p-1"
      >
        {(variants ?? [product]).map((variant) => (
          <ProductLink
            key={variant.variant_id}
            product={variant}
            replace
            aria-current={variant.variant_id === product.variant_id ? 'page' : undefined}
            className={cn(CHIP, !variant.in_stock && 'line-through')}
          >
            {variant.variant_name || 'Default'}
          </ProductLink>
        ))}
      </div>
    </nav>
  )
}

/** On phones the picture takes what height the price, the variants and the button leave of the screen. */
export function ProductOverview({ product, variants, children, className }: Props) {
  return (
    <div className={cn('grid items-start gap-3 sm:gap-6 md:grid-cols-2 lg:gap-16', className)}>
      <div className="relative">
        <ProductImage
          src={product.variant_image}
          alt={product.product_name}
          loading="eager"
          fetchPriority="high"
          className="w-full rounded-xl max-sm:h-[clamp(9rem,100svh-30rem,100vw-2rem)] max-sm:object-contain sm:aspect-square"
        />
        {isOnSale(product) && (
          <span className={cn(PICTURE_TAG, 'absolute top-4 left-4 bg-danger text-white')}>
            Save {product.discount_percentage}%
          </span>
        )}
      </div>
      <div className="flex min-w-0 flex-col gap-3 sm:gap-6">
        <div className="space-y-1 sm:space-y-3">
          <p className="flex items-center gap-2">
            <Link to={storePath(product.store_code)} className={cn(TEXT_LINK, 'min-w-0')}>
              {product.store_name}
            </Link>
            {product.store_is_active && (
              <Badge icon={<BadgeCheck />} className="shrink-0">
                Verified
              </Badge>
            )}
          </p>
          <h1 className={PAGE_TITLE}>{product.product_name}</h1>
          <ProductPrice product={product} className="text-xl sm:text-2xl" />
        </div>
        <p className="line-clamp-3 text-base text-ink-soft max-sm:order-1">{descriptionText(product)}</p>
        <Variants product={product} variants={variants} />
        {children}
      </div>
    </div>
  )
}
