import * as z from 'zod'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'

/** A customer counts as online for two minutes after writing or reading in the thread. */
const readCustomerPresence: EdgeFunction = async (call) => {
  const storeId = await storeOfCaller(call, call.body.storeId, 'view_ecommerce')
  const { threadId } = parseBody(call, z.object({ threadId: z.guid() }))
  const signs = await call.backend.database.query(
    `select id from ecommerce_messages where store_id = $1 and thread_id = $2
       and case when sender_type = 'customer' then created_at else read_at end > app.now() - interval '2 minutes'
     limit 1`,
    [storeId, threadId],
  )
  return { customerOnline: signs.length > 0 }
}

export default readCustomerPresence
