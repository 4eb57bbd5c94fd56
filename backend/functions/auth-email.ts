import { mailRecovery } from '../server/auth/mailed.ts'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'

/** Mails a link to choose a new password; the answer is the same whether or not the address has an account. */
const authEmail: EdgeFunction = async ({ backend, body, sender }) => {
  if (body.type !== 'recovery') throw new HttpError('unknown_type', 'type must be recovery')
  await mailRecovery(backend, { email: body.email, redirectTo: body.redirect_to, sender })
  return { success: true }
}

export default authEmail
