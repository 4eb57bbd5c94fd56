import { randomUUID } from 'node:crypto'
import { type Channel, send } from './channel.ts'

type Meta = Record<string, unknown> & { phx_ref: string }
type People = Record<string, { metas: Meta[] }>

/** Who is present in each topic, broadcast to its subscribers. */
export class Presence {
  private readonly topics = new Map<string, Map<Channel, Meta>>()

  constructor(private readonly listeners: (topic: string) => Iterable<Channel>) {}

  state(topic: string): People {
    // Clients choose the keys, and may choose the name of something that every object has.
    const people: People = Object.create(null)
    for (const [channel, meta] of this.topics.get(topic) ?? []) {
      const person = people[channel.presenceKey] ?? { metas: [] }
      people[channel.presenceKey] = person
      person.metas.push(meta)
    }
    return people
  }

  /** Sets a channel's presence state, or removes it when there is none. */
  set(channel: Channel, details: Record<string, unknown> | null): void {
    const { topic, presenceKey: key } = channel
    const present = this.topics.get(topic) ?? new Map<Channel, Meta>()
    if (!details && !present.has(channel)) return
    const before = this.state(topic)[key]
    if (details) present.set(channel, { ...details, phx_ref: randomUUID() })
    else present.delete(channel)
    if (present.size) this.topics.set(topic, present)
    else this.topics.delete(topic)
    const after = this.state(topic)[key]

    // Clients lose track of an entry once another of the same key joins it: so all of them go, then all come again.
    for (const listener of this.listeners(topic)) {
      if (!listener.seesPresence) continue
      if (before) send(listener, 'presence_diff', { joins: {}, leaves: { [key]: before } })
      if (after) send(listener, 'presence_diff', { joins: { [key]: after }, leaves: {} })
    }
  }
}
