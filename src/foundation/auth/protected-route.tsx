import { type ReactNode, Suspense, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { lazyPart } from '@/ui/lazy-part'
import { Spinner } from '@/ui/spinner'
import { useIsReloadGuarded } from '@/ui/use-unsaved-changes-guard'

export interface ProtectedRouteProps {
  children: ReactNode
  permission?: string
  anyPermissions?: string[]
  allPermissions?: string[]
  /** Where the dialog leads on to: Sales, else the first page that they may open. */
  fallbackPath?: string
  /** Renders the denial inline instead of in a dialog. */
  showMessage?: boolean
}

function Waiting({ text }: { text: string }) {
  return (
    <div
      role="status"
      className="flex min-h-[50dvh] flex-col items-center justify-center gap-3 text-ink-soft"
    >
      <Spinner className="size-6 text-brand-600" />
      <p className="text-sm">{text}</p>
    </div>
  )
}

/** Lazy-loaded: few users are denied. */
const AccessDenied = lazyPart(() => import('@/foundation/auth/access-denied'))

/**
 * Route guard: requires a session and the page's permissions, if any. Whoever loses these while writing keeps the page
 * until they close what they wrote; the backend refuses to save it, but they can copy it.
 */
export function ProtectedRoute({
  children,
  permission,
  anyPermissions = [],
  allPermissions = [],
  fallbackPath,
  showMessage = false,
}: ProtectedRouteProps) {
  const { user, isAuthenticated, isLoading } = useAuth()
  const { loading, hasPermission, hasAnyPermission, hasAllPermissions } = usePermissions()
  const { pathname, search } = useLocation()
  const isWriting = useIsReloadGuarded()
  const [shownVisit, setShownVisit] = useState<string>()
  // The next page takes this guard over before the one that was left has ended.
  const visit = `${user?.id} ${pathname}`

  if (isLoading) return <Waiting text="Checking authentication..." />
  if (!isAuthenticated) {
    return <Navigate to={`/login?redirect=${encodeURIComponent(pathname + search)}`} replace />
  }
  const asks = permission !== undefined || anyPermissions.length > 0 || allPermissions.length > 0
  if (asks && loading) return <Waiting text="Checking access..." />

  const granted =
    (permission === undefined || hasPermission(permission)) &&
    (anyPermissions.length === 0 || hasAnyPermission(...anyPermissions)) &&
    hasAllPermissions(...allPermissions)
  if (granted && shownVisit !== visit) setShownVisit(visit)
  if (granted || (isWriting && shownVisit === visit)) return children

  // A user who may not see the sales either would get the same dialog again.
  const wayOn = fallbackPath ?? (hasPermission('view_sales') ? '/sales' : '/dashboard-redirect')
  return (
    <Suspense fallback={<Waiting text="Checking access..." />}>
      <AccessDenied fallbackPath={wayOn} showMessage={showMessage} />
    </Suspense>
  )
}
