import { validateSignupEmail } from '../../src/foundation/users/signup-email.ts'
import { accountByEmail, addAccount, parseEmail } from '../server/auth/accounts.ts'
import { CODE_REFUSALS, checkCode, makeCode } from '../server/auth/codes.ts'
import { limitMails } from '../server/auth/limits.ts'
import { hashPassword, requireStrongPassword } from '../server/auth/passwords.ts'
import { type EdgeCall, HttpError, withFlatErrors } from '../server/edge-function.ts'
import { renderMail } from '../server/mail/mail-template.ts'
import { siteOf } from '../server/sites.ts'

const exists = () => new HttpError('exists', 'This email address already has an account.', 409)

/** Mails a code to a new merchant. The password is only checked here: anybody can ask for a code to any address. */
async function send({ backend, body, request, sender }: EdgeCall) {
  const answer = validateSignupEmail(body.email)
  if (!answer.ok) throw new HttpError('email_address_invalid', answer.reason)
  const email = parseEmail(body.email)
  requireStrongPassword(body.password)
  await limitMails(backend, email, sender)
  if (await accountByEmail(backend.database, email)) throw exists()
  const { code } = await makeCode(backend.database, 'signup', email)
  const site = await siteOf(backend, request.headers.get('origin'))
  await backend.sendMail(
    renderMail({
      to: email,
      from: site.name,
      subject: 'Confirm your email address',
      text: [`Enter this code to create your store at ${site.name}.`],
      code,
      note: 'The code works once, within 10 minutes. If this was not you, ignore this mail.',
    }),
  )
  return { ok: true }
}

/** Opens the account with the password of whoever gives the code. */
async function verify({ backend, body, request }: EdgeCall) {
  const email = parseEmail(body.email)
  const password = requireStrongPassword(body.password)
  const { outcome } = await checkCode(backend.database, 'signup', email, body.code)
  if (outcome !== 'ok') throw new HttpError(outcome, CODE_REFUSALS[outcome])
  const passwordHash = await hashPassword(password)
  await backend.database.transaction(async (inside) => {
    if (await accountByEmail(inside, email)) throw exists()
    await addAccount(inside, { email, passwordHash, confirmed: true })
  })
  const { agencyId } = await siteOf(backend, request.headers.get('origin'))
  return { ok: true, verified: true, agency_id: agencyId ?? '' }
}

export default withFlatErrors(async (call) => {
  if (call.body.action === 'send') return send(call)
  if (call.body.action === 'verify') return verify(call)
  throw new HttpError('unknown_action', 'action must be send or verify')
})
