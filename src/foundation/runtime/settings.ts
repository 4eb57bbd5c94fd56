/** The client's runtime configuration. Each value can also be set at build time, as VITE_… */
export interface ClientSettings {
  /** Address of the backend; the page's own origin unless set. */
  backendUrl: string
  /** The public key that every request to the backend carries. */
  anonKey: string
  /** The public key of the backend's web push sender. */
  vapidPublicKey: string
  /** The platform's public API, which answers under /v1/. */
  platformApiUrl: string
  catalogCacheUrl: string
  storeInfoCacheUrl: string
  pricingCacheUrl: string
  /** A public service that answers /v6/latest/USD with {rates}. */
  exchangeRatesUrl: string
  /** A public service that finds places by name at /search. */
  geocoderUrl: string
  /** Raster map tiles, as a template with {z}, {x}, {y} and optionally {s}. */
  mapTilesUrl: string
  /** The storefront generator's own site; empty when there is none. */
  quarroSiteUrl: string
  /** The public site's canonical origin. */
  siteOrigin: string
  /** Where shoppers buy; empty where the page doesn't come from the backend. */
  storefrontUrl: string
  /** Where the privacy policy is, also for the storefront's host, which has none. */
  legalOrigin: string
  /** The domain of the mailboxes that the public site names. */
  mailDomain: string
  /** The address that the platform's own mails come from. Empty while they only reach its outbox. */
  mailSender: string
  /** The domain under which agencies get their addresses. */
  agencyDomain: string
  // The public site leaves out what belongs to one of these four while it is empty.
  docsUrl: string
  statusPageUrl: string
  companyLegalName: string
  analyticsMeasurementId: string
  /** The outside helpdesk's list of tickets; empty when there is none. */
  helpdeskTicketsUrl: string
  /** Where Paystack's payment window comes from. */
  paystackScriptsUrl: string
  /** Loads the card form in which merchants pay for ads; empty when there is none. */
  cardProcessorPublishableKey: string
  /** Given to payment providers that ask for an address where the customer has none. */
  walkInEmail: string
  /** The maker's site, named on receipts. */
  makerUrl: string
}

declare global {
  /** Written into the page by the server that serves it. */
  var merovantSettings: Partial<ClientSettings> | undefined
}

const pageSettings: Partial<ClientSettings> = globalThis.merovantSettings ?? {}
const built: Record<string, string | undefined> = import.meta.env ?? {}
const here = globalThis.location?.origin ?? 'http://localhost'
const backendUrl = pageSettings.backendUrl ?? built.VITE_BACKEND_URL ?? here
const siteOrigin = pageSettings.siteOrigin ?? built.VITE_SITE_ORIGIN ?? here
const legalOrigin = pageSettings.legalOrigin ?? siteOrigin
// The storefront's own host has no mailboxes.
const siteDomain = (here.includes('//shop.') ? legalOrigin : siteOrigin).replace(
  /^\w+:\/\/(www\.)?|:\d+$/g,
  '',
)

export const settings: ClientSettings = {
  backendUrl,
  anonKey: pageSettings.anonKey ?? built.VITE_ANON_KEY ?? '',
  vapidPublicKey: pageSettings.vapidPublicKey ?? built.VITE_VAPID_PUBLIC_KEY ?? '',
  platformApiUrl: pageSettings.platformApiUrl ?? built.VITE_PLATFORM_API_URL ?? backendUrl,
  catalogCacheUrl:
    pageSettings.catalogCacheUrl ?? built.VITE_CATALOG_CACHE_URL ?? `${backendUrl}/catalog-cache`,
  storeInfoCacheUrl: pageSettings.storeInfoCacheUrl ?? built.VITE_STORE_INFO_CACHE_URL ?? backendUrl,
  pricingCacheUrl: pageSettings.pricingCacheUrl ?? built.VITE_PRICING_CACHE_URL ?? backendUrl,
  exchangeRatesUrl:
    pageSettings.exchangeRatesUrl ?? built.VITE_EXCHANGE_RATES_URL ?? 'https://open.er-api.com',
  geocoderUrl: pageSettings.geocoderUrl ?? built.VITE_GEOCODER_URL ?? 'https://nominatim.openstreetmap.org',
  mapTilesUrl:
    pageSettings.mapTilesUrl ??
    built.VITE_MAP_TILES_URL ??
    'https://{s}.tile.openstreetmap.org/{z}/{x}/{y}.png',
  paystackScriptsUrl:
    pageSettings.paystackScriptsUrl ?? built.VITE_PAYSTACK_SCRIPTS_URL ?? 'https://js.paystack.co',
  cardProcessorPublishableKey:
    pageSettings.cardProcessorPublishableKey ?? built.VITE_CARD_PROCESSOR_PUBLISHABLE_KEY ?? '',
  walkInEmail: pageSettings.walkInEmail ?? built.VITE_WALK_IN_EMAIL ?? 'walk-in@example.com',
  makerUrl: pageSettings.makerUrl ?? built.VITE_MAKER_URL ?? here,
  quarroSiteUrl: pageSettings.quarroSiteUrl ?? built.VITE_QUARRO_SITE_URL ?? '',
  siteOrigin,
  storefrontUrl: pageSettings.storefrontUrl ?? built.VITE_STOREFRONT_URL ?? '',
  legalOrigin,
  mailDomain: pageSettings.mailDomain ?? built.VITE_MAIL_DOMAIN ?? siteDomain,
  mailSender: pageSettings.mailSender ?? built.VITE_MAIL_SENDER ?? `no-reply@${siteDomain}`,
  agencyDomain: pageSettings.agencyDomain ?? built.VITE_AGENCY_DOMAIN ?? siteDomain,
  docsUrl: pageSettings.docsUrl ?? built.VITE_DOCS_URL ?? '',
  helpdeskTicketsUrl: pageSettings.helpdeskTicketsUrl ?? built.VITE_HELPDESK_TICKETS_URL ?? '',
  statusPageUrl: pageSettings.statusPageUrl ?? built.VITE_STATUS_PAGE_URL ?? '',
  companyLegalName: pageSettings.companyLegalName ?? built.VITE_COMPANY_LEGAL_NAME ?? '',
  analyticsMeasurementId: pageSettings.analyticsMeasurementId ?? built.VITE_ANALYTICS_MEASUREMENT_ID ?? '',
}
