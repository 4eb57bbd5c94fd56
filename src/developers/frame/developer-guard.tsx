import { useQuery } from '@tanstack/react-query'
import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Navigate, useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { developerPortalPath } from '@/foundation/deployment/developer-portal'
import { buttonStyles } from '@/ui/button'
import { Spinner } from '@/ui/spinner'
import { developerAccessQuery } from '../account-service'
import { ConfirmAddress } from './confirm-address'

export function DeveloperGuard({ children }: { children: ReactNode }) {
  const { user, isInitialized } = useAuth()
  const { pathname, search } = useLocation()
  const access = useQuery({ ...developerAccessQuery(user?.id ?? ''), enabled: user !== null })
  if (isInitialized && !user)
    return (
      <Navigate
        replace
        to={`${developerPortalPath('login')}?redirect=${encodeURIComponent(pathname + search)}`}
      />
    )
  if (access.data === 'allowed') return children

  return (
    <main className="grid min-h-dvh place-items-center bg-canvas p-4">
      {access.isPending ? (
        <Spinner className="size-6 text-ink-faint" />
      ) : (
        <div className="flex max-w-md flex-col items-center gap-3 rounded-xl border border-line bg-surface p-8 text-center text-ink-soft text-sm">
          <TriangleAlert
            aria-hidden="true"
            className="size-12 rounded-full bg-warning-surface p-3 text-warning-ink"
          />
          <h1 className="font-semibold text-ink text-lg">Developer access required</h1>
          <p>
            Your account does not have developer portal access. Contact the Merovant team to request access.
          </p>
          {access.data === 'unconfirmed' && user?.email && <ConfirmAddress email={user.email} />}
          <a href="/" className={`${buttonStyles({ variant: 'primary' })} mt-2`}>
            Back to home
          </a>
        </div>
      )}
    </main>
  )
}
