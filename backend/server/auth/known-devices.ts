import { createHmac, randomBytes } from 'node:crypto'
import type { Context } from 'hono'
import { getCookie, setCookie } from 'hono/cookie'
import type { Backend } from '../backend.ts'

/**
 * A cookie names the accounts that have signed in on a device, as signatures that nobody else can make. There, wrong
 * passwords from elsewhere don't refuse the right one.
 */
const COOKIE = 'device'
/** Staff who share a till, say. */
const MAX_ACCOUNTS = 30
/** The longest that browsers keep a cookie. */
const MAX_AGE = 400 * 24 * 3600

const signature = ({ keys }: Backend, device: string, userId: string) =>
  createHmac('sha256', Buffer.from(keys.secret, 'base64url'))
    .update(`device:${device}:${userId}`)
    .digest('base64url')

/** The device's id, if this account has signed in on it before. */
export function knownDevice(backend: Backend, context: Context, userId: string): string | undefined {
  const [device = '', ...accounts] = getCookie(context, COOKIE)?.split('.') ?? []
  return device && accounts.includes(signature(backend, device, userId)) ? device : undefined
}

export function rememberDevice(backend: Backend, context: Context, userId: string): void {
  const [device = randomBytes(16).toString('base64url'), ...accounts] =
    getCookie(context, COOKIE)?.split('.').filter(Boolean) ?? []
  const ownSignature = signature(backend, device, userId)
  const otherSignatures = accounts.filter((one) => one !== ownSignature).slice(0, MAX_ACCOUNTS - 1)
  setCookie(context, COOKIE, [device, ownSignature, ...otherSignatures].join('.'), {
    path: '/auth/v1',
    httpOnly: true,
    sameSite: 'Lax',
    secure: backend.settings.publicUrl.startsWith('https:'),
    maxAge: MAX_AGE,
  })
}
