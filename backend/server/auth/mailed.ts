import type { Backend } from '../backend.ts'
import { type EdgeCall, HttpError } from '../edge-function.ts'
import { logFailure } from '../log.ts'
import { renderMail } from '../mail/mail-template.ts'
import { type Site, sessionAddress, siteOf } from '../sites.ts'
import { accountByEmail, addAccount, confirmAddress, isKnown, parseEmail } from './accounts.ts'
import { CODE_REFUSALS, checkCode, checkLink, forgetGuesses, makeCode } from './codes.ts'
import { forgive, limit, mayMailCode } from './limits.ts'
import { type OpenSession, openSession, type SignInMethod } from './sessions.ts'

/** The purpose of an emailed code or link. */
export type MailedPurpose = 'recovery' | 'sign-in'

const RECOVERY_MINUTES = 60
const SIGN_IN_MINUTES = 10

async function linkTo(
  backend: Backend,
  purpose: MailedPurpose,
  email: string,
  token: string,
  redirectTo: unknown,
) {
  const { site, url } = await sessionAddress(backend, email, redirectTo)
  const link = new URL(`${backend.settings.client.backendUrl ?? site.origin}/auth/v1/verify`)
  link.search = new URLSearchParams({ token, type: purpose, redirect_to: url.href }).toString()
  return { site, link: link.href }
}

/** Not awaited, so that response time doesn't reveal whether the account exists. */
function sendQuietly(backend: Backend, mail: Parameters<typeof renderMail>[0]): void {
  backend.sendMail(renderMail(mail)).catch((error: unknown) => logFailure('mail could not be sent', error))
}

/** Mails the code that confirms a new address. `action` completes "Enter this code to …", before the site's name. */
export async function mailConfirmation(
  { backend, request, sender }: EdgeCall,
  {
    purpose,
    email,
    subject = email,
    action,
  }: { purpose: string; email: string; subject?: string; action: string },
): Promise<void> {
  if (!(await mayMailCode(backend, purpose, { email, subject, sender }))) return
  const { code } = await makeCode(backend.database, purpose, subject)
  const { name } = await siteOf(backend, request.headers.get('origin'))
  await backend.sendMail(
    renderMail({
      to: email,
      from: name,
      subject: 'Confirm your email address',
      text: [`Enter this code to ${action} ${name}.`],
      code,
      note: 'The code works once, within 10 minutes. If this was not you, ignore this mail.',
    }),
  )
}

/** Uses the code that `mailConfirmation` has sent, or throws why it isn't taken. */
export async function checkConfirmation(
  { backend, body, sender }: EdgeCall,
  { purpose, email, subject = email }: { purpose: string; email: string; subject?: string },
): Promise<void> {
  // Anybody gets new codes to an address, each with tries of its own, so a network has only so many together.
  const attemptKey = `confirm:${email} ${sender}`
  await limit(backend, attemptKey, 20, 24 * 60)
  const { outcome } = await checkCode(backend.database, purpose, subject, body.code)
  if (outcome !== 'ok') throw new HttpError(outcome, CODE_REFUSALS[outcome])
  await forgive(backend, attemptKey)
}

/** A link that signs the address's owner in to choose a new password; null where nobody is known by it. */
export async function recoveryLink(
  backend: Backend,
  email: string,
  redirectTo: unknown,
): Promise<{ link: string; site: Site } | null> {
  if (!(await isKnown(backend.database, email))) return null
  const { token } = await makeCode(backend.database, 'recovery', email, { minutes: RECOVERY_MINUTES })
  return linkTo(backend, 'recovery', email, token, redirectTo)
}

export async function mailRecovery(
  backend: Backend,
  request: { email: unknown; redirectTo: unknown; sender: string },
): Promise<void> {
  const email = parseEmail(request.email)
  if (!(await mayMailCode(backend, 'recovery', { email, sender: request.sender }))) return
  const recovery = await recoveryLink(backend, email, request.redirectTo)
  if (!recovery) return
  sendQuietly(backend, {
    to: email,
    from: recovery.site.name,
    subject: 'Choose a new password',
    text: [`Someone asked for a new password for ${email} at ${recovery.site.name}.`],
    button: { label: 'Choose a new password', url: recovery.link },
    accent: recovery.site.accent,
    note: 'The link works for an hour, until you have chosen one. If this was not you, ignore this mail: your password stays as it is.',
  })
}

/** A code and a link to sign in without a password; an unknown address gets an account when it uses them. */
export async function mailSignIn(
  backend: Backend,
  request: { email: unknown; redirectTo: unknown; sender: string; mayJoin: boolean; metadata: object },
): Promise<void> {
  const email = parseEmail(request.email)
  if (!(await mayMailCode(backend, 'sign-in', { email, sender: request.sender }))) return
  if (!request.mayJoin && !(await isKnown(backend.database, email))) return
  const { code, token } = await makeCode(backend.database, 'sign-in', email, {
    minutes: SIGN_IN_MINUTES,
    detail: { metadata: request.metadata },
  })
  const { site, link } = await linkTo(backend, 'sign-in', email, token, request.redirectTo)
  sendQuietly(backend, {
    to: email,
    from: site.name,
    subject: 'Your sign-in code',
    text: ['Enter this code where you asked for it, or use the button.'],
    code,
    button: { label: 'Sign in', url: link },
    accent: site.accent,
    note: `Both work once, within ${SIGN_IN_MINUTES} minutes. If this was not you, ignore this mail.`,
  })
}

/** Signs in the owner of a proven address, whose account is opened now where there was none. */
async function enter(
  backend: Backend,
  method: SignInMethod,
  email: string,
  detail: Record<string, unknown>,
): Promise<OpenSession> {
  const id = await backend.database.transaction(async (inside) => {
    const account = await accountByEmail(inside, email)
    const metadata = { ...Object(detail.metadata) }
    if (!account) return addAccount(inside, { email, passwordHash: null, metadata, confirmed: true })
    // A mail filter may have opened the link, and the old password counts until a new one is chosen.
    if (method !== 'recovery') await confirmAddress(inside, account.id)
    return account.id
  })
  return openSession(backend, id, method)
}

const useless = () => new HttpError('otp_expired', 'This code or link is wrong or has expired.', 403)

/** Only the sign-in mail has a code; the recovery mail has a link alone. */
export async function signInByCode(backend: Backend, address: unknown, code: unknown): Promise<OpenSession> {
  const email = parseEmail(address)
  const { outcome, detail } = await checkCode(backend.database, 'sign-in', email, code)
  if (outcome !== 'ok') throw useless()
  return enter(backend, 'otp', email, detail)
}

export async function signInByLink(
  backend: Backend,
  purpose: MailedPurpose,
  token: unknown,
): Promise<OpenSession> {
  const usedCode = await checkLink(backend.database, purpose, token)
  if (!usedCode) throw useless()
  const method = purpose === 'recovery' ? 'recovery' : 'magiclink'
  const session = await enter(backend, method, usedCode.subject, usedCode.detail)
  await forgetGuesses(backend.database, session.user.id, usedCode.subject)
  return session
}
