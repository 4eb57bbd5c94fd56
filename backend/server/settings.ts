import { BlockList, isIP } from 'node:net'
import { resolve } from 'node:path'
import type { DeploymentMode } from '../../src/foundation/deployment/deployment-flags.ts'
import type { ClientSettings } from '../../src/foundation/runtime/settings.ts'
import { type OAuthApp, type OAuthProviderName, oauthAppsOf } from './oauth/directory.ts'
import { PROVIDERS, type ProviderName, urlSettingOf } from './providers/directory.ts'

type Environment = Record<string, string | undefined>

/** A bucket that speaks S3. */
export interface BucketSettings {
  /** Without a slash at its end. */
  url: string
  keyId: string
  secretKey: string
  /** Where the address doesn't tell it. */
  region?: string
}

export interface Settings {
  port: number
  host: string
  dataDir: string
  databaseUrl: string | null
  /** Signs sessions and encrypts stored credentials, in place of the one in the data folder. */
  secretKey: string | null
  /** Proxies whose word on a request's sender is taken; always those on this machine. */
  trustedProxies: BlockList
  /** Keeps pictures and other files, in place of the data folder. */
  bucket: BucketSettings | null
  demo: boolean
  demoPassword: string
  /** The platform's own payment processor, which holds escrows and takes payments for ads. */
  platformStripeKey: string | null
  /** Signs the processor's reports of payments for ads. */
  adsWebhookSecret: string | null
  /** The account that takes the storefront's payments. */
  platformPaystackPublicKey: string | null
  platformPaystackSecretKey: string | null
  /** Stored at start; null keeps the mode that the database has. */
  deploymentMode: DeploymentMode | null
  /** How many stores an account can open in a day. */
  storesPerDay: number
  smtpUrl: string | null
  /** The key to the language model service; without one the assistant is off. */
  assistantKey: string | null
  /** The platform's access to the Google Ads API. */
  googleAdsDeveloperToken: string | null
  /** The key to the picture and video generator, for stores without one of their own. */
  mediaKey: string | null
  /** The key to the stock-photo service; without one the search is off. */
  photosKey: string | null
  /** The key to the storefront generator's administration interface. */
  quarroKey: string | null
  /** Lets typed addresses point at this machine, for tests. */
  outboundLoopback: boolean
  /** The default timeout of outbound requests. */
  outboundTimeoutMs: number
  /** Addresses of providers that replace the published ones. */
  providerUrls: Partial<Record<ProviderName, string>>
  /** The platform's own apps at the providers that merchants sign in to. */
  oauthApps: Partial<Record<OAuthProviderName, OAuthApp>>
  /** The addresses that M-Pesa reports payments from. */
  mpesaSenders: string[]
  /** The address that mails come from; no-reply at the public address's host when it isn't set. */
  mailFrom: string | null
  /** How many mails a new store may send through the platform's mail server in an hour. */
  mailAllowance: number
  /** How many bytes of files a store may keep. */
  storageAllowance: number
  /** The app's public URL; links in mails begin with it. */
  publicUrl: string
  /** The origin at which shoppers reach the storefront. */
  storefrontUrl: string
  /** The host that agencies point their own domains at; without one they can't add any. */
  agencyDomainTarget: string | null
  /** Client settings that differ from the client's own defaults. */
  client: Partial<ClientSettings>
}

/** As Safaricom publishes them. */
const MPESA_SENDERS =
  '196.201.214.200,196.201.214.206,196.201.213.114,196.201.214.207,196.201.214.208,196.201.213.44,196.201.212.127,196.201.212.138,196.201.212.129,196.201.212.136,196.201.212.74,196.201.212.69'

const GIGABYTE = 1024 ** 3

export const DEFAULT_DEMO_PASSWORD = 'try-it-out'

/** Ends the start with one line for the person who started it. */
export class StartError extends Error {}

export const isLoopback = (host: string) => /^(localhost|127(\.\d+){3}|::1|\[::1\])$/.test(host)

