/*
 * Runs the bell feed and the notification preferences against a test backend with a database. The
 * tests write orders, reviews, returns and stock with the service key and never add an event
 * themselves, so they also check that those writes lead to the right events. What the merchant
 * does goes through the functions of the notifications module. Each test opens its own shop and
 * account, which keeps their events apart while they share one backend.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop } from '../../../backend/testing/shops.ts'

const backend = await openTestApp()
afterAll(() => backend.close())
/**
 * Imported dynamically because static imports are evaluated first, which would load these modules
 * before the test app is open.
 */
const { backendClient } = await import('@/foundation/backend/backend-client')
const { getBellFeed, getMerchantNotificationPrefs, markBellSeen, setMerchantNotificationPref } = await import(
  './notifications'
)

const service = backend.client(backend.keys.service)

async function signUp(email: string) {
  const { data } = await backendClient.auth.signUp({ email, password: 'Difference1' })
  if (!data.user) throw new Error('no account')
  return data.user.id
}

test('the bell tells of what happened in its store until it was looked at, without what was muted', async () => {
  const shop = await openShop(backend, 'Harbour')
  const me = await signUp('grace@shop.test')
  const { id: store_id } = shop
  await service
    .from('user_stores')
    .insert({ user_id: me, store_id, role: 'manager', permissions: ['view_ecommerce', 'manage_settings'] })
    .throwOnError()
  await service
    .from('store_currencies')
    .insert({ store_id, currency_code: 'KES', is_default: true })
    .throwOnError()
  // Created first and paid in a second step, since the test expects an event for each: "New order"
  // and "Payment received".
  const order = { store_id, order_number: 'H-1', total_amount: 80 }
  await service.from('online_orders').insert(order).throwOnError()
  await service
    .from('online_orders')
    .update({ payment_status: 'paid' })
    .eq('store_id', store_id)
    .throwOnError()
  // One star is expected as "Low-star review" and five as "New review", so each review gives a
  // single event.
  await service
    .from('product_reviews')
    .insert([1, 5].map((rating) => ({ store_id, rating })))
    .throwOnError()
  await service.from('returns').insert({ store_id, channel: 'online' }).throwOnError()
  // Staff at the till know of their own returns.
  await service.from('returns').insert({ store_id, channel: 'pos' }).throwOnError()

  // Sorted because this test is about which events are shown, not their order.
  const titles = async () => {
    const { notifications, unreadCount } = await getBellFeed(store_id, me)
    return [notifications.map(({ title }) => title).sort(), unreadCount]
  }
  const { notifications } = await getBellFeed(store_id, me)
  // The optional `\s` accepts the amount with or without a space after the symbol, a non-breaking
  // one included.
  expect(notifications.find(({ triggerKey }) => triggerKey === 'payment_received')?.message).toMatch(
    /^KSh\s?80\.00 received for H-1/,
  )
  // Alphabetical, to match the sorted titles, and with "Return requested" once although two
  // returns were made.
  const all = ['Low-star review', 'New order', 'New review', 'Payment received', 'Return requested']
  expect(await titles()).toEqual([all, 5])

  // The device's clock is slow.
  const clock = vi.spyOn(Date.prototype, 'toISOString').mockReturnValueOnce('2020-01-01T00:00:00.000Z')
  // The first timestamp formatted during this call lies years before the events. They must count
  // as seen all the same, so the count below has to drop from 5 to 0.
  await markBellSeen(store_id, me)
  clock.mockRestore()
  await setMerchantNotificationPref(store_id, 'low_review', 'in_app', false)
  // Muting removes "Low-star review", the first title, even though its event was recorded before
  // the preference changed.
  expect(await titles()).toEqual([all.slice(1), 0])
})

