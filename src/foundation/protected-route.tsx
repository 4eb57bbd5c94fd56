/*
 * Decides whether a page is shown, in a fixed order: wait for the sign-in state, send strangers to
 * the login page, wait for permissions if any are asked for, then show the page or a refusal. The
 * refusal is a dialog or, on request, a message in the page.
 */
import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Navigate, useLocation, useNavigate } from 'react-router'
import { useAuth } from '@/foundation/use-auth'
import { usePermissions } from '@/foundation/use-permissions'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Spinner } from '@/ui/spinner'

/**
 * The three kinds of permission add up: the single one must be held, at least one of
 * anyPermissions and all of allPermissions. With none given, being signed in is enough.
 */
export interface ProtectedRouteProps {
  children: ReactNode
  permission?: string
  anyPermissions?: string[]
  allPermissions?: string[]
  /** Where "Go to Sales" leads. */
  fallbackPath?: string
  /** Refuses inside the page instead of in a dialog over it. */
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

function Warning() {
  return (
    <span className="flex size-10 shrink-0 items-center justify-center rounded-full bg-danger-surface text-danger">
      <TriangleAlert className="size-5" aria-hidden="true" />
    </span>
  )
}

/** Lets a page be seen by those who are signed in and, where it asks for permissions, hold them. */
export function ProtectedRoute({
  children,
  permission,
  anyPermissions = [],
  allPermissions = [],
  fallbackPath = '/sales',
  showMessage = false,
}: ProtectedRouteProps) {
  const { isAuthenticated, isLoading } = useAuth()
  const { loading, hasPermission, hasAnyPermission, hasAllPermissions } = usePermissions()
  const { pathname, search } = useLocation()
  const navigate = useNavigate()

  // Must come before the next check, or someone signed in could be sent to the login page while
  // their session is still being read.
  if (isLoading) return <Waiting text="Checking authentication..." />
  if (!isAuthenticated) {
    // Carries path and query along, so /users?tab=all becomes
    // /login?redirect=%2Fusers%3Ftab%3Dall. Without replace, going back from the login page would
    // land here and redirect again.
    return <Navigate to={`/login?redirect=${encodeURIComponent(pathname + search)}`} replace />
  }
  const asks = permission !== undefined || anyPermissions.length > 0 || allPermissions.length > 0
  // Pages that ask for no permission don't wait for the permissions to load.
  if (asks && loading) return <Waiting text="Checking access..." />

  // An empty anyPermissions is skipped, since it asks for nothing. hasAllPermissions is called
  // even with an empty list, so it has to answer true when given no arguments.
  const granted =
    (permission === undefined || hasPermission(permission)) &&
    (anyPermissions.length === 0 || hasAnyPermission(...anyPermissions)) &&
    hasAllPermissions(...allPermissions)
  // The children are rendered only from here, so a refused page's components never run.
  if (granted) return children

  const goBack = () => navigate(-1)
  if (showMessage) {
    return (
      <div className="flex min-h-[50dvh] flex-col items-center justify-center gap-4 px-4 text-center">
        <Warning />
        <h2 className="font-semibold text-ink text-lg">Access Denied</h2>
        <p className="max-w-md text-ink-soft text-sm">
          You don't have permission to access this page. Please contact your store administrator if you
          believe this is an error.
        </p>
        <Button onClick={goBack}>Go Back</Button>
      </div>
    )
  }
  // Closing the dialog goes back like its first button, so the refused page is never left bare.
  // The primary button replaces the entry in the history, so going back doesn't return to the
  // refusal.
  return (
    <Dialog
      onClose={goBack}
      size="sm"
      icon={<Warning />}
      title="Access denied"
      description="You don't have permission to view this page in the current store. If you need access, please contact your store owner or administrator to update your role."
      footer={
        <>
          <Button onClick={goBack}>Go back</Button>
          <Button data-autofocus variant="primary" onClick={() => navigate(fallbackPath, { replace: true })}>
            Go to Sales
          </Button>
        </>
      }
    />
  )
}
