import { Suspense } from 'react'
import { Outlet } from 'react-router'
import { ProtectedRoute } from '@/foundation/protected-route'
import { PageSkeleton } from '@/ui/page-skeleton'

export function AppLayout() {
  return (
    <ProtectedRoute>
      <main className="main-content p-4">
        <Suspense fallback={<PageSkeleton />}>
          <Outlet />
        </Suspense>
      </main>
    </ProtectedRoute>
  )
}