/** Where a browser on this machine finds the program; null if it answers other machines alone. */
export function localAddress({ host, port }: Pick<Settings, 'host' | 'port'>): string | null {
  const answersEverywhere = host === '0.0.0.0' || host === '::'
  return answersEverywhere || isLoopback(host) ? `http://localhost:${port}` : null
}

/** The app has a public host name: a reverse proxy may forward outside requests as local ones. */
export const isPublished = ({ publicUrl }: Pick<Settings, 'publicUrl'>) =>
  !isLoopback(new URL(publicUrl).hostname)

/** The demo shop is filled behind a password that strangers don't know, or on a machine that they don't reach. */
export function refuseOpenDemo({ demo, demoPassword, publicUrl }: Settings): void {
  if (demo && demoPassword === DEFAULT_DEMO_PASSWORD && isPublished({ publicUrl })) {
    throw new StartError(
      `PUBLIC_URL ${publicUrl} opens the program to other machines: set DEMO_PASSWORD to one that isn't published, or DEMO to off`,
    )
  }
}

function port(text: string): number {
  const value = Number(text)
  if (!Number.isInteger(value) || value < 0 || value > 65535)
    throw new StartError(`PORT must be a number from 0 to 65535, not "${text}"`)
  return value
}

function flag(name: string, text: string): boolean {
  if (['on', 'true', '1', 'yes'].includes(text.toLowerCase())) return true
  if (['off', 'false', '0', 'no'].includes(text.toLowerCase())) return false
  throw new StartError(`${name} must be on or off, not "${text}"`)
}

function address(name: string, text: string | undefined, schemes: string[]): string | null {
  if (!text) return null
  if (!URL.canParse(text) || !schemes.includes(new URL(text).protocol)) {
    throw new StartError(`${name} must be an address that begins with ${schemes.join(' or ')}`)
  }
  return text
}

const web = (env: Environment, name: string) =>
  address(name, env[name], ['http:', 'https:'])?.replace(/\/$/, '')

function domain(env: Environment, name: string): string | undefined {
  const text = env[name] || undefined
  if (text && !/^[a-z0-9-]+(\.[a-z0-9-]+)*$/i.test(text))
    throw new StartError(`${name} must be a domain like example.com, not "${text}"`)
  return text
}

function mailAddress(env: Environment, name: string): string | undefined {
  const text = env[name] || undefined
  if (text && !/^[^\s@<>]+@[^\s@<>]+$/.test(text))
    throw new StartError(`${name} must be a mail address like name@example.com, not "${text}"`)
  return text
}

/** Those that a page needs to know, without the absent ones. */
function clientSettings(env: Environment): Partial<ClientSettings> {
  const siteOrigin = web(env, 'SITE_ORIGIN') ?? web(env, 'PUBLIC_URL')
  const all = {
    backendUrl: web(env, 'BACKEND_URL'),
    platformApiUrl: web(env, 'PLATFORM_API_URL'),
    catalogCacheUrl: web(env, 'CATALOG_CACHE_URL'),
    storeInfoCacheUrl: web(env, 'STORE_INFO_CACHE_URL'),
    pricingCacheUrl: web(env, 'PRICING_CACHE_URL'),
    exchangeRatesUrl: web(env, 'EXCHANGE_RATES_URL'),
    geocoderUrl: web(env, 'GEOCODER_URL'),
    mapTilesUrl: web(env, 'MAP_TILES_URL'),
    quarroSiteUrl: web(env, 'QUARRO_SITE_URL'),
    siteOrigin: siteOrigin && new URL(siteOrigin).origin,
    mailDomain: domain(env, 'MAIL_DOMAIN'),
    agencyDomain: domain(env, 'AGENCY_DOMAIN') ?? (siteOrigin ? undefined : 'localhost'),
    helpdeskTicketsUrl: web(env, 'HELPDESK_TICKETS_URL'),
    docsUrl: web(env, 'DOCS_URL'),
    statusPageUrl: web(env, 'STATUS_PAGE_URL'),
    companyLegalName: env.COMPANY_LEGAL_NAME || undefined,
    analyticsMeasurementId: env.ANALYTICS_MEASUREMENT_ID || undefined,
    paystackScriptsUrl: web(env, 'PAYSTACK_SCRIPTS_URL'),
    cardProcessorPublishableKey: env.CARD_PROCESSOR_PUBLISHABLE_KEY || undefined,
    makerUrl: web(env, 'MAKER_URL'),
    walkInEmail: mailAddress(env, 'WALK_IN_EMAIL'),
  }
  return Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined))
}

