/*
 * Returns a function that reloads a single thread and writes it to two caches: the thread's own
 * and the list under the current filters. The inbox's counts are invalidated as well, even if the
 * read then fails.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import {
  getInboxThread,
  inboxQuery,
  inboxStatsQuery,
  inboxThreadQuery,
} from '@/services/messaging/inbox-service'
import { placeThread, type ThreadFilters } from '@/services/messaging/thread-summary'

/** Reads one thread again and puts it into the list, which spares reloading every conversation. Never rejects. */
export function useThreadRefresh(storeId: string, filters: ThreadFilters) {
  const queryClient = useQueryClient()
  // Holds the newest read of each thread. If A starts, then B for the same id, and A answers last,
  // A no longer matches the map and its older data is dropped.
  const latest = useRef(new Map<string, Promise<unknown>>())

  return async (id: string): Promise<void> => {
    void queryClient.invalidateQueries(inboxStatsQuery(storeId))
    const read = getInboxThread(storeId, id).catch(() => null)
    latest.current.set(id, read)
    const thread = await read
    if (!thread || latest.current.get(id) !== read) return
    queryClient.setQueryData(inboxThreadQuery(storeId, id).queryKey, thread)
    queryClient.setQueryData(
      inboxQuery(storeId, filters).queryKey,
      (list) => list && placeThread(list, thread, filters),
    )
  }
}
