import type { Queries } from '../database/database.ts'
import type { Node, Statement } from './statement.ts'

export interface Answer {
  /** JSON; null where nothing was asked for. */
  body: string | null
  rows: number
  total: number | null
  /** Whether the body is a list of rows. */
  list: boolean
}
export interface ResultParts {
  rows: boolean
  count: boolean
}

interface ResultRow {
  body: string | null
  rows: number
  total: number | null
}

/** Asks for the rows of a node, their count or both; `prefix` begins the statement, knowing the columns it must give. */
export async function answer(
  inside: Queries,
  statement: Statement,
  node: Node,
  parts: ResultParts,
  prefix: (columns: string[]) => string = () => '',
): Promise<Answer> {
  const rows = parts.rows ? statement.rows(node) : null
  const start = prefix([...node.usedColumns])
  const sql = rows
    ? `${start}select coalesce(json_agg(r), '[]')::text as body, count(*)::int as rows, ${parts.count && statement.paged(node) ? statement.total(node) : 'null::int'} as total from (${rows}) r`
    : `${start}select null::text as body, 0 as rows, ${statement.total(node)} as total`
  const [result] = await statement.run<ResultRow>(inside, sql)
  if (!result) throw new Error('the database gave no answer')
  return { ...result, list: result.body !== null, total: parts.count ? (result.total ?? result.rows) : null }
}
