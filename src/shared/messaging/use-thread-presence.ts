/*
 * Follows one conversation over a realtime channel, with a regular poll for the online state
 * beside it. Incoming broadcasts become state for the screen, while `setTyping` and `sendRead`
 * send the store's signals over the same channel. Refs hold the joined channel and what is still
 * to be sent, since changing those must not redraw anything. A change of thread tears it all down
 * and starts from `UNKNOWN`.
 */
import type { RealtimeChannel } from '@supabase/realtime-js'
import { useEffect, useRef, useState } from 'react'
import { serverNow } from '@/foundation/runtime/server-clock'
import { getCustomerPresence } from '@/services/messaging/inbox-service'
import { openChannel } from '@/services/messaging/open-channel'

const POLL_MS = 10_000
const TYPING_HOLD_MS = 4000
/**
 * Shorter than the hold: a receiver that keeps the flag for 4000 ms, as this hook does, gets the
 * next signal after about 2500 ms, before it lapses.
 */
const TYPING_GAP_MS = 2500

const UNKNOWN = { customerTyping: false, customerOnline: false, customerReadAt: null as string | null }

export type ThreadPresence = ReturnType<typeof useThreadPresence>

/** Whether the open conversation's customer is online, typing or has read, and the store's own signals. */
export function useThreadPresence({
  threadId,
  selfId,
  storeId,
}: {
  threadId: string | null
  selfId?: string
  storeId: string
}) {
  const [state, setState] = useState(UNKNOWN)
  // The thread's id is kept with its channel so that `sendRead` can tell whether the channel
  // belongs to the thread it was asked about.
  const joinedThread = useRef<{ threadId: string; channel: RealtimeChannel } | null>(null)
  const unsentRead = useRef<string | null>(null)
  const typingSentAt = useRef(0)

  useEffect(() => {
    if (!threadId) return
    // Guards against a poll that answers after the thread was left, which would otherwise write
    // one customer's state into the next conversation.
    let isStopped = false
    let typingTimer: ReturnType<typeof setTimeout> | undefined
    const change = (changes: Partial<typeof UNKNOWN>) =>
      !isStopped && setState((now) => ({ ...now, ...changes }))
    const setOnline = (online: unknown) => typeof online === 'boolean' && change({ customerOnline: online })
    // A failed poll changes nothing, so the last known online state stays until a later answer or
    // broadcast.
    const poll = () =>
      getCustomerPresence(storeId, threadId).then(
        (answer) => setOnline(answer?.customerOnline),
        () => null,
      )
    void poll()
    const interval = setInterval(poll, POLL_MS)

    const close = openChannel(`thread:${threadId}`, (channel) =>
      channel
        .on(
          'broadcast',
          { event: 'online' },
          ({ payload }) => payload?.role === 'customer' && setOnline(payload.online),
        )
        .on('broadcast', { event: 'typing' }, ({ payload }) => {
          if (payload?.role === 'store' && payload.pid === selfId) return
          // A payload without `is_typing` counts as typing; only an explicit false ends it early.
          change({ customerTyping: payload?.is_typing !== false })
          clearTimeout(typingTimer)
          // Each signal restarts the hold, so the flag also clears when the final "stopped" never
          // arrives.
          typingTimer = setTimeout(() => change({ customerTyping: false }), TYPING_HOLD_MS)
        })
        .on('broadcast', { event: 'read' }, ({ payload }) => {
          if (payload?.role === 'customer' && typeof payload.at === 'string')
            change({ customerReadAt: payload.at })
        })
        .subscribe((status) => {
          if (isStopped) return
          // Any status but SUBSCRIBED clears the ref, which makes `setTyping` silent and lets
          // `sendRead` wait while the channel is down.
          joinedThread.current = status === 'SUBSCRIBED' ? { threadId, channel } : null
          if (!joinedThread.current || unsentRead.current !== threadId) return
          // Cleared before sending, so that a later rejoin doesn't repeat the signal.
          unsentRead.current = null
          signal(channel, selfId, 'read', { at: new Date(serverNow()).toISOString() })
        }),
    )
    return () => {
      isStopped = true
      clearInterval(interval)
      clearTimeout(typingTimer)
      close()
      joinedThread.current = null
      typingSentAt.current = 0
      setState(UNKNOWN)
    }
  }, [threadId, selfId, storeId])

  function setTyping(isTyping: boolean) {
    // Only starts are throttled. A stop goes out at once and resets the time to 0, so the next
    // start is sent without waiting.
    if (!joinedThread.current || (isTyping && Date.now() - typingSentAt.current < TYPING_GAP_MS)) return
    typingSentAt.current = isTyping ? Date.now() : 0
    signal(joinedThread.current.channel, selfId, 'typing', { is_typing: isTyping })
  }

  /** A thread is usually read before its channel has been joined; the signal then waits for that. */
  function sendRead(readId: string) {
    if (joinedThread.current?.threadId === readId)
      signal(joinedThread.current.channel, selfId, 'read', { at: new Date(serverNow()).toISOString() })
    else unsentRead.current = readId
  }

  return { ...state, setTyping, sendRead }
}

/**
 * `pid` comes back with the broadcast and lets a receiver recognise its own signal.
 */
function signal(channel: RealtimeChannel, pid: string | undefined, event: string, fields: object): void {
  void channel.send({ type: 'broadcast', event, payload: { pid, role: 'store', ...fields } })
}
