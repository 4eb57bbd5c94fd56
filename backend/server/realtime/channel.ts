import type { WebSocket } from 'ws'
import type { Caller } from '../database/database.ts'
import type { Filter } from './filters.ts'
import type { Message } from './frames.ts'

/** One of the row changes that a channel asked for. */
export interface ChangeSubscription {
  id: string
  event: string
  table: string | null
  filter: Filter | null
}

/** One socket's membership of one topic. */
export interface Channel {
  socket: WebSocket
  topic: string
  joinRef: string | null
  caller: Caller
  receivesOwn: boolean
  acknowledged: boolean
  changes: ChangeSubscription[]
}

const MOST_UNREAD_BYTES = 4 * 1024 * 1024

/** What a listener doesn't read waits in memory, so one that has stopped reading is cut off; it comes back by itself. */
export function deliverTo(socket: WebSocket, data: string | Uint8Array): void {
  if (socket.bufferedAmount > MOST_UNREAD_BYTES) socket.terminate()
  else socket.send(data)
}

export const send = (channel: Channel, event: string, payload: unknown, ref: string | null = null) => {
  const message: Message = [channel.joinRef, ref, `realtime:${channel.topic}`, event, payload]
  deliverTo(channel.socket, JSON.stringify(message))
}

export function expired(caller: Caller): boolean {
  const ends = caller.claims.exp
  return typeof ends === 'number' && ends * 1000 <= Date.now()
}
