import { randomUUID } from 'node:crypto'
import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Backend } from '../backend.ts'
import { bearerOf, Unauthorized } from '../caller.ts'
import { asCaller, type Caller } from '../database/database.ts'
import { type Fields, isRecord } from '../json.ts'
import { logFailure } from '../log.ts'
import { type Change, deliver } from './changes.ts'
import { type Channel, expired, send, type Wanted } from './channel.ts'
import { readFilter } from './filters.ts'
import { type Broadcast, broadcastFrame, type Message, readBroadcast, readMessage } from './frames.ts'
import { Presence } from './presence.ts'

const PATH = '/realtime/v1/websocket'
const MAX_MESSAGE_BYTES = 1024 * 1024
/** Per socket. */
const MAX_CHANNELS = 100
const MAX_BACKLOG = 1000
/** Per channel: every row change is compared with each of them. */
const MAX_SUBSCRIPTIONS = 50
const PING_SECONDS = 30
/** What NOTIFY carries at most. */
export const MAX_NOTIFY_BYTES = 7900
/** Changes that come in a burst are read together. */
const GATHER_MS = 10

const fields = (value: unknown): Fields => (isRecord(value) ? value : {})

/** What was said at one process, for the others. */
interface Relayed extends Pick<Broadcast, 'event' | 'encoding' | 'topic'> {
  from: string
  /** In base64. */
  payload: string
}

class JoinRefused extends Error {}

/** Whether a caller belongs to a topic; null where the topic belongs to nobody. */
export async function mayJoin(backend: Backend, caller: Caller, topic: string): Promise<boolean | null> {
  const [answer] = await asCaller(backend.database, caller, null, (inside) =>
    inside.query<{ may: boolean | null }>('select app.may_join($1) as may', [topic]),
  )
  return answer?.may ?? null
}

