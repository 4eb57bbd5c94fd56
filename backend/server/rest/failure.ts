import { TRY_AGAIN } from '../http-error-of.ts'

/** An error response: a status and the four error fields that clients expect. */
export class Failure extends Error {
  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details: string | null = null,
    readonly hint: string | null = null,
  ) {
    super(message)
  }
}

/** For requests that would take all the stack or time of the database. */
export const tooIntricate = () =>
  new Failure(400, '54001', 'The request is too long, too complex or nested too deeply')

const BY_CODE: Record<string, number> = {
  '23503': 409,
  '23505': 409,
  '42883': 404,
  '42P01': 404,
  '42P17': 500,
  P0001: 400,
  P0002: 404,
}
const BY_CLASS: Record<string, number> = {
  '08': 503,
  '0L': 403,
  '0P': 403,
  '28': 403,
  '53': 503,
  ...Object.fromEntries(
    ['09', '25', '2D', '38', '39', '3B', '40', '55', '57', '58', 'F0', 'HV', 'P0', 'XX'].map((key) => [
      key,
      500,
    ]),
  ),
}

function statusOf(code: string, signedIn: boolean): number {
  if (code === '42501') return signedIn ? 403 : 401
  const statusInCode = /^PT([2-5]\d\d)$/.exec(code)
  if (statusInCode) return Number(statusInCode[1])
  return BY_CODE[code] ?? BY_CLASS[code.slice(0, 2)] ?? 400
}

const text = (value: unknown) => (typeof value === 'string' && value ? value : null)

/** Maps a database error to an API error; null for any other error. */
export function fromDatabase(error: unknown, signedIn: boolean): Failure | null {
  if (!(error instanceof Error) || !('code' in error) || typeof error.code !== 'string') return null
  if (!/^[0-9A-Z]{5}$/.test(error.code)) return null
  const tryAgain = TRY_AGAIN[error.code]
  if (tryAgain) return new Failure(503, error.code, tryAgain)
  return new Failure(
    statusOf(error.code, signedIn),
    error.code,
    error.message,
    'detail' in error ? text(error.detail) : null,
    'hint' in error ? text(error.hint) : null,
  )
}
