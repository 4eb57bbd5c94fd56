import { answers, type Client, connect, drop } from './connections.ts'

const LOOK_EVERY_MS = 5000
const RETRY_MS = 1000

type Listener = (payload: string) => void

/** Listens for NOTIFY on a connection of its own, and on a new one as soon as that has closed or fallen silent. */
export class Notifications {
  private readonly listeners = new Map<string, Set<Listener>>()
  /** Called once it listens again: what was notified meanwhile is lost. */
  private readonly gaps = new Set<() => void>()
  private client: Client | undefined
  private timer: NodeJS.Timeout | undefined
  private isClosed = false

  constructor(private readonly url: string) {}

  async listen(channel: string, listener: Listener, onGap?: () => void): Promise<() => Promise<void>> {
    const existingListeners = this.listeners.get(channel)
    if (existingListeners) existingListeners.add(listener)
    else this.listeners.set(channel, new Set([listener]))
    this.client ??= this.open()
    if (!existingListeners) await this.client`listen ${this.client(channel)}`
    if (onGap) this.gaps.add(onGap)
    return async () => {
      if (onGap) this.gaps.delete(onGap)
      this.listeners.get(channel)?.delete(listener)
    }
  }

  private open(): Client {
    const client = connect(this.url, {
      onnotify: (channel, payload) => {
        for (const listener of this.listeners.get(channel) ?? []) listener(payload)
      },
      onclose: () => {
        if (client === this.client) this.reopenIn(0)
      },
    })
    this.timer = setTimeout(() => this.look(client), LOOK_EVERY_MS).unref()
    return client
  }

  private async look(client: Client): Promise<void> {
    const isAlive = await answers(client)
    if (client !== this.client || this.isClosed) return
    if (isAlive) this.timer = setTimeout(() => this.look(client), LOOK_EVERY_MS).unref()
    else this.reopenIn(0)
  }

  private reopenIn(ms: number): void {
    clearTimeout(this.timer)
    if (this.client) drop(this.client)
    this.client = undefined
    if (!this.isClosed) this.timer = setTimeout(() => this.reopen(), ms).unref()
  }

  private async reopen(): Promise<void> {
    const client = this.open()
    this.client = client
    try {
      for (const channel of this.listeners.keys()) await client`listen ${client(channel)}`
      for (const onGap of this.gaps) onGap()
    } catch {
      if (client === this.client) this.reopenIn(RETRY_MS)
    }
  }

  close(): void {
    this.isClosed = true
    clearTimeout(this.timer)
    if (this.client) drop(this.client)
  }
}
