/*
 * Opens a store filled with inventory and marketing data, prepares the page's requests under the
 * names they are reported by, and hands them to timeEach. The requests are query builders, which
 * send nothing until they are awaited, so preparing them costs no measured time.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillInventory from './large-store/inventory.ts'
import fillMarketing from './large-store/marketing.ts'

/** The requests of the marketing page with 520 offers of each kind, and of its picker over 20,000 products. */
export async function benchMarketing(): Promise<string[]> {
  const { backend, id: storeId, token } = await openLargeStore([fillInventory, fillMarketing])
  try {
    const { database } = backend
    // The ten ids are read beforehand, so that looking them up does not count towards the price
    // request.
    const products = await database.query<{ id: string }>('select id from products limit 10')

    const client = backend.client(token)
    // The three picker requests differ in their text alone, which keeps their times comparable.
    const search = (p_search: string) =>
      client.rpc('search_products', { p_store_id: storeId, p_search, p_by_sku: true })
    const requests = {
      'The figures': client.rpc('marketing_figures', { p_store_id: storeId }),
      'The campaigns': client.from('campaigns').select('*').eq('store_id', storeId),
      'The promotions': client.from('promotions').select('*').eq('store_id', storeId),
      'The picker, opened': search(''),
      'The picker, by name': search('red lamp'),
      'The picker, by SKU': search('l-1999'),
      'The prices of ten listed products': client
        .from('inventory_view')
        .select('product_id, name, sku, price, primary_media_url')
        .eq('store_id', storeId)
        .in(
          'product_id',
          products.map(({ id }) => id),
        ),
    }
    // The await matters: without it, finally would close the backend while requests are still
    // being timed.
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
