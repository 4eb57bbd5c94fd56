/*
 * Tests how ensureSchema brings a database to another schema without losing rows. Most tests load
 * `older`, mark it complete, fill it with `rows` and then ask for `newer` or a variant of it. The
 * order matters: an installation that isn't marked complete is loaded anew, and its rows are gone.
 * Further tests cover what a broken-off start leaves behind, and the program's real schema.
 */
import { expect, test } from 'vitest'
import { openTestDatabase } from '../../testing/database.ts'
import { ensureSchema, markComplete, RowsDontFit, schemaScript } from './schema.ts'

/**
 * `newer` has no place for nickname, unused and clients. The rows in standards and settings come
 * from the script itself, so both schemas bring their own.
 */
const older = `
create schema app;
create schema auth;
create table app.standards (id text primary key, name text);
insert into app.standards values ('tax', 'Tax of last year');
create table auth.users (id int primary key);
create table settings (id int primary key default 1, mode text not null default 'standard');
insert into settings default values;
create table customers (id serial primary key, user_id int, name text, nickname text, unused text, level text);
create table clients (id int primary key);
alter table customers add foreign key (user_id) references auth.users (id);`

/**
 * The nulls meet columns that `newer` declares not null: Ada's level becomes the default 1, Ben's
 * user the default 7. Ben's level '12' has to turn from text into a number.
 */
const rows = `
insert into auth.users values (7);
update settings set mode = 'market';
insert into customers (user_id, name, nickname, level) values (7, 'Ada', 'A', null), (null, 'Ben', null, '12');
insert into clients values (1);`

/** Since then: a column gone, one added, one of another type, a table renamed, a key to a table that loads later. */
const newer = `
create schema app;
create schema auth;
create table app.standards (id text primary key, name text);
insert into app.standards values ('tax', 'Tax of this year');
create table customers (
  id serial primary key, user_id int not null default 7, name text, level int not null default 1,
  points numeric not null default 0, initial text generated always as (left(name, 1)) stored
);
create table patrons (id int primary key);
create table settings (id int primary key default 1, mode text not null default 'standard');
insert into settings default values;
create table auth.users (id int primary key);
alter table customers add constraint customers_user foreign key (user_id) references auth.users (id);`

test('rows of an older schema move into the present one, and those without a place are kept', async () => {
  const { database, close } = await openTestDatabase('none')
  // Fresh, as the database has neither app.installation nor tables in public.
  expect(await ensureSchema(database, older)).toEqual({ fresh: true, keptSchema: null })
  await markComplete(database)
  await database.script(rows)

  const { fresh, keptSchema } = await ensureSchema(database, newer)
  expect(fresh).toBe(false)
  // Without statistics, the steps after copying take hours in a large database.
  expect(await database.query(`select reltuples from pg_class where oid = 'customers'::regclass`)).toEqual([
    { reltuples: 2 },
  ])
  expect(await database.query('select * from customers order by id')).toEqual([
    { id: 1, user_id: 7, name: 'Ada', level: 1, points: 0, initial: 'A' },
    { id: 2, user_id: 7, name: 'Ben', level: 12, points: 0, initial: 'B' },
  ])
  // The sequence has to go on after the copied ids 1 and 2; starting over, it would collide with
  // them.
  expect(await database.query('insert into customers (name) values ($1) returning id', ['Cyd'])).toEqual([
    { id: 3 },
  ])
  // In settings the row that was changed in use wins over the one the new script inserts. In
  // app.standards it is the other way round: the script's text replaces the old one.
  expect(await database.query('select mode from settings')).toEqual([{ mode: 'market' }])
  expect(await database.query('select name from app.standards')).toEqual([{ name: 'Tax of this year' }])
  expect(await database.query(`select nickname from ${keptSchema}.customers order by id`)).toEqual([
    { nickname: 'A' },
    { nickname: null },
  ])
  // Nothing here says that clients became patrons, so its row stays under the old table's name.
  expect(await database.query(`select * from ${keptSchema}.clients`)).toEqual([{ id: 1 }])
  // The noted hash now equals that of `newer`, so nothing is left to do.
  expect(await ensureSchema(database, newer)).toEqual({ fresh: false, keptSchema: null })
  await close()
})

test('rows that break a rule of the present schema leave the database as it was', async () => {
  const { database, close } = await openTestDatabase('none')
  await ensureSchema(database, older)
  await markComplete(database)
  await database.script(rows)
  // Ben's row breaks this check while it is being copied.
  const stricter = newer.replace('name text, level', `name text check (name <> 'Ben'), level`)
  await expect(ensureSchema(database, stricter)).rejects.toThrow(RowsDontFit)
  // A mistake in the script itself must not be blamed on the rows.
  await expect(ensureSchema(database, `${newer} creat table typo;`)).rejects.not.toThrow(RowsDontFit)
  // Only the older table has a nickname, so this query proves that both the table and Ada's row
  // are still there.
  expect(await database.query('select count(*) as count from customers where nickname = $1', ['A'])).toEqual([
    { count: 1 },
  ])
  await close()
})

test('older schemas that a broken-off start left behind are dropped, and stop no later migration', async () => {
  const { database, close } = await openTestDatabase('none')
  await ensureSchema(database, older)
  await markComplete(database)
  // The prefix older_ is what dropOlderSchemas looks for, before the migration as well as after
  // it.
  await database.script(`${rows} create schema older_public; create table older_public.clients (id int);`)
  await ensureSchema(database, newer)
  expect(await database.query('select name from customers order by id')).toEqual([
    { name: 'Ada' },
    { name: 'Ben' },
  ])
  // Neither the planted schema nor one that the migration itself set aside remains.
  expect(await database.query(`select nspname from pg_namespace where nspname like 'older%'`)).toEqual([])
  await close()
})

test('a start that broke off before the first rows were in begins anew', async () => {
  const { database, close } = await openTestDatabase('none')
  await ensureSchema(database, older)
  // markComplete is left out, so the installation still counts as unfinished, whatever rows it
  // has.
  await database.script(rows)
  // Completeness is checked before the hash; otherwise the same script would count as already
  // installed.
  expect(await ensureSchema(database, older)).toEqual({ fresh: true, keptSchema: null })
  expect(await database.query('select * from customers')).toEqual([])
  await close()
})

test('the whole schema moves into itself', async () => {
  const { database, close } = await openTestDatabase()
  await markComplete(database)
  // The added comment changes the hash but no table, so ensureSchema can't return early and has to
  // compare the schema with itself.
  expect(await ensureSchema(database, `${schemaScript()}\n-- later`)).toEqual({
    fresh: false,
    keptSchema: null,
  })
  await close()
})

test('a dump that was restored without its roles gets its grants back, and keeps its rows', async () => {
  const { database, close } = await openTestDatabase()
  await markComplete(database)
  // With these grants gone, nobody but its owner has rights on the schema app, which is how
  // hasLostGrants recognises such a dump.
  await database.script(`
    insert into users (email, name) values ('ada@example.test', 'Ada');
    revoke all on schema app, public from anon, authenticated, service_role;
    revoke all on users from authenticated;`)
  // Even where the hash is unchanged, the lost grants make ensureSchema go on.
  expect(await ensureSchema(database)).toEqual({ fresh: false, keptSchema: null })
  // One query shows both: Ada's row is still there, and authenticated may read users again.
  expect(
    await database.query(
      `select name, has_table_privilege('authenticated', 'users', 'select') as "isOpen" from users`,
    ),
  ).toEqual([{ name: 'Ada', isOpen: true }])
  await close()
})
