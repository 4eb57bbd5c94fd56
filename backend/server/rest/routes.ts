/*
 * Serves the table and procedure endpoints: each request passes through `handle`, which turns it
 * into an `Operation`, runs it in one transaction and answers with JSON or an error of the same
 * shape. The steps build on each other: the caller decides the body limit, the operation and the
 * catalogue decide whether the request counts as a read or a write, and admission comes before the
 * database work. `execute` then picks between a procedure call, a read and a write. Failures from
 * any step end in the one catch, which translates them. The catalogue cache and the request
 * counter are shared by all requests of the same routes.
 */
import { setImmediate } from 'node:timers/promises'
import { Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { callerOf, Unauthorized } from '../caller.ts'
import { asCaller, type Caller, type Queries } from '../database/database.ts'
import { identifySender } from '../database/sender.ts'
import { HttpError } from '../edge-function.ts'
import { bodyLimitOf, hasHugeNumber, isRecord, listsTooMuch, nestsTooDeep, readBodyText } from '../json.ts'
import { holdInMemory } from '../limits/held-memory.ts'
import { requestCounterOf } from '../limits/request-counter.ts'
import { logFailure } from '../log.ts'
import { senderOf } from '../sender.ts'
import { encryptSecret } from '../vault.ts'
import { callProcedure, procedureOf } from './call.ts'
import { type Catalogue, Catalogues, readable, relationOf } from './catalogue.ts'
import { Failure, fromDatabase, tooIntricate } from './failure.ts'
import { parseQuery } from './parse.ts'
import { type Answer, answer, onlyRow } from './read.ts'
import { qualifiedName, Statement } from './statement.ts'
import { writeRows } from './write.ts'

/**
 * HEAD runs like GET with the rows left out. PUT is missing, so it is answered with 405.
 */
const METHODS = new Set(['GET', 'HEAD', 'POST', 'PATCH', 'DELETE'])
/** Signed-in clients name thousands of rows in one URL. */
const VISITOR_URL_LENGTH = 32 * 1024
/** Error codes that suggest a stale schema cache. */
const DOUBTFUL = new Set(['PGRST200', 'PGRST202', 'PGRST204', 'PGRST205', '42P01', '42703', '42883', '42P10'])

interface Operation {
  method: string
  /** A table's name, or a procedure's. */
  name: string
  procedure: boolean
  /**
   * Pairs in the order of the URL, not a map: a key may repeat, as in `age=gte.18&age=lt.65`, and
   * both filters must survive.
   */
  parameters: [string, string][]
  /**
   * The body as received, empty for GET and HEAD. `handle` replaces it when it seals a secret, so
   * read it only after that.
   */
  text: string
  prefer: Set<string>
  /** Exactly one row is wanted, as an object. */
  single: boolean
}

/**
 * Works on the text itself, so it has to run before `JSON.parse` and before the text becomes part
 * of a statement.
 */
const isTooCostly = (json: string) => nestsTooDeep(json) || hasHugeNumber(json) || listsTooMuch(json)

async function readOperation(
  request: Request,
  caller: Caller,
  name: string,
  procedure: boolean,
): Promise<Operation> {
  const { method, headers } = request
  if (!METHODS.has(method) || (procedure && (method === 'PATCH' || method === 'DELETE'))) {
    throw new Failure(405, 'PGRST117', `Unsupported HTTP method: ${method}`)
  }
  // The whole address counts, origin included, and only for callers who aren't signed in.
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
    prefer: new Set((headers.get('prefer') ?? '').split(',').map((preference) => preference.trim())),
    single: headers.get('accept')?.includes('application/vnd.pgrst.object+json') ?? false,
  }
}

/**
 * Splits a request into the call and the query on its result. With POST the body holds the
 * arguments, so every URL parameter belongs to the query. With GET and HEAD both come in the URL
 * and have to be told apart by name.
 */
