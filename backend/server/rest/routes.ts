import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { callerOf, Unauthorized } from '../caller.ts'
import { asCaller, type Caller, type Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { bodyLimitOf, hasHugeNumber, isRecord, listsTooMuch, nestsTooDeep, readBodyText } from '../json.ts'
import { OverLimit, requestCounterOf } from '../limits/request-counter.ts'
import { logFailure } from '../log.ts'
import { senderOf } from '../sender.ts'
import { encryptSecret } from '../vault.ts'
import { callProcedure, procedureOf } from './call.ts'
import { type Catalogue, Catalogues, readable, relationOf } from './catalogue.ts'
import { Failure, fromDatabase, tooIntricate } from './failure.ts'
import { parseQuery } from './parse.ts'
import { type Answer, answer } from './read.ts'
import { located, Statement } from './statement.ts'
import { writeRows } from './write.ts'

const METHODS = new Set(['GET', 'HEAD', 'POST', 'PATCH', 'DELETE'])
/** Signed-in clients name thousands of rows in one URL. */
const VISITOR_URL_LENGTH = 32 * 1024
/** Error codes that suggest a stale schema cache. */
const DOUBTFUL = new Set(['PGRST200', 'PGRST202', 'PGRST204', 'PGRST205', '42P01', '42703', '42883', '42P10'])

interface Asked {
  method: string
  /** A table's name, or a procedure's. */
  name: string
  procedure: boolean
  parameters: [string, string][]
  text: string
  prefer: Set<string>
  /** Exactly one row is wanted, as an object. */
  single: boolean
}

const isTooCostly = (json: string) => nestsTooDeep(json) || hasHugeNumber(json) || listsTooMuch(json)

async function asked(request: Request, caller: Caller, name: string, procedure: boolean): Promise<Asked> {
  const { method, headers } = request
  if (!METHODS.has(method) || (procedure && (method === 'PATCH' || method === 'DELETE'))) {
    throw new Failure(405, 'PGRST117', `Unsupported HTTP method: ${method}`)
  }
  if (caller.role === 'anon' && request.url.length > VISITOR_URL_LENGTH) throw tooIntricate()
  const mark = request.url.indexOf('?')
  const parameters = mark < 0 ? [] : [...new URLSearchParams(request.url.slice(mark + 1))]
  const text = method === 'GET' || method === 'HEAD' ? '' : await readBodyText(request, bodyLimitOf(caller))
  if (isTooCostly(text)) throw tooIntricate()
  return {
    method,
    name,
    procedure,
    parameters,
    text,
    prefer: new Set((headers.get('prefer') ?? '').split(',').map((wish) => wish.trim())),
    single: headers.get('accept')?.includes('application/vnd.pgrst.object+json') ?? false,
  }
}

function call(catalogue: Catalogue, { method, name, parameters, text }: Asked) {
  if (method === 'POST') {
    let body: unknown
    try {
      body = text ? JSON.parse(text) : {}
    } catch {
      throw new Failure(400, 'PGRST102', 'Empty or invalid json')
    }
    if (!isRecord(body)) throw new Failure(400, 'PGRST102', 'The parameters must be one object')
    const given = Object.keys(body)
    return {
      call: { procedure: procedureOf(catalogue, name, given), parameters: text || '{}', given },
      query: parseQuery(parameters),
    }
  }
  const inputs = new Set(
    (catalogue.procedures.get(name) ?? []).flatMap((one) => one.inputs.map((i) => i.name)),
  )
  const own = parameters.filter(([key]) => inputs.has(key))
  const given = own.map(([key]) => key)
  const procedure = procedureOf(catalogue, name, given)
  const values = own.map(([key, value]) => {
    const json = /^jsonb?$/.test(procedure.inputs.find((input) => input.name === key)?.type ?? '')
    if (json && isTooCostly(value)) throw tooIntricate()
    return `${JSON.stringify(key)}:${json ? value : JSON.stringify(value)}`
  })
  return {
    call: { procedure, parameters: `{${values.join(',')}}`, given },
    query: parseQuery(parameters.filter(([key]) => !inputs.has(key))),
  }
}

/** A secret that a procedure keeps under a name reaches the database encrypted: only the server has the key. */
function withSealedSecret(backend: Backend, text: string): string {
  if (!text.includes('"p_secret"')) return text
  try {
    const given = JSON.parse(text)
    const { p_secret: secret, p_agency_id: agency, p_provider: provider, p_alias: alias } = given
    // An agency's is named as in `app.agency_secret_name`.
    const name = agency ? `agency_${String(agency).toLowerCase()}_${provider}_${alias}` : given.p_name
    if (typeof secret !== 'string' || typeof name !== 'string') return text
    return JSON.stringify({ ...given, p_secret: encryptSecret(backend, name, secret) })
  } catch {
    return text
  }
}

async function work(
  inside: Queries,
  catalogue: Catalogue,
  role: Caller['role'],
  ask: Asked,
): Promise<Answer> {
  const { method, prefer } = ask
  const count = ['count=exact', 'count=planned', 'count=estimated'].some((wish) => prefer.has(wish))
  if (ask.procedure) {
    const { call: made, query } = call(catalogue, ask)
    const rows = method !== 'HEAD' && !prefer.has('return=minimal')
    return callProcedure(inside, catalogue, role, made, query, { rows, count })
  }
  const relation = relationOf(catalogue, ask.name)
  const query = parseQuery(ask.parameters)
  if (method === 'GET' || method === 'HEAD') {
    const shown = readable(catalogue, relation, role)
    const statement = new Statement(catalogue, role, query)
    const node = statement.root({ relation: shown, table: relation.name, from: located(shown) })
    return answer(inside, statement, node, { rows: method === 'GET', count })
  }
  const write = {
    method,
    text: ask.text,
    resolution: prefer.has('resolution=merge-duplicates')
      ? ('merge' as const)
      : prefer.has('resolution=ignore-duplicates')
        ? ('ignore' as const)
        : null,
    defaults: prefer.has('missing=default'),
  }
  const wishes = { rows: prefer.has('return=representation'), count }
  return writeRows(inside, catalogue, role, relation, query, write, wishes)
}

/** Procedures are called by POST whether they read or write, so their declaration decides. */
/** What the till asks for between the first item and the receipt. */
const SALE_STEPS = new Set([
  'compute_checkout_totals',
  'create_pos_sale',
  'hold_checkout_offers',
  'pick_payment',
  'release_checkout_holds',
  'stop_payment_wait',
])

/** The totals are asked for after every change of a cart, and change nothing that anybody sees. */
const READS = new Set(['compute_checkout_totals'])

function isWrite(catalogue: Catalogue, { method, name, procedure }: Asked): boolean {
  if (procedure && READS.has(name)) return false
  if (procedure) return catalogue.procedures.get(name)?.some(({ writes }) => writes) ?? false
  return method !== 'GET' && method !== 'HEAD'
}

/** One row as an object, or the error that `single()` expects; thrown in the transaction, it rolls back a write. */
function only(found: Answer): Answer {
  if (found.body === null || !found.list) return found
  if (found.rows !== 1) {
    throw new Failure(
      406,
      'PGRST116',
      'Cannot coerce the result to a single JSON object',
      `The result contains ${found.rows} rows`,
    )
  }
  return { ...found, body: found.body.slice(1, -1) }
}

function respond(ask: Asked, { body, rows, total }: Answer): Response {
  const offset = Number(ask.parameters.find(([key]) => key === 'offset')?.[1] ?? 0)
  const headers = new Headers({
    'content-range': `${rows ? `${offset}-${offset + rows - 1}` : '*'}/${total ?? '*'}`,
  })
  const created = ask.method === 'POST' && !ask.procedure
  if (body === null) {
    const status = ask.method === 'HEAD' ? 200 : created ? 201 : 204
    return new Response(null, { status, headers })
  }
  headers.set('content-type', 'application/json; charset=utf-8')
  const part = ask.method === 'GET' && total !== null && rows < total
  return new Response(body, { status: created ? 201 : part ? 206 : 200, headers })
}

function refuse({ status, code, message, details, hint }: Failure, method: string): Response {
  // Without a body the client takes a 404 for an empty success.
  if (method === 'HEAD') return new Response(null, { status: status === 404 ? 400 : status })
  return Response.json({ code, message, details, hint }, { status })
}

/** The REST and RPC endpoints. */
export function restRoutes(backend: Backend): Hono {
  const catalogues = new Catalogues(backend.database)
  const counter = requestCounterOf(backend.database)

  async function handle(
    request: Request,
    name: string,
    procedure: boolean,
    sender?: string,
  ): Promise<Response> {
    let caller: Caller | null = null
    try {
      caller = await callerOf(request, backend)
      const { role } = caller
      const ask = await asked(request, caller, name, procedure)
      if (procedure) ask.text = withSealedSecret(backend, ask.text)
      const catalogue = await catalogues.current()
      const storeContext = request.headers.get('x-store-context')
      const isSale = procedure && SALE_STEPS.has(name)
      await counter.admit(caller, storeContext, isWrite(catalogue, ask) ? 'write' : 'read', isSale)
      const found = await asCaller(
        backend.database,
        caller,
        storeContext,
        async (inside) => {
          const done = await work(inside, catalogue, role, ask)
          return ask.single ? only(done) : done
        },
        sender,
        request.headers.get('user-agent'),
      )
      return respond(ask, found)
    } catch (error) {
      if (error instanceof Unauthorized) return Response.json(error.body, { status: error.status })
      if (error instanceof OverLimit) {
        const refusal = refuse(new Failure(error.status, error.code, error.message), request.method)
        refusal.headers.set('retry-after', String(error.retryAfter))
        return refusal
      }
      if (error instanceof HttpError)
        return refuse(new Failure(error.status, error.code, error.message), request.method)
      const failure = error instanceof Failure ? error : fromDatabase(error, caller?.role !== 'anon')
      if (!failure) {
        logFailure(name, error)
        return refuse(new Failure(500, 'XX000', 'The backend failed to answer'), request.method)
      }
      if (DOUBTFUL.has(failure.code)) catalogues.doubt()
      return refuse(failure, request.method)
    }
  }

  const routes = new Hono()
  routes.all('/rpc/:name', (c) => handle(c.req.raw, c.req.param('name'), true, senderOf(c, backend.settings)))
  routes.all('/:name', (c) => handle(c.req.raw, c.req.param('name'), false, senderOf(c, backend.settings)))
  return routes
}
