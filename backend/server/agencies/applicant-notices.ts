/*
 * Mails a stored notice under its agency's letterhead and records the outcome in its row. One
 * update claims the notice, the mail is sent, and a second update marks it sent. If sending fails,
 * the row is marked failed, the claim is released and an error is thrown, so that another attempt
 * can start at once.
 */
import type { Backend } from '../backend.ts'
import { throughOutage } from '../database/through-outage.ts'
import { HttpError } from '../edge-function.ts'
import { logFailure } from '../log.ts'
import { renderMail } from '../mail/mail-template.ts'
import { supportMailbox } from '../mail/platform-mailbox.ts'
import { agencySender } from './agency-sender.ts'

/** Mails a notice once. A claim keeps a second sender out, and lapses should this process end meanwhile. */
export async function sendApplicantNotice(backend: Backend, noticeId: string): Promise<void> {
  const { database } = backend
  // Checks and claims in one statement, so two senders can't both get the row. A null
  // claimed_until counts as free; a claim made at 10:00 holds until 10:05.
  const [notice] = await database.query<{ agency_id: string; to: string; subject: string; body: string }>(
    `update agency_applicant_notices set claimed_until = app.now() + interval '5 minutes'
     where id = $1 and status <> 'sent' and coalesce(claimed_until < app.now(), true)
     returning agency_id, recipient_email as "to", subject, body`,
    [noticeId],
  )
  // Either the notice is sent or gone, which ends quietly, or another sender holds it.
  if (!notice) {
    const unsent = await database.query(
      `select from agency_applicant_notices where id = $1 and status <> 'sent'`,
      [noticeId],
    )
    if (unsent.length) throw new HttpError('being_sent', 'This message is being sent right now.', 409)
    return
  }
  try {
    const { letterhead } = await agencySender(backend, notice.agency_id)
    const { to, subject, body } = notice
    const replyTo = await supportMailbox(backend)
    // The letterhead comes after replyTo, so an agency's own reply address wins over the support
    // mailbox.
    await backend.sendMail(renderMail({ replyTo, ...letterhead, to, subject, text: body.split(/\n\s*\n/) }))
  } catch (failure) {
    logFailure('applicant notice could not be mailed', failure)
    const message = 'The mail server did not accept the message.'
    await database.query(
      `update agency_applicant_notices set status = 'failed', error = $2, claimed_until = null where id = $1`,
      [noticeId, message],
    )
    throw new HttpError('not_mailed', message, 502)
  }
  // Kept outside the try: the mail has gone by now, and marking the row failed would let it be
  // sent twice.
  await throughOutage(() =>
    database.query(
      `update agency_applicant_notices set status = 'sent', sent_at = app.now(), error = null where id = $1`,
      [noticeId],
    ),
  )
}
