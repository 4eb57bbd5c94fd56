/*
 * A heart button that shows whether a product is in the wishlist and toggles it. The label names
 * the action that a press will take, not the current state.
 */
import { Heart } from 'lucide-react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { useWishlist } from '../wishlist/use-wishlist'
import { fullNameOf, type MarketplaceProductViewRow } from './product-row'

export function WishlistHeart({
  product,
  className,
}: {
  product: MarketplaceProductViewRow
  className?: string
}) {
  const { isInWishlist, addToWishlist, removeFromWishlist } = useWishlist()
  const name = fullNameOf(product)
  // Looked up by product id, so variants that share the id share one heart.
  const isSaved = isInWishlist(product.product_id)
  return (
    <IconButton
      label={isSaved ? `Remove ${name} from wishlist` : `Add ${name} to wishlist`}
      icon={<Heart className={cn(isSaved && 'fill-danger text-danger')} />}
      className={cn('rounded-full', className)}
      onClick={() => void (isSaved ? removeFromWishlist(product.product_id) : addToWishlist(product))}
    />
  )
}
