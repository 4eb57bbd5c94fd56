/*
 * Carries out what an operator decides about a supplier's application or invitation. The action in
 * the request body picks an entry of a table, and one transaction writes the audit row and then
 * the entry's own change. An entry that issues a link returns whom to send it to, and the mail
 * goes out after the commit. The database gets a hash of the link's token; the token itself goes
 * into the mail.
 */
import { agencyOrPlatformSender } from '../agencies/agency-sender.ts'
import { hashOfLink, makeToken } from '../auth/codes.ts'
import type { Queries } from '../database/database.ts'
import { type EdgeCall, type EdgeFunction, HttpError } from '../edge-function.ts'
import { logFailure } from '../log.ts'
import { renderMail } from '../mail/mail-template.ts'
import { supportMailbox } from '../mail/platform-mailbox.ts'
import { requireOperator } from '../operator/require-operator.ts'
import { siteOfInvitation } from '../sites.ts'

/**
 * Sets the expiry in the database as well as the promise in the mail, so the two can't differ.
 */
const DAYS = 7

interface Invited {
  invite_id: string
  email: string
  business: string
  agency_id: string | null
}

interface Decision {
  /** As the operators' audit names it. */
  audit: string
  table: 'b2b_supplier_applications' | 'b2b_supplier_invites'
  /** Writes the decision; answers whom to mail a link, if anyone. */
  write(inside: Queries, id: unknown, token: string, body: EdgeCall['body']): Promise<Invited | undefined>
}

const alreadySettled = () =>
  new HttpError('already_settled', 'This was settled already. Please load the page again.', 409)

/**
 * The status condition lets one decision through: of two operators who act on the same
 * application, the second finds no row and gets the error. A reason that is blank or not text is
 * stored as null.
 */
async function closeApplication(inside: Queries, id: unknown, status: string, reason: unknown = null) {
  const [application] = await inside.query<Omit<Invited, 'invite_id'>>(
    `update b2b_supplier_applications set status = $2, rejection_reason = $3
     where id = $1 and status in ('pending', 'pending_platform')
     returning lower(applicant_email) as email, business_name as business, agency_id`,
    [id, status, typeof reason === 'string' && reason.trim() ? reason.trim() : null],
  )
  if (!application) throw alreadySettled()
  return application
}

const DECISIONS: Record<string, Decision> = {
  approve: {
    audit: 'APPROVE_SUPPLIER_APPLICATION',
    table: 'b2b_supplier_applications',
    // One statement writes both rows, since the link row needs the id that the insert of the
    // invitation returns.
    async write(inside, id, token) {
      const application = await closeApplication(inside, id, 'approved')
      const [invite] = await inside.query<{ invite_id: string }>(
        `with invite as (
           insert into b2b_supplier_invites (applicant_email, expires_at, last_sent_at)
           values ($1, now() + make_interval(days => $4::integer), now()) returning id)
         insert into app.supplier_links (invite_id, application_id, link_hash) select id, $2, $3 from invite returning invite_id`,
        [application.email, id, hashOfLink(token), DAYS],
      )
      return invite && { ...application, ...invite }
    },
  },
  reject: {
    audit: 'REJECT_SUPPLIER_APPLICATION',
    table: 'b2b_supplier_applications',
    async write(inside, id, _, { reason }) {
      await closeApplication(inside, id, 'rejected', reason)
      return undefined
    },
  },
  resend: {
    audit: 'RESEND_SUPPLIER_INVITE',
    table: 'b2b_supplier_invites',
    // An expired or revoked invitation becomes pending again; only an accepted one is turned down
    // for its status. The new hash overwrites the old one, so the link mailed earlier no longer
    // matches.
    async write(inside, id, token) {
      const [invited] = await inside.query<Invited>(
        `with invite as (
           update b2b_supplier_invites set status = 'pending', sent_count = sent_count + 1, last_sent_at = now(),
             expires_at = now() + make_interval(days => $3::integer)
           where id = $1 and status <> 'accepted' returning id, applicant_email)
         update app.supplier_links l set link_hash = $2 from invite i, b2b_supplier_applications a
         where l.invite_id = i.id and a.id = l.application_id
         returning i.id as invite_id, lower(i.applicant_email) as email, a.business_name as business, a.agency_id`,
        [id, hashOfLink(token), DAYS],
      )
      if (!invited) throw alreadySettled()
      return invited
    },
  },
  revoke: {
    audit: 'REVOKE_SUPPLIER_INVITE',
    table: 'b2b_supplier_invites',
    async write(inside, id) {
      const revokedInvites = await inside.query(
        `update b2b_supplier_invites set status = 'revoked' where id = $1 and status in ('pending', 'expired') returning id`,
        [id],
      )
      if (!revokedInvites.length) throw alreadySettled()
      return undefined
    },
  },
}

async function mailInvitation({ backend }: EdgeCall, { email, business, agency_id }: Invited, token: string) {
  const { origin, letterhead } = await agencyOrPlatformSender(backend, agency_id)
  const site = await siteOfInvitation(backend, email, origin)
  const mail = renderMail({
    replyTo: await supportMailbox(backend),
    ...letterhead,
    to: email,
    subject: 'Set up your wholesale store',
    text: [
      `${business} has been approved to sell wholesale on ${letterhead.from}.`,
      'Choose a name for the store, and you can begin.',
    ],
    button: { label: 'Set up the store', url: `${site.origin}/supplier-register?token=${token}` },
    note: `The link works once, within ${DAYS} days. If it has expired, reply to this mail and we send a fresh one.`,
  })
  // The decision is committed by now, so a failed mail undoes nothing. A resend makes a new token,
  // as the undelivered one can't be recovered from its hash.
  await backend.sendMail(mail).catch((error: unknown) => {
    logFailure('supplier invitation could not be mailed', error)
    throw new HttpError(
      'not_mailed',
      'The invitation is there, but the mail could not be sent. Resend it later.',
      502,
    )
  })
}

/** What operators decide about suppliers and their invitations. */
export const decideOnSupplier: EdgeFunction = async (call) => {
  const { backend, body, sender, request } = call
  const operator = await requireOperator(call, 'merchant_admin')
  // Compares with the table's own names, so an action such as "constructor" finds nothing, whereas
  // indexing the table with it would yield an inherited function.
  const decision = Object.entries(DECISIONS).find(([name]) => name === body.action)?.[1]
  if (!decision) throw new HttpError('unknown_action', 'There is no such action')

  const id = decision.table === 'b2b_supplier_invites' ? body.invite_id : body.application_id
  const token = makeToken()
  // The audit row goes in first, but a decision that throws rolls it back too, so the audit keeps
  // just the decisions that took effect. Without a reason its payload is {}.
  const invited = await backend.database.transaction(async (inside) => {
    await inside.query(
      `insert into super_admin_audit (actor_user_id, actor_email_at_time, action, target_table, target_id, payload, ip_address, user_agent)
       select id, email, $2, $3, $4, jsonb_strip_nulls(jsonb_build_object('reason', $5::text)), $6, $7 from users where id = $1`,
      [
        operator,
        decision.audit,
        decision.table,
        id,
        body.reason ?? null,
        sender,
        request.headers.get('user-agent'),
      ],
    )
    return decision.write(inside, id, token, body)
  })
  // Mailing waits for the commit: no link goes out for a decision that was rolled back, and the
  // decision's rows don't stay locked while the mail server answers.
  if (invited) await mailInvitation(call, invited, token)
  return { success: true, invite_id: invited?.invite_id ?? null }
}
