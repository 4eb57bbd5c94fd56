import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { stateOfCode } from './codes.ts'

/** Counts an attempt; returns the seconds to wait when the rate limit is exceeded, else 0. */
async function attempt(
  backend: Backend,
  subject: string,
  maxAttempts: number,
  minutes: number,
): Promise<number> {
  const [answer] = await backend.database.query<{ wait: number }>(
    'select auth.attempt($1, $2::integer, make_interval(mins => $3::integer)) as wait',
    [subject, maxAttempts, minutes],
  )
  return answer?.wait ?? 0
}

function tooMany(wait: number): HttpError {
  const minutes = Math.ceil(wait / 60)
  const waitText =
    minutes > 90 ? `${Math.ceil(minutes / 60)} hours` : minutes > 1 ? `${minutes} minutes` : 'a minute'
  return new HttpError(
    'over_request_rate_limit',
    `Too many attempts. Please try again in ${waitText}.`,
    429,
    wait,
  )
}

/** Counts an attempt per sender or address, and throws when the rate limit is exceeded. */
export async function limit(
  backend: Backend,
  subject: string,
  maxAttempts: number,
  minutes = 10,
): Promise<void> {
  const wait = await attempt(backend, subject, maxAttempts, minutes)
  if (wait) throw tooMany(wait)
}

/** Refunds the attempt after it has succeeded. */
export async function forgive(backend: Backend, ...subjects: string[]): Promise<void> {
  await backend.database.query('update auth.attempts set count = count - 1 where what = any($1::text[])', [
    subjects,
  ])
}

/**
 * For codes and links that anybody can have mailed to any address. Returns false when there were enough of them and the
 * last one is still good: its owner has what they need, however often strangers ask. `subject` is whom the code is for.
 */
export async function mayMailCode(
  backend: Backend,
  purpose: string,
  { email, subject = email, sender }: { email: string; subject?: string; sender: string },
): Promise<boolean> {
  await limit(backend, `mail:${sender}`, 60)
  // Codes that are kept apart for each who asks are limited together too.
  if (subject !== email) {
    await limit(backend, `mail:${purpose}:${email} ${sender}`, 5)
    // The first from each network counts apart: a few that ask again and again don't keep the owner waiting.
    const isFirst = !(await attempt(backend, `first mail:${purpose}:${email} ${sender}`, 1, 10))
    if (isFirst) await limit(backend, `first mail:${purpose}:${email}`, 100)
    else await limit(backend, `mail:${purpose}:${email}`, 30)
  }
  const wait = await attempt(backend, `mail:${purpose}:${subject}`, 5, 10)
  if (!wait) return true
  const last = await stateOfCode(backend.database, purpose, subject)
  if (last === 'locked') throw tooMany(wait)
  return last !== 'good'
}

/** For mails that a signed-in person sends; they count apart from what strangers ask for. */
export async function limitMails(backend: Backend, email: string, userId: string): Promise<void> {
  await limit(backend, `mail:${email} ${userId}`, 10, 20)
  await limit(backend, `mail:${userId}`, 60)
}
