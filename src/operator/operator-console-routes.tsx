/*
 * Turns the route lists of the sibling folders into the pages of the operator console. The sign-in
 * page stands outside the guard; the other pages, and the page for unknown paths, render within
 * OperatorGuard and OperatorLayout.
 */
import { Suspense } from 'react'
import { Route } from 'react-router'
import { DeploymentFlagRoute } from '@/foundation/deployment/feature-gates'
import { loadable } from '@/foundation/runtime/load-page'
import { PageNotFound } from '@/shared/navigation/page-not-found'
import { PageSkeleton } from '@/ui/page-skeleton'
import { navItemAt, requiredFlag } from './frame/arrange-navigation'
import { OperatorGuard } from './frame/operator-guard'
import { OperatorLayout } from './frame/operator-layout'
import type { OperatorRoute } from './operator-route'
import { OperatorSignInPage } from './sign-in/operator-sign-in-page'

/**
 * Built once when the module loads, so a page keeps one component across renders and isn't mounted
 * anew. The lists are read eagerly, the pages themselves when loadable needs them. The pattern
 * reaches one folder deep.
 */
const PAGES = Object.values(
  import.meta.glob<OperatorRoute[]>('./*/routes.ts', { eager: true, import: 'default' }),
)
  .flat()
  .map(({ path, load }) => ({ path, Page: loadable(load) }))

/** The routes below `/super`. A page takes its capability and its flag gate from its menu entry. */
export function OperatorConsoleRoutes() {
  // react-router takes only Route and fragments as children of Routes, so there this has to be
  // called as a function, not rendered as an element.
  return (
    <>
      <Route path="login" element={<OperatorSignInPage />} />
      <Route
        element={
          <OperatorGuard>
            <OperatorLayout />
          </OperatorGuard>
        }
      >
        {PAGES.map(({ path, Page }) => {
          const flag = requiredFlag(navItemAt(`/super/${path}`))
          // The key gives a page its own Suspense, so that moving on shows the skeleton and not
          // the page before.
          const page = (
            <Suspense key={path} fallback={<PageSkeleton />}>
              <Page />
            </Suspense>
          )
          const element = flag ? <DeploymentFlagRoute flag={flag}>{page}</DeploymentFlagRoute> : page
          // The dashboard's empty path becomes the index route, which may not carry a path.
          return <Route key={path} index={!path} path={path || undefined} element={element} />
        })}
        <Route path="*" element={<PageNotFound home="/super" />} />
      </Route>
    </>
  )
}
