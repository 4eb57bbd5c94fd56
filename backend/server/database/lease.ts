import { randomUUID } from 'node:crypto'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Database } from './database.ts'

/** Others wait as long for a process that has crashed. */
const LEASE_SECONDS = 30
const RENEW_MS = 10_000
const ASK_AGAIN_MS = 100

const runsByDatabase = new WeakMap<Database, Map<string, Promise<unknown>>>()

async function withLease<T>(database: Database, name: string, work: () => Promise<T>): Promise<T> {
  const holder = randomUUID()
  const take = () =>
    database.query(
      `insert into app.leases as held (name, holder, ends_at) values ($1, $2, now() + make_interval(secs => $3))
       on conflict (name) do update set holder = excluded.holder, ends_at = excluded.ends_at
       where held.ends_at < now() or held.holder = excluded.holder
       returning name`,
      [name, holder, LEASE_SECONDS],
    )
  while (!(await take()).length) await sleep(ASK_AGAIN_MS)
  const renewal = setInterval(() => void take().catch(() => {}), RENEW_MS)
  try {
    return await work()
  } finally {
    clearInterval(renewal)
    // Where that fails, it lapses by itself.
    await database
      .query('delete from app.leases where name = $1 and holder = $2', [name, holder])
      .catch(() => {})
  }
}

/**
 * Does what only one process may do at a time, and what no transaction may wait for. Callers in this process share one
 * run. Another process waits, so the work begins by looking whether it has been done meanwhile.
 */
export function inTurn<T>(database: Database, name: string, work: () => Promise<T>): Promise<T> {
  const ownRuns = runsByDatabase.get(database) ?? new Map<string, Promise<unknown>>()
  runsByDatabase.set(database, ownRuns)
  const run = ownRuns.get(name) ?? withLease(database, name, work).finally(() => ownRuns.delete(name))
  ownRuns.set(name, run)
  return run as Promise<T>
}
