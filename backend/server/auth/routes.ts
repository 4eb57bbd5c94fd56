/*
 * Answers the client's auth requests: opening a session by password, refresh token, mailed code or
 * mailed link, and reading, changing or leaving the account behind one. The handlers read the
 * request, leave hashing, codes, limits and most session queries to the neighbouring modules, and
 * throw what goes wrong, which `errorResponse` turns into one JSON shape. The POST routes that
 * open a session end in `signIn`, while a followed link is answered with a redirect. The account
 * routes start with `signedIn`, and a change of the account looks its session up again inside the
 * transaction.
 */
import { type Context, Hono } from 'hono'
import type { Backend } from '../backend.ts'
import { callerOf, SessionEnded, Unauthorized } from '../caller.ts'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { httpErrorOf } from '../http-error-of.ts'
import { asText, type Fields, isRecord, readJsonBody } from '../json.ts'
import { logFailure } from '../log.ts'
import { senderOf } from '../sender.ts'
import { returnAddress, sessionAddress } from '../sites.ts'
import {
  type Account,
  accountByEmail,
  accountById,
  addAccount,
  confirmAddress,
  describeAccount,
  parseEmail,
} from './accounts.ts'
import { knownDevice, rememberDevice } from './known-devices.ts'
import { forgive, limit } from './limits.ts'
import { mailRecovery, mailSignIn, signInByCode, signInByLink } from './mailed.ts'
import { hashPassword, matchesPassword, requireStrongPassword } from './passwords.ts'
import { endSessions, type OpenSession, openSession, refreshSession, wrongCredentials } from './sessions.ts'

/** The account of a session that is still open. */
async function signedIn(
  backend: Backend,
  request: Request,
): Promise<{ account: Account; sessionId: string }> {
  const caller = await callerOf(request, backend)
  if (!caller.userId || !caller.sessionId)
    throw new HttpError('no_authorization', 'This needs a signed-in person', 401)
  const account = await accountById(backend.database, caller.userId)
  // A token can outlive the account that it names, so a missing row counts as an ended session.
  if (!account) throw new SessionEnded()
  return { account, sessionId: caller.sessionId }
}

/**
 * Counts the attempt first, hashes second and refunds last, so a wrong password stays counted and
 * a right one costs nothing. A known device has a counter of its own: strangers who use up the 100
 * tries of an address don't shut its owner out there.
 */
async function passwordSignIn(backend: Backend, context: Context, body: Fields) {
  const email = parseEmail(body.email)
  const account = await accountByEmail(backend.database, email)
  const sender = senderOf(context, backend.settings)
  const device = account && knownDevice(backend, context, account.id)
  // The narrowest limit comes first: what it refuses doesn't count against the address's owner.
  const limits: [what: string, allowed: number][] = device
    ? [[`password:${email} ${device}`, 10]]
    : [
        [`password:${email} ${sender}`, 10],
        [`password:${sender}`, 100],
        [`password:${email}`, 100],
      ]
  // Throws at the first limit that is exceeded: once a sender has used up its 10 tries at an
  // address, further ones no longer reach the counters of the sender or the address as a whole.
  for (const [subject, maxAttempts] of limits) await limit(backend, subject, maxAttempts)
  const matches = await matchesPassword(asText(body.password), account?.password_hash ?? null)
  // An unknown address is refused only after the hashing, and with the same error as a wrong
  // password, so that the answer doesn't tell them apart.
  if (!account || !matches) throw wrongCredentials()
  await forgive(backend, ...limits.map(([subject]) => subject))
  return openSession(backend, account.id, 'password', account.password_hash)
}

const signIn = (backend: Backend, context: Context, session: OpenSession) => {
  rememberDevice(backend, context, session.user.id)
  return context.json(session)
}

/** A session that was left open must not be enough to lock its owner out: the present password has just been typed. */
async function requireRecentPassword(inside: Queries, accountId: string): Promise<void> {
  // Any password session of the account counts, not just the one that asks: the client can sign in
  // again and then repeat the change with either session. Refreshing doesn't help, as `created_at`
  // stays what it was. The select names no columns, since only the number of rows matters.
  const proof = await inside.query(
    `select from auth.sessions where user_id = $1 and method = 'password' and created_at > now() - interval '2 minutes'`,
    [accountId],
  )
  if (!proof.length)
    throw new HttpError('reauthentication_needed', 'Sign in with the present password first', 403)
}

