import * as z from 'zod'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { MANAGES_CONNECTORS } from '../server/integrations/connector-actions.ts'
import { backfill } from '../server/klaviyo/backfill.ts'
import { connectionOf } from '../server/klaviyo/client.ts'

const syncKlaviyo: EdgeFunction = async (call) => {
  const storeId = await storeOfCaller(call, call.body.store_id, ...MANAGES_CONNECTORS)
  parseBody(call, z.object({ mode: z.literal('backfill') }))
  return backfill(connectionOf(call.backend, storeId))
}

export default syncKlaviyo
