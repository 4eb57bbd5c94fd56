import { getIntegrationSettings, type IntegrationSettings } from '@/services/settings/store-settings-service'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { callConnector } from '../call-connector'

export function avalaraSettingsOf(row?: IntegrationSettings) {
  return {
    enabled: row?.avalara_enabled === true,
    /** Account ID and License Key are stored together. */
    configured: row?.avalara_configured === true,
    environment: String(row?.avalara_environment ?? 'production'),
    companyCode: row?.avalara_company_code ?? '',
    defaultTaxCode: row?.avalara_default_tax_code || 'P0000000',
    addressValidation: row?.avalara_address_validation === true,
  }
}

export type AvalaraSettings = ReturnType<typeof avalaraSettingsOf>
type AvalaraValues = Omit<AvalaraSettings, 'enabled' | 'configured'> & {
  accountId: string
  licenseKey: string
}

/** Every save turns Avalara on. An empty credential leaves the stored one in place. `seen` is what the form showed. */
export async function saveAvalaraSettings(
  storeId: string,
  { accountId, licenseKey, seen, ...typed }: AvalaraValues & { seen?: AvalaraSettings },
) {
  const readAgain = async () => avalaraSettingsOf((await getIntegrationSettings(storeId))[0])
  const values = seen?.configured ? await mergedRecord(typed, seen, readAgain) : typed
  // A key belongs to the environment that it was typed for.
  if (accountId || licenseKey) values.environment = typed.environment
  return callConnector(
    storeId,
    'encrypt-avalara-credential',
    {
      ...values,
      storeId,
      enabled: true,
      accountId: accountId || undefined,
      licenseKey: licenseKey || undefined,
    },
    { fallback: 'Failed to save Avalara config', skipLog: true },
  )
}
