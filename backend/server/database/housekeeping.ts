import { logFailure } from '../log.ts'
import type { Database } from './database.ts'

const EVERY_MS = 60_000

/** The thresholds are those of a server's autovacuum. */
const UNTIDY = `
select s.relid::regclass::text as name, s.n_dead_tup > 50 + 0.2 * c.reltuples as littered
from pg_stat_user_tables s join pg_class c on c.oid = s.relid
where s.n_dead_tup > 50 + 0.2 * c.reltuples or s.n_mod_since_analyze > 50 + 0.1 * c.reltuples`

/** Frees the room of dead rows and counts the tables that have changed much: without counts, large lists are read in slow ways. */
export async function tidy(database: Database): Promise<void> {
  await database.query('select pg_stat_force_next_flush()')
  for (const { name, littered } of await database.query<{ name: string; littered: boolean }>(UNTIDY)) {
    await database.query(`${littered ? 'vacuum analyze' : 'analyze'} ${name}`)
    // The database holds the whole process while it works: requests get their turn between two tables.
    await new Promise(setImmediate)
  }
}

/**
 * Does for the embedded database what a server's own processes do for it; its log would grow without end otherwise.
 * The answer ends that.
 */
export function keepHouse(database: Database): () => Promise<void> {
  let round: Promise<unknown> = Promise.resolve()
  const timer = setInterval(() => {
    round = round
      .then(() => tidy(database))
      .then(() => database.query('checkpoint'))
      .catch((error) => logFailure('housekeeping', error))
  }, EVERY_MS)
  return async () => {
    clearInterval(timer)
    await round
  }
}
