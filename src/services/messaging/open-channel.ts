import type { RealtimeChannel } from '@supabase/realtime-js'
import { backendClient } from '@/foundation/backend/backend-client'

/** The client hands out a channel that is still closing when its topic is asked for again, so these run in turn. */
let lastStep: Promise<unknown> = Promise.resolve()
const inTurn = (step: () => Promise<unknown>) => {
  lastStep = lastStep.then(step).catch((error) => console.error('Realtime channel failed:', error))
}

/** Opens a channel for `subscribe` to set up, and returns what closes it. Its own broadcasts are not echoed. */
export function openChannel(topic: string, subscribe: (channel: RealtimeChannel) => void): () => void {
  let isClosed = false
  let remove: (() => Promise<unknown>) | undefined
  inTurn(async () => {
    const realtime = await backendClient.realtime()
    await realtime.setAuth()
    if (isClosed) return
    const channel = realtime.channel(topic, { config: { broadcast: { self: false } } })
    remove = () => realtime.removeChannel(channel)
    subscribe(channel)
  })
  return () => {
    isClosed = true
    inTurn(async () => remove?.())
  }
}
