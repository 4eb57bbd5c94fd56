import type { PGlite } from '@electric-sql/pglite'
import type { Database, Queries, Row } from './database.ts'
import { Engine } from './engine.ts'
import { currentSender } from './sender.ts'
import { Turns } from './turns.ts'

type Subscription = { channel: string; onNotify: (payload: string) => void }

const queries = (on: Pick<PGlite, 'query'>): Queries => ({
  query: async <T = Row>(sql: string, values?: unknown[]) => (await on.query<T>(sql, values)).rows,
})

/** Runs the work within the time that the present sender has; `giveUp` lifts the limit, for what has to be undone. */
async function inTime<T>(engine: Engine, work: (giveUp: () => void) => Promise<T>): Promise<T> {
  const lift = () => {
    engine.deadline = Number.POSITIVE_INFINITY
  }
  engine.deadline = performance.now() + currentSender().limitMs
  return work(lift).finally(lift)
}

/** PostgreSQL inside this process, its files in a folder. */
export async function openEmbedded(folder: string, configuration: string[] = []): Promise<Database> {
  const subscriptions = new Set<Subscription>()
  let running = Promise.resolve(await Engine.start(folder, configuration))
  const turns = new Turns(1, 0)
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
    query: (sql, values) =>
      turns.take(async () => {
        const present = await engine()
        return inTime(present, () => queries(present).query(sql, values))
      }),
    get schemaVersion() {
      return schemaVersion
    },
    script: (sql) =>
      turns.take(async () => {
        await (await engine()).exec(sql).finally(() => schemaVersion++)
      }),
    transaction: (work) =>
      turns.take(async () => {
        const present = await engine()
        return inTime(present, (giveUp) =>
          present.transaction((inside) =>
            work(queries(inside)).catch((error) => {
              giveUp()
              throw error
            }),
          ),
        )
      }),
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
