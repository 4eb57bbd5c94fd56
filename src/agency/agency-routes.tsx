import { type ComponentType, Suspense } from 'react'
import { Route } from 'react-router'
import { loadable } from '@/foundation/runtime/load-page'
import type { PageRoute } from '@/shared/navigation/area-routes'
import PageToCome from '@/shared/navigation/page-to-come'
import { PageSkeleton } from '@/ui/page-skeleton'
import { AgencyLayout } from './frame/agency-layout'
import { AgencySessionGuard } from './frame/agency-session-guard'
import { AGENCY_NAV_ITEMS } from './frame/navigation'

const BUILT = Object.values(
  import.meta.glob<PageRoute[]>('./*/routes.ts', { eager: true, import: 'default' }),
).flat()

/** Every menu entry has a route: the placeholder, until a folder declares its path. */
const PAGES = new Map<string, ComponentType>()
for (const { to } of AGENCY_NAV_ITEMS) PAGES.set(to.replace(/^\/agency\/?/, ''), PageToCome)
for (const { path, load } of BUILT) PAGES.set(path, loadable(load))

/** The routes below `/agency`. */
export function AgencyRoutes() {
  return (
    <Route
      element={
        <AgencySessionGuard>
          <AgencyLayout />
        </AgencySessionGuard>
      }
    >
      {[...PAGES].map(([path, Page]) => (
        <Route
          key={path}
          index={!path}
          path={path || undefined}
          element={
            <Suspense key={path} fallback={<PageSkeleton />}>
              <Page />
            </Suspense>
          }
        />
      ))}
    </Route>
  )
}
