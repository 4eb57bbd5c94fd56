/*
 * Sends alerts out, by mail to the store's contact address and by push to one subscription, and
 * raises the daily summary. Both sending jobs take their words from `describeAlert` when they run,
 * so these reflect the records as they are by then, and both end without sending if it returns
 * null. Only the mail job passes on figures and order facts. The summary is raised as a row in the
 * notification log, with the date as its record, and the mail job later reads that date back to
 * fetch the figures.
 */
import { z } from 'zod'
import { senderToMerchant } from '../agencies/agency-sender.ts'
import type { Queries } from '../database/database.ts'
import { defineJob } from '../jobs/job.ts'
import { defineStoreSchedule } from '../jobs/schedule.ts'
import { queueMail } from '../mail/mail.jobs.ts'
import { renderMail } from '../mail/mail-template.ts'
import { pageInStore } from '../mail/page-in-store.ts'
import { storeLogoForMail } from '../mail/store-logo.ts'
import { alertSchema, describeAlert } from './describe-alert.ts'
import { sendPush } from './send-push.ts'

/** For the mail only: pushes also reach staff who may not see the takings. */
async function summaryLines(database: Queries, storeId: string, date: string): Promise<string[]> {
  // The date travels as text and is cast in the query. The amounts are formatted by the database,
  // which is given the store for it.
  const [day] = await database.query<{ till: string; online: string }>(
    `select format('%s, totalling %s', sales, app.money_text($1, sales_total)) as till,
       format('%s, totalling %s', orders, app.money_text($1, orders_total)) as online
     from app.day_summary($1, $2::text::date)`,
    [storeId, date],
  )
  return day ? [`Sales at the till yesterday: ${day.till}\nPaid online orders: ${day.online}`] : []
}

export const alertMailJob = defineJob({
  name: 'notifications.mail',
  payload: alertSchema,
  async run(alert, { backend, storeId, jobId }) {
    const { database } = backend
    // No row means that there is no address to write to, and the job then ends without an error.
    const [store] = await database.query<{ id: string; store_name: string; email: string }>(
      // A store need not show shoppers an address: its owner hears of its orders all the same.
      'select $1::uuid as id, store_name, email from app.merchant_contact($1) where email is not null',
      [storeId],
    )
    const words = store && (await describeAlert(database, store.id, alert))
    if (!store || !words) return
    // For a summary the first record id is a date such as 2024-03-01. Without a date or a result
    // the list stays empty, and the mail falls back to the event's own sentence.
    const figures =
      alert.event === 'daily_summary' && alert.recordIds[0]
        ? await summaryLines(database, store.id, alert.recordIds[0])
        : []
    const { origin, letterhead } = await senderToMerchant(backend, store.id)
    const mail = renderMail({
      ...letterhead,
      to: store.email,
      from: store.store_name,
      logo: await storeLogoForMail(database, store.id),
      subject: words.mail.subject,
      text: figures.length ? figures : words.mail.text,
      button: { label: words.mail.button, url: `${origin}${pageInStore(store.id, words.path)}` },
      note: 'Choose which alerts you get under Settings, in Notifications.',
    })
    // The key is made from the job's id alone, so another run of the same job queues under the
    // same key.
    await queueMail(database, mail, { storeId: store.id, key: `alert-${jobId}` })
  },
})

export const alertPushJob = defineJob({
  name: 'notifications.push',
  payload: alertSchema.extend({ subscriptionId: z.string() }),
  // Taking `subscriptionId` out leaves exactly the fields of an alert for `describeAlert`.
  async run({ subscriptionId, ...alert }, { backend, storeId, jobId }) {
    const words = storeId && (await describeAlert(backend.database, storeId, alert))
    if (!words) return
    const { title, body, path } = words
    // Asks whether the subscription's owner also works in another store. If the subscription no
    // longer exists there is no row, and the plain path is used.
    const [person] = await backend.database.query<{ hasOthers: boolean }>(
      `select exists (select from app.workplaces(b.user_id) w where w.store_id <> $2) as "hasOthers"
       from app.push_subscriptions b where b.id = $1`,
      [subscriptionId, storeId],
    )
    // With one store, the plain path lets a window that already shows the page come to the front.
    const clickAction = person?.hasOthers ? pageInStore(storeId, path) : path
    // Passes on title, body and path only. `words` also holds the mail's text and subject, with
    // the order's total, which must not go into a push.
    await sendPush(backend, subscriptionId, { title, body, tag: `alert-${jobId}`, clickAction })
  },
})

export const unrepliedJob = defineJob({
  name: 'notifications.unreplied',
  payload: z.object({ messageId: z.string() }),
  run: ({ messageId }, { backend }) =>
    backend.database.query('select app.notify_if_unreplied($1)', [messageId]),
})

/** The record of a summary is its date. A day without a sale raises nothing, and neither does a second run. */
export const dailySummary = defineStoreSchedule({
  name: 'notifications.daily-summary',
  at: '07:00',
  // Yesterday is reckoned in the store's own time zone: at 23:30 UTC on 1 March it is already 2
  // March in a store two hours ahead, so the summary is for 1 March. The `not exists` looks for
  // that same date as text, so the format written and the format compared have to stay alike.
  run: (storeId, { backend }) =>
    backend.database.query(
      `insert into transactional_notification_logs (store_id, trigger_key, record_id)
       select $1::uuid, 'daily_summary', yesterday::text
       from (select (app.now() at time zone app.store_time_zone($1))::date - 1 as yesterday) dates,
         app.day_summary($1, yesterday)
       where sales + orders > 0 and not exists (select from transactional_notification_logs
         where store_id = $1 and trigger_key = 'daily_summary' and record_id = yesterday::text)`,
      [storeId],
    ),
})
