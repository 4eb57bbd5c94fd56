/*
 * Turns an agency's invitation link into a confirmed account with either a client store or an
 * agency membership, depending on the invitation's kind. acceptInvitation validates the link, the
 * form and the caller first, then does all account, store and membership writes in one
 * transaction. openInvitation runs in both phases, because the answer can change in between. The
 * invitation is marked accepted in that same transaction, so a failure midway leaves it open for
 * another try.
 */
import { z } from 'zod'
import { accountByEmail, addAccount, confirmAddress, parseEmail } from '../auth/accounts.ts'
import { hashOfLink } from '../auth/codes.ts'
import { limit } from '../auth/limits.ts'
import { hashPassword, requireStrongPassword } from '../auth/passwords.ts'
import type { Queries } from '../database/database.ts'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import { freeStoreCode } from '../free-store-code.ts'

interface Invitation {
  id: string
  agency_id: string
  email: string
  kind: 'client' | 'member'
  status: string
  is_late: boolean
  agency_status: string
}

const REFUSALS = {
  already_accepted: 'This invitation has already been used.',
  expired: 'This invitation has expired. Ask for a new one.',
  invitation_email_mismatch: 'This invitation was issued to a different email address.',
  account_exists_sign_in:
    'An account already exists for this address. Sign in first, then open this link again.',
}

/** The team page words the markers itself; the merchants' page shows the text as it comes. */
const refuse = ({ kind }: Invitation, marker: keyof typeof REFUSALS) =>
  new HttpError(marker, kind === 'member' ? marker : REFUSALS[marker], 409)

/**
 * The lock lasts as long as the surrounding transaction. In the first check it ends with the
 * statement; inside the transaction it holds until the invitation is marked accepted.
 */
async function openInvitation(on: Queries, token: unknown): Promise<Invitation> {
  const [invitation] = await on.query<Invitation>(
    `select i.id, i.agency_id, i.email, i.kind, i.status, i.expires_at <= app.now() as is_late,
       a.status as agency_status
     from agency_invitations i join agencies a on a.id = i.agency_id where i.token_hash = $1 for update of i`,
    [hashOfLink(token)],
  )
  // An unknown link, a revoked one and a suspended agency get the same answer, so the reply does
  // not tell them apart.
  if (!invitation || invitation.status === 'revoked' || invitation.agency_status === 'suspended')
    throw new HttpError('invalid_invitation', 'This invitation link is no longer valid.', 404)
  if (invitation.status === 'accepted') throw refuse(invitation, 'already_accepted')
  // Lateness is tested besides the status, so a row still marked pending is refused once its time
  // has passed.
  if (invitation.status !== 'pending' || invitation.is_late) throw refuse(invitation, 'expired')
  return invitation
}

const personSchema = z.object({ name: z.string().trim().max(200).default('') })

const storeSchema = z.object({
  store_name: z.string().trim().min(1, 'A store needs a name.').max(200),
  business_type: z.string().max(50).default('retail'),
  country: z.string().trim().max(100).nullish(),
  currency: z
    .string()
    .regex(/^[A-Z]{3}$/)
    .default('USD'),
})

type Person = { id: string; name: string; email: string }

async function openClientStore(
  inside: Queries,
  agencyId: string,
  owner: Person,
  store: z.output<typeof storeSchema>,
) {
  // Sets the owner as the subject of the claims, so database code that reads them sees the owner
  // rather than the caller. The last argument confines the setting to this transaction.
  await inside.query("select set_config('request.jwt.claims', $1, true)", [JSON.stringify({ sub: owner.id })])
  // Empty name and country become null. The store code is sought on the same transaction that then
  // inserts the store.
  const [newStore] = await inside.query<{ id: string }>(
    `select create_owner_store(p_user_id => $1, p_name => nullif($2, ''), p_email => $3, p_permissions => '["all"]',
       p_store_name => $4, p_store_code => $5, p_business_type => $6, p_currency => $7, p_store_email => $3,
       p_agency_id => $8, p_country => nullif($9, '')) ->> 'id' as id`,
    [
      owner.id,
      owner.name,
      owner.email,
      store.store_name,
      await freeStoreCode(inside, store.store_name),
      store.business_type,
      store.currency,
      agencyId,
      store.country,
    ],
  )
  // This call and the next need the id of the new store, so they follow its creation.
  await inside.query('select app.provision_store($1, $2)', [newStore?.id, store.business_type])
  await inside.query('select app.require_listing_review($1)', [newStore?.id])
  return newStore?.id
}

/** The link proves the address, but never stands in for the password of an account that its owner already uses. */
export async function acceptInvitation(call: EdgeCall) {
  const { backend, body, caller } = call
  // Counted before the link is looked up, so attempts with invalid links use up the 50 as well.
  await limit(backend, `agency invitation:${call.sender}`, 50)
  const invitation = await openInvitation(backend.database, body.token)
  const { email } = invitation
  const { name } = parseBody(call, personSchema)
  // From here on, null stands for a member's invitation and a value for a client's.
  const store = invitation.kind === 'client' ? parseBody(call, storeSchema) : null

  const account = await accountByEmail(backend.database, email)
  // The test for undefined matters: with no account and no signed-in caller, both ids could be
  // undefined and would compare as equal.
  const isSignedIn = account !== undefined && account.id === caller.userId
  // A client's form must repeat the invited address. A member's address is not compared, so there
  // the mismatch is being signed in to another account; a signed-out member passes.
  const isSomeoneElse = store ? parseEmail(body.email) !== email : Boolean(caller.userId) && !isSignedIn
  if (isSomeoneElse) throw refuse(invitation, 'invitation_email_mismatch')
  if (account?.confirmed_at && !isSignedIn) throw refuse(invitation, 'account_exists_sign_in')
  // A confirmed account keeps its password, hence null; a new or unconfirmed one must send a
  // strong one. Hashing is slow by design, so it is done before the transaction takes its lock.
  const passwordHash = account?.confirmed_at ? null : await hashPassword(requireStrongPassword(body.password))

  return backend.database.transaction(async (inside) => {
    // Two requests with one link can both pass the first check. The second waits here for the
    // lock, then finds the invitation accepted and is refused, so no second store is opened.
    await openInvitation(inside, body.token)
    if (account) await confirmAddress(inside, account.id, passwordHash)
    const id =
      account?.id ?? (await addAccount(inside, { email, passwordHash, metadata: { name }, confirmed: true }))
    // Fills in a name only where the account has none; an existing name is not overwritten.
    if (account && name)
      await inside.query(`update users set name = $2 where id = $1 and coalesce(name, '') = ''`, [id, name])
    const storeId = store && (await openClientStore(inside, invitation.agency_id, { id, name, email }, store))
    // The role comes from the invitation's row, not from the request. Someone who is already a
    // member keeps the present membership, and the invitation is still used up.
    if (!store)
      await inside.query(
        `insert into agency_members (agency_id, user_id, role)
         select agency_id, $2, role from agency_invitations where id = $1 on conflict do nothing`,
        [invitation.id, id],
      )
    await inside.query(
      `update agency_invitations set status = 'accepted', accepted_at = app.now() where id = $1`,
      [invitation.id],
    )
    return { success: true, ...(storeId && { store_id: storeId }) }
  })
}
