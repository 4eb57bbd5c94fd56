/*
 * Lets a store's people create, resend and revoke invitations, and lets the person invited accept
 * one. The secret token travels only in the mailed link; the database is given its hash, by which
 * accept finds the invitation again. Creating, resending and revoking run in the database as the
 * caller, whose rights are judged there, and the mail follows once the row is written. Accepting
 * needs no session, because the link itself is the proof: it checks the invitation first, then
 * creates or confirms the account and joins the store in one transaction.
 */
import { accountByEmail, addAccount, confirmAddress, parseEmail } from '../server/auth/accounts.ts'
import { hashOfLink, makeToken } from '../server/auth/codes.ts'
import { limit, limitMails } from '../server/auth/limits.ts'
import { hashPassword, requireStrongPassword } from '../server/auth/passwords.ts'
import {
  type EdgeCall,
  type EdgeFunction,
  HttpError,
  requireUserId,
  withActions,
} from '../server/edge-function.ts'
import { logFailure } from '../server/log.ts'
import { takeMail } from '../server/mail/allowance.ts'
import { renderMail } from '../server/mail/mail-template.ts'
import { storeLogoForMail } from '../server/mail/store-logo.ts'
import { siteOfInvitation } from '../server/sites.ts'

/** Whether the mail went out; the invitation stands either way, and can be sent again. */
async function mailInvitation(call: EdgeCall, email: string, token: string): Promise<{ emailed: boolean }> {
  const { backend, caller, request } = call
  const site = await siteOfInvitation(backend, email, request.headers.get('origin'))
  // The role's label comes from the store's own role if there is one, else from the shared role
  // without a store, which nulls last puts second; with neither, the bare role name is shown. The
  // row is found by the new token's hash, so it must have been written before.
  const [invitation] = await backend.database.query<{
    storeId: string
    store: string
    role: string
    host: string | null
  }>(
    `select s.id as "storeId", s.store_name as store, coalesce(r.label, i.role) as role, u.name as host
     from user_invitations i join stores s on s.id = i.store_id left join users u on u.id = $2
     left join lateral (select label from roles where name = i.role and (store_id = i.store_id or store_id is null)
       order by store_id nulls last limit 1) r on true
     where i.link_hash = $1`,
    [hashOfLink(token), caller.userId],
  )
  if (!invitation) throw new Error('the invitation was not stored')
  const { storeId, store, role, host } = invitation
  const mail = renderMail({
    to: email,
    from: store,
    logo: await storeLogoForMail(backend.database, storeId),
    subject: `Join ${store}`,
    text: [
      `${host ? `${host} invites you` : 'You are invited'} to work at ${store}. Your role there: ${role}.`,
      `The store runs on ${site.name}. Accept, and you can sign in there.`,
    ],
    button: { label: 'Accept the invitation', url: `${site.origin}/join?token=${token}` },
    accent: site.accent,
    note: 'The link works once, within 7 days. If you did not expect this, ignore this mail.',
  })
  // The link proves ownership of the address, so it never goes through a mail provider that the store can read.
  const delivery = takeMail(backend, storeId).then(() => backend.sendMail(mail))
  // One handler covers both a failed takeMail and a failed sending. Neither is thrown, as the
  // invitation is already stored and the caller should learn that only the mail is missing.
  return delivery.then(
    () => ({ emailed: true }),
    (error: unknown) => {
      logFailure('invitation could not be mailed', error)
      return { emailed: false }
    },
  )
}

async function create(call: EdgeCall) {
  const email = parseEmail(call.body.email)
  // A visitor without a session is turned away here, before a mail is counted or a row written.
  await limitMails(call.backend, email, requireUserId(call))
  const token = makeToken()
  // Nothing in this function checks the store, the role or the caller's rank; app.invite does so
  // with the caller's own rights, and its refusal stops the mail.
  await call.asCaller((inside) =>
    inside.query('select app.invite($1, $2, $3, $4, $5, $6)', [
      call.body.store_id ?? null,
      email,
      call.body.role ?? null,
      hashOfLink(token),
      call.body.name ?? null,
      call.body.avatar ?? null,
    ]),
  )
  return mailInvitation(call, email, token)
}

async function resend(call: EdgeCall) {
  const token = makeToken()
  await limit(call.backend, `invite:${requireUserId(call)}`, 60)
  // Replaces the stored hash, which ends the link mailed earlier, and returns the address, since
  // the caller names the invitation only by its id.
  const [invitation] = await call.asCaller((inside) =>
    inside.query<{ email: string }>('select app.renew_invitation($1, $2, $3) as email', [
      call.body.store_id ?? null,
      call.body.invite_id ?? null,
      hashOfLink(token),
    ]),
  )
  return mailInvitation(call, invitation?.email ?? '', token)
}

