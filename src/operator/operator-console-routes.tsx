import { type ComponentType, Suspense } from 'react'
import { Route } from 'react-router'
import { DeploymentFlagRoute } from '@/foundation/deployment/feature-gates'
import { loadable } from '@/foundation/runtime/load-page'
import PageToCome from '@/shared/navigation/page-to-come'
import { PageSkeleton } from '@/ui/page-skeleton'
import { navItemAt, requiredFlag } from './frame/arrange-navigation'
import { OPERATOR_NAV_ITEMS } from './frame/navigation'
import { OperatorGuard } from './frame/operator-guard'
import { OperatorLayout } from './frame/operator-layout'
import type { OperatorRoute } from './operator-route'
import { OperatorSignInPage } from './sign-in/operator-sign-in-page'

const BUILT = Object.values(
  import.meta.glob<OperatorRoute[]>('./*/routes.ts', { eager: true, import: 'default' }),
).flat()

/** Every menu entry has a route: the placeholder, until a folder declares its path. */
const PAGES = new Map<string, ComponentType>()
for (const { to } of OPERATOR_NAV_ITEMS) PAGES.set(to.replace(/^\/super\/?/, ''), PageToCome)
for (const { path, load } of BUILT) PAGES.set(path, loadable(load))

/** The routes below `/super`. A page takes its capability and its flag gate from its menu entry. */
export function OperatorConsoleRoutes() {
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
        {[...PAGES].map(([path, Page]) => {
          const flag = requiredFlag(navItemAt(`/super/${path}`))
          const page = (
            <Suspense key={path} fallback={<PageSkeleton />}>
              <Page />
            </Suspense>
          )
          const element = flag ? <DeploymentFlagRoute flag={flag}>{page}</DeploymentFlagRoute> : page
          return <Route key={path} index={!path} path={path || undefined} element={element} />
        })}
      </Route>
    </>
  )
}
