import type { EventsBulkCreateJob, ProfileImportJobCreateQuery } from 'klaviyo-api'
import type { Connection } from '../oauth/connection.ts'
import { failureOf, recordActivity } from './activity.ts'
import { postKlaviyo, sendSplitting } from './client.ts'
import {
  type EventType,
  eventOf,
  isIdentified,
  type KlaviyoRecord,
  profileOf,
  readRecords,
} from './records.ts'

const BATCH_SIZE = 500
const IS_RECENT = `created_at > app.now() - interval '90 days'`

/** Whoever only closed the storefront's payment window has ordered nothing. */
const ORDERS = `online_orders o where environment = 'production' and ${IS_RECENT}
  and not exists (select from app.checkout_orders where order_id = o.id and not is_announced)`

/** Where each type's records are, after the time at which it happened. */
const SOURCES = {
  'customer.created': `created_at as at from customers where environment = 'production' and deleted_at is null`,
  'order.placed': `created_at as at from ${ORDERS}`,
  'order.paid': `paid_at as at from ${ORDERS} and paid_at is not null`,
  'order.fulfilled': `delivered_at as at from ${ORDERS} and order_status = 'delivered'`,
  'order.cancelled': `updated_at as at from ${ORDERS} and order_status = 'cancelled'`,
  'order.refunded': `created_at as at from refunds where environment = 'production' and online_order_id is not null and ${IS_RECENT}`,
  'pos.sale': `created_at as at from sales where customer_id is not null and ${IS_RECENT}`,
}

/** What has become of the orders since. Klaviyo knows those that it has, and another account has none. */
const FOLLOW_UPS = ['order.paid', 'order.fulfilled', 'order.cancelled', 'order.refunded'] as const

const importProfiles = (connection: Connection, records: KlaviyoRecord[]) =>
  postKlaviyo<ProfileImportJobCreateQuery>(connection, 'profile-bulk-import-jobs', {
    data: {
      type: 'profile-bulk-import-job',
      attributes: { profiles: { data: records.map((record) => profileOf(record, record.properties)) } },
    },
  })

/** Marked as backfill, so that no flow mails a customer about an old order. */
const importEvents = (connection: Connection, type: EventType, records: KlaviyoRecord[]) =>
  postKlaviyo<EventsBulkCreateJob>(connection, 'event-bulk-create-jobs', {
    data: {
      type: 'event-bulk-create-job',
      attributes: {
        'events-bulk-create': {
          data: records.map((record) => ({
            type: 'event-bulk-create',
            attributes: {
              backfill: true,
              profile: { data: profileOf(record) },
              events: { data: [{ type: 'event', attributes: eventOf(type, record) }] },
            },
          })),
        },
      },
    },
  })

/** Returns how many records Klaviyo accepted. */
async function push(connection: Connection, type: keyof typeof SOURCES): Promise<number> {
  const rows = await connection.backend.database.query<{ id: string; at: string | null }>(
    `select id, to_json(at) as at from (select id, store_id, ${SOURCES[type]}) r where store_id = $1`,
    [connection.storeId],
  )
  const times = new Map(rows.map(({ id, at }) => [id, at]))
  let pushedCount = 0
  for (let from = 0; from < rows.length; from += BATCH_SIZE) {
    const ids = rows.slice(from, from + BATCH_SIZE).map(({ id }) => id)
    await sendSplitting(
      (await readRecords(connection, type, ids))
        .filter(isIdentified)
        .map((record) => ({ ...record, time: times.get(record.id) ?? record.time })),
      async (records) => {
        const httpStatus = await (type === 'customer.created'
          ? importProfiles(connection, records)
          : importEvents(connection, type, records))
        await recordActivity(
          connection,
          type,
          records.map(({ id }) => id),
          { status: 'sent', httpStatus },
        )
        pushedCount += records.length
      },
      ({ id }, error) => recordActivity(connection, type, [id], failureOf(error)),
    )
  }
  return pushedCount
}

/**
 * All customers, and the orders and sales of the last 90 days. It is safe to repeat, and so repairs what a lost
 * connection has kept from Klaviyo.
 */
export async function backfill(connection: Connection) {
  const outcome = {
    ok: true,
    customers: await push(connection, 'customer.created'),
    orders: await push(connection, 'order.placed'),
    sales: await push(connection, 'pos.sale'),
  }
  for (const type of FOLLOW_UPS) await push(connection, type)
  return outcome
}
