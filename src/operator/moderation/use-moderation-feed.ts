import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useState } from 'react'
import { moderationMessagesQuery, subscribeModerationFeed, THREADS_KEY } from './moderation-service'

const BURST_MS = 1000

/** Keeps the threads and the open conversation current, and says whether it is connected. */
export function useModerationFeed(): boolean {
  const queryClient = useQueryClient()
  const [isLive, setIsLive] = useState(false)
  useEffect(() => {
    let reload: ReturnType<typeof setTimeout> | undefined
    const stop = subscribeModerationFeed(
      (threadId) => {
        void queryClient.invalidateQueries(moderationMessagesQuery(threadId))
        // A busy marketplace costs one reload a second, not one a message.
        reload ??= setTimeout(() => {
          reload = undefined
          void queryClient.invalidateQueries({ queryKey: THREADS_KEY })
        }, BURST_MS)
      },
      (status) => {
        setIsLive(status === 'SUBSCRIBED')
        // What was written while the connection was down is not delivered.
        if (status === 'SUBSCRIBED')
          void queryClient.invalidateQueries({ queryKey: ['operator', 'moderation'] })
      },
    )
    return () => {
      clearTimeout(reload)
      stop()
    }
  }, [queryClient])
  return isLive
}
