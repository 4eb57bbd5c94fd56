/*
 * Lets the console render only for a signed-in user who belongs to an agency and has passed the
 * sign-in code where one is needed. The checks run in that order: session, agencies, code. The
 * pages inside then get the agency and the full list from `AgencyContext`.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { Navigate, useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { type Agency, userAgenciesQuery } from '@/foundation/auth/user-agencies'
import { QueryState } from '@/shared/lists/query-state'
import { WrongAccount } from '@/shared/sign-in/wrong-account'
import { Spinner } from '@/ui/spinner'
import { AgencyContext } from '../use-agency'
import { needsSignInCodeQuery } from './agency-session-service'
import { AgencySignInCodePage } from './agency-sign-in-code-page'

const WAITING = (
  <div role="status" aria-label="Loading" className="grid h-dvh place-items-center">
    <Spinner className="size-6 text-brand-600" />
  </div>
)

function CodeGate({ agency, children }: { agency: Agency; children: ReactNode }) {
  const query = useQuery(needsSignInCodeQuery(agency.id))
  // The query's answer never goes stale, so it still says that a code is needed after a correct
  // one was given. This flag is what opens the gate then.
  const [isVerified, setIsVerified] = useState(false)
  return (
    <QueryState query={query} loading={WAITING} errorTitle="Could not open the agency console">
      {(needsCode) =>
        needsCode && !isVerified ? (
          <AgencySignInCodePage
            agencyId={agency.id}
            agencyName={agency.name}
            onVerified={() => setIsVerified(true)}
          />
        ) : (
          children
        )
      }
    </QueryState>
  )
}

/** Admits a member of an agency once they have given the mailed code. */
export function AgencySessionGuard({ children }: { children: ReactNode }) {
  const { user, isInitialized } = useAuth()
  const { pathname, search } = useLocation()
  // Waits for a known user, as there are no agencies to ask for before that.
  const query = useQuery({ ...userAgenciesQuery, enabled: isInitialized && user !== null })
  // Until the session is known, a missing user means nothing yet. Redirecting now would send
  // signed-in people to the login page.
  if (!isInitialized) return null
  // Encoded so that the page's own query stays inside `redirect`: `/agency?a=1&b=2` would
  // otherwise lose `b` to the login address.
  const signInPath = `/login?redirect=${encodeURIComponent(pathname + search)}`
  if (!user) return <Navigate replace to={signInPath} />
  return (
    <QueryState query={query} loading={WAITING} errorTitle="Could not load your agency">
      {(agencies) => {
        // The first agency in the list is the one the console opens.
        const [agency] = agencies
        if (!agency) {
          return (
            <WrongAccount
              title="This is the agency console"
              reason="That account is in no agency's team."
              signInPath={signInPath}
            />
          )
        }
        // The key remounts the gate when the agency changes, so a code given for one agency does
        // not count for another.
        return (
          <CodeGate key={agency.id} agency={agency}>
            <AgencyContext value={{ agency, agencies }}>{children}</AgencyContext>
          </CodeGate>
        )
      }}
    </QueryState>
  )
}
