/*
 * Draws the frame around the routed back office pages and runs the hooks that have to go on
 * whichever page is open. AppFrame gathers store and permissions, shows a skeleton until both are
 * there, and then hands over to AppLayoutBody, which draws sidebar, top bar and the page. The
 * sidebar's width is state of AppFrame: the sidebar reports a change, and the top bar and the
 * padding of the main area follow it. When the store changes, AppFrame checks the open path
 * against the new permissions before it draws.
 */
import { useEffect, useRef, useState } from 'react'
import { Navigate, Outlet, useLocation, useNavigationType } from 'react-router'
import { AssistantLauncher } from '@/features/assistant/assistant-launcher'
import { AssistantPanelProvider } from '@/features/assistant/assistant-panel-provider'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { useRouteDocumentTitle } from '@/foundation/deployment/use-document-title'
import { useCurrentStore } from '@/foundation/store/use-store'
import { startAccountingQueue } from '@/services/accounting/start-accounting-queue'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { cn } from '@/ui/cn'
import { SkipLink } from '@/ui/skip-link'
import { preloadToasts } from '@/ui/toaster'
import { AppLayoutSkeleton } from '../app-layout-skeleton'
import { preloadLinkedPages } from '../pages'
import { AdminSidebar } from './admin-sidebar'
import { AdminTopBar } from './admin-top-bar'
import { NewVersionNotice } from './new-version-notice'
import { PullToRefreshIndicator } from './pull-to-refresh'
import { useAccessChanges } from './use-access-changes'
import { useNewDay } from './use-new-day'
import { useProvisioningRepair } from './use-provisioning-repair'
import { useResumedPush } from './use-resumed-push'
import { useScanToSale } from './use-scan-to-sale'

/** A new page begins at its top; going back finds the old one where it was left. */
function usePageScroll() {
  const area = useRef<HTMLDivElement>(null)
  // The key belongs to one entry of the history, so two visits to the same path remember separate
  // offsets.
  const { key, pathname } = useLocation()
  // The first load counts as POP too. The map has no offset for it then, and the page begins at 0.
  const isReturn = useNavigationType() === 'POP'
  // A ref, because scroll events come often and writing an offset needs no render. The offsets
  // last as long as AppLayoutBody stays mounted.
  const offsets = useRef(new Map<string, number>())
  // The entry that offsets are booked under. It follows the location in the effect, not during the
  // render.
  const shownPage = useRef({ key, pathname })
  useEffect(() => {
    // The former path tells a new page from a new query: a push from /categories to
    // /categories?tab=subcategories changes the key but not the pathname, so the scroll position
    // stays.
    const before = shownPage.current
    shownPage.current = { key, pathname }
    if (isReturn) area.current?.scrollTo(0, offsets.current.get(key) ?? 0)
    else if (before.pathname !== pathname) area.current?.scrollTo(0, 0)
  }, [key, pathname, isReturn])
  // Reads the refs when the event comes, so it books under the entry that the effect last set.
  const onScroll = () => offsets.current.set(shownPage.current.key, area.current?.scrollTop ?? 0)
  // The names are those of the props, since the result is spread onto the scrolling element. The
  // skip link takes the same ref as its target.
  return { ref: area, onScroll }
}

interface AppLayoutBodyProps {
  isSidebarExpanded: boolean
  setIsSidebarExpanded: (expanded: boolean) => void
}

function AppLayoutBody({ isSidebarExpanded, setIsSidebarExpanded }: AppLayoutBodyProps) {
  // Path and store together make the reset key of the error boundary, so a move to another page or
  // store changes it.
  const { pathname } = useLocation()
  const { storeId } = useCurrentStore()
  const scrolling = usePageScroll()
  useEffect(preloadLinkedPages, [])
  return (
    <>
      <SkipLink to={scrolling.ref} />
      <AdminSidebar onExpandedChange={setIsSidebarExpanded} />
      <AdminTopBar isSidebarExpanded={isSidebarExpanded} />
      <PullToRefreshIndicator />
      <main
        className={cn(
          'flex h-dvh flex-col pt-[calc(4rem+var(--safe-top))] transition-[padding] duration-300 motion-reduce:transition-none print:block print:h-auto print:p-0!',
          isSidebarExpanded ? 'lg:pl-[16rem]' : 'lg:pl-[5rem]',
        )}
      >
        <NewVersionNotice />
        <div
          {...scrolling}
          tabIndex={-1}
          className="main-content relative min-h-0 flex-1 overflow-y-auto p-4 pb-[calc(1rem+var(--safe-bottom))] outline-none sm:p-6"
        >
          {/* A new store begins with new pages: nothing typed for one reaches another. */}
          <AppErrorBoundary resetKey={`${pathname} ${storeId}`}>
            <Outlet key={storeId} />
          </AppErrorBoundary>
        </div>
      </main>
      <AssistantLauncher />
    </>
  )
}

export default function AppFrame() {
  useEffect(preloadToasts, [])
  const { pathname } = useLocation()
  // A later reload, with isLoading and isInitialized both true, keeps the page mounted. Going back
  // to the skeleton would drop what was typed and the scroll offsets.
  const { storeId, storeName, isLoading, isInitialized } = useCurrentStore()
  const permissions = usePermissions()
  const [isSidebarExpanded, setIsSidebarExpanded] = useState(true)
  useRouteDocumentTitle(pathname.startsWith('/app/') ? '/app' : '', storeName ?? PRODUCT_NAME, 'Dashboard')
  useProvisioningRepair(storeId)
  useAccessChanges()
  useNewDay()
  useResumedPush()
  // The dialog is drawn beside the skeleton or the body, not inside either, so switching between
  // them doesn't unmount it.
  const scanDialog = useScanToSale()
  useEffect(startAccountingQueue, [])

  // In another store the same person may have a role that doesn't open this page.
  const [lastStoreId, setLastStoreId] = useState(storeId)
  // While permissions load, lastStoreId keeps the former store, so the check is put off and not
  // skipped.
  if (storeId && storeId !== lastStoreId && !permissions.loading) {
    // Going from store A to B asks mayOpen for the current path. The first store after none is
    // just noted. A redirect leaves lastStoreId as it was, so the next path is checked again. This
    // return has to stay below the hooks, which React needs in the same order on each render.
    if (lastStoreId && !permissions.mayOpen(pathname)) return <Navigate replace to="/dashboard-redirect" />
    // Setting state during the render makes React render again at once. The two ids are equal
    // then, so it doesn't loop.
    setLastStoreId(storeId)
  }

  return (
    <AssistantPanelProvider>
      {permissions.loading || (isLoading && !isInitialized) ? (
        <AppLayoutSkeleton />
      ) : (
        <AppLayoutBody isSidebarExpanded={isSidebarExpanded} setIsSidebarExpanded={setIsSidebarExpanded} />
      )}
      {scanDialog}
    </AssistantPanelProvider>
  )
}
