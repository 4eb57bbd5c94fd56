/*
 * Reads the token from the address, has it checked once and picks one of four views. Until there
 * is an answer it shows a spinner, or a retry if the check failed. An invitation whose address has
 * an account sends anyone not signed in with that account to the sign-in page and back. Otherwise
 * a good invitation opens the registration form, and a bad one shows why. The form can still
 * report a refusal later, which then replaces it with that last view.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { FailedState } from '@/ui/failed-state'
import { Spinner } from '@/ui/spinner'
import { checkSupplierInvitation, SUPPLIER_INVITE_ERRORS } from './supplier-invitation'
import { SupplierRegistration } from './supplier-registration'

/** Where the link in an approved supplier's mail leads. */
export default function SupplierRegisterPage() {
  const [parameters] = useSearchParams()
  const token = parameters.get('token') ?? ''
  // Set by the registration form when the backend turns the invitation down on submit. It outranks
  // `invitation`, which was fetched earlier and still says valid.
  const [refusal, setRefusal] = useState('')
  const { user } = useAuth()
  const {
    data: invitation,
    isLoadingError,
    refetch,
  } = useQuery({
    queryKey: ['supplier-invitation', token],
    // The answer never goes stale, so it isn't fetched again while the form is open; a new check
    // after the store was created could swap the form for a refusal before it has finished.
    // `gcTime: 0` drops the answer once the page is left, so a later visit asks anew. Without
    // automatic retries a failure shows at once, with its own retry button.
    queryFn: () => checkSupplierInvitation(token),
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
    retry: false,
  })

  // No data means the check is either running or has failed, and `isLoadingError` tells which.
  if (!invitation) {
    return (
      <AuthLayout
        title="Setting things up"
        subtitle={isLoadingError ? undefined : 'Checking your invite link…'}
        documentTitle="Wholesale sign-up · Merovant"
      >
        {isLoadingError ? (
          <FailedState
            title="Your invite link could not be checked"
            onRetry={() => void refetch()}
            className="py-4"
          />
        ) : (
          <div role="status" aria-label="Loading" className="grid place-items-center py-4 text-brand-600">
            <Spinner className="size-7" />
          </div>
        )}
      </AuthLayout>
    )
  }
  if (invitation.valid && !refusal && invitation.hasAccount && user?.email !== invitation.email) {
    // The whole path is encoded, so its own query stays inside `redirect`. Token abc gives
    // `/login?redirect=%2Fsupplier-register%3Ftoken%3Dabc`.
    const signIn = `/login?redirect=${encodeURIComponent(`/supplier-register?token=${token}`)}`
    return (
      <AuthLayout
        title="Sign in to accept"
        subtitle={
          <>
            This invitation is for{' '}
            <strong className="wrap-anywhere font-medium text-ink">{invitation.email}</strong>, which has an
            account{user && `. You are signed in as ${user.email}`}.
          </>
        }
        documentTitle="Wholesale sign-up · Merovant"
      >
        <Link to={signIn} className={cn(buttonStyles({ variant: 'primary', size: 'lg' }), 'w-full')}>
          Sign in
        </Link>
      </AuthLayout>
    )
  }
  // From here `hasAccount` implies that the visitor is signed in with the invited address, which
  // the form relies on.
  if (invitation.valid && !refusal) {
    return <SupplierRegistration token={token} invitation={invitation} onRefused={setRefusal} />
  }
  // A valid invitation gets this far only with a `refusal`, so the '' is never used; the test is
  // there for the type. A reason without a text of its own gets the one for `invalid`.
  const reason = refusal || (invitation.valid ? '' : invitation.reason)
  return (
    <AuthLayout
      title="Invite link unavailable"
      subtitle={SUPPLIER_INVITE_ERRORS[reason] ?? SUPPLIER_INVITE_ERRORS.invalid}
      documentTitle="Invite unavailable · Merovant"
      footer={<AuthLink to="/login">Back to sign in</AuthLink>}
    >
      <a href="/wholesale" className={cn(buttonStyles({ variant: 'primary', size: 'lg' }), 'w-full')}>
        Back to wholesale
      </a>
    </AuthLayout>
  )
}
