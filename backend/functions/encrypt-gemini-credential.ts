import * as z from 'zod'
import { OWN_KEY } from '../server/ai-media/gemini.ts'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'
import {
  forgetCredential,
  keepCredential,
  saveConnectorSettings,
} from '../server/integrations/connector-settings.ts'

const bodySchema = z.object({
  api_key: z
    .string()
    .trim()
    .regex(/^[!-~]{12,300}$/, 'This does not look like an API key.'),
})

const encryptGeminiCredential: EdgeFunction = async (call) => {
  const { backend } = call
  const storeId = await storeOfCaller(call, call.body.store_id, 'manage_integrations')
  if (call.body.disconnect === true) {
    return backend.database.transaction(async (inside) => {
      await saveConnectorSettings(inside, storeId, {
        gemini_byo_enabled: false,
        gemini_connected_at: null,
        gemini_api_key_vault_id: null,
      })
      await forgetCredential(inside, storeId, OWN_KEY)
    })
  }
  const { api_key } = parseBody(call, bodySchema)
  await saveConnectorSettings(backend.database, storeId, {
    gemini_byo_enabled: true,
    gemini_connected_at: new Date().toISOString(),
    gemini_api_key_vault_id: await keepCredential(backend, storeId, OWN_KEY, api_key),
  })
  return { masked: `••••${api_key.slice(-4)}` }
}

export default encryptGeminiCredential
