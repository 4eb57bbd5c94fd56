import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'

/** Returns the new secret, this once. The previous one stops working. */
export async function rotateConnectClientSecret(clientId: string): Promise<string> {
  return (
    unwrap(await backendClient.rpc('dev_client_rotate_secret', { p_client_id: clientId }))?.client_secret ??
    ''
  )
}
