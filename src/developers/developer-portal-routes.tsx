/*
 * Maps the developer portal's paths to pages, each given to `loadable` as an import that hasn't
 * run yet. Sign-in and registration stand outside the guard; everything else shares one pathless
 * route that wraps it in the guard and the portal's layout.
 */
import { Navigate, Route, Routes } from 'react-router'
import { developerPortalPath } from '@/foundation/deployment/developer-portal'
import { loadable } from '@/foundation/runtime/load-page'
import { PageNotFound } from '@/shared/navigation/page-not-found'
import { DeveloperGuard } from './frame/developer-guard'

const DeveloperSignInPage = loadable(() => import('./sign-in/developer-sign-in-page'))
const DeveloperRegisterPage = loadable(() => import('./sign-in/developer-register-page'))
const DeveloperPortalLayout = loadable(() => import('./frame/developer-portal-layout'))
const DeveloperAppsPage = loadable(() => import('./apps/developer-apps-page'))
const DeveloperDocsPage = loadable(() => import('./docs/developer-docs-page'))

export default function DeveloperPortalRoutes() {
  // Signed-out visitors need the first two routes, so they must stay outside the guard. The
  // catch-all sits inside it, so an unknown path passes the guard before "not found" appears.
  return (
    <Routes>
      <Route path="login" element={<DeveloperSignInPage />} />
      <Route path="register" element={<DeveloperRegisterPage />} />
      <Route
        element={
          <DeveloperGuard>
            <DeveloperPortalLayout />
          </DeveloperGuard>
        }
      >
        <Route index element={<Navigate replace to={developerPortalPath('apps')} />} />
        <Route path="apps" element={<DeveloperAppsPage />} />
        <Route path="docs" element={<DeveloperDocsPage />} />
        <Route
          path="*"
          element={<PageNotFound home={developerPortalPath('apps')} homeLabel="My Applications" />}
        />
      </Route>
    </Routes>
  )
}
