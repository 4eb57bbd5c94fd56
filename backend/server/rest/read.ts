import type { Queries } from '../database/database.ts'
import { jsonRows } from '../database/json-rows.ts'
import { Failure } from './failure.ts'
import type { Node, Statement } from './statement.ts'

/** In characters. */
const PIECE = 4_000_000
/** In bytes; a browser can't do much with a longer one either. `app.counted` has the same limit. */
const LONGEST = 64_000_000

export interface Answer {
  /** JSON, a long one in pieces; null where nothing was asked for. */
  body: string[] | null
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
  is_long: boolean | null
}

/**
 * Runs a select that gives one row with `body`, `rows` and `total`. A long body comes in pieces, so that the server's one
 * thread answers others in between.
 */
export async function inPieces(inside: Queries, statement: Statement, start: string, select: string) {
  const pieces = await statement.run<ResultRow>(
    inside,
    `${start}select rows, total, octet_length(body) > ${LONGEST} as is_long, case when octet_length(body) < ${PIECE} then body
       when octet_length(body) <= ${LONGEST} then substr(body, 1 + piece * ${PIECE}, ${PIECE}) end as body
     from (${select} offset 0) result,
       generate_series(0, case when octet_length(body) <= ${LONGEST} then octet_length(body) / ${PIECE} else 0 end) piece
     order by piece`,
  )
  const [first] = pieces
  if (first?.is_long) {
    const message = 'The response would be longer than 64 MB. Ask for fewer rows or columns.'
    throw new Failure(400, '54000', message)
  }
  return first && { ...first, body: first.body === null ? null : pieces.map(({ body }) => body ?? '') }
}

/** The JSON of the only row in a list. */
export const onlyRow = (list: string[]): string[] => [list.join('').slice(1, -1)]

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
  const select = rows
    ? `select coalesce(json_agg(r), '[]')::text as body, count(*)::int as rows, ${parts.count && statement.paged(node) ? statement.total(node) : 'null::int'} as total from ${jsonRows(rows)}`
    : `select null::text as body, 0 as rows, ${statement.total(node)} as total`
  const result = await inPieces(inside, statement, start, select)
  if (!result) throw new Error('the database gave no answer')
  return { ...result, list: result.body !== null, total: parts.count ? (result.total ?? result.rows) : null }
}
