/*
 * Serves the modules of one folder as HTTP endpoints named after their files. A request passes
 * through the lookup of its module, the check of its method, the caller, the body and the sender
 * before the module's default export runs. Whatever is thrown on the way ends in the route's
 * catch, which turns it into a JSON error.
 */
import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type Context, Hono } from 'hono'
import type { Backend } from './backend.ts'
import { callerOf, Unauthorized } from './caller.ts'
import { asCaller } from './database/database.ts'
import { type EdgeFunction, FlatFailure, HttpError } from './edge-function.ts'
import { httpErrorOf } from './http-error-of.ts'
import { bodyLimitOf, type Fields, listsTooMuch, parseJsonObject, readBodyText } from './json.ts'
import { logFailure } from './log.ts'
import { senderOf } from './sender.ts'

const FOLDER = resolve(import.meta.dirname, '../functions')

interface Module {
  default: EdgeFunction
  /** Also answers GET, with the address's query in place of the body. */
  byLink?: boolean
  /** Its JSON brings whole files. */
  takesFiles?: boolean
}

/**
 * Tries the known errors first, then a failed sign-in. What remains is logged under the function's
 * name, and the client gets a text without details.
 */
function refusalOf(name: string, failure: unknown): HttpError {
  const refusal = httpErrorOf(failure)
  if (refusal) return refusal
  if (failure instanceof Unauthorized)
    return new HttpError('unauthorized', 'Please sign in again to continue.', failure.status)
  logFailure(`function ${name}`, failure)
  return new HttpError('unexpected_failure', 'Something went wrong. Please try again.', 500)
}

function bodyOf(request: Request, text: string): Fields {
  // With GET the fields come from the address alone. A parameter that is given twice keeps its
  // last value.
  if (request.method === 'GET') return Object.fromEntries(new URL(request.url).searchParams)
  // This check comes before parsing, so a text that lists too much never becomes objects.
  if (listsTooMuch(text)) throw new HttpError('too_large', 'The request is larger than allowed', 413)
  return text ? parseJsonObject(text) : {}
}

/** Edge functions: each a module of backend/functions, loaded when it is first called. */
export function functionRoutes(backend: Backend): Hono {
  // The folder is read once, when the routes are made. Since only names found there are imported,
  // a path in the request can't load another file; "auth-email.ts" is known as "auth-email".
  const modules = new Map(
    readdirSync(FOLDER)
      .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
      .map((file) => [file.slice(0, -3), pathToFileURL(join(FOLDER, file)).href]),
  )

  async function answer(context: Context, name: string): Promise<unknown> {
    const request = context.req.raw
    const file = modules.get(name)
    if (!file) throw new HttpError('not_found', 'There is no such function', 404)
    const module: Module = await import(/* @vite-ignore */ file)
    if (request.method === 'GET' && !module.byLink)
      throw new HttpError('method_not_allowed', 'Call this function with POST', 405)
    // The caller has to be known before the body is read, because the size limit depends on both
    // caller and module.
    const caller = await callerOf(request, backend)
    const storeContext = request.headers.get('x-store-context')
    const text = await readBodyText(request, bodyLimitOf(caller, module.takesFiles))
    const sender = senderOf(context, backend.settings)
    return module.default({
      request,
      body: bodyOf(request, text),
      text,
      caller,
      sender,
      backend,
      asCaller: (work) =>
        asCaller(backend.database, caller, storeContext, work, sender, request.headers.get('user-agent')),
    })
  }

  const app = new Hono()
  // GET is routed for all functions, so that one without byLink gets the 405 from answer.
  app.on(['GET', 'POST'], '/:name', async (context) => {
    const name = context.req.param('name')
    try {
      const result = await answer(context, name)
      // A function may build its own Response. Other results become JSON, with {} for null or
      // undefined.
      return result instanceof Response ? result : Response.json(result ?? {})
    } catch (error) {
      // A FlatFailure wraps the real error and only changes the shape of the answer: { error:
      // "text", code } in place of { error: { code, message } }.
      const flat = error instanceof FlatFailure
      const { code, message, status, retryAfter } = refusalOf(name, flat ? error.failure : error)
      return Response.json(flat ? { error: message, code } : { error: { code, message } }, {
        status,
        headers: retryAfter ? { 'retry-after': String(retryAfter) } : {},
      })
    }
  })
  return app
}
