/*
 * Shows why the user has no store to work in and offers the ways on. After a failed or running
 * load come three cases, checked in this order: a suspended store, a store the user lost access
 * to, and no store at all. The first two share the same set of buttons, while the last one offers
 * registration in place of the store buttons.
 */
import { useQuery } from '@tanstack/react-query'
import { Store as StoreIcon } from 'lucide-react'
import { useNavigate } from 'react-router'
import { ExportButton } from '@/foundation/auth/export-button'
import { useAuth } from '@/foundation/auth/use-auth'
import { useSurfaces } from '@/foundation/auth/use-surfaces'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { closureReasonQuery } from '@/foundation/store/store-service'
import { useStore, useStoreSwitcher } from '@/foundation/store/use-store'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'

/** For users without an open store, for whom every page would be refused: why, and the ways on. */
export function NoStore() {
  const navigate = useNavigate()
  const { user, logout } = useAuth()
  const { flags } = useDeploymentConfig()
  const { error, isLoading, lostStore, refreshStores } = useStore()
  const { stores, switchStore } = useStoreSwitcher()
  // Stores get their own buttons below, from the store switcher.
  const surfaces = useSurfaces().filter(({ kind }) => kind !== 'stores')
  // After losing a store, only that one counts as suspended here. If store A was lost and B is
  // inactive, the page tells of the lost access to A and not of B's suspension. With nothing lost,
  // the first inactive store is taken.
  const suspendedStore = user?.stores.find(
    ({ store }) => !store.is_active && (!lostStore || store.id === lostStore.id),
  )?.store
  // Hooks can't be called conditionally, so without a suspended store the query gets an empty id
  // and is switched off by `enabled`.
  const { data: reason } = useQuery({
    ...closureReasonQuery(suspendedStore?.id ?? ''),
    enabled: Boolean(suspendedStore),
  })
  // This return has to stay below the hooks above. Loading shares the view with failure, so a
  // retry keeps the message in place and shows up as `retrying`.
  if (error || isLoading) {
    return (
      <FailedState
        title="Your stores could not be loaded"
        error={error}
        retrying={isLoading}
        onRetry={() => refreshStores(user ?? undefined)}
      />
    )
  }
  const consoles = surfaces.map(({ kind, name, to }) => (
    <Button key={kind} variant="primary" onClick={() => navigate(to)}>
      {`Open ${name}`}
    </Button>
  ))
  const ways = (
    <>
      {consoles}
      {stores.map((store) => (
        <Button
          key={store.id}
          variant="primary"
          onClick={() => {
            // What the address names belongs to the store that was left.
            navigate({ search: '' }, { replace: true })
            switchStore(store)
          }}
        >
          {`Open ${store.store_name}`}
        </Button>
      ))}
      <Button onClick={logout}>Sign out</Button>
    </>
  )
  // Comes before the check for a lost store, because a lost store that is inactive meets both
  // conditions, and the suspension explains more.
  if (suspendedStore) {
    return (
      <EmptyState
        icon={<StoreIcon />}
        title={`${suspendedStore.store_name} is suspended`}
        description={`Nobody can work in it until the platform activates it again.${reason ? ` The platform’s reason: ${reason}` : ''}`}
        action={
          <>
            <ExportButton store={suspendedStore} />
            {ways}
          </>
        }
      />
    )
  }
  if (lostStore) {
    return (
      <EmptyState
        icon={<StoreIcon />}
        title={`You no longer have access to ${lostStore.store_name}`}
        description="If that is a mistake, ask its owner or an administrator to add you again."
        action={ways}
      />
    )
  }
  // The flag changes only the wording: both variants lead to the same registration page.
  const mayCreate = flags['merchants.self_signup']
  return (
    <EmptyState
      icon={<StoreIcon />}
      title="You don't belong to a store yet"
      description={`${mayCreate ? 'Create a store of your own' : 'Apply to open one'}, or ask the owner of a store to invite you.`}
      action={
        <>
          {consoles}
          <Button
            variant={consoles.length ? 'secondary' : 'primary'}
            onClick={() => navigate('/register/owner')}
          >
            {mayCreate ? 'Create a store' : 'Apply to sell'}
          </Button>
          <Button onClick={logout}>Sign out</Button>
        </>
      }
    />
  )
}
