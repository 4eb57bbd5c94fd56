import * as z from 'zod'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { MANAGES_CONNECTORS } from '../server/integrations/connector-actions.ts'
import {
  forgetCredential,
  keepCredential,
  saveConnectorSettings,
} from '../server/integrations/connector-settings.ts'

const keySchema = z.object({
  api_key: z
    .string()
    .trim()
    .regex(/^sk-ant-[\w-]{8,300}$/, 'An Anthropic key begins with "sk-ant-".'),
})

/** Connects or disconnects the merchant's own key for the AI Builder. */
const encryptAnthropicCredential: EdgeFunction = async (call) => {
  const { backend } = call
  const storeId = await storeOfCaller(call, call.body.store_id, ...MANAGES_CONNECTORS)
  const isConnecting = call.body.disconnect !== true
  if (isConnecting)
    await keepCredential(backend, storeId, 'anthropic_api_key', parseBody(call, keySchema).api_key)
  else await forgetCredential(backend.database, storeId, 'anthropic_api_key')
  await saveConnectorSettings(backend.database, storeId, {
    anthropic_byo_enabled: isConnecting,
    anthropic_connected_at: isConnecting ? new Date().toISOString() : null,
  })
  return { masked: isConnecting ? '••••••••' : null }
}

export default encryptAnthropicCredential
