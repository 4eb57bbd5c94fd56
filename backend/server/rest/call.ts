import type { Caller, Queries } from '../database/database.ts'
import type { Catalogue, Procedure, Relation } from './catalogue.ts'
import { Failure } from './failure.ts'
import type { Query } from './parse.ts'
import { type Answer, answer, type Wishes } from './read.ts'
import { quoted, Statement } from './statement.ts'

/** The one procedure of that name that takes these parameters. */
export function procedureOf(catalogue: Catalogue, name: string, given: string[]): Procedure {
  const fitting = (catalogue.procedures.get(name) ?? []).filter(
    ({ inputs }) =>
      given.every((key) => inputs.some((input) => input.name === key)) &&
      inputs.every((input) => input.optional || given.includes(input.name)),
  )
  const [found, second] = fitting
  if (!found) {
    const called = given.length ? `(${given.join(', ')})` : ' without parameters'
    const searched = given.length
      ? ` with parameters ${given.join(', ')} or with a single unnamed json/jsonb parameter`
      : ' without parameters'
    const known = catalogue.procedures.get(name)?.[0]
    throw new Failure(
      404,
      'PGRST202',
      `Could not find the function public.${name}${called} in the schema cache`,
      `Searched for the function public.${name}${searched}, but no matches were found in the schema cache.`,
      known
        ? `Perhaps you meant to call the function public.${name}(${known.inputs.map((input) => input.name).join(', ')})`
        : null,
    )
  }
  if (second) {
    throw new Failure(
      300,
      'PGRST203',
      `Could not choose the best candidate function between: ${fitting.map((one) => `public.${name}(${one.inputs.map((input) => `${input.name} => ${input.type}`).join(', ')})`).join(', ')}`,
      null,
      'Try renaming the parameters or the function itself in the database so function overloading can be resolved',
    )
  }
  return found
}

/** The rows of a result as a relation, so that they can be filtered, ordered and chosen from. */
function relationOf(catalogue: Catalogue, { name, table, columns }: Procedure): Relation {
  const known = table ? catalogue.relations.get(table) : undefined
  if (known) return known
  return {
    schema: 'public',
    name,
    columns: new Map(columns.map((column) => [column.name, column])),
    primary: [],
    unique: [],
  }
}

export interface Call {
  procedure: Procedure
  /** The parameters as one JSON object. */
  parameters: string
  given: string[]
}

export async function callProcedure(
  inside: Queries,
  catalogue: Catalogue,
  role: Caller['role'],
  { procedure, parameters, given }: Call,
  query: Query,
  wishes: Wishes,
): Promise<Answer> {
  const statement = new Statement(catalogue, role, query)
  const types = procedure.inputs.filter((input) => given.includes(input.name))
  const passed = types.map(({ name }) => `${quoted(name)} => a.${quoted(name)}`).join(', ')
  const from = types.length
    ? `json_to_record(${statement.value(parameters, 'json')}) a(${types.map(({ name, type }) => `${quoted(name)} ${type}`).join(', ')}), lateral `
    : ''
  const call = `${from}public.${quoted(procedure.name)}(${passed})`
  if (procedure.kind === 'nothing') {
    await statement.run(inside, `select from ${call} c`)
    return { body: null, rows: 0, total: null, list: false }
  }
  if (procedure.kind === 'value') {
    const json = procedure.many ? `coalesce(json_agg(c.value), '[]')` : 'to_json(c.value)'
    const [found] = await statement.run<{ body: string | null; rows: number }>(
      inside,
      `select ${json}::text as body, ${procedure.many ? 'count(*)::int' : '1'} as rows from ${call} c(value)`,
    )
    const rows = found?.rows ?? 0
    return {
      body: wishes.rows ? (found?.body ?? 'null') : null,
      rows,
      total: wishes.count ? rows : null,
      list: procedure.many,
    }
  }
  const relation = relationOf(catalogue, procedure)
  const node = statement.root({ relation, table: procedure.table, from: 'called', open: true })
  // Evaluated once: counting the rows must not call it again.
  const rows = await answer(
    inside,
    statement,
    node,
    wishes,
    () =>
      `with called as materialized (select c.* from ${call} c${procedure.composite && !procedure.many ? ' where not c is null' : ''}) `,
  )
  if (procedure.many || rows.body === null) return rows
  return { ...rows, body: rows.rows ? rows.body.slice(1, -1) : 'null', list: false }
}
