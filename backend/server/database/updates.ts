import { setTimeout as sleep } from 'node:timers/promises'
import { sha256 } from '../sha256.ts'
import type { Database } from './database.ts'
import { isComplete, type Migrated, schemaScript } from './schema.ts'

const LOCK = 710_551
const CHANNEL = 'schema_updated'
const ASK_AGAIN_MS = 500

/**
 * Lets one process at a time bring a server's database to its schema, and fill it if it is new. The lock goes with its
 * connection, so it ends with the process too.
 */
export function oneAtATime<T extends Migrated>(database: Database, migrate: () => Promise<T>): Promise<T> {
  return new Promise((done, fail) => {
    database
      .transaction(async (inside) => {
        await inside.query(
          `select set_config('lock_timeout', '0', true), set_config('idle_in_transaction_session_timeout', '0', true)`,
        )
        await inside.query('select pg_advisory_xact_lock($1)', [LOCK])
        const outcome = await migrate()
        done(outcome)
        while (outcome.fresh && !(await isComplete(database))) await sleep(ASK_AGAIN_MS, null, { ref: false })
      })
      .catch(fail)
  })
}

/**
 * Several processes may share a server's database. One whose schema is no longer the database's makes way: `end` is
 * called, which finishes the requests under way. Call it once this process serves requests itself.
 */
export async function makeWayForNewer(
  database: Database,
  end: () => void,
  hash = sha256(schemaScript()),
): Promise<void> {
  const look = async () => {
    const [installed] = await database.query<{ hash: string }>(
      'select schema_hash as hash from app.installation',
    )
    if (installed && installed.hash !== hash) end()
  }
  const lookAgain = () => void look().catch(() => {})
  await database.listen(CHANNEL, lookAgain, lookAgain)
  await database.query(`select pg_notify('${CHANNEL}', '')`)
}
