import { readdirSync, readFileSync, statSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { sha256 } from '../sha256.ts'
import { type Blueprint, blueprintOf } from './blueprint.ts'
import type { Database } from './database.ts'
import { despiteCollisions, updateInPlace } from './in-place.ts'

const FOLDER = resolve(import.meta.dirname, '../../schema')
const MARKS = /^-- == (?:keys and policies|procedures) ==$/m

/** The schema as three passes over all files, since domains refer to each other in circles. */
export function schemaScript(folder = FOLDER): string {
  const readSql = (file: string) => readFileSync(join(folder, file), 'utf8')
  const domains = readdirSync(folder)
    .filter((file) => file.endsWith('.sql') && file !== 'app.sql')
    // A domain before its parts: "sales" before "sales-history".
    .sort((one, other) => (one.replace('.sql', '') < other.replace('.sql', '') ? -1 : 1))
    .map((file) => ({ file, passes: readSql(file).split(MARKS) }))
  for (const { file, passes } of domains) {
    if (passes.length !== 3)
      throw new Error(
        `${file} needs its tables, then "-- == keys and policies ==", then "-- == procedures =="`,
      )
  }
  const pass = (n: number) => domains.map((domain) => domain.passes[n]).join('\n')
  return [
    'set check_function_bodies = off;',
    readSql('app.sql'),
    pass(0),
    'select app.close_tables(), app.sort_names();',
    pass(1),
    pass(2),
    'select app.bound_texts(), app.bound_numbers(), app.index_stores();',
    'reset check_function_bodies;',
  ].join('\n')
}

const schemasOf = (script: string) => [
  'public',
  ...[...script.matchAll(/^create schema (\w+);/gm)].map(([, name]) => name ?? ''),
]

/** Notes in the database which schema it has; it counts as complete once its first rows are in, too. */
function installation(script: string, complete: boolean, earlierHashes: string[] = []): string {
  const hash = sha256(script)
  const otherHashes = earlierHashes.filter((one) => one !== hash)
  return `create table app.installation (
      schema_hash text not null, schemas text[] not null, complete boolean not null,
      earlier_hashes text[] not null, schema_date timestamptz not null);
    insert into app.installation values (
      '${hash}', '{${schemasOf(script)}}', ${complete}, '{${otherHashes}}', '${schemaDate().toISOString()}');`
}

/** When the schema's files last changed on this machine. */
function schemaDate(): Date {
  const files = readdirSync(FOLDER).filter((file) => file.endsWith('.sql'))
  return new Date(Math.max(...files.map((file) => statSync(join(FOLDER, file)).mtimeMs)))
}

export async function loadSchema(database: Database, script = schemaScript(), before = ''): Promise<void> {
  await database.script([before, script, installation(script, false)].join('\n'))
}

/** Said when the first rows are in: a start that was broken off before begins again. */
export async function markComplete(database: Database): Promise<void> {
  await database.query('update app.installation set complete = true')
}

export async function isComplete(database: Database): Promise<boolean> {
  const [installed] = await database.query<Installed>('select complete from app.installation')
  return installed?.complete === true
}

/** Older rows that the present schema has no room for. */
export class RowsDontFit extends Error {}

interface Installed {
  schema_hash: string
  schemas: string[]
  complete: boolean
  /** Those it had before. Unknown to databases of old versions, as is the date. */
  earlier_hashes?: string[]
  schema_date?: string
}

async function installedIn(database: Database): Promise<Installed | undefined> {
  const [state] = await database.query<{ known: boolean; others: boolean }>(
    `select to_regclass('app.installation') is not null as known,
       exists (select from pg_class where relnamespace = 'public'::regnamespace) as others`,
  )
  if (state?.known) return (await database.query<Installed>('select * from app.installation'))[0]
  if (state?.others) throw new RowsDontFit('It holds the tables of another program.')
  return undefined
}

/** The database has been updated by a newer version than this one. */
export class NewerSchema extends Error {}

/**
 * A newer version may have updated the database meanwhile. A schema that came back later, since a change was taken back,
 * is one that the database had before, too, but its files are younger.
 */
function refuseOlderProgram({ schema_hash, earlier_hashes, schema_date }: Installed, hash: string): void {
  if (schema_hash === hash || !earlier_hashes?.includes(hash)) return
  if (schema_date && new Date(schema_date) > schemaDate()) throw new NewerSchema()
}

/**
 * A dump that was restored on a server without the schema's roles has lost all grants and policies: whoever signed in
 * would be refused everything. Loading the schema again brings them back.
 */
async function hasLostGrants(database: Database, script: string): Promise<boolean> {
  if (!/^grant usage on schema app\b/m.test(script)) return false
  const grants = await database.query(
    `select from pg_namespace, aclexplode(nspacl) given where nspname = 'app' and given.grantee <> nspowner`,
  )
  return grants.length === 0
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

/** The sections of upgrade.sql by their names. */
const STEPS = Object.fromEntries(
  readFileSync(join(import.meta.dirname, 'upgrade.sql'), 'utf8')
    .split(/^-- == (?=\w+ ==$)/m)
    .map((section) => [section.slice(0, section.indexOf(' ')), section.slice(section.indexOf('\n'))]),
)

/** What a new database looks like, read in one that is empty or has a schema already. */
export async function readSchema(database: Database, script = schemaScript()): Promise<Blueprint> {
  const aside = (await installedIn(database)) ? STEPS.aside : ''
  return blueprintOf(database, `${aside}\n${script}`, script, schemasOf(script))
}

export interface Migrated {
  /** New and without a row. */
  fresh: boolean
  /** The schema that keeps rows which found no place. */
  keptSchema: string | null
}

interface Options {
  /** Called before all rows are copied, with the reason. What it returns is used from then on. */
  beforeCopying?: (reason: string) => Promise<Database>
}

/** Brings a database to the present schema, wholly or not at all: in place, or else by copying all rows. */
export async function ensureSchema(
  database: Database,
  script = schemaScript(),
  { beforeCopying }: Options = {},
): Promise<Migrated> {
  const installed = await installedIn(database)
  // Left by a start that was broken off just after its migration.
  if (installed) await dropOlderSchemas(database)
  if (!installed?.complete) {
    await loadSchema(database, script, installed ? STEPS.aside : '')
    if (installed) await dropOlderSchemas(database)
    return { fresh: true, keptSchema: null }
  }
  const hash = sha256(script)
  refuseOlderProgram(installed, hash)
  if (installed.schema_hash === hash && !(await hasLostGrants(database, script)))
    return { fresh: false, keptSchema: null }

  const note = installation(script, true, [...(installed.earlier_hashes ?? []), installed.schema_hash])
  const blueprint = await readSchema(database, script)
  const obstacle = await updateInPlace(database, blueprint, `${STEPS.backfills}${STEPS.afterwards}`, note)
  if (obstacle === null) return { fresh: false, keptSchema: null }
  return {
    fresh: false,
    keptSchema: await copyRows((await beforeCopying?.(obstacle)) ?? database, script, note),
  }
}

/** Loads the schema anew and copies all rows. Returns the schema that keeps those without a place. */
async function copyRows(database: Database, script: string, note: string): Promise<string | null> {
  const keptSchemas = () =>
    database.query<{ name: string }>(
      `select nspname as name from pg_namespace where nspname like 'kept\\_%' order by 1`,
    )
  const before = await keptSchemas()
  try {
    const { lock, aside, renames, move, backfills, keys, afterwards } = STEPS
    const steps = [lock, aside, renames, script, move, backfills, keys, afterwards, note].join('\n')
    await despiteCollisions(() => database.script(steps))
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'MV001')
      throw new RowsDontFit(
        `Rows in it break a rule of this version: ${error.message}. Start the version that it was used with, correct these rows there, and update again.`,
      )
    throw error
  }
  await dropOlderSchemas(database)
  return (await keptSchemas())[before.length]?.name ?? null
}
