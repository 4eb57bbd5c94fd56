import { openTestBackend } from '../../backend/testing/backend.ts'
import prepare from '../../backend/testing/prepare.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillContent from './large-store/content.ts'
import fillInventory from './large-store/inventory.ts'

/** The requests of the content page, with 1,000 posts and 20,000 products. */
export async function benchContent(): Promise<string[]> {
  await prepare()
  const backend = await openTestBackend()
  try {
    const shop = await openLargeStore(backend, [fillInventory, fillContent])

    const client = backend.client(shop.token)
    const store = { p_store_id: shop.id }
    const products = (pattern: string) =>
      client
        .from('inventory_view')
        .select('product_id, name, sku, selling_price, image, stock')
        .match({ store_id: shop.id, is_active: true })
        .or(`name.ilike.${pattern},sku.ilike.${pattern}`)
        .order('name')
        .limit(50)
    const requests = {
      'A page of posts': client
        .from('cms_posts_view')
        .select('id, title, excerpt, category_name, author_name, product_count', { count: 'exact' })
        .eq('store_id', shop.id)
        .or('title.ilike.%%,excerpt.ilike.%%')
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
    // The first request also reads the schema.
    await client.from('cms_settings').select()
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
