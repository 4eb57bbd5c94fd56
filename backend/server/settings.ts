import { resolve } from 'node:path'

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
}

export const DEFAULT_DEMO_PASSWORD = 'try-it-out'

class SettingError extends Error {}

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
  }
}
