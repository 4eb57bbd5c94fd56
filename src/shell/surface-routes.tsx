/*
 * Turns the address into a page of the merchants' application, the public site or one of the
 * consoles. SurfaceRoutes sets up the permission and currency contexts, and RouteTable below them
 * picks the route by path, session and host. Back-office pages pass through guarded(), which adds
 * the permission check, the wholesale gate and a skeleton. One shared path shows a different page
 * to visitors than to people who are signed in. preloadScreen works outside React, from the stored
 * session, and fetches ahead what the table would then render.
 */
import { type ReactNode, Suspense, useEffect } from 'react'
import { Navigate, Route, Routes, useLocation } from 'react-router'
import { keepUnheardKeys } from '@/devices/unheard-keys'
import { ProtectedRoute } from '@/foundation/auth/protected-route'
import { useAuth } from '@/foundation/auth/use-auth'
import { PagePermissionContext } from '@/foundation/auth/use-permissions'
import { isDeveloperPortalHost } from '@/foundation/deployment/developer-portal'
import { B2BGate } from '@/foundation/deployment/feature-gates'
import { CurrencyProvider } from '@/foundation/money/currency-provider'
import { readLocal } from '@/foundation/runtime/local-storage'
import { readOpenStore } from '@/foundation/store/open-store'
import { SHARED_PATH } from '@/site/paths'
import { lazyPart } from '@/ui/lazy-part'
import { PageSkeleton } from '@/ui/page-skeleton'
import { AppFrame, AppLayout } from './app-layout'
import DashboardRedirect from './dashboard-redirect'
import {
  AgencyConsole,
  BACK_OFFICE_PAGES,
  BACK_OFFICE_REDIRECTS,
  type BackOfficePage,
  backOfficePageAt,
  DeveloperPortal,
  INTEGRATIONS_PAGE,
  NotFoundPage,
  OperatorConsole,
  PUBLIC_PAGES,
  pageAt,
  permissionOfPage,
  preloadPage,
  SellerApplicationPage,
} from './pages'
import { SITE_PAGES, SiteFrame } from './site-pages'
import { isAppOnlyHost } from './surface'

// Runs once, when this module is first loaded, and so before a page of the table is rendered.
keepUnheardKeys()

/**
 * The table leaves this path out of the site's own routes and renders the page by hand, since a
 * signed-in person gets the back office's page there.
 */
const SiteIntegrationsPage = pageAt(SITE_PAGES, SHARED_PATH).Page

/** Around the public site: sends people to the application where the site isn't for them. */
function PublicRootRoute() {
  const { pathname } = useLocation()
  const { user, isLoading } = useAuth()
  // The session is looked at before the host: on localhost, a signed-in person at `/` goes on to
  // the dashboard, and only somebody without a session is sent to `/login`.
  if (pathname === '/' && user) return <Navigate replace to="/dashboard-redirect" />
  if (pathname === '/' && isAppOnlyHost()) return <Navigate replace to="/login" />
  // These two paths are the site's only for visitors, and a session may still be loading.
  if (isLoading && (pathname === '/' || pathname === SHARED_PATH)) return null
  return (
    <Suspense>
      <SiteFrame />
    </Suspense>
  )
}

function SettingsIntegrationsRedirect() {
  // The search part is carried over, so `?tab=a` survives the move. The leading slash makes
  // `/app/settings/integrations` lead to the top level too.
  return <Navigate replace to={`/integrations${useLocation().search}`} />
}

function guarded(
  { path, Page, permission, topLevelPermission, wholesale }: BackOfficePage,
  top: boolean,
): ReactNode {
  const page = wholesale ? (
    <B2BGate fallback={<Navigate replace to="/dashboard" />}>
      <Page />
    </B2BGate>
  ) : (
    <Page />
  )
  // At top level a page's topLevelPermission wins if it has one. Below `/app/`, or without one,
  // the ordinary permission applies. The check is outermost, around both the skeleton and the
  // wholesale gate.
  return (
    <ProtectedRoute permission={(top && topLevelPermission) || permission}>
      {/* Its own for each page, so that a slow one shows at once that it is coming. */}
      <Suspense key={path} fallback={<PageSkeleton />}>
        {page}
      </Suspense>
    </ProtectedRoute>
  )
}

