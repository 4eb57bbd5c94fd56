/*
 * Keeps a store's notification switches and builds the bell's feed for one person. The feed reads
 * the switches first, because muted events must be left out of the log query. Then it loads the
 * log rows, the moment this person last looked and the currency side by side, and last the orders
 * and products that the rows point at. Being read isn't stored for each event: markBellSeen moves
 * one stamp per store and user, and getBellFeed compares the rows with it. The exported functions
 * set the store context before their first query.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { getStoreCurrencyDescriptor } from '@/foundation/money/store-currencies'
import { serverNow } from '@/foundation/runtime/server-clock'
import {
  BELL_EVENT_KEYS,
  type BellOrder,
  bellEventHref,
  bellEventMessage,
  bellEventTitle,
  isOrderEvent,
  isProductEvent,
} from '@/services/notifications/bell-events'

/**
 * Without updated_at, which the read doesn't select and the write stamps itself.
 */
export type MerchantNotificationPref = Omit<Row<'merchant_notification_prefs'>, 'updated_at'>

/** How a store is notified of each event; one without a row comes in the bell, by mail and by push. */
export async function getMerchantNotificationPrefs(storeId: string): Promise<MerchantNotificationPref[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('merchant_notification_prefs')
      .select('store_id, event_key, email_enabled, push_enabled, sms_enabled, in_app_enabled')
      .eq('store_id', storeId)
      .order('event_key')
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching merchant notification prefs:',
  )
}

/**
 * Each value is the prefix of a column: "in_app" switches in_app_enabled. A new channel therefore
 * needs a column named in the same way.
 */
export type NotificationChannel = 'email' | 'push' | 'sms' | 'in_app'

/** Writes the one channel alone: the others keep what they are, or take their defaults in a new row. */
export async function setMerchantNotificationPref(
  storeId: string,
  eventKey: string,
  channel: NotificationChannel,
  enabled: boolean,
): Promise<void> {
  await setStoreContext(storeId)
  const flag: Partial<MerchantNotificationPref> = {}
  flag[`${channel}_enabled`] = enabled
  // The pair of store and event decides between a new row and a change, so switching twice leaves
  // one row.
  unwrap(
    await backendClient
      .from('merchant_notification_prefs')
      .upsert(
        { ...flag, store_id: storeId, event_key: eventKey, updated_at: new Date(serverNow()).toISOString() },
        { onConflict: 'store_id,event_key' },
      ),
    'Error saving merchant notification pref:',
  )
}

export interface BellNotification {
  id: string
  triggerKey: string
  title: string
  message: string
  createdAt: string
  /**
   * True for an event made at or before the moment when this person last opened the bell.
   */
  read: boolean
  recordId: string | null
  /** The page that handles it. */
  href: string | null
}

export interface BellFeed {
  notifications: BellNotification[]
  /**
   * Counts within `notifications` alone, so it can't exceed the limit of the feed: with 35 unread
   * events and a limit of 20 it is 20.
   */
  unreadCount: number
}

/**
 * Relies on the caller to have set the store context. An id outside production is missing from the
 * map.
 */
async function readOrders(ids: string[]): Promise<Map<string, BellOrder>> {
  if (ids.length === 0) return new Map()
  const { data } = await backendClient
    .from('online_orders')
    .select(
      'id, order_number, total_amount, payment_status, paid_at, order_status, store:stores(fulfillment_mode)',
    )
    .eq('environment', 'production')
    .in('id', ids)
  // Data is null after a failed read, and a Map made from undefined is empty: the feed still
  // comes, and its messages are made without the order.
  return new Map(data?.map((order) => [order.id, order]))
}

async function readProductNames(ids: string[]): Promise<Map<string, string>> {
  if (ids.length === 0) return new Map()
  const { data } = await backendClient.from('products').select('id, name').in('id', ids)
  return new Map(data?.map(({ id, name }) => [id, name]))
}

