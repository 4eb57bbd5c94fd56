import { type EdgeFunction, storeOfCaller } from '../server/edge-function.ts'

/** This backend answers every search from the database, so there are never cached results to drop. */
const invalidateSearchCache: EdgeFunction = async (call) => {
  await storeOfCaller(call, call.body.store_id, 'manage_discovery')
  return { invalidated: 0 }
}

export default invalidateSearchCache
