import type { Queries } from '../server/database/database.ts'
import { BY_NAME, BY_PROCEDURE, BY_TYPE } from './procedure-arguments.ts'

/** One request. `@name` in its path and body is filled in from the world's targets. */
export interface Attempt {
  method: string
  path: string
  body?: object
}

export function requestOf(
  attempt: Attempt,
  token: string,
  targets: Record<string, string>,
  context = '@store',
) {
  const fill = (text: string) =>
    text.replaceAll(/(?<![a-z])@(?:\{(\w+)\}|(\w+))/g, (_, braced?: string, bare = '') => {
      const name = braced ?? bare
      const target = targets[name]
      if (!target) throw new Error(`Nothing stands for @${name}`)
      return target
    })
  return new Request(`http://merovant.test${fill(attempt.path)}`, {
    method: attempt.method,
    headers: { authorization: `Bearer ${token}`, 'x-store-context': fill(context) },
    body: attempt.body && fill(JSON.stringify(attempt.body)),
  })
}

interface Signature {
  name: string
  inputs: { name: string; type: string; optional: boolean }[]
}

/** A call of each procedure that a client role may execute. */
export async function procedureCalls(database: Queries): Promise<Map<string, Attempt>> {
  // Defaults belong to the last parameters: with 5 parameters and 2 defaults, the 4th and 5th are
  // optional.
  const signatures = await database.query<Signature>(
    `select proname as name, (select coalesce(json_agg(json_build_object('name', proargnames[n],
         'type', format_type(proargtypes[n - 1], null), 'optional', n > pronargs - pronargdefaults)), '[]')
       from generate_series(1, pronargs) n) as inputs
     from pg_proc where pronamespace = 'public'::regnamespace
       and (has_function_privilege('anon', oid, 'execute') or has_function_privilege('authenticated', oid, 'execute'))`,
  )
  return new Map(
    signatures.map(({ name, inputs }, at) => {
      if (signatures.findIndex((one) => one.name === name) < at)
        throw new Error(`${name} is overloaded: only one form would be tried`)
      // Values for one procedure win over the general ones. `p_store_id` is looked up as
      // `store_id`, and an optional parameter without a value stays undefined, which JSON leaves
      // out, so that its default applies.
      const values = { ...BY_NAME, ...BY_PROCEDURE[name] }
      const inputValues = inputs.map(({ name, type, optional }) => {
        const key = name.replace(/^p_/, '')
        return [name, key in values ? values[key] : optional ? undefined : (BY_TYPE[type] ?? [])]
      })
      return [name, { method: 'POST', path: `/rest/v1/rpc/${name}`, body: Object.fromEntries(inputValues) }]
    }),
  )
}
