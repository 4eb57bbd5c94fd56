import { randomUUID } from 'node:crypto'
import type { WebSocket } from 'ws'
import { type Channel, deliverTo, expired, send } from './channel.ts'
import { type Broadcast, broadcastFrame } from './frames.ts'

/** The channels of this process, by socket and by topic. */
export class Channels {
  /** Tells this process from others on the same database. */
  readonly processId = randomUUID()
  readonly bySocket = new Map<WebSocket, Map<string, Channel>>()
  private readonly byTopic = new Map<string, Set<Channel>>()

  all(): Channel[] {
    return [...this.byTopic.values()].flatMap((channels) => [...channels])
  }

  add(channel: Channel): void {
    const { socket, topic } = channel
    this.bySocket.get(socket)?.set(topic, channel)
    this.byTopic.set(topic, (this.byTopic.get(topic) ?? new Set()).add(channel))
  }

  remove(channel: Channel): void {
    this.bySocket.get(channel.socket)?.delete(channel.topic)
    const topicChannels = this.byTopic.get(channel.topic)
    topicChannels?.delete(channel)
    if (!topicChannels?.size) this.byTopic.delete(channel.topic)
  }

  /** The client rejoins automatically, with its current token. */
  end(channel: Channel, reason: string): void {
    this.remove(channel)
    send(channel, 'phx_error', { reason }, channel.joinRef)
  }

  endWhere(isOver: (channel: Channel) => boolean, reason: string): void {
    for (const channel of this.all()) if (isOver(channel)) this.end(channel, reason)
  }

  removeSocket(socket: WebSocket): void {
    const channels = [...(this.bySocket.get(socket)?.values() ?? [])]
    this.bySocket.delete(socket)
    for (const channel of channels) this.remove(channel)
  }

  /** Passes a message to all in its topic, to the sender's own channel only if that asked for it. */
  broadcast(message: Pick<Broadcast, 'topic' | 'event' | 'encoding' | 'payload'>, sender?: Channel): void {
    const frame = broadcastFrame({ ...message, topic: `realtime:${message.topic}` })
    for (const channel of this.byTopic.get(message.topic) ?? []) {
      if ((channel !== sender || channel.receivesOwn) && !expired(channel.caller))
        deliverTo(channel.socket, frame)
    }
  }
}
