/*
 * Sorts files into kinds of media and stores a product's media rows. A new row is inserted under
 * the store's context; if it is primary, its address is copied to the product and variant, and the
 * catalog is refreshed last, after these writes.
 */
import { backendClient, setStoreContext } from '@/foundation/backend-client'
import type { NewRow, Row } from '@/foundation/records'
import { answerOf } from '@/services/answers'
import { refreshProductCatalog } from '@/services/product-catalog'

export type ProductMedia = Row<'product_media'>

/** The files that can be chosen or dropped as a product's media. */
export const MEDIA_ACCEPT_TYPES =
  'image/jpeg,image/png,image/webp,image/gif,video/mp4,video/webm,video/quicktime'
export const MEDIA_MAX_FILE_MB = 100

/**
 * Whatever is neither image nor video counts as a document: "application/pdf" does, and so does a
 * file with an empty type.
 */
export function mediaKindOf({ type }: Pick<File, 'type'>): 'image' | 'video' | 'document' {
  if (type.startsWith('image/')) return 'image'
  return type.startsWith('video/') ? 'video' : 'document'
}

/** Lists and receipts show the picture that stands on the product or variant itself. */
export async function syncPrimaryImageToLegacyColumn(
  { product_id, variant_id, url }: ProductMedia,
  storeId: string,
): Promise<void> {
  const copy = async (table: 'products' | 'product_variants', id: string | null) => {
    if (!id) return
    const { error } = await backendClient
      .from(table)
      .update({ image: url })
      .eq('id', id)
      .eq('store_id', storeId)
    // The media row is already stored by then, so a failed copy is only logged, and one on the
    // product doesn't keep the variant from getting its own.
    if (error) console.error('syncPrimaryImageToLegacyColumn error (non-fatal):', error)
  }
  await copy('products', product_id)
  await copy('product_variants', variant_id)
}

export async function addProductMedia(
  fields: Omit<NewRow<'product_media'>, 'id' | 'store_id' | 'created_at'>,
  storeId: string,
): Promise<ProductMedia> {
  await setStoreContext(storeId)
  const media = answerOf(
    await backendClient
      .from('product_media')
      .insert({ ...fields, store_id: storeId })
      .select('*')
      .single(),
    'addProductMedia error:',
  )
  if (media.is_primary) await syncPrimaryImageToLegacyColumn(media, storeId)
  await refreshProductCatalog(storeId)
  return media
}
