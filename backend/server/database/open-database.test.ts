import { cp, mkdtemp, readdir, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { emptyFolder } from '../../testing/prepare.ts'
import { readSettings, StartError } from '../settings.ts'
import { markMoved, openDatabase } from './open-database.ts'
import { markComplete } from './schema.ts'

const older = `create schema app;
create table shelves (id int primary key);
create table gifts (id int primary key, name text, shelf_id int);`
const newer = older.replace('name text', 'name text, price numeric')
const RULE = "name text check (name <> 'Pen')"

let folder: string
const open = (script: string) => openDatabase(readSettings({ DATA_DIR: folder }), () => {}, script)

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'merovant-'))
  const folderMade = folder
  onTestFinished(() => rm(folderMade, { recursive: true }))
  await cp(emptyFolder(), join(folder, 'database'), { recursive: true })
  const { database, fresh } = await open(older)
  expect(fresh).toBe(true)
  await database.query(`insert into gifts values (1, 'Pen', 7), (2, 'Cup', null)`)
  await markComplete(database)
  await database.close()
})

async function expectOldRows(script: string) {
  const { database, fresh } = await open(script)
  expect(fresh).toBe(false)
  expect(await database.query('select name from gifts order by id')).toEqual([
    { name: 'Pen' },
    { name: 'Cup' },
  ])
  await database.close()
}

test.each([
  {
    rule: 'a check',
    script: older.replace('name text', RULE),
    said: /"gifts".*"gifts_name_check".*name <> 'Pen'.*"id" : 1.*"Pen"/,
  },
  {
    rule: 'a key',
    script: `${older} alter table gifts add constraint shelf foreign key (shelf_id) references shelves (id);`,
    said: /"gifts".*"shelf".*FOREIGN KEY.*"id" : 1.*"shelf_id" : 7/,
  },
  {
    rule: 'a value that is required',
    script: older.replace('shelf_id int', 'shelf_id int not null'),
    said: /"shelf_id" of relation "gifts".*"id" : 2/,
  },
])(
  'rows that break $rule stop the start, which names them and leaves everything in place',
  async ({ script, said }) => {
    const refusal = await open(script).catch((error) => error)
    expect(refusal).toBeInstanceOf(StartError)
    expect(refusal.message).toMatch(said)
    expect(await readdir(folder)).toEqual(['database'])
    await expectOldRows(older)
  },
)

test('a version that the database has left behind is refused', async () => {
  const { database } = await open(newer)
  await database.close()
  // Its files are as old as those of the newer one here: a change may have been taken back.
  await expectOldRows(older)
  const again = await open(newer)
  await again.database.query(`update app.installation set schema_date = now() + interval '1 day'`)
  await again.database.close()
  await expect(open(older)).rejects.toThrow(/newer version/)
  await expectOldRows(newer)
})

test.each(['PG_VERSION', 'global/pg_control'])(
  'a copy that lacks %s is refused, and not begun anew',
  async (name) => {
    const file = join(folder, 'database', name)
    await rename(file, `${file}.away`)
    await expect(open(older)).rejects.toThrow(StartError)
    await rename(`${file}.away`, file)
    await expectOldRows(older)
  },
)

test('a database whose rows have moved to a server is refused', async () => {
  await markMoved({ dataDir: folder, databaseUrl: 'postgres://shop:secret@db.example:5432/shop' })
  const refusal = await open(older).catch((error) => error)
  expect(refusal).toBeInstanceOf(StartError)
  expect(refusal.message).toMatch(/db\.example:5432\/shop.*DATABASE_URL/)
  expect(refusal.message).not.toContain('secret')
})
