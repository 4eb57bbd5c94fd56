/*
 * Signs in to a store filled with online orders and times the list, its search, the figures and
 * the inbox as one set of named requests. The list requests share one builder function, so the
 * first page, the last page and the search load the same columns and count the same way.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillOrders from './large-store/online-orders.ts'

/** The requests of the order list and the inbox, with 20,000 orders and 1,000 threads. */
export async function benchOnlineOrders(): Promise<string[]> {
  const { backend, id: storeId, token } = await openLargeStore([fillOrders])
  try {
    const client = backend.client(token)
    // Each call makes a new builder, since a filter such as the search's changes the builder it is
    // added to. The range includes both ends, so a page has 15 rows: 19,985 to 19,999 are the last
    // of 20,000. Ordering by id as well keeps pages stable where creation times are equal.
    const orders = (from: number) =>
      client
        .from('online_orders')
        .select('*, online_order_items(*, product_variants(image, price), products(image))', {
          count: 'exact',
        })
        .eq('store_id', storeId)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, from + 14)
    return await timeEach({
      'Order figures': client.rpc('get_online_order_stats', { p_store_id: storeId }),
      'First page of orders': orders(0),
      'Last page of orders': orders(19_985),
      'Order search': orders(0).or(
        'order_number.typed.*r 499*,customer_name.typed.*r 499*,customer_email.typed.*r 499*',
      ),
      'Inbox figures': client.rpc('get_messaging_stats', { p_owner_id: storeId, p_side: 'store' }),
      'Inbox with its messages': client
        .from('ecommerce_message_threads')
        .select('*, ecommerce_messages(id, message_content, sender_type, created_at)')
        .eq('store_id', storeId),
    })
  } finally {
    await backend.close()
  }
}
