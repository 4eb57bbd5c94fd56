import { asCaller, type Caller, type Database } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { logFailure } from '../log.ts'

const MINUTE_MS = 60_000
const SYNC_EVERY_MS = 5000
const REMEMBERED_CALLERS = 10_000

type VerbClass = 'read' | 'write'

interface Count {
  /** Minutes since the epoch. */
  minute: number
  store: string
  verb: VerbClass
  requests: number
}

interface Synced {
  mode: 'off' | 'log' | 'enforce'
  writeLimit: number
  now: number
  writes: Record<string, number>
}

class OverLimit extends HttpError {
  constructor(retryAfter: number) {
    const message = 'This store has made too many changes this minute. Please try again in a moment.'
    super('rate_limited', message, 429, retryAfter)
  }
}

/**
 * Counts requests by store and minute in memory, so that a request costs no statement of its own. Every few
 * seconds the counts go to the database, which responds with the settings and what other processes have counted.
 */
class RequestCounter {
  private settings: Pick<Synced, 'mode' | 'writeLimit'> = { mode: 'off', writeLimit: 0 }
  /** The database's clock less ours: all processes begin a minute together. */
  private clockOffset = 0
  private syncedAt = Number.NEGATIVE_INFINITY
  private syncing: Promise<void> | null = null
  private minute = 0
  private readonly writes = new Map<string, number>()
  private readonly unsaved = new Map<string, Count>()
  private readonly storeOfCaller = new Map<string, string | null>()

  constructor(private readonly database: Database) {}

  /**
   * Counts a request of a store's staff, and throws `OverLimit` for a write that is to be refused. The steps of a sale
   * never are: an integration that runs away must not close the till.
   */
  async admit(caller: Caller, storeContext: string | null, verb: VerbClass, isSale = false): Promise<void> {
    if (!caller.userId) return
    if (performance.now() - this.syncedAt > SYNC_EVERY_MS) await this.sync()
    if (this.settings.mode === 'off') return
    const store = await this.storeOf(caller, storeContext)
    if (store) this.count(store, verb, isSale)
  }

  /** The same for a request that an API key has tied to its store. */
  async admitStore(store: string, verb: VerbClass): Promise<void> {
    if (performance.now() - this.syncedAt > SYNC_EVERY_MS) await this.sync()
    if (this.settings.mode !== 'off') this.count(store, verb)
  }

  private count(store: string, verb: VerbClass, isSale = false): void {
    const now = this.tick()
    this.add({ minute: this.minute, store, verb, requests: 1 })
    if (verb === 'read') return
    const writes = (this.writes.get(store) ?? 0) + 1
    this.writes.set(store, writes)
    if (this.settings.mode === 'enforce' && writes > this.settings.writeLimit && !isSale)
      throw new OverLimit(Math.ceil((MINUTE_MS - (now % MINUTE_MS)) / 1000))
  }

  /** Never rejects: counting must not fail the request that it counts. */
  sync(): Promise<void> {
    this.syncing ??= this.exchange().finally(() => {
      this.syncedAt = performance.now()
      this.syncing = null
    })
    return this.syncing
  }

  private async exchange(): Promise<void> {
    const counts = [...this.unsaved.values()]
    this.unsaved.clear()
    try {
      const [row] = await this.database.query<{ synced: Synced }>(
        'select app.add_request_counts($1::text::jsonb) as synced',
        [JSON.stringify(counts)],
      )
      if (!row) return
      const { now, writes, ...settings } = row.synced
      this.settings = settings
      this.clockOffset = now - Date.now()
      this.tick()
      if (this.minute !== Math.floor(now / MINUTE_MS)) return
      for (const [store, total] of Object.entries(writes))
        this.writes.set(store, Math.max(total, this.writes.get(store) ?? 0))
    } catch (error) {
      for (const count of counts) this.add(count)
      logFailure('request counter', error)
    }
  }

  /** Returns the time, and starts afresh when a new minute has begun. */
  private tick(): number {
    const now = Date.now() + this.clockOffset
    const minute = Math.floor(now / MINUTE_MS)
    if (minute !== this.minute) {
      this.minute = minute
      this.writes.clear()
      this.storeOfCaller.clear()
    }
    return now
  }

  private add(count: Count): void {
    const key = `${count.minute} ${count.store} ${count.verb}`
    this.unsaved.set(key, { ...count, requests: count.requests + (this.unsaved.get(key)?.requests ?? 0) })
  }

  private async storeOf(caller: Caller, storeContext: string | null): Promise<string | null> {
    const key = `${caller.userId} ${caller.sessionId} ${storeContext?.slice(0, 40)}`
    const cachedStoreId = this.storeOfCaller.get(key)
    if (cachedStoreId !== undefined) return cachedStoreId
    const [row] = await asCaller(this.database, caller, storeContext, (inside) =>
      inside.query<{ store: string | null }>('select app.metered_store() as store'),
    )
    const store = row?.store ?? null
    if (this.storeOfCaller.size >= REMEMBERED_CALLERS) this.storeOfCaller.clear()
    this.storeOfCaller.set(key, store)
    return store
  }
}

const counters = new WeakMap<Database, RequestCounter>()

export function requestCounterOf(database: Database): RequestCounter {
  const counter = counters.get(database) ?? new RequestCounter(database)
  counters.set(database, counter)
  return counter
}
