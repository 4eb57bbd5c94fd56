/*
 * Reads and writes the `product_media` rows of a store. The database calls set the store context
 * first and also name the store's id in the query or the new row. Adding, changing and deleting
 * finish by refreshing the product catalogue, after the write, so that it can take in the new
 * state. Marking a main picture goes through the general update and so gets the same refresh.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { removeUnusedFiles } from '@/services/media/stored-images'
import { refreshProductCatalog } from '@/services/products/product-catalog'

export type ProductMedia = Row<'product_media'>

/** The files that can be chosen or dropped as a product's media. */
export const MEDIA_ACCEPT_TYPES =
  'image/jpeg,image/png,image/webp,image/gif,video/mp4,video/webm,video/quicktime'
export const MEDIA_MAX_FILE_MB = 100

/**
 * Goes by the start of the MIME type: `video/mp4` is a video, while `application/pdf` or an empty
 * type counts as a document.
 */
export function mediaKindOf({ type }: Pick<File, 'type'>): 'image' | 'video' | 'document' {
  if (type.startsWith('image/')) return 'image'
  return type.startsWith('video/') ? 'video' : 'document'
}

/**
 * Returns a query that hasn't been sent, so that callers can add their own filter before awaiting
 * it. Rows that share a position are ordered by age.
 */
const mediaOf = (storeId: string) =>
  backendClient
    .from('product_media')
    .select('*')
    .eq('store_id', storeId)
    .order('position')
    .order('created_at')
    .limit(DEFAULT_QUERY_CAP)

/** Those of the product as a whole, without its variants'. */
export async function getBaseProductMedia(productId: string, storeId: string): Promise<ProductMedia[]> {
  await setStoreContext(storeId)
  return unwrap(
    await mediaOf(storeId).eq('product_id', productId).is('variant_id', null),
    'getBaseProductMedia error:',
  )
}

export async function getVariantMedia(variantId: string, storeId: string): Promise<ProductMedia[]> {
  await setStoreContext(storeId)
  return unwrap(await mediaOf(storeId).eq('variant_id', variantId), 'getVariantMedia error:')
}

export async function addProductMedia(
  fields: Omit<NewRow<'product_media'>, 'id' | 'store_id' | 'created_at'>,
  storeId: string,
): Promise<ProductMedia> {
  await setStoreContext(storeId)
  const media = unwrap(
    await backendClient
      .from('product_media')
      .insert({ ...fields, store_id: storeId })
      .select('*')
      .single(),
    'addProductMedia error:',
  )
  await refreshProductCatalog(storeId)
  return media
}

export async function updateProductMedia(
  mediaId: string,
  changes: RowChanges<'product_media'>,
  storeId: string,
): Promise<ProductMedia> {
  await setStoreContext(storeId)
  const media = unwrap(
    await backendClient
      .from('product_media')
      .update(changes)
      .eq('id', mediaId)
      .eq('store_id', storeId)
      .select('*')
      .single(),
    'updateProductMedia error:',
  )
  await refreshProductCatalog(storeId)
  return media
}

/** Makes a picture the main one of its product or variant; the backend clears the mark of the one before. */
export async function setPrimaryMedia(mediaId: string, storeId: string): Promise<void> {
  await updateProductMedia(mediaId, { is_primary: true }, storeId)
}

/** Deletes the record, and the file too once nothing references it. */
export async function deleteProductMedia(mediaId: string, storeId: string): Promise<true> {
  await setStoreContext(storeId)
  // If the row is already gone this gives null, and nothing is subtracted from the storage below,
  // so a repeated delete doesn't count twice.
  const removedMedia = unwrap(
    await backendClient
      .from('product_media')
      .delete()
      .eq('id', mediaId)
      .eq('store_id', storeId)
      .select('url, file_size_bytes')
      .maybeSingle(),
    'deleteProductMedia error:',
  )
  // Comes after the row's deletion, since the row would itself still reference the file.
  await removeUnusedFiles([removedMedia?.url])
  // A file of 2000 bytes is sent as a delta of -2000; a size of null or zero needs no call.
  if (removedMedia?.file_size_bytes) {
    const { error } = await backendClient.rpc('increment_store_storage', {
      p_store_id: storeId,
      p_delta: -removedMedia.file_size_bytes,
    })
    // The row is deleted by now, so a failed count is logged and the deletion still succeeds.
    if (error) console.warn('increment_store_storage failed; the reconciler corrects any drift', error)
  }
  await refreshProductCatalog(storeId)
  return true
}
