import { validateSignupEmail } from '../../src/foundation/users/signup-email.ts'
import { accountByEmail, addAccount, parseEmail } from '../server/auth/accounts.ts'
import { CODE_REFUSALS, checkCode } from '../server/auth/codes.ts'
import { limitMails } from '../server/auth/limits.ts'
import { mailConfirmation } from '../server/auth/mailed.ts'
import { hashPassword, requireStrongPassword } from '../server/auth/passwords.ts'
import { type EdgeCall, HttpError, withFlatErrors } from '../server/edge-function.ts'
import { siteOf } from '../server/sites.ts'

const exists = () => new HttpError('exists', 'This email address already has an account.', 409)

/** Mails a code to a new merchant. The password is only checked here: anybody can ask for a code to any address. */
async function send(call: EdgeCall) {
  const { backend, body, sender } = call
  const answer = validateSignupEmail(body.email)
  if (!answer.ok) throw new HttpError('email_address_invalid', answer.reason)
  const email = parseEmail(body.email)
  requireStrongPassword(body.password)
  await limitMails(backend, email, sender)
  if (await accountByEmail(backend.database, email)) throw exists()
  await mailConfirmation(call, { purpose: 'signup', email, action: 'create your store at' })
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
