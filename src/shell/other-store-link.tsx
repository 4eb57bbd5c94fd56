import { Store as StoreIcon } from 'lucide-react'
import { useNavigate } from 'react-router'
import { ExportButton } from '@/foundation/auth/export-button'
import { useAuth } from '@/foundation/auth/use-auth'
import type { Store } from '@/foundation/backend/records'
import { useCurrentStore } from '@/foundation/store/use-store'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'

interface OtherStoreLinkProps {
  /** The store, if the person works there but nobody can at the moment. */
  suspended?: Store
  /** Their first page in the open store. */
  home: string
}

/** Where a link leads to a store that the person can't open: the same page of another store would mislead them. */
export default function OtherStoreLink({ suspended, home }: OtherStoreLinkProps) {
  const navigate = useNavigate()
  const { user, logout } = useAuth()
  const { storeName } = useCurrentStore()
  return (
    <main className="grid min-h-dvh place-items-center bg-canvas">
      <EmptyState
        icon={<StoreIcon />}
        title={
          suspended
            ? `${suspended.store_name} is suspended`
            : 'This link is for a store that you don’t work in'
        }
        description={
          suspended
            ? 'Nobody can work in it until the platform activates it again.'
            : `You are signed in as ${user?.email}. Ask the store’s owner or an administrator to add you, or sign in with the account that works there.`
        }
        action={
          <>
            <Button variant="primary" onClick={() => navigate(home, { replace: true })}>
              {`Go to ${storeName}`}
            </Button>
            {suspended && <ExportButton store={suspended} />}
            <Button onClick={logout}>Sign out</Button>
          </>
        }
      />
    </main>
  )
}
