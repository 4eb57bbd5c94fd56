/*
 * Decides what a visitor of a guarded page gets: a redirect to sign-in, the page itself, a
 * spinner, or a notice that access is missing. The session is settled first, because the access
 * query needs a user's id, and the query's answer then picks the branch. The redirect must stand
 * before the spinner: a query that is switched off also counts as pending, so a signed-out visitor
 * would wait forever.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { Navigate, useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { developerPortalPath } from '@/foundation/deployment/developer-portal'
import { contactAddress, mailtoLink } from '@/foundation/deployment/platform-addresses'
import { WrongAccount } from '@/shared/sign-in/wrong-account'
import { buttonStyles } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { developerAccessQuery } from '../account-service'
import { ConfirmAddress } from './confirm-address'

export function DeveloperGuard({ children }: { children: ReactNode }) {
  const { user, isInitialized } = useAuth()
  const { pathname, search } = useLocation()
  const access = useQuery({ ...developerAccessQuery(user?.id ?? ''), enabled: user !== null })
  // Path and query are encoded as one value, or the query's own & would end the parameter:
  // /a?b=1&c=2 becomes %2Fa%3Fb%3D1%26c%3D2.
  const signInPath = `${developerPortalPath('login')}?redirect=${encodeURIComponent(pathname + search)}`
  if (isInitialized && !user) return <Navigate replace to={signInPath} />
  if (access.data === 'allowed') return children

  if (access.isPending) {
    return (
      <main className="grid min-h-dvh place-items-center bg-canvas p-4">
        <Spinner className="size-6 text-ink-faint" />
      </main>
    )
  }
  return (
    <WrongAccount
      title="Developer access required"
      reason="That account does not have developer portal access. Contact the Merovant team to request access."
      signInPath={signInPath}
    >
      {access.data === 'unconfirmed' && user?.email ? (
        <ConfirmAddress email={user.email} />
      ) : (
        <a href={mailtoLink('support')} className={buttonStyles()}>
          {`Write to ${contactAddress('support')}`}
        </a>
      )}
    </WrongAccount>
  )
}
