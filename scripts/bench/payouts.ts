/*
 * Fills a marketplace with pending splits and their queue entries, then has an operator run the
 * payout reconciliation twice. Both runs use the same database, so the second meets whatever the
 * first has left. Each run gives one line with its number of payouts and its duration.
 */
import { addOperator } from '../../backend/testing/operators.ts'
import { figure } from '../figures.ts'
import { insertInBulk } from '../insert-in-bulk.ts'
import { openLargeStore } from '../open-large-store.ts'

/**
 * Amounts follow n % 300, so split 100 has a gross of 100, a commission of 8 and a net of 92. The
 * queue is copied from the splits, which must therefore be there first; its due times are their
 * creation times, all in the past.
 */
const fillMarketplace = insertInBulk([
  `insert into stores (id, store_name, store_code, owner_id)
   select md5('store' || n)::uuid, 'Seller ' || n, 'P' || n, md5('owner' || n)::uuid from generate_series(1, 2000) n`,
  `insert into marketplace_order_splits (merchant_store_id, gross_amount, commission_amount, net_amount, status, created_at)
   select md5('store' || 1 + n % 2000)::uuid, gross, gross * 0.08, gross * 0.92, 'pending', now() - n * interval '10 seconds'
   from generate_series(1, 200000) n, mod(n, 300) gross`,
  // The trigger that queues them is off.
  `insert into app.payout_queue (store_id, currency, kind, gross, commission, due_at)
   select merchant_store_id, 'KES', 'sale', gross_amount, commission_amount, created_at from marketplace_order_splits`,
])

/** A payout cycle over 200,000 splits of 2,000 stores, then one that finds nothing. */
export async function benchPayouts(): Promise<string[]> {
  const { backend } = await openLargeStore()
  try {
    await fillMarketplace({ database: backend.database, storeId: '' })
    const client = backend.client((await addOperator(backend)).token)
    const lines: string[] = []
    for (const name of ['A cycle', 'The same again']) {
      const began = performance.now()
      // A failed call throws here, so it cannot be reported as a fast cycle.
      const { data } = await client.rpc('reconcile_marketplace_payouts', {}).throwOnError()
      lines.push(`${name}: ${data.length} payouts in ${figure(performance.now() - began, 10_000)}`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
