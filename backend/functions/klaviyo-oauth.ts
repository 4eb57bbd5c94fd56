import * as z from 'zod'
import { parseBody } from '../server/edge-function.ts'
import { connectorActions } from '../server/integrations/connector-actions.ts'
import { checkScopes, listLists, saveList } from '../server/klaviyo/account.ts'
import { recentActivity } from '../server/klaviyo/activity.ts'
import { connectionOf } from '../server/klaviyo/client.ts'
import { callback, disconnect, saveKey, start } from '../server/klaviyo/connect.ts'

const listSchema = z.object({ list_id: z.string().min(1).nullable() })

export default connectorActions({
  reads: {
    test: ({ backend }, storeId) => checkScopes(connectionOf(backend, storeId)),
    list_lists: async ({ backend }, storeId) => ({ lists: await listLists(connectionOf(backend, storeId)) }),
    recent_activity: async ({ backend }, storeId) => ({
      activity: await recentActivity(connectionOf(backend, storeId)),
    }),
  },
  writes: {
    start,
    callback,
    disconnect,
    save_key: saveKey,
    save_list: (call, storeId) =>
      saveList(connectionOf(call.backend, storeId), parseBody(call, listSchema).list_id),
  },
})
