import type { IncomingMessage, Server } from 'node:http'
import type { Duplex } from 'node:stream'
import { setImmediate } from 'node:timers/promises'
import { type WebSocket, WebSocketServer } from 'ws'
import type { Backend } from '../backend.ts'
import { bearerOf } from '../caller.ts'
import { logFailure } from '../log.ts'
import { expired } from './channel.ts'
import { Channels } from './channels.ts'
import { forwardNotifications } from './forward-notifications.ts'
import { readMessage } from './frames.ts'
import { receiveBroadcast, receiveText } from './receive.ts'

const PATH = '/realtime/v1/websocket'
/** Clients say little at a time, and each message goes to every listener of its channel. */
const MAX_MESSAGE_BYTES = 64 * 1024
/** Per socket. */
const MAX_BACKLOG = 1000
const PING_SECONDS = 30

/**
 * Hands each message of a socket to `handle`, one after the other. Nothing more is read meanwhile: a flood waits at its
 * sender, not in our memory.
 */
function receiveInOrder(socket: WebSocket, handle: (data: Buffer, isBinary: boolean) => Promise<void>): void {
  let lastHandled = Promise.resolve()
  let backlog = 0
  socket.on('message', (data: Buffer, isBinary) => {
    // These came in one piece with the first.
    if (++backlog > MAX_BACKLOG) return socket.terminate()
    socket.pause()
    lastHandled = lastHandled
      .then(async () => {
        // The embedded database responds without leaving the event loop's turn, so a burst would starve other requests.
        await setImmediate()
        await handle(data, isBinary)
      })
      .catch((error) => {
        logFailure('live channel', error)
        socket.close(1011)
      })
      .then(() => {
        if (--backlog === 0) socket.resume()
      })
  })
}

/** Closes sockets that no longer answer. The returned function stops that. */
function dropDeadSockets(gate: WebSocketServer): () => void {
  const alive = new WeakSet<WebSocket>()
  gate.on('connection', (socket: WebSocket) => {
    alive.add(socket)
    socket.on('pong', () => alive.add(socket))
  })
  const timer = setInterval(() => {
    for (const socket of gate.clients) {
      if (!alive.has(socket)) socket.terminate()
      alive.delete(socket)
      socket.ping()
    }
  }, PING_SECONDS * 1000).unref()
  return () => clearInterval(timer)
}

/** Opens sockets for requests with a valid key. The returned function stops that. */
function acceptUpgrades(server: Server, backend: Backend, gate: WebSocketServer): () => void {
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
  return () => server.off('upgrade', upgrade)
}

/** Adds the realtime endpoint to a running server. The returned function closes it. */
export function attachRealtime(server: Server, backend: Backend): () => Promise<void> {
  const channels = new Channels()
  const forwarding = forwardNotifications(backend, channels)
  const gate = new WebSocketServer({ noServer: true, maxPayload: MAX_MESSAGE_BYTES })

  gate.on('connection', (socket: WebSocket, _request: IncomingMessage, key: string) => {
    channels.bySocket.set(socket, new Map())
    socket.on('error', () => socket.terminate())
    socket.on('close', () => channels.removeSocket(socket))
    receiveInOrder(socket, async (data, isBinary) => {
      // Whoever joins earlier would miss what happens until then.
      await forwarding
      if (isBinary) return receiveBroadcast(backend, channels, socket, data)
      const message = readMessage(data.toString())
      if (message) await receiveText(backend, channels, socket, key, message)
    })
  })
  const stopPings = dropDeadSockets(gate)
  const stopUpgrades = acceptUpgrades(server, backend, gate)
  const endExpired = setInterval(
    () => channels.endWhere(({ caller }) => expired(caller), 'The session has expired'),
    1000,
  ).unref()

  return async () => {
    stopUpgrades()
    clearInterval(endExpired)
    stopPings()
    for (const socket of channels.bySocket.keys()) socket.terminate()
    gate.close()
    const stopForwarding = await forwarding
    await stopForwarding()
  }
}
