import { validateSignupEmail } from '../../src/foundation/users/signup-email.ts'
import { accountByEmail, addAccount, confirmAddress, parseEmail } from '../server/auth/accounts.ts'
import { addressOnPage, refuseGuessedOut, stateOfCode } from '../server/auth/codes.ts'
import { checkConfirmation, mailConfirmation } from '../server/auth/mailed.ts'
import { hashPassword, requireStrongPassword } from '../server/auth/passwords.ts'
import { type EdgeCall, HttpError, withFlatErrors } from '../server/edge-function.ts'
import type { Fields } from '../server/json.ts'
import { siteOf } from '../server/sites.ts'

const exists = () => new HttpError('exists', 'This email address already has an account.', 409)

/** The second opens an account that somebody uses already, so it allows fewer guesses. */
const NEW = 'signup'
const KNOWN = 'confirm'
/** A request to join. Its answers don't tell whether the address has an account, and its code opens a new one only. */
const JOIN = 'signup-join'

const subjectOf = (purpose: string, email: string, body: Fields) =>
  purpose === KNOWN ? email : addressOnPage(email, body)

/** Mails a code to a new merchant. The password is only checked here: anybody can ask for a code to any address. */
async function send(call: EdgeCall) {
  const { backend, body } = call
  const answer = validateSignupEmail(body.email)
  if (!answer.ok) throw new HttpError('email_address_invalid', answer.reason)
  const email = parseEmail(body.email)
  requireStrongPassword(body.password)
  if (body.purpose === 'join') {
    const subject = subjectOf(JOIN, email, body)
    await mailConfirmation(call, { purpose: JOIN, email, subject, action: 'join' })
    return { ok: true }
  }
  const account = await accountByEmail(backend.database, email)
  if (account?.confirmed_at) throw exists()
  if (account) await refuseGuessedOut(backend.database, KNOWN, email)
  const purpose = account ? KNOWN : NEW
  const subject = subjectOf(purpose, email, body)
  const action = account ? 'confirm your address at' : 'create your store at'
  await mailConfirmation(call, { purpose, email, subject, action })
  return { ok: true }
}

/** Opens the account, or confirms the one that was opened without proof, with the password of whoever gives the code. */
async function verify(call: EdgeCall) {
  const { backend, body, request } = call
  const email = parseEmail(body.email)
  const password = requireStrongPassword(body.password)
  const joins = body.purpose === 'join'
  const purpose = joins ? JOIN : (await stateOfCode(backend.database, KNOWN, email)) ? KNOWN : NEW
  await checkConfirmation(call, { purpose, email, subject: subjectOf(purpose, email, body) })
  const passwordHash = await hashPassword(password)
  await backend.database.transaction(async (inside) => {
    const account = await accountByEmail(inside, email)
    if (account && (account.confirmed_at || joins)) throw exists()
    if (account) await confirmAddress(inside, account.id, passwordHash)
    else await addAccount(inside, { email, passwordHash, metadata: { name: body.name }, confirmed: true })
  })
  const { agencyId } = await siteOf(backend, request.headers.get('origin'))
  return { ok: true, verified: true, agency_id: agencyId ?? '' }
}

export default withFlatErrors(async (call) => {
  if (call.body.action === 'send') return send(call)
  if (call.body.action === 'verify') return verify(call)
  throw new HttpError('unknown_action', 'action must be send or verify')
})
