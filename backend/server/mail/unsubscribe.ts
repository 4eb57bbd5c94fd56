import type { Backend } from '../backend.ts'
import { readLink, signLink } from '../link-token.ts'

/** Mails that people may decline, by the kind that their links name. */
export type MailKind = 'onboarding'

/** The link that every mail of such a kind ends with; `origin` is that of the reader's site. */
export async function unsubscribeLink(
  backend: Pick<Backend, 'settings' | 'keys'>,
  email: string,
  kind: MailKind,
  origin = backend.settings.publicUrl,
): Promise<string> {
  const token = await signLink(backend, `unsubscribe:${kind}`, { email: email.toLowerCase() })
  return `${origin}/unsubscribe?kind=${kind}&token=${token}`
}

/** Takes the owner of the link off these mails, or back on if `again`; false for a link that is none of ours. */
export async function unsubscribe(
  backend: Backend,
  token: string,
  kind: MailKind,
  again = false,
): Promise<boolean> {
  const email = await readLink(backend, `unsubscribe:${kind}`, token, 'email')
  if (!email) return false
  await backend.database.query(
    again
      ? 'delete from app.declined_mails where email = $1 and kind = $2'
      : 'insert into app.declined_mails (email, kind) values ($1, $2) on conflict do nothing',
    [email, kind],
  )
  return true
}

/** Whether a person still wants these mails; ask before every one. */
export async function wantsMail(backend: Backend, email: string, kind: MailKind): Promise<boolean> {
  const declined = await backend.database.query(
    'select from app.declined_mails where email = $1 and kind = $2',
    [email.toLowerCase(), kind],
  )
  return !declined.length
}
