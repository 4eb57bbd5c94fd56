import { z } from 'zod'
import { limit } from '../server/auth/limits.ts'
import { type EdgeFunction, HttpError, parseBody, requireUserId } from '../server/edge-function.ts'
import { startExport } from '../server/export/start-export.ts'

const exportStoreData: EdgeFunction = async (call) => {
  const { backend } = call
  const userId = requireUserId(call)
  const { store_id: storeId } = parseBody(call, z.object({ store_id: z.guid() }))
  const ownedStores = await backend.database.query('select from stores where id = $1 and owner_id = $2', [
    storeId,
    userId,
  ])
  if (ownedStores.length === 0)
    throw new HttpError('forbidden', 'Only the store owner can export its data.', 403)
  await limit(backend, `export:${userId}`, 20)
  return startExport(backend, storeId)
}

export default exportStoreData
