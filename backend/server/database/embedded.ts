import type { PGlite } from '@electric-sql/pglite'
import type { Database, Queries, Row } from './database.ts'
import { Engine } from './engine.ts'
import { LastRoom } from './last-room.ts'
import { diskFull, hasRoom } from './room.ts'
import { currentSender } from './sender.ts'
import { Turns } from './turns.ts'
import { processorMs } from './watchdog.ts'

type Subscription = { channel: string; onNotify: (payload: string) => void; onGap?: () => void }

const queries = (on: Pick<PGlite, 'query'>): Queries => ({
  query: async <T = Row>(sql: string, values?: unknown[]) => (await on.query<T>(sql, values)).rows,
})

/** PostgreSQL inside this process, its files in a folder. */
export async function openEmbedded(folder: string, configuration: string[] = []): Promise<Database> {
  const subscriptions = new Set<Subscription>()
  let running = Promise.resolve(await Engine.start(folder, configuration))
  const turns = new Turns(1, 0, processorMs)
  const lastRoom = new LastRoom(folder)
  let schemaVersion = 0

  async function restart(crashed: Engine): Promise<Engine> {
    // Everybody who asks would try in vain, and a start that fails never gives its memory back.
    if (!(await hasRoom(folder))) throw diskFull()
    await crashed.close()
    const next = await Engine.start(folder, configuration)
    for (const { channel, onNotify } of subscriptions) await next.listen(channel, onNotify)
    for (const { onGap } of subscriptions) onGap?.()
    return next
  }

  /** As a server does, it starts again after a crash: what was under way fails, what was committed stays. */
  async function engine(): Promise<Engine> {
    const awaitedEngine = running
    const present = await awaitedEngine
    if (!present.crash) return present
    if (running === awaitedEngine) {
      running = restart(present)
      // Where that fails, whoever asks next tries again.
      running.catch(() => {
        running = awaitedEngine
      })
    }
    return running
  }

  /** Runs the work within the time and the room that the present sender has. */
  const withinLimits = <T>(present: Engine, work: () => Promise<T>): Promise<T> =>
    lastRoom.share(present, () => {
      present.msLeft = currentSender().limitMs
      return work().finally(() => {
        present.msLeft = Number.POSITIVE_INFINITY
      })
    })

  return {
    query: (sql, values) =>
      turns.take(async () => {
        const present = await engine()
        return withinLimits(present, () => queries(present).query(sql, values))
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
        return withinLimits(present, () =>
          present.transaction(async (inside) => {
            const script = async (sql: string) => {
              await inside.exec(sql).finally(() => schemaVersion++)
            }
            const result = await work({ ...queries(inside), script })
            // Deferred triggers would otherwise run in the commit, which nothing cancels.
            if (present.msLeft !== Number.POSITIVE_INFINITY)
              await inside.query('set constraints all immediate')
            return result
          }),
        )
      }),
    listen: async (channel, onNotify, onGap) => {
      const subscription = { channel, onNotify, onGap }
      await turns.take(async () => {
        await (await engine()).listen(channel, onNotify)
        subscriptions.add(subscription)
      })
      return () =>
        turns.take(async () => {
          const present = await engine()
          subscriptions.delete(subscription)
          await present.unlisten(channel, onNotify)
        })
    },
    close: async () => (await running).close(),
  }
}