function providerUrls(env: Environment): Settings['providerUrls'] {
  return Object.fromEntries(Object.keys(PROVIDERS).map((name) => [name, web(env, urlSettingOf(name))]))
}

function milliseconds(name: string, seconds: string): number {
  if (!(Number(seconds) > 0 && Number(seconds) <= 3600))
    throw new StartError(`${name} must be a number of seconds up to 3600, not "${seconds}"`)
  return Math.ceil(Number(seconds) * 1000)
}

/** At least 32 random bytes in base64url, as the program itself makes them. */
function secretKey(text: string | undefined): string | null {
  if (!text) return null
  if (/^[\w-]{43,}$/.test(text)) return text
  throw new StartError('SECRET_KEY must be the "secret" of a keys.json: at least 43 letters, digits, - and _')
}

function proxies(text: string): BlockList {
  const list = new BlockList()
  for (const network of ['127.0.0.0/8', '::1', ...text.split(/[\s,]+/).filter(Boolean)]) {
    const [address = '', bits] = network.split('/')
    const version = isIP(address)
    try {
      const family = version === 6 ? 'ipv6' : 'ipv4'
      list.addSubnet(
        address,
        bits === undefined ? (version === 6 ? 128 : 32) : Number(bits || Number.NaN),
        family,
      )
    } catch {
      throw new StartError(`TRUSTED_PROXIES must be addresses or networks like 10.0.0.0/8, not "${network}"`)
    }
  }
  return list
}

function bucket(env: Environment): BucketSettings | null {
  const url = web(env, 'BUCKET_URL')
  const { BUCKET_KEY_ID: keyId, BUCKET_SECRET_KEY: secretKey, BUCKET_REGION: region } = env
  if (!url) return null
  if (keyId && secretKey) return { url, keyId, secretKey, region: region || undefined }
  throw new StartError('BUCKET_URL must be set together with BUCKET_KEY_ID and BUCKET_SECRET_KEY')
}

function count(name: string, text: string): number {
  if (!/^\d{1,6}$/.test(text)) throw new StartError(`${name} must be a whole number, not "${text}"`)
  return Number(text)
}

function deploymentMode(text: string | undefined): DeploymentMode | null {
  if (!text) return null
  if (text === 'standard' || text === 'marketplace' || text === 'supplier') return text
  throw new StartError(`DEPLOYMENT_MODE must be standard, marketplace or supplier, not "${text}"`)
}

/**
 * The client shows the storefront on hosts that begin with "shop.", and on no others. Beside the back office's
 * `app.duka.example` or the site's `www.duka.example` that is `shop.duka.example`.
 */
function storefrontUrl(env: Environment, publicUrl: string): string {
  const configuredUrl = web(env, 'STOREFRONT_URL')
  const url = new URL(configuredUrl ?? publicUrl)
  if (!configuredUrl) {
    const domain = url.hostname.replace(/^(app|www)\.(?=.+\.)/, '')
    url.hostname = `shop.${isLoopback(domain) ? 'localhost' : domain}`
  } else if (!url.hostname.startsWith('shop.'))
    throw new StartError('STOREFRONT_URL must be an address whose host begins with "shop."')
  return url.origin
}

/** Where a browser finds the back office. */
function publicAddress(env: Environment): string | undefined {
  const url = web(env, 'PUBLIC_URL')
  if (url && new URL(url).hostname.startsWith('shop.'))
    throw new StartError(
      'PUBLIC_URL must be the back office\'s address, as in https://duka.example: hosts that begin with "shop." show the storefront alone',
    )
  return url
}

