/*
 * Reads the tables of the public schema from the PostgreSQL catalogue and uses what it finds to
 * insert a row into any of them with little more than its references and required columns. A
 * request goes from `row` to `draft`, which asks `row` for the referenced tables first, so parents
 * are stored before the rows that point at them. Both share a map with one row per table name. The
 * rows given to the constructor end the recursion early, and the one of `stores` must be among
 * them for the search by `store_id`.
 */
import type { Queries, Row } from '../server/database/database.ts'

interface Column {
  name: string
  type: string
  /** Must be given: neither null nor filled in by the database. */
  needed: boolean
  /** The first value that a check allows. */
  choice: string | null
}
/**
 * One foreign key. Both column lists follow the order within the constraint, so `columns[0]`
 * refers to `target_columns[0]`, and so on.
 */
interface Key {
  columns: string[]
  target: string
  target_columns: string[]
}
export interface Table {
  name: string
  primary: string[]
  columns: Column[]
  keys: Key[]
}

const TABLES = `
select c.relname as name,
  coalesce((select json_agg(a.attname) from pg_index i join pg_attribute a on a.attrelid = c.oid and a.attnum = any (i.indkey::int2[])
   where i.indrelid = c.oid and i.indisprimary), '[]') as primary,
  (select json_agg(json_build_object('name', a.attname, 'type', format_type(a.atttypid, null),
     'needed', a.attnotnull and not a.atthasdef and a.attidentity = '',
     'choice', (select substring(pg_get_constraintdef(k.oid) from 'ARRAY\\[''([^'']*)''') from pg_constraint k
       where k.conrelid = c.oid and k.contype = 'c' and k.conkey = array[a.attnum] limit 1)) order by a.attnum)
   from pg_attribute a where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped) as columns,
  coalesce((select json_agg(json_build_object('target', t.relname,
     'columns', (select json_agg(a.attname order by n) from unnest(k.conkey) with ordinality u(num, n)
       join pg_attribute a on a.attrelid = c.oid and a.attnum = u.num),
     'target_columns', (select json_agg(a.attname order by n) from unnest(k.confkey) with ordinality u(num, n)
       join pg_attribute a on a.attrelid = t.oid and a.attnum = u.num))
     -- A row belongs to the store of the rows that it refers to, so the keys that say which one come last.
     order by cardinality(k.conkey), k.conname)
   from pg_constraint k join pg_class t on t.oid = k.confrelid where k.conrelid = c.oid and k.contype = 'f'), '[]') as keys
from pg_class c where c.relnamespace = 'public'::regnamespace and c.relkind = 'r' order by c.relname`

export const tablesOf = (database: Queries): Promise<Table[]> => database.query<Table>(TABLES)

/**
 * Shared by all instances in the process and never reset, so generated texts and ids differ
 * between rows. At 7, a text column `label` gets `label 7` and a uuid ends in `000000000007`.
 */
let count = 0

function someValue(column: Column): unknown {
  count += 1
  // An empty array in PostgreSQL's notation. This comes before the switch, where `text[]` would
  // match no case and get 1.
  if (column.type.endsWith('[]')) return '{}'
  if (column.name === 'zone_polygon') return '"POLYGON((0 0, 1 0, 1 1, 0 0))"'
  switch (column.type) {
    case 'text':
      return column.choice ?? `${column.name} ${count}`
    case 'uuid':
      return `00000000-0000-4000-9000-${String(count).padStart(12, '0')}`
    case 'boolean':
      return false
    case 'json':
    case 'jsonb':
      return '{}'
    case 'date':
      return '2026-01-01'
    case 'timestamp with time zone':
      return '2026-01-01T00:00:00Z'
    default:
      return 1
  }
}

/** Rows of one store in whatever tables a test asks for, with the rows that they refer to. */
export class StoreRows {
  private readonly rows = new Map<string, Row>()
  private readonly tables: Map<string, Table>

  constructor(
    private readonly database: Queries,
    tables: Table[],
    /** The store, its owner, and rows that can't be made again. */
    knownRows: Record<string, Row>,
  ) {
    this.tables = new Map(tables.map((table) => [table.name, table]))
    for (const [name, row] of Object.entries(knownRows)) this.rows.set(name, row)
  }

  /** What a new row needs: references to this store's rows and a value for each column that must have one. */
  async draft(name: string, within: string[] = []): Promise<Row> {
    const table = this.tables.get(name)
    if (!table) throw new Error(`no table ${name}`)
    const draft: Row = {}
    for (const key of table.keys) {
      // Skips tables whose rows are still being drafted, the table itself included. If `a` refers
      // to `b` and `b` back to `a`, the two would otherwise call each other without end.
      if ([...within, name].includes(key.target)) continue
      const parent = await this.row(key.target, [...within, name])
      // A later key overwrites a column that an earlier one has set. The query sorts keys by their
      // number of columns, so the value from a two-column key wins over that from a single one.
      for (const [at, column] of key.columns.entries()) draft[column] = parent[key.target_columns[at] ?? 'id']
    }
    for (const column of table.columns) {
      // Columns that are nullable or have a default are left to the database. A null copied from a
      // parent counts as set, because the test is for undefined.
      if (column.needed && draft[column.name] === undefined) draft[column.name] = someValue(column)
    }
    return draft
  }

  /** The store's row of a table: one that is there already, else a new one. */
  async row(name: string, within: string[] = []): Promise<Row> {
    const knownRow = this.rows.get(name)
    if (knownRow) return knownRow
    const owned = this.tables.get(name)?.columns.some((column) => column.name === 'store_id')
    // Only tables with a `store_id` column are searched; for others a new row is made unless the
    // map holds one.
    const ownedRows = owned
      ? await this.database.query<Row>(`select * from ${name} where store_id = $1 limit 1`, [
          this.rows.get('stores')?.id,
        ])
      : []
    // `returning *` brings back what the database filled in, such as a generated id, which child
    // rows then copy.
    const [stored] = ownedRows.length
      ? ownedRows
      : await this.database.query<Row>(...insertion(name, await this.draft(name, within), ' returning *'))
    // An insert can succeed without returning a row, for instance when a `before` trigger returns
    // null.
    if (!stored) throw new Error(`${name} kept no row`)
    this.rows.set(name, stored)
    return stored
  }
}

export function insertion(table: string, row: Row, suffix = ''): [string, unknown[]] {
  const columns = Object.keys(row)
  // `{ x: 1, y: 2 }` gives `("x", "y") values ($1, $2)` with `[1, 2]`. An empty row needs `default
  // values`, as PostgreSQL rejects empty parentheses here.
  return columns.length
    ? [
        `insert into ${table} (${columns.map((one) => `"${one}"`).join(', ')}) values (${columns.map((_, at) => `$${at + 1}`).join(', ')})${suffix}`,
        Object.values(row),
      ]
    : [`insert into ${table} default values${suffix}`, []]
}
