import * as z from 'zod'
import { createKeyPair, listKeyPairs, revokeKeyPair } from '../server/api-keys/key-pairs.ts'
import { type EdgeFunction, HttpError, parseBody, storeOfCaller } from '../server/edge-function.ts'

const bodySchema = z.discriminatedUnion('action', [
  z.object({ action: z.literal('list') }),
  z.object({ action: z.literal('create'), environment: z.enum(['production', 'sandbox']) }),
  z.object({ action: z.literal('revoke'), pair_id: z.guid() }),
])

const manageApiKeys: EdgeFunction = async (call) => {
  const readers = call.body.action === 'list' ? ['view_integrations'] : []
  const storeId = await storeOfCaller(call, call.body.store_id, 'manage_api_keys', ...readers)
  const body = parseBody(call, bodySchema)
  const { database } = call.backend
  if (body.action === 'list') return { pairs: await listKeyPairs(database, storeId) }
  if (body.action === 'create')
    return database.transaction((inside) => createKeyPair(inside, storeId, body.environment))
  if (await revokeKeyPair(database, storeId, body.pair_id)) return { success: true }
  throw new HttpError('not_found', 'Key pair not found', 404)
}

export default manageApiKeys
