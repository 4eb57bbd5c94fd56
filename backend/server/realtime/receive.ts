/*
 * Answers what arrives on a realtime socket: text messages that join, leave or re-authorise a
 * channel, and binary frames that broadcast into one. A join has to come first, because leaving,
 * renewing a token and broadcasting look their channel up in `channels.bySocket`, by socket and
 * then by topic without its `realtime:` prefix. Text messages get their answers through `reply`,
 * while frames that can't be passed on are dropped in silence.
 */
import type { WebSocket } from 'ws'
import type { Backend } from '../backend.ts'
import { Unauthorized } from '../caller.ts'
import type { Fields } from '../json.ts'
import { logFailure } from '../log.ts'
import { type Channel, deliverTo, expired, send } from './channel.ts'
import type { Channels } from './channels.ts'
import { MAX_NOTIFY_BYTES, relay } from './forward-notifications.ts'
import { type Message, readBroadcast } from './frames.ts'
import { admit, fields, JoinRefused, join } from './join.ts'

const SHUT_OUT = 'The session no longer allows this channel'

type Reply = (status: 'ok' | 'error', response?: unknown) => void

/** The client takes each subscription's id from the place that it asked for it in. */
function confirmJoin(channel: Channel, payload: Fields, reply: Reply): void {
  const requested = fields(payload.config).postgres_changes
  // Anything but an array counts as no subscriptions; spreading a missing entry adds nothing, so a
  // change still goes out with its id.
  const subscriptions = Array.isArray(requested) ? requested : []
  reply('ok', { postgres_changes: channel.changes.map(({ id }, n) => ({ ...subscriptions[n], id })) })
}

/** Handles a text message of a client; `key` is the token that its socket was opened with. */
export async function receiveText(
  backend: Backend,
  channels: Channels,
  socket: WebSocket,
  key: string,
  [joinRef, ref, address, event, content]: Message,
): Promise<void> {
  // Repeats the references and the uncut address of the message, by which the client matches the
  // answer to its request.
  const reply: Reply = (status, response = {}) =>
    deliverTo(socket, JSON.stringify([joinRef, ref, address, 'phx_reply', { status, response }]))
  // Phoenix clients send heartbeats to this address, so it is answered without a joined channel.
  if (address === 'phoenix') return reply('ok')
  const topic = address.replace(/^realtime:/, '')
  const payload = fields(content)

  if (event === 'phx_join') {
    const channel = await join(backend, channels, { socket, topic, joinRef }, payload, key).catch((error) => {
      // Refusals become an answer; other errors reject the promise of `receiveText`.
      if (!(error instanceof JoinRefused || error instanceof Unauthorized)) throw error
      reply('error', { reason: error.message })
      return null
    })
    if (!channel) return
    confirmJoin(channel, payload, reply)
    // Whoever was shut out while they joined had no channel yet that could be ended.
    await admit(backend, payload.access_token ?? key, topic, false).catch(() =>
      channels.end(channel, SHUT_OUT),
    )
    return
  }

  const channel = channels.bySocket.get(socket)?.get(topic)
  if (!channel) return reply('error', { reason: 'This channel was not joined' })
  if (event === 'phx_leave') {
    channels.remove(channel)
    reply('ok')
    send(channel, 'phx_close', {}, joinRef)
  } else if (event === 'access_token') {
    // Unlike at the join, `key` doesn't stand in for a missing token here. The old caller stays in
    // force until the new token is admitted.
    await admit(backend, payload.access_token, topic, false).then(
      (caller) => {
        channel.caller = caller
      },
      () => channels.end(channel, SHUT_OUT),
    )
  }
}

export async function receiveBroadcast(
  backend: Backend,
  channels: Channels,
  socket: WebSocket,
  frame: Uint8Array,
): Promise<void> {
  // Other processes wouldn't get a longer one, and each goes to every listener of its channel.
  if (frame.byteLength > MAX_NOTIFY_BYTES) return
  const broadcast = readBroadcast(frame)
  const channel = broadcast && channels.bySocket.get(socket)?.get(broadcast.topic.replace(/^realtime:/, ''))
  if (!channel || expired(channel.caller)) return
  // The frame's topic may still carry the prefix that was cut for the lookup, so the channel's own
  // topic replaces it.
  const message = { ...broadcast, topic: channel.topic }
  channels.broadcast(message, channel)
  // A failed relay is logged and not thrown, so the sender still gets the acknowledgement below.
  if (backend.settings.databaseUrl)
    await relay(backend, channels, message).catch((error) =>
      logFailure('broadcast to other processes', error),
    )
  if (channel.acknowledged) send(channel, 'phx_reply', { status: 'ok', response: {} }, broadcast.ref)
}
