import { randomUUID } from 'node:crypto'
import * as z from 'zod'
import { ACTIONS } from '../../src/foundation/backend/database.ts'
import { type EdgeFunction, parseBody, storeForAction } from '../server/edge-function.ts'
import { sendCampaign } from '../server/marketing/send-campaign.ts'

const bodySchema = z.object({
  campaign_id: z.string(),
  audience_id: z.string().nullable().default(null),
  /** Made when somebody asks for it, so that trying again after a lost response sends nothing twice. */
  send_key: z.guid().default(() => randomUUID()),
})

const syncCampaign: EdgeFunction = async (call) => {
  // Authorize first, so that an unauthorized caller learns nothing from validation errors.
  const storeId = await storeForAction(call, call.body.store_id, ACTIONS.change_campaigns)
  const { campaign_id, audience_id, send_key } = parseBody(call, bodySchema)
  return sendCampaign(call.backend, storeId, campaign_id, audience_id, send_key)
}

export default syncCampaign
