/*
 * Puts a mailed code between an operator's sign-in and the console. Sending and verifying share
 * one handler, and a verified code is recorded against the current session. Other actions go to
 * the step-up sender, and each route first checks that the caller is an active super admin.
 */
import { CODE_REFUSALS, checkCode } from '../server/auth/codes.ts'
import { mailOwnCode, sendStepUp } from '../server/auth/step-up.ts'
import {
  type EdgeCall,
  type EdgeFunction,
  HttpError,
  requireUserId,
  withFlatErrors,
} from '../server/edge-function.ts'

async function requireOperator(call: EdgeCall): Promise<string> {
  const id = requireUserId(call)
  // The select list is empty on purpose of the check: only the number of rows matters.
  const operators = await call.backend.database.query(
    `select from users where id = $1 and is_super_admin and status = 'active'`,
    [id],
  )
  if (!operators.length) throw new HttpError('not_allowed', 'This area is limited to operators.', 403)
  return id
}

/** The second factor of the operator console, kept for this sign-in. */
const signIn = withFlatErrors(async (call) => {
  const user_id = await requireOperator(call)
  const { database } = call.backend
  if (call.body.action === 'send') {
    await mailOwnCode(call, 'operator', {
      subject: 'Your operator sign-in code',
      text: 'Enter this code to open the operator console.',
    })
    return { ok: true }
  }
  const { outcome } = await checkCode(database, 'operator', user_id, call.body.code)
  if (outcome !== 'ok') throw new HttpError(outcome, CODE_REFUSALS[outcome])
  // Selecting from `auth.sessions` inserts nothing unless the session belongs to this user.
  // Verifying again in the same session resets both times to their column defaults.
  await database.query(
    `insert into app.operator_sessions (session_id, user_id)
     select id, user_id from auth.sessions where id = $1 and user_id = $2
     on conflict (session_id) do update set verified_at = default, expires_at = default`,
    [call.caller.sessionId, user_id],
  )
  return { user_id }
})

const superAdminOtp: EdgeFunction = async (call) => {
  if (call.body.action === 'send' || call.body.action === 'verify') return signIn(call)
  await requireOperator(call)
  return sendStepUp(call)
}

export default superAdminOtp
