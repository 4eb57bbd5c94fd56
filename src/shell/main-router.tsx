import { type ReactNode, Suspense, useEffect } from 'react'
import { useLocation, useMatch } from 'react-router'
import { AuthProvider } from '@/foundation/auth/auth-provider'
import { useAuth } from '@/foundation/auth/use-auth'
import { installGlobalErrorCapture } from '@/foundation/backend/system-errors'
import { BrandingProvider } from '@/foundation/deployment/branding-provider'
import { DeploymentConfigProvider } from '@/foundation/deployment/deployment-config-provider'
import { isDeveloperPortalHost } from '@/foundation/deployment/developer-portal'
import { CurrencyProvider } from '@/foundation/money/currency-provider'
import { loadable } from '@/foundation/runtime/load-page'
import { StoreProvider } from '@/foundation/store/store-provider'
import { useStore } from '@/foundation/store/use-store'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { Toaster } from '@/ui/toaster'
import { AppFrame } from './app-layout'
import { OnboardingProvider } from './onboarding-provider'
import { StoreRefreshOnUserChange } from './store-refresh-on-user-change'

const SurfaceRoutes = loadable(() => import('./surface-routes'))
const SignInAgain = loadable(() => import('./sign-in/sign-in-again'))
const LoginPage = loadable(() => import('./sign-in/login-page'))

/** Fetches the scripts for this path, so that the first render needs no fallback. What fails is tried again by rendering. */
export async function preloadFirstPage(pathname: string): Promise<void> {
  if (pathname === '/login') await Promise.allSettled([LoginPage.load()])
  else
    await Promise.allSettled([
      SurfaceRoutes.load(),
      import('./surface-routes').then((routes) => routes.preloadScreen(pathname)),
    ])
}

/** The sign-in page shows without the route table, which grows with every page of the product. */
function CurrentPage() {
  const { isLoading, isExpired } = useAuth()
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
  return (
    <>
      <Suspense>{isLogin ? <LoginPage /> : <SurfaceRoutes />}</Suspense>
      <Suspense>{isExpired && <SignInAgain />}</Suspense>
    </>
  )
}

/** Hands the store provider's refresh to the session, which needs it right after a sign-in. */
function Session({ children }: { children: ReactNode }) {
  const { refreshStores } = useStore()
  return <AuthProvider refreshStores={refreshStores}>{children}</AuthProvider>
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
                <CurrencyProvider>
                  <AppErrorBoundary resetKey={pathname}>
                    <CurrentPage />
                  </AppErrorBoundary>
                  <Toaster />
                </CurrencyProvider>
              </StoreRefreshOnUserChange>
            </Session>
          </StoreProvider>
        </OnboardingProvider>
      </DeploymentConfigProvider>
    </BrandingProvider>
  )
}