/** A new password ends the account's other sessions, and after a recovery this one too. */
async function updateAccount(
  { database }: Backend,
  account: Account,
  sessionId: string,
  passwordHash: string | null,
  metadata: Fields,
): Promise<Account> {
  // The row lock makes changes to one account take turns. `openSession` updates the same row, so a
  // sign-in that was checked against the old password waits for this transaction, and can't add a
  // session between `endSessions` and the new hash.
  return database.transaction(async (inside) => {
    // Hashing is slow, and the session may have been ended meanwhile.
    await inside.query('select from auth.accounts where id = $1 for update', [account.id])
    const [session] = await inside.query<{ method: string }>(
      'select method from auth.sessions where id = $1',
      [sessionId],
    )
    if (!session) throw new SessionEnded()
    if (passwordHash) {
      if (session.method === 'password') await requireRecentPassword(inside, account.id)
      // `enter` leaves the address unconfirmed after a recovery link; choosing the password is
      // what makes up for it.
      if (session.method === 'recovery') await confirmAddress(inside, account.id, passwordHash)
      await endSessions(inside, account.id, sessionId, session.method === 'recovery' ? 'global' : 'others')
      // Recovery links that are still unused in the mailbox must not replace the password that was
      // just chosen. Their codes are kept by address, not by account id.
      await inside.query(`delete from auth.codes where purpose = 'recovery' and subject = $1`, [
        account.email,
      ])
    }
    // A null hash keeps the stored one. Metadata is merged by its top-level keys, and null removes
    // a key: {a: 1, b: 2} changed with {b: null, c: 3} becomes {a: 1, c: 3}.
    await inside.query(
      `update auth.accounts set password_hash = coalesce($2, password_hash),
           metadata = jsonb_strip_nulls(metadata || $3::text::jsonb), updated_at = now()
         where id = $1`,
      [account.id, passwordHash, JSON.stringify(metadata)],
    )
    return (await accountById(inside, account.id)) ?? account
  })
}

/** Where mailed links lead: on to the page that they name, with the session or the error after the #. */
async function followMailedLink(backend: Backend, context: Context): Promise<Response> {
  // Mail clients prefetch links.
  if (context.req.method === 'HEAD') return context.body(null, 200)
  const { token, type, redirect_to } = context.req.query()
  // Whatever isn't 'recovery', a missing type included, is looked up as a sign-in link.
  const purpose = type === 'recovery' ? 'recovery' : 'sign-in'
  // Both handlers go into one `then`, so the second sees only failures of `signInByLink`. If
  // finding the address fails after the session was opened, that error goes to `errorResponse`
  // instead of being reported as a bad link.
  const { url, outcome } = await signInByLink(backend, purpose, token).then(
    async ({ access_token, refresh_token, expires_in, token_type, user }) => {
      rememberDevice(backend, context, user.id)
      return {
        // The domain may have changed hands since the mail was sent.
        url: (await sessionAddress(backend, user.email, redirect_to)).url,
        outcome: {
          access_token,
          refresh_token,
          expires_in: String(expires_in),
          token_type,
          type: type === 'recovery' ? 'recovery' : 'magiclink',
        },
      }
    },
    async (error: unknown) => {
      // Only refusals meant for the person travel on to the page; a database failure, for example,
      // is thrown on to be logged.
      if (!(error instanceof HttpError)) throw error
      const { url } = await returnAddress(backend, redirect_to)
      return {
        url,
        outcome: { error: 'access_denied', error_code: error.code, error_description: error.message },
      }
    },
  )
  // Browsers don't send the fragment to the server, which keeps the tokens out of its request
  // logs.
  url.hash = new URLSearchParams(outcome).toString()
  context.header('cache-control', 'no-store')
  // This request's own address has the mailed token in its query, which the next page must not
  // receive as the referrer.
  context.header('referrer-policy', 'no-referrer')
  return context.redirect(url.href, 303)
}

function errorResponse(failure: Error): Response {
  // The two session errors are tested before the general `HttpError`, because the client gets
  // codes and statuses of their own for them. Anything unrecognised is logged, and its message
  // stays on the server.
  const error = httpErrorOf(failure) ?? failure
  const answer = (code: string, message: string, status: number, extra = {}, headers = {}) =>
    Response.json({ code, message, ...extra }, { status, headers })
  if (error instanceof SessionEnded) return answer('session_not_found', error.message, 403)
  if (error instanceof Unauthorized) return answer('bad_jwt', error.message, 401)
  if (error instanceof HttpError)
    return answer(
      error.code,
      error.message,
      error.status,
      error.code === 'weak_password' ? { weak_password: { reasons: ['length'] } } : {},
      error.retryAfter ? { 'retry-after': String(error.retryAfter) } : {},
    )
  logFailure('auth', error)
  return answer('unexpected_failure', 'Something went wrong. Please try again.', 500)
}

