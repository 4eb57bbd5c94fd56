/*
 * Shows the wishlist in a drawer. Whether it is open is part of the shared wishlist state, so any
 * component under the provider can open or close it. The footer with the link to the full page
 * appears only when something is saved, and following that link closes the drawer too.
 */
import { Link } from 'react-router'
import { formatCount } from '@/foundation/text/plural'
import { buttonStyles } from '@/ui/button'
import { Drawer } from '@/ui/drawer'
import { useWishlist } from './use-wishlist'
import { WishlistList } from './wishlist-list'

export default function WishlistPanel() {
  const { isOpen, totalItems, setWishlistOpen } = useWishlist()
  const close = () => setWishlistOpen(false)
  return (
    <Drawer
      open={isOpen}
      onClose={close}
      size="sm"
      title="Your Collection"
      description={formatCount(totalItems, 'curated item')}
      footer={
        totalItems > 0 && (
          <Link
            to="/wishlist"
            onClick={close}
            className={buttonStyles({ variant: 'primary', size: 'lg', className: 'w-full' })}
          >
            View Full Collection
          </Link>
        )
      }
    >
      <WishlistList />
    </Drawer>
  )
}
