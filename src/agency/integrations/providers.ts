/**
 * Describes, as static data, the integrations an agency can register with its own credentials.
 * Each entry carries the texts shown on its card, the URL details the agency has to copy into the
 * provider's dashboard and the credential fields that the form builds its inputs from. The
 * provider string links an entry to the agency's stored row, and a field's alias is the key under
 * which its value is saved. Small helpers build the fields, and two field lists are shared between
 * entries.
 */
interface AgencyIntegrationField {
  /**
   * Must be unique within a provider, since the form uses it as the input's key and name.
   */
  alias: string
  label: string
  /**
   * When true, the input is a password one and its value is written separately from the plain
   * configuration.
   */
  secret: boolean
  help?: string
}

export interface AgencyIntegrationProvider {
  /**
   * Matched against stored rows and sent with each save, so renaming one makes a configured
   * integration look unconfigured.
   */
  provider: string
  label: string
  /** Tier 2 needs the provider's own approval of the agency. */
  tier: 1 | 2
  /**
   * Adds the platform's webhook URL to the form for copying.
   */
  hasWebhook?: boolean
  /** Where the sign-in returns, if not to the integrations page. Providers accept only an exact match. */
  redirectPaths?: string[]
  summary: string
  /** Names each permission that the backend asks merchants for: providers grant only those that an app was registered with. */
  registrationNote: string
  /** All of them are required. The backend has the same aliases in `app.agency_credentials`. */
  fields: AgencyIntegrationField[]
}

/**
 * Like secret below, it leaves help undefined when none is given, and the input then has no hint.
 */
const plain = (alias: string, label: string, help?: string) => ({ alias, label, help, secret: false })
const secret = (alias: string, label: string, help?: string) => ({ alias, label, help, secret: true })

/**
 * Klaviyo and QuickBooks use this same array, so a change to it alters both forms and what both
 * require.
 */
const CLIENT_FIELDS = [plain('client_id', 'Client ID'), secret('client_secret', 'Client Secret')]
/**
 * Shared by the catalog and the ads entries for Meta. Each still has its own stored values,
 * because saves carry the provider.
 */
const META_FIELDS = [plain('app_id', 'App ID'), secret('app_secret', 'App secret')]

/**
 * Within a tier the cards follow this order, and the length of the list is the figure shown as
 * available to configure. An entry without redirectPaths gets the single path /integrations, so
 * Klaviyo shows one redirect URL while Shopify shows two plus the webhook URL. Google Ads has four
 * fields, two of them secret, and all four have to be filled in or stored before it can be
 * offered.
 */
export const AGENCY_INTEGRATION_PROVIDERS: AgencyIntegrationProvider[] = [
  {
    provider: 'klaviyo',
    label: 'Klaviyo',
    tier: 1,
    summary: 'Email and SMS marketing, synced from your merchants’ commerce events.',
    registrationNote:
      'Create an OAuth app in your Klaviyo account and add the redirect URL below to its allowed list. Klaviyo grants only the scopes your app requests, so request accounts:read, profiles:read, profiles:write, events:write, lists:read, lists:write, subscriptions:write, campaigns:write and templates:write.',
    fields: CLIENT_FIELDS,
  },
  {
    provider: 'shopify',
    label: 'Shopify',
    tier: 1,
    hasWebhook: true,
    redirectPaths: ['/settings/catalog-sync', '/settings/sales-channels'],
    summary: 'Import a catalog from Shopify, and keep inventory in step both ways.',
    registrationNote:
      'Create a Shopify app (Partner or custom) with the scopes read_products, write_products, read_inventory, write_inventory and read_locations, then add both URLs below — the redirect URL to the app’s allowed redirection URLs, and the webhook URL as its event destination.',
    fields: [
      plain('api_key', 'API key'),
      secret('api_secret', 'API secret key', 'Also verifies inbound webhooks from your merchants’ stores.'),
    ],
  },
  {
    provider: 'google_channel',
    redirectPaths: ['/settings/sales-channels'],
    label: 'Google (Shopping catalog)',
    tier: 1,
    summary: 'Push your merchants’ catalogs to Google Shopping.',
    registrationNote:
      'Create an OAuth client in a Google Cloud project with the Merchant API enabled, and add the redirect URL below to its authorized redirect URIs. Then register the project once with a Merchant Center account of your own, which the Merchant API calls developer registration: until then Google refuses your merchants’ catalogs.',
    fields: [plain('client_id', 'OAuth client ID'), secret('client_secret', 'OAuth client secret')],
  },
  {
    provider: 'meta_channel',
    redirectPaths: ['/settings/sales-channels'],
    label: 'Meta (catalog)',
    tier: 1,
    summary: 'Push your merchants’ catalogs to Facebook and Instagram shops.',
    registrationNote:
      'Create a Meta app with the Commerce, catalog_management and business_management permissions, and add the redirect URL below to its valid OAuth redirect URIs.',
    fields: META_FIELDS,
  },
  {
    provider: 'quickbooks',
    label: 'QuickBooks',
    tier: 1,
    summary: 'Post your merchants’ sales and expenses into QuickBooks automatically.',
    registrationNote:
      'Create an app in the Intuit developer portal and add the redirect URL below to its redirect URIs.',
    fields: CLIENT_FIELDS,
  },
  {
    provider: 'google_ads',
    redirectPaths: ['/integrations?section=google-ads'],
    label: 'Google Ads',
    tier: 2,
    summary: 'Paid search and shopping campaigns, measured against real orders and margin.',
    registrationNote:
      'Advertising runs on your own Google credentials, so your merchants never see another platform. You need a Google Ads manager account, an OAuth client in a Google Cloud project with the Google Ads API and the Data Manager API enabled, and a developer token approved for Basic or Standard access — Google reviews that application, which takes time. Until this is configured, Google Ads is not offered to your merchants.',
    fields: [
      secret(
        'developer_token',
        'Developer token',
        'From your own manager account’s API Center. Needs Basic or Standard access for live traffic.',
      ),
      plain('oauth_client_id', 'OAuth client ID'),
      secret('oauth_client_secret', 'OAuth client secret'),
      plain(
        'manager_customer_id',
        'Manager account ID (MCC)',
        'Your own manager account. Your merchants see this in their linked managers.',
      ),
    ],
  },
  {
    provider: 'meta_ads',
    redirectPaths: ['/integrations?section=meta-ads'],
    label: 'Meta Ads',
    tier: 2,
    summary: 'Facebook and Instagram campaigns, measured against real orders and margin.',
    registrationNote:
      'Advertising runs on your own Meta app, so your merchants see your business on the permission screen rather than another platform. The app needs the ads_management, ads_read and business_management permissions, which require App Review and Business Verification — both are reviewed by Meta and take time. Until this is configured, Meta Ads is not offered to your merchants.',
    fields: META_FIELDS,
  },
]
