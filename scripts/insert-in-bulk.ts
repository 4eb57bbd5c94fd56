import type { Database } from '../backend/server/database/database.ts'

/** What each module of `scripts/bench/large-store` is given. */
export interface LargeStore {
  database: Database
  storeId: string
}

/** Makes such a module of statements that refer to the store as $1. They run without triggers and foreign key checks. */
export const insertInBulk =
  (statements: string[]) =>
  ({ database, storeId }: LargeStore): Promise<void> =>
    database.transaction(async (inside) => {
      // Checking each reference takes longer than storing the row.
      await inside.query(`select set_config('session_replication_role', 'replica', true)`)
      for (const sql of statements) await inside.query(sql, sql.includes('$1') ? [storeId] : [])
    })
