// Writes src/foundation/backend/database.ts from the applied schema. With --check it only says whether that file is current.
import { cp, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { openEmbedded } from '../backend/server/database/embedded.ts'
import prepare, { snapshotFolder } from '../backend/testing/prepare.ts'

/**
 * The field names are the keys that RELATIONS builds with json_build_object. Nothing checks the
 * rows at run time, so a rename has to be made in both places.
 */
interface Column {
  name: string
  type: string
  nullable: boolean
  has_default: boolean
  generated: boolean
  comment: string | null
}
/**
 * One row of RELATIONS. `keys` is an empty list, not null, for a relation without foreign keys,
 * because the query coalesces it.
 */
interface Relation {
  name: string
  view: boolean
  columns: Column[]
  keys: { name: string; columns: string[]; one_to_one: boolean; target: string; target_columns: string[] }[]
}
/**
 * One row of PROCEDURES. `outputs` is null when the function has no output columns, since json_agg
 * over no rows gives null, and procedure() relies on that to fall through to `returns`.
 */
interface Procedure {
  name: string
  inputs: { name: string; type: string; has_default: boolean }[]
  outputs: { name: string; type: string }[] | null
  returns: string
  returns_table: string | null
  is_set: boolean
  comment: string | null
}

/**
 * Reads tables, partitioned tables and views of the public schema. Identity columns count as
 * having a default, and those that are always generated also count as generated. A key is
 * one-to-one when a unique index without a condition covers exactly its columns in any order: a
 * key on (a, b) matches an index on (b, a), but not one on (a). Views have no constraints of their
 * own, so theirs come from app.view_keys and point at `id`. The sorting keeps the output the same
 * from run to run, which --check depends on.
 */
const RELATIONS = `
select c.relname as name, c.relkind in ('v', 'm') as view,
  (select json_agg(json_build_object(
      'name', a.attname, 'type', format_type(a.atttypid, null), 'nullable', not a.attnotnull,
      'has_default', a.atthasdef or a.attidentity <> '', 'generated', a.attgenerated <> '' or a.attidentity = 'a',
      'comment', col_description(c.oid, a.attnum)) order by a.attname)
   from pg_attribute a where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped) as columns,
  coalesce((select json_agg(k order by k ->> 'name') from (
    select json_build_object(
      'name', f.conname,
      'columns', (select json_agg(a.attname order by p.n) from unnest(f.conkey) with ordinality p(num, n)
                  join pg_attribute a on a.attrelid = f.conrelid and a.attnum = p.num),
      'one_to_one', exists (select from pg_index i where i.indrelid = f.conrelid and i.indisunique and i.indpred is null
                            and (select array_agg(x order by x) from unnest(i.indkey::int2[]) x) = (select array_agg(x order by x) from unnest(f.conkey) x)),
      'target', t.relname,
      'target_columns', (select json_agg(a.attname order by p.n) from unnest(f.confkey) with ordinality p(num, n)
                         join pg_attribute a on a.attrelid = f.confrelid and a.attnum = p.num)) as k
    from pg_constraint f join pg_class t on t.oid = f.confrelid
    where f.conrelid = c.oid and f.contype = 'f' and t.relnamespace = c.relnamespace
    union all
    select json_build_object('name', v.view_name || '_' || v.column_name || '_fkey', 'columns', json_build_array(v.column_name),
      'one_to_one', false, 'target', v.refers_to, 'target_columns', json_build_array('id'))
    from app.view_keys v where v.view_name = c.relname) all_keys), '[]') as keys
from pg_class c where c.relnamespace = 'public'::regnamespace and c.relkind in ('r', 'p', 'v', 'm') order by c.relname`

/**
 * Leaves out trigger functions, aggregates and procedures. Postgres lets only trailing inputs have
 * defaults, so the count is enough to find them: with three inputs and one default, n > 3 - 1
 * holds for the third alone. The join on the row type tells a function that returns a table's rows
 * from one that returns a plain value.
 */
const PROCEDURES = `
select p.proname as name, p.proretset as is_set, format_type(p.prorettype, null) as returns, t.relname as returns_table,
  obj_description(p.oid, 'pg_proc') as comment,
  (select coalesce(json_agg(json_build_object('name', p.proargnames[n], 'type', format_type(ty, null),
      'has_default', n > p.pronargs - p.pronargdefaults) order by n), '[]')
   from unnest(p.proargtypes::oid[]) with ordinality a(ty, n)) as inputs,
  (select json_agg(json_build_object('name', p.proargnames[n], 'type', format_type(ty, null)) order by n)
   from unnest(p.proallargtypes) with ordinality a(ty, n) where p.proargmodes[n] in ('o', 't')) as outputs
from pg_proc p left join pg_class t on t.reltype = p.prorettype
where p.pronamespace = 'public'::regnamespace and p.prokind = 'f' and p.prorettype <> 'trigger'::regtype
order by p.proname`

/**
 * Ordered for the same reason as the catalogue queries. Each selected column besides the name ends
 * up in the written ACTIONS constant.
 */
const ACTIONS = 'select name, permissions, page from app.actions order by name'

interface Action {
  name: string
  permissions: string[]
  page: string | null
}

/**
 * Spelled as format_type prints them, so `integer` and not `int4`. The queries pass null as the
 * modifier, so a numeric with a precision arrives here as plain `numeric`.
 */
const NUMBERS = new Set(['smallint', 'integer', 'bigint', 'numeric', 'real', 'double precision'])

/**
 * Arrays are unwrapped first, so `integer[]` becomes `number[]`. A type not named here, such as
 * uuid, text or a timestamp, becomes a string.
 */
function typeOf(sql: string): string {
  if (sql.endsWith('[]')) return `${typeOf(sql.slice(0, -2))}[]`
  if (NUMBERS.has(sql)) return 'number'
  if (sql === 'boolean') return 'boolean'
  if (sql === 'json' || sql === 'jsonb') return 'Json'
  if (sql === 'void') return 'undefined'
  return 'string'
}

/** A comment in braces gives the type of what the database only knows as JSON. */
const typeInComment = (comment: string | null) =>
  comment && /^\{.*\}$/s.test(comment) ? comment.slice(1, -1).trim() : null
const field = (name: string, type: string, optional = false) => `${name}${optional ? '?' : ''}: ${type}`

function relation(table: Relation): string {
  // Postgres marks the columns of a view as nullable whatever they hold. A type in a view column's
  // comment therefore stands alone and must name null itself, while on a table `| null` is still
  // added to it.
  const type = (column: Column) => {
    const base = typeInComment(column.comment) ?? typeOf(column.type)
    return column.nullable && !(table.view && typeInComment(column.comment)) ? `${base} | null` : base
  }
  const shape = (columns: Column[], optional: (column: Column) => boolean) =>
    `{ ${columns.map((column) => field(column.name, type(column), optional(column))).join('; ')} }`
  // Generated columns can be read but not written, so they stay in Row and are missing from Insert
  // and Update.
  const writable = table.columns.filter((column) => !column.generated)
  const keys = table.keys.map(
    (key) =>
      `{ foreignKeyName: '${key.name}'; columns: ${JSON.stringify(key.columns)}; isOneToOne: ${key.one_to_one}; referencedRelation: '${key.target}'; referencedColumns: ${JSON.stringify(key.target_columns)} }`,
  )
  // Insert lets a column be left out when the database can fill it, by null or by a default;
  // Update requires none. Views get neither shape.
  return [
    `      ${table.name}: {`,
    `        Row: ${shape(table.columns, () => false)}`,
    ...(table.view
      ? []
      : [
          `        Insert: ${shape(writable, (column) => column.nullable || column.has_default)}`,
          `        Update: ${shape(writable, () => true)}`,
        ]),
    `        Relationships: [${keys.join(', ')}]`,
    '      }',
  ].join('\n')
}

/**
 * The result type is chosen in order: a type in the comment, then a table's row, then the output
 * columns, then the plain return type.
 */
function procedure(call: Procedure): string {
  const args = call.inputs.map((input) =>
    field(input.name, `${typeOf(input.type)} | null`, input.has_default),
  )
  const row = call.returns_table
    ? `Database['public']['Tables']['${call.returns_table}']['Row']`
    : call.outputs
      ? `{ ${call.outputs.map((output) => field(output.name, `${typeOf(output.type)} | null`)).join('; ')} }`
      : typeOf(call.returns)
  // A type in the comment is taken whole, so for a function that returns a set it must include the
  // array. Without one, a set of integers becomes `(number)[]`; the parentheses keep the array
  // applied to the whole row type.
  const answer = typeInComment(call.comment) ?? (call.is_set ? `(${row})[]` : row)
  return `      ${call.name}: { Args: ${args.length ? `{ ${args.join('; ')} }` : 'Record<PropertyKey, never>'}; Returns: ${answer} }`
}

// Comes before the copy, which needs the snapshot to be in place.
await prepare()
const folder = await mkdtemp(join(tmpdir(), 'merovant-types-'))
// The server runs on a copy, so what it writes to its data folder stays out of the snapshot.
await cp(snapshotFolder(), folder, { recursive: true })
/**
 * The copy is thrown away after three reads, so surviving a crash is not worth the wait for the
 * disk.
 */
const database = await openEmbedded(folder, ['shared_buffers=4MB', 'fsync=off'])
const relations = await database.query<Relation>(RELATIONS)
const procedures = await database.query<Procedure>(PROCEDURES)
const actions = await database.query<Action>(ACTIONS)
// The server has to let go of the folder before it is removed.
await database.close()
await rm(folder, { recursive: true, force: true })

/**
 * The whole file is built as one string and --check compares it exactly, so even a changed space
 * in this template makes the committed file out of date.
 */
const text = `// Written by "npm run types" from backend/schema. Change the schema, not this file.
export type Json = string | number | boolean | null | { [key: string]: Json | undefined } | Json[]

export interface Database {
  __InternalSupabase: { PostgrestVersion: '13' }
  public: {
    Tables: {
${relations
  .filter((one) => !one.view)
  .map(relation)
  .join('\n')}
    }
    Views: {
${relations
  .filter((one) => one.view)
  .map(relation)
  .join('\n')}
    }
    Functions: {
${procedures.map(procedure).join('\n')}
    }
    Enums: Record<never, never>
    CompositeTypes: Record<never, never>
  }
}

/** What each action takes: one of the permissions, and its page's own where it names one. */
export const ACTIONS = {
${actions.map(({ name, ...requirements }) => `  ${name}: ${JSON.stringify(requirements)},`).join('\n')}
} as const
`

/**
 * Resolved from this script's folder, so the command works from any working directory.
 */
const file = resolve(import.meta.dirname, '../src/foundation/backend/database.ts')
if (process.argv.includes('--check')) {
  // A file that cannot be read counts as empty, which differs from the text and is reported as out
  // of date instead of crashing.
  if ((await readFile(file, 'utf8').catch(() => '')) !== text) {
    console.error('src/foundation/backend/database.ts is out of date: run npm run types')
    // The exit code is what makes a calling script or build step fail.
    process.exit(1)
  }
} else {
  await writeFile(file, text)
}
