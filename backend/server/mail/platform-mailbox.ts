import type { Backend } from '../backend.ts'
import type { Settings } from '../settings.ts'

/** One of the platform's mailboxes, such as "support", at the address that its site shows. */
export function platformMailbox({ publicUrl, client }: Settings, name: string): string {
  const { mailDomain, siteOrigin = publicUrl } = client
  return `${name}@${mailDomain ?? new URL(siteOrigin).hostname.replace(/^www\./, '')}`
}

/** Where people reach the platform: the address that the operator console names, else its "support" mailbox. */
export async function supportMailbox({
  settings,
  database,
}: Pick<Backend, 'settings' | 'database'>): Promise<string> {
  const [mailbox] = await database.query<{ address: string | null }>(
    `select nullif(trim(branding ->> 'support_email'), '') as address from deployment_config where id = 1`,
  )
  return mailbox?.address ?? platformMailbox(settings, 'support')
}
