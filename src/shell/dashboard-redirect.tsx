import { Navigate, useLocation, useSearchParams } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { useCurrentStore } from '@/foundation/store/use-store'
import { getUserLandingPath, safeRedirect } from '@/shared/navigation/landing'

/** Where every way into the back office ends: a safe deep link, or the first page that the person may open. */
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
