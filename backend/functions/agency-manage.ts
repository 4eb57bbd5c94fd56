/*
 * Hands a request to one of several agency actions by the name in its body.
 */
import { acceptInvitation } from '../server/agencies/accept-invitation.ts'
import { setApiClient } from '../server/agencies/api-client.ts'
import { updateAgency } from '../server/agencies/brand.ts'
import { upsertClient } from '../server/agencies/clients.ts'
import { provisionCustomField, withdrawCustomField } from '../server/agencies/custom-fields.ts'
import { invite } from '../server/agencies/invitations.ts'
import { type EdgeFunction, HttpError, withActions } from '../server/edge-function.ts'

/** Each action checks its caller itself; `accept` needs no session. */
const ACTIONS = new Map<string, EdgeFunction>([
  ['accept', acceptInvitation],
  ['invite', invite],
  ['provision_custom_field', provisionCustomField],
  ['set_api_client', setApiClient],
  ['update_agency', updateAgency],
  ['upsert_client', upsertClient],
  ['withdraw_custom_field', withdrawCustomField],
])

const agencyManage: EdgeFunction = async (call) => {
  // A missing action becomes the text 'undefined', which the map doesn't hold, so it is refused
  // like an unknown name. A Map also finds nothing for names such as 'constructor', which a plain
  // object would inherit.
  const action = ACTIONS.get(String(call.body.action))
  if (!action) throw new HttpError('unknown_action', 'There is no such action')
  return action(call)
}

/**
 * Takes the names from the same map that dispatches, so a new action needs only its entry there.
 */
export default withActions(ACTIONS.keys(), agencyManage)
