import { setImmediate, setTimeout as sleep } from 'node:timers/promises'
import postgres from 'postgres'

const CONNECT_SECONDS = 5
/** A connection that has been idle for longer is asked for a sign of life before its next use. */
const FRESH_MS = 200
const SIGN_OF_LIFE_MS = 400
const LONGEST_LIFE_MS = 30 * 60_000
const MOST_KEPT = 10
const LOOK_EVERY_MS = 100
/** Once the server has done what it was asked, its answer takes no longer than this. */
const LONGEST_ANSWER_MS = 400
/** How long a server may be out of reach before what it was asked counts as lost. */
const LONGEST_ABSENCE_MS = 4000
/** Locks are held for milliseconds; whoever waits this long is better off trying again. */
const LOCK_TIMEOUT_MS = 4000
/** What a vanished process has locked is free again after this time. */
const IDLE_TRANSACTION_TIMEOUT_MS = 10_000

const asText = (oids: number[], parse: (text: string) => unknown) => ({
  to: oids[0] ?? 0,
  from: oids,
  serialize: (value: unknown) => (value instanceof Date ? value.toISOString() : String(value)),
  parse,
})

/** A client of a single connection, which it never replaces. */
export function connect(url: string, options: postgres.Options<Record<string, never>> = {}) {
  return postgres(url, {
    max: 1,
    max_lifetime: null,
    connect_timeout: CONNECT_SECONDS,
    backoff: () => 0.2,
    onnotice: () => {},
    types: {
      number: asText([20, 1700], Number),
      date: asText([1082, 1114], (text) => text),
      instant: asText([1184], (text) => new Date(text).toISOString()),
      // As on the embedded database, a string is JSON text already; the driver would encode it again.
      json: {
        ...asText([114, 3802], JSON.parse),
        serialize: (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value)),
      },
    },
    ...options,
    // As on the embedded database, where fields that a request leaves out are null.
    transform: { undefined: null, ...options.transform },
    // Compiling a query takes a hundred times as long as running one of ours.
    connection: {
      TimeZone: 'UTC',
      DateStyle: 'ISO',
      default_transaction_isolation: 'read committed',
      jit: 'off',
      ...options.connection,
    },
  })
}

export type Client = ReturnType<typeof connect>

/** Closes a client at once, without waiting for a server that may be gone. */
export const drop = (client: Client) => void client.end({ timeout: 0 }).catch(() => {})

/** What the server answers to a quick question; null if it doesn't. */
async function answerOf<T>(question: Promise<T>): Promise<T | null> {
  // If this process was busy meanwhile, the answer may lie unread until the event loop's next turn.
  const tooLate = sleep(SIGN_OF_LIFE_MS, null, { ref: false }).then(() => setImmediate(null))
  return Promise.race([question, tooLate]).catch(() => null)
}

/** Whether the server answers now. */
export const answers = async (client: Client): Promise<boolean> => (await answerOf(client`select 1`)) !== null

/** The codes of the driver and of a server that stops, is full or has ended a session that was idle. */
const AWAY = /^(CONNECT|57P0|25P03$|53300$)/

/** Whether the server is there and takes no further connection, for whatever reason; those that are open go on. */
export const isRefusal = (error: unknown) =>
  error instanceof postgres.PostgresError && !error.code.startsWith('57P0')

/** In place of an error that only says how the connection was lost. */
export class DatabaseAway extends Error {
  /** connection_failure */
  readonly code = '08006'
}

const away = (cause: unknown) => new DatabaseAway(String(Object(cause).message), { cause })

/** One connection in use or kept for the next. */
class Connection {
  readonly client: Client
  readonly opened = performance.now()
  process = 0
  isOpen = true
  /** Since when the server owes an answer; 0 if it owes none. */
  owesSince = 0
  lastHeard = performance.now()
  /** Since when the server is known to work on nothing for this connection, though it owes an answer. */
  silentSince = 0
  /** Told whether the connection waits for a lock. */
  onWait: (waits: boolean) => void = () => {}

  constructor(url: string) {
    this.client = connect(url, {
      connection: {
        lock_timeout: LOCK_TIMEOUT_MS,
        idle_in_transaction_session_timeout: IDLE_TRANSACTION_TIMEOUT_MS,
      },
      onclose: () => {
        this.isOpen = false
      },
      // A large answer may lie unread for long after the server has sent it: each row is a sign of life.
      transform: {
        row: (row: unknown) => {
          this.silentSince = 0
          return row
        },
      },
    })
  }

  asks(): void {
    this.owesSince ||= performance.now()
  }

  isAnswered(): void {
    this.owesSince = 0
    this.silentSince = 0
    this.lastHeard = performance.now()
  }

