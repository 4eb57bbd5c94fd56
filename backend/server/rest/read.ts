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
export interface Wishes {
  rows: boolean
  count: boolean
}

interface Found {
  body: string | null
  rows: number
  total: number | null
}

/** Asks for the rows of a node, their count or both; `before` begins the statement, knowing the columns it must give. */
export async function answer(
  inside: Queries,
  statement: Statement,
  node: Node,
  wishes: Wishes,
  before: (columns: string[]) => string = () => '',
): Promise<Answer> {
  const rows = wishes.rows ? statement.rows(node) : null
  const start = before([...node.used])
  const sql = rows
    ? `${start}select coalesce(json_agg(r), '[]')::text as body, count(*)::int as rows, ${wishes.count && statement.paged(node) ? statement.total(node) : 'null::int'} as total from (${rows}) r`
    : `${start}select null::text as body, 0 as rows, ${statement.total(node)} as total`
  const [found] = await statement.run<Found>(inside, sql)
  if (!found) throw new Error('the database gave no answer')
  return { ...found, list: found.body !== null, total: wishes.count ? (found.total ?? found.rows) : null }
}
