/*
 * Describes each OAuth provider that a store can connect to, and picks out those for which the
 * environment holds an app's credentials. The keys of the table serve as provider names
 * throughout: they form the type, the names of the settings and the provider stored with an issued
 * state. `startAuthorization` builds the consent URL from an entry, and `expire` uses its SQL and
 * section to switch the connection off and tell the store. A provider without credentials stays in
 * the table but is missing from the result of `oauthAppsOf`.
 */
import type { ProviderName } from '../providers/directory.ts'

/**
 * The host is a name that `providerUrl` turns into a base URL, and the path is appended to it as
 * it stands, so it must begin with a slash.
 */
type Endpoint = [host: ProviderName, path: string]

export interface OAuthProvider {
  /**
   * Merchants read this in error messages, such as the one that asks them to connect again.
   */
  label: string
  /** The tab under Integrations where it is connected. */
  section: string
  consent: Endpoint
  token: Endpoint
  /**
   * Left out for Shopify and both Meta entries, so code that revokes has to allow for its absence.
   */
  revoke?: Endpoint
  /** Set where the token to revoke goes in JSON instead of a form. */
  revokesByJson?: boolean
  /**
   * Goes into the consent URL unchanged, so each entry uses its provider's own separator: spaces
   * for Klaviyo, commas for Meta and Shopify.
   */
  scope: string
  /** Marks the store `$1` as no longer connected; it returns a row if it was. */
  markExpired: string
}

/** A push with an expired token sets the channel's error state, which notifies the store. */
const MARKED_BY_PUSH = 'select where false'

/** An entry makes the settings `<NAME>_CLIENT_ID` and `<NAME>_CLIENT_SECRET`. */
export const OAUTH_PROVIDERS = {
  google_channel: {
    label: 'Google',
    section: 'sales-channels',
    consent: ['google_consent', '/o/oauth2/v2/auth'],
    token: ['google_token', '/token'],
    revoke: ['google_token', '/revoke'],
    scope: 'https://www.googleapis.com/auth/content',
    markExpired: MARKED_BY_PUSH,
  },
  meta_channel: {
    label: 'Meta',
    section: 'sales-channels',
    consent: ['meta_consent', '/v24.0/dialog/oauth'],
    token: ['meta', '/v24.0/oauth/access_token'],
    scope: 'catalog_management,business_management',
    markExpired: MARKED_BY_PUSH,
  },
  klaviyo: {
    label: 'Klaviyo',
    section: 'marketing',
    consent: ['klaviyo_consent', '/oauth/authorize'],
    token: ['klaviyo', '/oauth/token'],
    revoke: ['klaviyo', '/oauth/revoke'],
    scope:
      'accounts:read profiles:read profiles:write events:write lists:read lists:write subscriptions:write campaigns:write templates:write',
    markExpired: `update integration_settings set klaviyo_enabled = false
      where store_id = $1 and klaviyo_enabled returning id`,
  },
  quickbooks: {
    label: 'QuickBooks',
    section: 'accounting',
    consent: ['intuit_consent', '/connect/oauth2'],
    token: ['intuit_token', '/oauth2/v1/tokens/bearer'],
    revoke: ['intuit_revoke', '/v2/oauth2/tokens/revoke'],
    revokesByJson: true,
    scope: 'com.intuit.quickbooks.accounting',
    markExpired: `update integration_settings set quickbooks_enabled = false
      where store_id = $1 and quickbooks_enabled returning id`,
  },
  shopify: {
    label: 'Shopify',
    section: 'catalog-sync',
    consent: ['shopify', '/admin/oauth/authorize'],
    token: ['shopify', '/admin/oauth/access_token'],
    scope: 'read_products,write_products,read_inventory,write_inventory,read_locations',
    markExpired: `update merchant_ingestion_sources set needs_write_inventory = true
      where store_id = $1 and source_type = 'shopify_pull' and not needs_write_inventory returning id`,
  },
  google_ads: {
    label: 'Google Ads',
    section: 'google-ads',
    consent: ['google_consent', '/o/oauth2/v2/auth'],
    token: ['google_token', '/token'],
    revoke: ['google_token', '/revoke'],
    scope: 'https://www.googleapis.com/auth/adwords',
    markExpired: `update google_ads_settings set ads_connected = false where store_id = $1 and ads_connected returning id`,
  },
  google_data_manager: {
    label: 'Google Data Manager',
    section: 'google-ads',
    consent: ['google_consent', '/o/oauth2/v2/auth'],
    token: ['google_token', '/token'],
    revoke: ['google_token', '/revoke'],
    scope: 'https://www.googleapis.com/auth/datamanager',
    markExpired: `update google_ads_settings set dm_connected = false where store_id = $1 and dm_connected returning id`,
  },
  meta_ads: {
    label: 'Meta Ads',
    section: 'meta-ads',
    consent: ['meta_consent', '/v24.0/dialog/oauth'],
    token: ['meta', '/v24.0/oauth/access_token'],
    scope: 'ads_management,ads_read,business_management',
    markExpired: `update meta_ads_settings set connected = false where store_id = $1 and connected returning id`,
  },
} satisfies Record<string, OAuthProvider>

/**
 * `satisfies` checks the entries but keeps their literal keys, so this is a union of the names.
 * Annotating the table as a `Record<string, …>` would widen it to `string`.
 */
export type OAuthProviderName = keyof typeof OAUTH_PROVIDERS

export interface OAuthApp {
  clientId: string
  clientSecret: string
}

/**
 * For `google_ads` this gives `GOOGLE_ADS_CLIENT_ID` and `GOOGLE_ADS_CLIENT_SECRET`. The order
 * matters, because `oauthAppsOf` takes the values apart by position.
 */
export const appSettingsOf = (name: string) =>
  [`${name.toUpperCase()}_CLIENT_ID`, `${name.toUpperCase()}_CLIENT_SECRET`] as const

/**
 * Includes a provider only if both of its settings are present and not empty. With just one of
 * them it is left out, and `appOf` then reports the missing setting unless the store's agency has
 * credentials.
 */
export function oauthAppsOf(
  env: Record<string, string | undefined>,
): Partial<Record<OAuthProviderName, OAuthApp>> {
  return Object.fromEntries(
    Object.keys(OAUTH_PROVIDERS).flatMap((name) => {
      const [clientId, clientSecret] = appSettingsOf(name).map((setting) => env[setting])
      // `flatMap` removes one level of array, so the outer brackets keep the name and app together
      // as one entry, and an empty array drops the provider.
      return clientId && clientSecret ? [[name, { clientId, clientSecret }]] : []
    }),
  )
}