function procedureCallOf(catalogue: Catalogue, { method, name, parameters, text }: Operation) {
  if (method === 'POST') {
    let body: unknown
    try {
      // A call without a body is a call without arguments.
      body = text ? JSON.parse(text) : {}
    } catch {
      throw new Failure(400, 'PGRST102', 'Empty or invalid json')
    }
    if (!isRecord(body)) throw new Failure(400, 'PGRST102', 'The parameters must be one object')
    const parameterNames = Object.keys(body)
    // The text goes on as it came instead of being written anew from `body`: a number with more
    // digits than JavaScript can hold would otherwise be rounded.
    return {
      call: {
        procedure: procedureOf(catalogue, name, parameterNames),
        parameters: text || '{}',
        parameterNames,
      },
      query: parseQuery(parameters),
    }
  }
  // Procedures may share a name, and which one is meant is known only once the argument names are.
  // So the inputs of all of them count: with `f(a)` and `f(a, b)`, both `a` and `b` are arguments
  // and `order` is left for the query. A result column named like an input therefore can't be
  // filtered by GET.
  const inputs = new Set(
    (catalogue.procedures.get(name) ?? []).flatMap((one) => one.inputs.map((i) => i.name)),
  )
  const callParameters = parameters.filter(([key]) => inputs.has(key))
  const parameterNames = callParameters.map(([key]) => key)
  const procedure = procedureOf(catalogue, name, parameterNames)
  const values = callParameters.map(([key, value]) => {
    // Only a JSON input takes its value as JSON: `a={"x":1}` becomes `"a":{"x":1}`, while `n=5`
    // becomes `"n":"5"` for an input of another type. `readOperation` has checked the body only,
    // so a JSON value from the URL gets the same check here.
    const json = /^jsonb?$/.test(procedure.inputs.find((input) => input.name === key)?.type ?? '')
    if (json && isTooCostly(value)) throw tooIntricate()
    return `${JSON.stringify(key)}:${json ? value : JSON.stringify(value)}`
  })
  return {
    call: { procedure, parameters: `{${values.join(',')}}`, parameterNames },
    query: parseQuery(parameters.filter(([key]) => !inputs.has(key))),
  }
}

/** A secret that a procedure keeps under a name reaches the database encrypted: only the server has the key. */
function withSealedSecret(backend: Backend, text: string): string {
  if (!text.includes('"p_secret"')) return text
  try {
    const parameters = JSON.parse(text)
    // The name goes into the encryption together with the secret, so it must be built exactly as
    // the database builds it. Agency `A1`, provider `mail` and alias `main` give
    // `agency_a1_mail_main`; only the agency is put in lower case.
    const { p_secret: secret, p_agency_id: agency, p_provider: provider, p_alias: alias } = parameters
    // An agency's is named as in `app.agency_secret_name`.
    const name = agency ? `agency_${String(agency).toLowerCase()}_${provider}_${alias}` : parameters.p_name
    if (typeof secret !== 'string' || typeof name !== 'string') return text
    return JSON.stringify({ ...parameters, p_secret: encryptSecret(backend, name, secret) })
  } catch {
    return text
  }
}

async function execute(
  inside: Queries,
  catalogue: Catalogue,
  role: Caller['role'],
  operation: Operation,
): Promise<Answer> {
  const { method, prefer } = operation
  // The three preferences are treated alike; a read answers each of them with a real count.
  const count = ['count=exact', 'count=planned', 'count=estimated'].some((preference) =>
    prefer.has(preference),
  )
  if (operation.procedure) {
    const { call: procedureCall, query } = procedureCallOf(catalogue, operation)
    // A procedure returns its rows unless told not to, whereas a write further down returns them
    // only when asked.
    const rows = method !== 'HEAD' && !prefer.has('return=minimal')
    return callProcedure(inside, catalogue, role, procedureCall, query, { rows, count })
  }
  const relation = relationOf(catalogue, operation.name)
  const query = parseQuery(operation.parameters)
  if (method === 'GET' || method === 'HEAD') {
    const readableRelation = readable(catalogue, relation, role)
    const statement = new Statement(catalogue, role, query)
    // `relation` is what the role reads from, while `table` keeps the original name, because links
    // between tables are looked up by it.
    const node = statement.root({
      relation: readableRelation,
      table: relation.name,
      from: qualifiedName(readableRelation),
    })
    return answer(inside, statement, node, { rows: method === 'GET', count })
  }
  // Merging wins where a request names both resolutions; null means that it named neither.
  const write = {
    method,
    text: operation.text,
    resolution: prefer.has('resolution=merge-duplicates')
      ? ('merge' as const)
      : prefer.has('resolution=ignore-duplicates')
        ? ('ignore' as const)
        : null,
    defaults: prefer.has('missing=default'),
  }
  const parts = { rows: prefer.has('return=representation'), count }
  return writeRows(inside, catalogue, role, relation, query, write, parts)
}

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

/** Procedures are called by POST whether they read or write, so their declaration decides. */
function isWrite(catalogue: Catalogue, { method, name, procedure }: Operation): boolean {
  // Comes before the look at the declaration, so a procedure listed in `READS` counts as a read
  // whatever it declares.
  if (procedure && READS.has(name)) return false
  // One writing procedure among those of the same name is enough. An unknown name counts as a
  // read.
  if (procedure) return catalogue.procedures.get(name)?.some(({ writes }) => writes) ?? false
  return method !== 'GET' && method !== 'HEAD'
}

/** One row as an object, or the error that `single()` expects; thrown in the transaction, it rolls back a write. */
function singleRow(answer: Answer): Answer {
  // Nothing to unwrap: either no body was asked for, or the body isn't a list of rows.
  if (answer.body === null || !answer.list) return answer
  // No row is as much an error as several.
  if (answer.rows !== 1) {
    throw new Failure(
      406,
      'PGRST116',
      'Cannot coerce the result to a single JSON object',
      `The result contains ${answer.rows} rows`,
    )
  }
  // `[{"id":1}]` becomes `{"id":1}`.
  return { ...answer, body: onlyRow(answer.body) }
}

