/*
 * Turns an invitation into a wholesale store with an owner, and passes every action but `register`
 * on to the operator's decisions. Registration looks at the invitation twice: first to learn the
 * address and settle what the caller must supply, then again under a lock inside the transaction
 * that does the work. Account, store and the `accepted` status are written in that one
 * transaction, so a failure at any step leaves the invitation usable and nothing half made.
 */
import { accountByEmail, addAccount, confirmAddress } from '../server/auth/accounts.ts'
import { hashOfLink } from '../server/auth/codes.ts'
import { limit } from '../server/auth/limits.ts'
import { hashPassword, requireStrongPassword } from '../server/auth/passwords.ts'
import type { Queries } from '../server/database/database.ts'
import { type EdgeCall, type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { freeStoreCode } from '../server/free-store-code.ts'
import { decideOnSupplier } from '../server/wholesale/supplier-decisions.ts'

interface Invitation {
  id: string
  email: string
  status: string
  late: boolean
  agency_id: string | null
  vendor_type: string | null
}

const KINDS = ['supplier', 'manufacturer', 'distributor', 'wholesaler']

/**
 * Blank text and values that are not strings both become null, so callers have a single case of
 * absence to handle.
 */
const text = (value: unknown) => (typeof value === 'string' && value.trim() ? value.trim() : null)
const refuse = (marker: string) => new HttpError(marker, marker, 409)

/**
 * Finds the invitation by the hash of its token and throws unless it can still be used. `for
 * update of i` locks its row: within a transaction the lock lasts to the end, so of two
 * registrations with one link the second waits for the first. In a query on its own it is released
 * at once.
 */
async function invitationOf(on: Queries, token: unknown): Promise<Invitation> {
  const [invitation] = await on.query<Invitation>(
    `select i.id, lower(i.applicant_email) as email, i.status, i.expires_at <= now() as late, a.agency_id, a.vendor_type
     from app.supplier_links l join b2b_supplier_invites i on i.id = l.invite_id
     join b2b_supplier_applications a on a.id = l.application_id where l.link_hash = $1 for update of i`,
    [hashOfLink(token)],
  )
  if (!invitation) throw refuse('invalid_invite')
  // The stored status becomes the error's marker, for instance `revoked` or `accepted`. It is
  // tested before the date, so a revoked invitation that has also run out says `revoked`.
  if (invitation.status !== 'pending') throw refuse(invitation.status)
  if (invitation.late) throw refuse('expired')
  return invitation
}

/** The account that the store is for: the caller's own, else one that the invitation opens or proves the address of. */
async function accountFor(
  inside: Queries,
  { email, name, passwordHash }: { email: string; name: string; passwordHash: string | null },
): Promise<string> {
  const account = await accountByEmail(inside, email)
  // Confirmed just now, or the password would have been spared.
  if (account?.confirmed_at && passwordHash) throw refuse('email_already_registered')
  if (!account) return addAccount(inside, { email, passwordHash, metadata: { name }, confirmed: true })
  // Two cases get here: an unconfirmed account, with the hash of the password just chosen, and the
  // caller's own confirmed account, with null.
  await confirmAddress(inside, account.id, passwordHash)
  return account.id
}

/** Opens an invited supplier's wholesale store, and their account if they have none. */
async function register({ backend, body, caller, sender }: EdgeCall) {
  await limit(backend, `supplier:${sender}`, 50)
  const { email } = await invitationOf(backend.database, body.token)
  const account = await accountByEmail(backend.database, email)
  const isOwn = Boolean(account?.confirmed_at)
  // Holding the link is not enough for an address with a confirmed account; the caller must be
  // signed in to that account.
  if (isOwn && caller.userId !== account?.id) throw refuse('email_already_registered')
  const name = text(body.name)
  const storeName = text(body.store_name)
  if (!name || !storeName) throw new HttpError('missing_name', 'Your name and a store name are required.')
  // Null stands for an owner who keeps their password. Hashing comes before the transaction, so
  // the invitation is not locked meanwhile.
  const passwordHash = isOwn ? null : await hashPassword(requireStrongPassword(body.password))

  const store = await backend.database.transaction(async (inside) => {
    // The invitation may have been accepted or revoked since the first look, so it is checked
    // again, now with a lock that holds until the commit.
    const invitation = await invitationOf(inside, body.token)
    // The kind in the application wins over the one in the form, which counts only where the
    // application names none.
    const kind = invitation.vendor_type ?? body.vendor_type
    if (!KINDS.includes(String(kind)))
      throw new HttpError('unknown_vendor_type', 'Please tell us what kind of business you are')
    const id = await accountFor(inside, { email, name, passwordHash })
    // Makes the new owner the signed-in user for the database functions called below. The last
    // argument, `true`, confines this to the transaction, so it cannot leak into later queries on
    // the connection.
    await inside.query("select set_config('request.jwt.claims', $1, true)", [JSON.stringify({ sub: id })])
    const [newStore] = await inside.query<{ id: string }>(
      `select create_owner_store(p_user_id => $1, p_name => $2, p_email => $3, p_permissions => '["all"]',
         p_store_name => $4, p_store_code => $5, p_b2b_enabled => true, p_vendor_type => $6, p_country => $7,
         p_currency => $8, p_phone => $9, p_store_email => $3, p_agency_id => $10) ->> 'id' as id`,
      [
        id,
        name,
        email,
        storeName,
        await freeStoreCode(inside, storeName),
        kind,
        text(body.country),
        // What shoppers pay in; a store without a currency could sell nothing.
        text(body.currency) ?? 'KES',
        text(body.phone),
        invitation.agency_id,
      ],
    )
    await inside.query('update stores set wholesale_only = true where id = $1', [newStore?.id])
    await inside.query('select provision_store_defaults($1)', [newStore?.id])
    await inside.query('select app.require_listing_review($1)', [newStore?.id])
    await inside.query(`update b2b_supplier_invites set status = 'accepted' where id = $1`, [invitation.id])
    return newStore
  })
  return { success: true, store_id: store?.id }
}

const supplierOnboarding: EdgeFunction = (call) =>
  call.body.action === 'register' ? register(call) : decideOnSupplier(call)

export default supplierOnboarding