async function revoke(call: EdgeCall) {
  const { store_id = null, invite_id = null } = call.body
  requireUserId(call)
  await call.asCaller((inside) => inside.query('select app.revoke_invitation($1, $2)', [store_id, invite_id]))
  return { success: true }
}

/**
 * The marker serves as code and message alike, so the page that shows the refusal can tell the
 * cases apart by either.
 */
const refuse = (marker: string, status = 409) => new HttpError(marker, marker, status)

async function accept({ backend, body, caller, sender }: EdgeCall) {
  const { database } = backend
  // Counted by sender, because whoever accepts may have no account yet.
  await limit(backend, `accept:${sender}`, 100)
  const link = hashOfLink(body.token)
  const [invitation] = await database.query<{
    email: string
    name: string | null
    avatar: string | null
    store_id: string
    status: string
    late: boolean
  }>(
    'select email, name, avatar, store_id, status, expires_at < now() as late from user_invitations where link_hash = $1',
    [link],
  )
  if (!invitation) throw refuse('invalid_invitation', 404)
  const { email, status, late } = invitation
  if (status === 'accepted') throw refuse('already_accepted')
  if (status === 'revoked') throw refuse('revoked')
  // An open invitation whose date has passed still has its old status, so the date is compared as
  // well.
  if (status === 'expired' || late) throw refuse('expired')

  const account = await accountByEmail(database, email)
  // With no account for the address, account?.id is undefined, so anybody signed in is refused
  // here too.
  if (caller.userId && caller.userId !== account?.id) throw refuse('invitation_email_mismatch')
  // Anyone may have created an unconfirmed account: it goes to the holder of the link, with their password.
  const isConfirmed = Boolean(account?.confirmed_at)
  if (isConfirmed && !caller.userId) throw refuse('account_exists_sign_in')
  // Null means that a confirmed account keeps its password. Hashing is slow on purpose, so it is
  // done before the transaction and does not hold the row lock.
  const passwordHash = isConfirmed ? null : await hashPassword(requireStrongPassword(body.password))
  const chosenName = typeof body.name === 'string' ? body.name.trim() : ''
  const metadata = { name: chosenName || invitation.name || '' }

  await database.transaction(async (inside) => {
    // If the same link is being accepted at this moment, skip locked returns no row instead of
    // waiting, and the second attempt is refused at once.
    const free = await inside.query(
      'select from user_invitations where link_hash = $1 for update skip locked',
      [link],
    )
    if (!free.length) throw refuse('already_in_progress')
    // Read again under the lock: if the account was confirmed since the first look, the password
    // hashed above would overwrite the one its holder now uses, so the attempt is refused.
    const account = await accountByEmail(inside, email)
    if (account?.confirmed_at && !isConfirmed) throw refuse('already_accepted')
    const id =
      account?.id ??
      (await addAccount(inside, {
        email,
        passwordHash,
        metadata,
        confirmed: true,
        openedBy: invitation.store_id,
      }))
    await confirmAddress(inside, id, passwordHash)
    // Only a new account takes the picture from the invitation; an existing one keeps what it has.
    if (!account)
      await inside.query('update users set avatar = coalesce(avatar, $2) where id = $1', [
        id,
        invitation.avatar,
      ])
    await inside.query('select auth.join_store($1, $2)', [id, link])
    // Sales and refunds keep the name of whoever made them.
    const [{ taken } = {}] =
      account || !chosenName
        ? []
        : await inside.query<{ taken: boolean }>('select app.has_namesake($1, $2) as taken', [id, chosenName])
    // Throwing rolls back the new account and the membership as well, so the link stays usable
    // with another name. Accounts that existed before, and names taken from the invitation, are
    // not checked here.
    if (taken) throw refuse('name_taken')
  })
  return { success: true, store_id: invitation.store_id }
}

const ACTIONS: Record<string, EdgeFunction> = { create, resend, revoke, accept }

const userInvitations: EdgeFunction = async (call) => {
  // Searching the entries, rather than indexing by the caller's text, keeps inherited names such
  // as 'constructor' from passing as an action.
  const act = Object.entries(ACTIONS).find(([name]) => name === call.body.action)?.[1]
  if (!act) throw new HttpError('unknown_action', 'action must be create, resend, revoke or accept')
  return act(call)
}

export default withActions(Object.keys(ACTIONS), userInvitations)