  close(): void {
    this.isOpen = false
    drop(this.client)
  }
}

/**
 * The connections to a PostgreSQL server. A network that fails may leave them open and silent: they are replaced then,
 * where the driver would wait for as long as TCP does.
 */
export class Connections {
  private readonly free: Connection[] = []
  private readonly used = new Set<Connection>()
  /** Those for whom the server has no further connection: each goes on when one is given back. */
  private readonly waiting: (() => void)[] = []
  private readonly timer = setInterval(() => this.lookAfterLate(), LOOK_EVERY_MS).unref()
  private isLooking = false
  private isClosed = false

  constructor(private readonly url: string) {}

  async use<T>(work: (on: Connection) => Promise<T>, onWait: Connection['onWait'] = () => {}): Promise<T> {
    const connection = await this.take()
    connection.onWait = onWait
    try {
      return await work(connection)
    } catch (error) {
      throw AWAY.test(Object(error).code) ? away(error) : error
    } finally {
      connection.isAnswered()
      this.keep(connection)
    }
  }

  private async take(): Promise<Connection> {
    for (;;) {
      try {
        return await this.takeNow()
      } catch (error) {
        if (!isRefusal(Object(error).cause) || !(this.used.size + this.free.length)) {
          this.waiting.shift()?.()
          throw error
        }
      }
      if (!this.free.length) await new Promise<void>((goOn) => this.waiting.push(goOn))
    }
  }

  private async takeNow(): Promise<Connection> {
    if (this.isClosed) throw away(new Error('The database is closed'))
    for (let connection = this.free.pop(); connection; connection = this.free.pop()) {
      if (!connection.isOpen) continue
      this.used.add(connection)
      if (performance.now() - connection.lastHeard < FRESH_MS || (await answers(connection.client)))
        return connection
      connection.close()
      this.keep(connection)
      // The others have most likely fallen silent with it, and finding that out takes its time with each.
      for (const other of this.free.splice(0)) other.close()
    }
    const connection = new Connection(this.url)
    try {
      const [row] = await connection.client<{ pid: number }[]>`select pg_backend_pid() as pid`
      connection.process = row?.pid ?? 0
    } catch (error) {
      connection.close()
      throw away(error)
    }
    this.used.add(connection)
    return connection
  }

  /** Takes a connection back, and lets the next one who waits for it go on. */
  private keep(connection: Connection): void {
    this.used.delete(connection)
    const next = this.waiting.shift()
    next?.()
    if (!connection.isOpen) return
    // One that others wait for might have no successor.
    const isOld = !next && performance.now() - connection.opened > LONGEST_LIFE_MS
    if (this.isClosed || isOld || this.free.length >= MOST_KEPT) connection.close()
    else this.free.push(connection)
  }

  /** Asks the server what it does for those that have waited long: working, waiting for a lock, or nothing any more. */
  private async lookAfterLate(): Promise<void> {
    const since = performance.now() - LOOK_EVERY_MS
    const lateConnections = [...this.used].filter(({ owesSince }) => owesSince && owesSince < since)
    if (!lateConnections.length || this.isLooking) return
    this.isLooking = true
    const states = await this.statesOf(lateConnections.map((one) => one.process)).catch((error) =>
      isRefusal(Object(error).cause) ? undefined : null,
    )
    this.isLooking = false
    if (states === undefined) return
    const patience = states ? LONGEST_ANSWER_MS : LONGEST_ABSENCE_MS
    for (const connection of lateConnections) {
      if (!connection.owesSince || !this.used.has(connection)) continue
      const waits = states?.get(connection.process)
      connection.onWait(waits === true)
      if (waits !== undefined) connection.silentSince = 0
      else connection.silentSince ||= performance.now()
      if (!connection.silentSince || performance.now() - connection.silentSince < patience) continue
      connection.close()
      for (const other of this.free.splice(0)) other.close()
    }
  }

  /** By process, whether it waits for a lock. Those that do nothing are left out. */
  private async statesOf(processes: number[]): Promise<Map<number, boolean> | null> {
    const observer = await this.takeNow()
    const rows = observer.client<{ pid: number; waits: boolean }[]>`
      select pid, wait_event_type is not distinct from 'Lock' as waits
      from pg_stat_activity where pid = any (${processes}) and state not like 'idle%'`
    const states = await answerOf(rows)
    observer.isAnswered()
    if (!states) observer.close()
    this.keep(observer)
    return states && new Map(states.map(({ pid, waits }) => [pid, waits]))
  }

  async close(): Promise<void> {
    this.isClosed = true
    clearInterval(this.timer)
    const all = [...this.free, ...this.used].filter((one) => one.isOpen)
    await Promise.all(all.map(({ client }) => client.end({ timeout: 2 })))
  }
}
