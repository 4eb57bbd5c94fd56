import type { IntegrationSettings } from '@/services/settings/store-settings-service'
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

/** Every save turns Shippo on. An empty token leaves the stored one in place. */
export function saveShippoSettings(
  storeId: string,
  { token, ...values }: { token: string; testMode: boolean; defaultCarrier: string },
) {
  return callConnector(
    storeId,
    'encrypt-shippo-credential',
    { ...values, storeId, enabled: true, token: token || undefined },
    { fallback: 'Failed to save Shippo config', skipLog: true },
  )
}
