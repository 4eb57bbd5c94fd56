/*
 * Handles the notice about a decision on an applicant in two separate requests with different
 * rights. An operator's 'prepare' hands the decision to a database function, and a member's 'send'
 * mails a notice by its id.
 */
import { z } from 'zod'
import { agencyOfCaller } from '../server/agencies/agency-of-caller.ts'
import { sendApplicantNotice } from '../server/agencies/applicant-notices.ts'
import { type EdgeFunction, parseBody } from '../server/edge-function.ts'
import { requireOperator } from '../server/operator/require-operator.ts'

const schema = z.discriminatedUnion('action', [
  z.object({ action: z.literal('send'), notice_id: z.guid() }),
  z.object({
    action: z.literal('prepare'),
    subject_kind: z.enum(['b2b_conversion', 'supplier_application']),
    subject_id: z.guid(),
    decision: z.enum(['approved', 'rejected', 'needs_clarification']),
    reason: z.string().max(10_000).nullish(),
  }),
])

/** Operators prepare the notice of a decision; the agency sends it. */
const agencyDecisionNotify: EdgeFunction = async (call) => {
  const { backend } = call
  const body = parseBody(call, schema)
  if (body.action === 'prepare') {
    // Checked inside the branch, since members who send a notice needn't be operators.
    await requireOperator(call, 'merchant_admin')
    await backend.database.query('select app.prepare_applicant_notice($1, $2, $3, $4)', [
      body.subject_kind,
      body.subject_id,
      body.decision,
      body.reason ?? null,
    ])
  } else {
    // The agency is read from the stored notice and not taken from the request, so the caller's
    // rights are checked against the agency that the notice belongs to. This must come before the
    // sending.
    const [notice] = await backend.database.query<{ agency_id: string }>(
      'select agency_id from agency_applicant_notices where id = $1',
      [body.notice_id],
    )
    await agencyOfCaller(call, notice?.agency_id, 'merchants', { writing: true })
    await sendApplicantNotice(backend, body.notice_id)
  }
  return { success: true }
}

export default agencyDecisionNotify
