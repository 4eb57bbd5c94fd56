/*
 * Starts the program in the browser. The setup calls at module level run first, then the script of
 * the surface in use is loaded, and only then does React render into the root element. The surface
 * is either the shop or the merchants' app, and the shop is rendered without the app's router and
 * query client. After the first paint `finishBoot` takes over the launch panel and the desktop
 * window.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { StrictMode, Suspense, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { BrowserRouter, HashRouter } from 'react-router'
import { readLinkSession, takeLinkSession } from '@/foundation/auth/link-session'
import { RecoveryLinkRedirect } from '@/foundation/auth/recovery-link-redirect'
import { appQueryClient } from '@/foundation/backend/query-client'
import { loadable } from '@/foundation/runtime/load-page'
import { isNativeShell } from '@/foundation/runtime/shell-kind'
import { bearTranslation } from '@/foundation/runtime/translated-pages'
import { ignoreDoubleTaps } from '@/ui/double-taps'
import { ignoreConfirmingEnter } from '@/ui/input-methods'
import '@/ui/theme.css'
import { startLeaveGuard } from '@/ui/use-leave-guard'
import { finishBoot, scheduleDesktopShowFallback, skipLaunchPanel } from './launch'
import { RootErrorBoundary } from './root-error-boundary'
import { SilentServerNotice } from './silent-server-notice'
import { getSurfaceMode, useHashRouting } from './surface'

// Neither surface loads the other's code. `scripts/preload-hints.ts` keeps that from costing a round trip.
const MainRouter = loadable(async () => {
  const main = await import('./main-router')
  // The module is handed over only after the scripts for the current path have been fetched too,
  // so waiting for this loadable also waits for the first page.
  await main.preloadFirstPage(window.location.pathname)
  return main
})
const ShopRoutes = loadable(async () => {
  const shop = await import('@/storefront/shop-routes')
  await shop.preloadShopPage(window.location.pathname)
  return shop
})

const LinkSignIn = loadable(() => import('./sign-in/link-sign-in'))

/** The surface is chosen once per page load. */
function AppRoot() {
  // Passed as a function, so that later renders don't compute it again and a change of address
  // can't swap the surface under a running page.
  const [mode] = useState(getSurfaceMode)
  // The comparison with false is strict: without a link session the left side is undefined, so
  // nothing is offered, and a recovery session doesn't count either.
  const [isSignInOffered] = useState(() => readLinkSession()?.isRecovery === false)
  const AppRouter = useHashRouting() ? HashRouter : BrowserRouter
  return (
    <RootErrorBoundary>
      <RecoveryLinkRedirect />
      <SilentServerNotice />
      {isSignInOffered && (
        <Suspense>
          <LinkSignIn />
        </Suspense>
      )}
      {mode === 'shop' ? (
        <Suspense>
          <ShopRoutes />
        </Suspense>
      ) : (
        <QueryClientProvider client={appQueryClient}>
          <AppRouter>
            <Suspense>
              <MainRouter />
            </Suspense>
          </AppRouter>
        </QueryClientProvider>
      )}
    </RootErrorBoundary>
  )
}

/**
 * Imported on demand, so that a browser outside the native shell doesn't run this code. The three
 * calls aren't awaited and don't hold each other up.
 */
async function fitPhoneShell() {
  const shell = await import('@/devices/phone-shell')
  void shell.configureStatusBar()
  void shell.installBackButtonHandler()
  void shell.installKeyboardHandler()
}

// These run before the first render; AppRoot reads the link session once, when it mounts.
takeLinkSession()
bearTranslation()
ignoreDoubleTaps()
ignoreConfirmingEnter()
startLeaveGuard()
scheduleDesktopShowFallback()
if (isNativeShell()) {
  document.documentElement.classList.add('mv-native')
  fitPhoneShell().catch(() => undefined)
}

/**
 * Called whether loading succeeded or failed. `finishBoot` is scheduled in both cases, otherwise
 * the launch panel would stay over the error message.
 */
function render() {
  const root = document.getElementById('root')
  if (root) {
    createRoot(root).render(
      <StrictMode>
        <AppRoot />
      </StrictMode>,
    )
  }
  // In the second frame from here the first screen has been painted.
  requestAnimationFrame(() => requestAnimationFrame(finishBoot))
}

const isShop = getSurfaceMode() === 'shop'
if (isShop) skipLaunchPanel()
const Surface = isShop ? ShopRoutes : MainRouter
// React holds back what has suspended for 300 ms. After a failure, rendering tries again and reports it.
Surface.load().then(render, render)
