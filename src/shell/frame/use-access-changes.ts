import { useEffect, useRef } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrentStore } from '@/foundation/store/use-store'
import { openChannel } from '@/services/messaging/open-channel'
import { toast } from '@/ui/toast'

/** The page that somebody opens has the connection to itself first. */
const CONNECT_DELAY_MS = 2000

/** A role that is changed, an account that is deactivated and a store that is closed reach this window at once. */
export function useAccessChanges(): void {
  const { user, refreshUser } = useAuth()
  const userId = user?.id
  useEffect(() => {
    if (!userId) return
    let close: (() => void) | undefined
    const timer = setTimeout(() => {
      close = openChannel(`person:${userId}`, (channel) =>
        channel.on('broadcast', { event: 'access' }, refreshUser).subscribe((state) => {
          // Whatever was changed before this window listened.
          if (state === 'SUBSCRIBED') void refreshUser()
        }),
      )
    }, CONNECT_DELAY_MS)
    return () => {
      clearTimeout(timer)
      close?.()
    }
  }, [userId, refreshUser])

  const { storeId, storeName } = useCurrentStore()
  const { permissions, loading } = usePermissions()
  const before = useRef({ storeId, held: '' })
  const heldPermissions = permissions.toSorted().join()
  useEffect(() => {
    if (loading || !storeId) return
    const { storeId: lastId, held: last } = before.current
    before.current = { storeId, held: heldPermissions }
    if (last && lastId === storeId && last !== heldPermissions)
      toast({
        title: 'Your role was changed',
        description: `What you may do in ${storeName} is different now.`,
      })
  }, [loading, storeId, storeName, heldPermissions])
}
