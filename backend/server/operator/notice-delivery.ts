import { BROADCAST_KINDS } from '../../../src/services/notices/broadcast-kinds.ts'
import { agencyOrPlatformSender } from '../agencies/agency-sender.ts'
import type { Backend } from '../backend.ts'
import { throughOutage } from '../database/through-outage.ts'
import { logFailure } from '../log.ts'
import { renderMail } from '../mail/mail-template.ts'
import { isRejectedRecipient } from '../mail/rejected-recipient.ts'
import { renderNoticeBody } from './notice-markup.ts'

const BATCH = 25
/** From five minutes to an hour apart, which outlasts a day without a mail server. */
const ATTEMPTS = 30

interface Notice {
  preset: string
  type_label: string | null
  subject: string
  body: string
  sent_at: string
  agency_id: string | null
}

export interface DeliveryProgress {
  sent: number
  failed: number
  pending: number
  /** Whether a pending recipient can be tried right now. */
  isDue: boolean
}

/** Takes a lease on one recipient, so that nobody else sends to it meanwhile. */
async function claimRecipient({ database }: Backend, broadcastId: string) {
  const [recipient] = await database.query<{ id: string; email: string; attempts: number }>(
    `update app.broadcast_recipients set attempts = attempts + 1,
       retry_at = app.now() + least(attempts + 1, 12) * interval '5 minutes'
     where id = (
       select id from app.broadcast_recipients
       where broadcast_id = $1 and status = 'pending' and (retry_at is null or retry_at <= app.now())
       limit 1 for update skip locked)
     returning id, email, attempts`,
    [broadcastId],
  )
  return recipient
}

function recordProgress({ database }: Backend, broadcastId: string): Promise<DeliveryProgress> {
  return database.transaction(async (inside) => {
    // Counted under the lock, so that an older count never overwrites a newer one.
    await inside.query('select from broadcasts where id = $1 for update', [broadcastId])
    const [progress] = await inside.query<DeliveryProgress>(
      `with tally as (
         select count(*) filter (where status = 'sent')::integer as sent,
           count(*) filter (where status = 'failed')::integer as failed,
           count(*) filter (where status = 'pending')::integer as pending,
           count(*) filter (where status = 'pending' and coalesce(retry_at <= app.now(), true)) > 0 as "isDue"
         from app.broadcast_recipients where broadcast_id = $1
       ), recorded as (
         update broadcasts set sent_count = sent, failed_count = failed,
           status = case when pending > 0 then 'sending' when sent > 0 then 'sent' else 'failed' end
         from tally where id = $1 and status = 'sending'
       )
       select * from tally`,
      [broadcastId],
    )
    if (!progress) throw new Error('The recipients were not counted')
    return progress
  })
}

type Letterhead = Awaited<ReturnType<typeof agencyOrPlatformSender>>['letterhead']

/** The first agency of somebody who knows the platform only under the names of agencies: all their stores are clients. */
async function agencyOfMerchant({ database }: Backend, email: string): Promise<string | null> {
  const stores = await database.query<{ agency_id: string | null }>(
    `select s.agency_id from users u join user_stores m on m.user_id = u.id and m.is_active
       join stores s on s.id = m.store_id where u.email = lower($1) order by s.created_at, s.id`,
    [email],
  )
  return stores.every((store) => store.agency_id) ? (stores[0]?.agency_id ?? null) : null
}

/** Mails a notice to its next recipients. Several callers may do so at once. */
export async function deliverNoticeBatch(backend: Backend, broadcastId: string): Promise<DeliveryProgress> {
  const [notice] = await backend.database.query<Notice>(
    `select preset, type_label, subject, body, sent_at, agency_id
     from broadcasts where id = $1 and status = 'sending'`,
    [broadcastId],
  )
  if (!notice) return recordProgress(backend, broadcastId)
  const content = {
    eyebrow: notice.type_label ?? BROADCAST_KINDS.find(({ value }) => value === notice.preset)?.label,
    subject: notice.subject.trim(),
    ...renderNoticeBody(notice.body),
  }
  const letterheads = new Map<string | null, Letterhead>()
  async function letterheadOf(agencyId: string | null) {
    const letterhead =
      letterheads.get(agencyId) ?? (await agencyOrPlatformSender(backend, agencyId)).letterhead
    letterheads.set(agencyId, letterhead)
    return letterhead
  }
  for (let count = 0; count < BATCH; count++) {
    const recipient = await claimRecipient(backend, broadcastId)
    if (!recipient) break
    let status = 'sent'
    try {
      const agencyId = notice.agency_id ?? (await agencyOfMerchant(backend, recipient.email))
      const letterhead = await letterheadOf(agencyId)
      // After a crash between the mail and its record, the retry is the same message, not a second one.
      const identity = { id: `notice${recipient.id}`, date: new Date(notice.sent_at) }
      await backend.sendMail(renderMail({ ...letterhead, ...content, to: recipient.email }), identity)
    } catch (failure) {
      logFailure('A notice was not delivered', failure)
      status = isRejectedRecipient(failure) || recipient.attempts >= ATTEMPTS ? 'failed' : 'pending'
    }
    await throughOutage(() =>
      backend.database.query(
        `update app.broadcast_recipients set status = $2 where id = $1 and status = 'pending'`,
        [recipient.id, status],
      ),
    )
    // The mail server is down: the others would wait for the same timeout.
    if (status === 'pending') break
  }
  return recordProgress(backend, broadcastId)
}
