import { setTimeout as sleep } from 'node:timers/promises'
import type postgres from 'postgres'
import { Connections, connect, DatabaseAway, isRefusal } from './connections.ts'
import type { Database, Queries, Row, Transaction } from './database.ts'
import { Notifications } from './notifications.ts'
import { Turns } from './turns.ts'

const CONNECTIONS = 10
const RESERVED = 3
/** Whoever waits for a lock leaves the place to others, who need further connections then. */
const WAITING = 20

/** The same on a PostgreSQL server. */
export async function openRemote(url: string): Promise<Database> {
  const connections = new Connections(url)
  const notifications = new Notifications(url)
  const turns = new Turns(CONNECTIONS, RESERVED, undefined, WAITING)
  let schemaVersion = 0

  const queries = (on: Pick<postgres.Sql, 'unsafe'>, asks = () => {}, isAnswered = () => {}): Queries => ({
    query: async <T = Row>(sql: string, values: unknown[] = []) => {
      asks()
      try {
        const prepare = values.length > 0
        return [...(await on.unsafe(sql, values as postgres.ParameterOrJSON<never>[], { prepare }))] as T[]
      } finally {
        isAnswered()
      }
    },
  })

  await connections.use(async () => {})
  return {
    query: (sql, values) =>
      turns.take((turn) =>
        connections.use((on) => {
          on.asks()
          return queries(on.client).query(sql, values)
        }, turn.waits),
      ),
    hasStatementTimeout: true,
    get schemaVersion() {
      return schemaVersion
    },
    // A migration takes its time, and waits for those who still use the tables.
    script: async (sql) => {
      const client = connect(url)
      try {
        await client.unsafe(sql).simple()
      } finally {
        schemaVersion++
        await client.end({ timeout: 2 })
      }
    },
    transaction: <T>(work: (inside: Transaction) => Promise<T>) =>
      turns.take(async (turn) => {
        let state: 'connecting' | 'beginning' | 'working' = 'connecting'
        const attempt = () =>
          connections.use(async (on) => {
            state = 'beginning'
            let openRequests = 0
            const asks = () => {
              openRequests++
              on.asks()
            }
            const isAnswered = () => {
              on.isAnswered()
              if (--openRequests) on.asks()
            }
            asks()
            return (await on.client.begin(async (inside) => {
              state = 'working'
              isAnswered()
              const script = async (sql: string) => {
                asks()
                await inside
                  .unsafe(sql)
                  .simple()
                  .finally(() => {
                    isAnswered()
                    schemaVersion++
                  })
              }
              return work({ ...queries(inside, asks, isAnswered), script }).finally(asks)
            })) as T
          }, turn.waits)
        return attempt().catch((error) => {
          // The connection fell silent before anything was done on it.
          if (state === 'beginning' && error instanceof DatabaseAway) return attempt()
          throw error
        })
      }),
    listen: (channel, onNotify, onGap) => notifications.listen(channel, onNotify, onGap),
    close: async () => {
      notifications.close()
      await connections.close()
    },
  }
}

/** PostgreSQL may have to recover first. */
const LONGEST_START_MS = 60_000

/**
 * Waits for a server that is still starting, as after a power cut, when nobody may be there to start the program again.
 * `onWait` gets the reason, once.
 */
export async function openOnceUp(url: string, onWait: (reason: string) => void): Promise<Database> {
  const end = performance.now() + LONGEST_START_MS
  for (let isFirst = true; ; isFirst = false) {
    try {
      return await openRemote(url)
    } catch (error) {
      if (isRefusal(Object(error).cause) || performance.now() > end) throw error
      if (isFirst) onWait(Object(error).message)
      await sleep(1000)
    }
  }
}
