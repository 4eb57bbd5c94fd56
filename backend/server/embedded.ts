/*
 * Opens PGlite and wraps it as a `Database`, so that callers get plain rows and values that
 * survive JSON.
 */
import { PGlite, types } from '@electric-sql/pglite'
import type { Database, Queries, Row } from './database.ts'

/**
 * `Number` is exact for whole numbers up to 2 ** 53 - 1; larger ones are rounded.
 */
const parsers = {
  [types.INT8]: Number,
  [types.NUMERIC]: Number,
  [types.DATE]: (text: string) => text,
  [types.TIMESTAMP]: (text: string) => text,
  // In UTC and to the millisecond; finer digits are lost.
  [types.TIMESTAMPTZ]: (text: string) => new Date(text).toISOString(),
}

/** PostgreSQL inside this process, its files in a folder (none: in memory). */
export async function openEmbedded(folder?: string, configuration: string[] = []): Promise<Database> {
  const engine = await PGlite.create({ dataDir: folder, parsers, postgresqlconf: configuration })
  const queries = (on: Pick<PGlite, 'query'>): Queries => ({
    query: async <T = Row>(sql: string, values?: unknown[]) => (await on.query<T>(sql, values)).rows,
  })
  let schemaVersion = 0
  return {
    ...queries(engine),
    get schemaVersion() {
      return schemaVersion
    },
    script: async (sql) => {
      // Counts a failed script too, so a new number does not mean success.
      await engine.exec(sql).finally(() => schemaVersion++)
    },
    // The work must query through `inside`: the engine's own queries wait until the transaction
    // ends.
    transaction: (work) => engine.transaction((inside) => work(queries(inside as unknown as PGlite))),
    listen: (channel, hear) => engine.listen(channel, hear),
    close: () => engine.close(),
  }
}
