import { setImmediate } from 'node:timers/promises'
import { currentSender } from './sender.ts'

/** What a sender has used is half forgotten after this time. */
const HALF_LIFE_MS = 5000
const HEAVY_MS = 100
const HEAVY_AT_ONCE = 3
/** Requests lie unread, and responses unsent, while the embedded database works. */
const WORK_BETWEEN_PAUSES_MS = 50
/**
 * Each turn of the event loop accepts one connection, and its request and body are read in later ones: a pause lasts
 * until so many turns have brought nothing new.
 */
const QUIET_TURNS = 10
const MAX_TURNS = 500
const REMEMBERED = 1000

/** What one sender uses of the database. */
class Share {
  readonly waiting: (() => void)[] = []
  running = 0
  private ms = 0
  private at = performance.now()

  add(ms: number): number {
    const now = performance.now()
    this.ms = this.ms * 2 ** ((this.at - now) / HALF_LIFE_MS) + ms
    this.at = now
    return this.ms
  }

  isHeavy = () => this.running >= HEAVY_AT_ONCE || this.add(0) > HEAVY_MS

  /** Negative where this sender comes before the other. */
  compare = (other: Share) => this.running - other.running || this.add(0) - other.add(0)
}

/** Shares the database's connections among senders: whoever has used it least goes first. */
export class Turns {
  private readonly shares = new Map<string, Share>()
  private readonly queue = new Set<Share>()
  private running = 0
  private last: Share | undefined
  private unpaused = 0
  private pausing = false
  private asked = 0

  constructor(
    private readonly connections: number,
    /** How many of them heavy users leave to the others. */
    private readonly reserved: number,
  ) {}

  async take<T>(work: () => Promise<T>): Promise<T> {
    this.asked++
    const share = this.shareOf(currentSender().name)
    await new Promise<void>((start) => {
      share.waiting.push(start)
      this.queue.add(share)
      this.startNext()
    })
    const began = performance.now()
    try {
      return await work()
    } finally {
      const took = performance.now() - began
      share.add(took)
      share.running--
      this.running--
      this.unpaused += took
      this.last = share
      this.startNext()
    }
  }

  private shareOf(name: string): Share {
    const known = this.shares.get(name)
    if (known) return known
    if (this.shares.size >= REMEMBERED)
      for (const [key, old] of this.shares) if (!old.running && !old.waiting.length) this.shares.delete(key)
    const share = new Share()
    this.shares.set(name, share)
    return share
  }

  /** Whether somebody who has used less may be about to ask, or waits for the response to what has just ended. */
  private needsPause(next: Share): boolean {
    if (this.unpaused > WORK_BETWEEN_PAUSES_MS) return true
    return this.last !== undefined && this.last !== next && next.compare(this.last) > 0
  }

  private async pause(): Promise<void> {
    if (this.pausing) return
    this.pausing = true
    for (let turn = 0, quiet = 0; turn < MAX_TURNS && quiet < QUIET_TURNS; turn++) {
      const { asked } = this
      await setImmediate()
      quiet = asked === this.asked ? quiet + 1 : 0
    }
    this.pausing = false
    this.unpaused = 0
    this.last = undefined
    this.startNext()
  }

  private startNext(): void {
    const [next] = this.queue.size > 1 ? [...this.queue].sort((a, b) => a.compare(b)) : this.queue
    if (!next || this.running >= this.connections) return
    if (next.isHeavy()) {
      if (this.running >= this.connections - this.reserved) return
      if (this.needsPause(next)) {
        void this.pause()
        return
      }
    }
    const start = next.waiting.shift()
    if (!next.waiting.length) this.queue.delete(next)
    next.running++
    this.running++
    start?.()
    this.startNext()
  }
}
