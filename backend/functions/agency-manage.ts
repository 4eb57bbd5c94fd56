import { acceptInvitation } from '../server/agencies/accept-invitation.ts'
import { updateAgency } from '../server/agencies/brand.ts'
import { upsertClient } from '../server/agencies/clients.ts'
import { invite } from '../server/agencies/invitations.ts'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'

/** Each action checks its caller itself; `accept` needs no session. */
const ACTIONS = new Map<unknown, EdgeFunction>([
  ['accept', acceptInvitation],
  ['invite', invite],
  ['update_agency', updateAgency],
  ['upsert_client', upsertClient],
])

const agencyManage: EdgeFunction = async (call) => {
  const action = ACTIONS.get(call.body.action)
  if (!action) throw new HttpError('unknown_action', 'There is no such action')
  return action(call)
}

export default agencyManage
