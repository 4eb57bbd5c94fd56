import postgres from 'postgres'
import type { Database, Queries, Row } from './database.ts'
import { Turns } from './turns.ts'

const CONNECTIONS = 10
const RESERVED = 3

const asText = (oids: number[], parse: (text: string) => unknown) => ({
  to: oids[0] ?? 0,
  from: oids,
  serialize: (value: unknown) => String(value),
  parse,
})

/** The same on a PostgreSQL server. */
export async function openRemote(url: string): Promise<Database> {
  const server = postgres(url, {
    max: CONNECTIONS,
    onnotice: () => {},
    connection: { TimeZone: 'UTC' },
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
  })
  const queries = (on: Pick<postgres.Sql, 'unsafe'>): Queries => ({
    query: async <T = Row>(sql: string, values: unknown[] = []) =>
      [
        ...(await on.unsafe(sql, values as postgres.ParameterOrJSON<never>[], {
          prepare: values.length > 0,
        })),
      ] as T[],
  })
  await server`select 1`
  const turns = new Turns(CONNECTIONS, RESERVED)
  let schemaVersion = 0
  return {
    query: (sql, values) => turns.take(() => queries(server).query(sql, values)),
    hasStatementTimeout: true,
    get schemaVersion() {
      return schemaVersion
    },
    script: async (sql) => {
      await server
        .unsafe(sql)
        .simple()
        .finally(() => schemaVersion++)
    },
    transaction: <T>(work: (inside: Queries) => Promise<T>) =>
      turns.take(async () => (await server.begin((inside) => work(queries(inside)))) as T),
    listen: async (channel, onNotify, onGap) => {
      let listened = false
      const onListen = () => {
        if (listened) onGap?.()
        listened = true
      }
      return (await server.listen(channel, onNotify, onListen)).unlisten
    },
    close: () => server.end({ timeout: 5 }),
  }
}
