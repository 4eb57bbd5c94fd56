/*
 * Brings the newsletter consent held at Klaviyo in line with the store's own subscribers, one
 * batch at a time. A query picks those who are due, with a phone number and country from customers
 * of the same email. Those who left go through `transfer` first, then, if the store has set a
 * list, those who signed up. `transfer` posts each batch, then stores the outcome and records the
 * activity, so a row is marked only after its request went through.
 */
import type { SubscriptionCreateJobCreateQuery, SubscriptionDeleteJobCreateQuery } from 'klaviyo-api'
import type { CountryCode } from 'libphonenumber-js'
import { HttpError } from '../edge-function.ts'
import { readConnectorSettings } from '../integrations/connector-settings.ts'
import type { Connection } from '../oauth/connection.ts'
import { hasProviderStatus } from '../providers/provider-error.ts'
import { failureOf, recordActivity } from './activity.ts'
import { postKlaviyo, sendSplitting } from './client.ts'
import { hasOrderedOnline, phoneNumberOf, STORE_COUNTRY } from './records.ts'

interface Subscriber {
  id: string
  email: string
  phone: string | null
  /**
   * Null if any customer with this email has ordered online. A phone number then counts only if it
   * is written with its country code.
   */
  country: CountryCode | null
  is_subscribed: boolean
}

/** The most that Klaviyo unsubscribes in one request. */
const BATCH_SIZE = 100

/** Whoever signs up by email consents to email; whoever leaves is sent text messages no more either. */
function profilesOf<Consent extends string>(subscribers: Subscriber[], consent: Consent, withSms = false) {
  const channel = { marketing: { consent } }
  const data = subscribers.map(({ email, phone, country }) => {
    // A missing or invalid number gives undefined, which leaves out the text message channel too,
    // so the email consent still goes through.
    const phone_number = withSms ? phoneNumberOf(phone, country) : undefined
    const subscriptions = { email: channel, sms: phone_number ? channel : undefined }
    return { type: 'profile' as const, attributes: { email, phone_number, subscriptions } }
  })
  return { profiles: { data } }
}

async function transfer(
  connection: Connection,
  status: 'subscribed' | 'unsubscribed',
  subscribers: Subscriber[],
  post: (batch: Subscriber[], withSms: boolean) => Promise<number>,
): Promise<void> {
  const type = `newsletter.${status}`
  // Holds the ids not yet recorded as sent. If 50 of 100 went through before an `HttpError` ends
  // the run, the activity of that failure names the other 50.
  const open = new Set(subscribers.map(({ id }) => id))
  const send = async (batch: Subscriber[]) => {
    // An account that doesn't send text messages to a number's country refuses to end them.
    const httpStatus = await post(batch, true).catch((error: unknown) => {
      // Ending the email consent matters more than the text messages, so the batch goes once more
      // without numbers. New subscriptions send none to begin with, and a second try would repeat
      // the same body.
      if (hasProviderStatus(error, 400) && status === 'unsubscribed') return post(batch, false)
      throw error
    })
    const ids = batch.map(({ id }) => id)
    // Signing up stores the time and leaving clears it. After a failed post this isn't reached,
    // and the rows keep what they had.
    await connection.backend.database.query(
      `update newsletter_subscribers set klaviyo_synced_at = case when $1 = 'subscribed' then now() end
       where id = any ($2::text::uuid[])`,
      [status, `{${ids.join()}}`],
    )
    await recordActivity(connection, type, ids, { status: 'sent', httpStatus })
    for (const id of ids) open.delete(id)
  }
  try {
    await sendSplitting(subscribers, send, ({ id }, error) =>
      recordActivity(connection, type, [id], failureOf(error)),
    )
  } catch (error) {
    // Other errors are passed on without an activity. Either way the error is thrown again, so a
    // failure while unsubscribing keeps the subscribing from starting.
    if (error instanceof HttpError) await recordActivity(connection, type, [...open], failureOf(error))
    throw error
  }
}

/** Subscribes a batch of new subscribers and unsubscribes those who left. Returns whether more may be due. */
export async function syncSubscribers(connection: Connection): Promise<boolean> {
  const { backend, storeId } = connection
  const listId = (await readConnectorSettings(backend.database, storeId))?.klaviyo_default_list_id
  // The left join keeps subscribers who are no customers. Several customers with one email are
  // grouped into a single row, so that nobody is sent twice in a batch.
  const due = await backend.database.query<Subscriber>(
    `with due as (select * from app.klaviyo_due_subscribers where store_id = $1 limit ${BATCH_SIZE})
     select due.id, due.email, due.is_subscribed, min(c.phone) as phone,
       case when not bool_or(${hasOrderedOnline('c.id')}) then ${STORE_COUNTRY} end as country from due
     left join customers c on c.store_id = $1 and lower(c.email) = lower(due.email) and c.deleted_at is null
     group by 1, 2, 3`,
    [storeId],
  )
  await transfer(
    connection,
    'unsubscribed',
    due.filter((one) => !one.is_subscribed),
    (batch, withSms) =>
      postKlaviyo<SubscriptionDeleteJobCreateQuery>(connection, 'profile-subscription-bulk-delete-jobs', {
        data: {
          type: 'profile-subscription-bulk-delete-job',
          attributes: profilesOf(batch, 'UNSUBSCRIBED', withSms),
        },
      }),
  )
  if (listId) {
    await transfer(
      connection,
      'subscribed',
      due.filter((one) => one.is_subscribed),
      (batch) =>
        postKlaviyo<SubscriptionCreateJobCreateQuery>(connection, 'profile-subscription-bulk-create-jobs', {
          data: {
            type: 'profile-subscription-bulk-create-job',
            attributes: profilesOf(batch, 'SUBSCRIBED'),
            relationships: { list: { data: { type: 'list', id: listId } } },
          },
        }),
    )
  }
  // A full batch of 100 may have left others behind the limit; 99 or fewer were all there was.
  return due.length === BATCH_SIZE
}
