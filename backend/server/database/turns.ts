import { setImmediate } from 'node:timers/promises'
import { currentSender, type Sender } from './sender.ts'

/** What a sender has used is half forgotten after this time. */
const HALF_LIFE_MS = 5000
const HEAVY_MS = 100
const HEAVY_AT_ONCE = 3
/** Whoever takes longer turns than this lets the others go first, but no longer than `LONGEST_WAIT_MS` for one turn. */
const LONG_MS = 50
const LONGEST_WAIT_MS = 500
/**
 * So does whoever has used this much lately: many short turns hold up a sale as one long turn does. They also leave the
 * last connections to others; a busy till uses less.
 */
const MUCH_MS = 1000
/** Requests lie unread, and responses unsent, while the embedded database works. */
const WORK_BETWEEN_PAUSES_MS = 50
/**
 * Each turn of the event loop accepts one connection, and its request and body are read in later ones: a pause lasts
 * until so many turns have brought nothing new.
 */
const QUIET_TURNS = 10
const MAX_TURNS = 500
/** A turn that takes in or sends megabytes may last long itself. */
const LONGEST_PAUSE_MS = 200
/** Packing a response takes other threads and several turns of the event loop. */
const LONGEST_RESPONSE_MS = 20
const REMEMBERED = 1000

interface Turn {
  /** Told whether it waits for somebody else's lock: it takes no place then, and its sender uses nothing. */
  waits: (isWaiting: boolean) => void
}

/** What one sender uses of the database. */
class Share {
  readonly waiting: (() => void)[] = []
  running = 0
  waitsSince = 0
  private ms = 0
  private at = performance.now()
  /** Its longest turn, a fifth of which is forgotten with each further one. Nobody knows yet what a newcomer asks for. */
  private longest = LONG_MS * 1.2

  constructor(private readonly weight: number) {}

  add(ms: number): number {
    const now = performance.now()
    this.ms = this.ms * 2 ** ((this.at - now) / HALF_LIFE_MS) + ms
    this.at = now
    return this.ms
  }

  end(ms: number): void {
    this.add(ms * this.weight)
    this.longest = Math.max(ms, this.longest * 0.8)
    this.running--
  }

  isLong = () => this.longest > LONG_MS || this.add(0) > MUCH_MS
  isHeavy = (limit = HEAVY_MS) => this.running >= HEAVY_AT_ONCE || this.add(0) > limit

  /** Negative where this sender comes before the other. */
  compare = (other: Share) =>
    Number(this.isLong()) - Number(other.isLong()) ||
    this.running - other.running ||
    this.add(0) - other.add(0)
}

/** Shares the database's connections among senders: short turns go first, then whoever has used it least. */
export class Turns {
  private readonly shares = new Map<string, Share>()
  private readonly queue = new Set<Share>()
  private running = 0
  private waitingForLocks = 0
  private last: Share | undefined
  private unpaused = 0
  private pausing = false
  private requestCount = 0
  private longEnded = 0
  /** When the last turn of each request ended whose response may still be on its way out. */
  private readonly answering = new Map<Sender, number>()

  constructor(
    private readonly connections: number,
    /** How many of them heavy users leave to the others. */
    private readonly reserved: number,
    /** What a turn costs is measured by this clock, in milliseconds. */
    private readonly clock = () => performance.now(),
    /** How many turns that wait for a lock may leave their place to others. */
    private readonly mostWaiting = 0,
  ) {}

  async take<T>(work: (turn: Turn) => Promise<T>): Promise<T> {
    this.requestCount++
    const sender = currentSender()
    this.answering.delete(sender)
    const share = this.shareOf(sender)
    await new Promise<void>((start) => {
      if (!share.waiting.length) share.waitsSince = performance.now()
      share.waiting.push(start)
      this.queue.add(share)
      this.startNext()
    })
    let began = this.clock()
    let waitsSince: number | undefined
    const waits = (isWaiting: boolean) => {
      if (isWaiting === (waitsSince !== undefined)) return
      if (isWaiting && this.waitingForLocks >= this.mostWaiting) return
      const change = isWaiting ? 1 : -1
      this.waitingForLocks += change
      this.running -= change
      share.running -= change
      if (waitsSince !== undefined) began += this.clock() - waitsSince
      waitsSince = isWaiting ? this.clock() : undefined
      if (isWaiting) this.startNext()
    }
    try {
      return await work({ waits })
    } finally {
      waits(false)
      const took = this.clock() - began
      const wasLong = share.isLong()
      share.end(took)
      if (wasLong || share.isLong()) this.longEnded = performance.now()
      this.running--
      this.unpaused += took
      this.last = share
      if (sender.isAnswered && this.unanswered() < REMEMBERED) this.answering.set(sender, performance.now())
      this.startNext()
    }
  }

  private shareOf({ name, weight = 1 }: Sender): Share {
    const existing = this.shares.get(name)
    if (existing) return existing
    if (this.shares.size >= REMEMBERED)
      for (const [key, old] of this.shares) if (!old.running && !old.waiting.length) this.shares.delete(key)
    const share = new Share(weight)
    this.shares.set(name, share)
    return share
  }

  /** Whether somebody who has used less may be about to ask, or waits for the response to what has just ended. */
  private needsPause(next: Share): boolean {
    if (this.unpaused > WORK_BETWEEN_PAUSES_MS) return true
    return this.last !== undefined && this.last !== next && next.compare(this.last) > 0
  }

  /** How many responses may still be on their way out. */
  private unanswered(): number {
    const limit = performance.now() - LONGEST_RESPONSE_MS
    for (const [sender, ended] of this.answering)
      if (ended < limit || sender.isAnswered?.()) this.answering.delete(sender)
    return this.answering.size
  }

  private async pause(): Promise<void> {
    if (this.pausing) return
    this.pausing = true
    const began = performance.now()
    const lasted = () => performance.now() - began
    while (this.unanswered() && lasted() < LONGEST_RESPONSE_MS) await setImmediate()
    for (
      let turn = 0, quiet = 0;
      turn < MAX_TURNS && quiet < QUIET_TURNS && lasted() < LONGEST_PAUSE_MS;
      turn++
    ) {
      const { requestCount } = this
      await setImmediate()
      quiet = requestCount === this.requestCount ? quiet + 1 : 0
    }
    this.pausing = false
    this.unpaused = 0
    this.last = undefined
    this.startNext()
  }

  private next(): Share | undefined {
    const isCrowded = this.running >= this.connections - this.reserved
    const sortedQueue = [...this.queue].filter((share) => !isCrowded || !share.isHeavy(MUCH_MS))
    if (sortedQueue.length < 2) return sortedQueue[0]
    sortedQueue.sort((a, b) => a.compare(b))
    const limit = performance.now() - LONGEST_WAIT_MS
    const overdue =
      this.longEnded < limit && sortedQueue.find((one) => one.isLong() && one.waitsSince < limit)
    return overdue || sortedQueue[0]
  }

  private startNext(): void {
    if (this.running >= this.connections) return
    const next = this.next()
    if (!next) return
    if ((next.isHeavy() || next.isLong()) && this.needsPause(next)) {
      void this.pause()
      return
    }
    const start = next.waiting.shift()
    next.waitsSince = performance.now()
    if (!next.waiting.length) this.queue.delete(next)
    next.running++
    this.running++
    start?.()
    this.startNext()
  }
}
