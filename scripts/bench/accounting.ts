/*
 * Measures how long the accounting page's reads take in a store with a large journal. It opens the
 * store with customers, stock, sales and journal entries, builds the requests with the client of
 * the store's token, and hands them to timeEach under the names that the report shows. The backend
 * is closed whether or not a request fails.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillJournal from './large-store/accounting.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillSales from './large-store/sales.ts'

/** Times what the accounting page requests of a year with 500,000 journal lines. */
export async function benchAccounting(): Promise<string[]> {
  const {
    backend,
    id: storeId,
    token,
  } = await openLargeStore([fillCustomers, fillInventory, fillSales, fillJournal])
  try {
    const client = backend.client(token)
    const ledger = (p_limit: number, p_offset: number) =>
      client.rpc('get_general_ledger', { p_store_id: storeId, p_limit, p_offset })
    // The range counts both ends, so this is a page of 50, and the exact count covers all of the
    // store's entries besides. The id comes last in the order so that entries with the same date
    // and creation time keep fixed places.
    const journal = () =>
      client
        .from('journal_entries')
        .select('*, journal_entry_lines(*, chart_of_accounts(account_code, account_name))', {
          count: 'exact',
        })
        .eq('store_id', storeId)
        .order('entry_date', { ascending: false })
        .order('created_at', { ascending: false })
        .order('id', { ascending: false })
        .range(0, 49)
    // The ledger's offsets are rows, not pages: page 9,000 at 50 rows a page starts after 8,999 ×
    // 50 = 449,950. The search is for a text that should match nothing, so it cannot stop early at
    // a full page. The queue's count asks for no rows, only their number.
    const requests = {
      'A statement': client.rpc('get_ledger_sums', {
        p_store_id: storeId,
        p_start_date: null,
        p_end_date: null,
      }),
      'The cash flow statement': client.rpc('get_cash_flow', {
        p_store_id: storeId,
        p_start_date: '1000-01-01',
        p_end_date: '9999-12-31',
      }),
      'The trial balance': client.from('trial_balance').select('*').eq('store_id', storeId),
      "The ledger's first page": ledger(50, 0),
      "The ledger's page 9,000": ledger(50, 449_950),
      "A batch of the ledger's export": ledger(2000, 50_000),
      "The journal's first page": journal(),
      'A search of the journal': journal().like('search_text', '%no such document%'),
      "The queue's count of the last day": client
        .from('sales')
        .select('*', { count: 'exact', head: true })
        .match({ store_id: storeId, accounting_status: 'complete' })
        .gte('accounting_completed_at', new Date(Date.now() - 86_400_000).toISOString()),
    }
    // Without this await, the finally block would close the backend while the requests still run.
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
