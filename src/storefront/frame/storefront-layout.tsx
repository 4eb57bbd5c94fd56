import { lazy, type ReactNode, Suspense } from 'react'
import { useLocation } from 'react-router'
import { loadOrReload } from '@/foundation/runtime/load-page'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { useCart } from '../cart/use-cart'
import { useWishlist } from '../wishlist/use-wishlist'
import { StorefrontFooter } from './storefront-footer'
import { StorefrontHeader } from './storefront-header'
import { useScrollToTop } from './use-scroll-to-top'

const CartDrawer = lazy(() => loadOrReload(() => import('../cart/cart-drawer')))
const WishlistPanel = lazy(() => loadOrReload(() => import('../wishlist/wishlist-panel')))

/** Around every page that isn't `bare`; the router renders it. A page sets its own width with `PAGE_WIDTH`. */
export function StorefrontLayout({ children }: { children: ReactNode }) {
  const { pathname } = useLocation()
  const cart = useCart()
  const wishlist = useWishlist()
  useScrollToTop()
  return (
    <div className="bg-surface">
      <StorefrontHeader />
      <main className="min-h-[80dvh]">
        <AppErrorBoundary resetKey={pathname} homePath="/">
          {children}
          <Suspense>
            {cart.isOpen && <CartDrawer />}
            {wishlist.isOpen && <WishlistPanel />}
          </Suspense>
        </AppErrorBoundary>
      </main>
      <StorefrontFooter />
    </div>
  )
}
