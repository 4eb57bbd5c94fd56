import { openTestBackend } from '../../backend/testing/backend.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openShop } from '../../backend/testing/shops.ts'
import addCustomers from './large-store/customers.ts'
import addReceivables from './large-store/receivables.ts'

/** The requests of the collections page, over the large store's receivables. */
export async function benchReceivables(): Promise<string[]> {
  await prepare()
  const backend = await openTestBackend()
  try {
    const { id: storeId, token } = await openShop(backend, 'Bench')
    for (const add of [addCustomers, addReceivables]) await add({ database: backend.database, storeId })
    await backend.database.script('analyze')
    const client = backend.client(token)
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
        'customer_name.ilike.%4711%,description.ilike.%4711%,reference_number.ilike.%4711%',
      ),
    }
    const lines: string[] = []
    for (const [name, request] of Object.entries(requests)) {
      const began = performance.now()
      await request.throwOnError()
      lines.push(`${name}: ${(performance.now() - began).toFixed(0)} ms`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