/** Encodes and sends the pieces one by one, others' requests in between. */
const inTurns = (pieces: string[]) =>
  new ReadableStream<Uint8Array>(
    {
      // Runs only when the reader wants more, since the stream keeps no piece in advance. The
      // `setImmediate` gives the event loop a turn before each piece is encoded.
      async pull(controller) {
        await setImmediate()
        // Taking the piece out of the array lets its memory go once it is sent. It also empties
        // the answer's `body`, so nothing may read that afterwards.
        const piece = pieces.shift()
        if (piece === undefined) controller.close()
        else controller.enqueue(Buffer.from(piece))
      },
    },
    { highWaterMark: 0 },
  )

function respond(operation: Operation, { body, rows, total }: Answer): Response {
  const offset = Number(operation.parameters.find(([key]) => key === 'offset')?.[1] ?? 0)
  const headers = new Headers({
    'content-range': `${rows ? `${offset}-${offset + rows - 1}` : '*'}/${total ?? '*'}`,
  })
  // A procedure is called by POST too, but creates no row as far as the status goes.
  const isCreated = operation.method === 'POST' && !operation.procedure
  if (body === null) {
    const status = operation.method === 'HEAD' ? 200 : isCreated ? 201 : 204
    return new Response(null, { status, headers })
  }
  headers.set('content-type', 'application/json; charset=utf-8')
  const part = operation.method === 'GET' && total !== null && rows < total
  // A body in one piece goes out as a plain string; only a longer one is worth a stream.
  return new Response(body.length > 1 ? inTurns(body) : body[0], {
    status: isCreated ? 201 : part ? 206 : 200,
    headers,
  })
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
    // Declared outside the `try` because the catch needs the role. It is still null there if the
    // caller couldn't be identified.
    let caller: Caller | null = null
    try {
      caller = await callerOf(request, backend)
      const { role } = caller
      const operation = await readOperation(request, caller, name, procedure)
      // Has to happen before `execute`, which passes the text on to the database.
      if (procedure) operation.text = withSealedSecret(backend, operation.text)
      const catalogue = await catalogues.current()
      const storeContext = request.headers.get('x-store-context')
      // A table with the name of a sale step doesn't count.
      const isSale = procedure && SALE_STEPS.has(name)
      // Whoever has imported too much can still sell.
      if (isSale && caller.userId) identifySender({ writesAs: `sales of ${caller.userId}` })
      await counter.admit(caller, storeContext, isWrite(catalogue, operation) ? 'write' : 'read', isSale)
      const answer = await asCaller(
        backend.database,
        caller,
        storeContext,
        async (inside) => {
          // Everything in this callback belongs to the transaction: an error from `singleRow` must
          // be thrown here, not after `asCaller` has returned.
          const result = await execute(inside, catalogue, role, operation)
          // Counted in characters over all pieces; no body counts as 0.
          holdInMemory(result.body?.reduce((sum, { length }) => sum + length, 0) ?? 0)
          return operation.single ? singleRow(result) : result
        },
        sender,
        request.headers.get('user-agent'),
      )
      return respond(operation, answer)
    } catch (error) {
      if (error instanceof Unauthorized) return Response.json(error.body, { status: error.status })
      // Errors of helpers shared with other endpoints get the shape that REST clients read, and
      // keep their waiting time.
      if (error instanceof HttpError) {
        const refusal = refuse(new Failure(error.status, error.code, error.message), request.method)
        if (error.retryAfter) refusal.headers.set('retry-after', String(error.retryAfter))
        return refusal
      }
      // What `fromDatabase` doesn't recognise is logged in full, and the client gets only a
      // general message.
      const failure = error instanceof Failure ? error : fromDatabase(error, caller?.role !== 'anon')
      if (!failure) {
        logFailure(name, error)
        return refuse(new Failure(500, 'XX000', 'The backend failed to answer'), request.method)
      }
      // The request isn't tried again: it still gets its error, and the doubt can only help later
      // ones.
      if (DOUBTFUL.has(failure.code)) catalogues.doubt()
      return refuse(failure, request.method)
    }
  }

  const routes = new Hono()
  // Both routes take every HTTP method, so `readOperation` decides and can answer 405 with a REST
  // error body. A procedure's path has two segments and a table's has one, so the routes don't
  // overlap.
  routes.all('/rpc/:name', (c) => handle(c.req.raw, c.req.param('name'), true, senderOf(c, backend.settings)))
  routes.all('/:name', (c) => handle(c.req.raw, c.req.param('name'), false, senderOf(c, backend.settings)))
  return routes
}
