import type { Caller, Queries } from '../database/database.ts'
import { isRecord } from '../json.ts'
import { type Catalogue, type Column, type Relation, readable } from './catalogue.ts'
import { Failure } from './failure.ts'
import type { Query } from './parse.ts'
import { type Answer, answer, type Wishes } from './read.ts'
import { located, type Node, quoted, Statement } from './statement.ts'

export interface Write {
  method: string
  /** The body as it came, so that large numbers keep their digits. */
  text: string
  /** On a conflict: merge into the row that is there, or leave it. */
  resolution: 'merge' | 'ignore' | null
  /** Columns that a row of many does not name get their default instead of null. */
  defaults: boolean
}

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

const typed = (columns: Column[]) =>
  columns.map((column) => `${quoted(column.name)} ${column.type}`).join(', ')
const listed = (columns: string[]) => columns.map(quoted).join(', ')

function conflict(relation: Relation, columns: Column[], target: string[], merge: boolean): string {
  if (!target.length) return ''
  const index = relation.unique
    .filter(
      (one) => one.columns.length === target.length && one.columns.every((name) => target.includes(name)),
    )
    .sort((a, b) => Number(a.condition !== null) - Number(b.condition !== null))[0]
  const on = ` on conflict (${listed(target)})${index?.condition ? ` where ${index.condition}` : ''}`
  if (!merge) return `${on} do nothing`
  const changed = columns.map(({ name }) => name).filter((name) => !target.includes(name))
  const sets = (changed.length ? changed : target.slice(0, 1)).map(
    (name) => `${quoted(name)} = excluded.${quoted(name)}`,
  )
  return `${on} do update set ${sets.join(', ')}`
}

/** The SQL of an insert up to its `returning`; null when there is nothing to insert. */
function insert(statement: Statement, relation: Relation, query: Query, write: Write): string | null {
  const { rows, single } = objects(write.text)
  if (!rows.length) return null
  const columns = columnsOf(relation, query.columns ?? new Set(rows.flatMap((row) => Object.keys(row))))
  const into = `insert into ${located(relation)} as s0`
  const target = write.resolution ? (query.onConflict ?? relation.primary) : []
  columnsOf(relation, target)
  const ending = conflict(relation, columns, target, write.resolution === 'merge')
  if (!columns.length) {
    if (rows.length > 1) throw new Failure(400, 'PGRST102', 'Several rows without any column')
    return `${into} default values${ending}`
  }
  const names = listed(columns.map((column) => column.name))
  const body = statement.value(single ? `[${write.text}]` : write.text, 'json')
  const values = columns.map(({ name, standard }) =>
    write.defaults && standard && rows.some((row) => !(name in row))
      ? `case when e.raw -> ${statement.value(name)} is null then ${standard} else x.${quoted(name)} end`
      : `x.${quoted(name)}`,
  )
  return `${into} (${names}) select ${values.join(', ')} from json_array_elements(${body}) e(raw), json_to_record(e.raw) x(${typed(columns)})${ending}`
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
  if (!columns.length) return null
  const sets = columns.map(({ name }) => `${quoted(name)} = x.${quoted(name)}`).join(', ')
  const body = statement.value(write.text, 'json')
  return `update ${located(relation)} s0 set ${sets} from json_to_record(${body}) x(${typed(columns)}) where ${node.filters.join(' and ')}`
}

/** Inserts, updates or deletes rows, and returns them on request. */
export async function writeRows(
  inside: Queries,
  catalogue: Catalogue,
  role: Caller['role'],
  relation: Relation,
  query: Query,
  write: Write,
  wishes: Wishes,
): Promise<Answer> {
  const shown = readable(catalogue, relation, role)
  const statement = new Statement(catalogue, role, query)
  const node = statement.root({ relation: shown, table: relation.name, from: 'written' })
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
        : `delete from ${located(relation)} s0 where ${node.filters.join(' and ')}`
  // An edit that changes nothing still returns its rows, so that callers can tell it from one that found none.
  if (!sql && write.method === 'PATCH' && (wishes.rows || wishes.count)) {
    node.from = located(shown)
    return answer(inside, statement, node, wishes)
  }
  if (!sql)
    return { body: wishes.rows ? '[]' : null, rows: 0, total: wishes.count ? 0 : null, list: wishes.rows }
  // The rows are chosen by now: their new state need not fulfil the conditions any more.
  node.filters = []
  if (!wishes.rows) {
    const [found] = await statement.run<{ rows: number }>(
      inside,
      wishes.count ? `with written as (${sql} returning 1) select count(*)::int as rows from written` : sql,
    )
    const rows = found?.rows ?? 0
    return { body: null, rows, total: wishes.count ? rows : null, list: false }
  }
  const returning = (columns: string[]) =>
    `with written as (${sql} returning ${columns.map((name) => `s0.${quoted(name)}`).join(', ') || '1'}) `
  if (shown === relation || !relation.primary.length) {
    return answer(inside, statement, node, wishes, returning)
  }
  // What the table itself does not show is read where it is shown, by the keys of the rows written.
  const names = relation.primary
  const keyed = (keys: string) => {
    node.from = located(shown)
    node.filters = [
      `(${names.map((name) => `s0.${quoted(name)}`).join(', ')}) in (select ${listed(names)} from ${keys})`,
    ]
  }
  if (write.method === 'DELETE') {
    keyed('written')
    return answer(inside, statement, node, wishes, () => returning(names))
  }
  const [written] = await statement.run<{ keys: string }>(
    inside,
    `${returning(names)}select coalesce(json_agg(written), '[]')::text as keys from written`,
  )
  const keys = statement.value(written?.keys ?? '[]', 'json')
  const columns = columnsOf(relation, names)
  keyed(`json_to_recordset(${keys}) k(${typed(columns)})`)
  const [key, more] = columns
  if (key && !more) {
    node.given = (alias) =>
      `(select n from json_array_elements(${keys}) with ordinality k(raw, n) where raw ->> ${statement.value(key.name)} = ${alias}.${quoted(key.name)}::text)`
    node.used.add(key.name)
  }
  return answer(inside, statement, node, wishes)
}
