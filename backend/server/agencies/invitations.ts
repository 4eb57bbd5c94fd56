/*
 * Creates invitations to an agency, for merchants and team members, and mails their links.
 * `invite` checks the caller, applies the mail limits and stores the invitation, then hands its id
 * to `tryToMailInvitation`, which turns a failed mail into `false`. `mailInvitation` needs only
 * that id, so it can be repeated for an open invitation, each time making the earlier link
 * useless.
 */
import { z } from 'zod'
import { parseEmail } from '../auth/accounts.ts'
import { hashOfLink, makeToken } from '../auth/codes.ts'
import { limitMails } from '../auth/limits.ts'
import type { Backend } from '../backend.ts'
import { type EdgeCall, parseBody, requireUserId } from '../edge-function.ts'
import { logFailure } from '../log.ts'
import { renderMail } from '../mail/mail-template.ts'
import { siteOfInvitation } from '../sites.ts'
import { agencyOfCaller } from './agency-of-caller.ts'
import { agencyOrPlatformSender, agencySender } from './agency-sender.ts'

/** Mails an open invitation with a new link, which replaces the last. Only the link's hash is stored. */
export async function mailInvitation(backend: Backend, invitationId: string): Promise<void> {
  const token = makeToken()
  // Storing the hash and reading the details is one statement, so an invitation that is expired or
  // no longer pending matches nothing and gets no mail. Days are rounded up: 6.2 days left reads
  // as 7.
  const [invitation] = await backend.database.query<{
    agency_id: string
    email: string
    kind: string
    is_first_owner: boolean
    days: number
  }>(
    `update agency_invitations set token_hash = $2 where id = $1 and status = 'pending' and expires_at > app.now()
     returning agency_id, email, kind,
       kind = 'member' and not exists (select from agency_members m where m.agency_id = agency_invitations.agency_id)
         as is_first_owner,
       ceil(extract(epoch from expires_at - app.now()) / 86400)::integer as days`,
    [invitationId, hashOfLink(token)],
  )
  if (!invitation) return
  const { origin, letterhead } = await agencySender(backend, invitation.agency_id)
  const site = await siteOfInvitation(backend, invitation.email, origin)
  const name = letterhead.from
  // Nobody works there yet who could have invited them.
  const platform = invitation.is_first_owner && (await agencyOrPlatformSender(backend, null)).letterhead
  const { path, subject, text } = platform
    ? {
        path: '/agency/accept',
        subject: `Join ${platform.from} as ${name}`,
        text: `${name} is approved as an agency. Accept, and you own it and can set it up: its console is at ${origin}/agency`,
      }
    : invitation.kind === 'client'
      ? { path: '/accept-invite', subject: `Join ${name}`, text: `${name} invites you to open your store.` }
      : {
          path: '/agency/accept',
          subject: `Join the ${name} team`,
          text: `${name} invites you to join its team. Once you have accepted, its console is at ${origin}/agency`,
        }
  // The first owner's mail goes out under the platform's letterhead, the others under the
  // agency's. The raw token appears only in this link.
  await backend.sendMail(
    renderMail({
      ...(platform || letterhead),
      to: invitation.email,
      subject,
      text: [text],
      button: { label: 'Accept invitation', url: `${site.origin}${path}?token=${token}` },
      note: `The link works once, within ${invitation.days} days, and only for this address.`,
    }),
  )
}

/** Whether the mail went out. The invitation stands either way. */
export async function tryToMailInvitation(backend: Backend, invitationId: string): Promise<boolean> {
  try {
    await mailInvitation(backend, invitationId)
    return true
  } catch (failure) {
    logFailure('agency invitation', failure)
    return false
  }
}

/**
 * A role exists only for members and a client id only for merchants, so the branch on `kind` below
 * can rely on each.
 */
const schema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('client'), client_id: z.guid() }),
  z.object({ kind: z.literal('member'), role: z.enum(['owner', 'admin', 'member']) }),
])

export async function invite(call: EdgeCall) {
  const body = parseBody(call, schema)
  const isClient = body.kind === 'client'
  const agencyId = await agencyOfCaller(call, call.body.agency_id, isClient ? 'merchants' : 'team', {
    writing: true,
  })
  const email = parseEmail(call.body.email)
  // Counted before anything is stored, so a caller over the limit leaves no invitation behind.
  await limitMails(call.backend, email, requireUserId(call))
  const [invitation] = await call.asCaller((inside) =>
    inside.query<{ id: string }>('select app.invite_to_agency($1, $2, $3, $4, $5) as id', [
      agencyId,
      email,
      body.kind,
      isClient ? null : body.role,
      isClient ? body.client_id : null,
    ]),
  )
  if (!invitation) throw new Error('the invitation was not stored')
  // Runs after `asCaller` has returned, because the mail step looks the row up through
  // `backend.database`, not through `inside`.
  return { emailed: await tryToMailInvitation(call.backend, invitation.id) }
}
