import { randomUUID } from 'node:crypto'
import * as z from 'zod'
import { REPLY_MAILBOXES } from '../../src/foundation/deployment/reply-mailboxes.ts'
import { throughOutage } from '../server/database/through-outage.ts'
import { type EdgeFunction, HttpError, parseBody, requireUserId } from '../server/edge-function.ts'
import { renderMail } from '../server/mail/mail-template.ts'
import { platformMailbox } from '../server/mail/platform-mailbox.ts'
import { siteOf } from '../server/sites.ts'

const replySchema = z.object({
  /** Sent again under its id, a reply that went out isn't mailed again. */
  id: z.guid().default(randomUUID),
  submission_id: z.guid(),
  persona: z.enum(REPLY_MAILBOXES),
  subject: z.string().trim().min(1).max(300),
  message: z.string().trim().min(1).max(20_000),
})

/** Mails an operator's answer to a contact message, and records it whether or not it went out. */
const contactReply: EdgeFunction = async (call) => {
  requireUserId(call)
  const [caller] = await call.asCaller((inside) =>
    inside.query<{ allowed: boolean }>("select app.is_operator('broadcasts') as allowed"),
  )
  if (!caller?.allowed) throw new HttpError('forbidden', 'You may not answer contact messages.', 403)

  const { backend } = call
  const { id, submission_id, persona, subject, message } = parseBody(call, replySchema)
  const [submission] = await backend.database.query<{ email: string }>(
    'select email from contact_submissions where id = $1',
    [submission_id],
  )
  if (!submission) throw new HttpError('not_found', 'That message no longer exists.', 404)
  const sentReplies = await backend.database.query('select from contact_replies where id = $1', [id])
  if (sentReplies.length > 0) return { ok: true }

  const site = await siteOf(backend, null)
  const replyTo = platformMailbox(backend.settings, persona)
  const failure = await backend
    .sendMail(renderMail({ to: submission.email, from: site.name, replyTo, subject, text: [message] }))
    .then(
      () => null,
      (error: unknown) => (error instanceof Error && error.message) || 'The mail was not sent.',
    )
  // A reply that didn't go out leaves its id to the next attempt.
  const record = [
    failure ? randomUUID() : id,
    submission_id,
    persona,
    submission.email,
    subject,
    message,
    failure,
  ]
  await throughOutage(() =>
    backend.database.query(
      `insert into contact_replies (id, submission_id, from_persona, to_email, subject, body, error)
       values ($1, $2, $3, $4, $5, $6, $7) on conflict (id) do nothing`,
      record,
    ),
  )
  if (failure) throw new HttpError('send_failed', failure, 502)
  return { ok: true }
}

export default contactReply
