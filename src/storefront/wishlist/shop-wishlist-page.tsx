/*
 * Renders the wishlist as a full page: a heading, a count with a clear button while something is
 * saved, and the list, which draws its own loading, error and empty states. The count and the list
 * read the same shared state, so a change shows in both. Clearing goes through a confirmation
 * dialog, which has to be rendered here to appear.
 */
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { PAGE_TITLE, PAGE_WIDTH } from '../frame/shop-styles'
import { useShopTitle } from '../frame/use-shop-title'
import { useWishlist } from './use-wishlist'
import { WishlistList } from './wishlist-list'

export default function ShopWishlistPage() {
  const { totalItems, clearWishlist } = useWishlist()
  const { confirm, dialog } = useConfirmDialog()
  const askToClear = async () => {
    const message = `${formatCount(totalItems, 'saved product')} will be removed.`
    const question = { title: 'Clear your collection?', message, confirmLabel: 'Clear all' }
    // Nothing is cleared unless the shopper confirms. `clearWishlist` reports failure in a toast
    // and doesn't reject, so no catch is needed.
    if (await confirm({ ...question, tone: 'danger', undo: null })) await clearWishlist()
  }
  useShopTitle('Your Collection')
  return (
    <div className={cn(PAGE_WIDTH, 'pt-8 pb-16')}>
      <h1 className={PAGE_TITLE}>Your Collection</h1>
      {totalItems > 0 && (
        <div className="flex items-center justify-between">
          <p className="text-ink-soft">{formatCount(totalItems, 'curated item')}</p>
          <Button variant="ghost" className="-mr-3.5" onClick={askToClear}>
            Clear All
          </Button>
        </div>
      )}
      <WishlistList className="mt-2 grid grid-cols-1 gap-x-10 md:grid-cols-2 xl:grid-cols-3" />
      {dialog}
    </div>
  )
}
