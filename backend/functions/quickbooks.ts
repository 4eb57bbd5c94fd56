/*
 * Wires the QuickBooks actions into one handler, split into those that read and those that write.
 * Apart from the three that manage the connection, each action first obtains the store's company
 * and works on that.
 */
import * as z from 'zod'
import { parseBody } from '../server/edge-function.ts'
import { connectorActions } from '../server/integrations/connector-actions.ts'
import { requireCompany } from '../server/quickbooks/client.ts'
import { callback, disconnect, start } from '../server/quickbooks/connect.ts'
import { listAccounts, saveMapping, suggestMapping } from '../server/quickbooks/mapping.ts'
import { latestProblem, queueCounts, syncNow } from '../server/quickbooks/sync.ts'

const mappingSchema = z.object({
  mappings: z.array(z.object({ mv_account_code: z.string(), external_account_id: z.string() })),
})

export default connectorActions({
  reads: {
    status: async ({ backend }, storeId) => {
      const company = await requireCompany(backend, storeId)
      return { queue: await queueCounts(company), problem: await latestProblem(company) }
    },
    suggest_map: async ({ backend }, storeId) => suggestMapping(await requireCompany(backend, storeId)),
    // The test is a real listing of the accounts. `ok` is never false, since a connection that
    // does not work shows up as an exception.
    test: async ({ backend }, storeId) => ({
      ok: true,
      account_count: (await listAccounts(await requireCompany(backend, storeId))).length,
    }),
  },
  writes: {
    start,
    callback,
    disconnect,
    // Arguments are evaluated in order, so the company is required before the body is parsed.
    save_map: async (call, storeId) =>
      saveMapping(await requireCompany(call.backend, storeId), parseBody(call, mappingSchema).mappings),
    sync_now: async ({ backend }, storeId) => syncNow(await requireCompany(backend, storeId)),
  },
})
