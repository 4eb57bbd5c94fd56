import type { EdgeFunction } from '../server/edge-function.ts'
import { openPage } from '../server/payments/open-page.ts'
import { payingStoreOfCaller } from '../server/payments/store.ts'

/** For tills that were opened before an update; the others call `till-payment`. */
const createSession: EdgeFunction = async (call) => {
  const store = await payingStoreOfCaller(call, 'create_sales')
  const { id, url } = await openPage(store, 'stripe', call.body)
  return { url, sessionId: id, reference: id }
}

export default createSession
