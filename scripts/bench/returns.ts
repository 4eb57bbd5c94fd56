/*
 * Times the lists, searches and figures of the returns pages. benchReturns names each request and
 * leaves the timing to timeEach. The two list views share one query builder, and the three calls
 * that look for sales differ just in what is searched.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillReturns from './large-store/returns.ts'
import fillSales from './large-store/sales.ts'

/** The requests of the returns pages, with 100,000 sales and 5,000 returns. */
export async function benchReturns(): Promise<string[]> {
  const {
    backend,
    id: storeId,
    token,
  } = await openLargeStore([fillCustomers, fillInventory, fillSales, fillReturns])
  try {
    const client = backend.client(token)
    const store = { p_store_id: storeId }
    // Both ends of range count, so 0 to 9 is ten rows. The exact count makes the database go
    // through all matches and not just those ten. filter sends its operator as written, so 'typed'
    // has to be one that the backend knows.
    const page = (view: 'returns_list' | 'store_credits_list', search: string) =>
      client
        .from(view)
        .select('*', { count: 'exact' })
        .eq('store_id', storeId)
        .filter('search_text', 'typed', `%${search}%`)
        .order('created_at', { ascending: false })
        .range(0, 9)
    const requests = {
      'The figures': client.rpc('get_return_stats', store),
      'A search of returns': page('returns_list', 'ret-0'),
      'A search of credits': page('store_credits_list', 'ret-0'),
      'The newest sales': client.rpc('find_sales_to_return', { ...store, p_search: '' }),
      'Sales by customer': client.rpc('find_sales_to_return', { ...store, p_search: 'customer 7' }),
      'Sales by id or total': client.rpc('find_sales_to_return', { ...store, p_search: '125' }),
    }
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