/** The newest of these events in a store, without those that it does not want in the bell. */
export async function getBellFeed(
  storeId: string,
  userId: string,
  limit = 20,
  eventKeys = BELL_EVENT_KEYS,
): Promise<BellFeed> {
  await setStoreContext(storeId)
  const prefs = await backendClient
    .from('merchant_notification_prefs')
    .select('event_key, in_app_enabled')
    .eq('store_id', storeId)
  // Only an explicit false mutes an event. One without a row, or with null, stays in the bell, and
  // so does everything when the switches can't be read.
  const muted = new Set(
    prefs.data?.flatMap((pref) => (pref.in_app_enabled === false ? pref.event_key : [])) ?? [],
  )
  // The events whose switch has another key.
  if (muted.has('order_status')) muted.add('order_status_changed')
  if (muted.has('order_received')) muted.add('wholesale_order_received')
  if (muted.has('integration_disconnected')) muted.add('provider_refused')
  if (muted.has('return_requested')) muted.add('store_credit_declined')
  const [logs, presence, currency] = await Promise.all([
    backendClient
      .from('transactional_notification_logs')
      .select('id, trigger_key, status, record_id, created_at')
      .eq('store_id', storeId)
      // Muted events would push the others out of the newest.
      .in(
        'trigger_key',
        eventKeys.filter((key) => !muted.has(key)),
      )
      .order('created_at', { ascending: false })
      .limit(limit),
    backendClient
      .from('merchant_presence')
      .select('bell_seen_at')
      .eq('store_id', storeId)
      .eq('user_id', userId)
      .eq('environment', 'production')
      .maybeSingle(),
    getStoreCurrencyDescriptor(storeId),
  ])
  // Throws on a failure: an empty bell must mean that nothing happened.
  const rows = unwrap(logs)
  // The ids of the records that one kind of event is about, each once: three events of one order
  // ask for it a single time. Events of another kind and rows without a record turn into an empty
  // list, which flatMap drops.
  const recordsOf = (isAbout: typeof isOrderEvent) => [
    ...new Set(rows.flatMap((row) => (isAbout(row.trigger_key) && row.record_id) || [])),
  ]
  // A second round, since the ids are known only from the log rows.
  const [orders, productNames] = await Promise.all([
    readOrders(recordsOf(isOrderEvent)),
    readProductNames(recordsOf(isProductEvent)),
  ])
  // Without a stamp the parse gives NaN, which becomes 0, the start of 1970, so all the events of
  // somebody who never opened the bell are unread.
  const seenAt = Date.parse(presence.data?.bell_seen_at ?? '') || 0
  const notifications = rows.map(
    ({ id, trigger_key, record_id, created_at }): BellNotification => ({
      id,
      triggerKey: trigger_key,
      title: bellEventTitle(trigger_key),
      message: bellEventMessage(
        trigger_key,
        orders.get(record_id ?? ''),
        currency,
        productNames.get(record_id ?? ''),
        record_id,
      ),
      createdAt: created_at,
      read: Date.parse(created_at) <= seenAt,
      recordId: record_id,
      href: bellEventHref(trigger_key, record_id),
    }),
  )
  return { notifications, unreadCount: notifications.filter(({ read }) => !read).length }
}

/** Every event until now counts as read for this person, in every browser. */
export async function markBellSeen(storeId: string, userId: string): Promise<void> {
  await setStoreContext(storeId)
  // getBellFeed compares this with created_at, so a clock that runs behind would leave events
  // unread that were just seen.
  const now = new Date(serverNow()).toISOString()
  // Creates the row at somebody's first look and moves its stamps later on.
  await backendClient.from('merchant_presence').upsert(
    {
      store_id: storeId,
      user_id: userId,
      bell_seen_at: now,
      last_seen_at: now,
      environment: 'production',
    },
    { onConflict: 'store_id,user_id' },
  )
}
