import type { Database } from '@/foundation/backend/database'
import { textOfHtml } from '@/foundation/text/html'
import type { ToastRequest } from '@/ui/toast'

export const FEATURED_PRODUCT_LIMIT = 4

type ListedItem = Database['public']['Functions']['list_website_products']['Returns']['rows'][number]

/** One variant. Its online settings are those of its product. */
export type WebsiteProductRow = ReturnType<typeof toWebsiteProductRow>

/** What the selection keeps of a row, which may be on another page. */
export type RowState = Pick<WebsiteProductRow, 'id' | 'productId' | 'websiteEnabled' | 'featured'>

export function toWebsiteProductRow(item: ListedItem) {
  // The only variant of a simple product has a placeholder for a name.
  const variantName = item.has_variants || item.variant_name !== 'Default' ? item.variant_name : null
  const displayName = variantName ? `${item.name} - ${variantName}` : item.name
  const description = textOfHtml(item.description ?? '')
  const listPrice = item.online_price || item.price
  return {
    id: item.variant_id,
    productId: item.product_id,
    name: item.name,
    displayName,
    // A sale price comes with an import, and has no field of its own here.
    price: Math.min(listPrice, item.online_sale_price || listPrice),
    listPrice,
    hasSalePrice: Boolean(item.online_sale_price),
    variantPrice: item.price,
    /** Without one, each variant's own price holds. */
    onlinePrice: item.online_price ?? 0,
    sku: item.sku,
    image: item.primary_media_url || item.image || item.variant_image,
    websiteEnabled: item.is_online_enabled ?? false,
    featured: item.featured ?? false,
    isInactive: item.is_inactive,
    onlineOrders: item.total_quantity_sold,
    webDescription: item.online_description || description,
    seoTitle: item.seo_title || displayName,
    seoDescription: item.seo_description || description,
    tags: item.tags ?? [],
  }
}

/** How many sizes that are online belong to the products of these rows without being among them. */
export function sizesBeside(rows: readonly RowState[], onlineRows: readonly RowState[]): number {
  const ids = new Set(rows.map(({ id }) => id))
  const products = new Set(rows.map(({ productId }) => productId))
  return onlineRows.filter(({ id, productId }) => products.has(productId) && !ids.has(id)).length
}

/** Which of the selected rows can be featured, in the order of selection, or why none can. */
export function planFeaturing(
  selected: RowState[],
  featuredCount: number,
): { refusal: ToastRequest } | { rows: RowState[]; skipped: number } {
  const room = FEATURED_PRODUCT_LIMIT - featuredCount
  if (room <= 0) {
    const description = `You have already featured ${FEATURED_PRODUCT_LIMIT} products. Unfeature some products first.`
    return { refusal: { title: 'Feature Limit Reached', description } }
  }
  const candidates = selected.filter((row) => !row.featured)
  const rows = candidates.filter((row) => row.websiteEnabled).slice(0, room)
  if (rows.length === 0 && candidates.length > 0) {
    const description = 'Selected products must be enabled online before they can be featured.'
    return { refusal: { title: 'Action Skipped', description } }
  }
  return { rows, skipped: candidates.length - rows.length }
}

export function bulkSummary(
  verb: 'enabled' | 'disabled' | 'featured' | 'unfeatured',
  { updated, failed, skipped }: Record<'updated' | 'failed' | 'skipped', number>,
): ToastRequest {
  if (updated > 0) {
    const sentences = [
      `Successfully ${verb} ${updated} products.`,
      skipped > 0 && `${skipped} skipped (limit reached or offline).`,
      failed > 0 && `${failed} failed.`,
    ]
    return { title: 'Bulk Update Complete', description: sentences.filter(Boolean).join(' ') }
  }
  if (failed === 0) {
    return {
      title: 'No Changes Needed',
      description: 'Selected products were already in the requested state.',
    }
  }
  return {
    title: 'Bulk Update Failed',
    description: verb.endsWith('featured')
      ? 'Some products could not be updated.'
      : `Failed to update ${failed} products.`,
    variant: 'destructive',
  }
}
