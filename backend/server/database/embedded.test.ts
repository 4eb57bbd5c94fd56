import { cp, mkdtemp, rm, statfs } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { emptyFolder } from '../../testing/prepare.ts'
import type { Database } from './database.ts'
import { openEmbedded } from './embedded.ts'
import { vacuumChangedTables } from './housekeeping.ts'
import { asSender } from './sender.ts'

const synced = vi.hoisted(() => vi.fn())
vi.mock('node:fs', async (real) => ({ ...(await real<object>()), fsyncSync: synced }))
vi.mock('node:fs/promises', async (real) => {
  const actual = await real<typeof import('node:fs/promises')>()
  return { ...actual, statfs: vi.fn(actual.statfs) }
})

/** Runs out of stack. */
const BREAKDOWN = `select (repeat('[', 100000) || repeat(']', 100000))::jsonb`

let folder: string
let database: Database

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'merovant-'))
  await cp(emptyFolder(), folder, { recursive: true })
  database = await openEmbedded(folder, ['shared_buffers=4MB', 'fsync=on', 'wal_sync_method=fsync'])
  await database.script('create table gifts (id int primary key); create table cards (id int)')
})
afterAll(async () => {
  await database.close()
  await rm(folder, { recursive: true })
})

test('a commit is sent to the disk before it is answered', async () => {
  synced.mockClear()
  await database.query('insert into gifts values (1)')
  expect(synced).toHaveBeenCalled()
})

test('a statement that runs out of stack fails with its whole transaction, and the database goes on', async () => {
  const notifications: string[] = []
  await database.listen('news', (text) => notifications.push(text))
  await database.query('insert into gifts values (2)')
  const broken = database.transaction(async (inside) => {
    await inside.query('insert into gifts values (3)')
    await inside.query(BREAKDOWN)
  })
  await expect(broken).rejects.toThrow('broke down')

  const otherGifts = () => database.query('select id from gifts where id > 1')
  expect(await Promise.all([otherGifts(), otherGifts()])).toEqual([[{ id: 2 }], [{ id: 2 }]])
  await database.query(`notify news, 'again'`)
  await vi.waitFor(() => expect(notifications).toEqual(['again']))
})

test('a database that broke down on a full disk says so, and goes on once there is room', async () => {
  const room = await statfs(folder)
  vi.mocked(statfs).mockResolvedValue({ ...room, bavail: 0 })
  await expect(database.query(BREAKDOWN)).rejects.toThrow('broke down')
  for (const _ of [1, 2]) await expect(database.query('select 1')).rejects.toMatchObject({ code: '53100' })
  vi.mocked(statfs).mockResolvedValue(room)
  expect(await database.query('select 1 as one')).toEqual([{ one: 1 }])
})

test('on a nearly full disk nobody takes the room of the others, nor that of their own sales', async () => {
  const room = await statfs(folder)
  vi.mocked(statfs).mockResolvedValue({ ...room, bavail: 20_000_000 / room.bsize })
  const ask = (name: string, sql: string, writesAs?: string) =>
    asSender({ name, limitMs: 10_000, writesAs }, () => database.transaction((inside) => inside.query(sql)))
  const flood = () => ask('greedy', 'insert into cards select n from generate_series(1, 10000) n')
  await expect(
    (async () => {
      for (let n = 0; n < 1000; n++) await flood()
    })(),
  ).rejects.toMatchObject({ code: '53100' })

  expect(await ask('greedy', 'select 1 as one')).toEqual([{ one: 1 }])
  await ask('greedy', 'insert into gifts values (10)', 'sales of greedy')
  await ask('modest', 'insert into gifts values (11)')
  vi.mocked(statfs).mockResolvedValue(room)
  await vi.waitFor(flood, 5000)
  await database.query('truncate cards')
})

test('whoever changes a little after each checkpoint can go on for hours on a nearly full disk', async () => {
  await database.script(`create table shelves (id int, stock int, label text) with (fillfactor = 80);
    insert into shelves select n, 0, repeat('x', 1000) from generate_series(1, 1800) n`)
  const room = await statfs(folder)
  vi.mocked(statfs).mockResolvedValue({ ...room, bavail: 20_000_000 / room.bsize })
  for (let minute = 0; minute < 6; minute++) {
    await database.query('checkpoint')
    // Of each page one row.
    await asSender({ name: 'till', limitMs: 10_000 }, () =>
      database.query('update shelves set stock = stock + 1 where id % 6 = 0'),
    )
  }
  vi.mocked(statfs).mockResolvedValue(room)
})

test("a sender's statement ends with its time, and takes no other with it", async () => {
  const endless = `select count(*) from generate_series(1, 1000000000) n where md5(n::text) = ''`
  const inTime = <T>(work: () => Promise<T>) => asSender({ name: 'stranger', limitMs: 100 }, work)
  const long = inTime(() =>
    database.transaction(async (inside) => {
      await inside.query('insert into cards values (7)')
      await inside.query(endless)
    }),
  )
  const next = database.query('insert into cards values (8)')
  await expect(long).rejects.toMatchObject({ code: '57014' })
  await next
  await expect(inTime(() => database.query(endless))).rejects.toMatchObject({ code: '57014' })
  expect(await inTime(() => database.query('delete from cards returning id'))).toEqual([{ id: 8 }])
})

test('the work that a transaction leaves for its commit is limited, too', async () => {
  await database.script(`create function wait() returns trigger language plpgsql as $$ begin
      perform count(*) from generate_series(1, 300000) n where md5(n::text) = '';
      return null;
    end $$;
    create constraint trigger wait after insert on cards initially deferred for each row when (new.id > 100)
      execute function wait()`)
  const insert = (id: number) =>
    asSender({ name: `stranger ${id}`, limitMs: 30 }, () =>
      database.transaction((inside) => inside.query('insert into cards values ($1)', [id])),
    )
  await expect(insert(101)).rejects.toMatchObject({ code: '57014' })
  await insert(9)
  expect(await database.query('delete from cards returning id')).toEqual([{ id: 9 }])
  await database.script('drop function wait cascade')
})

test('a sender out of time leaves no transaction open', async () => {
  const began = performance.now()
  while (performance.now() - began < 1500) {
    const short = asSender({ name: 'stranger', limitMs: 0 }, () =>
      database.transaction((inside) => inside.query('delete from cards')),
    )
    await short.catch((error) => expect(error.code).toBe('57014'))
  }
  await database.query('select 1')
})

test('tidying counts what has grown and frees what was deleted', async () => {
  const state = async () => {
    await vacuumChangedTables(database)
    return database.query(
      `select reltuples::int as counted, pg_relation_size(oid) > 0 as takes_room from pg_class where relname = 'cards'`,
    )
  }
  await database.query('insert into cards select generate_series(1, 1000)')
  expect(await state()).toEqual([{ counted: 1000, takes_room: true }])
  await database.query('delete from cards')
  expect(await state()).toEqual([{ counted: 0, takes_room: false }])
})