test('stock that runs low or out is told once for each product, by its name', async () => {
  const me = await signUp('stock@shop.test')
  const { id: store_id } = await openShop(backend, 'Stock')
  await service.from('user_stores').insert({ user_id: me, store_id, role: 'manager' }).throwOnError()
  const product = await service.from('products').insert({ store_id, name: 'Lamp' }).select('id').single()
  const product_id = product.data?.id ?? ''
  // Two variants of one product, to show that the events are counted by product and not by
  // variant.
  const variants = await service
    .from('product_variants')
    .insert(['a', 'b'].map((sku) => ({ store_id, product_id, sku, price: 5, cost_price: 3 })))
    .select('id')
    .throwOnError()
  const ids = variants.data?.map(({ id }) => id) ?? []
  await service
    .from('inventory_tracking')
    .upsert(ids.map((variant_id) => ({ store_id, variant_id, stock: 9, threshold: 3 })))
    .throwOnError()
  // With a threshold of 3, stock 8 is still fine, 3 and 2 are both low, and 0 is out. Both
  // variants go through every step, yet the log may hold just one `low_stock` and one
  // `out_of_stock`.
  for (const stock of [8, 3, 2, 0]) {
    await service.from('inventory_tracking').update({ stock }).in('variant_id', ids).throwOnError()
  }
  const { data } = await service
    .from('transactional_notification_logs')
    .select('trigger_key, record_id')
    .eq('store_id', store_id)
    .order('created_at')
  expect(data).toEqual([
    { trigger_key: 'low_stock', record_id: product_id },
    { trigger_key: 'out_of_stock', record_id: product_id },
  ])
  // The feed lists the newest event first, the reverse of the log query above.
  const { notifications } = await getBellFeed(store_id, me)
  expect(notifications.map(({ message }) => message)).toEqual([
    'Lamp has sold out.',
    'Lamp is running low on stock.',
  ])
  await service
    .from('user_stores')
    .update({ permissions: ['manage_settings'] })
    .eq('user_id', me)
  await setMerchantNotificationPref(store_id, 'out_of_stock', 'in_app', false)
  // With a limit of 1 and the newest event muted, the older one must still appear. Muted events
  // therefore have to be left out before the limit is applied, not after.
  expect((await getBellFeed(store_id, me, 1)).notifications).toMatchObject([
    { message: 'Lamp is running low on stock.' },
  ])
})

test('saving one channel leaves the others as they are, also when nothing can be read', async () => {
  const me = await signUp('ada@shop.test')
  const { id: storeId } = await openShop(backend, 'Prefs')
  await service
    .from('user_stores')
    .insert({ user_id: me, store_id: storeId, role: 'manager', permissions: ['manage_settings'] })
    .throwOnError()
  await setMerchantNotificationPref(storeId, 'low_stock', 'sms', true)
  // Kept from before the stub, which passes everything but reads on to it. Reads fail like a
  // broken network, so a save that first fetched the current row could not know that `sms` is on.
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (input: RequestInfo | URL, init?: RequestInit) =>
    (init?.method ?? 'GET') === 'GET' ? Response.error() : fetch(input, init),
  )
  await setMerchantNotificationPref(storeId, 'low_stock', 'email', false)
  // Has to come before the check, which reads the preferences itself.
  vi.unstubAllGlobals()
  // `sms_enabled` survives the second save, and the two channels that were never set come out as
  // on.
  expect(await getMerchantNotificationPrefs(storeId)).toEqual([
    {
      store_id: storeId,
      event_key: 'low_stock',
      email_enabled: false,
      push_enabled: true,
      sms_enabled: true,
      in_app_enabled: true,
    },
  ])
})

test('the bell does without its preferences and seen time, but not without its events', async () => {
  const { id: store_id } = await openShop(backend, 'Quay')
  const me = await signUp('quinn@shop.test')
  await service.from('user_stores').insert({ user_id: me, store_id, role: 'manager' }).throwOnError()
  await service.from('product_reviews').insert({ store_id, rating: 5 }).throwOnError()
  // Renames the table away for a single call and back in `finally`, so that it returns even when
  // the feed fails, as the last case expects.
  async function feedWithout(table: string) {
    await backend.database.script(`alter table ${table} rename to missing`)
    return getBellFeed(store_id, me).finally(() =>
      backend.database.script(`alter table missing rename to ${table}`),
    )
  }
  // The single unread event is the review. Without a seen time it counts as unread, and without
  // preferences it is not muted.
  expect((await feedWithout('merchant_presence')).unreadCount).toBe(1)
  expect((await feedWithout('merchant_notification_prefs')).unreadCount).toBe(1)
  // A missing log has to surface as an error, as an empty bell would look as if nothing had
  // happened.
  await expect(feedWithout('transactional_notification_logs')).rejects.toThrow()
})
