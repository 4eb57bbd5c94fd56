import { useNavigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import type { Store } from '@/foundation/backend/records'
import { isStoreOwner } from '@/foundation/users/auth-user'
import { Button } from '@/ui/button'

/** For the owner of a suspended store, who can still take its data out. */
export function ExportButton({ store }: { store: Pick<Store, 'id'> }) {
  const navigate = useNavigate()
  const { user } = useAuth()
  if (!user || !isStoreOwner(user, store.id)) return null
  return <Button onClick={() => navigate(`/data-export?store=${store.id}`)}>Export your data</Button>
}
