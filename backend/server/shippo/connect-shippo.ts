import type { CarrierAccountPaginatedList } from 'shippo'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { keepCredential, readCredential, saveConnectorSettings } from '../integrations/connector-settings.ts'
import { callProvider } from '../providers/call-provider.ts'

interface ShippoConnection {
  enabled: boolean
  testMode: boolean
  defaultCarrier: string
  /** Left out, the stored one stays. */
  token?: string
}

/** Keeps the settings only once Shippo has accepted the token. */
export async function connectShippo(backend: Backend, storeId: string, connection: ShippoConnection) {
  const token = connection.token ?? (await readCredential(backend, storeId, 'shippo_token'))
  if (!token) throw new HttpError('invalid_request', 'API token is required.')
  await callProvider<CarrierAccountPaginatedList>(backend, 'shippo', '/carrier_accounts', {
    headers: { authorization: `ShippoToken ${token}` },
    query: { results: '1' },
  })
  await saveConnectorSettings(backend.database, storeId, {
    shippo_enabled: connection.enabled,
    shippo_test_mode: connection.testMode,
    shippo_default_carrier: connection.defaultCarrier,
    shippo_token_vault_id: await keepCredential(backend, storeId, 'shippo_token', token),
  })
  return { success: true, token_tail: token.slice(-4) }
}