/** Adds the realtime endpoint to a running server. The returned function closes it. */
export function attachRealtime(server: Server, backend: Backend): () => Promise<void> {
  const { database, settings } = backend
  const self = randomUUID()
  const topics = new Map<string, Set<Channel>>()
  const sockets = new Map<WebSocket, Map<string, Channel>>()
  const members = (topic: string): Iterable<Channel> => topics.get(topic) ?? []
  const presence = new Presence(members)
  const gate = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES })

  // == row changes and messages from the rest of the backend ==

  let waiting: Change[] = []
  let delivering = Promise.resolve()
  const listening = Promise.all([
    database.listen(
      'realtime',
      (payload) => {
        if (!waiting.length) setTimeout(deliverWaiting, GATHER_MS)
        waiting.push(JSON.parse(payload) as Change)
      },
      () => {
        // What changed meanwhile was not announced: whoever joins anew looks for it.
        for (const channels of sockets.values())
          for (const channel of [...channels.values()]) end(channel, 'The database was out of reach')
      },
    ),
    database.listen('realtime_broadcast', (text) => {
      const { topic, event, payload } = JSON.parse(text) as { topic: string; event: string; payload: unknown }
      broadcast(topic, event, 1, Buffer.from(JSON.stringify(payload ?? {})))
    }),
    database.listen('realtime_relay', (text) => {
      const { from, topic, event, encoding, payload } = JSON.parse(text) as Relayed
      if (from !== self) broadcast(topic, event, encoding, Buffer.from(payload, 'base64'))
    }),
    database.listen('session_ended', (sessionId) => {
      for (const channels of sockets.values()) {
        for (const channel of channels.values())
          if (channel.caller.sessionId === sessionId) end(channel, 'The session has ended')
      }
    }),
    database.listen('access_changed', (userId) => {
      void endForbidden(userId).catch((error) => logFailure('live channel', error))
    }),
  ])

  /** Ends the channels that a person no longer belongs to. */
  async function endForbidden(userId: string): Promise<void> {
    for (const channels of [...sockets.values()]) {
      for (const channel of [...channels.values()]) {
        if (channel.caller.userId !== userId) continue
        if ((await mayJoin(backend, channel.caller, channel.topic)) === false)
          end(channel, 'You no longer belong to this channel')
      }
    }
  }

  function deliverWaiting(): void {
    const changes = waiting
    waiting = []
    const channels = [...topics.values()].flatMap((channels) => [...channels])
    delivering = delivering
      .then(() => deliver(database, changes, channels))
      .catch((error) => logFailure('row changes', error))
  }

  /** Passes on what a client says to those whose sockets are at other processes. Clients say little at a time. */
  async function relay(topic: string, { event, encoding, payload }: Broadcast): Promise<void> {
    const said: Relayed = {
      from: self,
      topic,
      event,
      encoding,
      payload: Buffer.from(payload).toString('base64'),
    }
    const text = JSON.stringify(said)
    if (Buffer.byteLength(text) > MAX_NOTIFY_BYTES) return
    await database.query(`select pg_notify('realtime_relay', $1)`, [text])
  }

  function broadcast(
    topic: string,
    event: string,
    encoding: number,
    payload: Uint8Array,
    from?: Channel,
  ): void {
    const frame = broadcastFrame({ topic: `realtime:${topic}`, event, encoding, payload })
    for (const channel of members(topic)) {
      if ((channel !== from || channel.receivesOwn) && !expired(channel.caller)) channel.socket.send(frame)
    }
  }

  // == joining and leaving ==

  function leave(channel: Channel): void {
    sockets.get(channel.socket)?.delete(channel.topic)
    const left = topics.get(channel.topic)
    left?.delete(channel)
    if (!left?.size) topics.delete(channel.topic)
    presence.set(channel, null)
  }

  async function admit(token: unknown, topic: string, closed: boolean): Promise<Caller> {
    const caller = await bearerOf(typeof token === 'string' ? token : '', backend)
    const may = await mayJoin(backend, caller, topic)
    if (may === false || (closed && may === null)) throw new JoinRefused('You do not belong to this channel')
    return caller
  }

  async function announced(): Promise<string[]> {
    const rows = await database.query<{ name: string }>(
      `select c.relname as name from pg_trigger t join pg_class c on c.oid = t.tgrelid where t.tgfoid = 'app.announce'::regproc`,
    )
    return rows.map((row) => row.name)
  }

  async function wantedChanges(asked: unknown): Promise<Wanted[]> {
    if (!Array.isArray(asked) || !asked.length) return []
    if (asked.length > MAX_SUBSCRIPTIONS) throw new JoinRefused('Too many subscriptions in one channel')
    const tables = await announced()
    return asked.map(fields).map(({ event, schema, table, filter }) => {
      const every = table === undefined || table === null || table === '*'
      if ((schema !== 'public' && schema !== '*') || !(every || tables.includes(String(table))))
        throw new JoinRefused(`Changes of ${schema}.${table} are not announced`)
      const read = typeof filter === 'string' && filter ? readFilter(filter) : null
      if (filter && !read) throw new JoinRefused(`The filter ${filter} is not understood`)
      return { id: randomUUID(), event: String(event), table: every ? null : String(table), filter: read }
    })
  }

  async function join(
    socket: WebSocket,
    joinRef: string | null,
    topic: string,
    payload: Fields,
    key: string,
  ) {
    const config = fields(payload.config)
    const [said, seen] = [fields(config.broadcast), fields(config.presence)]
    const caller = await admit(payload.access_token ?? key, topic, config.private === true)
    const changes = await wantedChanges(config.postgres_changes)
    await listening
    const mine = sockets.get(socket)
    if (!mine) return null
    const before = mine.get(topic)
    if (before) leave(before)
    if (mine.size >= MAX_CHANNELS) throw new JoinRefused('Too many channels')
    const channel: Channel = {
      socket,
      topic,
      joinRef,
      caller,
      receivesOwn: said.self === true,
      acknowledged: said.ack === true,
      presenceKey: typeof seen.key === 'string' && seen.key ? seen.key : randomUUID(),
      seesPresence: seen.enabled === true,
      changes,
    }
    mine.set(topic, channel)
    topics.set(topic, (topics.get(topic) ?? new Set()).add(channel))
    return channel
  }

  // == messages from clients ==

  async function receiveText(socket: WebSocket, key: string, message: Message): Promise<void> {
    const [joinRef, ref, address, event, content] = message
    const answer = (status: 'ok' | 'error', response: unknown = {}) =>
      socket.send(JSON.stringify([joinRef, ref, address, 'phx_reply', { status, response }]))
    if (address === 'phoenix') return answer('ok')
    const topic = address.replace(/^realtime:/, '')
    const payload = fields(content)

    if (event === 'phx_join') {
      const channel = await join(socket, joinRef, topic, payload, key).catch((error) => {
        if (!(error instanceof JoinRefused || error instanceof Unauthorized)) throw error
        answer('error', { reason: error.message })
        return null
      })
      if (!channel) return
      const asked = fields(payload.config).postgres_changes
      const named = Array.isArray(asked) ? asked : []
      answer('ok', {
        postgres_changes: channel.changes.map((wanted, n) => ({ ...named[n], id: wanted.id })),
      })
      if (channel.seesPresence) send(channel, 'presence_state', presence.state(topic))
      return
    }

    const channel = sockets.get(socket)?.get(topic)
    if (!channel) return answer('error', { reason: 'This channel was not joined' })
    if (event === 'phx_leave') {
      leave(channel)
      answer('ok')
      send(channel, 'phx_close', {}, joinRef)
    } else if (event === 'access_token') {
      await admit(payload.access_token, topic, false).then(
        (caller) => {
          channel.caller = caller
        },
        () => end(channel, 'The session no longer allows this channel'),
      )
    } else if (event === 'presence') {
      presence.set(channel, payload.event === 'track' ? fields(payload.payload) : null)
      answer('ok')
    }
  }

  async function receiveBroadcast(socket: WebSocket, frame: Uint8Array): Promise<void> {
    const said = readBroadcast(frame)
    const channel = said && sockets.get(socket)?.get(said.topic.replace(/^realtime:/, ''))
    if (!channel || expired(channel.caller)) return
    broadcast(channel.topic, said.event, said.encoding, said.payload, channel)
    if (settings.databaseUrl)
      await relay(channel.topic, said).catch((error) => logFailure('broadcast to other processes', error))
    if (channel.acknowledged) send(channel, 'phx_reply', { status: 'ok', response: {} }, said.ref)
  }

  /** The client rejoins automatically, with its current token. */
  function end(channel: Channel, reason: string): void {
    leave(channel)
    send(channel, 'phx_error', { reason }, channel.joinRef)
  }

  // == sockets ==

  const alive = new WeakSet<WebSocket>()

  gate.on('connection', (socket: WebSocket, _request: IncomingMessage, key: string) => {
    sockets.set(socket, new Map())
    alive.add(socket)
    let handled = Promise.resolve()
    let backlog = 0
    socket.on('pong', () => alive.add(socket))
    socket.on('error', () => socket.terminate())
    socket.on('close', () => {
      const channels = [...(sockets.get(socket)?.values() ?? [])]
      sockets.delete(socket)
      channels.forEach(leave)
    })
    socket.on('message', (data: Buffer, binary) => {
      if (++backlog > MAX_BACKLOG) return socket.terminate()
      handled = handled
        .then(async () => {
          // The embedded database responds without leaving the event loop's turn, so a burst would starve other requests.
          await setImmediate()
          backlog--
          if (binary) return receiveBroadcast(socket, data)
          const message = readMessage(data.toString())
          return message ? receiveText(socket, key, message) : undefined
        })
        .catch((error) => {
          logFailure('live channel', error)
          socket.close(1011)
        })
    })
  })

  async function upgrade(request: IncomingMessage, connection: Duplex, head: Buffer): Promise<void> {
    // After the upgrade the HTTP server no longer handles this socket's errors, and an unhandled one ends the process.
    connection.on('error', () => connection.destroy())
    const refuse = (status: string) => void connection.end(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`)
    const [path, query] = (request.url ?? '').split('?')
    // The development server has a socket of its own.
    if (path !== PATH) return server.listenerCount('upgrade') > 1 ? undefined : refuse('404 Not Found')
    const key = new URLSearchParams(query).get('apikey') ?? ''
    try {
      await bearerOf(key, backend)
    } catch {
      return refuse('401 Unauthorized')
    }
    gate.handleUpgrade(request, connection, head, (socket) => gate.emit('connection', socket, request, key))
  }
  server.on('upgrade', upgrade)

  const endExpired = setInterval(() => {
    for (const channels of sockets.values()) {
      for (const channel of channels.values())
        if (expired(channel.caller)) end(channel, 'The session has expired')
    }
  }, 1000)
  const dropDead = setInterval(() => {
    for (const socket of sockets.keys()) {
      if (!alive.has(socket)) socket.terminate()
      alive.delete(socket)
      socket.ping()
    }
  }, PING_SECONDS * 1000)
  endExpired.unref()
  dropDead.unref()

  return async () => {
    server.off('upgrade', upgrade)
    clearInterval(endExpired)
    clearInterval(dropDead)
    for (const socket of sockets.keys()) socket.terminate()
    gate.close()
    for (const stop of await listening) await stop()
    await delivering
  }
}
