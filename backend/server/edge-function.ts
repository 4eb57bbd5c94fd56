import type * as z from 'zod'
import type { Backend } from './backend.ts'
import type { Caller, Queries } from './database/database.ts'
import { isUuid } from './uuid.ts'

/** One call of an edge function. The backend's own database and mail come with it. */
export interface EdgeCall {
  request: Request
  /** The JSON body, {} when there is none. Nothing in it has been checked. */
  body: Record<string, unknown>
  /** The raw body, for verifying signatures. */
  text: string
  caller: Caller
  /** The network address the call comes from; for limits only. */
  sender: string
  backend: Backend
  /** Runs queries under the caller's own rights. */
  asCaller<T>(work: (inside: Queries) => Promise<T>): Promise<T>
}

/** The default export of each module in backend/functions. Its result is sent as JSON. */
export type EdgeFunction = (call: EdgeCall) => Promise<unknown>

/** Names the actions that a function looks up in a table, so that the access test finds each of them. */
export const withActions = (actions: Iterable<string>, work: EdgeFunction) =>
  Object.assign(work, { actions: [...actions] })

/** A response of the form {error: {code, message}} with a failing status; the message is shown to people. */
export class HttpError extends Error {
  constructor(
    readonly code: string,
    message: string,
    readonly status = 400,
    /** Seconds to wait before trying again. */
    readonly retryAfter?: number,
  ) {
    super(message)
  }
}

/** Marks a failure whose caller reads {error: text, code} instead. */
export class FlatFailure extends Error {
  constructor(readonly failure: unknown) {
    super('flat', { cause: failure })
  }
}

/** For functions whose callers read the text of a refusal directly under `error`. */
export function withFlatErrors(work: EdgeFunction): EdgeFunction {
  return async (call) => {
    try {
      return await work(call)
    } catch (failure) {
      throw new FlatFailure(failure)
    }
  }
}

/** The signed-in caller's id, or a refusal. */
export function requireUserId(call: EdgeCall): string {
  if (!call.caller.userId) throw new HttpError('unauthorized', 'Please sign in again to continue.', 401)
  return call.caller.userId
}

/** Validates the body. The first failed check becomes a 400: with the schema's message, or one that names the field. */
export function parseBody<Body>(call: Pick<EdgeCall, 'body'>, schema: z.ZodType<Body>): Body {
  const result = schema.safeParse(call.body, {
    error: ({ path }) => `${path?.join('.') || 'The request'} is missing or invalid.`,
  })
  if (result.success) return result.data
  throw new HttpError('invalid_request', result.error.issues[0]?.message ?? 'The request is invalid.')
}

/** Returns the store's id if the signed-in caller holds one of the permissions there, and refuses otherwise. */
export async function storeOfCaller(
  call: EdgeCall,
  storeId: unknown,
  ...permissions: string[]
): Promise<string> {
  requireUserId(call)
  const [answer] = isUuid(storeId)
    ? await call.asCaller((inside) =>
        inside.query<{ may: boolean }>(`select app.may($1, variadic string_to_array($2, ',')) as may`, [
          storeId,
          permissions.join(),
        ]),
      )
    : []
  if (!answer?.may) throw new HttpError('forbidden', 'You may not do this in this store.', 403)
  return String(storeId)
}

/** One of `ACTIONS`, or what it takes otherwise: one of the permissions, and that of its page. */
export interface Action {
  permissions: readonly string[]
  page?: string | null
}

/** Returns the store's id if the signed-in caller may do the action there, and refuses otherwise. */
export async function storeForAction(call: EdgeCall, storeId: unknown, action: Action): Promise<string> {
  if (action.page) await storeOfCaller(call, storeId, action.page)
  return storeOfCaller(call, storeId, ...action.permissions)
}
