/*
 * Lets operators list partner applications, approve or reject them, and invite an agency's owner.
 * Each request passes the operator check, then the schema, and then goes by its action. Decisions
 * and invitations are made by database functions called as the caller, which is how the reviewer
 * is known. Approving and inviting both end in an invitation id, which goes to the shared mailing
 * step.
 */
import { z } from 'zod'
import { AGENCY_SLUG_PATTERN } from '../../src/services/agencies/agency-slug.ts'
import { includedHost, isReservedHost } from '../server/agencies/hosts.ts'
import { mailInvitationJob } from '../server/agencies/invitations.jobs.ts'
import { tryToMailInvitation } from '../server/agencies/invitations.ts'
import { parseEmail } from '../server/auth/accounts.ts'
import { limitMails } from '../server/auth/limits.ts'
import type { Backend } from '../server/backend.ts'
import {
  type EdgeCall,
  type EdgeFunction,
  HttpError,
  parseBody,
  requireUserId,
} from '../server/edge-function.ts'
import { requireOperator } from '../server/operator/require-operator.ts'

/**
 * The action selects which other fields are required, so the handlers below get ids and a slug
 * that have already been checked for form.
 */
const schema = z.discriminatedUnion('action', [
  z.object({ action: z.literal('list_applications'), status: z.string().optional() }),
  z.object({
    action: z.literal('approve_application'),
    application_id: z.guid(),
    slug: z.string().regex(AGENCY_SLUG_PATTERN, 'A slug has lowercase letters, numbers and hyphens.'),
  }),
  z.object({
    action: z.literal('reject_application'),
    application_id: z.guid(),
    reason: z.string().trim().max(2000).optional(),
  }),
  z.object({ action: z.literal('invite_owner'), agency_id: z.guid(), email: z.string() }),
])

/**
 * Tries to mail at once and leaves a failed attempt to a job. The result then says emailed: false,
 * although the approval or invitation itself stands.
 */
async function mailOwnerInvitation(backend: Backend, invitationId: string | undefined) {
  if (!invitationId) throw new Error('the invitation was not stored')
  const emailed = await tryToMailInvitation(backend, invitationId)
  // The agency has nobody yet who could send it again.
  if (!emailed) await mailInvitationJob.enqueue(backend.database, { invitationId })
  return { emailed }
}

/**
 * The reserved host is refused before the database function runs, so the application stays
 * undecided and can be approved with another slug.
 */
async function approve(call: EdgeCall, applicationId: string, slug: string) {
  const { backend } = call
  const host = includedHost(backend.settings, slug)
  if (isReservedHost(backend.settings, host))
    throw new HttpError('reserved_slug', `${host} is one of the platform's own addresses.`)
  const [invitation] = await call.asCaller((inside) =>
    inside.query<{ id: string }>('select app.approve_agency_application($1, $2, $3) as id', [
      applicationId,
      slug,
      host,
    ]),
  )
  return mailOwnerInvitation(backend, invitation?.id)
}

/**
 * The address is parsed first, so the mail limit and the stored invitation use the same form of
 * it. The limit comes before the invitation is created.
 */
async function inviteOwner(call: EdgeCall, agencyId: string, address: string) {
  const email = parseEmail(address)
  await limitMails(call.backend, email, requireUserId(call))
  const [invitation] = await call.asCaller((inside) =>
    inside.query<{ id: string }>('select app.invite_agency_owner($1, $2) as id', [agencyId, email]),
  )
  return mailOwnerInvitation(call.backend, invitation?.id)
}

/** The operators' review of partner applications. The reviewer is the caller, whoever the body names. */
const agencyBilling: EdgeFunction = async (call) => {
  // Has to stay ahead of every action, because the list below is read through the backend's own
  // connection and not as the caller.
  await requireOperator(call, 'agency_admin')
  const body = parseBody(call, schema)
  if (body.action === 'approve_application') return approve(call, body.application_id, body.slug)
  if (body.action === 'invite_owner') return inviteOwner(call, body.agency_id, body.email)
  if (body.action === 'reject_application') {
    // A reason of spaces only is trimmed to an empty string by the schema and stored as null, the
    // same as no reason.
    await call.asCaller((inside) =>
      inside.query('select app.reject_agency_application($1, $2)', [
        body.application_id,
        body.reason || null,
      ]),
    )
    return { success: true }
  }
  // Only 'list_applications' gets here. Without a status, coalesce compares the column with itself
  // and so lists all of them. True sorts above false in descending order, which puts pending
  // applications first, then the newest.
  const rows = await call.backend.database.query<{ application: unknown }>(
    `select to_json(a) as application from agency_applications a where status = coalesce($1, status)
     order by status = 'pending' desc, created_at desc limit 10000`,
    [body.status ?? null],
  )
  return { applications: rows.map(({ application }) => application) }
}

export default agencyBilling
