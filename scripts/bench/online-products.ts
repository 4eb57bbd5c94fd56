/*
 * Opens a store with products and collections and times the database functions behind the product
 * list, the collections and the picker. All requests go through one signed-in client and name the
 * same store.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import addCollections from './large-store/collections.ts'
import addProducts from './large-store/inventory.ts'

/** The requests of the online products list, the collections and the picker, over 20,000 products. */
export async function benchOnlineProducts(): Promise<string[]> {
  const { backend, ...shop } = await openLargeStore([addProducts, addCollections])
  try {
    const client = backend.client(shop.token)
    const store = { p_store_id: shop.id }
    // Only the list's own requests carry an offset and a limit. The one for selecting all sends
    // the same empty filters without them, so its time shows the cost of an unpaged answer.
    const page = { ...store, p_offset: 0, p_limit: 20 }
    const requests = {
      'first page': client.rpc('list_website_products', { ...page, p_filters: {} }),
      search: client.rpc('list_website_products', { ...page, p_filters: { search: 'bowl 1' } }),
      counts: client.rpc('count_website_products', store),
      'select all': client.rpc('list_website_product_states', { ...store, p_filters: {} }),
      collections: client.rpc('get_store_collections_with_members', store),
      picker: client.rpc('search_products', { ...store, p_online_only: true }),
      'picker search': client.rpc('search_products', { ...store, p_search: 'bowl 1' }),
    }
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
