import { Suspense } from 'react'
import { ProtectedRoute } from '@/foundation/auth/protected-route'
import { loadable } from '@/foundation/runtime/load-page'
import { AppLayoutSkeleton } from './app-layout-skeleton'

export const AppFrame = loadable(() => import('./frame/app-frame'))

/** The back office around its pages. What renders it isn't loaded for people who have yet to sign in. */
export function AppLayout() {
  return (
    <ProtectedRoute>
      <Suspense fallback={<AppLayoutSkeleton />}>
        <AppFrame />
      </Suspense>
    </ProtectedRoute>
  )
}
