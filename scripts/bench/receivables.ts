/*
 * Opens a store with customers and their open invoices, then times the summary, the first page, a
 * filtered page and a search. Customers are filled as well because the invoices pick theirs from
 * them.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import addCustomers from './large-store/customers.ts'
import addReceivables from './large-store/receivables.ts'

/** The requests of the collections page, over the large store's receivables. */
export async function benchReceivables(): Promise<string[]> {
  const { backend, id: storeId, token } = await openLargeStore([addCustomers, addReceivables])
  try {
    const client = backend.client(token)
    // Adding a filter changes a builder, so each request gets a new one; sharing it would carry
    // the overdue filter into the search. The range includes both ends and so gives ten rows.
    const page = () =>
      client
        .from('collection_list')
        .select('*', { count: 'exact' })
        .eq('store_id', storeId)
        .order('due_date')
        .order('id')
        .range(0, 9)
    const requests = {
      'The figures': client.rpc('collection_summary', { p_store_id: storeId }),
      'The first page': page(),
      'The overdue ones': page().eq('status', 'overdue'),
      'A search': page().or(
        'customer_name.typed.%4711%,description.typed.%4711%,reference_number.typed.%4711%',
      ),
    }
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
