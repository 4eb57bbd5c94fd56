import { createHmac, timingSafeEqual } from 'node:crypto'
import { SignJWT } from 'jose'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { asText } from '../json.ts'
import type { Keys } from '../keys.ts'
import { type Account, accountById, describeAccount } from './accounts.ts'

/** How a session was opened; the token carries it, to distinguish a recovery from a sign-in. */
export type SignInMethod = 'password' | 'otp' | 'magiclink' | 'recovery'

interface Session {
  id: string
  user_id: string
  method: string
  generation: number
  created_at: string
}

const HOUR = 3600
/**
 * The same refresh token is sent again by two tabs that wake together, and by a device whose connection broke down
 * before the response: it may take minutes to notice that.
 */
const GRACE_SECONDS = 300

function refreshToken(keys: Keys, id: string, generation: number): string {
  const signature = createHmac('sha256', Buffer.from(keys.secret, 'base64url'))
    .update(`refresh:${id}:${generation}`)
    .digest('base64url')
  return `${id}.${generation}.${signature}`
}

function readRefreshToken(keys: Keys, token: unknown): { id: string; generation: number } {
  const [id = '', count = ''] = asText(token).split('.')
  const generation = Number(count)
  const expectedToken = Buffer.from(refreshToken(keys, id, generation))
  const receivedToken = Buffer.from(asText(token))
  if (expectedToken.length !== receivedToken.length || !timingSafeEqual(expectedToken, receivedToken))
    throw new HttpError('refresh_token_not_found', 'Please sign in again to continue.', 400)
  return { id, generation }
}

async function describeSession(keys: Keys, session: Session, account: Account) {
  const now = Math.floor(Date.now() / 1000)
  const access_token = await new SignJWT({
    role: 'authenticated',
    email: account.email,
    session_id: session.id,
    aal: 'aal1',
    amr: [{ method: session.method, timestamp: Math.floor(Date.parse(session.created_at) / 1000) }],
  })
    .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
    .setSubject(account.id)
    .setAudience('authenticated')
    .setIssuedAt(now)
    .setExpirationTime(now + HOUR)
    .sign(Buffer.from(keys.secret, 'base64url'))
  return {
    access_token,
    token_type: 'bearer',
    // Without `expires_at`, the client counts the hour on its own clock, which may be hours off.
    expires_in: HOUR,
    refresh_token: refreshToken(keys, session.id, session.generation),
    user: describeAccount(account),
  }
}

export type OpenSession = Awaited<ReturnType<typeof describeSession>>

export const wrongCredentials = () => new HttpError('invalid_credentials', 'Invalid email or password')

/**
 * Signs a person in; the result is what the client keeps as its session. `checkedHash` is the hash that their password
 * was checked against: checking is slow, and the password may have been replaced meanwhile.
 */
export async function openSession(
  backend: Pick<Backend, 'database' | 'keys'>,
  userId: string,
  method: SignInMethod,
  checkedHash?: string | null,
): Promise<OpenSession> {
  const { session, account } = await backend.database.transaction(async (inside) => {
    const [storedAccount] = await inside.query<Pick<Account, 'password_hash'>>(
      'update auth.accounts set last_sign_in_at = now() where id = $1 returning password_hash',
      [userId],
    )
    if (checkedHash !== undefined && storedAccount?.password_hash !== checkedHash) throw wrongCredentials()
    const [session] = await inside.query<Session>(
      'insert into auth.sessions (user_id, method) values ($1, $2) returning *',
      [userId, method],
    )
    return { session, account: await accountById(inside, userId) }
  })
  if (!session || !account) throw new HttpError('user_not_found', 'User not found', 404)
  return describeSession(backend.keys, session, account)
}

/** Rotates a session's tokens. Late reuse of an old refresh token counts as theft and revokes the session. */
export async function refreshSession(
  backend: Pick<Backend, 'database' | 'keys'>,
  token: unknown,
): Promise<OpenSession> {
  const { id, generation } = readRefreshToken(backend.keys, token)
  const { database, keys } = backend
  const [renewedSession] = await database.query<Session>(
    `update auth.sessions set generation = generation + 1, refreshed_at = now()
     where id = $1 and generation = $2 returning *`,
    [id, generation],
  )
  const [session] = renewedSession
    ? [renewedSession]
    : await database.query<Session>(
        `select * from auth.sessions
         where id = $1 and generation = $2 + 1 and refreshed_at > now() - make_interval(secs => $3::integer)`,
        [id, generation, GRACE_SECONDS],
      )
  const account = session && (await accountById(database, session.user_id))
  if (!account) {
    const endedSessions = await database.query('delete from auth.sessions where id = $1 returning id', [id])
    throw new HttpError(
      endedSessions.length ? 'refresh_token_already_used' : 'refresh_token_not_found',
      'Please sign in again to continue.',
      400,
    )
  }
  return describeSession(keys, session, account)
}

export async function endSessions(
  on: Queries,
  userId: string,
  sessionId: string | null,
  scope: 'global' | 'local' | 'others',
): Promise<void> {
  await on.query(
    `delete from auth.sessions where user_id = $1
     and ($3 = 'global' or (id = $2) = ($3 = 'local'))`,
    [userId, sessionId, scope],
  )
}
