import { randomBytes, randomInt } from 'node:crypto'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { asText, type Fields } from '../json.ts'
import { sha256 } from '../sha256.ts'
import { isUuid } from '../uuid.ts'

export type CodeOutcome = 'ok' | 'no_code' | 'expired' | 'locked' | 'bad_code'

/** The unguessable part of a mailed link; only its hash is stored. */
export const makeToken = () => randomBytes(32).toString('base64url')
export const hashOfLink = (token: unknown) => sha256(asText(token))

/**
 * A code of six digits, and a token for a link that does the same; using the code uses up both. It replaces the earlier code
 * for this purpose and subject: the address or the person's id that it is for. `detail` comes back when it is used.
 */
export async function makeCode(
  on: Queries,
  purpose: string,
  subject: string,
  { detail = {}, minutes = 10 }: { detail?: Record<string, unknown>; minutes?: number } = {},
): Promise<{ code: string; token: string }> {
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  const token = makeToken()
  await on.query("delete from auth.codes where expires_at < now() - interval '1 day'")
  await on.query(
    `insert into auth.codes (purpose, subject, salt, code_hash, link_hash, detail, expires_at)
     values ($1, $2, $3, auth.code_hash($3, $4), $5, $6::text::jsonb, now() + make_interval(mins => $7::integer))
     on conflict (purpose, subject) do update set salt = excluded.salt, code_hash = excluded.code_hash,
       link_hash = excluded.link_hash, detail = excluded.detail, expires_at = excluded.expires_at, tries = 0`,
    [
      purpose,
      subject,
      randomBytes(16).toString('hex'),
      code,
      hashOfLink(token),
      JSON.stringify(detail),
      minutes,
    ],
  )
  return { code, token }
}

/**
 * The subject of a code that only proves an address: each page that asks has its own, so that strangers who ask for the same
 * address neither replace the code nor use up its tries.
 */
export const addressOnPage = (email: string, { page }: Fields) => (isUuid(page) ? `${email} ${page}` : email)

export const CODE_REFUSALS: Record<Exclude<CodeOutcome, 'ok'>, string> = {
  bad_code: 'That code is incorrect.',
  expired: 'This code has expired. Please request a new one.',
  locked: 'Too many attempts. Please request a new code.',
  no_code: 'Please request a new code.',
}

/** Consumes a code. After five wrong attempts a new code is required. */
export async function checkCode(
  on: Queries,
  purpose: string,
  subject: string,
  code: unknown,
): Promise<{ outcome: CodeOutcome; detail: Record<string, unknown> }> {
  const [answer] = await on.query<{ outcome: CodeOutcome; detail: Record<string, unknown> | null }>(
    'select outcome, detail from auth.use_code($1, $2, $3)',
    [purpose, subject, asText(code).trim()],
  )
  return { outcome: answer?.outcome ?? 'no_code', detail: answer?.detail ?? {} }
}

/**
 * Returns the subject of a link's token. Mail filters open links before people do: the code beside this one still works
 * afterwards, and a recovery, which has none, goes on until a new password is chosen.
 */
export async function checkLink(
  on: Queries,
  purpose: string,
  token: unknown,
): Promise<{ subject: string; detail: Record<string, unknown> } | undefined> {
  const [usedCode] = await on.query<{ subject: string; detail: Record<string, unknown> }>(
    `update auth.codes set link_hash = case purpose when 'recovery' then link_hash else gen_random_uuid()::text end
     where link_hash = $1 and purpose = $2 and expires_at > now() returning subject, detail`,
    [hashOfLink(token), purpose],
  )
  return usedCode
}

/** What has become of the code mailed last. One whose mail also has a link stays good however often it is guessed. */
export async function stateOfCode(
  on: Queries,
  purpose: string,
  subject: string,
): Promise<'good' | 'locked' | undefined> {
  const [code] = await on.query<{ locked: boolean }>(
    `select tries >= 5 and purpose not in ('recovery', 'sign-in') as locked from auth.codes
     where purpose = $1 and subject = $2 and expires_at > now()`,
    [purpose, subject],
  )
  return code && (code.locked ? 'locked' : 'good')
}

/** Refuses a new code where no code would be accepted today. */
export async function refuseGuessedOut(on: Queries, purpose: string, subject: string): Promise<void> {
  const [answer] = await on.query<{ out: boolean }>('select auth.is_guessed_out($1, $2) as out', [
    purpose,
    subject,
  ])
  if (answer?.out)
    throw new HttpError(
      'too_many_guesses',
      'There were too many wrong codes today. Reset your password by email to go on now, or try again tomorrow.',
      429,
    )
}

/** A mailed link has proved that the person reads the account's mail, so wrong codes of before no longer count. */
export async function forgetGuesses(on: Queries, userId: string, email: string): Promise<void> {
  await on.query(
    `delete from auth.attempts where starts_with(what, 'guess:') and split_part(what, ':', -1) in ($1, $2)`,
    [userId, email],
  )
}
