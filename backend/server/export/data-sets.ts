import { setImmediate } from 'node:timers/promises'
import { protectFromSpreadsheet } from '../../../src/foundation/files/spreadsheet-text.ts'
import type { Queries } from '../database/database.ts'
import { createRedactor } from './redact.ts'

const BATCH_ROWS = 1000

interface Column {
  name: string
  /** The name as an SQL identifier. */
  quoted: string
  type: string
}

export interface DataSet {
  file: string
  table: string
  condition: string
  columns: Column[]
  key: Column[] | null
  secretNames: string
}

const COLUMN = `json_build_object('name', a.attname, 'quoted', quote_ident(a.attname), 'type', format_type(a.atttypid, null))`
const ROW_ADDRESS: Column[] = [{ name: 'ctid', quoted: 'ctid', type: 'tid' }]

export function listDataSets(database: Queries): Promise<DataSet[]> {
  return database.query<DataSet>(
    `select x.area || '/' || x.name || '.csv' as file, c.oid::regclass::text as table, x.condition,
       app.secret_name_pattern() as "secretNames",
       (select json_agg(${COLUMN} order by a.attnum) from pg_attribute a
        where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped and a.attname !~ app.secret_name_pattern()
          and (has_column_privilege('authenticated', c.oid, a.attnum, 'select')
            or not has_any_column_privilege('authenticated', c.oid, 'select'))) as columns,
       (select json_agg(${COLUMN} order by array_position(k.conkey, a.attnum)) from pg_constraint k
        join pg_attribute a on a.attrelid = c.oid and a.attnum = any (k.conkey)
        where k.conrelid = c.oid and k.contype = 'p') as key
     from app.export_tables() x join pg_class c on c.oid = quote_ident(x.name)::regclass order by x.rank, x.name`,
  )
}

/** Counts a store's rows, but no further than the limit. */
export async function hasMoreRowsThan(database: Queries, storeId: string, limit: number): Promise<boolean> {
  let rowsLeft = limit
  for (const { table, condition } of await listDataSets(database)) {
    const [count] = await database.query<{ rows: number }>(
      `select count(*)::integer as rows from (select from ${table} t where ${condition} limit $2) counted`,
      [storeId, rowsLeft + 1],
    )
    rowsLeft -= count?.rows ?? 0
    if (rowsLeft < 0) return true
    await setImmediate()
  }
  return false
}

/** Everything is read as text, which keeps the digits of amounts; times are ISO 8601 and lists JSON. */
const asText = ({ quoted, type }: Column) =>
  /^timestamp|\[\]$/.test(type) ? `to_json(t.${quoted}) #>> '{}'` : `t.${quoted}::text`

export const csvLine = (cells: (string | null)[]) =>
  `${cells
    .map((cell) => protectFromSpreadsheet(cell ?? ''))
    .map((cell) => (/[",\n\r]/.test(cell) ? `"${cell.replaceAll('"', '""')}"` : cell))
    .join(',')}\r\n`

/** Yields a store's rows of one data set as CSV lines, a batch at a time. */
export async function* readBatches(
  database: Queries,
  storeId: string,
  dataSet: DataSet,
): AsyncGenerator<string[]> {
  const key = dataSet.key ?? ROW_ADDRESS
  const order = key.map(({ quoted }) => `t.${quoted}`).join(', ')
  const afterCursor = `and (${order}) > (${key.map(({ type }, at) => `$${at + 2}::text::${type}`).join(', ')})`
  const redactor = createRedactor(dataSet.secretNames)
  const redactions = dataSet.columns.map(({ type }) =>
    /^jsonb?$/.test(type) ? redactor.json : redactor.text,
  )
  let cursor: (string | null)[] = []
  for (;;) {
    const [batch] = await database.query<{ rows: (string | null)[][] | null }>(
      `select json_agg(array[${[...key, ...dataSet.columns].map(asText).join(', ')}] order by ${order}) as rows
       from (select ${dataSet.key ? '' : 'ctid, '}* from ${dataSet.table} t
         where (${dataSet.condition}) ${cursor.length > 0 ? afterCursor : ''} order by ${order} limit ${BATCH_ROWS}) t`,
      [storeId, ...cursor],
    )
    const rows = batch?.rows ?? []
    yield rows.map((row) =>
      csvLine(
        redactions.map((redact, at) => {
          const cell = row[key.length + at]
          return cell ? redact(cell) : null
        }),
      ),
    )
    // The embedded database holds the whole process while it works: requests get their turn here.
    await setImmediate()
    if (rows.length < BATCH_ROWS) return
    cursor = rows.at(-1)?.slice(0, key.length) ?? []
  }
}
