import { resolve } from 'node:path'
import type { ClientSettings } from '../../src/foundation/settings.ts'

export interface Settings {
  port: number
  host: string
  dataDir: string
  databaseUrl: string | null
  demo: boolean
  demoPassword: string
  smtpUrl: string | null
  /** The address that mails come from; no-reply at the public address's host when it isn't set. */
  mailFrom: string | null
  /** Where people reach the program; links in mails begin with it. */
  publicUrl: string
  /** What the page is told, where it differs from what the client takes of itself. */
  client: Partial<ClientSettings>
}

export const DEFAULT_DEMO_PASSWORD = 'try-it-out'

export class SettingError extends Error {}

function port(text: string): number {
  const value = Number(text)
  if (!Number.isInteger(value) || value < 0 || value > 65535)
    throw new SettingError(`PORT must be a number from 0 to 65535, not "${text}"`)
  return value
}

function flag(name: string, text: string): boolean {
  if (['on', 'true', '1', 'yes'].includes(text.toLowerCase())) return true
  if (['off', 'false', '0', 'no'].includes(text.toLowerCase())) return false
  throw new SettingError(`${name} must be on or off, not "${text}"`)
}

function address(name: string, text: string | undefined, schemes: string[]): string | null {
  if (!text) return null
  if (!URL.canParse(text) || !schemes.includes(new URL(text).protocol)) {
    throw new SettingError(`${name} must be an address that begins with ${schemes.join(' or ')}`)
  }
  return text
}

/** Those that a page needs to know, without the absent ones. */
function clientSettings(env: Record<string, string | undefined>): Partial<ClientSettings> {
  const web = (name: string) => address(name, env[name], ['http:', 'https:'])?.replace(/\/$/, '')
  const all = {
    backendUrl: web('BACKEND_URL'),
    platformApiUrl: web('PLATFORM_API_URL'),
    catalogCacheUrl: web('CATALOG_CACHE_URL'),
    storeInfoCacheUrl: web('STORE_INFO_CACHE_URL'),
    pricingCacheUrl: web('PRICING_CACHE_URL'),
    exchangeRatesUrl: web('EXCHANGE_RATES_URL'),
    geocoderUrl: web('GEOCODER_URL'),
  }
  return Object.fromEntries(Object.entries(all).filter(([, value]) => value !== undefined))
}

/** The settings of this process, or an error whose message names the wrong one. */
export function readSettings(env: Record<string, string | undefined>): Settings {
  const host = env.HOST || '127.0.0.1'
  const listening = port(env.PORT || '4000')
  return {
    port: listening,
    host,
    dataDir: resolve(env.DATA_DIR || 'data'),
    databaseUrl: address('DATABASE_URL', env.DATABASE_URL, ['postgres:', 'postgresql:']),
    demo: flag('DEMO', env.DEMO || 'on'),
    demoPassword: env.DEMO_PASSWORD || DEFAULT_DEMO_PASSWORD,
    smtpUrl: address('SMTP_URL', env.SMTP_URL, ['smtp:', 'smtps:']),
    mailFrom: env.MAIL_FROM || null,
    publicUrl: (
      address('PUBLIC_URL', env.PUBLIC_URL, ['http:', 'https:']) ?? `http://localhost:${listening}`
    ).replace(/\/$/, ''),
    client: clientSettings(env),
  }
}
