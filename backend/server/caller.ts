import { errors, jwtVerify } from 'jose'
import type { Backend } from './backend.ts'
import type { Caller, Database } from './database/database.ts'
import { identifySender } from './database/sender.ts'
import type { Keys } from './keys.ts'

/** A token that doesn't count; `body` is the JSON to answer with, under status 401. */
export class Unauthorized extends Error {
  readonly status = 401
  readonly body: { code: string; message: string; details: null; hint: null }

  constructor(message: string) {
    super(message)
    this.body = { code: 'PGRST301', message, details: null, hint: null }
  }
}

/** A valid token whose session was ended by a sign-out or a new password. */
export class SessionEnded extends Unauthorized {
  constructor() {
    super('Please sign in again to continue.')
  }
}

const VISITOR: Caller = { role: 'anon', userId: null, sessionId: null, claims: { role: 'anon' } }
const ROLES: readonly Caller['role'][] = ['anon', 'authenticated', 'service_role']

const text = (claim: unknown) => (typeof claim === 'string' && claim ? claim : null)

/** Tokens that were found good, until they expire: a page sends the same one with each of its many requests. */
const callersByKeys = new WeakMap<Keys, Map<string, { caller: Caller; ends: number }>>()
const REMEMBERED = 1000

async function verifyCaller(token: string, keys: Keys): Promise<Caller> {
  const cachedCallers = callersByKeys.get(keys) ?? new Map<string, { caller: Caller; ends: number }>()
  callersByKeys.set(keys, cachedCallers)
  const cachedCaller = cachedCallers.get(token)
  if (cachedCaller && cachedCaller.ends > Date.now()) return cachedCaller.caller
  const { payload } = await jwtVerify(token, Buffer.from(keys.secret, 'base64url'), { algorithms: ['HS256'] })
  const role = ROLES.find((one) => one === payload.role)
  if (!role) throw new Unauthorized('JWT names no known role')
  const caller = { role, userId: text(payload.sub), sessionId: text(payload.session_id), claims: payload }
  if (cachedCallers.size >= REMEMBERED) cachedCallers.clear()
  cachedCallers.set(token, { caller, ends: (payload.exp ?? 0) * 1000 })
  return caller
}

/** Large stores' reports may take longer than what a newcomer sends. */
const ESTABLISHED_MS = 5000
/** Asked once for each token. */
const establishedCallers = new WeakMap<Caller, boolean>()

async function identify(caller: Caller, database: Database): Promise<void> {
  if (caller.role === 'service_role') identifySender({ name: caller.role, limitMs: Number.POSITIVE_INFINITY })
  if (!caller.userId) return
  identifySender({ name: caller.userId })
  if (!establishedCallers.has(caller)) {
    const [person] = await database.query<{ established: boolean }>(
      'select app.is_established($1) as established',
      [caller.userId],
    )
    establishedCallers.set(caller, person?.established === true)
  }
  if (establishedCallers.get(caller)) identifySender({ limitMs: ESTABLISHED_MS })
}

/** Who sends a request: the bearer of its session token, else of its key, else a visitor. */
export async function callerOf(request: Request, backend: Backend): Promise<Caller> {
  const token =
    request.headers.get('authorization')?.match(/^Bearer\s+(\S+)$/i)?.[1] ?? request.headers.get('apikey')
  return token ? bearerOf(token, backend) : VISITOR
}

/** The bearer of a session token or a key that is not sent in the usual headers. */
export async function bearerOf(token: string, { keys, database }: Backend): Promise<Caller> {
  const caller = await verifyCaller(token, keys).catch((error: unknown) => {
    if (error instanceof errors.JWTExpired) throw new Unauthorized('JWT expired')
    if (error instanceof errors.JOSEError) throw new Unauthorized('JWT invalid')
    throw error
  })
  if (caller.sessionId) {
    const open = await database.query('select from auth.sessions where id = $1', [caller.sessionId])
    if (!open.length) throw new SessionEnded()
  }
  await identify(caller, database)
  return caller
}
