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
  presenceKey: string
  seesPresence: boolean
  changes: ChangeSubscription[]
}

export const send = (channel: Channel, event: string, payload: unknown, ref: string | null = null) => {
  const message: Message = [channel.joinRef, ref, `realtime:${channel.topic}`, event, payload]
  channel.socket.send(JSON.stringify(message))
}

export function expired(caller: Caller): boolean {
  const ends = caller.claims.exp
  return typeof ends === 'number' && ends * 1000 <= Date.now()
}
