import type { PGlite } from '@electric-sql/pglite'
import type { Database, Queries, Row } from './database.ts'
import { Engine } from './engine.ts'

type Subscription = { channel: string; onNotify: (payload: string) => void }

const queries = (on: Pick<PGlite, 'query'>): Queries => ({
  query: async <T = Row>(sql: string, values?: unknown[]) => (await on.query<T>(sql, values)).rows,
})

/** PostgreSQL inside this process, its files in a folder (none: in memory). */
export async function openEmbedded(folder?: string, configuration: string[] = []): Promise<Database> {
  const subscriptions = new Set<Subscription>()
  let running = Promise.resolve(await Engine.start(folder, configuration))
  let schemaVersion = 0

  async function restart(crashed: Engine): Promise<Engine> {
    await crashed.close()
    const next = await Engine.start(folder, configuration)
    for (const { channel, onNotify } of subscriptions) await next.listen(channel, onNotify)
    return next
  }

  /** As a server does, it starts again after a crash: what was under way fails, what was committed stays. */
  async function engine(): Promise<Engine> {
    const asked = running
    const present = await asked
    if (!present.crash) return present
    if (running === asked) running = restart(present)
    return running
  }

  return {
    query: async (sql, values) => queries(await engine()).query(sql, values),
    get schemaVersion() {
      return schemaVersion
    },
    script: async (sql) => {
      await (await engine()).exec(sql).finally(() => schemaVersion++)
    },
    transaction: async (work) => (await engine()).transaction((inside) => work(queries(inside))),
    listen: async (channel, onNotify) => {
      const subscription = { channel, onNotify }
      await (await engine()).listen(channel, onNotify)
      subscriptions.add(subscription)
      return async () => {
        subscriptions.delete(subscription)
        await (await engine()).unlisten(channel, onNotify)
      }
    },
    close: async () => (await running).close(),
  }
}
