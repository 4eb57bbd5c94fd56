/*
 * Fills a whole marketplace, signs in as an operator and times the operator's pages. Requests are
 * grouped by page, because one page may send several of them, and timePages receives the groups
 * rather than single requests. The generated data is written straight to the database, then the
 * deployment mode is switched and statistics are gathered before the first request is timed.
 */
import { addOperator } from '../../backend/testing/operators.ts'
import { timePages } from '../figures.ts'
import { insertInBulk } from '../insert-in-bulk.ts'
import { openLargeStore } from '../open-large-store.ts'

const DAY_MS = 86_400_000

/**
 * Ids are hashes of a name and a number, so later statements can compute a store's id instead of
 * looking it up. Addition binds tighter than || here: order 1 belongs to 'store2' and order 2,000
 * to 'store1'. Every seventh order is pending, and every third has no order group. At two minutes
 * apart, the orders reach back about 278 days.
 */
const fillPlatform = insertInBulk([
  `insert into users (id, email, name) select md5('owner' || n)::uuid, 'owner' || n || '@bench.test', 'Owner ' || n
   from generate_series(1, 2000) n`,
  `insert into stores (id, store_name, store_code, owner_id, b2b_enabled, is_active, created_at)
   select md5('store' || n)::uuid, 'Store ' || n, 'S' || n, md5('owner' || n)::uuid, n % 5 = 0, n % 50 > 0,
     now() - n * interval '4 hours' from generate_series(1, 2000) n`,
  `insert into online_orders (store_id, order_number, total_amount, payment_status, marketplace_order_group_id, created_at)
   select md5('store' || 1 + n % 2000)::uuid, 'O' || n, 5 + n % 300, case when n % 7 = 0 then 'pending' else 'paid' end,
     case when n % 3 > 0 then md5('group' || n)::uuid end, now() - n * interval '2 minutes'
   from generate_series(1, 200000) n`,
  `insert into customers (store_id, name, created_at)
   select md5('store' || 1 + n % 2000)::uuid, 'Customer ' || n, now() - n * interval '8 minutes'
   from generate_series(1, 50000) n`,
  `insert into agency_b2b_conversion_requests (store_id, vendor_type)
   select md5('store' || n)::uuid, 'wholesaler' from generate_series(1, 500) n`,
  `insert into ecommerce_message_threads (store_id, last_message_at)
   select md5('store' || 1 + n % 2000)::uuid, now() - n * interval '5 minutes' from generate_series(1, 50000) n`,
])

/** The requests of the operator's dashboard and lists, with 2,000 stores, 200,000 orders and 50,000 customers. */
export async function benchOperatorMerchants(): Promise<string[]> {
  const { backend } = await openLargeStore()
  try {
    await fillPlatform({ database: backend.database, storeId: '' })
    // The statistics are gathered after the filling, so that the planner knows the real table
    // sizes.
    await backend.database.script(`update deployment_config set mode = 'marketplace'; analyze`)
    const client = backend.client((await addOperator(backend)).token)
    // Fifteen instants a day apart, from 14 days ago up to now, each at the current time of day.
    // The first also serves as the start of the paid sales period.
    const p_midnights = Array.from({ length: 15 }, (_, day) =>
      new Date(Date.now() + (day - 14) * DAY_MS).toISOString(),
    )
    const month = { p_month: new Date(Date.now() - 20 * DAY_MS).toISOString() }
    const page = { p_match: {}, p_from: 0, p_to: 24 }
    // Each key is a page or a view of one, with the requests it sends. The builders stay unsent
    // until they are awaited.
    const pages = {
      Dashboard: [
        client.rpc('operator_overview'),
        client.rpc('operator_orders_by_day', { p_midnights }),
        client.rpc('operator_paid_sales', { p_since: p_midnights[0] ?? null, p_until: 'infinity' }),
        client.rpc('operator_top_stores', { p_limit: 5, p_scope: 'marketplace' }),
        client.rpc('operator_recent_orders', { p_limit: 5 }),
      ],
      Merchants: [client.rpc('operator_list_merchants', page), client.rpc('operator_store_stats', month)],
      'A search of merchants': [client.rpc('operator_list_merchants', { ...page, p_search: '19' })],
      Orders: [
        client.rpc('operator_list_orders', page),
        client.rpc('operator_order_stats', month),
        client.rpc('operator_external_order_count', {}),
      ],
      'Wholesale orders': [
        client.rpc('operator_list_orders', { ...page, p_match: { store_type: 'wholesale' } }),
      ],
      Customers: [client.rpc('operator_list_customers', page), client.rpc('operator_customer_stats', month)],
      'Wholesale conversions': [client.rpc('brellix_b2b_conversion_queue', {})],
      Moderation: [client.rpc('list_moderation_threads', { p_limit: 26 })],
    }
    // Awaited here so that the backend stays open until the last page is timed.
    return await timePages(pages)
  } finally {
    await backend.close()
  }
}
