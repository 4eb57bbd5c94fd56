import { isIP } from 'node:net'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { HttpError } from '../edge-function.ts'
import { queueMail } from '../mail/mail.jobs.ts'
import { renderMail } from '../mail/mail-template.ts'
import { platformMailbox } from '../mail/platform-mailbox.ts'
import { isLoopback } from '../settings.ts'

interface Sender {
  userId: string
  /** Null when an agency writes about its own account. */
  storeId: string | null
}

/**
 * Who looks after a store: its agency, else the platform. Null when nobody has an address, as on a machine without a mail
 * domain. The demo's mail goes nowhere, so there any address will do.
 */
export async function supportAddress(
  { settings }: Pick<Backend, 'settings'>,
  database: Queries,
  storeId: string | null,
): Promise<string | null> {
  const [setting] = await database.query<{ address: string | null }>(
    `select coalesce(app.agency_support_address($1),
       nullif(trim(branding ->> 'support_email'), '')) as address
     from deployment_config where id = 1`,
    [storeId],
  )
  if (setting?.address) return setting.address
  const mailbox = platformMailbox(settings, 'support')
  const domain = mailbox.slice(mailbox.indexOf('@') + 1)
  return settings.demo || !(isLoopback(domain) || isIP(domain)) ? mailbox : null
}

/** Mails a request, or what was added to it, to those who answer it. They reply to its author. */
export async function mailSupport(
  backend: Backend,
  inside: Queries,
  { userId, storeId }: Sender,
  ticket: { number: string; message: string },
): Promise<void> {
  const to = await supportAddress(backend, inside, storeId)
  if (!to)
    throw new HttpError('no_support_address', 'No support address is set, so nobody would read this.', 409)
  const [about] = await inside.query<{
    email: string
    author: string
    sender: string
    subject: string
    topic: string | null
  }>(
    `select u.email, coalesce(nullif(u.name, ''), u.email) as author, t.subject, t.support_type as topic,
       coalesce(s.store_name || ' (' || s.store_code || ')', a.name) as sender
     from support_tickets t join users u on u.id = $1
     left join stores s on s.id = t.store_id left join agencies a on a.id = t.agency_id
     where t.ticket_number::text = $2`,
    [userId, ticket.number],
  )
  if (!about) throw new Error('the request was not stored')
  const mail = renderMail({
    to,
    from: about.sender,
    replyTo: about.email,
    subject: `Support request #${ticket.number}: ${about.subject}`,
    eyebrow: [`${about.author}, ${about.sender}`, about.topic].filter(Boolean).join(' · '),
    text: [ticket.message],
    note: `Your reply goes to ${about.email}.`,
  })
  await queueMail(inside, mail, storeId ? { storeId } : {})
}
