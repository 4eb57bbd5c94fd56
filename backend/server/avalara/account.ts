/*
 * Links a store to its Avalara account, first by checking and saving the credentials, later by
 * handing out a ready client for them. Connecting pings with the credentials, looks up the company
 * code and only then writes, so a refusal at either step leaves the stored settings as they were.
 * Later calls read those settings again and get null, or an object whose `post` is bound to the
 * account ID and license key. The quoting and recording code sends its requests through that
 * `post`.
 */
import type { CompanyModel } from 'avatax/lib/models/CompanyModel.js'
import type { PingResultModel } from 'avatax/lib/models/PingResultModel.js'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import {
  keepCredential,
  readConnectorSettings,
  readCredential,
  saveConnectorSettings,
} from '../integrations/connector-settings.ts'
import { tellRefused } from '../oauth/connection.ts'
import { callProvider } from '../providers/call-provider.ts'
import { isRefusedAccount } from '../providers/provider-error.ts'

const TANGIBLE_GOODS = 'P0000000'

interface AvalaraConnection {
  enabled: boolean
  environment: 'production' | 'sandbox'
  companyCode: string
  defaultTaxCode: string
  addressValidation: boolean
  /** A credential that is left out stays as it is stored. */
  accountId?: string
  licenseKey?: string
}

/** Keeps the settings only once Avalara has accepted the credentials. */
export async function connectAvalara(backend: Backend, storeId: string, connection: AvalaraConnection) {
  // Only null or undefined falls back to the stored credential. An empty string is kept as given
  // and fails the check below.
  const account = connection.accountId ?? (await readCredential(backend, storeId, 'avalara_account_id'))
  const key = connection.licenseKey ?? (await readCredential(backend, storeId, 'avalara_license_key'))
  if (!account || !key) throw new HttpError('invalid_request', 'Account ID and License Key are required.')
  const ask = <Answer>(path: string, query?: Record<string, string>) =>
    callProvider<Answer>(backend, 'avalara', `/api/v2/${path}`, {
      basic: [account, key],
      sandbox: connection.environment === 'sandbox',
      query,
    })
  // A ping with wrong credentials succeeds too.
  const { authenticated } = await ask<PingResultModel>('utilities/ping')
  if (!authenticated)
    throw new HttpError('provider_refused', 'Avalara does not accept this Account ID and License Key.')
  // Avalara would refuse every quote, and the tills would go on with the store's own rates.
  const code = connection.companyCode
  // A quote inside an OData string is written twice, so the code O'Neil is sent as 'O''Neil'. A
  // single one would end the string early and break the filter.
  const { value: companies } = await ask<{ value?: Pick<CompanyModel, 'companyCode'>[] }>('companies', {
    $filter: `companyCode eq '${code.replaceAll("'", "''")}'`,
  })
  // Only an empty list counts as an unknown company; an answer without a list passes.
  if (companies?.length === 0)
    throw new HttpError('provider_refused', `This Avalara account has no company with the code ${code}.`)
  // Both credentials are kept before the settings are saved, since the awaits in this object
  // finish first and their results are among the saved values.
  await saveConnectorSettings(backend.database, storeId, {
    avalara_enabled: connection.enabled,
    avalara_environment: connection.environment,
    avalara_company_code: connection.companyCode,
    avalara_default_tax_code: connection.defaultTaxCode || TANGIBLE_GOODS,
    avalara_address_validation: connection.addressValidation,
    avalara_account_id_vault_id: await keepCredential(backend, storeId, 'avalara_account_id', account),
    avalara_license_key_vault_id: await keepCredential(backend, storeId, 'avalara_license_key', key),
  })
  return { success: true, account_tail: account.slice(-4) }
}

/** The store's production account, switched on or not; a sandbox account never sees real sales. */
export async function avalaraAccountOf(backend: Backend, storeId: string) {
  const settings = await readConnectorSettings(backend.database, storeId)
  if (settings?.avalara_environment !== 'production') return null
  const account = await readCredential(backend, storeId, 'avalara_account_id')
  const key = await readCredential(backend, storeId, 'avalara_license_key')
  if (!account || !key) return null
  // `isEnabled` is reported rather than enforced: quoting stops when it is false, while recording
  // goes on, so sales already quoted can still be recorded after the switch is turned off.
  return {
    isEnabled: settings.avalara_enabled === true,
    companyCode: settings.avalara_company_code ?? undefined,
    defaultTaxCode: settings.avalara_default_tax_code || TANGIBLE_GOODS,
    validatesAddresses: settings.avalara_address_validation === true,
    async post<Answer>(path: string, json: object, timeoutMs?: number): Promise<Answer> {
      try {
        return await callProvider(backend, 'avalara', `/api/v2/${path}`, {
          basic: [account, key],
          json,
          timeoutMs,
        })
      } catch (error) {
        // Meanwhile the tills charge the store's own rates, which may be none.
        if (isRefusedAccount(error)) await tellRefused(backend, storeId, 'tax')
        // Thrown on even after the store was told, because the callers differ: a quote falls back
        // to manual tax, whereas a recording job has to fail to be tried again.
        throw error
      }
    },
  }
}
