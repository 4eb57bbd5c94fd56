import { getIntegrationSettings, type IntegrationSettings } from '@/services/settings/store-settings-service'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { callConnector } from '../call-connector'

export function shippoSettingsOf(row?: IntegrationSettings) {
  return {
    enabled: row?.shippo_enabled === true,
    tokenConfigured: row?.shippo_configured === true,
    testMode: row?.shippo_test_mode ?? true,
    defaultCarrier: row?.shippo_default_carrier ?? '',
  }
}

export type ShippoSettings = ReturnType<typeof shippoSettingsOf>

/** Every save turns Shippo on. An empty token leaves the stored one in place. `seen` is what the form showed. */
export async function saveShippoSettings(
  storeId: string,
  {
    token,
    seen,
    ...typed
  }: { token: string; testMode: boolean; defaultCarrier: string; seen?: ShippoSettings },
) {
  const readAgain = async () => shippoSettingsOf((await getIntegrationSettings(storeId))[0])
  const values = seen?.tokenConfigured ? await mergedRecord(typed, seen, readAgain) : typed
  // A token is one for tests or for real parcels.
  if (token) values.testMode = typed.testMode
  return callConnector(
    storeId,
    'encrypt-shippo-credential',
    { ...values, storeId, enabled: true, token: token || undefined },
    { fallback: 'Failed to save Shippo config', skipLog: true },
  )
}
