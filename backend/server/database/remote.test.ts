/*
 * Tries the remote database against a real PostgreSQL server, over connections that can be cut.
 * Before each test a new test database is opened twice: directly as `opened`, and through a proxy
 * as `database`. Tests cut or close the proxy to break the second way, and use the first, or a
 * connection to SERVER, for what must go on working. The hooks share these variables with the
 * tests, so a test that replaces the proxy has to assign it for the cleanup to close the right
 * one.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../../testing/database.ts'
import { openSilentProxy } from '../../testing/silent-proxy.ts'
import type { Database } from './database.ts'
import { openOnceUp, openRemote } from './remote.ts'
import { asSender } from './sender.ts'

const SERVER = process.env.TEST_DATABASE_URL ?? ''
const onServer = test.runIf(SERVER)

let opened: TestDatabase
let proxy: Awaited<ReturnType<typeof openSilentProxy>>
let database: Database
beforeEach(async () => {
  if (!SERVER) return
  opened = await openTestDatabase('none')
  const [named] = await opened.database.query<{ name: string }>('select current_database() as name')
  proxy = await openSilentProxy(SERVER, named?.name ?? '')
  database = await openRemote(proxy.url)
  await database.script(
    'create table stock (id integer primary key, n integer); insert into stock values (1, 9)',
  )
})
afterEach(async () => {
  if (!SERVER) return
  await database.close()
  proxy.close()
  await opened.close()
})

/**
 * Needs the row's lock, so it waits while lockRow holds it. From the initial 9, the first
 * successful call returns 8. The default is read at each call and so is the current test's
 * database.
 */
const take = (on = database) => on.query('update stock set n = n - 1 where id = 1 returning n')

async function timed(work: Promise<unknown>): Promise<number> {
  const began = performance.now()
  await work
  return performance.now() - began
}

/** Keeps the row locked until the returned function is called. */
async function lockRow(on: Database): Promise<() => Promise<unknown>> {
  let release = () => {}
  const released = new Promise<void>((done) => {
    release = done
  })
  let isLocked = () => {}
  const locked = new Promise<void>((done) => {
    isLocked = done
  })
  // The transaction stays open, and the row locked, until `released` resolves.
  const ended = on.transaction(async (inside) => {
    await inside.query('select from stock where id = 1 for update')
    isLocked()
    await released
  })
  // Where the connection is cut, nobody may be waiting for `ended`, and its failure would count as
  // an unhandled rejection. Whoever calls the returned function still gets the error.
  ended.catch(() => {})
  await locked
  return () => {
    release()
    return ended
  }
}

onServer('connections that fall silent are replaced, and what waits on them fails', async () => {
  const notes: string[] = []
  await database.listen('notes', (note) => notes.push(note))
  await Promise.all(Array.from({ length: 5 }, () => database.query('select pg_sleep(0.05)')))
  // The catch is attached at once, since the query fails while the test is still sleeping. 08006
  // is PostgreSQL's code for a failed connection.
  const underWay = database.query('select pg_sleep(0.5)').catch((error) => error.code)
  await sleep(100)
  proxy.cut()
  await sleep(250)
  expect(await timed(take())).toBeLessThan(2500)
  expect(await underWay).toBe('08006')
  await expect
    .poll(
      async () => {
        // Sent again at each poll: a notification that goes out while nobody listens is lost.
        await database.query(`select pg_notify('notes', 'heard')`)
        return notes
      },
      { timeout: 15_000 },
    )
    .toContain('heard')
})

