/*
 * Shows what a push to a sales channel would contain, or starts one. A preview names the channel
 * by provider and returns its result directly, while a sync names it by id and only reports that
 * it was started.
 */
import * as z from 'zod'
import { SALES_CHANNELS } from '../../src/services/integrations/sales-channels.ts'
import { readChannel } from '../server/channels/channel.ts'
import { previewPush } from '../server/channels/preview.ts'
import { type EdgeCall, HttpError, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { MANAGES_CONNECTORS } from '../server/integrations/connector-actions.ts'

const previewSchema = z.object({
  provider: z.enum(SALES_CHANNELS.map(({ value }) => value)),
  limit: z.int().min(1).max(200).default(50),
})

async function preview(call: EdgeCall) {
  // People who may only view integrations can preview too, but `syncNow` does not accept that
  // right.
  const storeId = await storeOfCaller(call, call.body.store_id, ...MANAGES_CONNECTORS, 'view_integrations')
  const { provider, limit } = parseBody(call, previewSchema)
  return previewPush(await readChannel(call.backend, storeId, provider), limit)
}

async function syncNow(call: EdgeCall) {
  const storeId = await storeOfCaller(call, call.body.store_id, ...MANAGES_CONNECTORS)
  const { channel_id } = parseBody(call, z.object({ channel_id: z.guid() }))
  // The function in the select list runs only for a row that passes the conditions. No row
  // therefore means that nothing was started.
  const startedPushes = await call.backend.database.query(
    `select app.start_channel_sync(id, 'manual') from sales_channels
     where id = $1 and store_id = $2 and environment = 'production' and status <> 'disconnected' and is_enabled`,
    [channel_id, storeId],
  )
  if (startedPushes.length === 0)
    throw new HttpError('not_connected', 'Connect and enable the channel first.', 409)
  return { started: true }
}

/**
 * Every action other than `preview`, a missing one included, starts a sync.
 */
export default (call: EdgeCall) => (call.body.action === 'preview' ? preview(call) : syncNow(call))
