/*
 * Builds and runs the SQL of one insert, update or delete, then shapes the answer. The statement
 * text comes from insert or update, or is written inline for a delete, and is wrapped as a CTE
 * called written from which the result is read. Request values are passed through statement.value,
 * while column names must be found in the relation before they are quoted into the SQL. Where the
 * role reads the table through another relation, written rows are looked up there by primary key.
 * The query node is shared and changed on the way: its filters choose the rows first and are
 * emptied before the result is read.
 */
import type { Caller, Queries } from '../database/database.ts'
import { isRecord } from '../json.ts'
import { type Catalogue, type Column, type Relation, readable } from './catalogue.ts'
import { Failure } from './failure.ts'
import type { Query } from './parse.ts'
import { type Answer, answer, type ResultParts } from './read.ts'
import { type Node, qualifiedName, quoted, Statement } from './statement.ts'

export interface Write {
  method: string
  /** The body as it came, so that large numbers keep their digits. */
  text: string
  /** On a conflict: merge into the row that is there, or leave it. */
  resolution: 'merge' | 'ignore' | null
  /** Columns that a row of many does not name get their default instead of null. */
  defaults: boolean
}

/**
 * The parsed rows serve for checks and for key names; the values written come from the text
 * itself. An empty array passes and gives no rows, while a lone object gives one row with single
 * set.
 */
function objects(text: string): { rows: Record<string, unknown>[]; single: boolean } {
  let body: unknown
  try {
    body = JSON.parse(text)
  } catch {
    throw new Failure(400, 'PGRST102', 'Empty or invalid json')
  }
  const rows: unknown[] = Array.isArray(body) ? body : [body]
  if (!rows.every(isRecord)) throw new Failure(400, 'PGRST102', 'All rows must be objects')
  return { rows, single: !Array.isArray(body) }
}

/**
 * Throws on the first name the relation lacks, so it also serves as a mere check where the result
 * is dropped.
 */
function columnsOf(relation: Relation, names: Iterable<string>): Column[] {
  return [...names].map((name) => {
    const column = relation.columns.get(name)
    if (!column) {
      throw new Failure(
        400,
        'PGRST204',
        `Could not find the '${name}' column of '${relation.name}' in the schema cache`,
      )
    }
    return column
  })
}

/**
 * Postgres needs this list of names and types after json_to_record, which returns untyped records.
 */
const typedColumnList = (columns: Column[]) =>
  columns.map((column) => `${quoted(column.name)} ${column.type}`).join(', ')
const columnList = (columns: string[]) => columns.map(quoted).join(', ')

function onConflictClause(relation: Relation, columns: Column[], target: string[], merge: boolean): string {
  if (!target.length) return ''
  // An index matches when it has exactly the target's columns, in whatever order. One without a
  // condition sorts first; a partial index can only be inferred when its condition is repeated
  // after the column list.
  const index = relation.unique
    .filter(
      (one) => one.columns.length === target.length && one.columns.every((name) => target.includes(name)),
    )
    .sort((a, b) => Number(a.condition !== null) - Number(b.condition !== null))[0]
  const on = ` on conflict (${columnList(target)})${index?.condition ? ` where ${index.condition}` : ''}`
  if (!merge) return `${on} do nothing`
  const changedColumns = columns.map(({ name }) => name).filter((name) => !target.includes(name))
  // When the row consists of target columns only, the first of them is set to itself. The
  // statement needs at least one assignment, and unlike do nothing, an update also returns the row
  // that was there.
  const sets = (changedColumns.length ? changedColumns : target.slice(0, 1)).map(
    (name) => `${quoted(name)} = excluded.${quoted(name)}`,
  )
  return `${on} do update set ${sets.join(', ')}`
}

/** The SQL of an insert up to its `returning`; null when there is nothing to insert. */
function insert(statement: Statement, relation: Relation, query: Query, write: Write): string | null {
  const { rows, single } = objects(write.text)
  if (!rows.length) return null
  // Without an explicit list, the columns are the union over all rows: [{"a":1},{"b":2}] writes a
  // and b, and each row gets null or the default for the one it lacks.
  const columns = columnsOf(relation, query.columns ?? new Set(rows.flatMap((row) => Object.keys(row))))
  const into = `insert into ${qualifiedName(relation)} as s0`
  // Without a resolution the target stays empty, no conflict clause is added, and a duplicate key
  // fails the insert.
  const target = write.resolution ? (query.onConflict ?? relation.primary) : []
  columnsOf(relation, target)
  const conflictClause = onConflictClause(relation, columns, target, write.resolution === 'merge')
  if (!columns.length) {
    if (rows.length > 1) throw new Failure(400, 'PGRST102', 'Several rows without any column')
    return `${into} default values${conflictClause}`
  }
  const names = columnList(columns.map((column) => column.name))
  // JSON.parse would round 9007199254740993 to 9007199254740992, so the original text is sent. A
  // single object is put in brackets because json_array_elements takes only arrays.
  const body = statement.value(single ? `[${write.text}]` : write.text, 'json')
  // A missing key makes the arrow operator yield SQL null, but an explicit null yields a JSON
  // null, which is not SQL null. So {"a":null} stores null and {} stores the default.
  const values = columns.map(({ name, standard }) =>
    write.defaults && standard && rows.some((row) => !(name in row))
      ? `case when e.raw -> ${statement.value(name)} is null then ${standard} else x.${quoted(name)} end`
      : `x.${quoted(name)}`,
  )
  return `${into} (${names}) select ${values.join(', ')} from json_array_elements(${body}) e(raw), json_to_record(e.raw) x(${typedColumnList(columns)})${conflictClause}`
}

