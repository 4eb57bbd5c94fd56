/*
 * Gathers the route lists of the folders beside it into one route tree, in which a guard and a
 * layout wrap the pages and unknown paths end at a not-found page.
 */
import { Suspense } from 'react'
import { Route } from 'react-router'
import { loadable } from '@/foundation/runtime/load-page'
import type { PageRoute } from '@/shared/navigation/area-routes'
import { PageNotFound } from '@/shared/navigation/page-not-found'
import { PageSkeleton } from '@/ui/page-skeleton'
import { AgencyLayout } from './frame/agency-layout'
import { AgencySessionGuard } from './frame/agency-session-guard'

/**
 * Built once at module level, so each Page stays the same component between renders and is not
 * mounted anew.
 */
const PAGES = Object.values(
  import.meta.glob<PageRoute[]>('./*/routes.ts', { eager: true, import: 'default' }),
)
  .flat()
  .map(({ path, load }) => ({ path, Page: loadable(load) }))

/** The routes below `/agency`. */
export function AgencyRoutes() {
  // An empty path becomes the index route.
  return (
    <Route
      element={
        <AgencySessionGuard>
          <AgencyLayout />
        </AgencySessionGuard>
      }
    >
      {PAGES.map(({ path, Page }) => (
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
      <Route path="*" element={<PageNotFound home="/agency" />} />
    </Route>
  )
}