/** Mail servers refuse senders at `localhost` or at a number, so without a name the account's own address sends. */
export function senderAddress({
  mailFrom,
  publicUrl,
  smtpUrl,
}: Pick<Settings, 'mailFrom' | 'publicUrl' | 'smtpUrl'>): string {
  if (mailFrom) return mailFrom
  const { hostname } = new URL(publicUrl)
  const account = smtpUrl ? new URL(smtpUrl).username.replace('%40', '@') : ''
  const isNamed = !isLoopback(hostname) && !isIP(hostname.replace(/[[\]]/g, ''))
  return !isNamed && account.includes('@') ? account : `no-reply@${hostname}`
}

/** The settings of this process, or an error whose message names the wrong one. */
export function readSettings(env: Environment): Settings {
  const host = env.HOST || '127.0.0.1'
  const listeningPort = port(env.PORT || '4000')
  const publicUrl = publicAddress(env) ?? `http://localhost:${listeningPort}`
  const demo = flag('DEMO', env.DEMO || 'on')
  const demoPassword = env.DEMO_PASSWORD || DEFAULT_DEMO_PASSWORD
  if (demo && demoPassword === DEFAULT_DEMO_PASSWORD && !isLoopback(host)) {
    throw new StartError(
      `HOST ${host} opens the program to other machines: set DEMO_PASSWORD to one that isn't published, or DEMO to off`,
    )
  }
  return {
    port: listeningPort,
    host,
    dataDir: resolve(env.DATA_DIR || 'data'),
    databaseUrl: address('DATABASE_URL', env.DATABASE_URL, ['postgres:', 'postgresql:']),
    secretKey: secretKey(env.SECRET_KEY),
    bucket: bucket(env),
    trustedProxies: proxies(env.TRUSTED_PROXIES || ''),
    demo,
    demoPassword,
    platformStripeKey: env.PLATFORM_STRIPE_SECRET_KEY || null,
    adsWebhookSecret: env.ADS_STRIPE_WEBHOOK_SECRET || null,
    platformPaystackPublicKey: env.PLATFORM_PAYSTACK_PUBLIC_KEY || null,
    platformPaystackSecretKey: env.PLATFORM_PAYSTACK_SECRET_KEY || null,
    deploymentMode: deploymentMode(env.DEPLOYMENT_MODE),
    storesPerDay: count('STORES_PER_DAY', env.STORES_PER_DAY || '10'),
    smtpUrl: address('SMTP_URL', env.SMTP_URL, ['smtp:', 'smtps:']),
    assistantKey: env.ASSISTANT_KEY || null,
    googleAdsDeveloperToken: env.GOOGLE_ADS_DEVELOPER_TOKEN || null,
    mediaKey: env.GEMINI_KEY || null,
    photosKey: env.PEXELS_KEY || null,
    quarroKey: env.QUARRO_KEY || null,
    outboundLoopback: flag('OUTBOUND_LOOPBACK', env.OUTBOUND_LOOPBACK || 'off'),
    outboundTimeoutMs: milliseconds('OUTBOUND_TIMEOUT', env.OUTBOUND_TIMEOUT || '20'),
    providerUrls: providerUrls(env),
    oauthApps: oauthAppsOf(env),
    mpesaSenders: (env.MPESA_SENDERS || MPESA_SENDERS).split(/[\s,]+/).filter(Boolean),
    mailFrom: mailAddress(env, 'MAIL_FROM') ?? null,
    mailAllowance: count('MAIL_ALLOWANCE', env.MAIL_ALLOWANCE || '60'),
    storageAllowance: count('STORAGE_ALLOWANCE', env.STORAGE_ALLOWANCE || '20') * GIGABYTE,
    publicUrl,
    storefrontUrl: storefrontUrl(env, publicUrl),
    agencyDomainTarget: domain(env, 'AGENCY_DOMAIN_TARGET')?.toLowerCase() ?? null,
    client: clientSettings(env),
  }
}
