/*
 * Sends and checks the codes that members of an agency need. Signing in to the console takes two
 * calls, one to mail a code and one to verify it, after which the agency is recorded for the
 * caller's session. Other actions go to the step-up code. Both ways first require an active
 * membership.
 */
import { type CodeOutcome, checkCode } from '../server/auth/codes.ts'
import { mailOwnCode, sendStepUp } from '../server/auth/step-up.ts'
import {
  type EdgeCall,
  type EdgeFunction,
  HttpError,
  requireUserId,
  withFlatErrors,
} from '../server/edge-function.ts'
import { asText } from '../server/json.ts'

/** What the sign-in page looks its texts up by. */
const MARKERS: Record<Exclude<CodeOutcome, 'ok'>, string> = {
  bad_code: 'invalid_code',
  expired: 'code_expired',
  locked: 'code_expired',
  no_code: 'code_already_used',
}

/**
 * The marker serves as both code and message, because the page looks up its own text.
 */
const refuse = (marker: string) => new HttpError(marker, marker)

/**
 * The id is compared as text, so a malformed one finds no agency instead of failing as a bad uuid.
 */
async function memberOf(call: EdgeCall): Promise<{ id: string; name: string } | undefined> {
  const [agency] = await call.backend.database.query<{ id: string; name: string }>(
    `select a.id, a.name from agencies a join agency_members m on m.agency_id = a.id
     where a.id::text = $1 and m.user_id = $2 and m.status = 'active'`,
    [asText(call.body.agency_id), requireUserId(call)],
  )
  return agency
}

/** The second factor of an agency's console, kept for this sign-in. */
const signIn = withFlatErrors(async (call) => {
  const { database } = call.backend
  const agency = await memberOf(call)
  const sending = call.body.action === 'send_agency_login'
  if (!agency) throw refuse(sending ? 'could_not_send_code' : 'could_not_establish_session')
  // Ties the code to one agency: sending and checking must use the same purpose.
  const purpose = `agency:${agency.id}`
  if (sending) {
    await mailOwnCode(call, purpose, {
      subject: 'Your sign-in code',
      text: `Enter this code to operate ${agency.name}.`,
    })
    return { ok: true }
  }
  if (!asText(call.body.code).trim()) throw refuse('code_required')
  const { outcome } = await checkCode(database, purpose, requireUserId(call), call.body.code)
  if (outcome !== 'ok') throw refuse(MARKERS[outcome])
  // Selecting from auth.sessions means that a session which no longer exists stores nothing and is
  // refused below. The update changes no value, but it makes 'returning' give a row when the
  // agency was already recorded; 'do nothing' would give none and refuse a repeated sign-in.
  const keptSessions = await database.query(
    `insert into app.agency_sessions (session_id, agency_id) select id, $2 from auth.sessions where id = $1
     on conflict (session_id, agency_id) do update set agency_id = excluded.agency_id returning session_id`,
    [call.caller.sessionId, agency.id],
  )
  if (!keptSessions.length) throw refuse('could_not_establish_session')
  return { ok: true }
})

const agencyOtp: EdgeFunction = async (call) => {
  // Only these two actions use the sign-in page's flat errors; the rest get an ordinary 403.
  if (call.body.action === 'send_agency_login' || call.body.action === 'verify') return signIn(call)
  if (!(await memberOf(call)))
    throw new HttpError('not_allowed', 'Only members of the agency can do this.', 403)
  return sendStepUp(call)
}

export default agencyOtp
