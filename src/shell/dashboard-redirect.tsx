import { useEffect, useState } from 'react'
import { Navigate, useLocation, useSearchParams } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { loadable } from '@/foundation/runtime/load-page'
import { getCurrentUserStores } from '@/foundation/store/store-service'
import { useStore } from '@/foundation/store/use-store'
import type { AuthUser } from '@/foundation/users/auth-user'
import { getLandingPath, safeRedirect } from '@/shared/navigation/landing'
import { lazyPart } from '@/ui/lazy-part'
import { AppLayoutSkeleton } from './app-layout-skeleton'

const NoPage = loadable(() => import('./frame/no-page'))
const OtherStoreLink = lazyPart(() => import('./other-store-link'))

/** Opens the store that a link names, if the person can work there. */
function useLinkedStore(user: AuthUser | null, linkedId: string | null) {
  const { refreshUser } = useAuth()
  const { currentStore, switchStore } = useStore()
  const [isRefused, setIsRefused] = useState(false)
  const [isSettled, setIsSettled] = useState(false)
  const isPending = linkedId !== null && linkedId !== currentStore?.id && !isSettled

  useEffect(() => {
    if (!user || !isPending) return
    let isCurrent = true
    const open = async () => {
      // Read anew, roles first: this browser may still keep a store that they have left, and not know what they may do
      // in one that they have just joined.
      await refreshUser()
      if (!isCurrent) return
      const stores = await getCurrentUserStores(user).catch(() => null)
      if (!isCurrent) return
      const linkedStore = stores?.find(({ id }) => id === linkedId)
      if (linkedStore?.is_active) await switchStore(linkedStore)
      else if (stores) setIsRefused(true)
      setIsSettled(true)
    }
    void open()
    return () => {
      isCurrent = false
    }
  }, [user, linkedId, isPending, switchStore, refreshUser])
  // The list of stores leaves out those that are suspended.
  const suspended = user?.stores.find(({ store }) => store.id === linkedId && !store.is_active)?.store
  return { isPending, isRefused, suspended }
}

/** Redirects everyone who enters the back office: to a safe deep link, or to the first page that they may open. */
export default function DashboardRedirect() {
  const { user } = useAuth()
  const { isInitialized, currentStore } = useStore()
  const { permissions, loading } = usePermissions()
  const { pathname, search } = useLocation()
  const [parameters] = useSearchParams()
  const linkedStore = useLinkedStore(user, parameters.get('store'))
  if (!user) return <Navigate replace to={`/login?redirect=${encodeURIComponent(pathname + search)}`} />
  if (linkedStore.isPending || loading || !isInitialized) return <AppLayoutSkeleton />
  const home = getLandingPath(permissions)
  if (linkedStore.isRefused && currentStore)
    return <OtherStoreLink suspended={linkedStore.suspended} home={home} />
  const target = safeRedirect(parameters.get('redirect')) ?? home
  return target === pathname.replace(/\/$/, '') ? <NoPage /> : <Navigate replace to={target} />
}
