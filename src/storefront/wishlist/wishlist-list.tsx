/*
 * Draws the saved products with a button to put each in the bag and one to remove it, for both the
 * drawer and the full page. The list and the row actions come from the shared wishlist state,
 * while adding to the bag fetches the product afresh instead of trusting the stored entry. Each
 * row keeps its own pending and added state, so adding one product doesn't block the others.
 */
import { Check, Heart, ShoppingBag, Trash2 } from 'lucide-react'
import { useEffect } from 'react'
import { Link } from 'react-router'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { FailedState } from '@/ui/failed-state'
import { IconButton } from '@/ui/icon-button'
import { Skeleton } from '@/ui/skeleton'
import { NothingHere } from '../cart/nothing-here'
import { useCart } from '../cart/use-cart'
import { ProductImage } from '../catalogue/product-image'
import { marketplaceProductService } from '../catalogue/product-service'
import { formatKes } from '../frame/format-kes'
import { useWishlist } from './use-wishlist'
import type { GuestWishlistItem } from './wishlist-items'

/**
 * How long, in milliseconds, a button shows that its product was added before it can add again.
 */
const ADDED_MARK_MS = 2000

function AddToBagButton({ productId, variantId }: GuestWishlistItem) {
  const { addToCart } = useCart()
  const { mutate, reset, isPending, data } = useAppMutation({
    mutationFn: async () => {
      // A saved size is fetched by its variant; an entry without one falls back to the product's
      // id.
      const product = await (variantId
        ? marketplaceProductService.getProductByVariantId(variantId)
        : marketplaceProductService.getProductById(productId))
      // A missing product and a refusal by the cart both resolve as outcomes instead of throwing.
      // The first gets its own message in `successToast`; the second yields false there, so the
      // general error toast doesn't repeat what the cart has said.
      if (!product) return 'gone'
      // The cart reports its own refusal.
      return addToCart(product, 1).then(
        () => 'added',
        () => 'refused',
      )
    },
    successToast: (outcome) =>
      outcome === 'gone' && { title: 'Error', description: 'Product not found', variant: 'destructive' },
    errorToast: { title: 'Error', description: 'Failed to add item' },
  })
  const isAdded = data === 'added'
  // `reset` clears `data`, which turns `isAdded` off and brings the plain button back. The cleanup
  // cancels the timer if the row goes away first.
  useEffect(() => {
    if (!isAdded) return
    const timer = setTimeout(reset, ADDED_MARK_MS)
    return () => clearTimeout(timer)
  }, [isAdded, reset])

  // Clicks are ignored in two ways: `busy` drops them while the product is being added, and
  // `isAdded ||` skips `mutate` while the mark shows.
  return (
    <Button
      busy={isPending}
      icon={isAdded ? <Check /> : <ShoppingBag />}
      className={cn(isAdded && 'border-success-line bg-success-surface text-success-ink')}
      onClick={() => isAdded || mutate()}
    >
      {isPending ? 'Adding' : isAdded ? 'Added to Bag' : 'Add to Bag'}
    </Button>
  )
}

function WishlistRow({ item }: { item: GuestWishlistItem }) {
  const { removeFromWishlist, setWishlistOpen } = useWishlist()
  // An entry without a slug is linked by its product id. Following the link closes the drawer,
  // which changes nothing when the row is on the full page with the drawer closed.
  const link = { to: `/product/${item.slug || item.productId}`, onClick: () => setWishlistOpen(false) }
  // The picture's link leads to the same place as the name's, so it is kept out of the tab order
  // and hidden from screen readers.
  return (
    <li className="flex gap-4 border-line-soft border-b py-4">
      <Link {...link} tabIndex={-1} aria-hidden="true" className="shrink-0">
        <ProductImage alt="" src={item.imageUrl} className="size-28 rounded-lg" />
      </Link>
      <div className="flex min-w-0 flex-1 flex-col">
        <Link {...link} className="focus-ring truncate rounded-sm font-medium text-ink hover:underline">
          {item.productName}
        </Link>
        {item.size && <p className="truncate text-ink-soft text-sm">{item.size}</p>}
        <p className="truncate text-ink-soft text-sm">{item.storeName}</p>
        {item.slug && <p className="font-semibold text-ink tabular-nums">{formatKes(item.price)}</p>}
        <div className="mt-auto flex items-center justify-between gap-2 pt-2">
          <AddToBagButton {...item} />
          <IconButton
            label={`Remove ${item.productName}`}
            icon={<Trash2 />}
            onClick={() => removeFromWishlist(item.productId)}
          />
        </div>
      </div>
    </li>
  )
}

export function WishlistList({ className }: { className?: string }) {
  const { items, isLoading, error, refreshWishlist, setWishlistOpen } = useWishlist()
  // Items are checked first, so a list that is already there stays visible during a reload or
  // after a failure.
  if (items.length > 0) {
    return (
      <ul className={className}>
        {items.map((item) => (
          <WishlistRow key={item.productId} item={item} />
        ))}
      </ul>
    )
  }
  // The error comes before the empty state, or a failed load would look like a wishlist with
  // nothing in it.
  if (error) return <FailedState title={error} onRetry={refreshWishlist} />
  if (isLoading) return <Skeleton className="mt-4 h-28" />
  return (
    <NothingHere
      icon={<Heart />}
      title="Collection is empty"
      description="Start saving your favorite pieces to build your personal collection."
      action="Discover Products"
      onNavigate={() => setWishlistOpen(false)}
    />
  )
}
