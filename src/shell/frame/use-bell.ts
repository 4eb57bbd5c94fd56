import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrentStore } from '@/foundation/store/use-store'
import { BELL_EVENT_KEYS, bellEventHref } from '@/services/notifications/bell-events'
import {
  type BellFeed,
  type BellNotification,
  getBellFeed,
  markBellSeen,
} from '@/services/notifications/notifications'

const POLL_MS = 60_000

/** The events whose page the person may open. */
function useOwnEvents() {
  const { loading, mayOpen } = usePermissions()
  const eventKeys = BELL_EVENT_KEYS.filter((key) => mayOpen(bellEventHref(key, null) ?? ''))
  return { loading, eventKeys }
}

/** What happened in the open store, and how much of it the person hasn't seen. */
export function useBell() {
  const { storeId } = useCurrentStore()
  const userId = useAuth().user?.id ?? null
  const queryClient = useQueryClient()
  const { loading, eventKeys } = useOwnEvents()
  const queryKey = [storeId, 'bell', userId, eventKeys]
  const { data, isLoadingError, refetch } = useQuery({
    queryKey,
    queryFn: () => getBellFeed(storeId ?? '', userId ?? '', 20, eventKeys),
    enabled: storeId !== null && userId !== null && !loading,
    refetchInterval: POLL_MS,
    staleTime: POLL_MS / 2,
    refetchOnWindowFocus: true,
  })

  /** Marks entries read, here at once and at the backend for every browser of this person. */
  async function markRead(which: (entry: BellNotification) => boolean) {
    if (!storeId || !userId) return
    // A response in flight would still say unread.
    await queryClient.cancelQueries({ queryKey })
    queryClient.setQueryData<BellFeed>(queryKey, (feed) => {
      if (!feed) return feed
      const notifications = feed.notifications.map((entry) =>
        which(entry) ? { ...entry, read: true } : entry,
      )
      return { notifications, unreadCount: notifications.filter(({ read }) => !read).length }
    })
    await markBellSeen(storeId, userId).catch(() => undefined)
  }
  return {
    notifications: data?.notifications ?? [],
    unreadCount: data?.unreadCount ?? 0,
    markRead,
    isLoadingError,
    refetch,
  }
}
