import { agencyCredentials } from '../agencies/credentials.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { MissingSetting } from '../missing-setting.ts'
import { appSettingsOf, OAUTH_PROVIDERS, type OAuthApp, type OAuthProviderName } from './directory.ts'

/** A store's link to one provider. */
export interface Connection {
  backend: Backend
  storeId: string
  provider: OAuthProviderName
}

/** The OAuth app that a store signs in through. Nothing else reads the apps' credentials. */
export async function appOf({ backend, storeId, provider }: Connection): Promise<OAuthApp> {
  // An agency registers one Google client for both advertising connections.
  const agencyProvider = provider === 'google_data_manager' ? 'google_ads' : provider
  const ofAgency = await agencyCredentials(backend, storeId, agencyProvider)
  if (ofAgency) return ofAgency
  const app = backend.settings.oauthApps[provider]
  if (app) return app
  const refusal = `Signing in to ${OAUTH_PROVIDERS[provider].label} is not set up.`
  throw new MissingSetting('provider_not_configured', refusal, appSettingsOf(provider))
}

/** The store has no valid credentials, and only the merchant can fix that. */
export class NotConnected extends HttpError {
  constructor(provider: OAuthProviderName) {
    super(
      'not_connected',
      `${OAUTH_PROVIDERS[provider].label} is not connected, or its sign-in has expired. Connect it again.`,
      409,
    )
  }
}

/** Runs an update that switches a connection off, and tells the store if it did. Its record is its tab's id. */
export const tellDisconnected = (
  { database }: Backend,
  storeId: string,
  section: string,
  update: string,
  values: string[] = [],
) =>
  database.query(
    `with expired as (${update})
     insert into transactional_notification_logs (store_id, trigger_key, record_id)
     select $1, 'integration_disconnected', $${values.length + 2} from expired`,
    [storeId, ...values, section],
  )

/** For a connection that stays switched on and is asked again: the store is told once a day. */
export const tellRefused = (
  { database }: Backend,
  storeId: string,
  record: string,
  event: 'integration_disconnected' | 'provider_refused' = 'integration_disconnected',
) =>
  database.query(
    `insert into transactional_notification_logs (store_id, trigger_key, record_id)
     select $1, $2, $3 where not exists (
       select from transactional_notification_logs l where l.store_id = $1 and l.trigger_key = $2
         and l.record_id = $3 and l.created_at > now() - interval '1 day')`,
    [storeId, event, record],
  )

/** Switches the connector off and tells the store, once. Returns the error for the request that found out. */
export async function expire({ backend, storeId, provider }: Connection): Promise<NotConnected> {
  const { section, markExpired } = OAUTH_PROVIDERS[provider]
  await tellDisconnected(backend, storeId, section, markExpired)
  return new NotConnected(provider)
}