onServer('while the server takes no further connections, the open ones serve everybody', async () => {
  // PostgreSQL doesn't let a session close the database that it is connected to, so this one goes
  // to SERVER's own.
  const maintenance = await openRemote(SERVER)
  const [named] = await database.query<{ name: string }>('select current_database() as name')
  const allow = (isAllowed: boolean) =>
    maintenance.query(`alter database ${named?.name} with allow_connections ${isAllowed}`)
  // Opens connections before the server stops taking new ones.
  await Promise.all([take(), take()])
  await allow(false)
  // Requests 0, 10 and 20 are slow, the other 27 are quick, and together they outnumber the ten
  // ordinary places.
  const answers = await Promise.all(
    Array.from({ length: 30 }, (_, at) => (at % 10 ? take() : database.query('select pg_sleep(0.3)'))),
  )
  expect(answers).toHaveLength(30)
  // Longer than a server that is out of reach is given.
  await database.query('select pg_sleep(5)')
  await allow(true)
  await maintenance.close()
})

onServer('closing waits for no answer', async () => {
  const underWay = database.query('select pg_sleep(60)').catch((error) => error.code)
  await sleep(100)
  proxy.cut()
  // The query would take a minute, so closing can't have waited for it. The hook closes the same
  // database again afterwards, which must not fail either.
  expect(await timed(database.close())).toBeLessThan(4000)
  expect(await underWay).toBe('08006')
})

onServer('whoever waits for a lock is told to try again, and holds up nobody else', async () => {
  const unlock = await lockRow(opened.database)
  // More than the ten ordinary places, so `other` gets through in time only if waiting for a lock
  // doesn't occupy them.
  const tills = Array.from({ length: 15 }, (_, till) =>
    asSender({ name: `till ${till}`, limitMs: 30_000 }, () => take()),
  )
  // Collected before anything else is awaited, so that no early rejection goes unhandled.
  const answers = Promise.allSettled(tills)
  await sleep(50)
  const other = asSender({ name: 'other', limitMs: 30_000 }, () => database.query('select 1'))
  expect(await timed(other)).toBeLessThan(2500)
  for (const answer of await answers)
    expect(answer).toMatchObject({ status: 'rejected', reason: { code: '55P03' } })
  await unlock()
  // None of the rejected updates took effect: 9 has become 8 just once.
  expect(await take()).toEqual([{ n: 8 }])
})

onServer(
  'what a vanished process has locked is free again soon',
  async () => {
    const vanished = await openRemote(proxy.url)
    // The function that would release the row is dropped on purpose: only the server can free it,
    // by ending the transaction.
    await lockRow(vanished)
    proxy.cut()
    // Goes past the cut proxy. An attempt that fails counts as null and is repeated.
    await expect.poll(() => take(opened.database).catch(() => null), { timeout: 20_000 }).toEqual([{ n: 8 }])
    await vanished.close()
  },
  30_000,
)

onServer('a large answer is read to its end, however busy this process is', async () => {
  const load = setInterval(() => {
    // Blocks the event loop for 60 ms at a time, so that data arrives while nothing can read it.
    const until = performance.now() + 60
    while (performance.now() < until);
  }, 5)
  try {
    for (let turn = 0; turn < 3; turn++) {
      const rows = await database.query(`select n, repeat('x', 200) from generate_series(1, 40000) n`)
      expect(rows).toHaveLength(40_000)
    }
  } finally {
    clearInterval(load)
  }
})

onServer(
  'a start waits for a server that comes up after it, but not for one that turns it away',
  async () => {
    // The second proxy must take the same port, as openOnceUp keeps trying the old address.
    const { port, pathname } = new URL(proxy.url)
    proxy.close()
    const waits: string[] = []
    const opening = openOnceUp(proxy.url, (reason) => waits.push(reason))
    await expect.poll(() => waits, { timeout: 15_000 }).toEqual([expect.stringContaining('ECONNREFUSED')])
    proxy = await openSilentProxy(SERVER, pathname.slice(1), Number(port))
    const late = await opening
    expect(await late.query('select n from stock')).toEqual([{ n: 9 }])
    await late.close()

    await expect(openOnceUp(`${proxy.url}-unknown`, (reason) => waits.push(reason))).rejects.toThrow(
      'unknown',
    )
    // Still the one reason from before: the unknown database was refused at once, without a wait.
    expect(waits).toHaveLength(1)
  },
)
