/*
 * Checks on a real PostgreSQL server how several processes share one database while its schema
 * changes; without `TEST_DATABASE_URL` the tests are skipped. Each test gets a database of its own
 * and opens it several times, each connection standing for a process. An older and a newer script
 * differ in one column of `gifts`, so opening with the newer one is what sets off the update.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { openTestDatabase } from '../../testing/database.ts'
import { databaseOn } from '../../testing/prepare.ts'
import { readSettings } from '../settings.ts'
import type { Database } from './database.ts'
import { openDatabase } from './open-database.ts'
import { openRemote } from './remote.ts'
import { markComplete } from './schema.ts'
import { makeWayForNewer } from './updates.ts'

const SERVER = process.env.TEST_DATABASE_URL ?? ''
const onServer = test.runIf(SERVER)

const older = 'create schema app; create table gifts (id serial primary key, name text, note text);'

async function emptyDatabase(): Promise<string> {
  const { database, close } = await openTestDatabase('none')
  onTestFinished(close)
  const [named] = await database.query<{ name: string }>('select current_database() as name')
  return databaseOn(SERVER, named?.name ?? '')
}

async function open(url: string, script: string) {
  const opened = await openDatabase(readSettings({ DATABASE_URL: url }), () => {}, script)
  onTestFinished(() => opened.database.close())
  return opened
}

/** Sells gifts until it is told to stop, as a process of the older version does, and returns how many were confirmed. */
function sell(database: Database): () => Promise<number> {
  let isOpen = true
  const selling = (async () => {
    let confirmed = 0
    while (isOpen) {
      // It names only a column that both versions have, so it works before and after the update.
      // One that fails is not counted, and the loop goes on.
      await database.query(`insert into gifts (name) values ('Cup')`).then(
        () => confirmed++,
        () => {},
      )
    }
    return confirmed
  })()
  return () => {
    // The loop looks at this only between inserts, so the one under way is still finished and
    // counted.
    isOpen = false
    return selling
  }
}

onServer.each([
  { way: 'in place', newer: older.replace('note text', 'note text, price numeric') },
  { way: 'by copying all rows', newer: older.replace('note text', 'note jsonb') },
])('an update $way loses nothing that others write meanwhile', async ({ newer }) => {
  const url = await emptyDatabase()
  const { database } = await open(url, older)
  // The note '1' is valid JSON as well, so it can become `jsonb` in the second case.
  await database.query(`insert into gifts (name, note) select 'Pen', '1' from generate_series(1, 1000)`)
  await markComplete(database)
  const till = await openRemote(url)
  onTestFinished(() => till.close())
  const stop = sell(till)
  await sleep(200)
  const updated = await open(url, newer)
  // Sales go on for a while after the update, so that writes before, during and after it are all
  // compared.
  await sleep(200)
  const confirmed = await stop()
  // If no sale had been confirmed, the comparison of the counts would hold without proving
  // anything.
  expect(confirmed).toBeGreaterThan(10)
  expect(await updated.database.query(`select count(*) as sold from gifts where name = 'Cup'`)).toEqual([
    { sold: confirmed },
  ])
})

onServer('of two that start together, one makes the database and the other finds it made', async () => {
  const url = await emptyDatabase()
  const first = await open(url, older)
  // Not awaited here: it can't finish before `markComplete`, since the first keeps the lock of
  // `oneAtATime` on a fresh database until then.
  const second = open(url, older)
  await first.database.query(`insert into gifts (name) values ('Pen')`)
  await sleep(300)
  await markComplete(first.database)
  expect([first.fresh, (await second).fresh]).toEqual([true, false])
  expect(await first.database.query('select name from gifts')).toEqual([{ name: 'Pen' }])

  const newer = older.replace('note text', 'note text, price numeric')
  // Whichever comes second has to find the column already there, and the old row gets no price.
  const both = await Promise.all([open(url, newer), open(url, newer)])
  expect(await both[0].database.query('select name, price from gifts')).toEqual([
    { name: 'Pen', price: null },
  ])
})

onServer('a process makes way for a newer version, and for no other of its own', async () => {
  const url = await emptyDatabase()
  const { database } = await open(url, older)
  await markComplete(database)
  const ended: string[] = []
  const follow = async (name: string, hash: string) =>
    makeWayForNewer((await open(url, older)).database, () => ended.push(name), hash)
  const [installed] = await database.query<{ hash: string }>(
    'select schema_hash as hash from app.installation',
  )
  await follow('first', installed?.hash ?? '')
  // This call ends with a notification, which makes the first look again; with the hash unchanged,
  // neither may end.
  await follow('second', installed?.hash ?? '')
  await sleep(300)
  expect(ended).toEqual([])
  await database.query(`update app.installation set schema_hash = 'newer'`)
  // Its notification makes both others compare their hash with the changed row. Its own hash
  // matches, so it doesn't end itself.
  await makeWayForNewer(database, () => {}, 'newer')
  // Notifications arrive later and in no fixed order, hence the polling and the sorting.
  await expect.poll(() => ended.sort()).toEqual(['first', 'second'])
})
