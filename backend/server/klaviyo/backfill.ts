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

const SOURCES = {
  'customer.created': `customers where environment = 'production' and deleted_at is null`,
  'order.placed': `online_orders where environment = 'production' and order_status <> 'cancelled' and ${IS_RECENT}`,
  'pos.sale': `sales where customer_id is not null and ${IS_RECENT}`,
}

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
  const rows = await connection.backend.database.query<{ id: string }>(
    `select id from ${SOURCES[type]} and store_id = $1`,
    [connection.storeId],
  )
  let pushed = 0
  for (let from = 0; from < rows.length; from += BATCH_SIZE) {
    const ids = rows.slice(from, from + BATCH_SIZE).map(({ id }) => id)
    await sendSplitting(
      (await readRecords(connection, type, ids)).filter(isIdentified),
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
        pushed += records.length
      },
      ({ id }, error) => recordActivity(connection, type, [id], failureOf(error)),
    )
  }
  return pushed
}

/** All customers, and the orders and sales of the last 90 days. It is safe to repeat. */
export async function backfill(connection: Connection) {
  return {
    ok: true,
    customers: await push(connection, 'customer.created'),
    orders: await push(connection, 'order.placed'),
    sales: await push(connection, 'pos.sale'),
  }
}
