/*
 * Tells whether each service can work by reading from the tables it depends on, then hands the
 * results to the database in a single call that stores the check and answers with the overall
 * state. A service whose table fails is reported as such and doesn't stop the others from being
 * probed. The keys of the table list are typed by the worker labels, so a label without tables, or
 * tables without a label, doesn't compile.
 */
import type { API_WORKER_LABELS } from '../../../src/foundation/deployment/api-workers.ts'
import type { Database } from '../database/database.ts'
import { logFailure } from '../log.ts'

/** The tables that each service answers from. */
const PROBED_TABLES: Record<keyof typeof API_WORKER_LABELS, string[]> = {
  products: ['products', 'product_variants'],
  taxonomy: ['categories', 'subcategories'],
  orders: ['online_orders', 'online_order_items'],
  payments: ['payment_settings', 'payment_transaction_logs'],
  customers: ['customers'],
  promotions: ['promotions'],
  'gift-cards': ['gift_cards'],
  messaging: ['ecommerce_message_threads', 'ecommerce_messages'],
  'cart-wishlist': ['shopping_carts', 'wishlists'],
  pricing: ['pricing_rules'],
  cms: ['cms_posts'],
  auth: ['auth.accounts', 'auth.sessions'],
  recommendations: ['product_events'],
  search: ['search_rules', 'products'],
  shipping: ['delivery_zones'],
  'store-info': ['stores', 'store_settings'],
  webhooks: ['webhook_endpoints'],
  'mv-connect': ['mv_connect_clients'],
  reviews: ['product_reviews'],
  events: ['storefront_events'],
  returns: ['returns'],
  ingestion: ['merchant_ingestion_sources'],
  'marketplace-ads': ['ad_campaigns'],
}

/** A table that is locked counts as failed instead of holding up the check. */
const PROBE_TIMEOUT = '5s'

const millisecondsSince = (start: number) => Math.round(performance.now() - start)

/**
 * Never rejects: a failure becomes a result with no latency. One failing table fails the whole
 * service, and the tables after it aren't read.
 */
async function probe(database: Database, key: string, tables: string[]) {
  const start = performance.now()
  try {
    await database.transaction(async (inside) => {
      // With set local the limit ends with the transaction. It holds for one statement, so two
      // locked tables can't add up: the first to time out ends the probe.
      if (database.hasStatementTimeout) await inside.query(`set local statement_timeout = '${PROBE_TIMEOUT}'`)
      // Naming the whole row makes the query depend on the table as such, not on a column. An
      // empty table gives no row and no error, which counts as ok.
      for (const table of tables) await inside.query(`select pg_column_size(t) from ${table} t limit 1`)
    })
    return { status: 'ok', latency_ms: millisecondsSince(start) }
  } catch (error) {
    logFailure(`status probe ${key}`, error)
    return { status: 'error', latency_ms: null }
  }
}

/** Probes every service, records the check with what follows for incidents, and returns its overall state. */
export async function checkStatus(database: Database): Promise<string | undefined> {
  const start = performance.now()
  const workers: Record<string, unknown> = {}
  // One after another, so the total time recorded below is roughly the sum of the single probes.
  for (const [key, tables] of Object.entries(PROBED_TABLES)) workers[key] = await probe(database, key, tables)
  const [check] = await database.query<{ overall: string }>(
    'select app.record_status_check($1::text::jsonb, $2) as overall',
    [JSON.stringify(workers), millisecondsSince(start)],
  )
  return check?.overall
}
