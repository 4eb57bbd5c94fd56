import { isEmailAddress } from '../text/email.ts'

/** Domains that a sign-up refuses: reserved names, what people type into forms, and throw-away mailboxes. */
export const DISPOSABLE_EMAIL_DOMAINS: ReadonlySet<string> = new Set([
  'example.com',
  'example.org',
  'example.net',
  'example.edu',
  'invalid',
  'localhost',
  'localhost.localdomain',
  'test.test',
  'test.com',
  'domain.com',
  'email.com',
  'yourdomain.com',
  'mydomain.com',
  'company.com',
  '10minutemail.com',
  'dispostable.com',
  'fakeinbox.com',
  'getnada.com',
  'guerrillamail.com',
  'maildrop.cc',
  'mailinator.com',
  'mintemail.com',
  'sharklasers.com',
  'temp-mail.org',
  'tempmail.com',
  'throwawaymail.com',
  'trashmail.com',
  'yopmail.com',
])

export const DISPOSABLE_EMAIL_SUFFIXES: readonly string[] = [
  '.example.com',
  '.example.org',
  '.example.net',
  '.mailinator.com',
  '.test',
]

/** Whether an address may open an account of its own; the page and the backend both ask. */
export function validateSignupEmail(value: unknown): { ok: true } | { ok: false; reason: string } {
  if (typeof value !== 'string') return { ok: false, reason: 'Email is required.' }
  const email = value.trim().toLowerCase()
  if (!isEmailAddress(email)) return { ok: false, reason: 'Enter a valid email address.' }
  const domain = email.slice(email.lastIndexOf('@') + 1)
  if (
    DISPOSABLE_EMAIL_DOMAINS.has(domain) ||
    DISPOSABLE_EMAIL_SUFFIXES.some((suffix) => domain.endsWith(suffix))
  )
    return {
      ok: false,
      reason: 'Please use a real email address — example/disposable domains are not allowed.',
    }
  return { ok: true }
}
