import { randomUUID } from 'node:crypto'
import * as z from 'zod'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { aliasSchema } from '../server/extensions/extension-schema.ts'
import { MANAGES_CONNECTORS } from '../server/integrations/connector-actions.ts'
import { storeSecret } from '../server/vault.ts'

const bodySchema = z.object({ alias: aliasSchema, secret: z.string().min(1).max(10_000) })

/** Each secret gets a name of its own, so that two extensions can use one alias for different values. */
const encryptExtensionCredential: EdgeFunction = async (call) => {
  const storeId = await storeOfCaller(call, call.body.storeId, ...MANAGES_CONNECTORS)
  const { alias, secret } = parseBody(call, bodySchema)
  return {
    alias,
    vault_id: await storeSecret(call.backend, `extension_${storeId.toLowerCase()}_${randomUUID()}`, secret),
    masked: secret.length >= 16 ? `••••${secret.slice(-4)}` : '••••••••',
  }
}

export default encryptExtensionCredential
