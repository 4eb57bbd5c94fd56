import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'

/** Counts an attempt per sender or address, and throws when the rate limit is exceeded. */
export async function limit(backend: Backend, what: string, allowed: number, minutes = 10): Promise<void> {
  const [answer] = await backend.database.query<{ wait: number }>(
    'select auth.attempt($1, $2::integer, make_interval(mins => $3::integer)) as wait',
    [what, allowed, minutes],
  )
  if (!answer?.wait) return
  const left = Math.ceil(answer.wait / 60)
  throw new HttpError(
    'over_request_rate_limit',
    `Too many attempts. Please try again in ${left === 1 ? 'a minute' : `${left} minutes`}.`,
    429,
    answer.wait,
  )
}

/** Refunds the attempt after it has succeeded. */
export async function forgive(backend: Backend, ...what: string[]): Promise<void> {
  await backend.database.query('update auth.attempts set count = count - 1 where what = any($1::text[])', [
    what,
  ])
}

/** Rate-limited per recipient and per sender. */
export async function limitMails(backend: Backend, email: string, sender: string): Promise<void> {
  await limit(backend, `mail:${email}`, 10, 20)
  await limit(backend, `mail:${sender}`, 60)
}
