import * as z from 'zod'
import { connectAvalara } from '../server/avalara/account.ts'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'

const credential = z.string().trim().min(1).max(300).optional()
const bodySchema = z.object({
  enabled: z.boolean(),
  environment: z.enum(['production', 'sandbox']),
  companyCode: z.string().trim().min(1, 'Company Code is required.').max(25),
  defaultTaxCode: z.string().trim().max(25),
  addressValidation: z.boolean(),
  accountId: credential,
  licenseKey: credential,
})

const encryptAvalaraCredential: EdgeFunction = async (call) => {
  const storeId = await storeOfCaller(call, call.body.storeId, 'manage_integrations')
  return connectAvalara(call.backend, storeId, parseBody(call, bodySchema))
}

export default encryptAvalaraCredential
