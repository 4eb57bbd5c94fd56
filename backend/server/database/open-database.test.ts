import { cp, mkdtemp, readdir, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { emptyFolder } from '../../testing/prepare.ts'
import { readSettings } from '../settings.ts'
import { openEmbedded } from './embedded.ts'
import { openDatabase } from './open-database.ts'
import { markComplete } from './schema.ts'

const older = 'create schema app; create table gifts (id int primary key, name text);'
const stricter = older.replace('name text', "name text check (name <> 'Pen')")
let folder: string
const lines: string[] = []
const open = (script: string) =>
  openDatabase(readSettings({ DATA_DIR: folder }), (line) => lines.push(line), script)

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'merovant-'))
  await cp(emptyFolder(), join(folder, 'database'), { recursive: true })
})
afterAll(() => rm(folder, { recursive: true }))

test('a folder whose rows no longer fit is kept whole under another name, and a new one begins', async () => {
  const first = await open(older)
  expect(first.fresh).toBe(true)
  await first.database.query(`insert into gifts values (1, 'Pen')`)
  await markComplete(first.database)
  await first.database.close()

  const second = await open(stricter)
  expect(second.fresh).toBe(true)
  expect(await second.database.query('select * from gifts')).toEqual([])
  await second.database.close()

  const kept = (await readdir(folder)).filter((name) => name !== 'database')
  expect(kept).toHaveLength(1)
  const aside = join(folder, kept[0] ?? '')
  expect(lines.at(-1)).toContain(aside)
  const before = await openEmbedded(aside)
  expect(await before.query('select name from gifts')).toEqual([{ name: 'Pen' }])
  await before.close()
})
