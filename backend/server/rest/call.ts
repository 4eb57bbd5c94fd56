/*
 * Picks the database function that fits a request's parameter names and runs it as one statement.
 * `callProcedure` expects a procedure that is already resolved, as `procedureOf` returns it, and
 * shapes the answer by its kind: nothing, plain values or rows. Rows are treated like those of a
 * table, so the query's options can apply to them.
 */
import type { Caller, Queries } from '../database/database.ts'
import type { Catalogue, Procedure, Relation } from './catalogue.ts'
import { Failure } from './failure.ts'
import type { Query } from './parse.ts'
import { type Answer, answer, inPieces, onlyRow, type ResultParts } from './read.ts'
import { quoted, Statement } from './statement.ts'

/** The one procedure of that name that takes these parameters. */
export function procedureOf(catalogue: Catalogue, name: string, parameterNames: string[]): Procedure {
  // An overload fits if it knows every name passed and every input without a default is passed.
  // With inputs `a` and an optional `b`, the names [a] and [a, b] fit, but [b] and [a, c] don't.
  const candidates = (catalogue.procedures.get(name) ?? []).filter(
    ({ inputs }) =>
      parameterNames.every((key) => inputs.some((input) => input.name === key)) &&
      inputs.every((input) => input.optional || parameterNames.includes(input.name)),
  )
  const [procedure, second] = candidates
  if (!procedure) {
    const signature = parameterNames.length ? `(${parameterNames.join(', ')})` : ' without parameters'
    const searchedFor = parameterNames.length
      ? ` with parameters ${parameterNames.join(', ')} or with a single unnamed json/jsonb parameter`
      : ' without parameters'
    const namesake = catalogue.procedures.get(name)?.[0]
    throw new Failure(
      404,
      'PGRST202',
      `Could not find the function public.${name}${signature} in the schema cache`,
      `Searched for the function public.${name}${searchedFor}, but no matches were found in the schema cache.`,
      namesake
        ? `Perhaps you meant to call the function public.${name}(${namesake.inputs.map((input) => input.name).join(', ')})`
        : null,
    )
  }
  // Defaults can make two overloads fit: [a] matches both f(a) and f(a, b default 1), and nothing
  // here prefers one.
  if (second) {
    throw new Failure(
      300,
      'PGRST203',
      `Could not choose the best candidate function between: ${candidates.map((one) => `public.${name}(${one.inputs.map((input) => `${input.name} => ${input.type}`).join(', ')})`).join(', ')}`,
      null,
      'Try renaming the parameters or the function itself in the database so function overloading can be resolved',
    )
  }
  return procedure
}

/** The rows of a result as a relation, so that they can be filtered, ordered and chosen from. */
function relationOf(catalogue: Catalogue, { name, table, columns }: Procedure): Relation {
  // Rows of a known table keep that table's relation with its keys; other results get a makeshift
  // one from their output columns.
  const tableRelation = table ? catalogue.relations.get(table) : undefined
  if (tableRelation) return tableRelation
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
  parameterNames: string[]
}

export async function callProcedure(
  inside: Queries,
  catalogue: Catalogue,
  role: Caller['role'],
  { procedure, parameters, parameterNames }: Call,
  query: Query,
  parts: ResultParts,
): Promise<Answer> {
  const statement = new Statement(catalogue, role, query)
  // Inputs that were not passed stay out of the call, so that PostgreSQL fills in their defaults.
  const passedInputs = procedure.inputs.filter((input) => parameterNames.includes(input.name))
  const argumentList = passedInputs.map(({ name }) => `${quoted(name)} => a.${quoted(name)}`).join(', ')
  // Converts the JSON to the declared types. Quoting aside, an input `n` of type integer gives
  // `json_to_record(…) a(n integer), lateral public.f(n => a.n)`; `lateral` lets the call refer to
  // `a`.
  const from = passedInputs.length
    ? `json_to_record(${statement.value(parameters, 'json')}) a(${passedInputs.map(({ name, type }) => `${quoted(name)} ${type}`).join(', ')}), lateral `
    : ''
  const call = `${from}public.${quoted(procedure.name)}(${argumentList})`
  if (procedure.kind === 'nothing') {
    // Selects no columns: the function runs just for its effect.
    await statement.run(inside, `select from ${call} c`)
    return { body: null, rows: 0, total: null, list: false }
  }
  if (procedure.kind === 'value') {
    // `json_agg` over no rows is null, hence the fallback to an empty list.
    const json = procedure.many ? `coalesce(json_agg(c.value), '[]')` : 'to_json(c.value)'
    const result = await inPieces(
      inside,
      statement,
      '',
      `select ${json}::text as body, ${procedure.many ? 'count(*)::int' : '1'} as rows, null::int as total from ${call} c(value)`,
    )
    const rows = result?.rows ?? 0
    // The function has run even if neither rows nor a count were asked for.
    return {
      body: parts.rows ? (result?.body ?? ['null']) : null,
      rows,
      total: parts.count ? rows : null,
      list: procedure.many,
    }
  }
  const relation = relationOf(catalogue, procedure)
  // `from` must match the name of the `with` query below. That query drops a row whose fields are
  // all null when a function returns one composite value, because this is how PostgreSQL presents
  // a missing row.
  const node = statement.root({ relation, table: procedure.table, from: 'called', open: true })
  // Evaluated once: counting the rows must not call it again.
  const rows = await answer(
    inside,
    statement,
    node,
    parts,
    () =>
      `with called as materialized (select c.* from ${call} c${procedure.composite && !procedure.many ? ' where not c is null' : ''}) `,
  )
  if (procedure.many || rows.body === null) return rows
  // A function that returns a single row answers with that row itself, or with `null` if it is
  // missing or filtered out.
  return { ...rows, body: rows.rows ? onlyRow(rows.body) : ['null'], list: false }
}
