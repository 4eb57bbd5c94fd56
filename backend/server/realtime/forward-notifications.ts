import type { Backend } from '../backend.ts'
import { logFailure } from '../log.ts'
import { type Change, deliver } from './changes.ts'
import type { Channels } from './channels.ts'
import type { Broadcast } from './frames.ts'
import { mayJoin } from './join.ts'

/** What NOTIFY carries at most. */
export const MAX_NOTIFY_BYTES = 7900
/** Changes that come in a burst are read together. */
const GATHER_MS = 10

/** A client's broadcast on its way to the other processes. */
interface RelayedBroadcast extends Pick<Broadcast, 'event' | 'encoding' | 'topic'> {
  /** The process that it comes from. */
  from: string
  /** In base64. */
  payload: string
}

/** Passes a client's broadcast to those whose sockets are at other processes. Clients say little at a time. */
export async function relay(
  { database }: Backend,
  { processId }: Channels,
  { topic, event, encoding, payload }: Broadcast,
): Promise<void> {
  const message: RelayedBroadcast = {
    from: processId,
    topic,
    event,
    encoding,
    payload: Buffer.from(payload).toString('base64'),
  }
  const text = JSON.stringify(message)
  if (Buffer.byteLength(text) > MAX_NOTIFY_BYTES) return
  await database.query(`select pg_notify('realtime_relay', $1)`, [text])
}

/** Ends the channels that a person no longer belongs to. */
async function endForbidden(backend: Backend, channels: Channels, userId: string): Promise<void> {
  for (const socketChannels of [...channels.bySocket.values()]) {
    for (const channel of [...socketChannels.values()]) {
      if (channel.caller.userId !== userId) continue
      if ((await mayJoin(backend, channel.caller, channel.topic)) === false)
        channels.end(channel, 'You no longer belong to this channel')
    }
  }
}

/** Collects row changes for a moment, then hands them to the channels, one batch after the other. */
function changeQueue({ database }: Backend, channels: Channels) {
  let waitingChanges: Change[] = []
  let delivery = Promise.resolve()
  const deliverPending = () => {
    const changes = waitingChanges
    waitingChanges = []
    const listeners = channels.all()
    delivery = delivery
      .then(() => deliver(database, changes, listeners))
      .catch((error) => logFailure('row changes', error))
  }
  return {
    add(change: Change): void {
      if (!waitingChanges.length) setTimeout(deliverPending, GATHER_MS)
      waitingChanges.push(change)
    },
    delivered: () => delivery,
  }
}

/** Passes what the database announces to the channels. The returned function stops that. */
export async function forwardNotifications(
  backend: Backend,
  channels: Channels,
): Promise<() => Promise<void>> {
  const { database } = backend
  const changes = changeQueue(backend, channels)
  const stops = await Promise.all([
    database.listen(
      'realtime',
      (text) => changes.add(JSON.parse(text) as Change),
      // What changed meanwhile was not announced: whoever joins anew looks for it.
      () => channels.endWhere(() => true, 'The database was out of reach'),
    ),
    database.listen('realtime_broadcast', (text) => {
      const { topic, event, payload } = JSON.parse(text) as { topic: string; event: string; payload: unknown }
      channels.broadcast({ topic, event, encoding: 1, payload: Buffer.from(JSON.stringify(payload ?? {})) })
    }),
    database.listen('realtime_relay', (text) => {
      const { from, payload, ...message } = JSON.parse(text) as RelayedBroadcast
      if (from !== channels.processId)
        channels.broadcast({ ...message, payload: Buffer.from(payload, 'base64') })
    }),
    database.listen('session_ended', (sessionId) =>
      channels.endWhere(({ caller }) => caller.sessionId === sessionId, 'The session has ended'),
    ),
    database.listen('access_changed', (userId) => {
      void endForbidden(backend, channels, userId).catch((error) => logFailure('live channel', error))
    }),
  ])
  return async () => {
    for (const stop of stops) await stop()
    await changes.delivered()
  }
}
