/*
 * Lets somebody who applies for an agency prove that an email address is theirs, in two calls tied
 * together by one purpose string. `send` vets the address and mails a confirmation for it;
 * `verify` checks that confirmation and then stores the proof as a row for the address. Purposes
 * other than `agency` are refused before the action is looked at.
 */
import { validateSignupEmail } from '../../src/foundation/users/signup-email.ts'
import { parseEmail } from '../server/auth/accounts.ts'
import { addressOnPage } from '../server/auth/codes.ts'
import { checkConfirmation, mailConfirmation } from '../server/auth/mailed.ts'
import { type EdgeCall, HttpError, withFlatErrors } from '../server/edge-function.ts'

const CODE_PURPOSE = 'application:agency'

async function send(call: EdgeCall) {
  const { body } = call
  const email = parseEmail(body.email)
  const address = validateSignupEmail(email)
  if (!address.ok) throw new HttpError('dummy_email_not_allowed', address.reason)
  await mailConfirmation(call, {
    purpose: CODE_PURPOSE,
    email,
    subject: addressOnPage(email, body),
    action: 'send your agency application to',
  })
  return { ok: true }
}

/** Records the proof that `submit_agency_application` demands. */
async function verify(call: EdgeCall) {
  const { backend, body } = call
  const email = parseEmail(body.email)
  await checkConfirmation(call, { purpose: CODE_PURPOSE, email, subject: addressOnPage(email, body) })
  // This clears the expired proofs of all addresses, not just of this one.
  await backend.database.query('delete from app.verified_applicants where expires_at < now()')
  // No expiry is given, so `excluded.expires_at` is the column's default for a new row: proving an
  // address again renews its time instead of failing on the duplicate.
  await backend.database.query(
    `insert into app.verified_applicants (email) values ($1)
     on conflict (email) do update set expires_at = excluded.expires_at`,
    [email],
  )
  return { ok: true, verified: true }
}

export default withFlatErrors(async (call) => {
  if (call.body.purpose !== 'agency') throw new HttpError('unknown_purpose', 'purpose must be agency')
  if (call.body.action === 'send') return send(call)
  if (call.body.action === 'verify') return verify(call)
  throw new HttpError('unknown_action', 'action must be send or verify')
})
