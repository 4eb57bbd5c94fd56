/*
 * Builds the storefront's route table from the `routes.ts` file of each folder directly below this
 * one, and renders it inside the shoppers' providers. The table is made once, when the module
 * loads, and both the preloader and the router read it, so a page needs no registration here. Bare
 * pages stand beside the layout route; the others are nested in it, together with the catch-all
 * for unknown addresses.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { Suspense, useEffect } from 'react'
import { BrowserRouter, matchPath, Outlet, Route, Routes } from 'react-router'
import { appQueryClient } from '@/foundation/backend/query-client'
import { DeploymentConfigProvider } from '@/foundation/deployment/deployment-config-provider'
import { loadable } from '@/foundation/runtime/load-page'
import { Toaster } from '@/ui/toaster'
import { CartProvider } from './cart/cart-provider'
import { keepSentProduct } from './catalogue/sent-product'
import { NothingAtAddress } from './frame/nothing-at-address'
import { StorefrontLayout } from './frame/storefront-layout'
import { rememberAdClick } from './orders/ad-click'
import type { ShopRoute } from './shop-route'
import { WishlistProvider } from './wishlist/wishlist-provider'

/**
 * `bare` is filled in as false here because `pageRoutes` compares it strictly: a page left
 * undefined would match neither call and get no route.
 */
const PAGES = Object.values(
  import.meta.glob<ShopRoute[]>('./*/routes.ts', { eager: true, import: 'default' }),
)
  .flat()
  .map(({ path, load, bare = false }) => ({ path, bare, Page: loadable(load) }))

/** Gets ready what the page at this path shows first, so that the first render needs no fallback. */
export async function preloadShopPage(pathname: string): Promise<void> {
  keepSentProduct(appQueryClient)
  // The first pattern in the list that matches the whole path wins, so `/store/abc` loads the page
  // of `/store/:storeCode`. A path that matches nothing loads nothing and still resolves.
  await PAGES.find(({ path }) => matchPath(path, pathname))?.Page.load()
}

function pageRoutes(bare: boolean) {
  return PAGES.filter((page) => page.bare === bare).map(({ path, Page }) => (
    <Route
      key={path}
      path={path}
      element={
        <Suspense fallback={<div className="min-h-dvh" />}>
          <Page />
        </Suspense>
      }
    />
  ))
}

/** The root of the shoppers' surface. It has none of the back office's session, store or currency providers. */
export default function ShopRoutes() {
  // The empty list ties this to mounting, not to navigation, so it reads the query string that the
  // shopper arrived with.
  useEffect(rememberAdClick, [])
  return (
    <QueryClientProvider client={appQueryClient}>
      <CartProvider>
        <WishlistProvider>
          <DeploymentConfigProvider>
            <BrowserRouter>
              <Routes>
                {pageRoutes(true)}
                <Route
                  element={
                    <StorefrontLayout>
                      <Outlet />
                    </StorefrontLayout>
                  }
                >
                  {pageRoutes(false)}
                  <Route path="*" element={<NothingAtAddress />} />
                </Route>
              </Routes>
              <Toaster />
            </BrowserRouter>
          </DeploymentConfigProvider>
        </WishlistProvider>
      </CartProvider>
    </QueryClientProvider>
  )
}