/** Ways to open a session. */
function addSignInRoutes(app: Hono, backend: Backend): void {
  app.post('/signup', async (context) => {
    const body = await readJsonBody(context.req.raw)
    const email = parseEmail(body.email)
    await limit(backend, `signup:${senderOf(context, backend.settings)}`, 50)
    // Hashed before the transaction opens, so the slow work holds no connection or lock. The
    // attempt isn't refunded on success: one sender gets 50 sign-ups in ten minutes, failed or
    // not.
    const passwordHash = await hashPassword(requireStrongPassword(body.password))
    const metadata = isRecord(body.data) ? body.data : {}
    const id = await backend.database.transaction((inside) =>
      addAccount(inside, { email, passwordHash, metadata }),
    )
    return signIn(backend, context, await openSession(backend, id, 'password', passwordHash))
  })

  app.post('/token', async (context) => {
    const body = await readJsonBody(context.req.raw)
    const kind = context.req.query('grant_type')
    if (kind === 'password') return signIn(backend, context, await passwordSignIn(backend, context, body))
    if (kind === 'refresh_token')
      return signIn(backend, context, await refreshSession(backend, body.refresh_token))
    throw new HttpError('validation_failed', 'grant_type must be password or refresh_token')
  })

  app.post('/recover', async (context) => {
    const { email } = await readJsonBody(context.req.raw)
    const redirectTo = context.req.query('redirect_to') ?? context.req.header('origin')
    // Returns without an error for an unknown address too, so the empty answer doesn't reveal who
    // has an account.
    await mailRecovery(backend, { email, redirectTo, sender: senderOf(context, backend.settings) })
    return context.json({})
  })

  app.post('/otp', async (context) => {
    const { email, create_user, data } = await readJsonBody(context.req.raw)
    await mailSignIn(backend, {
      email,
      redirectTo: context.req.query('redirect_to') ?? context.req.header('origin'),
      sender: senderOf(context, backend.settings),
      mayJoin: create_user !== false,
      metadata: isRecord(data) ? data : {},
    })
    return context.json({})
  })

  app.post('/verify', async (context) => {
    const { email, token, token_hash, type } = await readJsonBody(context.req.raw)
    const purpose = type === 'recovery' ? 'recovery' : 'sign-in'
    // A `token_hash` comes from a link and is enough alone. A typed code needs the address as
    // well, and is always checked as a sign-in code, whatever `type` says.
    return signIn(
      backend,
      context,
      token_hash
        ? await signInByLink(backend, purpose, token_hash)
        : await signInByCode(backend, email, token),
    )
  })

  // Hono passes HEAD requests to GET handlers too, hence the check for them in `followMailedLink`:
  // a mere prefetch would otherwise use up the link.
  app.get('/verify', (context) => followMailedLink(backend, context))
}

/** What a signed-in person does with the account. */
function addAccountRoutes(app: Hono, backend: Backend): void {
  app.get('/user', async (context) =>
    context.json(describeAccount((await signedIn(backend, context.req.raw)).account)),
  )

  app.put('/user', async (context) => {
    const { account, sessionId } = await signedIn(backend, context.req.raw)
    const { password, email, data } = await readJsonBody(context.req.raw)
    // Clients may send the address along as long as it is the same after `parseEmail`.
    if (email !== undefined && parseEmail(email) !== account.email)
      throw new HttpError('validation_failed', 'The email address of an account cannot be changed', 422)
    // Leaving the password out keeps it, but null is refused as too weak, because it isn't a
    // string.
    const hash = password === undefined ? null : await hashPassword(requireStrongPassword(password))
    const metadata = isRecord(data) ? data : {}
    const changedAccount = await updateAccount(backend, account, sessionId, hash, metadata)
    return context.json(describeAccount(changedAccount))
  })

  app.post('/logout', async (context) => {
    const { account, sessionId } = await signedIn(backend, context.req.raw)
    // Without a scope every session of the account ends; 'local' ends just this one, and 'others'
    // all but this one.
    const scope = context.req.query('scope') ?? 'global'
    if (scope !== 'global' && scope !== 'local' && scope !== 'others')
      throw new HttpError('validation_failed', 'scope must be global, local or others')
    await endSessions(backend.database, account.id, sessionId, scope)
    return context.body(null, 204)
  })
}

/** The auth endpoints that the client calls. */
export function authRoutes(backend: Backend): Hono {
  const app = new Hono()
  app.use('*', async (context, next) => {
    context.header('x-supabase-api-version', '2024-01-01')
    await next()
  })
  app.onError(errorResponse)
  addSignInRoutes(app, backend)
  addAccountRoutes(app, backend)
  return app
}
