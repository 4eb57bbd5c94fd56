import type { Settings } from '../settings.ts'

/** One of the platform's mailboxes, such as "support", at the address that its site shows. */
export function platformMailbox({ publicUrl, client }: Settings, name: string): string {
  const { mailDomain, siteOrigin = publicUrl } = client
  return `${name}@${mailDomain ?? new URL(siteOrigin).hostname.replace(/^www\./, '')}`
}
