import { DISK_FULL } from './database/room.ts'
import { HttpError } from './edge-function.ts'
import { logFailure } from './log.ts'
import { isRejectedRecipient } from './mail/rejected-recipient.ts'

/** The SQLSTATE of a statement that was ended at its deadline. */
const CANCELLED = '57014'
const BUSY = 'Somebody else is changing the same thing right now. Please try again in a moment.'
/** What to answer with status 503, by SQLSTATE: the same request may succeed in a moment. */
export const TRY_AGAIN: Record<string, string | undefined> = {
  [CANCELLED]: 'This took too long and was stopped.',
  '55P03': BUSY,
  // A deadlock that came again and again.
  '40P01': BUSY,
  '08006': 'The database does not answer at the moment. Please try again.',
  // While another server takes over, or its disk is nearly full. No request begins such a transaction itself.
  '25006': 'The database takes no changes at the moment. Please try again.',
  ...Object.fromEntries(
    DISK_FULL.map((code) => [
      code,
      'The server has no room left, so nothing can be saved. Tell whoever runs it, and try again later.',
    ]),
  ),
}

/** SQLSTATEs of values that the database can't store: NUL characters, malformed texts, oversized index keys. */
const INVALID_VALUE = new Set(['22021', '22P02', '22P05', '54000'])

/** Errors of the mail server, and no others, name the command that it didn't take. */
const isMailFailure = (error: unknown) => typeof Object(error).command === 'string'

/** What to answer for an error that the request itself caused, or that passes; null for a fault of the program. */
export function httpErrorOf(error: unknown): HttpError | null {
  if (error instanceof HttpError) return error
  if (isRejectedRecipient(error))
    return new HttpError(
      'address_refused',
      'The mail server refused this email address. Is it spelled right?',
    )
  if (isMailFailure(error)) {
    // Why is for whoever runs the program.
    logFailure('mail could not be sent', error)
    return new HttpError('not_mailed', 'The email could not be sent. Please try again in a few minutes.', 502)
  }
  if (!(error instanceof Error && 'code' in error)) return null
  // What the schema's own rules refuse is written for people.
  if (error.code === 'P0001') return new HttpError('refused', error.message)
  if (error.code === 'P0002') return new HttpError('not_found', error.message, 404)
  if (error.code === '42501') return new HttpError('not_allowed', error.message, 403)
  const tryAgain = TRY_AGAIN[String(error.code)]
  if (tryAgain) return new HttpError(error.code === CANCELLED ? 'took_too_long' : 'busy', tryAgain, 503)
  return INVALID_VALUE.has(String(error.code)) ? new HttpError('invalid_value', error.message) : null
}
