import { validateSignupEmail } from '../../src/foundation/users/signup-email.ts'
import { parseEmail } from '../server/auth/accounts.ts'
import { CODE_REFUSALS, checkCode, makeCode } from '../server/auth/codes.ts'
import { limitMails } from '../server/auth/limits.ts'
import { type EdgeCall, HttpError, withFlatErrors } from '../server/edge-function.ts'
import { renderMail } from '../server/mail/mail-template.ts'
import { siteOf } from '../server/sites.ts'

const CODE_PURPOSE = 'application:agency'

async function send({ backend, body, request, sender }: EdgeCall) {
  const email = parseEmail(body.email)
  const address = validateSignupEmail(email)
  if (!address.ok) throw new HttpError('dummy_email_not_allowed', address.reason)
  await limitMails(backend, email, sender)
  const { code } = await makeCode(backend.database, CODE_PURPOSE, email)
  const site = await siteOf(backend, request.headers.get('origin'))
  await backend.sendMail(
    renderMail({
      to: email,
      from: site.name,
      subject: 'Confirm your email address',
      text: [`Enter this code to send your agency application to ${site.name}.`],
      code,
      note: 'The code works once, within 10 minutes. If this was not you, ignore this mail.',
    }),
  )
  return { ok: true }
}

/** Records the proof that `submit_agency_application` demands. */
async function verify({ backend, body }: EdgeCall) {
  const email = parseEmail(body.email)
  const { outcome } = await checkCode(backend.database, CODE_PURPOSE, email, body.code)
  if (outcome !== 'ok') throw new HttpError(outcome, CODE_REFUSALS[outcome])
  await backend.database.query('delete from app.verified_applicants where expires_at < now()')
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