/** The back office has each route twice: below `/app/` and at top level. */
function backOfficeRoutes(top: boolean) {
  // One word does two jobs: it leaves out pages meant only for the other side, and it picks the
  // target of each redirect. The paths are relative, so the parent route decides where they end
  // up.
  const side = top ? 'top' : 'app'
  return [
    ...BACK_OFFICE_PAGES.filter((page) => !page.only || page.only === side).map((page) => (
      <Route key={page.path} path={page.path} element={guarded(page, top)} />
    )),
    ...BACK_OFFICE_REDIRECTS.map((redirect) => (
      <Route key={redirect.path} path={redirect.path} element={<Navigate replace to={redirect[side]} />} />
    )),
    <Route
      key="settings/integrations"
      path="settings/integrations"
      element={<SettingsIntegrationsRedirect />}
    />,
  ]
}

function RouteTable() {
  const { user, isLoading } = useAuth()
  const { pathname } = useLocation()
  // True while the session is still loading as well, so the page's script needn't wait for it.
  // Once somebody turns out to be signed out, nothing more is preloaded.
  const isExpected = isLoading || user !== null
  useEffect(() => {
    // The page loads while the permissions are still being fetched.
    if (isExpected) void preloadPage(pathname)
  }, [isExpected, pathname])
  // Stands after the hooks, which React needs to run in the same order at each render.
  if (isDeveloperPortalHost()) return <DeveloperPortal />
  // React Router ranks routes by how specific they are, so `*` matches only what nothing else
  // does. An unknown path then gets the application's frame for a signed-in person and the site's
  // frame for a visitor. While the session loads, or on an app-only host, the element is undefined
  // and the not-found page stands without a frame.
  return (
    <Routes>
      <Route element={<PublicRootRoute />}>
        {SITE_PAGES.filter(({ path }) => path !== SHARED_PATH).map(({ path, Page }) => (
          <Route key={path} path={path} element={<Page />} />
        ))}
      </Route>
      <Route path="/pricing" element={<Navigate replace to="/faq#cost" />} />
      <Route path="/privacy-policy" element={<Navigate replace to="/privacy" />} />
      <Route path="/dashboard-redirect" element={<DashboardRedirect />} />
      <Route path="/register/employee/:invitationId?" element={<Navigate replace to="/login" />} />
      <Route
        path="/marketplace/apply"
        element={
          <ProtectedRoute>
            <SellerApplicationPage />
          </ProtectedRoute>
        }
      />
      {PUBLIC_PAGES.map(({ path, Page }) => (
        <Route
          key={path}
          path={path}
          // Empty until it is there: the outer skeleton is that of a page inside.
          element={
            <Suspense>
              <Page />
            </Suspense>
          }
        />
      ))}
      <Route
        path="/super/*"
        element={
          <Suspense>
            <OperatorConsole />
          </Suspense>
        }
      />
      <Route
        path="/agency/*"
        element={
          <Suspense>
            <AgencyConsole />
          </Suspense>
        }
      />
      <Route path="/app/*" element={<AppLayout />}>
        <Route index element={<DashboardRedirect />} />
        {backOfficeRoutes(false)}
        <Route path="*" element={<NotFoundPage />} />
      </Route>
      <Route element={<AppLayout />}>{backOfficeRoutes(true)}</Route>
      {/* The same element as around every other page, so that the frame stays. */}
      <Route path={SHARED_PATH} element={user ? <AppLayout /> : <PublicRootRoute />}>
        <Route index element={user ? guarded(INTEGRATIONS_PAGE, true) : <SiteIntegrationsPage />} />
      </Route>
      <Route element={user ? <AppLayout /> : isLoading || isAppOnlyHost() ? undefined : <PublicRootRoute />}>
        <Route path="*" element={<NotFoundPage />} />
      </Route>
    </Routes>
  )
}

/** Who comes back signed in gets the frame and their page at once, without a skeleton for each. */
export async function preloadScreen(pathname: string): Promise<void> {
  if (!readLocal('session')) return
  const page = backOfficePageAt(pathname)
  if (!page) return
  const store = readOpenStore()
  // Started but not awaited: the data may arrive after the scripts.
  if (store) page.prefetch?.(store.id)
  // allSettled, so a script that fails to load doesn't reject the preload.
  await Promise.allSettled([AppFrame.load(), preloadPage(pathname)])
}

const EditConflictQuestion = lazyPart(() => import('@/shared/forms/edit-conflict-question'))

export default function SurfaceRoutes() {
  const { isAuthenticated } = useAuth()
  // The conflict question has a Suspense of its own, so that loading it doesn't put the page
  // skeleton over the route table.
  return (
    <PagePermissionContext value={permissionOfPage}>
      <CurrencyProvider>
        <Suspense fallback={<PageSkeleton className="p-4 sm:p-6" />}>
          <RouteTable />
        </Suspense>
        {isAuthenticated && (
          <Suspense>
            <EditConflictQuestion />
          </Suspense>
        )}
      </CurrencyProvider>
    </PagePermissionContext>
  )
}
