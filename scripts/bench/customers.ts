/*
 * Times the reads behind the customer and gift card pages on one store. Two table queries and one
 * call per name in PROCEDURES go into a single object, whose keys label the results of timeEach.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import addCustomers from './large-store/customers.ts'
import addGiftCards from './large-store/gift-cards.ts'
import addInventory from './large-store/inventory.ts'
import addSales from './large-store/sales.ts'

/**
 * Each procedure is called with p_store_id and nothing else, so one that needs more arguments
 * needs its own entry in requests. The const assertion keeps the literal names, which lets the
 * client check them.
 */
const PROCEDURES = [
  'customer_purchases',
  'get_customer_rfm',
  'customer_figures',
  'customer_segment_figures',
  'customer_tier_counts',
  'gift_card_figures',
  'gift_card_analytics',
  'gift_card_rule_performance',
] as const

/** The requests of the customers and gift cards pages, over 5,000 customers and 100,000 sales. */
export async function benchCustomers(): Promise<string[]> {
  const {
    backend,
    id: storeId,
    token,
  } = await openLargeStore([addCustomers, addGiftCards, addInventory, addSales])
  try {
    const client = backend.client(token)
    const requests = {
      customers: client.from('customers').select('*').eq('store_id', storeId).order('name'),
      gift_cards: client
        .from('gift_cards')
        .select('*, customers(name, email), stores(store_name)')
        .eq('store_id', storeId),
      ...Object.fromEntries(PROCEDURES.map((name) => [name, client.rpc(name, { p_store_id: storeId })])),
    }
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
