import * as z from 'zod'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { connectShippo } from '../server/shippo/connect-shippo.ts'

const bodySchema = z.object({
  enabled: z.boolean(),
  testMode: z.boolean(),
  defaultCarrier: z.string().trim().max(100),
  token: z
    .string()
    .trim()
    .regex(/^[!-~]{1,300}$/)
    .optional(),
})

const encryptShippoCredential: EdgeFunction = async (call) => {
  const storeId = await storeOfCaller(call, call.body.storeId, 'manage_integrations')
  return connectShippo(call.backend, storeId, parseBody(call, bodySchema))
}

export default encryptShippoCredential
