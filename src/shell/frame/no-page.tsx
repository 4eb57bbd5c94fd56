/*
 * Decides what to show someone who has no page to open. With a store open, NoRights names whom to
 * ask for rights; without one, members of an agency are sent to its console, and the rest see
 * NoStore. The agencies are looked up just for people without a store.
 */
import { useQuery } from '@tanstack/react-query'
import { KeyRound } from 'lucide-react'
import { Navigate } from 'react-router'
import { NoStore } from '@/foundation/auth/no-store'
import { useAuth } from '@/foundation/auth/use-auth'
import { userAgenciesQuery } from '@/foundation/auth/user-agencies'
import type { Store } from '@/foundation/backend/records'
import { useCurrentStore, useStoreSwitcher } from '@/foundation/store/use-store'
import { readUserName } from '@/foundation/users/user-service'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StoreSelectorButton } from './store-selector-button'

function NoRights({ store: { id, owner_id: ownerId, store_name: name } }: { store: Store }) {
  const { logout } = useAuth()
  const { hasMultipleStores } = useStoreSwitcher()
  const { data: owner } = useQuery({
    queryKey: [id, 'owner-name', ownerId],
    // Gives null without an owner id, as a query function may not resolve to undefined. The text
    // then says "the owner", as it also does while the name loads.
    queryFn: () => (ownerId ? readUserName(ownerId) : null),
  })
  return (
    <EmptyState
      icon={<KeyRound />}
      title={`Your role in ${name} opens no page yet`}
      description={`Ask ${owner || 'the owner'} or an administrator to give it what you need. This page then goes on by itself.`}
      action={
        <>
          {hasMultipleStores && <StoreSelectorButton />}
          <Button onClick={logout}>Sign out</Button>
        </>
      }
    />
  )
}

/** Where people begin who may open no page: whom to ask, and the ways out. */
export default function NoPage() {
  const { store } = useCurrentStore()
  const { user } = useAuth()
  // Someone whose account lists stores counts as staff even while none is open.
  const isStoreStaff = store !== null || Boolean(user?.stores.length)
  // A disabled query without data stays pending, so the checks below test isStoreStaff first;
  // otherwise staff without an open store would see the skeleton for good.
  const agencies = useQuery({ ...userAgenciesQuery, enabled: !isStoreStaff })
  if (store) return <NoRights store={store} />
  if (!isStoreStaff && agencies.isPending) return <PageSkeleton />
  // An agency's team works in its console alone.
  if (!isStoreStaff && agencies.data?.length) return <Navigate replace to="/agency" />
  // Reached by staff with no store open, and by others whose agency list is empty or failed to
  // load.
  return <NoStore />
}
