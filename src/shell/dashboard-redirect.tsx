import { useEffect, useState } from 'react'
import { Navigate, useLocation, useSearchParams } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { loadable } from '@/foundation/runtime/load-page'
import { getCurrentUserStores } from '@/foundation/store/store-service'
import { useStore } from '@/foundation/store/use-store'
import type { AuthUser } from '@/foundation/users/auth-user'
import { getLandingPath, safeRedirect } from '@/shared/navigation/landing'
import { AppLayoutSkeleton } from './app-layout-skeleton'

const NoPage = loadable(() => import('./frame/no-page'))

/** Opens the store that a link names, if the person works there. True until that is settled. */
function useLinkedStore(user: AuthUser | null, linkedId: string | null): boolean {
  const { currentStore, switchStore } = useStore()
  const [isSettled, setIsSettled] = useState(false)
  const isPending = linkedId !== null && linkedId !== currentStore?.id && !isSettled

  useEffect(() => {
    if (!user || !isPending) return
    let isCurrent = true
    const open = async () => {
      // Read anew: the list that this browser keeps may still hold a store that they have left.
      const stores = await getCurrentUserStores(user).catch(() => [])
      if (!isCurrent) return
      const linkedStore = stores.find(({ id, is_active }) => id === linkedId && is_active)
      if (linkedStore) await switchStore(linkedStore)
      setIsSettled(true)
    }
    void open()
    return () => {
      isCurrent = false
    }
  }, [user, linkedId, isPending, switchStore])
  return isPending
}

/** Redirects everyone who enters the back office: to a safe deep link, or to the first page that they may open. */
export default function DashboardRedirect() {
  const { user } = useAuth()
  const { isInitialized } = useStore()
  const { permissions, loading } = usePermissions()
  const { pathname, search } = useLocation()
  const [parameters] = useSearchParams()
  const isOpeningStore = useLinkedStore(user, parameters.get('store'))
  if (!user) return <Navigate replace to={`/login?redirect=${encodeURIComponent(pathname + search)}`} />
  if (isOpeningStore || loading || !isInitialized) return <AppLayoutSkeleton />
  const target = safeRedirect(parameters.get('redirect')) ?? getLandingPath(permissions)
  return target === pathname.replace(/\/$/, '') ? <NoPage /> : <Navigate replace to={target} />
}
