/*
 * Sends rows as one JSON parameter that Postgres unpacks into the table; the first row's keys
 * choose the columns, so all rows need the same keys.
 */
import type { Queries, Row } from '../server/database/database.ts'

/** Stores rows of one shape in one statement. */
export async function insertRows(inside: Queries, table: string, rows: Row[]): Promise<void> {
  const [first] = rows
  if (!first) return
  const columns = Object.keys(first)
    .map((column) => `"${column}"`)
    .join(', ')
  await inside.query(
    `insert into ${table} (${columns}) select ${columns} from jsonb_populate_recordset(null::${table}, $1::text::jsonb)`,
    [JSON.stringify(rows)],
  )
}
