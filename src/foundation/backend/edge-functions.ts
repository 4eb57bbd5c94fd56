import { FunctionsHttpError } from '@supabase/functions-js'
import { backendClient } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { logSystemError } from '@/foundation/backend/system-errors'

const APOLOGY = 'Something went wrong completing that action. Our team has been notified — please try again.'

/** An edge function error. The message is user-facing; the other fields are for callers that build their own. */
export class EdgeFunctionError extends Error {
  override readonly name = 'EdgeFunctionError'

  constructor(
    message: string,
    /** The server's error code. */
    readonly code?: string,
    /** The server's own text about the failure. */
    readonly rawMessage?: string,
    cause?: unknown,
  ) {
    super(message, { cause })
  }
}

interface Failure {
  code?: string
  text?: string
}

function errorIn(answer: unknown): Failure | null {
  if (typeof answer !== 'object' || answer === null || !('error' in answer) || !answer.error) return null
  const { error } = answer
  if (typeof error !== 'object') return { text: String(error) }
  const code = 'code' in error && error.code != null ? String(error.code) : undefined
  const text = 'message' in error && typeof error.message === 'string' ? error.message : undefined
  return { code, text: text || code }
}

/** The response body of a failed call, if it can be parsed. */
export async function readEdgeErrorBody(error: unknown): Promise<object | null> {
  if (!(error instanceof FunctionsHttpError && error.context instanceof Response)) return null
  const body: unknown = await error.context.json().catch(() => null)
  return typeof body === 'object' ? body : null
}

async function failureOf(error: Error): Promise<Failure> {
  const failure = errorIn(await readEdgeErrorBody(error))
  return { code: failure?.code, text: failure?.text || getErrorMessage(error, '') }
}

export interface EdgeCallOptions {
  /** Skips error reporting for expected failures: all of them, or these codes. */
  skipLog?: boolean | readonly string[]
  /** The message of the error thrown, in place of the standard apology. */
  genericMessage?: string
}

/** Calls an edge function and returns its response, or throws an `EdgeFunctionError`. */
export async function invokeEdgeFunction<Answer = unknown>(
  name: string,
  body?: Record<string, unknown>,
  { skipLog = false, genericMessage = APOLOGY }: EdgeCallOptions = {},
): Promise<Answer> {
  const answer = await backendClient.functions.invoke<Answer>(name, body && { body })
  const failure = answer.error === null ? errorIn(answer.data) : await failureOf(answer.error)
  // The response isn't validated: the caller declares its type, which may be empty.
  if (answer.error === null && !failure) return answer.data as Answer

  const isRoutine = typeof skipLog === 'boolean' ? skipLog : skipLog.includes(failure?.code ?? '')
  if (!isRoutine) {
    void logSystemError(`edge:${name}`, failure?.text || 'Edge function failed', {
      code: failure?.code,
      detail: { name, body: body && Object.keys(body), raw: failure?.text },
    })
  }
  throw new EdgeFunctionError(genericMessage, failure?.code, failure?.text, answer.error ?? undefined)
}

/** The text to show for a caught error: the server's own words where it gave any. */
export function getEdgeErrorMessage(error: unknown, fallback: string): string {
  if (error instanceof EdgeFunctionError) {
    // Without a readable response there is only the client library's text, which tells a user nothing.
    const isUnexplained =
      error.cause instanceof FunctionsHttpError && error.cause.message === error.rawMessage
    return (!isUnexplained && error.rawMessage) || error.code || error.message || fallback
  }
  return error instanceof Error ? getErrorMessage(error, fallback) : fallback
}
