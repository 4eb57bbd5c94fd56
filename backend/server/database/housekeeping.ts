import { logFailure } from '../log.ts'
import type { Database } from './database.ts'

const EVERY_MS = 60_000

/** The thresholds are those of a server's autovacuum. */
const TABLES_TO_VACUUM = `
select s.relid::regclass::text as name, s.n_dead_tup > 50 + 0.2 * c.reltuples as has_dead_rows
from pg_stat_user_tables s join pg_class c on c.oid = s.relid
where s.n_dead_tup > 50 + 0.2 * c.reltuples or s.n_mod_since_analyze > 50 + 0.1 * c.reltuples`

/** Runs VACUUM and ANALYZE on tables that have changed much: stale statistics give large lists slow query plans. */
export async function vacuumChangedTables(database: Database): Promise<void> {
  await database.query('select pg_stat_force_next_flush()')
  const tables = await database.query<{ name: string; has_dead_rows: boolean }>(TABLES_TO_VACUUM)
  for (const { name, has_dead_rows } of tables) {
    await database.query(`${has_dead_rows ? 'vacuum analyze' : 'analyze'} ${name}`)
    // The database holds the whole process while it works: requests get their turn between two tables.
    await new Promise(setImmediate)
  }
}

/**
 * Does for the embedded database what autovacuum and the checkpointer do on a server; its log would grow without end.
 * Returns the function that stops it.
 */
export function startHousekeeping(database: Database): () => Promise<void> {
  let round: Promise<unknown> = Promise.resolve()
  const timer = setInterval(() => {
    round = round
      .then(() => vacuumChangedTables(database))
      .then(() => database.query('checkpoint'))
      .catch((error) => logFailure('housekeeping', error))
  }, EVERY_MS)
  return async () => {
    clearInterval(timer)
    await round
  }
}
