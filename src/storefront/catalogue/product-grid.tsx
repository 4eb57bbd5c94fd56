/*
 * Lays products out as cards, and shows something in their place while they load, when the read
 * fails or when there are none. The tests run in a fixed order: first the error, then missing
 * products, then an empty list. The skeleton shares the grid's column classes, so the columns stay
 * put when the cards arrive.
 */
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'
import { StorefrontErrorState } from '../frame/storefront-error-state'
import { ProductCard, type ViewMode } from './product-card'
import type { MarketplaceProductViewRow } from './product-row'
import { NO_FULL_MATCH } from './product-service'

const GRID = 'grid grid-cols-2 gap-x-3 gap-y-8 sm:gap-x-6 md:grid-cols-3 lg:grid-cols-4'

export function ProductGridSkeleton({ count = 8, className }: { count?: number; className?: string }) {
  return (
    <div role="status" aria-label="Loading products" className={cn(GRID, className)}>
      {Array.from({ length: count }, (_, n) => n).map((n) => (
        <div key={n} className="space-y-2.5">
          <Skeleton className="aspect-4/5 h-auto w-full rounded-xl" />
          <Skeleton className="h-4 w-3/4" />
          <Skeleton className="h-3.5 w-1/2" />
          <Skeleton className="h-4 w-1/3" />
        </div>
      ))}
    </div>
  )
}

interface ProductGridProps {
  /** Undefined while they load. */
  products: MarketplaceProductViewRow[] | undefined
  query: { isError: boolean; refetch: () => unknown }
  empty?: ReactNode
  /** They lack some of the words that were searched for. */
  isPartial?: boolean
  placeholders?: number
  /**
   * The list has a layout of its own and doesn't take `className`; the skeleton is a grid in both
   * modes.
   */
  viewMode?: ViewMode
  className?: string
}

/** A list of products in its four states. */
export function ProductGrid({
  products,
  query,
  empty,
  isPartial,
  placeholders,
  viewMode,
  className,
}: ProductGridProps) {
  // Tested before `products`, since a first read that failed has no products either and would
  // leave the skeleton standing. Products from an earlier read give way to the error too.
  if (query.isError)
    return (
      <StorefrontErrorState
        title="Unable to load products"
        description="Failed to load products. Please try again."
        onRetry={query.refetch}
      />
    )
  // An undefined `placeholders` lets the skeleton use its default of 8.
  if (!products) return <ProductGridSkeleton count={placeholders} className={className} />
  // Without `empty` nothing is rendered.
  if (products.length === 0) return empty
  return (
    <>
      {isPartial && <p className="mb-6 text-ink-soft">{NO_FULL_MATCH}</p>}
      <div className={viewMode === 'list' ? 'grid gap-6' : cn(GRID, className)}>
        {products.map((product) => (
          <ProductCard key={product.variant_id} product={product} viewMode={viewMode} />
        ))}
      </div>
    </>
  )
}
