/*
 * Decides whether the visitor may see the operators' pages, and keeps the backend client in the
 * all-stores mode while they do. `admit` turns the signed-in user into one status, an effect
 * stores it, and the render maps it to a spinner, a wrong-account page, a redirect to sign-in or
 * the children. A rejected check is kept apart in `failure` and shows an error screen. Admitted
 * visitors still pass `CapabilityGate`, which checks the page at the current path. Leaving the
 * guard puts the client back on the current store.
 */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import {
  clearSuperAdminContext,
  isSuperAdminWildcardActive,
  setGlobalStoreContext,
  setSuperAdminContext,
} from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { AuthUser } from '@/foundation/users/auth-user'
import { WrongAccount } from '@/shared/sign-in/wrong-account'
import { FailedState } from '@/ui/failed-state'
import { Spinner } from '@/ui/spinner'
import { clearOperatorOtpVerified, isOperatorOtpVerified } from '../sign-in/operator-otp-mark'
import { checkIsSuperAdmin, isSuperAdminUser } from '../sign-in/operator-sign-in-service'
import { useOperatorCapabilities } from '../use-operator-capabilities'
import { navItemAt } from './arrange-navigation'

/** What PostgreSQL says of a caller without the right. */
const REFUSED = '42501'

/**
 * `super` is the only status that renders the children. `unauth` and `otp_required` both lead to
 * the sign-in page, while `forbidden` shows a page of its own.
 */
type GuardStatus = 'pending' | 'unauth' | 'forbidden' | 'otp_required' | 'super'

/**
 * The checks stop at the first that fails, so the all-stores mode is requested only for a super
 * admin with a verified code. A rejection from `checkIsSuperAdmin` falls outside the `try` and
 * reaches the caller, so a failed lookup is not mistaken for `forbidden`.
 */
async function admit(user: AuthUser | null): Promise<GuardStatus> {
  if (!user) return 'unauth'
  if (!isSuperAdminUser(user) && !(await checkIsSuperAdmin(user.id))) return 'forbidden'
  if (!isOperatorOtpVerified(user.id)) return 'otp_required'
  try {
    // A repeat run, for instance after `user` changes identity, skips the request when the mode is
    // already on.
    if (!isSuperAdminWildcardActive()) await setSuperAdminContext()
    return 'super'
  } catch (error) {
    console.error('Failed to set super admin context:', error)
    // A server that is out of order has taken nothing back.
    if (Object(error).code !== REFUSED) throw error
    // A mark that the backend no longer honours would keep the sign-in page from asking for a new code.
    clearOperatorOtpVerified()
    return 'otp_required'
  }
}

function Waiting() {
  return (
    <div role="status" aria-label="Loading" className="grid h-dvh place-items-center">
      <Spinner className="size-6 text-brand-600" />
    </div>
  )
}

function CapabilityGate({ children }: { children: ReactNode }) {
  // The capability is tested before the loading flag, so a page that is already covered opens
  // without a spinner. The redirect waits until loading ends, or a reload would throw the operator
  // off a permitted page.
  const { hasCapability, isLoading } = useOperatorCapabilities()
  if (hasCapability(navItemAt(useLocation().pathname)?.capability)) return children
  return isLoading ? <Waiting /> : <Navigate replace to="/super" />
}

/** Admits a verified operator to the pages that their capabilities cover, in the all-stores mode. */
export function OperatorGuard({ children }: { children: ReactNode }) {
  const { user, isInitialized } = useAuth()
  const { storeId } = useCurrentStore()
  const { pathname, search } = useLocation()
  const [status, setStatus] = useState<GuardStatus>('pending')
  const [failure, setFailure] = useState<unknown>()

  useEffect(() => {
    if (!isInitialized) return
    // `admit` is asynchronous, so an answer for an earlier user can arrive after a later one has
    // started. The cleanup marks the old run as stale and its result is dropped.
    let isCurrent = true
    admit(user).then(
      (next) => isCurrent && setStatus(next),
      (error) => isCurrent && setFailure(error),
    )
    return () => {
      isCurrent = false
    }
  }, [user, isInitialized])

  // Outside the console requests are about the open store again, also for whoever signs in next.
  const leave = useEffectEvent(() => {
    clearSuperAdminContext()
    setGlobalStoreContext(storeId ?? null)
  })
  // The empty dependency list ties this to unmounting. If it depended on the store, each store
  // change would end the all-stores mode with the console still open.
  useEffect(() => () => leave(), [])

  // This comes before the status check because a rejected first check leaves the status at
  // `pending`, which would show the spinner for good. Nothing resets `failure`, so retrying
  // reloads the page.
  if (failure) {
    return (
      <main className="grid h-dvh place-items-center">
        <FailedState
          title="Could not open the operators' console"
          error={getErrorMessage(failure, '')}
          onRetry={() => window.location.reload()}
        />
      </main>
    )
  }
  if (status === 'pending') return <Waiting />
  // Path and query travel together, so `/super/fulfillment` with `?page=2` is handed to the
  // sign-in page whole.
  const from = pathname + search
  if (status === 'forbidden') {
    return (
      <WrongAccount
        title="This is the operators' console"
        reason="That account does not run the platform."
        signInPath="/super/login"
      />
    )
  }
  if (status !== 'super') return <Navigate replace to="/super/login" state={{ from }} />
  return <CapabilityGate>{children}</CapabilityGate>
}
