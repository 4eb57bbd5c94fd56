import { useQuery } from '@tanstack/react-query'
import { Store as StoreIcon } from 'lucide-react'
import { Link, useNavigate } from 'react-router'
import { consolesQuery } from '@/foundation/auth/consoles'
import { useAuth } from '@/foundation/auth/use-auth'
import { useStore, useStoreSwitcher } from '@/foundation/store/use-store'
import type { AuthUser } from '@/foundation/users/auth-user'
import { Button, buttonStyles } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { Spinner } from '@/ui/spinner'

/** Those who run the platform, an agency or an app need no store: it leads them to their own pages. */
function NeverHadStore({ user }: { user: AuthUser }) {
  const navigate = useNavigate()
  const { logout } = useAuth()
  const { data: consoles = [], isPending } = useQuery(consolesQuery(user))
  if (isPending) return <Spinner className="mx-auto my-12 size-6 text-brand-600" />
  const [first] = consoles
  return (
    <EmptyState
      icon={<StoreIcon />}
      title={first ? `You work in the ${first.name}` : "You don't belong to a store yet"}
      description={
        first
          ? 'This page is for people who work in a store.'
          : 'Create a store of your own, or ask the manager of one to invite you.'
      }
      action={
        <>
          {consoles.map(({ name, path }) => (
            <Link key={path} to={path} className={buttonStyles({ variant: 'primary' })}>
              {`Open the ${name}`}
            </Link>
          ))}
          <Button variant={first ? 'secondary' : 'primary'} onClick={() => navigate('/register/owner')}>
            Create a store
          </Button>
          <Button onClick={logout}>Sign out</Button>
        </>
      }
    />
  )
}

/** For users without an open store, for whom every page would be refused: why, and the ways on. */
export function NoStore() {
  const { user, logout } = useAuth()
  const { error, isLoading, lostStore, refreshStores } = useStore()
  const { stores, switchStore } = useStoreSwitcher()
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
  const ways = (
    <>
      {stores.map((store) => (
        <Button key={store.id} variant="primary" onClick={() => switchStore(store)}>
          {`Open ${store.store_name}`}
        </Button>
      ))}
      <Button onClick={logout}>Sign out</Button>
    </>
  )
  const suspended = user?.stores.find(
    ({ store }) => !store.is_active && (!lostStore || store.id === lostStore.id),
  )?.store
  if (suspended) {
    return (
      <EmptyState
        icon={<StoreIcon />}
        title={`${suspended.store_name} is suspended`}
        description="Nobody can work in it until the platform activates it again."
        action={ways}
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
  return user && <NeverHadStore key={user.id} user={user} />
}
