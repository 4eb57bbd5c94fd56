import { lazy, type ReactNode, Suspense, useRef } from 'react'
import { useLocation } from 'react-router'
import { loadOrReload } from '@/foundation/runtime/load-page'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { SkipLink } from '@/ui/skip-link'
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
  const main = useRef<HTMLElement>(null)
  useScrollToTop(main)
  return (
    <div className="bg-surface">
      <SkipLink to={main} />
      <StorefrontHeader />
      <main
        ref={main}
        tabIndex={-1}
        // What gets the focus scrolls clear of the header, and a field with its label.
        className="min-h-[80dvh] scroll-mt-40 outline-none [&_:is(a,button,input)]:scroll-mt-40"
      >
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