function update(
  statement: Statement,
  relation: Relation,
  query: Query,
  write: Write,
  node: Node,
): string | null {
  const { rows } = objects(write.text)
  const [row] = rows
  if (!row || rows.length > 1) throw new Failure(400, 'PGRST102', 'An update takes one object')
  const columns = columnsOf(relation, query.columns ?? Object.keys(row))
  // An object without columns changes nothing; writeRows handles this null before it touches the
  // filters.
  if (!columns.length) return null
  const sets = columns.map(({ name }) => `${quoted(name)} = x.${quoted(name)}`).join(', ')
  const body = statement.value(write.text, 'json')
  // The filters refer to the table as s0, and writeRows has already refused an empty list, which
  // would leave a bare where.
  return `update ${qualifiedName(relation)} s0 set ${sets} from json_to_record(${body}) x(${typedColumnList(columns)}) where ${node.filters.join(' and ')}`
}

/** Inserts, updates or deletes rows, and returns them on request. */
export async function writeRows(
  inside: Queries,
  catalogue: Catalogue,
  role: Caller['role'],
  relation: Relation,
  query: Query,
  write: Write,
  parts: ResultParts,
): Promise<Answer> {
  const readableRelation = readable(catalogue, relation, role)
  const statement = new Statement(catalogue, role, query)
  const node = statement.root({ relation: readableRelation, table: relation.name, from: 'written' })
  if (write.method !== 'POST' && !node.filters.length) {
    throw new Failure(
      400,
      '21000',
      `${write.method === 'PATCH' ? 'UPDATE' : 'DELETE'} requires a WHERE clause`,
    )
  }
  const sql =
    write.method === 'POST'
      ? insert(statement, relation, query, write)
      : write.method === 'PATCH'
        ? update(statement, relation, query, write, node)
        : `delete from ${qualifiedName(relation)} s0 where ${node.filters.join(' and ')}`
  // An edit that changes nothing still returns its rows, so that callers can tell it from one that found none.
  if (!sql && write.method === 'PATCH' && (parts.rows || parts.count)) {
    // The filters are still in place here, so the untouched rows are read by the request's own
    // conditions.
    node.from = qualifiedName(readableRelation)
    return answer(inside, statement, node, parts)
  }
  if (!sql)
    return { body: parts.rows ? ['[]'] : null, rows: 0, total: parts.count ? 0 : null, list: parts.rows }
  // The rows are chosen by now: their new state need not fulfil the conditions any more.
  node.filters = []
  // Without a count the statement runs bare and returns no records, so rows is 0 whatever was
  // changed.
  if (!parts.rows) {
    const [result] = await statement.run<{ rows: number }>(
      inside,
      parts.count ? `with written as (${sql} returning 1) select count(*)::int as rows from written` : sql,
    )
    const rows = result?.rows ?? 0
    return { body: null, rows, total: parts.count ? rows : null, list: false }
  }
  const returning = (columns: string[]) =>
    `with written as (${sql} returning ${columns.map((name) => `s0.${quoted(name)}`).join(', ') || '1'}) `
  // What the CTE returns is enough when the table is read directly. A table without a primary key
  // also ends here, as its rows could not be found again.
  if (readableRelation === relation || !relation.primary.length) {
    return answer(inside, statement, node, parts, returning)
  }
  // What the table itself does not show is read where it is shown, by the keys of the rows written.
  const names = relation.primary
  const readByKeys = (keys: string) => {
    node.from = qualifiedName(readableRelation)
    node.filters = [
      `(${names.map((name) => `s0.${quoted(name)}`).join(', ')}) in (select ${columnList(names)} from ${keys})`,
    ]
  }
  // A delete and the outer select share one snapshot, so the select still sees the rows being
  // deleted. A second statement would no longer find them.
  if (write.method === 'DELETE') {
    readByKeys('written')
    return answer(inside, statement, node, parts, () => returning(names))
  }
  // The reverse of a delete: a select in the same statement would still see the old state, so the
  // write runs first and hands over its keys for a second statement.
  const [writtenRows] = await statement.run<{ keys: string }>(
    inside,
    `${returning(names)}select coalesce(json_agg(written), '[]')::text as keys from written`,
  )
  const keys = statement.value(writtenRows?.keys ?? '[]', 'json')
  const columns = columnsOf(relation, names)
  readByKeys(`json_to_recordset(${keys}) k(${typedColumnList(columns)})`)
  const [key, more] = columns
  // With a one-column key, rows come back in the order they were written: for keys 7 and 3, row 7
  // gets position 1 and row 3 position 2. Both sides are compared as text.
  if (key && !more) {
    node.defaultOrder = (alias) =>
      `(select n from json_array_elements(${keys}) with ordinality k(raw, n) where raw ->> ${statement.value(key.name)} = ${alias}.${quoted(key.name)}::text)`
    node.usedColumns.add(key.name)
  }
  return answer(inside, statement, node, parts)
}
