/*
 * Adds a merchant to an agency or changes the status of one it has. `upsertClient` first settles
 * which agency the caller may write for, then goes by `client_id`: with one it changes the status,
 * without one it adds or revives a record by email. Both ways return the client row as JSON.
 */
import { z } from 'zod'
import { parseEmail } from '../auth/accounts.ts'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import { agencyOfCaller } from './agency-of-caller.ts'

const changeSchema = z.object({ client_id: z.guid(), status: z.enum(['active', 'archived']) })
const newSchema = z.object({ name: z.string().trim().max(320).default('') })

/** Archiving a merchant who is still waiting ends the invitation, and only a new one brings them back. */
async function changeStatus(call: EdgeCall, agencyId: string) {
  const { client_id, status } = parseBody(call, changeSchema)
  // Without a store, a client can be archived or keep the status it has, but not go from archived
  // to active: that matches no row and ends in the 404. The invitation is revoked in the same
  // statement, which PostgreSQL carries out although nothing reads its result.
  const [changedClient] = await call.backend.database.query(
    `with withdrawn_invitation as (
       update agency_invitations set status = 'revoked'
       where agency_id = $1 and client_id = $2 and status = 'pending' and $3 = 'archived')
     update agency_clients c set status = $3
     where agency_id = $1 and id = $2 and (store_id is not null or $3 in (status, 'archived')) returning to_json(c) as client`,
    [agencyId, client_id, status],
  )
  if (!changedClient)
    throw new HttpError(
      'not_found',
      'This merchant has no store with you. Invite them again under Merchants.',
      404,
    )
  return changedClient
}

/** A merchant who is still waiting keeps their record when they are invited again, and its name unless one is given. */
function addClient(call: EdgeCall, agencyId: string) {
  const email = parseEmail(call.body.contact_email)
  const values = [agencyId, email, parseBody(call, newSchema).name || email]
  return call.backend.database.transaction(async (inside) => {
    // The lock holds the agency's status until the commit and makes simultaneous additions wait,
    // so the second finds the first one's record.
    const liveAgencies = await inside.query(
      `select from agencies where id = $1 and status = 'active' for no key update`,
      [agencyId],
    )
    if (!liveAgencies.length)
      throw new HttpError('not_live', 'Merchants can be invited once the agency is live.', 409)
    // Without a name, `$3` is the email itself, which the `case` takes as no name given.
    const [waitingInvitation] = await inside.query(
      `update agency_clients c set name = case when lower($3) = $2 then name else $3 end, status = 'active'
       where id = (select id from agency_clients where agency_id = $1 and contact_email = $2 and store_id is null
         order by created_at limit 1) returning to_json(c) as client`,
      values,
    )
    if (waitingInvitation) return waitingInvitation
    const [newInvitation] = await inside.query(
      'insert into agency_clients as c (agency_id, contact_email, name) values ($1, $2, $3) returning to_json(c) as client',
      values,
    )
    return newInvitation
  })
}

export async function upsertClient(call: EdgeCall) {
  const agencyId = await agencyOfCaller(call, call.body.agency_id, 'merchants', { writing: true })
  return call.body.client_id ? changeStatus(call, agencyId) : addClient(call, agencyId)
}
