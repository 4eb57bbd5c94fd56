/*
 * Measures how long the content page's reads take against a filled store. The requests are built
 * under readable labels without being awaited, and timeEach turns them into the returned lines.
 * The backend is closed whether or not that succeeds.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillContent from './large-store/content.ts'
import fillInventory from './large-store/inventory.ts'

/** The requests of the content page, with 1,000 posts and 20,000 products. */
export async function benchContent(): Promise<string[]> {
  const { backend, ...shop } = await openLargeStore([fillInventory, fillContent])
  try {
    const client = backend.client(shop.token)
    const store = { p_store_id: shop.id }
    // Both picker requests share this query, so they differ in the pattern alone: '%%' matches any
    // name, while '%lamp 19%' is for names such as "Blue Lamp 1908", which the inventory fill
    // makes. Either way at most 50 rows return.
    const products = (pattern: string) =>
      client
        .from('inventory_view')
        .select('product_id, name, sku, selling_price, image, stock')
        .match({ store_id: shop.id, is_active: true })
        .or(`name.typed.${pattern},sku.typed.${pattern}`)
        .order('name')
        .limit(50)
    const requests = {
      'A page of posts': client
        .from('cms_posts_view')
        .select('id, title, excerpt, category_name, author_name, product_count', { count: 'exact' })
        .eq('store_id', shop.id)
        .or('title.typed.%%,excerpt.typed.%%')
        .order('created_at', { ascending: false })
        .range(0, 9),
      'The figures': client.rpc('get_cms_stats', store),
      'The analytics': client.rpc('get_cms_post_breakdown', {
        ...store,
        p_since: new Date().toISOString(),
        p_status: null,
        p_category_id: null,
        p_pattern: '%',
      }),
      'The product picker': products('%%'),
      'A search in the product picker': products('%lamp 19%'),
    }
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
