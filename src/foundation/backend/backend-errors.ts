import { humanizeSnakeCase } from '@/foundation/text/words'

export interface NormalizedBackendError {
  code?: string
  message: string
  details?: string
  hint?: string
}

/** Normalizes any thrown value to the fields of a backend error. */
export function normalizeBackendError(error: unknown): NormalizedBackendError {
  if (typeof error !== 'object' || error === null) return { message: typeof error === 'string' ? error : '' }
  const parts = new Map<string, unknown>(
    ['code', 'message', 'details', 'hint'].map((name) => [name, Reflect.get(error, name)]),
  )
  const text = (name: string) => {
    const value = parts.get(name)
    return typeof value === 'string' ? { [name]: value } : {}
  }
  return { ...text('code'), message: '', ...text('message'), ...text('details'), ...text('hint') }
}

/** How Chrome, Safari, Firefox and the edge-function client say that a request got no answer, or none in time. */
const NO_ANSWER =
  /^TimeoutError: |^(TypeError: )?(Failed to fetch|Load failed|NetworkError when attempting to fetch resource\.|Failed to send a request to the Edge Function)$/

export const isNetworkError = (error: unknown): boolean =>
  NO_ANSWER.test(normalizeBackendError(error).message) ||
  (error instanceof Error && error.cause !== undefined && isNetworkError(error.cause))

/** The backend lost its database, perhaps just after that had saved what was sent. */
const DATABASE_LOST = '08006'

/** Whether a write that failed may have been saved all the same. */
export const isUnanswered = (error: unknown): boolean =>
  isNetworkError(error) || normalizeBackendError(error).code === DATABASE_LOST

/** A table, column or procedure as this page knows it is gone: the program was updated after the page had been opened. */
const FROM_OLDER_VERSION = /^(PGRST20[0245]|42703)$/

/** The error's message, or the fallback if it has none. */
export function getErrorMessage(error: unknown, fallback: string): string {
  if (isNetworkError(error)) return 'Check your connection and try again.'
  const { code, message } = normalizeBackendError(error)
  // No row was found where one was expected.
  if (code === 'PGRST116') return 'This no longer exists, or your role has no access to it.'
  if (FROM_OLDER_VERSION.test(code ?? ''))
    return 'The program has been updated. Reload the page, then try again.'
  // It names only the constraint.
  if (message.startsWith('duplicate key value')) return 'There is one with this name or code already.'
  return message || fallback
}

/** Why a write fails each time: its record has been deleted. Null for other errors. */
export function missingRecordReason(error: unknown): string | null {
  const { code } = normalizeBackendError(error)
  return code === 'P0002' || code === 'PGRST116' ? getErrorMessage(error, 'This no longer exists.') : null
}

/** The table whose row-level security policies refused a write. */
export function rlsTableFromError(message: string): string | null {
  const nameOf = (kind: string) =>
    message.match(new RegExp(`row-level security policy for ${kind} "([^"]+)"`, 'i'))?.[1]
  return nameOf('table') ?? nameOf('relation') ?? null
}

export interface BackendErrorExplanation {
  title: string
  description: string
  /** The request was denied for lack of permission. */
  isPermission: boolean
}

const ASK_FOR_ACCESS = 'Your role does not allow this action. Ask an owner or administrator for access.'

/** Turns a backend error into an actionable message for staff or operators. */
export function explainBackendError(
  error: unknown,
  fallbackTitle = 'Something went wrong',
): BackendErrorExplanation {
  const { code, message, hint } = normalizeBackendError(error)
  const refused = (description: string) => ({
    title: 'You do not have permission for this',
    description,
    isPermission: true,
  })

  if (/permission denied for function/i.test(message)) return refused(ASK_FOR_ACCESS)
  const capability = message.match(/requires the ([a-z_]+) capability/i)?.[1]
  if (capability) {
    return refused(
      `This is outside what your operator role covers (${humanizeSnakeCase(capability)}). Ask a platform owner to widen your access.`,
    )
  }
  const table = rlsTableFromError(message)
  if (table) {
    return refused(
      `Your role cannot change ${humanizeSnakeCase(table)} in this store. Ask an owner or administrator to do it, or to grant you the permission.`,
    )
  }
  if (code === '42501' || /insufficient_privilege/i.test(message)) {
    const reason = [message.replace(/^ERROR:\s*/i, ''), hint].filter(Boolean).join(' ')
    return refused(reason || ASK_FOR_ACCESS)
  }
  if (/not authorized for store|access denied: not authorized/i.test(message)) {
    return {
      title: 'Wrong store',
      description: 'This action does not belong to the store you have open. Switch stores and try again.',
      isPermission: true,
    }
  }
  return {
    title: fallbackTitle,
    description: getErrorMessage(error, 'Please try again.'),
    isPermission: false,
  }
}
