import { readFileSync } from 'node:fs'
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { sha256 } from '../sha256.ts'
import type { Database, Queries } from './database.ts'

export const CATALOGUE = readFileSync(join(import.meta.dirname, 'catalogue.sql'), 'utf8')
export const HASHES = `md5(definition) as hash, md5(translate(definition, '() ', '')) as unbracketed`
const CACHE = resolve(import.meta.dirname, '../../../.cache')

/** One object of a schema, such as a table, a column, a policy or a grant. */
export interface Part {
  id: string
  /** Of its definition. */
  hash: string
  /** The same without brackets and spaces. */
  unbracketed: string
}

export interface NewPart extends Part {
  /** How to make it; null if that can't be done in place. */
  make: string | null
}

/** What a database that was made by a schema's script looks like. */
export interface Blueprint {
  schemas: string[]
  parts: NewPart[]
  /** Their names in the order of the table. */
  columns: Record<string, string[]>
  /** The rows that the script itself inserts, as JSON, by table. */
  rows: Record<string, string>
}

/** Names in definitions are written in full, whatever the session's own search path. */
export async function withFullNames<T>(inside: Queries, work: () => Promise<T>): Promise<T> {
  const [before] = await inside.query<{ path: string }>(`select current_setting('search_path') as path`)
  await inside.query(`select set_config('search_path', '', true)`)
  const result = await work()
  await inside.query(`select set_config('search_path', $1, true)`, [before?.path])
  return result
}

export const columnsOf = async (inside: Queries, schemas: string[]) =>
  Object.fromEntries(
    (
      await inside.query<{ name: string; columns: string[] }>(
        `select c.oid::regclass::text as name, array_agg(a.attname::text order by a.attnum) as columns
         from pg_class c join pg_attribute a on a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped
         where c.relkind = 'r' and c.relnamespace::regnamespace::text = any ($1::text::text[]) group by c.oid`,
        [`{${schemas}}`],
      )
    ).map(({ name, columns }) => [name, columns]),
  )

export async function rowsOf(inside: Queries, tables: string[]): Promise<Record<string, string>> {
  if (!tables.length) return {}
  const tableRows = await inside.query<{ name: string; rows: string | null }>(
    tables
      .map(
        (name) =>
          `select '${name}' as name, (select jsonb_agg(to_jsonb(t) order by to_jsonb(t)::text) from ${name} t)::text as rows`,
      )
      .join(' union all '),
  )
  return Object.fromEntries(tableRows.flatMap(({ name, rows }) => (rows ? [[name, rows]] : [])))
}

/** Reads what a schema looks like that has just been loaded. */
const readBlueprint = (inside: Queries, schemas: string[]): Promise<Blueprint> =>
  withFullNames(inside, async () => {
    const parts = await inside.query<NewPart>(
      `${CATALOGUE} select id, ${HASHES}, make from found order by oid::bigint nulls last, rank, id`,
      [`{${schemas}}`],
    )
    const filledTables = await inside.query<{ name: string }>(
      `select oid::regclass::text as name from pg_class where relkind = 'r' and pg_relation_size(oid) > 0
       and relnamespace::regnamespace::text = any ($1::text::text[])`,
      [`{${schemas}}`],
    )
    const tables = filledTables.map(({ name }) => name).filter((name) => name !== 'app.installation')
    return {
      schemas,
      parts,
      columns: await columnsOf(inside, schemas),
      rows: await rowsOf(inside, tables),
    }
  })

/** Undoes the transaction that it leaves. */
class Loaded extends Error {
  constructor(readonly blueprint: Blueprint) {
    super('The schema was loaded only to be read')
  }
}

/**
 * What a new database of this kind would look like. The schema is loaded beside the present one, which takes seconds, and
 * undone; the result is kept for the next time, and `npm run build` gets it before the program is stopped for an update.
 */
export async function blueprintOf(
  database: Database,
  load: string,
  script: string,
  schemas: string[],
): Promise<Blueprint> {
  const [server] = await database.query<{ version: string }>('select version()')
  // One file for each kind of server, with the schema's hash in its first line.
  const file = join(CACHE, `blueprint-${sha256(server?.version ?? '').slice(0, 16)}`)
  const hash = sha256([CATALOGUE, HASHES, script].join('\n'))
  const cachedBlueprint = await readFile(file, 'utf8').catch(() => '')
  if (cachedBlueprint.startsWith(hash)) return JSON.parse(cachedBlueprint.slice(hash.length)) as Blueprint
  const blueprint = await database
    .transaction<Blueprint>(async (inside) => {
      await inside.script(load)
      throw new Loaded(await readBlueprint(inside, schemas))
    })
    .catch((error) => {
      if (error instanceof Loaded) return error.blueprint
      throw error
    })
  // The program's folder may be closed to it.
  await mkdir(CACHE, { recursive: true })
    .then(() => writeFile(`${file}.${process.pid}`, `${hash}\n${JSON.stringify(blueprint)}`))
    .then(() => rename(`${file}.${process.pid}`, file))
    .catch(() => {})
  return blueprint
}
