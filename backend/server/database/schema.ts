import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { sha256 } from '../sha256.ts'
import type { Database } from './database.ts'

const FOLDER = resolve(import.meta.dirname, '../../schema')
const MARKS = /^-- == (?:keys and policies|procedures) ==$/m

/** The schema as three passes over all files, since domains refer to each other in circles. */
export function schemaScript(folder = FOLDER): string {
  const read = (file: string) => readFileSync(join(folder, file), 'utf8')
  const domains = readdirSync(folder)
    .filter((file) => file.endsWith('.sql') && file !== 'app.sql')
    .sort()
    .map((file) => ({ file, passes: read(file).split(MARKS) }))
  for (const { file, passes } of domains) {
    if (passes.length !== 3)
      throw new Error(
        `${file} needs its tables, then "-- == keys and policies ==", then "-- == procedures =="`,
      )
  }
  const pass = (n: number) => domains.map((domain) => domain.passes[n]).join('\n')
  return [
    'set check_function_bodies = off;',
    read('app.sql'),
    pass(0),
    'select app.close_tables(), app.sort_names();',
    pass(1),
    pass(2),
    'select app.bound_texts(), app.index_stores();',
    'reset check_function_bodies;',
  ].join('\n')
}

/** Notes in the database which schema it has; it counts as complete once its first rows are in, too. */
function installation(script: string, complete: boolean): string {
  const schemas = ['public', ...[...script.matchAll(/^create schema (\w+);/gm)].map(([, name]) => name)]
  return `create table app.installation (schema_hash text not null, schemas text[] not null, complete boolean not null);
    insert into app.installation values ('${sha256(script)}', '{${schemas}}', ${complete});`
}

export async function loadSchema(database: Database, script = schemaScript(), before = ''): Promise<void> {
  await database.script([before, script, installation(script, false)].join('\n'))
}

/** Said when the first rows are in: a start that was broken off before begins again. */
export async function markComplete(database: Database): Promise<void> {
  await database.query('update app.installation set complete = true')
}

/** Older rows that the present schema has no room for. */
export class RowsDontFit extends Error {}

interface Installed {
  schema_hash: string
  schemas: string[]
  complete: boolean
}

async function installedIn(database: Database): Promise<Installed | undefined> {
  const [here] = await database.query<{ known: boolean; others: boolean }>(
    `select to_regclass('app.installation') is not null as known,
       exists (select from pg_class where relnamespace = 'public'::regnamespace) as others`,
  )
  if (here?.known) return (await database.query<Installed>('select * from app.installation'))[0]
  if (here?.others) throw new RowsDontFit('it holds the tables of another program')
  return undefined
}

export async function holdsOlderSchema(database: Database, script = schemaScript()): Promise<boolean> {
  const installed = await installedIn(database)
  return installed?.complete === true && installed.schema_hash !== sha256(script)
}

/**
 * A dump that was restored on a server without the schema's roles has lost all grants and policies: whoever signed in
 * would be refused everything. Loading the schema again brings them back.
 */
async function hasLostGrants(database: Database, script: string): Promise<boolean> {
  if (!/^grant usage on schema app\b/m.test(script)) return false
  const granted = await database.query(
    `select from pg_namespace, aclexplode(nspacl) given where nspname = 'app' and given.grantee <> nspowner`,
  )
  return granted.length === 0
}

const TABLES_A_DROP = 25

/**
 * Drops the schemas that a migration has set aside. A drop locks every constraint, policy and index: in one
 * transaction that would overflow the lock table of a server with default settings.
 */
async function dropOlderSchemas(database: Database): Promise<void> {
  const schemas = await database.query<{ name: string; tables: string[] }>(
    `select quote_ident(nspname) as name,
       array(select oid::regclass::text from pg_class where relnamespace = n.oid and relkind = 'r') as tables
     from pg_namespace n where nspname like 'older\\_%'`,
  )
  const tables = schemas.flatMap((schema) => schema.tables)
  for (let from = 0; from < tables.length; from += TABLES_A_DROP)
    await database.script(`drop table if exists ${tables.slice(from, from + TABLES_A_DROP)} cascade`)
  for (const { name } of schemas) await database.script(`drop schema ${name} cascade`)
}

/**
 * Brings a database to the present schema, wholly or not at all. Returns whether it is new and still empty, and which
 * schema keeps rows that found no place.
 */
export async function ensureSchema(
  database: Database,
  script = schemaScript(),
): Promise<{ fresh: boolean; kept: string | null }> {
  const installed = await installedIn(database)
  // Left by a start that was broken off just after its migration.
  if (installed) await dropOlderSchemas(database)
  const [aside = '', move = ''] = readFileSync(join(import.meta.dirname, 'upgrade.sql'), 'utf8').split(
    '-- == move ==',
  )
  if (!installed?.complete) {
    await loadSchema(database, script, installed ? aside : '')
    if (installed) await dropOlderSchemas(database)
    return { fresh: true, kept: null }
  }
  if (installed.schema_hash === sha256(script) && !(await hasLostGrants(database, script)))
    return { fresh: false, kept: null }

  const keeping = () =>
    database.query<{ name: string }>(
      `select nspname as name from pg_namespace where nspname like 'kept\\_%' order by 1`,
    )
  const before = await keeping()
  try {
    await database.script([aside, script, move, installation(script, true)].join('\n'))
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'MV001')
      throw new RowsDontFit(error.message)
    throw error
  }
  await dropOlderSchemas(database)
  const kept = (await keeping())[before.length]
  return { fresh: false, kept: kept?.name ?? null }
}
