import { type ReactNode, Suspense, useEffect, useState } from 'react'
import { matchPath, useLocation, useMatch } from 'react-router'
import { AuthProvider } from '@/foundation/auth/auth-provider'
import { useAuth } from '@/foundation/auth/use-auth'
import { installGlobalErrorCapture } from '@/foundation/backend/system-errors'
import { BrandingProvider } from '@/foundation/deployment/branding-provider'
import { DeploymentConfigProvider } from '@/foundation/deployment/deployment-config-provider'
import { isDeveloperPortalHost } from '@/foundation/deployment/developer-portal'
import { loadable } from '@/foundation/runtime/load-page'
import { readLocal } from '@/foundation/runtime/local-storage'
import { StoreProvider } from '@/foundation/store/store-provider'
import { useStore } from '@/foundation/store/use-store'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { SHARED_PATH, SITE_PATHS } from '@/site/paths'
import { Toaster } from '@/ui/toaster'
import { AppFrame } from './app-layout'
import { OnboardingProvider } from './onboarding-provider'
import { StoreRefreshOnUserChange } from './store-refresh-on-user-change'
import { isAppOnlyHost } from './surface'

const SurfaceRoutes = loadable(() => import('./surface-routes'))
const SignInAgain = loadable(() => import('./sign-in/sign-in-again'))
const LoginPage = loadable(() => import('./sign-in/login-page'))
const SitePages = loadable(() => import('./site-pages'))

/** Whether a visitor gets a page of the public site here. */
const isSitePath = (pathname: string) =>
  !isAppOnlyHost() && !isDeveloperPortalHost() && SITE_PATHS.some((path) => matchPath(path, pathname))

/** Whether whoever is signed in gets the same page of the public site as a visitor. */
const isPublicPage = (pathname: string) =>
  SITE_PATHS.some((path) => path !== '/' && path !== SHARED_PATH && matchPath(path, pathname))

/** Fetches the scripts for this path, so that the first render needs no fallback. What fails is tried again by rendering. */
export async function preloadFirstPage(pathname: string): Promise<void> {
  if (pathname === '/login') await Promise.allSettled([LoginPage.load()])
  else if (isSitePath(pathname) && !readLocal('session'))
    await Promise.allSettled([
      SitePages.load(),
      import('./site-pages').then((site) => site.preloadSitePage(pathname)),
    ])
  else
    await Promise.allSettled([
      SurfaceRoutes.load(),
      import('./surface-routes').then((routes) => routes.preloadScreen(pathname)),
    ])
}

/** The sign-in page and the public site show without the route table, which grows with every page of the product. */
function CurrentPage() {
  const { user, isLoading, isExpired } = useAuth()
  const { pathname } = useLocation()
  // Where a session has ended, the site's page stays as it is, with what was typed there.
  const [wasSignedIn] = useState(user !== null)
  const isSite = !user && !wasSignedIn && isSitePath(pathname)
  const isLogin = useMatch('/login') !== null && !isDeveloperPortalHost()
  useEffect(() => {
    // Someone is signing in: the routes and the frame that they will need come meanwhile.
    if (isLoading) for (const next of [SurfaceRoutes, AppFrame]) next.load().catch(() => undefined)
  }, [isLoading])
  useEffect(() => {
    // Without it, a page whose session ends would have to reload, and lose what was typed.
    const prepare = () => void SignInAgain.load().catch(() => undefined)
    window.addEventListener('input', prepare, { once: true })
    return () => window.removeEventListener('input', prepare)
  }, [])
  useEffect(() => {
    if (!isSite) return
    // A visitor who begins to look around may well go on to a page outside the site.
    const prepare = () => void SurfaceRoutes.load().catch(() => undefined)
    const events = ['pointerover', 'focusin'] as const
    for (const event of events) window.addEventListener(event, prepare, { once: true })
    return () => {
      for (const event of events) window.removeEventListener(event, prepare)
    }
  }, [isSite])
  return (
    <>
      <Suspense>{isLogin ? <LoginPage /> : isSite ? <SitePages /> : <SurfaceRoutes />}</Suspense>
      <Suspense>{isExpired && <SignInAgain />}</Suspense>
    </>
  )
}

/** Hands the store provider's refresh to the session, which needs it right after a sign-in. */
function Session({ children }: { children: ReactNode }) {
  const { refreshStores } = useStore()
  return (
    <AuthProvider refreshStores={refreshStores} isPublicPage={isPublicPage}>
      {children}
    </AuthProvider>
  )
}

export default function MainRouter() {
  const { pathname } = useLocation()
  useEffect(() => {
    installGlobalErrorCapture()
  }, [])
  return (
    <BrandingProvider>
      <DeploymentConfigProvider>
        <OnboardingProvider>
          <StoreProvider>
            <Session>
              <StoreRefreshOnUserChange>
                <AppErrorBoundary resetKey={pathname}>
                  <CurrentPage />
                </AppErrorBoundary>
                <Toaster />
              </StoreRefreshOnUserChange>
            </Session>
          </StoreProvider>
        </OnboardingProvider>
      </DeploymentConfigProvider>
    </BrandingProvider>
  )
}
