import { Navigate, useLocation, useSearchParams } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { useCurrentStore } from '@/foundation/store/use-store'
import { getUserLandingPath, safeRedirect } from '@/shared/navigation/landing'

/** Redirects everyone who enters the back office: to a safe deep link, or to the first page that they may open. */
export default function DashboardRedirect() {
  const { user } = useAuth()
  const { storeId } = useCurrentStore()
  const { pathname, search } = useLocation()
  const [parameters] = useSearchParams()
  if (!user) return <Navigate replace to={`/login?redirect=${encodeURIComponent(pathname + search)}`} />
  return (
    <Navigate replace to={safeRedirect(parameters.get('redirect')) ?? getUserLandingPath(user, storeId)} />
  )
}
